#include "render/Batch.h"

#include "render/Buffers.h"
#include "render/DisplaySettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"

#include <memory>

struct BatchFormat
{
    int stride, capacity;
    std::unique_ptr<SingleBuffer> vertices;
    std::span<std::byte> pending; ///< the last vertices that were given out, colours still to be doubled
};

static BatchFormat formats[] = {
    {sizeof(BatchVertex16), 4096, {}, {}}, {sizeof(BatchVertex24), 4096, {}, {}},
    {sizeof(BatchVertex32), 1024, {}, {}}, {sizeof(BatchVertex40), 1024, {}, {}},
    {sizeof(BatchVertex48), 1024, {}, {}},
};
constexpr int indexCapacity = 16384;
static std::unique_ptr<SingleBuffer> batchIndices;

static BatchKind currentKind = BatchKind::None;
static int currentFormat = -1;

void CreateBatchBuffers()
{
    using Use = platform::Buffer::Use;
    batchIndices = std::make_unique<SingleBuffer>(Use::Indices, indexCapacity, int(sizeof(uint16_t)));
    for (BatchFormat& format : formats)
    {
        format.vertices = std::make_unique<SingleBuffer>(Use::Vertices, format.capacity, format.stride);
        format.pending = {};
    }
    BuildColourTable();
    ForgetBatch();
}

void ForgetBatch()
{
    currentKind = BatchKind::None;
    currentFormat = -1;
}

/// Colours go through the table once their vertices are written, which is when the next ones are asked for. Shapes
/// without a texture keep theirs.
static void MapPendingColours(int format)
{
    std::span<std::byte>& pending = formats[format].pending;
    if (format != 0 && !dx.modulate2x)
        for (size_t at = offsetof(BatchVertex24, colour); at < pending.size(); at += formats[format].stride)
            for (int channel = 0; channel < 3; ++channel)
                pending[at + channel] = std::byte(colourTable[size_t(pending[at + channel])]);
    pending = {};
}

BatchSpace ReserveBatch(BatchKind kind, int format, int vertexCount, int indexCount)
{
    if (kind != currentKind || format != currentFormat)
        FlushBatch();
    MapPendingColours(format);

    SingleBuffer& vertices = *formats[format].vertices;
    int firstVertex = 0, firstIndex = 0;
    std::byte *vertexPlace = nullptr, *indexPlace = nullptr;
    const auto lockBoth = [&]
    {
        vertexPlace = vertices.LockDynamicBuffer(vertexCount, firstVertex);
        indexPlace = batchIndices->LockDynamicBuffer(indexCount, firstIndex);
        if (vertexPlace && indexPlace)
            return true;
        if (vertexPlace)
            vertices.GiveBack(vertexCount);
        if (indexPlace)
            batchIndices->GiveBack(indexCount);
        return false;
    };
    if (!lockBoth())
    {
        FlushBatch();
        if (!vertexPlace)
            vertices.Restart();
        if (!indexPlace)
            batchIndices->Restart();
        if (!lockBoth())
            return {};
    }
    formats[format].pending = {vertexPlace, size_t(vertexCount) * formats[format].stride};
    currentKind = kind;
    currentFormat = format;
    return {vertexPlace, reinterpret_cast<uint16_t*>(indexPlace), firstVertex};
}

void FlushBatch(int shaderCode)
{
    if (currentKind == BatchKind::None)
        return;
    const BatchKind kind = currentKind;
    const int format = currentFormat;
    ForgetBatch();

    MapPendingColours(format);
    SingleBuffer& vertices = *formats[format].vertices;
    vertices.Send();
    const SingleBuffer::Range indices = batchIndices->Send();
    SetStreams(vertices.device, formats[format].stride, &batchIndices->device);
    CommitStreamState(shaderCode, format);
    do
        if (kind == BatchKind::Triangles)
            DrawTriangles(indices.first, indices.count / 3);
        else
            DrawLines(indices.first, indices.count / 2);
    while (NextPass());
}

void QueueLine(const BatchVertex16 (&ends)[2])
{
    const auto space = ReserveBatch<BatchVertex16>(BatchKind::Lines, 2, 2);
    for (int i = 0; i < 2; ++i)
    {
        space.vertices[i] = ends[i];
        space.indices[i] = uint16_t(space.firstVertex + i);
    }
}
