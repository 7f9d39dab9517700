#pragma once
// Vertices and indices on the card, and draws from them.

#include "platform/Graphics.h"
#include "render/Texture.h"

#include <cstddef>
#include <span>
#include <vector>

// Buffers that are written once, such as a mesh's. They outlive a lost device; a refusal ends the program.

platform::Buffer CreateDeviceVertexBuffer(std::span<const std::byte> vertices);
platform::Buffer CreateDeviceIndexBuffer(std::span<const uint16_t> indices);

/// A buffer that is written while the game runs.
class BaseBuffer : public LosableResource
{
public:
    BaseBuffer(platform::Buffer::Use use, int capacity, int elementSize);

    void Lose() override;
    void Restore() override;

    const int capacity;    ///< elements
    const int elementSize; ///< bytes
    platform::Buffer device;

private:
    const platform::Buffer::Use use;
};

/// Takes vertices or indices one after the other and starts again from the front in every frame, so that the
/// card never waits for bytes that it still reads.
class SingleBuffer : public BaseBuffer
{
public:
    using BaseBuffer::BaseBuffer;

    void Lose() override;

    /// Room for more elements, up to the next Send(); null when they don't fit. `first` gets the number of the first.
    std::byte* LockDynamicBuffer(int count, int& first);
    /// Takes back the last `count` elements.
    void GiveBack(int count);
    /// Starts from the front although the frame goes on.
    void Restart();

    struct Range
    {
        int first = 0, count = 0;
    };
    /// What was taken since the last Send(); it is on the card afterwards.
    Range Send();

private:
    std::vector<std::byte> memory; ///< what is being written, at the places that it has on the card
    int frame = -1;                ///< in which it was used last
    int position = 0;              ///< next free element
    int sent = 0;                  ///< elements below this one have been sent
};

/// Keeps a copy of its bytes in main memory. What was written stays on the card until it is written again,
/// even when the device is lost: marks on the road, particles.
class BackedBuffer : public BaseBuffer
{
public:
    BackedBuffer(platform::Buffer::Use use, int capacity, int elementSize);

    void Restore() override;

    template <class Element>
    Element& At(int number)
    {
        return reinterpret_cast<Element*>(memory.data())[number];
    }
    /// Sends elements. No draw already made may read them.
    void Upload(int first, int count);

private:
    std::vector<std::byte> memory;
};

// Draws. Textures, states and shaders are those of the last bind (TextureStages.h, Shaders.h).

/// The buffers of the next draws. Indices may be null for draws without them.
void SetStreams(const platform::Buffer& vertices, int stride, const platform::Buffer* indices);

void DrawTriangles(int firstIndex, int triangles);
void DrawLines(int firstIndex, int lines);
void DrawTriangleStrip(int firstVertex, int triangles);
/// Squares that face the viewer, as large as the shader says.
void DrawPoints(int firstVertex, int points);
