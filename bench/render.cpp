// Links: render common

#include "Game.h"
#include "Ratio.h"
#include "common/MeshModel.h"
#include "common/TextureWriter.h"
#include "core/GameState.h"
#include "files/Channels.h"
#include "files/Mount.h"
#include "render/Batch.h"
#include "render/Mesh.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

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
            ApplyRenderStateBits(NoCulling | NoDepth | Blended(BLEND_MODE(1 + i / (quads / stateChanges))));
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

/// A mesh whose parts each have a texture of their own.
static Mesh MakeMesh(int parts)
{
    MeshModel model;
    for (int i = 0; i < parts; ++i)
    {
        Image picture(TEX_RGBA32);
        picture.Create(4, 4);
        const MeshMaterial material{.flags = 1, .layers = {{model.AddTexture(MakeTextureFile(picture, {}))}}};
        MeshVertex corners[3];
        for (int corner = 0; corner < 3; ++corner)
            corners[corner].position = {float(i + corner % 2), float(corner / 2), 0};
        model.AddPiece(material).AddTriangle(corners[0], corners[1], corners[2]);
    }
    const std::vector<std::byte> file = MakeMeshFile(model);
    constexpr const char* path = "save|bench.mesh";
    Saver saver(path);
    saver.Write(file.data(), file.size());
    saver.Close();
    const int code = SHADER_GOURAUD;
    Loader loader(path);
    return Mesh(loader, {&code, 1});
}

static void CountCalls()
{
    constexpr int parts = 200;
    static const Mesh mesh = MakeMesh(parts);
    RemoveFile("save|bench.mesh");
    const StateFunction scene = []
    {
        AddSprites();
        mesh.Draw(0, FullMipFilter);
    };
    DrawFrame(scene);
    const auto first = graphicsCounters;
    DrawFrame(scene);
    std::printf("second frame of a scene: %d programs linked, %d buffers made (aim 0)\n",
                int(graphicsCounters.programsLinked - first.programsLinked),
                int(graphicsCounters.buffersMade - first.buffersMade));

    const auto before = graphicsCounters;
    DrawFrame([] { mesh.Draw(0, FullMipFilter); });
    const double calls = double(graphicsCounters.calls - before.calls) / parts;
    std::printf("calls into the driver for each of %d mesh parts: %.2f (aim 5)%s\n", parts, calls,
                calls > 5 ? "  MISSED" : "");
}

int main(int, char** arguments)
{
    MountChannels(BuildFolder(arguments[0]) / "game");
    if (!OpenBenchWindow())
        return 1;
    CompareBatch();
    CreateVertexShaders();
    CreatePixelShaders();
    CountCalls();
}
