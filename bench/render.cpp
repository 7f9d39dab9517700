// Links: render

#include "Ratio.h"
#include "core/GameState.h"
#include "files/Mount.h"
#include "platform/Window.h"
#include "render/Batch.h"
#include "render/Buffers.h"
#include "render/Device.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <cstring>
#include <filesystem>
#include <vector>

using platform::graphicsCounters;

static void DrawFrame(StateFunction scene)
{
    CurrentDraw = LastUpdatedDraw = scene;
    BeginRenderFrame(true);
}

constexpr int quads = 20'000, stateChanges = 4;

/// As many sprites as a busy frame has.
static void AddSprites()
{
    for (int i = 0; i < quads; ++i)
    {
        if (i % (quads / stateChanges) == 0)
        {
            FlushBatch();
            ApplyRenderStateBits(NoCulling | DepthMode(1) |
                                 Blended(BLEND_MODE(1 + i / (quads / stateChanges))));
        }
        const float x = float(i % 640), y = float(i % 480);
        AddBatchQuad24({{{x, y, 0}, 0xFF808080, {{0, 0}}},
                        {{x + 4, y, 0}, 0xFF808080, {{1, 0}}},
                        {{x + 4, y + 4, 0}, 0xFF808080, {{1, 1}}},
                        {{x, y + 4, 0}, 0xFF808080, {{0, 1}}}});
    }
    FlushBatch();
}

static void WriteSprites(std::vector<BatchVertex24>& vertices, std::vector<uint16_t>& indices)
{
    vertices.clear();
    indices.clear();
    for (int i = 0; i < quads; ++i)
    {
        const float x = float(i % 640), y = float(i % 480);
        vertices.push_back({{x, y, 0}, 0xFF808080, {{0, 0}}});
        vertices.push_back({{x + 4, y, 0}, 0xFF808080, {{1, 0}}});
        vertices.push_back({{x + 4, y + 4, 0}, 0xFF808080, {{1, 1}}});
        vertices.push_back({{x, y + 4, 0}, 0xFF808080, {{0, 1}}});
        for (int corner : {0, 1, 2, 0, 2, 3})
            indices.push_back(uint16_t(i * 4 + corner));
    }
    Keep(indices.data());
}

/// Before the shaders are there the driver gets the vertices but no draws, so that the time is ours.
static void CompareBatch()
{
    std::vector<BatchVertex24> vertices;
    std::vector<uint16_t> indices;
    const double time = Compare(
        "batch 20,000 quads, 4 states", [] { DrawFrame(AddSprites); }, "push_back into vectors",
        [&] { WriteSprites(vertices, indices); });
    std::printf("%-40s %8.3f ms   (aim 2)%s\n", "the same frame", time, time > 2 ? "  MISSED" : "");
}

/// A mesh of 200 parts: each has a texture and a stretch of the indices of its own.
struct Parts
{
    static constexpr int count = 200;
    struct Vertex
    {
        Vector3 place;
        uint32_t colour = 0xFF808080;
        TexturePoint texture;
    };

    Parts()
    {
        std::vector<Vertex> vertices(count * 3);
        std::vector<uint16_t> order(count * 3);
        for (int i = 0; i < count * 3; ++i)
        {
            vertices[i].place = {float(i % 3), float(i % 2), 0};
            order[i] = uint16_t(i);
        }
        buffer = CreateDeviceVertexBuffer(std::as_bytes(std::span(vertices)));
        indices = CreateDeviceIndexBuffer(order);
        for (int i = 0; i < count; ++i)
            textures.push_back(
                std::make_unique<Texture>(CreateDeviceTexture(4, 4, 1, platform::PixelFormat::A8R8G8B8)));
    }

    void Draw() const
    {
        SetWorldMatrix({});
        SetStreams(buffer, sizeof(Vertex), &indices);
        for (int i = 0; i < count; ++i)
        {
            Texture* const used[] = {textures[i].get()};
            BindDrawTextures(used, STAGE_TEXTURE, FullMipFilter, SHADER_GOURAUD);
            do
                DrawTriangles(i * 3, 1);
            while (NextPass());
        }
    }

    platform::Buffer buffer, indices;
    std::vector<std::unique_ptr<Texture>> textures;
};

static void CountCalls()
{
    static const Parts parts;
    const StateFunction scene = []
    {
        AddSprites();
        parts.Draw();
    };
    DrawFrame(scene);
    const auto first = graphicsCounters;
    DrawFrame(scene);
    std::printf("second frame of a scene: %d programs linked, %d buffers made (aim 0)\n",
                int(graphicsCounters.programsLinked - first.programsLinked),
                int(graphicsCounters.buffersMade - first.buffersMade));

    const auto before = graphicsCounters;
    DrawFrame([] { parts.Draw(); });
    const double calls = double(graphicsCounters.calls - before.calls) / Parts::count;
    std::printf("calls into the driver for each of %d mesh parts: %.2f (aim 5)%s\n", Parts::count, calls,
                calls > 5 ? "  MISSED" : "");
}

int main(int, char** arguments)
{
    const std::filesystem::path build = std::filesystem::absolute(arguments[0]).parent_path().parent_path();
    MountChannels(build / "game");
    if (!platform::OpenWindow("bench"))
        return 1;
    vmode.windowed = true;
    ChooseVideoMode();
    CreateBatchBuffers();
    CompareBatch();
    CreateVertexShaders();
    CreatePixelShaders();
    CountCalls();
}
