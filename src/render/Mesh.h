#pragma once
// Models on the card: bikes, riders, the track, shadows.
//
//     const int code = SHADER_LIT;
//     auto* logo = NewInScope<Mesh>("overlays/logo.mesh", std::span(&code, 1));
//     SetWorldFromFrame(place, logo->scale);
//     logo->Draw(0, FullMipFilter);

#include "render/Buffers.h"
#include "render/MeshFile.h"
#include "render/TextureStages.h"

#include <memory>
#include <span>
#include <string_view>
#include <utility>

/// How a mesh is drawn.
struct MeshLook
{
    MeshLook(uint32_t renderWord, StageFunction material = nullptr)
        : renderWord(renderWord), material(std::move(material))
    {
    }

    uint32_t renderWord;
    StageFunction material;
};

class Mesh
{
public:
    /// Reads a mesh file (MeshFile.h). Each group is drawn with a shader code (Shaders.h) of its own; the
    /// last code serves all groups after it. `colourSet` chooses among the colours of the vertices. A damaged
    /// file fails by the path's rule and gives a mesh without groups.
    Mesh(std::string_view path, std::span<const int> groupCodes, int colourSet = 0);
    Mesh(Loader& loader, std::span<const int> groupCodes, int colourSet = 0);
    Mesh(const Mesh&) = delete;
    Mesh& operator=(const Mesh&) = delete;

    int GroupCount() const { return int(groups.size()); }

    /// Detail as each sector's level says.
    static constexpr int SectorLevel = -2;
    /// Draws a group where the world matrix puts it. With `sortKeys`, a number for each sector, the pieces are
    /// drawn in rising order.
    void Draw(int group, const MeshLook& look, int level = SectorLevel,
              std::span<const int> sortKeys = {}) const;
    /// The same, bent by its bones. `skinScale` enlarges what hangs on each bone.
    void DrawSkinned(std::span<const Transform> bones, int group, const MeshLook& look,
                     float skinScale = 1) const;

    /// Fills a texture slot that the file leaves open; null: none.
    void BindExternal(int slot, Texture* texture);

    float scale = 1; ///< of the whole model, for the world matrix
    std::vector<MeshSector> sectors;
    /// What the parts' numbers stand for: the file's own, then those left open.
    /// Null: not there, or not wanted.
    std::vector<Texture*> textures;

private:
    struct VertexBuffer
    {
        platform::Buffer buffer;
        int stride;
    };

    /// What a piece has to draw; nothing when its sector is out of sight.
    std::span<const MeshDrawRecord> RecordsAt(const MeshChunk& chunk, int level) const;

    int levelCount = 1;
    int ownTextureCount = 0;
    std::vector<std::vector<MeshPart>> groups;
    std::vector<int> codes; ///< of the groups
    std::vector<VertexBuffer> vertexBuffers;
    std::vector<platform::Buffer> indexBuffers;
    std::vector<std::unique_ptr<Texture>> ownTextures;
};
