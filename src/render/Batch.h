#pragma once
// The draw batch: sprites, text, menus, sparks and lines, collected and drawn together.
//
// Bind textures and states, add shapes, flush. A shape of another kind or vertex format first flushes those before it.

#include "core/Maths.h"
#include "render/RenderState.h"
#include "render/Shaders.h"

#include <cstdint>

/// A place in a texture.
struct TexturePoint
{
    float u = 0, v = 0;
};

constexpr uint32_t PackColour(int red, int green, int blue, int alpha = 255)
{
    return uint32_t(alpha) << 24 | uint32_t(red) << 16 | uint32_t(green) << 8 | uint32_t(blue);
}

/// `Textures` is how many places in textures it has, and also the number of its format. Colours are 0xAARRGGBB.
template <int Textures>
struct BatchVertex
{
    Vector3 position;
    uint32_t colour = 0xFF808080;
    TexturePoint texture[Textures];
    static constexpr int format = Textures;
};
template <>
struct BatchVertex<0>
{
    Vector3 position;
    uint32_t colour = 0xFFFFFFFF;
    static constexpr int format = 0;
};

// By their size in bytes

using BatchVertex16 = BatchVertex<0>;
using BatchVertex24 = BatchVertex<1>;
using BatchVertex32 = BatchVertex<2>;
using BatchVertex40 = BatchVertex<3>;
using BatchVertex48 = BatchVertex<4>;

enum class BatchKind : uint8_t
{
    None,
    Triangles,
    Lines
};

/// Once, after the device has been made.
void CreateBatchBuffers();

/// Room in the batch, to be written straight away.
struct BatchSpace
{
    void* vertices = nullptr; ///< null: more was asked for than the batch can ever hold
    uint16_t* indices = nullptr;
    int firstVertex = 0; ///< the index of the first of these vertices
};
/// At most 4,096 vertices of formats 0 and 1, 1,024 of the others, and 16,384 indices.
BatchSpace ReserveBatch(BatchKind kind, int format, int vertexCount, int indexCount);

template <class Vertex>
struct TypedBatchSpace
{
    Vertex* vertices = nullptr;
    uint16_t* indices = nullptr;
    int firstVertex = 0;
};
template <class Vertex>
TypedBatchSpace<Vertex> ReserveBatch(BatchKind kind, int vertexCount, int indexCount)
{
    const BatchSpace space = ReserveBatch(kind, Vertex::format, vertexCount, indexCount);
    return {static_cast<Vertex*>(space.vertices), space.indices, space.firstVertex};
}

/// Draws what has been collected.
void FlushBatch(int shaderCode = SHADER_GOURAUD);
/// At the start of a frame: nothing is pending.
void ForgetBatch();

/// Two triangles, 0-1-2 and 0-2-3.
template <class Vertex>
void AddBatchQuad(const Vertex (&corners)[4])
{
    const auto space = ReserveBatch<Vertex>(BatchKind::Triangles, 4, 6);
    for (int i = 0; i < 4; ++i)
        space.vertices[i] = corners[i];
    const int order[6] = {0, 1, 2, 0, 2, 3};
    for (int i = 0; i < 6; ++i)
        space.indices[i] = uint16_t(space.firstVertex + order[i]);
}
template <class Vertex>
void QueueTriangle(const Vertex (&corners)[3])
{
    const auto space = ReserveBatch<Vertex>(BatchKind::Triangles, 3, 3);
    for (int i = 0; i < 3; ++i)
    {
        space.vertices[i] = corners[i];
        space.indices[i] = uint16_t(space.firstVertex + i);
    }
}

// The same by name, so that corners can be written in braces.

inline void AddBatchQuad16(const BatchVertex16 (&corners)[4])
{
    AddBatchQuad(corners);
}
inline void AddBatchQuad24(const BatchVertex24 (&corners)[4])
{
    AddBatchQuad(corners);
}
inline void AddBatchQuad32(const BatchVertex32 (&corners)[4])
{
    AddBatchQuad(corners);
}
inline void AddBatchQuad40(const BatchVertex40 (&corners)[4])
{
    AddBatchQuad(corners);
}
inline void QueueColouredTriangle(const BatchVertex16 (&corners)[3])
{
    QueueTriangle(corners);
}
inline void QueueTexturedTriangle(const BatchVertex24 (&corners)[3])
{
    QueueTriangle(corners);
}
void QueueLine(const BatchVertex16 (&ends)[2]);
