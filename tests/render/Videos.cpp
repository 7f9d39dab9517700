#include "PictureTest.h"

#include "common/VideoWriter.h"
#include "core/Heap.h"
#include "core/Log.h"
#include "files/Channels.h"
#include "render/VideoPlayer.h"

struct Videos : PictureTest
{
    Videos()
    {
        static std::string* text;
        text = &log;
        LogSink = [](const char* line) { *text += line; };
        BeginHeapScope(GetGlobalHeap());
        InitVideoPlayer();
    }
    ~Videos() override
    {
        CloseVideo();
        EndHeapScope(GetGlobalHeap());
        LogSink = nullptr;
    }

    /// Each frame of another colour.
    static std::string MakeVideo(int width, int height, int frames)
    {
        VideoWriter writer(width, height, 63);
        Image picture(TEX_RGBA32);
        picture.Create(width, height);
        for (int i = 0; i < frames; ++i)
        {
            const std::vector<Colour> row(size_t(width), colours[i % 4]);
            for (int y = 0; y < height; ++y)
                picture.WriteRow(0, y, row);
            writer.Add(picture);
        }
        const std::vector<std::byte> file = writer.Finish();
        Saver saver("exe|test.vid");
        saver.Write(file.data(), file.size());
        return "exe|test.vid";
    }
    static constexpr Colour colours[4] = {{200, 40, 40}, {40, 200, 40}, {40, 40, 200}, {128, 128, 128}};

    static void Step(int steps)
    {
        while (steps-- > 0)
            DecodeVideoFrame();
    }

    void DrawPicture()
    {
        Draw(
            []
            {
                ApplyRenderStateBits(NoCulling | NoDepth);
                DrawVideoFrame({{0, 0, 0}, {64, 0, 0}, {64, 32, 0}, {0, 32, 0}}, 0xFF808080);
            });
    }

    std::string log;
};

#define EXPECT_VIDEO(x, y, c)                                                                                \
    EXPECT_TRUE(ColoursAgree(Pixel(x, y) | 0xFF000000, PackColour(c.red, c.green, c.blue), 9))

TEST_F(Videos, PlayAt25PicturesASecond)
{
    OpenVideo(MakeVideo(48, 24, 50), false);
    ASSERT_TRUE(IsVideoOpen()) << log;
    EXPECT_FLOAT_EQ(UpdateVideoTimeOffset(), 2);
    Step(2);
    EXPECT_FLOAT_EQ(UpdateVideoTimeOffset(), 1.96f);
    DrawPicture();
    EXPECT_VIDEO(0, 0, colours[0]);
    EXPECT_VIDEO(63, 31, colours[0]); // the edges are whole
    EXPECT_COLOUR(30, 33, 0);
    Step(58);
    EXPECT_NEAR(UpdateVideoTimeOffset(), 1, 1e-4);
    DrawPicture();
    EXPECT_VIDEO(30, 10, colours[24 % 4]);

    videoPaused = true;
    Step(60);
    EXPECT_NEAR(UpdateVideoTimeOffset(), 1, 1e-4);
    videoPaused = false;
    Step(59); // no picture is due in the sixtieth
    EXPECT_NEAR(UpdateVideoTimeOffset(), 0, 1e-4);
    Step(30);
    EXPECT_NEAR(UpdateVideoTimeOffset(), -0.5, 1e-4);
    DrawPicture();
    EXPECT_VIDEO(30, 10, colours[49 % 4]);
}

TEST_F(Videos, StartAgainWhenTheyLoop)
{
    OpenVideo(MakeVideo(32, 32, 3), true);
    Step(12); // 5 pictures
    EXPECT_NEAR(UpdateVideoTimeOffset(), 0.12 - 2 * 0.04, 1e-5);
    DrawPicture();
    EXPECT_VIDEO(30, 10, colours[1]);
}

TEST_F(Videos, NonePlaysForWhoeverSwitchedThemOff)
{
    const std::string path = MakeVideo(32, 32, 1);
    dx.videos = false;
    OpenVideo(path, true);
    dx.videos = true;
    EXPECT_FALSE(IsVideoOpen());
}

TEST_F(Videos, WhatCantBePlayedIsNamed)
{
    const struct
    {
        std::string path;
        const char* reason;
    } cases[] = {{MakeVideo(1040, 32, 1), "too large"},
                 {"exe|nothing.vid", "isn't there"},
                 {"pshader/tex.pso", "no video"}};
    for (const auto& c : cases)
    {
        OpenVideo("video|background.vid", true);
        ASSERT_TRUE(IsVideoOpen()) << log;
        log.clear();
        OpenVideo(c.path, false);
        EXPECT_FALSE(IsVideoOpen()) << "the one before has ended, too";
        EXPECT_NE(log.find(c.path), std::string::npos);
        EXPECT_NE(log.find(c.reason), std::string::npos) << log;
        EXPECT_EQ(UpdateVideoTimeOffset(), 0);
        Step(3);
    }
}
