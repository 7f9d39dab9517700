#pragma once
// The graphics card: pictures, buffers and shader programs on it, and draws from them.
//
// A draw is one value, DrawCall. It names everything that the draw depends on; what differs from the draw
// before is sent to the card, the rest is not.
//
// Rules of the house:
// - Row 0 of a picture is its top row, and so is v = 0. Clip space runs from z = 0 (near) to z = w (far).
//   Pixel centres lie on whole numbers. Shaders are written to these rules; the device adds
//   what the machine wants.
// - The back buffer is the device's own: it keeps its picture after being shown, and its alpha is data.
// - Pictures, buffers and shaders are values that free themselves. They must not outlive CloseGraphics().
// - Everything happens on the main thread.

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
/// Channels from the highest bit down. The numbers appear in the log and in the launcher's lists.
enum class PixelFormat : uint32_t
{
    None = 0,
    R8G8B8 = 20,
    A8R8G8B8 = 21,
    X8R8G8B8 = 22,
    R5G6B5 = 23,
    X1R5G5B5 = 24,
    A1R5G5B5 = 25,
    A4R4G4B4 = 26,
    A8 = 28,
    P8 = 41,
    V8U8 = 60, ///< two signed channels, the low byte first
    DXT1 = 0x31545844,
    DXT5 = 0x35545844,
    // depth and stencil
    D32 = 71,
    D15S1 = 73,
    D24S8 = 75,
    D24X8 = 77,
    D24X4S4 = 79,
    D16 = 80,
};

bool IsCompressed(PixelFormat format);
/// Bytes from one row of pixels to the next, or from one row of 4 x 4 blocks to the next.
int RowBytes(PixelFormat format, int width);
/// Rows of pixels, or of blocks.
int RowCount(PixelFormat format, int height);

// Pictures

struct SurfaceLayout
{
    int width = 0, height = 0;
    int levels = 1; ///< each half as large as the one before; 0: all down to 1 x 1
    PixelFormat format = PixelFormat::A8R8G8B8;
    bool cube = false;            ///< six faces; width is the edge
    bool target = false;          ///< can be drawn into; its colours are then always A8R8G8B8
    bool automaticLevels = false; ///< the smaller levels follow the first one, which is drawn into
    int samples = 0;              ///< for each pixel of a target, when edges are smoothed
};

/// A picture on the card: a texture, a target to draw into, or a depth buffer.
class Surface
{
public:
    Surface() = default;
    /// Stays empty when the device refuses the layout.
    explicit Surface(const SurfaceLayout& layout);
    Surface(Surface&& other) noexcept { *this = std::move(other); }
    Surface& operator=(Surface&& other) noexcept;
    ~Surface();

    explicit operator bool() const { return name != 0; }
    const SurfaceLayout& Layout() const { return layout; }
    int LevelWidth(int level) const { return layout.width >> level > 1 ? layout.width >> level : 1; }
    int LevelHeight(int level) const { return layout.height >> level > 1 ? layout.height >> level : 1; }

    size_t LevelBytes(int level) const;
    /// False for a texture that nothing has been written to yet.
    bool HasContent() const { return written || layout.target; }

    /// The pixels of a level, rows without gaps.
    std::vector<std::byte> Read(int level = 0, int face = 0) const;
    void Write(std::span<const std::byte> pixels, int level = 0, int face = 0);

private:
    friend struct SurfaceAccess;
    uint32_t name = 0;
    uint32_t serial = 0; ///< never reused, unlike the name
    SurfaceLayout layout;
    bool written = false;
    mutable bool copiesAreStale = false;    ///< drawn into since the smaller levels, or `plain`, were made
    mutable std::unique_ptr<Surface> plain; ///< of a target with several samples per pixel: its copy with one
};

/// A level's pixels in main memory, to be read and changed; they go back to the card when the lock ends.
class SurfaceLock
{
public:
    explicit SurfaceLock(Surface& surface, int level = 0, int face = 0);
    ~SurfaceLock();
    SurfaceLock(const SurfaceLock&) = delete;
    SurfaceLock& operator=(const SurfaceLock&) = delete;

    std::byte* Row(int row) { return pixels.data() + size_t(row) * pitch; }
    std::span<std::byte> Bytes() { return pixels; }

    const int pitch; ///< bytes from one row to the next, or from one row of blocks to the next

private:
    Surface& surface;
    const int level, face;
    std::vector<std::byte> pixels;
};

// Buffers

enum class BufferWrite : uint8_t
{
    Replace, ///< draws already made see the old bytes
    Append,  ///< no draw already made reads these bytes
    Discard, ///< the whole content may go
};

class Buffer
{
public:
    enum class Use : uint8_t
    {
        Vertices,
        Indices ///< of 16 bits
    };

    Buffer() = default;
    Buffer(Use use, size_t size, bool dynamic = false);
    Buffer(Buffer&& other) noexcept { *this = std::move(other); }
    Buffer& operator=(Buffer&& other) noexcept;
    ~Buffer();

    explicit operator bool() const { return name != 0; }
    size_t Size() const { return size; }
    void Write(std::span<const std::byte> bytes, size_t offset = 0, BufferWrite how = BufferWrite::Replace);

private:
    friend struct BufferAccess;
    uint32_t name = 0;
    uint32_t serial = 0;
    Use use = Use::Vertices;
    bool dynamic = false;
    size_t size = 0;
};

/// What a shader reads of a vertex.
enum class VertexInput : uint8_t
{
    Position,
    Normal,
    Colour,
    BlendWeight,
    Tangent,
    Texture0,
    Texture1,
    Texture2,
    Texture3,
};

enum class VertexType : uint8_t
{
    Float1 = 1,
    Float2,
    Float3,
    Float4,
    Colour ///< 0xAARRGGBB, read as red, green, blue, alpha from 0 to 1
};
constexpr int BytesOf(VertexType type)
{
    return type == VertexType::Colour ? 4 : 4 * int(type);
}

struct VertexElement
{
    VertexInput input;
    VertexType type;
    uint8_t offset; ///< bytes from the vertex's start
};

/// Where the inputs lie in a vertex. Compared by address: layouts are constants.
using VertexLayout = std::span<const VertexElement>;

// Shader programs

/// One half of a program. The text defines `void vertex()` or `void pixel()` over the names that the preambles in
/// GraphicsShaders.cpp declare ahead of it; any two halves fit together.
class Shader
{
public:
    enum class Stage : uint8_t
    {
        Vertex,
        Pixel
    };

    Shader() = default;
    /// Stays empty when the text has faults; `error` then says which.
    Shader(Stage stage, std::string_view text, std::string* error = nullptr);
    Shader(Shader&& other) noexcept { *this = std::move(other); }
    Shader& operator=(Shader&& other) noexcept;
    ~Shader();

    explicit operator bool() const { return name != 0; }

private:
    friend struct ShaderAccess;
    uint32_t name = 0;
    uint32_t nameWithoutTest =
        0; ///< a pixel program without the alpha test, which keeps cards from skipping hidden pixels
    uint32_t serial = 0;
};
/// Links the pair now: otherwise its first draw would wait for it. Should the driver refuse it, the result says why.
std::string PrepareProgram(const Shader& vertex, const Shader& pixel, bool alphaTest);

constexpr int VertexConstantCount = 96;
constexpr int PixelConstantCount = 32;

/// The registers that shaders read as c[i], four floats each. They hold until the next change.
void SetVertexConstants(int first, std::span<const float> values);
void SetPixelConstants(int first, std::span<const float> values);

// Draws

enum class Compare : uint8_t
{
    Never,
    Less,
    Equal,
    LessEqual,
    Greater,
    NotEqual,
    GreaterEqual,
    Always
};

enum class StencilOperation : uint8_t
{
    Keep,
    Zero,
    Replace,
    IncrementSaturate,
    DecrementSaturate,
    Invert,
    Increment,
    Decrement
};

enum class BlendFactor : uint8_t
{
    Zero,
    One,
    SourceColour,
    InverseSourceColour,
    SourceAlpha,
    InverseSourceAlpha,
    TargetAlpha,
    InverseTargetAlpha,
    TargetColour,
};

enum class Cull : uint8_t
{
    CounterClockwise, ///< as seen on the screen
    Clockwise,
    None
};

enum class Fill : uint8_t
{
    Solid,
    Lines,
    Points
};

struct Blend
{
    bool on = false;
    bool subtract = false; ///< target minus source, in place of their sum
    BlendFactor source = BlendFactor::One, target = BlendFactor::Zero;
    bool hasSeparateAlpha = false; ///< alpha follows the two factors below instead
    BlendFactor sourceAlpha = BlendFactor::One, targetAlpha = BlendFactor::Zero;

    bool operator==(const Blend&) const = default;
};

struct Stencil
{
    bool on = false;
    Compare compare = Compare::Always; ///< reference against stored value
    uint8_t reference = 0, readMask = 0xFF, writeMask = 0xFF;
    StencilOperation fail = StencilOperation::Keep;
    StencilOperation depthFail = StencilOperation::Keep;
    StencilOperation pass = StencilOperation::Keep;

    bool operator==(const Stencil&) const = default;
};

struct Rectangle
{
    int x = 0, y = 0, width = 0, height = 0; ///< pixels from the target's top left

    bool operator==(const Rectangle&) const = default;
};

/// What happens to pixels outside the shader program.
struct DrawState
{
    Cull cull = Cull::CounterClockwise;
    Fill fill = Fill::Solid;
    bool depthTest = true, depthWrite = true;
    Compare depthCompare = Compare::LessEqual;
    bool writeColour = true, writeAlpha = true;
    bool alphaBelow = false;    ///< the alpha test passes below the reference instead of at and above it
    uint8_t alphaReference = 0; ///< 0: no alpha test
    bool highlights = false;    ///< adds the vertex program's second colour
    bool fog = false;       ///< blends towards fogColour by the vertex program's fog factor, 1 being clear
    uint32_t fogColour = 0; ///< 0xRRGGBB
    Blend blend;
    Stencil stencil;
    bool clip = false; ///< to the rectangle `scissor`
    Rectangle scissor;

    bool operator==(const DrawState&) const = default;
};

enum class Filter : uint8_t
{
    None, ///< of levels: the first one only
    Point,
    Linear,
    Anisotropic
};

struct Sampler
{
    Filter minify = Filter::Linear, magnify = Filter::Linear, levels = Filter::None;
    bool wrapU = false, wrapV = false; ///< clamped otherwise
    int anisotropy = 1;
    float levelBias = 0;

    bool operator==(const Sampler&) const = default;
};

constexpr int TextureStages = 4;

enum class Primitive : uint8_t
{
    Triangles,
    TriangleStrip,
    Lines,
    Points, ///< squares that face the viewer, as large in pixels as the vertex program says
};

struct DrawCall
{
    const Shader* vertexShader = nullptr;
    const Shader* pixelShader = nullptr;
    const Buffer* vertices = nullptr;
    const Buffer* indices = nullptr; ///< null: vertices in their order
    VertexLayout layout;
    int stride = 0;
    std::array<const Surface*, TextureStages> textures{};
    std::array<Sampler, TextureStages> samplers{};
    const Surface* depth = nullptr; ///< a depth buffer that the pixel program reads, not the target's own
    DrawState state;

    Primitive primitive = Primitive::Triangles;
    int first = 0; ///< index, or vertex when there are no indices
    int count = 0; ///< of indices or vertices
};

void Draw(const DrawCall& call);

/// Draws go into `colour` and `depth` from now on; without a depth buffer every depth test passes. The
/// viewport becomes the whole target.
void SetTarget(const Surface& colour, const Surface* depth);
/// Scaled to the size of `to`, a target.
void CopyPicture(const Surface& from, const Surface& to);
const Surface& BackBuffer();
const Surface& BackBufferDepth();

void SetViewport(const Rectangle& viewport);
/// While on, what lies between the eye and the near plane is drawn as if it lay on that plane, instead of being cut
/// off.
void SetDepthClamp(bool on);

struct ClearValues
{
    bool clearColour = false, clearDepth = false, clearStencil = false;
    uint32_t colour = 0xFF000000; ///< 0xAARRGGBB
    float depth = 1;
    uint8_t stencil = 0;
};
/// Clears the part of the target that the viewport covers.
void Clear(const ClearValues& values);

/// Counts the pixels of the draws between Begin and End. Only one query can count at a time.
class PixelQuery
{
public:
    PixelQuery() = default;
    PixelQuery(PixelQuery&& other) noexcept { *this = std::move(other); }
    PixelQuery& operator=(PixelQuery&& other) noexcept;
    ~PixelQuery();

    /// Empty when the device has none to give.
    static PixelQuery Make();
    explicit operator bool() const { return name != 0; }
    bool Begin();
    bool End();
    /// False until the card has got there; never waits.
    bool GetResult(uint32_t& pixels) const;

private:
    uint32_t name = 0;
    int samples = 1; ///< for each pixel of the target that was counted
};

// The device

struct GraphicsMode
{
    int width = 640, height = 480; ///< of the back buffer; the window shows it at any size
    PixelFormat colour = PixelFormat::A8R8G8B8;
    PixelFormat depth = PixelFormat::D24S8; ///< None: no depth buffer
    int samples = 0;                        ///< for each pixel; 0 or 1: edges are not smoothed
    bool verticalSync = false;              ///< shows pictures in step with the monitor
};

/// Makes the device in the open window, or gives the existing one another back buffer. False: refused.
bool SetGraphicsMode(const GraphicsMode& mode);
/// Changes GraphicsMode::verticalSync. Desktops make a hidden window wait a second for every picture.
void WaitForScreen(bool wait);
void CloseGraphics();

/// Shows the back buffer; `aspect` is the width of the whole picture over its height.
/// False: the device is lost.
bool ShowPicture(float aspect);

/// OpenGL never loses a device: only tests do (GraphicsFaults), to see that the game would come back.
enum class DeviceCondition : uint8_t
{
    Working,
    Lost,
    Restorable ///< SetGraphicsMode() brings it back
};
DeviceCondition GetDeviceCondition();

/// What a test can do to the device.
struct GraphicsFaults
{
    DeviceCondition condition = DeviceCondition::Working;
    bool (*refuses)(const GraphicsMode& mode) = nullptr;
    bool noQueries = false;
    bool noTargets = false;
};
extern GraphicsFaults graphicsFaults;

/// Since the start; what benchmarks and tests look at.
struct GraphicsCounters
{
    int64_t draws = 0;
    int64_t calls = 0; ///< into the driver, for draws and what they depend on
    int64_t programsLinked = 0;
    int64_t programsRefused = 0; ///< of these, by the driver: their draws show nothing
    int64_t buffersMade = 0;
};
extern GraphicsCounters graphicsCounters;
}
