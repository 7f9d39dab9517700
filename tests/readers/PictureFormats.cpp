// Textures, atlases, fonts and meshes; settings for graphics cards.

#include "readers/Readers.h"

#include "common/ByteWriter.h"
#include "common/MeshModel.h"
#include "common/TextureWriter.h"
#include "files/Channels.h"
#include "platform/Window.h"
#include "render/Capabilities.h"
#include "render/Device.h"
#include "render/Mesh.h"
#include "render/Shaders.h"
#include "render/SourceTexture.h"
#include "ui/Font.h"
#include "view/track/DetailBlur.h"

#include <cstdlib>

using Bytes = std::vector<std::byte>;

/// Pictures end on the card, so there has to be one.
static void NeedDevice()
{
    [[maybe_unused]] static const bool started = []
    {
        platform::OpenWindow("test");
        vmode.windowed = true;
        return SetVideoMode() || (std::abort(), false);
    }();
}

static Image MakePicture(int width, int height)
{
    Image image(TEX_RGBA32);
    image.Create(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.SetPixel(x, y, {uint8_t(x * 30), uint8_t(y * 30), 128, uint8_t(x * y * 9)});
    return image;
}

static bool ReadTexture(const std::string& path)
{
    NeedDevice();
    Loader loader(path);
    const Texture texture(loader, false);
    return loader.Error() == ChannelError::None && texture.surface;
}

static RegisterReader plainTexture{
    {"plain.tex", [] { return MakeTextureFile(MakePicture(8, 4), {.type = TEX_RGBA32}); }, ReadTexture}};
static RegisterReader compressedTexture{
    {"compressed.tex",
     [] { return MakeTextureFile(MakePicture(16, 16), {.type = TEX_DXT5, .generatedScale = 1}); },
     ReadTexture}};
static RegisterReader palettedTexture{
    {"paletted.tex",
     []
     {
         const auto palette = std::make_shared<ImagePalette>();
         palette->entries = {{0, 0, 0, 0}, {255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
         return MakeTextureFile(MakePicture(8, 8), {.type = TEX_PAL, .scrollU = 1, .palette = palette});
     },
     ReadTexture}};

static Bytes MakeAtlas()
{
    const AtlasFrame frames[] = {{0, 0, 0.5f, 1}, {0.5f, 0, 1, 1}};
    return MakeAtlasFile(MakeTextureFile(MakePicture(4, 4), {}), frames);
}
static bool ReadAtlas(const std::string& path)
{
    NeedDevice();
    Loader loader(path);
    TextureAtlas atlas;
    LoadTextureAtlas(atlas, loader, true);
    return loader.Error() == ChannelError::None && GetAtlasFrameSize(atlas, 1).width == 2;
}
static RegisterReader atlas{{"atlas", MakeAtlas, ReadAtlas}};

static Bytes MakeZones()
{
    ByteWriter file;
    for (const uint32_t number : {32, 255, 1, 0, 0x2013, 0x2014, 225, 0, 0})
        file.U32(number);
    return std::move(file.bytes);
}
static bool ReadZones(const std::string& path)
{
    const std::vector<GlyphZone> zones = ReadGlyphZones(path);
    return zones.size() == 2 && zones[1].base == 225 - 0x2013;
}
static RegisterReader zones{{"zones", MakeZones, ReadZones, false}};

static Bytes MakeMesh()
{
    MeshModel model;
    model.sectors.resize(2);
    const MeshMaterial material{.flags = MeshNormals | 2 | MeshBones,
                                .layers = {{model.AddTexture(MakeTextureFile(MakePicture(4, 4), {}))},
                                           {MeshPart::External(1), STAGE_MUL}}};
    for (int sector = 0; sector < 2; ++sector)
    {
        MeshVertex corners[4];
        for (int i = 0; i < 4; ++i)
            corners[i].position = {float(i / 2), float((i + 1) / 2 % 2), float(sector)};
        model.AddPiece(material, sector, sector, sector)
            .AddQuad(corners[0], corners[1], corners[2], corners[3]);
    }
    return MakeMeshFile(model);
}
static bool ReadMesh(const std::string& path)
{
    NeedDevice();
    const int codes[] = {SHADER_SKINNED};
    const Mesh mesh(path, codes, 1);
    return mesh.GroupCount() > 0;
}
static RegisterReader mesh{{"model.mesh", MakeMesh, ReadMesh}};

static Bytes MakeCardFile()
{
    const std::string text =
        "VendorId = 0x10de # a maker\r\nDeviceId = 0x0300 - 0x03ff\n-\ndx/max_vmem = 128\n";
    const auto* bytes = reinterpret_cast<const std::byte*>(text.data());
    return {bytes, bytes + text.size()};
}
static bool ReadCardFile(const std::string& path)
{
    platform::GraphicsAdapter adapter;
    adapter.vendorId = 0x10DE;
    adapter.deviceId = 0x0322;
    return ApplyCardFile(path, adapter);
}
static RegisterReader cardFile{{"card.cfg", MakeCardFile, ReadCardFile, false}};

static bool ReadSourceTexture(const std::string& path)
{
    Loader loader(path);
    return !SourceTexture(loader, {.blocks = true}).levels.empty();
}
static RegisterReader sourceTexture{{"source.tex",
                                     []
                                     {
                                         const Bytes levels[] = {Bytes(40), Bytes(10), Bytes(10)};
                                         return MakeSourceTexture(8, 8, levels);
                                     },
                                     ReadSourceTexture}};

static bool ReadDetailBlur(const std::string& path)
{
    NeedDevice();
    Texture marked;
    marked.flags = TextureMarked;
    Texture* textures[] = {&marked};
    DetailBlur detail;
    detail.LoadDetailTextures(path.substr(path.find('|') + 1, path.rfind('.') - path.find('|') - 1),
                              textures);
    return detail.Target();
}
static RegisterReader detailBlur{{"track.detail_blur",
                                  []
                                  {
                                      const Bytes pictures[] = {MakeTextureFile(MakePicture(4, 4), {}),
                                                                MakeTextureFile(MakePicture(4, 4), {})};
                                      return MakeTexturePack(pictures);
                                  },
                                  ReadDetailBlur}};
