#include "common/MeshModel.h"

#include "common/ByteWriter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <stdexcept>
#include <string>
#include <tuple>
#include <unordered_map>

// Pieces

uint32_t MeshPiece::AddVertex(const MeshVertex& vertex)
{
    vertices.push_back(vertex);
    return uint32_t(vertices.size() - 1);
}

void MeshPiece::AddTriangle(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c)
{
    for (const MeshVertex* corner : {&a, &b, &c})
        corners.push_back(AddVertex(*corner));
}

void MeshPiece::AddQuad(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c, const MeshVertex& d)
{
    const uint32_t first = AddVertex(a);
    for (const MeshVertex* corner : {&b, &c, &d})
        AddVertex(*corner);
    corners.insert(corners.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
}

/// Points out of the side from which the corners run clockwise; the larger the triangle, the longer.
static Vector3 FrontOf(const Vector3& a, const Vector3& b, const Vector3& c)
{
    return Cross(c - a, b - a);
}

void MeshPiece::SmoothNormals(float crease)
{
    struct Face
    {
        Vector3 front, unit;
    };
    std::vector<Face> faces;
    std::map<std::tuple<float, float, float>, std::vector<size_t>> facesAt;
    for (size_t i = 0; i + 2 < corners.size(); i += 3)
    {
        const Vector3 front = FrontOf(vertices[corners[i]].position, vertices[corners[i + 1]].position,
                                      vertices[corners[i + 2]].position);
        for (size_t k = i; k < i + 3; ++k)
        {
            const Vector3& place = vertices[corners[k]].position;
            facesAt[{place.x, place.y, place.z}].push_back(faces.size());
        }
        faces.push_back({front, Vec3Normalise(front)});
    }

    // A corner whose faces get different normals needs a vertex for each.
    std::vector<MeshVertex> smooth;
    const float minCosine = std::cos(crease);
    for (size_t i = 0; i < corners.size(); ++i)
    {
        MeshVertex vertex = vertices[corners[i]];
        const Vector3& own = faces[i / 3].unit;
        Vector3 sum;
        for (const size_t face : facesAt[{vertex.position.x, vertex.position.y, vertex.position.z}])
            if (Dot(faces[face].unit, own) >= minCosine)
                sum += faces[face].front;
        vertex.normal = Vec3Normalise(sum);
        corners[i] = uint32_t(smooth.size());
        smooth.push_back(vertex);
    }
    vertices = std::move(smooth);
}

void MeshPiece::FindTangents()
{
    // Equal vertices share theirs, and are stored once then. Where a texture is mirrored, its sides keep their own.
    std::map<std::array<float, 9>, Vector3> sums;
    std::vector<Vector3*> sumOf(vertices.size());
    for (size_t i = 0; i + 2 < corners.size(); i += 3)
    {
        const MeshVertex &a = vertices[corners[i]], &b = vertices[corners[i + 1]],
                         &c = vertices[corners[i + 2]];
        const float u1 = b.texture[0].u - a.texture[0].u, v1 = b.texture[0].v - a.texture[0].v;
        const float u2 = c.texture[0].u - a.texture[0].u, v2 = c.texture[0].v - a.texture[0].v;
        const float area = u1 * v2 - u2 * v1;
        const Vector3 along =
            ((b.position - a.position) * v2 - (c.position - a.position) * v1) * (area < 0 ? -1.0f : 1.0f);
        for (size_t k = i; k < i + 3; ++k)
        {
            const auto& [x, y, z] = vertices[corners[k]].position;
            const Vector3& normal = vertices[corners[k]].normal;
            const TexturePoint& place = vertices[corners[k]].texture[0];
            Vector3*& sum = sumOf[corners[k]];
            if (!sum)
                sum = &sums[{x, y, z, normal.x, normal.y, normal.z, place.u, place.v, float(area < 0)}];
            *sum += along;
        }
    }
    for (size_t i = 0; i < vertices.size(); ++i)
        if (sumOf[i])
        {
            MeshVertex& vertex = vertices[i];
            const Vector3 level = *sumOf[i] - vertex.normal * Dot(*sumOf[i], vertex.normal);
            vertex.tangent = Vec3Normalise(level);
        }
}

// Models

int MeshModel::AddTexture(std::vector<std::byte> file)
{
    textures.push_back(std::move(file));
    return int(textures.size() - 1);
}

MeshPiece& MeshModel::AddPiece(const MeshMaterial& material, int group, int sector, int level)
{
    MeshPiece piece;
    piece.material = material;
    piece.group = group;
    piece.sector = sector;
    piece.level = level;
    groupCount = std::max(groupCount, group + 1);
    pieces.push_back(std::move(piece));
    return pieces.back();
}

// Writing

namespace
{
struct Record
{
    uint32_t buffer = 0, firstVertex = 0xFFFFFFFF, lastVertex = 0, firstIndex = 0, indexCount = 0;
};

struct Part
{
    uint32_t flags = 0, stageBytes = 0;
    std::vector<MeshLayer> layers;
    /// By sector and level.
    std::map<int, std::array<std::vector<Record>, 3>> chunks;
};

/// Vertices of one layout with the triangles between them. Equal vertices are stored once.
struct Buffer
{
    uint32_t partFlags = 0, stageBytes = 0;
    MeshVertexLayout layout;
    ByteWriter vertices;
    std::vector<uint32_t> moreColours[2];
    std::vector<uint16_t> indices;
    std::unordered_map<std::string, uint16_t> known;
};
}

static uint32_t PackUnit(const Vector3& direction)
{
    const auto channel = [](float value) { return int(std::lround(value * 127 + 128)); };
    return PackColour(channel(direction.x), channel(direction.y), channel(direction.z));
}

static void WriteVertex(ByteWriter& to, const MeshVertexLayout& layout, const MeshVertex& vertex)
{
    const auto put = [&](const Vector3& v)
    {
        to.Float(v.x);
        to.Float(v.y);
        to.Float(v.z);
    };
    put(vertex.position);
    if (layout.sideways >= 0)
        to.Float(vertex.sideways);
    if (layout.normal >= 0)
        put(vertex.normal);
    if (layout.colour >= 0)
        to.U32(vertex.colours[0]);
    if (layout.bones >= 0)
        to.U32(PackColour(vertex.bones[0], vertex.bones[1], int(std::lround(vertex.firstWeight * 255))));
    for (int i = 0; i < 4; ++i)
        if (layout.texture[i] >= 0)
        {
            to.Float(vertex.texture[i].u);
            to.Float(vertex.texture[i].v);
        }
    if (layout.tangent >= 0)
        to.U32(PackUnit(vertex.tangent));
}

static uint16_t AddVertex(Buffer& buffer, const MeshVertex& vertex)
{
    ByteWriter bytes;
    WriteVertex(bytes, buffer.layout, vertex);
    const size_t size = bytes.bytes.size();
    for (int set = 1; set < buffer.layout.colourSets; ++set)
        bytes.U32(vertex.colours[set]);
    const std::string key(reinterpret_cast<const char*>(bytes.bytes.data()), bytes.bytes.size());

    const auto [place, isNew] = buffer.known.try_emplace(key, uint16_t(buffer.known.size()));
    if (isNew)
    {
        buffer.vertices.Put(std::span(bytes.bytes).first(size));
        for (int set = 1; set < buffer.layout.colourSets; ++set)
            buffer.moreColours[set - 1].push_back(vertex.colours[set]);
    }
    return place->second;
}

namespace
{
class MeshWriter
{
public:
    explicit MeshWriter(const MeshModel& model) : model(model), groups(size_t(model.groupCount))
    {
        for (const MeshPiece& piece : model.pieces)
            AddPiece(piece);
    }

    std::vector<std::byte> Write();

private:
    void AddPiece(const MeshPiece& piece);
    Part& PartOf(const MeshPiece& piece);
    size_t BufferOf(const Part& part);

    const MeshModel& model;
    std::vector<std::vector<Part>> groups;
    std::vector<Buffer> buffers;
    int levelCount = 1;
};
}

Part& MeshWriter::PartOf(const MeshPiece& piece)
{
    const MeshMaterial& material = piece.material;
    if (material.layers.size() > 4 || material.flags & (MeshShortPosition | MeshShortTexture))
        throw std::invalid_argument("no part can be made of such a material");
    Part part;
    part.flags = material.flags;
    part.layers = material.layers;
    for (size_t i = 0; i < material.layers.size(); ++i)
    {
        part.stageBytes |= uint32_t(material.layers[i].operation) << 8 * i;
        part.flags |= material.layers[i].ownPlace ? 0u : uint32_t(MeshNoTexturePlace) << i;
    }
    std::vector<Part>& group = groups[piece.group];
    const auto same = std::find_if(group.begin(), group.end(),
                                   [&](const Part& other)
                                   { return other.flags == part.flags && other.layers == part.layers; });
    return same != group.end() ? *same : group.emplace_back(std::move(part));
}

size_t MeshWriter::BufferOf(const Part& part)
{
    constexpr size_t maxVertices = 0xFFFF;
    for (size_t i = 0; i < buffers.size(); ++i)
        if (buffers[i].partFlags == part.flags && buffers[i].stageBytes == part.stageBytes &&
            buffers[i].known.size() + 3 <= maxVertices)
            return i;
    buffers.push_back({part.flags, part.stageBytes, {part.flags, part.stageBytes}, {}, {}, {}, {}});
    return buffers.size() - 1;
}

void MeshWriter::AddPiece(const MeshPiece& piece)
{
    levelCount = std::max(levelCount, piece.level + 1);
    Part& part = PartOf(piece);
    std::vector<Record>& records = part.chunks[piece.sector][piece.level];
    for (size_t i = 0; i + 2 < piece.corners.size(); i += 3)
    {
        const size_t number = BufferOf(part);
        Buffer& buffer = buffers[number];
        const bool goesOn = !records.empty() && records.back().buffer == number &&
                            records.back().firstIndex + records.back().indexCount == buffer.indices.size();
        if (!goesOn)
            records.push_back({.buffer = uint32_t(number), .firstIndex = uint32_t(buffer.indices.size())});
        Record& record = records.back();

        const MeshVertex* corner[3];
        for (int k = 0; k < 3; ++k)
            corner[k] = &piece.vertices[piece.corners[i + k]];
        const Vector3 front = FrontOf(corner[0]->position, corner[1]->position, corner[2]->position);
        if (Dot(front, corner[0]->normal + corner[1]->normal + corner[2]->normal) < 0)
            std::swap(corner[1], corner[2]);
        for (const MeshVertex* vertex : corner)
        {
            const uint16_t index = AddVertex(buffer, *vertex);
            buffer.indices.push_back(index);
            record.firstVertex = std::min<uint32_t>(record.firstVertex, index);
            record.lastVertex = std::max<uint32_t>(record.lastVertex, index);
        }
        record.indexCount += 3;
    }
}

std::vector<std::byte> MeshWriter::Write()
{
    ByteWriter file;
    file.U32(uint32_t(model.sectors.size()));
    for (const MeshSector& sector : model.sectors)
        for (const Vector3& corner : {sector.minimum, sector.maximum})
            for (int axis = 0; axis < 3; ++axis)
                file.Float(corner[axis]);

    file.U32(uint32_t(groups.size()));
    file.U32(uint32_t(levelCount));
    for (const std::vector<Part>& group : groups)
    {
        file.U32(uint32_t(group.size()));
        for (const Part& part : group)
        {
            file.U32(part.flags);
            file.U32(part.stageBytes);
            for (const MeshLayer& layer : part.layers)
                file.U16(uint32_t(layer.texture));
            file.U32(uint32_t(part.chunks.size()));
            for (const auto& [sector, levels] : part.chunks)
            {
                file.U32(uint32_t(sector));
                for (const std::vector<Record>& records : levels)
                    file.U16(uint32_t(records.size()));
                file.U16(0);
                for (const std::vector<Record>& records : levels)
                    for (const Record& record : records)
                        for (const uint32_t number :
                             {record.buffer, record.buffer, uint32_t(TriangleOrder::List), record.firstVertex,
                              record.lastVertex - record.firstVertex + 1, record.firstIndex,
                              record.indexCount})
                            file.U32(number);
            }
        }
    }

    file.U32(uint32_t(buffers.size()));
    for (const Buffer& buffer : buffers)
    {
        file.U32(uint32_t(buffer.known.size()));
        file.Put(buffer.vertices.bytes);
        for (int set = 1; set < buffer.layout.colourSets; ++set)
            file.Array(std::span<const uint32_t>(buffer.moreColours[set - 1]));
    }
    file.U32(uint32_t(buffers.size()));
    for (const Buffer& buffer : buffers)
    {
        file.U32(uint32_t(buffer.indices.size()));
        file.Array(std::span<const uint16_t>(buffer.indices));
    }
    file.U32(uint32_t(model.textures.size()));
    for (const std::vector<std::byte>& texture : model.textures)
        file.Put(texture);
    return std::move(file.bytes);
}

std::vector<std::byte> MakeMeshFile(const MeshModel& model)
{
    return MeshWriter(model).Write();
}
