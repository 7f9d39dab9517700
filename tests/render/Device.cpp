#include "PictureTest.h"

#include "core/Log.h"
#include "files/Channels.h"
#include "render/VisibilityTests.h"

using platform::DeviceCondition;
using platform::graphicsFaults;

struct Device : PictureTest
{
    ~Device() override
    {
        graphicsFaults = {};
        LogSink = nullptr;
        textureSettings.maxsize = 4096;
        dx.nonPow2Conditional = true;
    }

    static void DrawRed()
    {
        BindSingleTexture(nullptr);
        ApplyRenderStateBits(NoCulling | NoDepth);
        FillRectangle(0, 0, 32, 32, 0xFFFF0000);
    }
};

TEST_F(Device, NothingIsDrawnWhileItIsLostAndEverythingComesBack)
{
    RenderTarget target({.width = 8, .height = 8, .mainDepth = true});
    Texture texture(MakePicture(1, {0xFF204060}));
    CreateVisibilityTests();
    const auto scene = [&]
    {
        {
            DrawInto into(target);
            platform::Clear({.clearColour = true, .colour = 0xFF00FF00});
        }
        BindSingleTexture(&target);
        ApplyRenderStateBits(NoCulling | NoDepth);
        FillTextured(0, 0, 8, 8);
        FlushBatch();
        BindSingleTexture(&texture);
        FillTextured(8, 0, 8, 8);
    };

    // Lost in the middle of a frame: the game counts as inactive, and no frame follows.
    Draw(
        [&]
        {
            scene();
            graphicsFaults.condition = DeviceCondition::Lost;
        });
    EXPECT_TRUE(DeviceFlags & DeviceLost);
    EXPECT_FALSE(ActiveFlag);
    const int frames = FrameCounter;
    Draw(scene);
    EXPECT_EQ(FrameCounter, frames);

    graphicsFaults.condition = DeviceCondition::Restorable;
    Draw(scene);
    EXPECT_EQ(FrameCounter, frames + 1);
    EXPECT_EQ(DeviceFlags, DeviceReady);
    EXPECT_TRUE(ActiveFlag);
    EXPECT_COLOUR(4, 4, 0x00FF00);
    EXPECT_COLOUR(12, 4, 0x204060) << "textures are not lost";
}

/// The loading screen draws its frames while a load draws pictures of its own.
TEST_F(Device, AFrameInterruptsOtherDrawingWithoutATrace)
{
    RenderTarget target({.width = Size, .height = Size});
    {
        DrawInto into(target);
        platform::Clear({.clearColour = true});
        SetOrthographicProjection(0, 32, 0, 32, 0, 1);
        BindSingleTexture(nullptr);
        ApplyRenderStateBits(NoCulling | NoDepth);
        Draw(DrawRed);
        FillRectangle(0, 0, 8, 8, 0xFF00FF00);
        FlushBatch();
    }
    EXPECT_COLOUR(20, 20, 0xFF0000);
    Keep(target.surface);
    EXPECT_COLOUR(15, 15, 0x00FF00);
    EXPECT_COLOUR(17, 15, 0);
}

TEST_F(Device, ResourcesComeBackInTheirOrder)
{
    static std::string calls;
    struct Resource : LosableResource
    {
        explicit Resource(char name) : name(name) {}
        void Lose() override { calls += name; }
        void Restore() override { calls += char(std::toupper(name)); }
        const char name;
    };
    calls.clear();
    Resource a('a');
    auto b = std::make_unique<Resource>('b');
    Resource c('c');
    b.reset(); // gone before the reset, and forgotten
    EXPECT_TRUE(ResetDevice());
    EXPECT_EQ(calls, "acAC");
}

TEST_F(Device, TheScenesOwnTarget)
{
    struct Case
    {
        bool anySize;
        int largest;
        int width; ///< of the target; 0: there is none
    };
    for (const Case& c : {Case{true, 4096, 48}, {false, 4096, 64}, {true, 32, 0}})
    {
        dx.nonPow2Conditional = c.anySize;
        textureSettings.maxsize = c.largest;
        vmode.width = 48;
        vmode.multisamples = MultisampleSpecial;
        ASSERT_TRUE(SetVideoMode());
        RenderTarget* target = GetCustomRenderTarget();
        EXPECT_EQ(target ? target->surface.Layout().width : 0, c.width);
        EXPECT_EQ(currentMode.multisamples, target ? MultisampleSpecial : MultisampleNone);
        Draw(DrawRed); // 64 units across 48 pixels
        EXPECT_COLOUR(22, 30, 0xFF0000);
        EXPECT_COLOUR(25, 30, 0);
        EXPECT_COLOUR(22, 33, 0);
    }
    vmode.width = Size;
    vmode.multisamples = MultisampleNone;
    EXPECT_TRUE(SetVideoMode());
}

/// In a mode with several samples a pixel, and in the usual one, where a card has them for the scene only.
TEST_F(Device, SmoothEdges)
{
    if (GetAdapter().sampleCounts.empty())
        GTEST_SKIP() << "this machine has one sample for each pixel";
    smoothsInSoftware = true;
    Texture leaf(MakePicture(2, {0xFFFFFFFF, 0x00FFFFFF}));
    for (const MULTISAMPLE_TYPE type : {MULTISAMPLE_TYPE(4), MultisampleSpecial})
    {
        vmode.multisamples = type;
        ASSERT_TRUE(SetVideoMode());
        Draw(
            [&]
            {
                BindSingleTexture(nullptr);
                ApplyRenderStateBits(NoCulling | NoDepth);
                FillRectangle(0, 0, Size, Size, 0xFF0000FF);
                QueueColouredTriangle({{{8, 8, 0}}, {{56, 8, 0}}, {{8, 56, 0}}});
                Texture* const textures[] = {&leaf};
                BindDrawTextures(textures, STAGE_TEXTURE, NoCulling | NoDepth | AlphaAtLeast(128),
                                 SHADER_GOURAUD);
                FillTextured(32.25f, 40, 31, 20);
            });
        EXPECT_COLOUR(0, 0, 0x0000FF) << "the first row and column are whole";
        EXPECT_COLOUR(10, 10, 0xFFFFFF);
        EXPECT_COLOUR(50, 30, 0x0000FF);
        const auto isEdge = [&](int x, int y)
        {
            const uint32_t red = Pixel(x, y) >> 16 & 0xFF;
            return red > 0x20 && red < 0xE0;
        };
        EXPECT_TRUE(isEdge(32, 32)) << std::hex << Pixel(32, 32);
        EXPECT_TRUE(isEdge(47, 50) || isEdge(48, 50)) << "the edge of a mask";
    }
    smoothsInSoftware = false;
    vmode.multisamples = MultisampleNone;
    EXPECT_TRUE(SetVideoMode());
}

// The choice of a mode

struct Attempt
{
    int width, colour, depth;
    bool operator==(const Attempt&) const = default;
};
static std::vector<Attempt> attempts;
static Attempt accepted;

static bool RefuseMostModes(const platform::GraphicsMode& mode)
{
    const Attempt attempt{mode.width, int(mode.colour), int(mode.depth)};
    attempts.push_back(attempt);
    return attempt != accepted;
}

TEST_F(Device, LesserModesAreTriedInTheirOrder)
{
    enum
    {
        A8 = int(platform::PixelFormat::A8R8G8B8),
        X8 = int(platform::PixelFormat::X8R8G8B8),
        R5 = int(platform::PixelFormat::R5G6B5),
        D24S8 = int(platform::PixelFormat::D24S8),
        D24S4 = int(platform::PixelFormat::D24X4S4),
        D16 = int(platform::PixelFormat::D16)
    };
    graphicsFaults.refuses = RefuseMostModes;
    attempts.clear();
    accepted = {Size, A8, D24S4};
    ChooseVideoMode();
    const std::vector<Attempt> expected = {{Size, A8, D24S8}, {Size, A8, D24S8}, {Size, A8, D24S4}};
    EXPECT_EQ(attempts, expected) << "the wanted pair comes first although it comes again";
    EXPECT_EQ(currentMode.stencilBits, 4);

    // A card that only takes 640 x 480, and a pair of bits that no format has.
    vmode.colourBits = 16;
    vmode.stencilBits = 8;
    attempts.clear();
    accepted = {640, X8, D16};
    ChooseVideoMode();
    EXPECT_EQ(attempts.front(), (Attempt{Size, R5, D24S8}));
    EXPECT_EQ(currentMode.width, 640);
    EXPECT_EQ(currentMode.height, 480);
    EXPECT_EQ(currentMode.alphaBits, 0);

    vmode.width = Size;
    vmode.height = Size;
    vmode.colourBits = 24;
    vmode.alphaBits = 8;
    vmode.depthBits = 24;
    vmode.stencilBits = 8;
    graphicsFaults = {};
    EXPECT_TRUE(SetVideoMode());
}

TEST_F(Device, AWindowIsAsLargeAsItsPicture)
{
    ASSERT_TRUE(SetVideoMode());
    int width = 0, height = 0;
    platform::GetClientSize(width, height);
    EXPECT_EQ(width, Size);
    EXPECT_EQ(height, Size);
    EXPECT_TRUE(currentMode.windowed) << "there would be no mouse pointer";
}

TEST_F(Device, ThreeScreensShrinkThePicture)
{
    vmode.width = 3840 / 16;
    vmode.height = 1024 / 16;
    ASSERT_TRUE(SetVideoMode());
    EXPECT_FLOAT_EQ(vmode.triplehead, 1024.0f / 3840 * 4 / 3);
    EXPECT_FALSE(currentMode.widescreen);
    vmode.width = 5760 / 16;
    vmode.height = 1080 / 16;
    ASSERT_TRUE(SetVideoMode());
    EXPECT_TRUE(currentMode.widescreen) << "each of them is wide";
    vmode.width = Size;
    vmode.height = Size;
    ASSERT_TRUE(SetVideoMode());
    EXPECT_FLOAT_EQ(vmode.triplehead, 1);
}

TEST_F(Device, NarrowModesFillWideScreens)
{
    currentMode.widescreen = true;
    const struct
    {
        int width, height;
        float onWide, onLessWide; ///< screens of 16:9 and 16:10
    } cases[] = {
        {1280, 1024, 16.0f / 9, 5.0f / 3}, {1024, 768, 16.0f / 9, 16.0f / 9}, {1680, 1050, 1.6f, 1.6f}};
    for (const auto& c : cases)
    {
        currentMode.width = c.width;
        currentMode.height = c.height;
        platform::SetWindowMode(160, 90, false);
        EXPECT_FLOAT_EQ(PictureAspect(), c.onWide) << c.width;
        platform::SetWindowMode(160, 100, false);
        EXPECT_FLOAT_EQ(PictureAspect(), c.onLessWide) << c.width;
    }
    currentMode.widescreen = false;
    currentMode.width = 1024;
    currentMode.height = 768;
    EXPECT_FLOAT_EQ(PictureAspect(), 4.0f / 3) << "unless the player wants them as they are";
    ASSERT_TRUE(SetVideoMode());
}

// Questions to the card

TEST_F(Device, VisiblePixelsAreCounted)
{
    CreateVisibilityTests();
    uint32_t pixels = 0;
    Draw(
        []
        {
            BindSingleTexture(nullptr);
            ApplyRenderStateBits(NoCulling | NoDepth);
            BeginVisibilityQuery(7);
            FillRectangle(10, 10, 5, 4, 0xFFFFFFFF);
            FillRectangle(60, 60, 10, 10, 0xFFFFFFFF);
            FlushBatch();
            EndVisibilityQuery(7);
        });
    EXPECT_TRUE(GetVisibilityQueryResult(7, pixels, 1));
    EXPECT_EQ(pixels, 5u * 4 + 4 * 4);
    EXPECT_FALSE(GetVisibilityQueryResult(7, pixels, 1)) << "each End gives one result";
    for (int slot : {-1, 8, 256})
    {
        EndVisibilityQuery(slot);
        EXPECT_FALSE(GetVisibilityQueryResult(slot, pixels, 1)) << slot;
    }

    graphicsFaults.noQueries = true;
    CreateVisibilityTests();
    EXPECT_TRUE(GetVisibilityQueryResult(7, pixels, 1234));
    EXPECT_EQ(pixels, 1234u);
}

TEST_F(Device, ScreenshotsTakeTheNextFreeNumber)
{
    namespace fs = std::filesystem;
    for (const auto& entry : fs::directory_iterator(Folder()))
        if (entry.path().filename().string().starts_with("gp"))
            fs::remove(entry.path());
    std::ofstream(Folder() / "gp001.tga") << "taken";
    RequestScreenshot();
    Draw(DrawRed);

    Draw(DrawRed);
    EXPECT_FALSE(fs::exists(Folder() / "gp003.tga")) << "each press takes one picture";
    const std::vector<std::byte> file = ReadWholeFile("exe|gp002.tga");
    ASSERT_EQ(file.size(), 18u + Size * Size * 3);
    const auto byte = [&](size_t at) { return int(file[at]); };
    EXPECT_EQ(byte(2), 2);
    EXPECT_EQ(byte(12) + byte(13) * 256, Size);
    EXPECT_EQ(byte(16), 24);
    EXPECT_EQ(byte(18 + 2), 0) << "the bottom row comes first";
    EXPECT_EQ(byte(file.size() - Size * 3 + 2), 255) << "blue, green, red";
    EXPECT_EQ(byte(file.size() - Size * 3), 0);
}

// Textures

TEST_F(Device, LockedLevelsKeepWhatIsNotChanged)
{
    using enum platform::PixelFormat;
    for (platform::PixelFormat format : {DXT1, DXT5, A8, R5G6B5, A4R4G4B4, A1R5G5B5, A8R8G8B8, V8U8})
    {
        platform::Surface surface = CreateDeviceTexture(16, 8, 2, format);
        for (int level = 0; level < 2; ++level)
        {
            platform::SurfaceLock lock(surface, level);
            for (size_t i = 0; i < lock.Bytes().size(); ++i)
                lock.Bytes()[i] = std::byte(i * 7 + level);
        }
        {
            platform::SurfaceLock lock(surface);
            lock.Row(1)[0] = std::byte(0x11);
            lock.Row(1)[1] = std::byte(0x11);
        }
        platform::SurfaceLock first(surface, 0), second(surface, 1);
        EXPECT_EQ(int(first.Row(1)[0]), 0x11) << int(format);
        first.Row(1)[0] = std::byte(first.pitch * 7);
        first.Row(1)[1] = std::byte((first.pitch + 1) * 7);
        for (size_t i = 0; i < first.Bytes().size(); ++i)
            ASSERT_EQ(int(first.Bytes()[i]), int(uint8_t(i * 7))) << int(format) << " " << i;
        ASSERT_EQ(int(second.Bytes()[5]), 5 * 7 + 1) << int(format);
    }
}

TEST_F(Device, TargetsMakeTheirSmallerLevels)
{
    RenderTarget target({.width = 256, .height = 64, .mipmapped = true});
    EXPECT_EQ(target.LevelCount(), 9);
    Draw(
        [&]
        {
            {
                DrawInto into(target);
                platform::Clear({.clearColour = true, .colour = 0xFF3060C0});
            }
            BindSingleTexture(&target);
            ApplyRenderStateBits(NoCulling | NoDepth);
            FillTextured(0, 0, 4, 4);
        });
    EXPECT_COLOUR(2, 2, 0x3060C0);
}
