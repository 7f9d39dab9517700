// Texture files and atlases: what is kept of them on a machine, and what then lies on the card.

#include "PictureTest.h"

#include "common/ByteWriter.h"
#include "common/TextureWriter.h"
#include "core/Heap.h"
#include "core/Log.h"
#include "files/Backends.h"
#include "files/LoadRequests.h"
#include "render/TextureFiles.h"
#include "render/VideoTextures.h"

#include <algorithm>

using Bytes = std::vector<std::byte>;

struct TextureFiles : PictureTest
{
    TextureFiles() { ForgetLimits(); }
    ~TextureFiles() override { ForgetLimits(); }

    static void ForgetLimits()
    {
        textureSettings.downsize = 0;
        textureSettings.maxsize = 4096;
        textureSettings.minsize = 4;
        textureSettings.minmipmap = 1;
        textureSettings.maxaspect = 4096;
        textureSettings.dxt1 = TEX_DXT1;
        dx.cubemipmap = true;
    }

    /// Reads a texture with something else after it, which must be what comes next.
    static std::unique_ptr<Texture> Load(Bytes file, bool fullSize = false)
    {
        file.push_back(std::byte(0x5A));
        Loader loader(std::make_unique<MemoryLoader>(std::move(file)));
        auto texture = std::make_unique<Texture>(loader, fullSize);
        EXPECT_EQ(loader.Error(), ChannelError::None);
        EXPECT_EQ(loader.ReadU8(), 0x5A);
        return texture;
    }
};

static Image MakePlain(int width, int height, const Colour& colour)
{
    Image image(TEX_RGBA32);
    image.Create(width, height);
    const std::vector<Colour> row(size_t(width), colour);
    for (int y = 0; y < height; ++y)
        image.WriteRow(0, y, row);
    return image;
}

TEST_F(TextureFiles, OnlyTheWantedLevelsAreKept)
{
    const struct
    {
        const char* what;
        int width, height, levels;
        int downsize, maxsize, minmipmap, maxaspect;
        bool fullSize;
        TexturePlan plan;
    } cases[] = {
        {"as it is", 512, 512, 10, 0, 4096, 1, 4096, false, {TEX_DXT1, 512, 512, 0, 10, false}},
        {"halved", 512, 512, 10, 1, 4096, 1, 4096, false, {TEX_DXT1, 256, 256, 1, 9, false}},
        {"never halved", 512, 512, 10, 1, 4096, 1, 4096, true, {TEX_DXT1, 512, 512, 0, 10, false}},
        {"too large", 1024, 512, 11, 0, 256, 1, 4096, true, {TEX_DXT1, 256, 128, 2, 9, false}},
        {"one level only", 512, 512, 1, 2, 4096, 1, 4096, false, {TEX_DXT1, 128, 128, 0, 1, true}},
        {"no tiny levels", 64, 64, 7, 0, 4096, 4, 4096, false, {TEX_DXT1, 64, 64, 0, 5, false}},
        {"too long", 1024, 16, 11, 0, 4096, 1, 8, false, {TEX_DXT1, 128, 16, 0, 8, true}},
        {"too long at full size", 1024, 16, 11, 0, 4096, 1, 8, true, {TEX_DXT1, 1024, 128, 0, 11, true}},
        {"never below 4", 8, 8, 4, 3, 4096, 1, 4096, false, {TEX_DXT1, 4, 4, 1, 3, false}},
    };
    for (const auto& c : cases)
    {
        textureSettings.downsize = c.downsize;
        textureSettings.maxsize = c.maxsize;
        textureSettings.minmipmap = c.minmipmap;
        textureSettings.maxaspect = c.maxaspect;
        TextureHeader header;
        header.type = TEX_DXT1;
        header.width = c.width;
        header.height = c.height;
        header.levels = c.levels;
        EXPECT_EQ(PlanTexture(header, c.fullSize), c.plan) << c.what;
    }
}

TEST_F(TextureFiles, SettingsWithRangesOfTheirOwnDoNoHarm)
{
    TextureHeader header;
    header.type = TEX_RGBA32;
    header.width = header.height = 64;
    header.levels = 7;
    for (IntTweakVariable* setting :
         {&textureSettings.maxaspect, &textureSettings.maxsize, &textureSettings.downsize,
          &textureSettings.minsize, &textureSettings.minmipmap})
    {
        for (const int value : {0, -1, 1 << 30})
        {
            *setting = value;
            const TexturePlan plan = PlanTexture(header, false);
            EXPECT_TRUE(plan.width >= 1 && plan.width <= 256 && plan.levels >= 1)
                << setting->key << " " << value;
        }
        ForgetLimits();
    }
}

/// A pixel as it lies on the card, in the type that the texture was loaded as.
static Colour PixelOf(const Texture& texture, TEXTURE_TYPE type, int x, int y, int level = 0, int face = 0)
{
    Bytes pixels = texture.surface.Read(level, face);
    Image image(type);
    image.Create(texture.surface.LevelWidth(level), texture.surface.LevelHeight(level), 0, pixels.data());
    image.DecodeAllBlocks();
    return image.GetPixel(x, y);
}

TEST_F(TextureFiles, EveryTypeArrivesOnTheCard)
{
    const Colour colour{240, 100, 20};
    const auto palette = std::make_shared<ImagePalette>();
    palette->entries = {{0, 0, 0, 0}, colour};
    const struct
    {
        TEXTURE_TYPE file, card;
        Colour seen;
    } cases[] = {
        {TEX_DXT1, TEX_DXT1, {246, 101, 16}},
        {TEX_DXT5, TEX_DXT5, {246, 101, 16}},
        {TEX_ALPHA, TEX_RGBA4444, {255, 255, 255}},
        {TEX_PAL, TEX_RGBA32, colour},
        {TEX_RGB16, TEX_RGB16, {246, 101, 16}},
        {TEX_RGB24, TEX_RGB32, colour},
        {TEX_RGB32, TEX_RGB32, colour},
        {TEX_RGBA4444, TEX_RGBA4444, {255, 102, 17}},
        {TEX_RGBA16, TEX_RGBA16, {246, 98, 16}},
        {TEX_RGBA32, TEX_RGBA32, colour},
    };
    for (const auto& c : cases)
    {
        const auto texture =
            Load(MakeTextureFile(MakePlain(16, 8, colour), {.type = c.file, .palette = palette}));
        ASSERT_TRUE(texture->surface);
        EXPECT_EQ(texture->surface.Layout().format, GetTextureFormat(c.card)) << c.file;
        EXPECT_EQ(texture->surface.Layout().levels, 5) << c.file;
        EXPECT_EQ(texture->LevelCount(), 5) << c.file;
        EXPECT_EQ(PixelOf(*texture, c.card, 15, 7), c.seen) << c.file;
        EXPECT_EQ(PixelOf(*texture, c.card, 0, 0, 4), c.seen) << c.file;
    }
}

TEST_F(TextureFiles, PixelsOf24BitsKeepTheirPlaces)
{
    Image picture(TEX_RGBA32);
    picture.Create(32, 4);
    const auto colourAt = [](int x, int y) {
        return Colour{uint8_t(x * 8), uint8_t(y * 64), uint8_t(x + y)};
    };
    for (int i = 0; i < 32 * 4; ++i)
        picture.SetPixel(i % 32, i / 32, colourAt(i % 32, i / 32));
    const auto texture = Load(MakeTextureFile(picture, {.type = TEX_RGB24}));
    for (int i = 0; i < 32 * 4; ++i)
        ASSERT_EQ(PixelOf(*texture, TEX_RGB32, i % 32, i / 32), colourAt(i % 32, i / 32)) << i;
}

/// Every level in a shade of its own: 0, 10, 20 and so on.
static Bytes MakeShadedLevels(int size, int levels)
{
    ByteWriter file;
    file.U16(0);
    file.U8(TEX_RGBA32);
    file.U8(uint32_t(levels));
    file.U16(uint32_t(size));
    file.U16(uint32_t(size));
    for (int level = 0; level < levels; ++level)
        for (int i = std::max(size >> level, 1) * std::max(size >> level, 1); i > 0; --i)
            file.U32(0xFF000000 | uint32_t(level * 10));
    return std::move(file.bytes);
}

TEST_F(TextureFiles, LevelsThatAreNotWantedArePassedOver)
{
    textureSettings.downsize = 2;
    textureSettings.minmipmap = 2;
    const auto texture = Load(MakeShadedLevels(64, 7));
    EXPECT_EQ(texture->surface.Layout().width, 16);
    EXPECT_EQ(texture->surface.Layout().levels, 4);
    EXPECT_EQ(texture->Width(), 64) << "the file's own size";
    EXPECT_EQ(PixelOf(*texture, TEX_RGBA32, 5, 5, 0).blue, 20);
    EXPECT_EQ(PixelOf(*texture, TEX_RGBA32, 1, 1, 3).blue, 50);

    // Without a level of the right size each one is made smaller.
    const auto scaled = Load(MakeShadedLevels(64, 1));
    EXPECT_EQ(scaled->surface.Layout().width, 16);
    EXPECT_EQ(PixelOf(*scaled, TEX_RGBA32, 5, 5), (Colour{0, 0, 0}));
}

TEST_F(TextureFiles, CompressedBlocksChangeTheirKindWithoutLoss)
{
    Image picture = MakePlain(16, 16, {248, 0, 0});
    for (int y = 0; y < 16; ++y)
        picture.SetPixel(y, y, y < 8 ? Colour{0, 0, 248} : Colour{0, 0, 0, 0});
    const Bytes file = MakeTextureFile(picture, {.type = TEX_DXT1});
    const auto plain = Load(file);
    for (const TEXTURE_TYPE type : {TEX_DXT5, TEX_RGBA32})
    {
        textureSettings.dxt1 = type;
        const auto texture = Load(file);
        EXPECT_EQ(texture->surface.Layout().format, GetTextureFormat(type));
        for (int i = 0; i < 16; ++i)
        {
            const Colour pixel = PixelOf(*texture, type, i, i);
            EXPECT_EQ(pixel.alpha, i < 8 ? 255 : 0);
            EXPECT_TRUE(i >= 8 || pixel == PixelOf(*plain, TEX_DXT1, i, i)) << "pixel " << i;
        }
    }
}

TEST_F(TextureFiles, CubesHaveSixFacesAndMaybeOneLevel)
{
    std::vector<Image> faces;
    for (int i = 0; i < 6; ++i)
        faces.push_back(MakePlain(8, 8, {uint8_t(i * 40), 0, 0}));
    const Bytes file = MakeCubeTextureFile(std::span<const Image, 6>(faces.data(), 6), {.type = TEX_RGBA32});
    for (const bool levels : {true, false})
    {
        dx.cubemipmap = levels;
        const auto texture = Load(file);
        EXPECT_EQ(texture->surface.Layout().levels, levels ? 4 : 1);
        EXPECT_EQ(texture->LevelCount(), 4);
        for (int i = 0; i < 6; ++i)
            EXPECT_EQ(PixelOf(*texture, TEX_RGBA32, 3, 3, 0, i).red, i * 40);
    }
}

TEST_F(TextureFiles, FilesHoldMoreThanPixels)
{
    const auto texture = Load(MakeTextureFile(MakePlain(4, 4, {}), {.type = TEX_RGBA32,
                                                                    .flags = TextureWrapV | TextureDetail,
                                                                    .levels = 2,
                                                                    .generatedScale = 0.25f,
                                                                    .scrollU = 2,
                                                                    .scrollV = -3}));
    EXPECT_EQ(texture->generatedScale, 0.25f);
    EXPECT_EQ(texture->scrollU, 2);
    EXPECT_EQ(texture->scrollV, -3);
    EXPECT_EQ(texture->flags & 0xFFFF, TextureWrapV | TextureDetail | TextureGenerated | TextureScrolls | 1u);
    EXPECT_TRUE(texture->flags & TextureSharp) << "the highest bit of the file stands for all above it";
}

TEST_F(TextureFiles, AtlasFramesHaveTheirSizeInTexels)
{
    const AtlasFrame frame{
        .left = 0, .top = 0.25f, .right = 0.5f, .bottom = 0.75f, .leftPad = 0.5f, .topPad = 0.25f};
    const Bytes file = MakeAtlasFile(MakeTextureFile(MakePlain(256, 256, {}), {}), std::span(&frame, 1));
    Loader loader(std::make_unique<MemoryLoader>(file));
    TextureAtlas atlas;
    LoadTextureAtlas(atlas, loader, false);
    ASSERT_EQ(atlas.frames.size(), 1u);
    const AtlasFrameSize size = GetAtlasFrameSize(atlas, 0);
    EXPECT_EQ(size.padX, 128);
    EXPECT_EQ(size.padY, 64);
    EXPECT_EQ(size.width, 256);
    EXPECT_EQ(size.height, 192);
    EXPECT_EQ(GetAtlasFrameSize(atlas, 1).width, 0);
    EXPECT_EQ(GetAtlasFrameSize(atlas, -1).width, 0);
}

TEST_F(TextureFiles, WhoeverAsksForAFileGetsTheSameTexture)
{
    const Bytes file = MakeTextureFile(MakePlain(4, 4, {}), {});
    for (const char* name : {"a.tex", "b.tex"})
        std::ofstream(Folder() / name, std::ios::binary)
            .write(reinterpret_cast<const char*>(file.data()), std::streamsize(file.size()));
    BeginHeapScope(GetGlobalHeap());
    Texture *first = nullptr, *second = nullptr, *other = nullptr;
    LoadRequestList requests;
    requests.Add<LoadTextureRequest>("exe|a.tex", first);
    requests.Add<LoadTextureRequest>("exe|b.tex", other);
    requests.Add<LoadTextureRequest>("exe|a.tex", second);
    requests.Process();
    EXPECT_TRUE(first && first->surface);
    EXPECT_EQ(first, second);
    EXPECT_NE(first, other);

    static std::string log;
    log.clear();
    LogSink = [](const char* text) { log += text; };
    OpenTextureFromFile("exe(noassert)|c.tex");
    LogSink = nullptr;
    EXPECT_NE(log.find("c.tex"), log.npos) << log;
    EndHeapScope(GetGlobalHeap());
}

TEST_F(TextureFiles, VideosGetTexturesOfPowersOfTwo)
{
    const VideoTextureSet set = CreateVideoTextures(640, 480, TEX_RGB16, true);
    ASSERT_EQ(set.textures.size(), 3u);
    EXPECT_EQ(set.textures[2]->Width(), 1024);
    EXPECT_EQ(set.textures[2]->Height(), 512);
    EXPECT_EQ(set.frame.size(), 640u * 480 * 2);
    EXPECT_EQ(NextPowerOfTwo(0), 1);
    EXPECT_EQ(NextPowerOfTwo(512), 512);
}
