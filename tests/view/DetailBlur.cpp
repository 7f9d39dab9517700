#include "view/track/DetailBlur.h"

#include "PictureTest.h"
#include "TestFolder.h"

#include "common/TextureWriter.h"
#include "files/Backends.h"
#include "render/SceneSettings.h"
#include "render/SourceTexture.h"

#include <numbers>

using Bytes = std::vector<std::byte>;

constexpr float pi = std::numbers::pi_v<float>;

TEST(Blur, FollowsTheMotion)
{
    const struct
    {
        BlurMotion motion;
        float angle, amount;
    } cases[] = {
        {{{0, 0, 0.1f}, {}}, pi / 2, 0}, // 0.4 is still sharp
        {{{0, 0, 0.5f}, {}}, pi / 2, 0.225f},
        {{{0.5f, 0, 0}, {}}, pi, 0.225f},
        {{{0, 0, -0.5f}, {}}, 1.5f * pi, 0.225f},
        {{{-0.5f, 0, -1e-4f}, {}}, 2 * pi, 0.225f},
        {{{}, {0, 0, 0.2f}, 0.5f}, pi / 2, 0.225f},
        {{{0, 0, 9}, {}}, pi / 2, 1},
        {{{0, 0, 0.5f}, {}, 1, true, {1, 0, 0}}, pi, 0.225f},
        {{{0, 0, 9}, {}, 1, false, {}, true}, pi / 2, 0},
    };
    for (const auto& c : cases)
    {
        const Blur blur = FindBlur(c.motion);
        EXPECT_NEAR(blur.angle, c.angle, 1e-3f);
        EXPECT_NEAR(blur.amount, c.amount, 1e-3f);
    }
}

TEST(Blur, AnEighthOfTheTargetEverySecondFrame)
{
    EXPECT_EQ(GetDetailBlurStrip(512, 0, false), (platform::Rectangle{0, 0, 64, 512}));
    EXPECT_EQ(GetDetailBlurStrip(512, 1, false), (platform::Rectangle{0, 0, 64, 512}));
    EXPECT_EQ(GetDetailBlurStrip(512, 15, false), (platform::Rectangle{448, 0, 64, 512}));
    EXPECT_EQ(GetDetailBlurStrip(512, 16, false), (platform::Rectangle{0, 0, 64, 512}));
    EXPECT_EQ(GetDetailBlurStrip(512, 5, true), (platform::Rectangle{0, 0, 512, 512}));
}

/// A track whose grain is blue, with a red and a green picture for its two directions.
struct DetailBlurPass : PictureTest
{
    DetailBlurPass()
    {
        MountChannels(folder);
        std::filesystem::create_directories(folder / "pcdata");
        const Bytes pictures[] = {MakePlain({255, 0, 0}), MakePlain({0, 255, 0})};
        textureSettings.maxsize = 64; // of the target as well, which saves time
        const Bytes pack = MakeTexturePack(pictures);
        std::ofstream(folder / "pcdata/t.detail_blur", std::ios::binary)
            .write(reinterpret_cast<const char*>(pack.data()), long(pack.size()));
        std::ofstream(folder / "pcdata/t.detail_color", std::ios::binary)
            .write("\0\0\0\0\0\0\0\0\0\0\0\0", 12);

        Loader loader(std::make_unique<MemoryLoader>(MakePlain({0, 0, 255}, TextureMarked | TextureWrapU)));
        grain = std::make_unique<Texture>(loader, false);
    }
    ~DetailBlurPass() override
    {
        MountChannels(Folder());
        std::filesystem::remove_all(folder);
        textureSettings.maxsize = 4096;
        dx.pixelShader = true;
        viewCount = 1;
    }

    static Bytes MakePlain(const Colour& colour, uint32_t flags = TextureWrapU | TextureWrapV)
    {
        Image image(TEX_RGBA32);
        image.Create(4, 4);
        for (int i = 0; i < 16; ++i)
            image.SetPixel(i % 4, i / 4, colour);
        return MakeTextureFile(image, {.type = TEX_RGBA32, .flags = flags});
    }

    const std::filesystem::path folder = MakeTestFolder();
    std::unique_ptr<Texture> grain;
};

TEST_F(DetailBlurPass, MixesTheNearestDirectionsAndTheGrain)
{
    Texture* textures[] = {nullptr, grain.get()};
    DetailBlur detail;
    detail.LoadDetailTextures("t", textures);
    ASSERT_TRUE(detail.Target());
    EXPECT_EQ(textures[1], detail.Target());
    EXPECT_TRUE(textures[1]->flags & TextureWrapU);

    const struct
    {
        Blur blur;
        uint32_t colour;
    } cases[] = {
        {{0, 1}, 0xFF0000},          {{pi / 8, 1}, 0xBF4000}, {{pi / 2, 1}, 0x00FF00},
        {{0.75f * pi, 1}, 0x808000}, // back to the first
        {{1.25f * pi, 1}, 0x808000}, {{0, 0}, 0x0000FF},      {{pi / 2, 0.5f}, 0x008080},
    };
    for (const bool shaders : {true, false})
    {
        dx.pixelShader = shaders;
        for (const auto& c : cases)
        {
            Draw([&] { detail.RenderDetailBlur(c.blur, 0, true); });
            Keep(detail.Target()->surface);
            EXPECT_COLOUR(30, 20, c.colour)
                << "angle " << c.blur.angle << (shaders ? "" : " without shaders");
        }
    }

    // Only the second eighth changes now.
    dx.pixelShader = true;
    Draw([&] { detail.RenderDetailBlur({0, 1}, 0, true); });
    Draw([&] { detail.RenderDetailBlur({0, 0}, 2, false); });
    Keep(detail.Target()->surface);
    EXPECT_COLOUR(7, 10, 0xFF0000);
    EXPECT_COLOUR(8, 60, 0x0000FF);
    EXPECT_COLOUR(15, 10, 0x0000FF);
    EXPECT_COLOUR(16, 10, 0xFF0000);
    EXPECT_FALSE(detail.IsBlank());
    ResetDevice();
    EXPECT_TRUE(detail.IsBlank()) << "an eighth would leave the others black";
}

TEST_F(DetailBlurPass, ATrackWithoutPicturesKeepsItsGrain)
{
    Texture* textures[] = {grain.get()};
    DetailBlur detail;
    detail.LoadDetailTextures("none", textures);
    viewCount = 2;
    detail.LoadDetailTextures("t", textures);
    EXPECT_EQ(textures[0], grain.get());
    detail.RenderDetailBlur({}, 0, true);
}

TEST(SourceTextures, OnlyTheWantedLevelsAreRead)
{
    std::vector<Bytes> levels;
    for (const int bytes : {160, 40, 10, 10}) // 16 x 16 in blocks, then 8, 4 and 2
        levels.push_back(Bytes(size_t(bytes), std::byte(bytes)));
    Bytes file = MakeSourceTexture(16, 16, levels);
    file.push_back(std::byte(0x5A));
    const struct
    {
        SourceTextureOptions options;
        int width;
        std::vector<size_t> sizes;
    } cases[] = {
        {{.blocks = true, .moreFollows = true}, 16, {160, 40, 10, 10}},
        {{.blocks = true, .skipped = 1, .moreFollows = true}, 8, {40, 10, 10}},
        {{.blocks = true, .singleLevel = true, .skipped = 1}, 8, {40}},
        {{.blocks = true, .singleLevel = true, .skipped = 9, .moreFollows = true}, 4, {10}},
    };
    for (const auto& c : cases)
    {
        Loader loader(std::make_unique<MemoryLoader>(file));
        const SourceTexture picture(loader, c.options);
        EXPECT_EQ(picture.width, c.width);
        std::vector<size_t> sizes;
        for (const Bytes& level : picture.levels)
            sizes.push_back(level.size());
        EXPECT_EQ(sizes, c.sizes);
        EXPECT_TRUE(!c.options.moreFollows || loader.ReadU8() == 0x5A);
    }

    textureSettings.maxsize = -1; // a line of a settings file may bring a range of its own
    Loader loader(std::make_unique<MemoryLoader>(file));
    EXPECT_EQ(SourceTexture(loader, {.blocks = true}).levels.size(), 1u);
    textureSettings.maxsize = 4096;
}
