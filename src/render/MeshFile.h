#pragma once
// Mesh files (".mesh", ".planar", ".stencil", ".animmesh", ".track") in main memory, as the game reads and
// the data tools write them.
//
// A mesh is a list of groups; whoever draws it picks them one by one. A group has parts: triangles that share
// textures and a vertex layout. A part has chunks, one for each sector of the world that it reaches into, and
// a chunk has up to three levels of detail, the coarsest first.

#include "core/Maths.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

class Loader;

enum MeshPartFlag : uint32_t
{
    MeshColourSets = 0x03, ///< how many colours a vertex has to choose from
    MeshNormals = 0x04,
    MeshTwoSided = 0x08,
    MeshSkipsSecondLayer = 0x10, ///< where only two textures are drawn, those are the first and the third
    MeshBones = 0x20,
    MeshSideways = 0x40,      ///< a float: how far a billboard's corner lies to the side
    MeshShortPosition = 0x80, ///< 16 bits a number; no shader reads them yet
    MeshShortTexture = 0x100,
    MeshTangents = 0x200, ///< the second texture then has no place of its own
    /// Shifted left by a texture's number: it has no place of its own.
    MeshNoTexturePlace = 0x1000,
};

/// Where the members of a vertex lie, in bytes; -1: it has none.
struct MeshVertexLayout
{
    MeshVertexLayout() = default;
    MeshVertexLayout(uint32_t partFlags, uint32_t stageBytes);
    bool operator==(const MeshVertexLayout&) const = default;

    int sideways = -1;
    int normal = -1;
    int colour = -1; ///< 0xAARRGGBB
    int bones = -1;  ///< red and green: two bones, blue: the weight of the first
    std::array<int, 4> texture{-1, -1, -1, -1};
    int textureBytes = 8; ///< of each texture place
    int tangent = -1;     ///< red, green, blue: direction x 127 + 128
    int size = 12;
    int colourSets = 0; ///< further ones follow all the vertices
};

constexpr int MaxMeshBones = 24; ///< that shaders have room for

struct MeshSector
{
    Vector3 minimum, maximum;
    int level = 0; ///< of detail, chosen in every frame; -1: out of sight
};

/// How the corners of triangles follow each other.
enum class TriangleOrder : uint32_t
{
    List,
    Strip,
    Fan
};

/// A run of triangles in one pair of buffers.
struct MeshDrawRecord
{
    uint32_t vertexBuffer = 0, indexBuffer = 0;
    TriangleOrder order = TriangleOrder::List; ///< always a list once the file has been read
    uint32_t firstIndex = 0, indexCount = 0;
};

struct MeshChunk
{
    uint32_t sector = 0; ///< means nothing in a mesh without sectors
    std::array<std::vector<MeshDrawRecord>, 3> levels;
};

struct MeshPart
{
    /// In `textures`: the mesh's own from 0, none, or what BindExternal() fills in, from -2 downwards.
    static constexpr int NoTexture = -1;
    static constexpr int External(int slot) { return -2 - slot; }

    uint32_t flags = 0;
    uint32_t stageBytes = 0; ///< how the textures join (TextureStages.h); the first 0 ends the list
    std::array<int, 4> textures{NoTexture, NoTexture, NoTexture, NoTexture};
    std::vector<MeshChunk> chunks;
};

struct MeshVertices
{
    uint32_t partFlags = 0, stageBytes = 0; ///< of the parts that draw from here
    MeshVertexLayout layout;
    int count = 0;
    std::vector<std::byte> bytes;
    std::vector<std::vector<uint32_t>> moreColours; ///< for each further set, a colour for each vertex
};

struct MeshFile
{
    std::vector<MeshSector> sectors;
    int levelCount = 1;
    std::vector<std::vector<MeshPart>> groups;
    std::vector<MeshVertices> vertexBuffers;
    std::vector<std::vector<uint16_t>> indexBuffers;
    int textureCount = 0; ///< texture files that follow
};

/// Leaves the loader before the first texture. False, with the loader failed, when anything points beyond
/// what the file holds.
bool ReadMeshFile(Loader& loader, MeshFile& mesh);
