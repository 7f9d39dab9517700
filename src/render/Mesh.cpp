#include "render/Mesh.h"

#include "core/GameState.h"
#include "files/Channels.h"
#include "render/RenderState.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureFiles.h"

#include <algorithm>

// Layers: a machine, or a screen that is split, may get fewer textures on each part than the file has.

static int MaxLayers()
{
    const int layers = textureSettings.layers;
    if (!(GetGameStateFlags() & LoadingRace) || viewCount < 2)
        return layers;
    return std::min(layers, viewCount == 2 ? 3 : 2);
}

/// The textures of a part that are kept, by their number.
static std::vector<int> ChooseLayers(uint32_t partFlags, uint32_t stageBytes, int maxLayers)
{
    std::vector<int> kept;
    while (kept.size() < 4 && stageBytes >> 8 * kept.size() & 0xFF)
        kept.push_back(int(kept.size()));
    if (maxLayers == 2 && kept.size() > 2 && partFlags & MeshSkipsSecondLayer)
        kept[1] = 2;
    kept.resize(std::min(kept.size(), size_t(maxLayers)));
    return kept;
}

static void KeepLayers(MeshPart& part, int maxLayers)
{
    const MeshPart whole = part;
    part.stageBytes = 0;
    part.textures.fill(MeshPart::NoTexture);
    int to = 0;
    for (const int from : ChooseLayers(whole.flags, whole.stageBytes, maxLayers))
    {
        part.stageBytes |= (whole.stageBytes >> 8 * from & 0xFF) << 8 * to;
        part.textures[to++] = whole.textures[from];
    }
}

/// Takes the places of dropped textures out of the vertices and returns what is left of each, in bytes.
static int KeepLayers(MeshVertices& vertices, int maxLayers)
{
    const MeshVertexLayout& layout = vertices.layout;
    struct Run
    {
        int first, end;
    };
    std::vector<Run> dropped;
    const std::vector<int> kept = ChooseLayers(vertices.partFlags, vertices.stageBytes, maxLayers);
    for (int i = 0; i < 4; ++i)
        if (layout.texture[i] >= 0 && std::find(kept.begin(), kept.end(), i) == kept.end())
            dropped.push_back({layout.texture[i], layout.texture[i] + layout.textureBytes});
    if (dropped.empty())
        return layout.size;

    std::byte* to = vertices.bytes.data();
    for (int i = 0; i < vertices.count; ++i)
    {
        const std::byte* const vertex = &vertices.bytes[size_t(i) * layout.size];
        int from = 0;
        for (const Run& run : dropped)
        {
            to = std::copy(vertex + from, vertex + run.first, to);
            from = run.end;
        }
        to = std::copy(vertex + from, vertex + layout.size, to);
    }
    vertices.bytes.resize(size_t(to - vertices.bytes.data()));
    return int(vertices.bytes.size()) / std::max(vertices.count, 1);
}

// Colours

static void ChooseColours(MeshVertices& vertices, int set)
{
    if (vertices.layout.colour < 0)
        return;
    const bool other = set > 0 && size_t(set) <= vertices.moreColours.size();
    for (int i = 0; i < vertices.count; ++i)
    {
        std::byte* const colour = &vertices.bytes[size_t(i) * vertices.layout.size + vertices.layout.colour];
        if (other)
            std::memcpy(colour, &vertices.moreColours[set - 1][i], 4);
        if (!dx.modulate2x)
            for (int channel = 0; channel < 3; ++channel)
                colour[channel] = std::byte(colourTable[int(colour[channel])]);
    }
}

// Loading

Mesh::Mesh(std::string_view path, std::span<const int> groupCodes, int colourSet)
    : Mesh(*std::make_unique<Loader>(path), groupCodes, colourSet)
{
}

Mesh::Mesh(Loader& loader, std::span<const int> groupCodes, int colourSet)
{
    MeshFile file;
    if (!ReadMeshFile(loader, file))
        return;

    const int layers = MaxLayers();
    for (MeshVertices& vertices : file.vertexBuffers)
    {
        ChooseColours(vertices, colourSet);
        const int stride = KeepLayers(vertices, layers);
        vertexBuffers.push_back({CreateDeviceVertexBuffer(vertices.bytes), stride});
    }
    for (const std::vector<uint16_t>& indices : file.indexBuffers)
        indexBuffers.push_back(CreateDeviceIndexBuffer(indices));

    std::vector<bool> used(size_t(file.textureCount));
    int openTextures = 0;
    for (std::vector<MeshPart>& group : file.groups)
        for (MeshPart& part : group)
        {
            KeepLayers(part, layers);
            for (int& texture : part.textures)
                if (texture >= 0)
                    used[texture] = true;
                else if (texture != MeshPart::NoTexture)
                {
                    const int slot = MeshPart::External(texture); // its own inverse
                    openTextures = std::max(openTextures, slot + 1);
                    texture = file.textureCount + slot;
                }
        }
    textures.resize(size_t(file.textureCount + openTextures));
    for (int i = 0; i < file.textureCount; ++i)
        if (used[i])
        {
            ownTextures.push_back(std::make_unique<Texture>(loader, false));
            textures[i] = ownTextures.back().get();
        }
        else
            SkipTextureData(loader);
    if (loader.Error() != ChannelError::None)
        return;

    ownTextureCount = file.textureCount;
    levelCount = file.levelCount;
    sectors = std::move(file.sectors);
    groups = std::move(file.groups);
    for (size_t i = 0; i < groups.size(); ++i)
        codes.push_back(groupCodes.empty() ? SHADER_GOURAUD : groupCodes[std::min(i, groupCodes.size() - 1)]);
}

void Mesh::BindExternal(int slot, Texture* texture)
{
    const size_t place = size_t(ownTextureCount) + size_t(slot);
    if (place < textures.size())
        textures[place] = texture;
}

// Drawing

void Mesh::Draw(int group, const MeshLook& look, int level, std::span<const int> sortKeys) const
{
    if (size_t(group) >= groups.size())
        return;
    std::vector<const MeshChunk*> order;
    for (const MeshPart& part : groups[group])
    {
        order.clear();
        for (const MeshChunk& chunk : part.chunks)
            order.push_back(&chunk);
        if (!sortKeys.empty())
            std::stable_sort(order.begin(), order.end(),
                             [&](const MeshChunk* a, const MeshChunk* b)
                             { return sortKeys[a->sector] < sortKeys[b->sector]; });

        std::array<Texture*, 4> bound{};
        for (int i = 0; i < 4; ++i)
            bound[i] = part.textures[i] >= 0 ? textures[part.textures[i]] : nullptr;
        const uint32_t word = look.renderWord | (part.flags & MeshTwoSided ? NoCulling : 0u);
        for (const MeshChunk* chunk : order)
            for (const MeshDrawRecord& record : RecordsAt(*chunk, level))
            {
                SetStreams(vertexBuffers[record.vertexBuffer].buffer,
                           vertexBuffers[record.vertexBuffer].stride, &indexBuffers[record.indexBuffer]);
                BindMeshTextures(bound, part.stageBytes, word, codes[group], look.material);
                do
                    DrawTriangles(int(record.firstIndex), int(record.indexCount / 3));
                while (NextPass());
            }
    }
}

std::span<const MeshDrawRecord> Mesh::RecordsAt(const MeshChunk& chunk, int level) const
{
    if (!sectors.empty() && lod.sector != -1 && uint32_t(lod.sector) != chunk.sector)
        return {};
    if (level == SectorLevel)
        level = sectors.empty() ? 0 : sectors[chunk.sector].level;
    if (level < 0)
        return {};
    return chunk.levels[std::min(level, levelCount - 1)];
}

void Mesh::DrawSkinned(std::span<const Transform> bones, int group, const MeshLook& look,
                       float skinScale) const
{
    std::array<Vector4, 3 * MaxMeshBones> registers;
    const size_t count = std::min(bones.size(), size_t(MaxMeshBones));
    for (size_t i = 0; i < count; ++i)
    {
        const auto& [rotation, translation] = bones[i];
        for (int axis = 0; axis < 3; ++axis)
            registers[3 * i + axis] = {rotation.row[0][axis] * skinScale, rotation.row[1][axis] * skinScale,
                                       rotation.row[2][axis] * skinScale, translation[axis]};
    }
    SetVertexConstants(RegisterBones, std::span(registers).first(3 * count));
    Draw(group, look);
}
