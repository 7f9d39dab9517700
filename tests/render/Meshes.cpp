// Mesh files and what is drawn of them.

#include "PictureTest.h"

#include "common/ByteWriter.h"
#include "common/MeshModel.h"
#include "common/TextureWriter.h"
#include "files/Backends.h"
#include "render/Mesh.h"
#include "render/SceneSettings.h"

using Bytes = std::vector<std::byte>;

struct Meshes : PictureTest
{
    ~Meshes() override
    {
        textureSettings.layers = 4;
        lod.sector = -1;
    }

    static std::unique_ptr<Mesh> Load(const MeshModel& model, int code, int colourSet = 0)
    {
        Loader loader(std::make_unique<MemoryLoader>(MakeMeshFile(model)));
        auto mesh = std::make_unique<Mesh>(loader, std::span(&code, 1), colourSet);
        EXPECT_EQ(loader.Error(), ChannelError::None);
        return mesh;
    }

    /// A square of 10 pixels that faces the viewer.
    static void AddSquare(MeshPiece& piece, float x, float y, MeshVertex like = {})
    {
        const auto corner = [&](float right, float down)
        {
            MeshVertex vertex = like;
            vertex.position = like.position + Vector3{x + right * 10, y + down * 10, 0.5f};
            if (like.normal == Vector3())
                vertex.normal = {0, 0, -1};
            for (TexturePoint& place : vertex.texture)
                place = {right, down};
            return vertex;
        };
        piece.AddQuad(corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1));
    }
};

static MeshVertex Coloured(uint32_t colour)
{
    MeshVertex vertex;
    std::fill(std::begin(vertex.colours), std::end(vertex.colours), colour);
    return vertex;
}

TEST_F(Meshes, FilesReadBack)
{
    MeshModel model;
    model.sectors = {{{0, 0, 0}, {1, 2, 3}}, {{4, 5, 6}, {7, 8, 9}}};
    const int texture = model.AddTexture(MakeTextureFile(HalveImage(
                                                             []
                                                             {
                                                                 Image image(TEX_RGBA32);
                                                                 image.Create(2, 2);
                                                                 return image;
                                                             }()),
                                                         {}));
    MeshMaterial bike{.flags = MeshNormals | 3 | MeshBones | MeshTangents | MeshTwoSided,
                      .layers = {{texture, STAGE_TEXTURE}, {MeshPart::External(4), STAGE_SHINE, false}}};
    MeshVertex vertex;
    vertex.bones[1] = 23;
    vertex.firstWeight = 0.5f;
    vertex.tangent = {0, 0, -1};
    vertex.colours[2] = 0x01020304;
    AddSquare(model.AddPiece(bike, 2, 1, 1), 5, 6, vertex);
    AddSquare(model.AddPiece({.flags = 0, .layers = {}}, 0, 0, 0), 0, 0);

    MeshFile file;
    Loader loader(std::make_unique<MemoryLoader>(MakeMeshFile(model)));
    ASSERT_TRUE(ReadMeshFile(loader, file));
    EXPECT_EQ(file.levelCount, 2);
    EXPECT_EQ(file.sectors[1].maximum, (Vector3{7, 8, 9}));
    ASSERT_EQ(file.groups.size(), 3u);
    EXPECT_TRUE(file.groups[1].empty());
    const MeshPart& part = file.groups[2].at(0);
    EXPECT_EQ(part.stageBytes, STAGE_TEXTURE | STAGE_SHINE << 8u);
    EXPECT_EQ(part.textures, (std::array<int, 4>{0, -6, -1, -1}));
    EXPECT_EQ(part.chunks.at(0).sector, 1u);
    EXPECT_EQ(part.chunks[0].levels[1].at(0).indexCount, 6u);

    const MeshVertices& vertices = file.vertexBuffers.at(0);
    EXPECT_EQ(vertices.count, 4) << "the corners that both triangles share are stored once";
    EXPECT_EQ(vertices.layout.size, 44); // position, normal, colour, bones, one place, tangent
    const auto word = [&](int offset)
    {
        uint32_t value;
        std::memcpy(&value, &vertices.bytes[size_t(offset)], 4);
        return value;
    };
    EXPECT_EQ(word(vertices.layout.bones), 0xFF001780u);
    EXPECT_EQ(word(vertices.layout.tangent), 0xFF808001u);
    EXPECT_EQ(vertices.moreColours.at(1), std::vector<uint32_t>(4, 0x01020304));
}

TEST_F(Meshes, CurvedSurfacesStoreTheirVerticesOnce)
{
    MeshModel model;
    MeshPiece& piece = model.AddPiece(
        {.flags = MeshNormals | 1 | MeshTangents, .layers = {{MeshPart::External(0), STAGE_TEXTURE}}});
    constexpr int strips = 6;
    const auto corner = [](int strip, float up)
    {
        const float angle = 0.2f * float(strip);
        MeshVertex vertex;
        vertex.position = {std::cos(angle), up, std::sin(angle)};
        vertex.texture[0] = {float(strip), up + 0.1f * float(strip * strip)}; // as pictures on bodywork bend
        return vertex;
    };
    for (int i = 0; i < strips; ++i)
        piece.AddQuad(corner(i, 0), corner(i + 1, 0), corner(i + 1, 1), corner(i, 1));
    piece.SmoothNormals(1);
    piece.FindTangents();

    MeshFile file;
    Loader loader(std::make_unique<MemoryLoader>(MakeMeshFile(model)));
    ASSERT_TRUE(ReadMeshFile(loader, file));
    EXPECT_EQ(file.vertexBuffers.at(0).count, 2 * (strips + 1));
}

TEST_F(Meshes, StripsAndFansBecomeLists)
{
    const auto read = [](TriangleOrder order)
    {
        ByteWriter file;
        for (const uint32_t word : {0u, 1u, 1u, 1u, 0u, 0u, 1u, 0u, 1u, 0u, /* the run: */ 0u, 0u,
                                    uint32_t(order), 0u, 7u, 0u, 7u, /* buffers: */ 1u, 7u})
            file.U32(word);
        for (int i = 0; i < 7 * 3; ++i)
            file.Float(float(i));
        file.U32(1);
        file.U32(7);
        for (uint32_t i = 0; i < 7; ++i)
            file.U16(i);
        file.U32(0);
        Loader loader(std::make_unique<MemoryLoader>(std::move(file.bytes)));
        MeshFile mesh;
        EXPECT_TRUE(ReadMeshFile(loader, mesh));
        const MeshDrawRecord& record = mesh.groups.at(0).at(0).chunks.at(0).levels[0].at(0);
        const std::vector<uint16_t>& indices = mesh.indexBuffers[0];
        return std::vector<int>(indices.begin() + record.firstIndex,
                                indices.begin() + record.firstIndex + record.indexCount / 3 * 3);
    };
    EXPECT_EQ(read(TriangleOrder::List), (std::vector<int>{0, 1, 2, 3, 4, 5}));
    EXPECT_EQ(read(TriangleOrder::Strip), (std::vector<int>{0, 1, 2, 2, 1, 3, 2, 3, 4, 4, 3, 5, 4, 5, 6}));
    EXPECT_EQ(read(TriangleOrder::Fan), (std::vector<int>{0, 1, 2, 0, 2, 3, 0, 3, 4, 0, 4, 5, 0, 5, 6}));
}

TEST_F(Meshes, OnlyFrontsAreDrawnUnlessBothSidesAre)
{
    MeshVertex away = Coloured(0xFF00FF00);
    away.normal = {0, 0, 1};
    MeshModel model;
    MeshPiece& plain = model.AddPiece({.flags = 1, .layers = {}});
    AddSquare(plain, 0, 0, Coloured(0xFFFF0000));
    AddSquare(plain, 20, 0, away);
    AddSquare(model.AddPiece({.flags = 1 | MeshTwoSided, .layers = {}}), 40, 0, away);
    const auto mesh = Load(model, SHADER_GOURAUD);
    Draw([&] { mesh->Draw(0, NoDepth); });
    EXPECT_COLOUR(5, 5, 0xFF0000);
    EXPECT_COLOUR(25, 5, 0);
    EXPECT_COLOUR(45, 5, 0x00FF00);
}

/// One row for each way of drawing, one column for each sector; levels 0 and 1 are red and green.
TEST_F(Meshes, SectorsChooseTheirDetail)
{
    MeshModel model;
    model.sectors.resize(3);
    for (int sector = 0; sector < 3; ++sector)
        for (int level = 0; level < 2; ++level)
            AddSquare(model.AddPiece({.flags = 1, .layers = {}}, 0, sector, level), float(sector * 20), 0,
                      Coloured(level ? 0xFF00FF00 : 0xFFFF0000));
    const auto mesh = Load(model, SHADER_GOURAUD);
    mesh->sectors[0].level = -1;
    mesh->sectors[2].level = 2;
    const struct
    {
        int level, onlySector;
        uint32_t colours[3];
    } rows[] = {
        {Mesh::SectorLevel, -1, {0, 0xFF0000, 0x00FF00}},
        {0, -1, {0xFF0000, 0xFF0000, 0xFF0000}},
        {5, -1, {0x00FF00, 0x00FF00, 0x00FF00}},
        {1, 1, {0, 0x00FF00, 0}},
    };
    for (const auto& row : rows)
    {
        lod.sector = row.onlySector;
        Draw([&] { mesh->Draw(0, NoDepth, row.level); });
        for (int sector = 0; sector < 3; ++sector)
            EXPECT_COLOUR(sector * 20 + 5, 5, row.colours[sector]) << "level " << row.level;
    }
}

TEST_F(Meshes, PiecesFollowTheirSortKeys)
{
    MeshModel model;
    model.sectors.resize(2);
    AddSquare(model.AddPiece({.flags = 1, .layers = {}}, 0, 0), 0, 0, Coloured(0xFFFF0000));
    AddSquare(model.AddPiece({.flags = 1, .layers = {}}, 0, 1), 0, 0, Coloured(0xFF00FF00));
    const auto mesh = Load(model, SHADER_GOURAUD);
    const int forward[] = {0, 1}, backward[] = {1, 0};
    Draw([&] { mesh->Draw(0, NoDepth, 0, forward); });
    EXPECT_COLOUR(5, 5, 0x00FF00);
    Draw([&] { mesh->Draw(0, NoDepth, 0, backward); });
    EXPECT_COLOUR(5, 5, 0xFF0000);
}

TEST_F(Meshes, ColourSetsAreChosenAtLoad)
{
    MeshVertex vertex;
    vertex.colours[0] = 0xFFFF0000;
    vertex.colours[1] = 0xFF00FF00;
    vertex.colours[2] = 0xFF0000FF;
    MeshModel model;
    AddSquare(model.AddPiece({.flags = 3, .layers = {}}), 0, 0, vertex);
    const uint32_t expected[] = {0xFF0000, 0x00FF00, 0x0000FF, 0xFF0000};
    for (int set = 0; set < 4; ++set)
    {
        const auto mesh = Load(model, SHADER_GOURAUD, set);
        Draw([&] { mesh->Draw(0, NoDepth); });
        EXPECT_COLOUR(5, 5, expected[set]) << "set " << set;
    }
}

/// 64, doubled by the second layer, with 64 of blue added by the third, whose places lie in its right half.
TEST_F(Meshes, LayersAreDroppedWithTheirPlacesInTheVertices)
{
    const auto texture = [](std::initializer_list<Colour> colours)
    {
        Image image(TEX_RGBA32);
        image.Create(int(colours.size()), 1);
        image.WriteRow(0, 0, {colours.begin(), colours.size()});
        return MakeTextureFile(image, {.type = TEX_RGBA32, .flags = 0});
    };
    textureSettings.minsize = 1;
    const struct
    {
        int layers;
        bool skipsSecond;
        uint32_t colour;
    } cases[] = {
        {4, true, 0x8080C0}, {3, false, 0x8080C0}, {2, false, 0x808080},
        {2, true, 0x404080}, {1, true, 0x404040},
    };
    for (const auto& c : cases)
    {
        MeshModel model;
        MeshMaterial material{.flags = 1u | (c.skipsSecond ? MeshSkipsSecondLayer : 0u), .layers = {}};
        material.layers = {{model.AddTexture(texture({{64, 64, 64}})), STAGE_TEXTURE},
                           {model.AddTexture(texture({{255, 255, 255}})), STAGE_MUL2},
                           {model.AddTexture(texture({{0, 0, 0}, {0, 0, 64}})), STAGE_ADD}};
        MeshPiece& piece = model.AddPiece(material);
        AddSquare(piece, 0, 0);
        for (MeshVertex& vertex : piece.vertices)
            vertex.texture[2] = {0.75f, 0.5f};

        textureSettings.layers = c.layers;
        const auto mesh = Load(model, SHADER_GOURAUD);
        Draw([&] { mesh->Draw(0, NoDepth); });
        EXPECT_COLOUR(5, 5, c.colour) << c.layers << " layers";
        EXPECT_COLOUR(9, 9, c.colour) << c.layers << " layers";
    }
    textureSettings.minsize = 4;
}

TEST_F(Meshes, OpenTexturesAreBoundLater)
{
    MeshModel model;
    AddSquare(model.AddPiece({.flags = 1, .layers = {{MeshPart::External(1)}}}), 0, 0);
    const auto mesh = Load(model, SHADER_GOURAUD);
    Texture red(MakePicture(1, {0xFFFF0000})), blue(MakePicture(1, {0xFF0000FF}));
    for (Texture* texture : {&red, &blue})
    {
        mesh->BindExternal(1, texture);
        mesh->BindExternal(7, texture);
        Draw([&] { mesh->Draw(0, NoDepth); });
        EXPECT_COLOUR(5, 5, texture == &red ? 0xFF0000 : 0x0000FF);
    }
}

/// A band whose left end hangs on one bone and whose right end on another; the corners between are shared.
TEST_F(Meshes, BonesBendTheSkin)
{
    MeshModel model;
    MeshPiece& band = model.AddPiece(
        {.flags = MeshNormals | 1 | MeshBones | MeshTangents, .layers = {{MeshPart::External(0)}}});
    MeshVertex vertex;
    vertex.bones[1] = 1;
    for (int i = 0; i < 2; ++i)
        AddSquare(band, float(i * 10), 0, vertex);
    for (MeshVertex& corner : band.vertices)
        corner.firstWeight = corner.position.x == 0 ? 1.0f : corner.position.x == 10 ? 0.5f : 0.0f;
    const auto mesh = Load(model, SHADER_SKINNED);
    Texture white(MakePicture(1, {0xFFFFFFFF}));
    mesh->BindExternal(0, &white);

    Transform bones[2];
    bones[0].translation = {0, 10, 0};
    bones[1].translation = {20, 30, 0};
    Draw(
        [&]
        {
            SetDirectionalLight({0, 0, 1}, {1, 1, 1}, {1, 1, 1});
            mesh->DrawSkinned(bones, 0, NoDepth);
        });
    // From (0, 10) over (20, 20) to (40, 30), 10 pixels high.
    const auto drawn = [&](int x, int y) { return (Pixel(x, y) & 0xFFFFFF) != 0; };
    for (const int x : {2, 12, 20, 30, 38})
    {
        EXPECT_TRUE(drawn(x, 10 + x / 2 + 2)) << x;
        EXPECT_TRUE(drawn(x, 10 + x / 2 + 8)) << x;
        EXPECT_FALSE(drawn(x, 10 + x / 2 - 2)) << x;
        EXPECT_FALSE(drawn(x, 10 + x / 2 + 12)) << x;
    }

    // Twice as large about the bones' own origin.
    bones[1] = bones[0];
    Draw(
        [&]
        {
            SetDirectionalLight({0, 0, 1}, {1, 1, 1}, {1, 1, 1});
            mesh->DrawSkinned(bones, 0, NoDepth, 2);
        });
    EXPECT_TRUE(drawn(38, 28));
    EXPECT_FALSE(drawn(42, 20));
    EXPECT_FALSE(drawn(20, 32));
}
