#include "render/MeshFile.h"

#include "files/Channels.h"

#include <algorithm>

MeshVertexLayout::MeshVertexLayout(uint32_t partFlags, uint32_t stageBytes)
{
    const auto place = [this](bool present, int bytes)
    {
        const int offset = size;
        size += present ? bytes : 0;
        return present ? offset : -1;
    };
    size = partFlags & MeshShortPosition ? 6 : 12;
    sideways = place(partFlags & MeshSideways, 4);
    normal = place(partFlags & MeshNormals, 12);
    colourSets = int(partFlags & MeshColourSets);
    colour = place(colourSets, 4);
    bones = place(partFlags & MeshBones, 4);
    textureBytes = partFlags & MeshShortTexture ? 4 : 8;
    for (int i = 0; i < 4 && stageBytes >> 8 * i & 0xFF; ++i)
        texture[i] = place(!(partFlags & MeshNoTexturePlace << i) && !(partFlags & MeshTangents && i == 1),
                           textureBytes);
    tangent = place(partFlags & MeshTangents, 4);
}

/// A count of things that take at least so many bytes each. A damaged one must not claim endless memory.
static size_t ReadCount(Loader& loader, size_t bytesEach)
{
    const uint32_t count = loader.ReadU32();
    if (count <= size_t(loader.BytesLeft()) / bytesEach)
        return count;
    loader.Fail();
    return 0;
}

static void ReadPart(Loader& loader, MeshPart& part)
{
    part.flags = loader.ReadU32();
    part.stageBytes = loader.ReadU32();
    for (int i = 0; i < 4 && part.stageBytes >> 8 * i & 0xFF; ++i)
        part.textures[i] = int16_t(loader.ReadU16());

    part.chunks.resize(ReadCount(loader, 12));
    for (MeshChunk& chunk : part.chunks)
    {
        chunk.sector = loader.ReadU32();
        const int counts[3] = {loader.ReadU16(), loader.ReadU16(), loader.ReadU16()};
        loader.ReadU16(); // means nothing
        if (counts[0] + counts[1] + counts[2] > loader.BytesLeft() / 28)
        {
            loader.Fail();
            return;
        }
        for (int level = 0; level < 3; ++level)
            chunk.levels[level].resize(size_t(counts[level]));
        for (std::vector<MeshDrawRecord>& records : chunk.levels)
            for (MeshDrawRecord& record : records)
            {
                record.vertexBuffer = loader.ReadU32();
                record.indexBuffer = loader.ReadU32();
                record.order = TriangleOrder(loader.ReadU32());
                loader.ReadU32(); // the lowest vertex and
                loader.ReadU32(); // their number, which the card does not ask for
                record.firstIndex = loader.ReadU32();
                record.indexCount = loader.ReadU32();
            }
    }
}

template <class Visit>
static void ForEachRecord(MeshFile& mesh, Visit visit)
{
    for (std::vector<MeshPart>& group : mesh.groups)
        for (MeshPart& part : group)
            for (MeshChunk& chunk : part.chunks)
                for (std::vector<MeshDrawRecord>& records : chunk.levels)
                    for (MeshDrawRecord& record : records)
                        visit(record, part);
}

static void ReadVertices(Loader& loader, MeshVertices& vertices)
{
    vertices.count = int(ReadCount(loader, size_t(vertices.layout.size)));
    vertices.bytes.resize(size_t(vertices.count) * size_t(vertices.layout.size));
    loader.Read(vertices.bytes.data(), vertices.bytes.size());

    const int furtherSets = std::max(vertices.layout.colourSets - 1, 0);
    if (int64_t(furtherSets) * vertices.count > loader.BytesLeft() / 4)
    {
        loader.Fail();
        return;
    }
    vertices.moreColours.assign(size_t(furtherSets), std::vector<uint32_t>(size_t(vertices.count)));
    for (std::vector<uint32_t>& colours : vertices.moreColours)
        loader.Read(colours.data(), colours.size() * 4);
}

/// Whether everything that refers to something else refers to what exists.
static bool IsSane(MeshFile& mesh)
{
    for (const MeshVertices& vertices : mesh.vertexBuffers)
        if (vertices.layout.bones >= 0)
            for (size_t place = size_t(vertices.layout.bones); place < vertices.bytes.size();
                 place += size_t(vertices.layout.size))
                if (int(vertices.bytes[place + 1]) >= MaxMeshBones ||
                    int(vertices.bytes[place + 2]) >= MaxMeshBones)
                    return false;

    for (const std::vector<MeshPart>& group : mesh.groups)
        for (const MeshPart& part : group)
        {
            for (const int texture : part.textures)
                if (texture >= mesh.textureCount)
                    return false;
            for (const MeshChunk& chunk : part.chunks)
                if (!mesh.sectors.empty() && chunk.sector >= mesh.sectors.size())
                    return false;
        }

    bool valid = true;
    uint64_t unrolled = 0;            // indices of strips and fans, which become longer
    uint64_t named = 0, maxNamed = 0; // levels may share indices, but only so often
    for (const std::vector<uint16_t>& indices : mesh.indexBuffers)
        maxNamed += 16 * indices.size();
    ForEachRecord(mesh,
                  [&](const MeshDrawRecord& record, const MeshPart&)
                  {
                      if (!valid || record.vertexBuffer >= mesh.vertexBuffers.size() ||
                          record.indexBuffer >= mesh.indexBuffers.size() || record.order > TriangleOrder::Fan)
                      {
                          valid = false;
                          return;
                      }
                      const std::vector<uint16_t>& indices = mesh.indexBuffers[record.indexBuffer];
                      const int vertices = mesh.vertexBuffers[record.vertexBuffer].count;
                      unrolled += record.order == TriangleOrder::List ? 0 : record.indexCount;
                      named += record.indexCount;
                      valid = unrolled < 1 << 24 && named <= maxNamed &&
                              record.firstIndex <= indices.size() &&
                              record.indexCount <= indices.size() - record.firstIndex &&
                              std::all_of(indices.begin() + record.firstIndex,
                                          indices.begin() + record.firstIndex + record.indexCount,
                                          [&](uint16_t index) { return index < vertices; });
                  });
    return valid;
}

/// Lists are all that is drawn: strips and fans get indices of their own after the others.
static void TurnIntoLists(MeshFile& mesh)
{
    ForEachRecord(mesh,
                  [&](MeshDrawRecord& record, const MeshPart&)
                  {
                      if (record.order == TriangleOrder::List)
                          return;
                      std::vector<uint16_t>& indices = mesh.indexBuffers[record.indexBuffer];
                      const std::vector<uint16_t> corners(indices.begin() + record.firstIndex,
                                                          indices.begin() + record.firstIndex +
                                                              record.indexCount);
                      record.firstIndex = uint32_t(indices.size());
                      for (size_t i = 2; i < corners.size(); ++i)
                      {
                          const bool strip = record.order == TriangleOrder::Strip, turned = strip && i % 2;
                          const uint16_t first = strip ? corners[i - 2] : corners[0];
                          indices.insert(indices.end(), {turned ? corners[i - 1] : first,
                                                         turned ? first : corners[i - 1], corners[i]});
                      }
                      record.indexCount = uint32_t(indices.size()) - record.firstIndex;
                      record.order = TriangleOrder::List;
                  });
}

bool ReadMeshFile(Loader& loader, MeshFile& mesh)
{
    mesh.sectors.resize(ReadCount(loader, 24));
    for (MeshSector& sector : mesh.sectors)
        for (Vector3* corner : {&sector.minimum, &sector.maximum})
            for (float* number : {&corner->x, &corner->y, &corner->z})
                *number = loader.ReadFloat();

    mesh.groups.resize(ReadCount(loader, 4));
    mesh.levelCount = int(std::clamp(loader.ReadU32(), 1u, 3u));
    for (std::vector<MeshPart>& group : mesh.groups)
    {
        group.resize(ReadCount(loader, 12));
        for (MeshPart& part : group)
            ReadPart(loader, part);
    }

    // The first part that draws from a buffer tells what its vertices are made of.
    mesh.vertexBuffers.resize(ReadCount(loader, 4));
    std::vector<bool> known(mesh.vertexBuffers.size());
    ForEachRecord(mesh,
                  [&](const MeshDrawRecord& record, const MeshPart& part)
                  {
                      if (record.vertexBuffer >= known.size() || known[record.vertexBuffer])
                          return;
                      known[record.vertexBuffer] = true;
                      MeshVertices& vertices = mesh.vertexBuffers[record.vertexBuffer];
                      vertices.partFlags = part.flags;
                      vertices.stageBytes = part.stageBytes;
                      vertices.layout = {part.flags, part.stageBytes};
                  });
    if (std::find(known.begin(), known.end(), false) != known.end())
        loader.Fail();
    for (MeshVertices& vertices : mesh.vertexBuffers)
        ReadVertices(loader, vertices);

    mesh.indexBuffers.resize(ReadCount(loader, 4));
    for (std::vector<uint16_t>& indices : mesh.indexBuffers)
    {
        indices.resize(ReadCount(loader, 2));
        loader.Read(indices.data(), indices.size() * 2);
    }
    mesh.textureCount = int(ReadCount(loader, 8));

    if (loader.Error() == ChannelError::None && !IsSane(mesh))
        loader.Fail();
    if (loader.Error() != ChannelError::None)
        return false;
    TurnIntoLists(mesh);
    return true;
}
