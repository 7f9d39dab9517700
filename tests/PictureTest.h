#pragma once
// A fixture for tests that draw: a device without a screen, frames of 64 x 64 pixels, and questions about
// what came out. It finds the game's own data in the build folder.
//
//     struct Sky : PictureTest {};
//     TEST_F(Sky, IsBlue)
//     {
//         Draw([] { DrawSky(); });
//         EXPECT_COLOUR(10, 10, 0x2040FF);
//     }
//
// A test that fails saves its last picture as BUILD/pictures/SUITE.TEST.tga; with the variable SAVE_PICTURES
// set every test does.

#include "core/GameState.h"
#include "files/Mount.h"
#include "platform/Window.h"
#include "render/Batch.h"
#include "render/Device.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <stdexcept>

class PictureTest : public testing::Test
{
public:
    static constexpr int Size = 64;

    static std::filesystem::path Folder()
    {
        return std::filesystem::absolute(std::getenv("BUILD_DIR")) / "pictures";
    }

    /// Draws one frame: black to begin with, x and y from 0 to Size, the top left pixel being 0, 0.
    void Draw(const std::function<void()>& scene)
    {
        static const std::function<void()>* current;
        current = &scene;
        CurrentDraw = LastUpdatedDraw = []
        {
            platform::Clear({.clearColour = true});
            SetOrthographicProjection(0, Size, 0, Size, 0, 1);
            (*current)();
        };
        BeginRenderFrame(true);
        CurrentDraw = LastUpdatedDraw = nullptr;
        Keep(platform::BackBuffer());
    }

    /// From now on, questions are about this surface instead of the screen.
    void Keep(const platform::Surface& surface)
    {
        const std::vector<std::byte> bytes = surface.Read();
        width = surface.Layout().width;
        pixels.resize(bytes.size() / 4);
        std::memcpy(pixels.data(), bytes.data(), pixels.size() * 4);
    }

    /// 0xAARRGGBB
    uint32_t Pixel(int x, int y) const { return pixels.at(size_t(y) * width + x); }

    /// Those of a rectangle, the top row first.
    std::vector<uint32_t> Pixels(int left, int top, int right, int bottom) const
    {
        std::vector<uint32_t> part;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x)
                part.push_back(Pixel(x, y));
        return part;
    }

    /// A texture of A8R8G8B8 pixels, the top row first.
    static platform::Surface MakePicture(int width, std::initializer_list<uint32_t> colours)
    {
        platform::Surface surface =
            CreateDeviceTexture(width, int(colours.size()) / width, 1, platform::PixelFormat::A8R8G8B8);
        surface.Write(std::as_bytes(std::span(colours.begin(), colours.size())));
        return surface;
    }

    /// A rectangle of one colour.
    static void FillRectangle(float x, float y, float width, float height, uint32_t colour, float depth = 0)
    {
        AddBatchQuad16({{{x, y, depth}, colour},
                        {{x + width, y, depth}, colour},
                        {{x + width, y + height, depth}, colour},
                        {{x, y + height, depth}, colour}});
    }
    /// A rectangle with the whole of a texture, each texel on one pixel where the sizes agree.
    static void FillTextured(float x, float y, float width, float height, uint32_t colour = 0xFF808080)
    {
        const float u = 0.5f / width, v = 0.5f / height;
        AddBatchQuad24({{{x, y, 0}, colour, {{u, v}}},
                        {{x + width, y, 0}, colour, {{1 + u, v}}},
                        {{x + width, y + height, 0}, colour, {{1 + u, 1 + v}}},
                        {{x, y + height, 0}, colour, {{u, 1 + v}}}});
    }

protected:
    PictureTest()
    {
        static const bool hasFolder = MakeFolder();
        MountChannels(Folder());
        [[maybe_unused]] static const bool started = hasFolder && StartDevice();
        vmode.multisamples = MultisampleNone;
        if (currentMode.multisamples != MultisampleNone || platform::BackBuffer().Layout().width != Size)
            SetVideoMode();
    }
    ~PictureTest() override
    {
        if (!pixels.empty() && (HasFailure() || std::getenv("SAVE_PICTURES")))
            SavePicture();
    }

private:
    static bool MakeFolder()
    {
        namespace fs = std::filesystem;
        fs::create_directories(Folder());
        std::error_code isThere; // other tests make it as well, perhaps at this moment
        fs::create_directory_symlink(Folder().parent_path() / "game" / "pcdata", Folder() / "pcdata",
                                     isThere);
        return true;
    }

    static bool StartDevice()
    {
        std::string problem = "no video mode";
        const bool isOpen = platform::OpenWindow("test", &problem);
        vmode.windowed = true;
        vmode.width = Size;
        vmode.height = Size;
        if (!isOpen || !SetVideoMode())
            throw std::runtime_error("No pictures can be drawn: " + problem); // the next test tries again
        CreateVertexShaders();
        CreatePixelShaders();
        CreateBatchBuffers();
        return true;
    }

    void SavePicture() const
    {
        const auto* info = testing::UnitTest::GetInstance()->current_test_info();
        SavePictureAs(std::string(info->test_suite_name()) + "." + info->name());
    }

protected:
    void SavePictureAs(const std::string& name) const
    {
        const int height = int(pixels.size()) / width;
        std::ofstream file(Folder() / (name + ".tga"), std::ios::binary);
        const uint8_t header[18] = {0,
                                    0,
                                    2,
                                    0,
                                    0,
                                    0,
                                    0,
                                    0,
                                    0,
                                    0,
                                    0,
                                    0,
                                    uint8_t(width),
                                    uint8_t(width >> 8),
                                    uint8_t(height),
                                    uint8_t(height >> 8),
                                    32,
                                    0x28}; // the top row first
        file.write(reinterpret_cast<const char*>(header), sizeof header);
        std::vector<uint32_t> opaque = pixels; // as a screen shows them
        for (uint32_t& pixel : opaque)
            pixel |= 0xFF000000;
        file.write(reinterpret_cast<const char*>(opaque.data()), std::streamsize(opaque.size() * 4));
    }

private:
    std::vector<uint32_t> pixels;
    int width = 0;
};

/// Whether two colours differ by no more than a step or so in every channel.
inline testing::AssertionResult ColoursAgree(uint32_t seen, uint32_t wanted, int tolerance)
{
    for (int shift = 0; shift < 32; shift += 8)
        if (std::abs(int(seen >> shift & 0xFF) - int(wanted >> shift & 0xFF)) > tolerance)
        {
            char text[64];
            std::snprintf(text, sizeof text, "it is %08x, not %08x", seen, wanted);
            return testing::AssertionFailure() << text;
        }
    return testing::AssertionSuccess();
}

#define EXPECT_PIXEL(x, y, argb)                                                                             \
    EXPECT_TRUE(ColoursAgree(Pixel(x, y), argb, 2)) << "at " << (x) << ", " << (y)
#define EXPECT_COLOUR(x, y, rgb)                                                                             \
    EXPECT_TRUE(ColoursAgree(Pixel(x, y) | 0xFF000000, (rgb) | 0xFF000000, 2)) << "at " << (x) << ", " << (y)
