// Pictures, buffers and queries on the card. The shader halves are in GraphicsShaders.cpp.

#include "platform/Gl.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

namespace platform
{
uint32_t NextSerial()
{
    static uint32_t last = 0;
    return ++last;
}

// Formats

struct Transfer
{
    PixelFormat format;
    int bytes; ///< for each pixel, or for each block
    GLenum storage, channels, type;
    GLint swizzle[4] = {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA};
};

/// Pixels of 32 bits are stored with blue as their "red", because in that order most drivers take the bytes
/// as they are; the swizzle puts each channel back into its place.
static constexpr Transfer transfers[] = {
    {PixelFormat::A8R8G8B8, 4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, {GL_BLUE, GL_GREEN, GL_RED, GL_ALPHA}},
    {PixelFormat::X8R8G8B8, 4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE, {GL_BLUE, GL_GREEN, GL_RED, GL_ONE}},
    {PixelFormat::R5G6B5, 2, GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5},
    {PixelFormat::A1R5G5B5, 2, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV},
    {PixelFormat::A4R4G4B4, 2, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV},
    {PixelFormat::A8, 1, GL_R8, GL_RED, GL_UNSIGNED_BYTE, {GL_ZERO, GL_ZERO, GL_ZERO, GL_RED}},
    {PixelFormat::V8U8, 2, GL_RG8_SNORM, GL_RG, GL_BYTE, {GL_RED, GL_GREEN, GL_ONE, GL_ONE}},
    {PixelFormat::DXT1, 8, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, 0, 0},
    {PixelFormat::DXT5, 16, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, 0, 0},
};
/// What is drawn into has its channels where shaders put them.
static constexpr Transfer targetTransfer{PixelFormat::A8R8G8B8, 4, GL_RGBA8, GL_BGRA,
                                         GL_UNSIGNED_INT_8_8_8_8_REV};
static constexpr Transfer depthTransfer{PixelFormat::D24S8, 4, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL,
                                        GL_UNSIGNED_INT_24_8};

static bool IsDepth(PixelFormat format)
{
    return format >= PixelFormat::D32 && format <= PixelFormat::D16;
}

static const Transfer* FindTransfer(const SurfaceLayout& layout)
{
    if (IsDepth(layout.format))
        return &depthTransfer;
    if (layout.target)
        return &targetTransfer;
    for (const Transfer& transfer : transfers)
        if (transfer.format == layout.format)
            return &transfer;
    return nullptr;
}

bool IsCompressed(PixelFormat format)
{
    return format == PixelFormat::DXT1 || format == PixelFormat::DXT5;
}

static int BytesPerUnit(PixelFormat format)
{
    for (const Transfer& transfer : transfers)
        if (transfer.format == format)
            return transfer.bytes;
    switch (format)
    {
    case PixelFormat::P8:
        return 1;
    case PixelFormat::X1R5G5B5:
        return 2;
    case PixelFormat::R8G8B8:
        return 3;
    default:
        return 4;
    }
}

int RowBytes(PixelFormat format, int width)
{
    return BytesPerUnit(format) * (IsCompressed(format) ? (width + 3) / 4 : width);
}

int RowCount(PixelFormat format, int height)
{
    return IsCompressed(format) ? (height + 3) / 4 : height;
}

// Surfaces

GLenum TextureTarget(const SurfaceLayout& layout)
{
    return layout.cube ? GL_TEXTURE_CUBE_MAP : layout.samples > 1 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
}

static GLenum FaceTarget(const SurfaceLayout& layout, int face)
{
    return layout.cube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : GL_TEXTURE_2D;
}

/// Drivers that stop at OpenGL 3.3 may not know 16-bit colour.
static GLenum StorageOf(const Transfer& transfer)
{
    static const bool has565 = epoxy_gl_version() >= 41 || epoxy_has_gl_extension("GL_ARB_ES2_compatibility");
    return transfer.storage == GL_RGB565 && !has565 ? GL_RGB8 : transfer.storage;
}

Surface::Surface(const SurfaceLayout& wanted) : layout(wanted)
{
    if (layout.target && !IsDepth(layout.format))
        layout.format = PixelFormat::A8R8G8B8;
    const Transfer* transfer = FindTransfer(layout);
    if (!transfer || !ContextIsOpen() || layout.width < 1 || layout.height < 1 ||
        (layout.target && graphicsFaults.noTargets))
        return;
    if (layout.automaticLevels || layout.levels == 0)
        layout.levels = int(std::bit_width(unsigned(std::max(layout.width, layout.height))));

    while (glGetError() != GL_NO_ERROR)
    {
    }
    const GLenum target = TextureTarget(layout), storage = StorageOf(*transfer);
    glGenTextures(1, &name);
    glBindTexture(target, name);
    if (layout.samples > 1)
        glTexImage2DMultisample(target, layout.samples, storage, layout.width, layout.height, GL_TRUE);
    else
    {
        // In one step where the driver can, which spares it filling what will be written anyway.
        static const bool hasTextureStorage = epoxy_has_gl_extension("GL_ARB_texture_storage");
        if (hasTextureStorage)
            glTexStorage2D(target, layout.levels, storage, layout.width, layout.height);
        for (int level = 0; level < layout.levels && !hasTextureStorage; ++level)
            for (int face = 0; face < (layout.cube ? 6 : 1); ++face)
            {
                const int width = LevelWidth(level), height = LevelHeight(level);
                if (IsCompressed(layout.format))
                {
                    const std::vector<std::byte> empty(LevelBytes(level));
                    glCompressedTexImage2D(FaceTarget(layout, face), level, storage, width, height, 0,
                                           GLsizei(empty.size()), empty.data());
                }
                else
                    glTexImage2D(FaceTarget(layout, face), level, storage, width, height, 0,
                                 transfer->channels, transfer->type, nullptr);
            }
        glTexParameteri(target, GL_TEXTURE_MAX_LEVEL, layout.levels - 1);
        glTexParameteriv(target, GL_TEXTURE_SWIZZLE_RGBA, transfer->swizzle);
    }
    ForgetBoundTexture();

    if (glGetError() != GL_NO_ERROR)
    {
        glDeleteTextures(1, &name);
        name = 0;
        return;
    }
    serial = NextSerial();
}

Surface& Surface::operator=(Surface&& other) noexcept
{
    std::swap(name, other.name);
    std::swap(serial, other.serial);
    std::swap(layout, other.layout);
    std::swap(written, other.written);
    std::swap(copiesAreStale, other.copiesAreStale);
    std::swap(plain, other.plain);
    return *this;
}

Surface::~Surface()
{
    if (!name || !ContextIsOpen())
        return;
    ForgetSurface(serial);
    glDeleteTextures(1, &name);
}

size_t Surface::LevelBytes(int level) const
{
    return size_t(RowBytes(layout.format, LevelWidth(level))) * RowCount(layout.format, LevelHeight(level));
}

static void CopyPixels(const Surface& from, const Surface& to)
{
    const SurfaceLayout &old = from.Layout(), &wanted = to.Layout();
    const bool isScaled = old.width != wanted.width || old.height != wanted.height;
    const GLuint source = GetFramebuffer(&from, nullptr), target = GetFramebuffer(&to, nullptr);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, source);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, target);
    glDisable(GL_SCISSOR_TEST);
    glBlitFramebuffer(0, 0, old.width, old.height, 0, 0, wanted.width, wanted.height, GL_COLOR_BUFFER_BIT,
                      isScaled ? GL_LINEAR : GL_NEAREST);
    ForgetTarget();
}

const Surface& PlainPicture(const Surface& surface)
{
    SurfaceLayout layout = surface.Layout();
    if (layout.samples < 2)
        return surface;
    layout.samples = 0;
    std::unique_ptr<Surface>& plain = SurfaceAccess::Plain(surface);
    const bool isNew = !plain;
    if (isNew)
        plain = std::make_unique<Surface>(layout);
    if (SurfaceAccess::TakeStaleFlag(surface) || isNew)
        CopyPixels(surface, *plain);
    return *plain;
}

void CopyPicture(const Surface& from, const Surface& to)
{
    if (from && to && ContextIsOpen())
        CopyPixels(PlainPicture(from), to);
}

std::vector<std::byte> Surface::Read(int level, int face) const
{
    if (!name || !ContextIsOpen() || level >= layout.levels)
        return {};
    if (layout.samples > 1)
        return PlainPicture(*this).Read();

    const Transfer* transfer = FindTransfer(layout);
    std::vector<std::byte> pixels(LevelBytes(level));
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glFinish(); // some drivers hand out the picture before their draws into it have ended
    glBindTexture(TextureTarget(layout), name);
    if (IsCompressed(layout.format))
        glGetCompressedTexImage(FaceTarget(layout, face), level, pixels.data());
    else
        glGetTexImage(FaceTarget(layout, face), level, transfer->channels, transfer->type, pixels.data());
    ForgetBoundTexture();
    return pixels;
}

void Surface::Write(std::span<const std::byte> pixels, int level, int face)
{
    if (!name || !ContextIsOpen() || level >= layout.levels || pixels.size() < LevelBytes(level))
        return;
    const Transfer* transfer = FindTransfer(layout);
    const int width = LevelWidth(level), height = LevelHeight(level);

    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glBindTexture(TextureTarget(layout), name);
    if (IsCompressed(layout.format))
        glCompressedTexSubImage2D(FaceTarget(layout, face), level, 0, 0, width, height, transfer->storage,
                                  GLsizei(LevelBytes(level)), pixels.data());
    else
        glTexSubImage2D(FaceTarget(layout, face), level, 0, 0, width, height, transfer->channels,
                        transfer->type, pixels.data());
    ForgetBoundTexture();
    written = true;
}

SurfaceLock::SurfaceLock(Surface& surface, int level, int face)
    : pitch(RowBytes(surface.Layout().format, surface.LevelWidth(level))),
      surface(surface),
      level(level),
      face(face)
{
    if (surface.HasContent())
        pixels = surface.Read(level, face);
    pixels.resize(surface.LevelBytes(level));
}

SurfaceLock::~SurfaceLock()
{
    surface.Write(pixels, level, face);
}

// Buffers

Buffer::Buffer(Use use, size_t size, bool dynamic) : use(use), dynamic(dynamic), size(size)
{
    if (!ContextIsOpen())
        return;
    glGenBuffers(1, &name);
    glBindBuffer(GL_COPY_WRITE_BUFFER, name);
    glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(size), nullptr, dynamic ? GL_STREAM_DRAW : GL_STATIC_DRAW);
    serial = NextSerial();
    ++graphicsCounters.buffersMade;
}

Buffer& Buffer::operator=(Buffer&& other) noexcept
{
    std::swap(name, other.name);
    std::swap(serial, other.serial);
    std::swap(use, other.use);
    std::swap(dynamic, other.dynamic);
    std::swap(size, other.size);
    return *this;
}

Buffer::~Buffer()
{
    if (!name || !ContextIsOpen())
        return;
    ForgetBuffer(serial);
    glDeleteBuffers(1, &name);
}

void Buffer::Write(std::span<const std::byte> bytes, size_t offset, BufferWrite how)
{
    if (!name || !ContextIsOpen() || bytes.empty() || offset > size || bytes.size() > size - offset)
        return;
    Send(glBindBuffer, GL_COPY_WRITE_BUFFER, name);
    if (how == BufferWrite::Discard)
        Send(glBufferData, GL_COPY_WRITE_BUFFER, GLsizeiptr(size), nullptr,
             dynamic ? GL_STREAM_DRAW : GL_STATIC_DRAW);
    if (how == BufferWrite::Append)
    {
        ++graphicsCounters.calls;
        void* place =
            glMapBufferRange(GL_COPY_WRITE_BUFFER, GLintptr(offset), GLsizeiptr(bytes.size()),
                             GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT | GL_MAP_INVALIDATE_RANGE_BIT);
        if (place)
        {
            std::memcpy(place, bytes.data(), bytes.size());
            Send(glUnmapBuffer, GL_COPY_WRITE_BUFFER);
            return;
        }
    }
    Send(glBufferSubData, GL_COPY_WRITE_BUFFER, GLintptr(offset), GLsizeiptr(bytes.size()), bytes.data());
}

// Queries

static GLuint counting = 0; ///< the query between Begin and End

PixelQuery PixelQuery::Make()
{
    PixelQuery query;
    if (ContextIsOpen() && !graphicsFaults.noQueries)
        glGenQueries(1, &query.name);
    return query;
}

PixelQuery& PixelQuery::operator=(PixelQuery&& other) noexcept
{
    std::swap(name, other.name);
    std::swap(samples, other.samples);
    return *this;
}

PixelQuery::~PixelQuery()
{
    if (!name || !ContextIsOpen())
        return;
    End();
    glDeleteQueries(1, &name);
}

bool PixelQuery::Begin()
{
    if (!name || counting)
        return false;
    samples = std::max(SamplesOfTarget(), 1);
    glBeginQuery(GL_SAMPLES_PASSED, name);
    counting = name;
    return true;
}

bool PixelQuery::End()
{
    if (!name || counting != name)
        return false;
    glEndQuery(GL_SAMPLES_PASSED);
    counting = 0;
    return true;
}

bool PixelQuery::GetResult(uint32_t& pixels) const
{
    GLuint available = 0, count = 0;
    glGetQueryObjectuiv(name, GL_QUERY_RESULT_AVAILABLE, &available);
    if (!available)
        return false;
    glGetQueryObjectuiv(name, GL_QUERY_RESULT, &count);
    pixels = count / uint32_t(samples);
    return true;
}
}
