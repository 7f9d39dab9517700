#pragma once
// A model as tools put it together, and the writer of mesh files (render/MeshFile.h).
//
//     MeshModel model;
//     MeshMaterial paint{.flags = MeshNormals, .layers = {{model.AddTexture(MakeTextureFile(...))}}};
//     MeshPiece& box = model.AddPiece(paint);
//     box.AddQuad(a, b, c, d);
//     Save("overlays/box.mesh", MakeMeshFile(model));
//
// The order of a triangle's corners does not matter: its front is where their normals point, which tools fill
// in even for materials that store none.

#include "render/Batch.h"
#include "render/MeshFile.h"
#include "render/TextureStages.h"

#include <deque>

struct MeshVertex
{
    Vector3 position, normal;
    TexturePoint texture[4]; ///< by layer
    uint32_t colours[3] = {0xFF808080, 0xFF808080,
                           0xFF808080}; ///< by colour set; 0xAARRGGBB, half is neutral
    uint8_t bones[2] = {0, 0};
    float firstWeight = 1; ///< of the first bone; the second has the rest
    Vector3 tangent{1, 0, 0};
    float sideways = 0;
};

struct MeshLayer
{
    int texture = MeshPart::NoTexture; ///< from AddTexture(), or MeshPart::External()
    uint8_t operation = STAGE_TEXTURE; ///< a stage byte (TextureStages.h)
    bool ownPlace = true;              ///< has coordinates in the vertices
    bool operator==(const MeshLayer&) const = default;
};

/// What the triangles of a part have in common.
struct MeshMaterial
{
    uint32_t flags =
        0; ///< MeshPartFlag without those that the layers bring; the low two bits count colour sets
    std::vector<MeshLayer> layers;
    bool operator==(const MeshMaterial&) const = default;
};

/// Triangles of one material in one group, sector and level of detail.
struct MeshPiece
{
    MeshMaterial material;
    int group = 0;
    int sector = 0;
    int level = 0; ///< 0 the coarsest

    std::vector<MeshVertex> vertices;
    std::vector<uint32_t> corners; ///< three for each triangle

    uint32_t AddVertex(const MeshVertex& vertex);
    void AddTriangle(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c);
    /// The corners in order, either way round.
    void AddQuad(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c, const MeshVertex& d);

    /// Normals from the triangles, whose corners then go clockwise as seen from the front. Vertices at one place share
    /// theirs up to an angle between their faces, in radians.
    void SmoothNormals(float crease);
    /// Tangents along the first layer's u.
    void FindTangents();
};

struct MeshModel
{
    std::vector<MeshSector> sectors; ///< may be empty
    std::vector<std::vector<std::byte>> textures;
    std::deque<MeshPiece> pieces;
    int groupCount = 1; ///< at least; a group may be empty

    /// The number by which layers refer to the texture file.
    int AddTexture(std::vector<std::byte> file);
    MeshPiece& AddPiece(const MeshMaterial& material, int group = 0, int sector = 0, int level = 0);
};

std::vector<std::byte> MakeMeshFile(const MeshModel& model);
