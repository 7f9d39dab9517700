#include "platform/Graphics.h"

#include "platform/Gl.h"
#include "platform/GraphicsShaders.h"
#include "platform/Sdl.h"
#include "platform/Window.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <unordered_map>

namespace platform
{
GraphicsFaults graphicsFaults;
GraphicsCounters graphicsCounters;

static SDL_GLContext context = nullptr;
static Surface backBuffer, backBufferDepth;

// What the context holds. Everything here is only remembered so that it need not be sent again.

struct Pair
{
    uint32_t colour = 0, depth = 0; ///< serials
    GLuint framebuffer = 0;
};

/// Where vertices come from; each combination that was drawn once has a vertex array.
struct VertexSource
{
    uint32_t vertices = 0, indices = 0; ///< serials
    const VertexElement* layout = nullptr;
    int stride = 0;

    bool operator==(const VertexSource&) const = default;
};
struct VertexSourceHash
{
    size_t operator()(const VertexSource& source) const
    {
        return (source.vertices * 0x9E3779B97F4A7C15u) ^ source.indices ^ size_t(source.layout) >> 3;
    }
};

struct Memory
{
    std::vector<Pair> framebuffers;
    std::unordered_map<VertexSource, GLuint, VertexSourceHash> vertexArrays;
    VertexSource source;   ///< the bound one
    GLuint pointArray = 0; ///< its pointers change with every draw
    GLuint samplerObjects[TextureStages] = {};
    Sampler samplers[TextureStages];
    uint32_t textures[TextureStages + 2] = {}; ///< the last ones: `depths`, `depthSamples`
    std::optional<DrawState> state;            ///< empty: unknown
    const Surface* colour = nullptr;
    const Surface* depth = nullptr;
    bool targetBound = false;
    Rectangle viewport;
    bool drawsInSoftware = false;
    int cornersSinceFlush = 0;         ///< drawn since the driver was last told to begin
    std::array<GLsync, 1024> fences{}; ///< the last ones, see HoldFence()
    size_t fenceCount = 0;
};

static Memory& Memo()
{
    static Memory& memory = *new Memory; // outlives every static surface and buffer
    return memory;
}

// The context

bool ContextIsOpen()
{
    return context != nullptr;
}

bool OpenContext()
{
    if (context)
        return true;
    if (!SdlWindow() || !(context = SDL_GL_CreateContext(SdlWindow())))
        return false;
    std::atexit(CloseContext); // the driver ends before static pictures do
    Memory& memo = Memo();
    memo = {};
    memo.drawsInSoftware = DrawsInSoftware();
    glGenVertexArrays(1, &memo.pointArray);
    glGenSamplers(TextureStages, memo.samplerObjects);
    for (int i = 0; i < TextureStages; ++i)
    {
        glBindSampler(i, memo.samplerObjects[i]);
        glSamplerParameteri(memo.samplerObjects[i], GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glSamplerParameteri(memo.samplerObjects[i], GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glSamplerParameteri(memo.samplerObjects[i], GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    }
    return true;
}

void CloseContext()
{
    if (!context)
        return;
    backBuffer = {};
    backBufferDepth = {};
    ForgetPrograms();
    SDL_GL_DeleteContext(context);
    context = nullptr;
    Memo() = {};
}

// Targets

/// Without a card, Mesa may free a picture's fence while one of its threads still unlocks it. That corrupts whatever
/// comes there next and crashes the game, most likely on a busy machine. So the fences of the last pictures are held.
static void HoldFence()
{
    Memory& memo = Memo();
    if (!memo.drawsInSoftware)
        return;
    GLsync& fence = memo.fences[memo.fenceCount++ % memo.fences.size()];
    glDeleteSync(fence);
    fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

GLuint GetFramebuffer(const Surface* colour, const Surface* depth)
{
    HoldFence(); // of the last target: binding another one ends its picture
    Memory& memo = Memo();
    const Pair wanted{colour ? SurfaceAccess::Serial(*colour) : 0, depth ? SurfaceAccess::Serial(*depth) : 0};
    for (const Pair& pair : memo.framebuffers)
        if (pair.colour == wanted.colour && pair.depth == wanted.depth)
            return pair.framebuffer;

    Pair pair = wanted;
    glGenFramebuffers(1, &pair.framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, pair.framebuffer);
    if (colour)
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, TextureTarget(colour->Layout()),
                               SurfaceAccess::Name(*colour), 0);
    if (depth)
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, TextureTarget(depth->Layout()),
                               SurfaceAccess::Name(*depth), 0);
    memo.framebuffers.push_back(pair);
    ForgetTarget();
    return pair.framebuffer;
}

void SetTarget(const Surface& colour, const Surface* depth)
{
    Memory& memo = Memo();
    memo.colour = &colour;
    memo.depth = depth;
    ForgetTarget();
    SetViewport({0, 0, colour.Layout().width, colour.Layout().height});
}

const Surface& BackBuffer()
{
    return backBuffer;
}
const Surface& BackBufferDepth()
{
    return backBufferDepth;
}
int SamplesOfTarget()
{
    return Memo().colour ? Memo().colour->Layout().samples : 1;
}

void ForgetTarget()
{
    Memo().targetBound = false;
    Memo().state.reset();
}

static void BindTarget()
{
    Memory& memo = Memo();
    if (!memo.targetBound)
    {
        const GLuint framebuffer = GetFramebuffer(memo.colour, memo.depth);
        Send(glBindFramebuffer, GL_FRAMEBUFFER, framebuffer);
        memo.targetBound = true;
    }
    SurfaceAccess::MarkDrawnInto(*memo.colour);
}

void SetViewport(const Rectangle& viewport)
{
    Memo().viewport = viewport;
    if (context)
        Send(glViewport, viewport.x, viewport.y, viewport.width, viewport.height);
}

/// Half a pixel less the smallest step that cards distinguish, so that an edge on a pixel's centre always
/// falls on the same side.
static void SendScreenConstants(bool points)
{
    const Rectangle& viewport = Memo().viewport;
    const float pixelX = 1.0f / float(std::max(viewport.width, 1)),
                pixelY = 1.0f / float(std::max(viewport.height, 1));
    constexpr float shift = 127.0f / 128.0f;
    SetScreenConstants({pixelX * shift, pixelY * shift, points ? pixelX : 0, points ? pixelY : 0,
                        SamplesOfTarget() > 1 ? 1.0f : 0.0f, 0, 0, 0});
}

// State

static void Enable(GLenum what, bool on)
{
    Send(on ? glEnable : glDisable, what);
}

void SetDepthClamp(bool on)
{
    if (context)
        Enable(GL_DEPTH_CLAMP, on);
}

static GLenum ToGl(Compare compare)
{
    return GL_NEVER + GLenum(compare); // both have the same order
}

static GLenum ToGl(StencilOperation operation)
{
    constexpr GLenum operations[] = {GL_KEEP, GL_ZERO,   GL_REPLACE,   GL_INCR,
                                     GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
    return operations[size_t(operation)];
}

static GLenum ToGl(BlendFactor factor)
{
    constexpr GLenum factors[] = {GL_ZERO,      GL_ONE,
                                  GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR,
                                  GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA,
                                  GL_DST_ALPHA, GL_ONE_MINUS_DST_ALPHA,
                                  GL_DST_COLOR};
    return factors[size_t(factor)];
}

static void SendBlend(const Blend& blend)
{
    Enable(GL_BLEND, blend.on);
    if (!blend.on)
        return;
    const BlendFactor sourceAlpha = blend.hasSeparateAlpha ? blend.sourceAlpha : blend.source;
    const BlendFactor targetAlpha = blend.hasSeparateAlpha ? blend.targetAlpha : blend.target;
    Send(glBlendEquation, blend.subtract ? GL_FUNC_REVERSE_SUBTRACT : GL_FUNC_ADD);
    Send(glBlendFuncSeparate, ToGl(blend.source), ToGl(blend.target), ToGl(sourceAlpha), ToGl(targetAlpha));
}

static void SendStencil(const Stencil& stencil)
{
    Enable(GL_STENCIL_TEST, stencil.on);
    if (!stencil.on)
        return;
    Send(glStencilFunc, ToGl(stencil.compare), stencil.reference, stencil.readMask);
    Send(glStencilOp, ToGl(stencil.fail), ToGl(stencil.depthFail), ToGl(stencil.pass));
    Send(glStencilMask, stencil.writeMask);
}

/// Rows run downwards in memory, so a shape that turns clockwise on the screen turns the other way here.
static void SendCulling(Cull cull)
{
    Enable(GL_CULL_FACE, cull != Cull::None);
    if (cull != Cull::None)
        Send(glCullFace, cull == Cull::CounterClockwise ? GL_BACK : GL_FRONT);
}

static void SendScissor(const DrawState& state)
{
    Enable(GL_SCISSOR_TEST, state.clip);
    if (state.clip)
        Send(glScissor, state.scissor.x, state.scissor.y, state.scissor.width, state.scissor.height);
}

/// Masks, such as leaves, have smooth edges too: alpha says how many of a pixel's samples are drawn. Low references
/// only leave out what is empty, and alpha has another meaning there.
static bool CoversSamples(const DrawState& state)
{
    constexpr int lowestMaskReference = 32;
    return SamplesOfTarget() > 1 && state.alphaReference >= lowestMaskReference && !state.alphaBelow &&
           !state.blend.on;
}

static void SendEnding(const DrawState& state)
{
    const auto channel = [&](int shift) { return float(state.fogColour >> shift & 0xFF) / 255.0f; };
    const float reference = state.alphaReference;
    const bool test = reference != 0;
    SetEndingConstants({channel(16), channel(8), channel(0), state.fog ? 1.0f : 0.0f,
                        test && !state.alphaBelow ? reference : 0.0f,
                        test && state.alphaBelow ? reference : 256.0f, state.highlights ? 1.0f : 0.0f,
                        CoversSamples(state) ? 1.0f : 0.0f});
}

static void SendState(const DrawState& state)
{
    std::optional<DrawState>& before = Memo().state;
    if (before == state)
        return;
    const bool all = !before;
    if (all || before->cull != state.cull)
        SendCulling(state.cull);
    if (all || before->fill != state.fill)
        Send(glPolygonMode, GL_FRONT_AND_BACK,
             state.fill == Fill::Solid   ? GL_FILL
             : state.fill == Fill::Lines ? GL_LINE
                                         : GL_POINT);
    // Without the test the card writes no depth either.
    const bool depth = state.depthTest || state.depthWrite;
    if (all || (before->depthTest || before->depthWrite) != depth)
        Enable(GL_DEPTH_TEST, depth);
    if (all || before->depthWrite != state.depthWrite)
        Send(glDepthMask, state.depthWrite);
    if (all || before->depthCompare != state.depthCompare || before->depthTest != state.depthTest)
        Send(glDepthFunc, state.depthTest ? ToGl(state.depthCompare) : GL_ALWAYS);
    if (all || before->writeColour != state.writeColour || before->writeAlpha != state.writeAlpha)
        Send(glColorMask, state.writeColour, state.writeColour, state.writeColour, state.writeAlpha);
    if (all || before->blend != state.blend)
        SendBlend(state.blend);
    if (all || before->stencil != state.stencil)
        SendStencil(state.stencil);
    if (all || before->clip != state.clip || before->scissor != state.scissor)
        SendScissor(state);
    if (all || CoversSamples(*before) != CoversSamples(state))
        Enable(GL_SAMPLE_ALPHA_TO_COVERAGE, CoversSamples(state));
    SendEnding(state);
    before = state;
}

// Textures

static GLint MinifyFilter(const Sampler& sampler)
{
    const bool point = sampler.minify == Filter::Point;
    switch (sampler.levels)
    {
    case Filter::None:
        return point ? GL_NEAREST : GL_LINEAR;
    case Filter::Point:
        return point ? GL_NEAREST_MIPMAP_NEAREST : GL_LINEAR_MIPMAP_NEAREST;
    default:
        return point ? GL_NEAREST_MIPMAP_LINEAR : GL_LINEAR_MIPMAP_LINEAR;
    }
}

static float Anisotropy(const Sampler& sampler)
{
    const bool wanted = sampler.minify == Filter::Anisotropic || sampler.magnify == Filter::Anisotropic;
    return wanted ? float(std::max(sampler.anisotropy, 1)) : 1.0f;
}

static void SendSampler(int stage, const Sampler& sampler)
{
    Sampler& before = Memo().samplers[stage];
    if (before == sampler)
        return;
    const GLuint object = Memo().samplerObjects[stage];
    if (MinifyFilter(before) != MinifyFilter(sampler))
        Send(glSamplerParameteri, object, GL_TEXTURE_MIN_FILTER, MinifyFilter(sampler));
    if ((before.magnify == Filter::Point) != (sampler.magnify == Filter::Point))
        Send(glSamplerParameteri, object, GL_TEXTURE_MAG_FILTER,
             sampler.magnify == Filter::Point ? GL_NEAREST : GL_LINEAR);
    if (before.wrapU != sampler.wrapU)
        Send(glSamplerParameteri, object, GL_TEXTURE_WRAP_S, sampler.wrapU ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    if (before.wrapV != sampler.wrapV)
        Send(glSamplerParameteri, object, GL_TEXTURE_WRAP_T, sampler.wrapV ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    if (before.levelBias != sampler.levelBias)
        Send(glSamplerParameterf, object, GL_TEXTURE_LOD_BIAS, sampler.levelBias);
    if (Anisotropy(before) != Anisotropy(sampler))
        Send(glSamplerParameterf, object, GL_TEXTURE_MAX_ANISOTROPY_EXT, Anisotropy(sampler));
    before = sampler;
}

static void BindTexture(int stage, const Surface* surface)
{
    const uint32_t serial = surface ? SurfaceAccess::Serial(*surface) : 0;
    const bool behind = surface && SurfaceAccess::TakeStaleFlag(*surface);
    if (Memo().textures[stage] == serial && !behind)
        return;
    const GLenum target = surface ? TextureTarget(surface->Layout()) : GL_TEXTURE_2D;
    Send(glActiveTexture, GL_TEXTURE0 + stage);
    Send(glBindTexture, target, surface ? SurfaceAccess::Name(*surface) : 0);
    if (behind)
        Send(glGenerateMipmap, target);
    Memo().textures[stage] = serial;
}

void ForgetBoundTexture()
{
    // Whoever made or filled a texture did so in the unit that was active.
    std::fill(std::begin(Memo().textures), std::end(Memo().textures), 0xFFFFFFFF);
}

// Vertices

/// An input that the vertices have no room for reads as 0, 0, 0, 1, never as what comes after them.
static void SendPointers(const DrawCall& call, int firstVertex, int divisor)
{
    uint32_t used = 0;
    glBindBuffer(GL_ARRAY_BUFFER, BufferAccess::Name(*call.vertices));
    for (const VertexElement& element : call.layout)
    {
        if (element.offset + BytesOf(element.type) > call.stride)
            continue;
        const GLuint place = GLuint(element.input);
        const auto* offset =
            reinterpret_cast<const void*>(size_t(element.offset) + size_t(firstVertex) * call.stride);
        if (element.type == VertexType::Colour)
            glVertexAttribPointer(place, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, call.stride, offset);
        else
            glVertexAttribPointer(place, GLint(element.type), GL_FLOAT, GL_FALSE, call.stride, offset);
        glVertexAttribDivisor(place, divisor);
        glEnableVertexAttribArray(place);
        used |= 1u << place;
    }
    for (GLuint place = 0; place <= GLuint(VertexInput::Texture3); ++place)
        if (!(used & 1u << place))
            glDisableVertexAttribArray(place);
    graphicsCounters.calls += 1 + 3 * int64_t(call.layout.size());
}

static void BindVertices(const DrawCall& call)
{
    Memory& memo = Memo();
    const VertexSource wanted{.vertices = BufferAccess::Serial(*call.vertices),
                              .indices = call.indices ? BufferAccess::Serial(*call.indices) : 0,
                              .layout = call.layout.data(),
                              .stride = call.stride};
    if (memo.source == wanted)
        return;
    memo.source = wanted;
    GLuint& array = memo.vertexArrays[wanted];
    const bool isNew = array == 0;
    if (isNew)
        glGenVertexArrays(1, &array);
    Send(glBindVertexArray, array);
    if (!isNew)
        return;
    SendPointers(call, 0, 0);
    if (call.indices)
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, BufferAccess::Name(*call.indices));
}

void ForgetBuffer(uint32_t serial)
{
    std::erase_if(Memo().vertexArrays,
                  [&](const auto& entry)
                  {
                      const bool gone = entry.first.vertices == serial || entry.first.indices == serial;
                      if (gone)
                          glDeleteVertexArrays(1, &entry.second);
                      return gone;
                  });
    Memo().source = {};
}

void ForgetSurface(uint32_t serial)
{
    Memory& memo = Memo();
    std::erase_if(memo.framebuffers,
                  [&](const Pair& pair)
                  {
                      const bool gone = pair.colour == serial || pair.depth == serial;
                      if (gone)
                          glDeleteFramebuffers(1, &pair.framebuffer);
                      return gone;
                  });
    for (uint32_t& texture : memo.textures)
        if (texture == serial)
            texture = 0;
    if (memo.colour && SurfaceAccess::Serial(*memo.colour) == serial)
        memo.colour = nullptr;
    if (memo.depth && SurfaceAccess::Serial(*memo.depth) == serial)
        memo.depth = nullptr;
    ForgetTarget();
}

// Draws

static void DrawPoints(const DrawCall& call)
{
    Memo().source = {};
    Send(glBindVertexArray, Memo().pointArray);
    SendPointers(call, call.first, 1);
    Send(glDrawArraysInstanced, GL_TRIANGLE_STRIP, 0, 4, call.count);
}

/// Without a card this thread prepares all triangles, and the other cores fill them as soon as they are told
/// to. If told only at the end of the scene, they would idle until then, and cost a quarter of the frame.
static void KeepCoresBusy(int corners)
{
    constexpr int enough = 100000; // to be worth the time that it takes to wake them
    Memory& memo = Memo();
    if (!memo.drawsInSoftware || (memo.cornersSinceFlush += corners) < enough)
        return;
    memo.cornersSinceFlush = 0;
    Send(glFlush);
    HoldFence();
}

void Draw(const DrawCall& call)
{
    if (!context || !Memo().colour || !call.vertexShader || !*call.vertexShader || !call.pixelShader ||
        !*call.pixelShader || !call.vertices || !*call.vertices || call.count < 1)
        return;
    std::array<const Surface*, TextureStages> textures = call.textures;
    for (const Surface*& texture : textures)
        if (texture)
            texture = &PlainPicture(*texture);
    const bool points = call.primitive == Primitive::Points;
    BindTarget();
    SendScreenConstants(points);
    if (points && call.state.cull != Cull::None)
    {
        DrawState state = call.state;
        state.cull = Cull::None;
        SendState(state);
    }
    else
        SendState(call.state);
    for (int i = 0; i < TextureStages; ++i)
    {
        BindTexture(i, textures[i]);
        if (textures[i])
            SendSampler(i, call.samplers[i]);
    }
    if (call.depth)
        BindTexture(TextureStages + (call.depth->Layout().samples > 1), call.depth);
    if (!UseProgram(*call.vertexShader, *call.pixelShader, call.state.alphaReference != 0))
        return;
    ++graphicsCounters.draws;
    if (points)
        return DrawPoints(call);

    BindVertices(call);
    constexpr GLenum modes[] = {GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_LINES};
    const GLenum mode = modes[size_t(call.primitive)];
    if (call.indices)
        Send(glDrawElements, mode, call.count, GL_UNSIGNED_SHORT,
             reinterpret_cast<const void*>(size_t(call.first) * sizeof(uint16_t)));
    else
        Send(glDrawArrays, mode, call.first, call.count);
    KeepCoresBusy(call.count);
}

void Clear(const ClearValues& values)
{
    Memory& memo = Memo();
    if (!context || !memo.colour)
        return;
    BindTarget();
    memo.state.reset(); // masks and scissor are about to change
    glEnable(GL_SCISSOR_TEST);
    glScissor(memo.viewport.x, memo.viewport.y, memo.viewport.width, memo.viewport.height);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    glStencilMask(0xFF);
    const auto channel = [&](int shift) { return float(values.colour >> shift & 0xFF) / 255.0f; };
    glClearColor(channel(16), channel(8), channel(0), channel(24));
    glClearDepth(values.depth);
    glClearStencil(values.stencil);
    Send(glClear, (values.clearColour ? GL_COLOR_BUFFER_BIT : 0u) |
                      (values.clearDepth ? GL_DEPTH_BUFFER_BIT : 0u) |
                      (values.clearStencil ? GL_STENCIL_BUFFER_BIT : 0u));
}

// The device

bool SetGraphicsMode(const GraphicsMode& mode)
{
    if (graphicsFaults.condition == DeviceCondition::Lost ||
        (graphicsFaults.refuses && graphicsFaults.refuses(mode)) || !OpenContext())
        return false;
    backBuffer = {};
    backBufferDepth = {};
    Surface colour({.width = mode.width, .height = mode.height, .target = true, .samples = mode.samples});
    Surface depth;
    if (mode.depth != PixelFormat::None)
        depth = Surface({.width = mode.width,
                         .height = mode.height,
                         .format = mode.depth,
                         .target = true,
                         .samples = mode.samples});
    if (!colour || (mode.depth != PixelFormat::None && !depth))
        return false;
    backBuffer = std::move(colour);
    backBufferDepth = std::move(depth);
    WaitForScreen(mode.verticalSync);
    SetTarget(backBuffer, backBufferDepth ? &backBufferDepth : nullptr);
    Clear({.clearColour = true, .clearDepth = true, .clearStencil = true});
    graphicsFaults.condition = DeviceCondition::Working;
    return true;
}

void WaitForScreen(bool wait)
{
    SDL_GL_SetSwapInterval(wait ? 1 : 0);
}

void CloseGraphics()
{
    CloseContext();
}

DeviceCondition GetDeviceCondition()
{
    return graphicsFaults.condition;
}

/// The largest rectangle with this aspect that fits into the window.
static Rectangle FitPicture(int width, int height, float aspect)
{
    Rectangle fit{0, 0, width, height};
    if (float(width) > float(height) * aspect * 1.01f)
        fit.width = int(float(height) * aspect + 0.5f);
    else if (float(height) * aspect > float(width) * 1.01f)
        fit.height = int(float(width) / aspect + 0.5f);
    fit.x = (width - fit.width) / 2;
    fit.y = (height - fit.height) / 2;
    return fit;
}

bool ShowPicture(float aspect)
{
    if (!context || graphicsFaults.condition != DeviceCondition::Working)
        return false;
    const int width = backBuffer.Layout().width, height = backBuffer.Layout().height;
    const Surface& plain = PlainPicture(backBuffer);

    int windowWidth = 0, windowHeight = 0;
    GetClientSize(windowWidth, windowHeight);
    const Rectangle fit = FitPicture(windowWidth, windowHeight, aspect);
    const GLuint source = GetFramebuffer(&plain, nullptr);
    ForgetTarget();
    glDisable(GL_SCISSOR_TEST);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    if (fit.width < windowWidth || fit.height < windowHeight)
    {
        glClearColor(0, 0, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        HoldFence(); // the copy below is a drawing of its own
    }
    glBindFramebuffer(GL_READ_FRAMEBUFFER, source);
    // The first row in memory is the picture's top, the window's first row its bottom.
    glBlitFramebuffer(0, 0, width, height, fit.x, fit.y + fit.height, fit.x + fit.width, fit.y,
                      GL_COLOR_BUFFER_BIT,
                      fit.width == width && fit.height == height ? GL_NEAREST : GL_LINEAR);
    HoldFence();
    SDL_GL_SwapWindow(SdlWindow());
    return true;
}
}
