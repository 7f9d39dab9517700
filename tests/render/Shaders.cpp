#include "PictureTest.h"
#include "TestFolder.h"

#include "files/Mount.h"
#include "render/Buffers.h"
#include "render/ShaderTables.h"

struct Shaders : PictureTest
{
};

/// Every program once, with a plain partner. All halves share one interface, so that any two fit.
TEST_F(Shaders, TheDriverTakesEveryProgram)
{
    const std::vector<std::byte> vertices(3 * 64);
    const platform::Buffer buffer = CreateDeviceVertexBuffer(vertices);
    const int64_t linked = platform::graphicsCounters.programsLinked;
    Draw(
        [&]
        {
            SetStreams(buffer, 64, nullptr);
            SelectPixelShader(STAGE_TEXTURE);
            for (const VertexProgramRecord& record : vertexPrograms)
            {
                nextDraw.state.fog = record.key.fog;
                CommitStreamState(record.key.code, record.key.stages);
                DrawTriangleStrip(0, 1);
            }
            CommitStreamState(SHADER_GOURAUD, 1);
            for (const PixelProgramRecord& record : pixelPrograms)
            {
                nextDraw.state.fog = record.key & STAGE_FOG;
                SelectPixelShader(record.key);
                DrawTriangleStrip(0, 1);
            }
        });
    EXPECT_GE(platform::graphicsCounters.programsLinked - linked, 140);
    EXPECT_EQ(platform::graphicsCounters.programsRefused, 0);
}

/// The program of the draw before would paint it otherwise.
TEST_F(Shaders, APairThatTheDriverRefusesDrawsNothing)
{
    const platform::GraphicsCounters before = platform::graphicsCounters;
    const platform::Shader vertex(platform::Shader::Stage::Vertex,
                                  "out vec3 odd;\nvoid vertex() { position = inPosition; odd = vec3(1.0); }"),
        pixel(platform::Shader::Stage::Pixel, "in vec4 odd;\nvec4 pixel() { return odd; }");
    ASSERT_TRUE(vertex && pixel);
    EXPECT_NE(platform::PrepareProgram(vertex, pixel, false), "");
    Draw(
        [&]
        {
            BindSingleTexture(nullptr);
            FillRectangle(0, 0, Size, Size, 0xFF0000FF);
            FlushBatch();
            platform::Clear({.clearColour = true});
            platform::DrawCall again = nextDraw;
            again.vertexShader = &vertex;
            again.pixelShader = &pixel;
            platform::Draw(again);
        });
    EXPECT_COLOUR(32, 32, 0x000000);
    platform::graphicsCounters = before;
}

TEST_F(Shaders, WithoutPs20ThereIsNoBloom)
{
    dx.ps20 = false;
    CreatePixelShaders();
    SelectPixelShader(0x1D);
    EXPECT_EQ(nextDraw.pixelShader, nullptr);
    SelectPixelShader(0x01);
    EXPECT_NE(nextDraw.pixelShader, nullptr);
    dx.ps20 = true;
    CreatePixelShaders();
}

/// A road whose second texture is the mirrored scene, as the viewer sees it upside down.
TEST_F(Shaders, AWetRoadMirrorsWhatStandsBehindIt)
{
    Texture road(MakePicture(1, {0xFF000000}));
    Texture mirror(MakePicture(1, {0xFF0000FF, 0xFF00FF00}));
    Texture* const textures[] = {&road, &mirror};
    Draw(
        [&]
        {
            BindDrawTextures(textures, STAGE_WET << 8 | STAGE_TEXTURE, NoCulling | NoDepth, SHADER_WET);
            FillTextured(0, 0, Size, Size);
            FlushBatch(SHADER_WET);
        });
    EXPECT_GT(Pixel(32, 5) & 0x00FF00, 0x004000u);
    EXPECT_LT(Pixel(32, 5) & 0x0000FF, 0x08u);
    EXPECT_GT(Pixel(32, 60) & 0x0000FF, 0x40u);
    EXPECT_LT(Pixel(32, 60) & 0x00FF00, 0x000800u);
}

/// Zeros compile to an empty program, and every picture would be black.
TEST_F(Shaders, FilesThatAreNotTextStopTheStartByName)
{
    CreatePixelShaders(); // finds the driver's functions, which a copy of this process can't
    const std::filesystem::path folder = MakeTestFolder();
    const auto start = [&](const std::string& text)
    {
        remove_all(folder);
        create_directories(folder / "pcdata/pshader");
        std::ofstream(folder / "pcdata/pshader" / (std::string(pixelPrograms[0].name) + ".pso")) << text;
        MountChannels(folder);
        CreatePixelShaders();
    };
    EXPECT_EXIT(start(std::string(100, '\0')), testing::ExitedWithCode(1), "no text");
    EXPECT_EXIT(start(""), testing::ExitedWithCode(1), "no text");
    EXPECT_EXIT((MountChannels("/nowhere"), CreatePixelShaders()), testing::ExitedWithCode(1),
                "can't be read");
    remove_all(folder);
}
