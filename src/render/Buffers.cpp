#include "render/Buffers.h"

#include "core/GameState.h"
#include "core/Log.h"
#include "render/RenderState.h"
#include "render/Shaders.h"

static platform::Buffer MakeBuffer(platform::Buffer::Use use, size_t size, bool dynamic)
{
    platform::Buffer buffer(use, size, dynamic);
    if (!buffer)
        FatalError(use == platform::Buffer::Use::Vertices ? "CreateVertexBuffer call failed"
                                                          : "CreateIndexBuffer call failed");
    return buffer;
}

platform::Buffer CreateDeviceVertexBuffer(std::span<const std::byte> vertices)
{
    platform::Buffer buffer = MakeBuffer(platform::Buffer::Use::Vertices, vertices.size(), false);
    buffer.Write(vertices);
    return buffer;
}

platform::Buffer CreateDeviceIndexBuffer(std::span<const uint16_t> indices)
{
    platform::Buffer buffer = MakeBuffer(platform::Buffer::Use::Indices, indices.size_bytes(), false);
    buffer.Write(std::as_bytes(indices));
    return buffer;
}

BaseBuffer::BaseBuffer(platform::Buffer::Use use, int capacity, int elementSize)
    : capacity(capacity), elementSize(elementSize), use(use)
{
    BaseBuffer::Restore();
}

void BaseBuffer::Lose()
{
    device = {};
}

void BaseBuffer::Restore()
{
    device = MakeBuffer(use, size_t(capacity) * elementSize, true);
}

// Appending

void SingleBuffer::Lose()
{
    BaseBuffer::Lose();
    Restart();
}

void SingleBuffer::Restart()
{
    position = sent = 0;
}

std::byte* SingleBuffer::LockDynamicBuffer(int count, int& first)
{
    if (frame != FrameCounter)
    {
        frame = FrameCounter;
        Restart();
    }
    if (count > capacity - position)
        return nullptr;
    memory.resize(size_t(capacity) * elementSize);
    first = position;
    position += count;
    return memory.data() + size_t(first) * elementSize;
}

void SingleBuffer::GiveBack(int count)
{
    position -= count;
}

SingleBuffer::Range SingleBuffer::Send()
{
    const Range range{sent, position - sent};
    device.Write({memory.data() + size_t(range.first) * elementSize, size_t(range.count) * elementSize},
                 size_t(range.first) * elementSize,
                 range.first == 0 ? platform::BufferWrite::Discard : platform::BufferWrite::Append);
    sent = position;
    return range;
}

// Keeping

BackedBuffer::BackedBuffer(platform::Buffer::Use use, int capacity, int elementSize)
    : BaseBuffer(use, capacity, elementSize), memory(size_t(capacity) * elementSize)
{
}

void BackedBuffer::Restore()
{
    BaseBuffer::Restore();
    Upload(0, capacity);
}

void BackedBuffer::Upload(int first, int count)
{
    if (count > 0)
        device.Write({memory.data() + size_t(first) * elementSize, size_t(count) * elementSize},
                     size_t(first) * elementSize, platform::BufferWrite::Append);
}

// Draws

void SetStreams(const platform::Buffer& vertices, int stride, const platform::Buffer* indices)
{
    nextDraw.vertices = &vertices;
    nextDraw.stride = stride;
    nextDraw.indices = indices;
}

static void Draw(platform::Primitive primitive, int first, int count)
{
    UploadShaderConstants();
    nextDraw.primitive = primitive;
    nextDraw.first = first;
    nextDraw.count = count;
    platform::Draw(nextDraw);
}

void DrawTriangles(int firstIndex, int triangles)
{
    Draw(platform::Primitive::Triangles, firstIndex, triangles * 3);
}
void DrawLines(int firstIndex, int lines)
{
    Draw(platform::Primitive::Lines, firstIndex, lines * 2);
}
void DrawTriangleStrip(int firstVertex, int triangles)
{
    Draw(platform::Primitive::TriangleStrip, firstVertex, triangles > 0 ? triangles + 2 : 0);
}
void DrawPoints(int firstVertex, int points)
{
    Draw(platform::Primitive::Points, firstVertex, points);
}
