#include "view/RiderMarkers.h"

#include "render/TextHook.h"
#include "render/Transforms.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <utility>
#include <vector>

static std::string printed; ///< names in the order in which they were drawn
static float printedAlpha;
static Vector3 topLeft, oneRightOneDown; ///< of the last one, on a screen from -1 to 1
static std::vector<float> tops;          ///< of all letters

static Vector3 OnScreen(float x, float y)
{
    const auto& m = GetTransforms().worldViewProjection.m;
    const float w = x * m[0][3] + y * m[1][3] + m[3][3];
    return {(x * m[0][0] + y * m[1][0] + m[3][0]) / w, (x * m[0][1] + y * m[1][1] + m[3][1]) / w, w};
}

struct RiderMarkers : testing::Test
{
    RiderMarkers()
    {
        PrintTextHook = [](const PrintedText& text)
        {
            printed += text.text;
            printedAlpha = float(text.colour >> 24) / 255;
            topLeft = OnScreen(0, 0);
            tops.push_back(OnScreen(0, text.top).y);
            oneRightOneDown = OnScreen(1, 1);
        };
        ResetViewCaches();
        SetPerspectiveProjection(1, 0.75f, false, 0.1f, 1000);
        SetCameraView({0, 0, 0}, {0, 0, 10}, {0, 1, 0});
    }
    ~RiderMarkers() override { PrintTextHook = nullptr; }

    static MarkedBike MakeBike(const char* name, float distance, MarkedRider rider = MarkedRider::Computer)
    {
        return {.position = {0, 1, distance},
                .forward = {0, 0, 1},
                .up = {0, 1, 0},
                .distance = distance,
                .isSeen = true,
                .rider = rider,
                .name = name};
    }

    /// Frames of one step each. Returns the names of the last one.
    std::string Run(int frames, const MarkerOptions& options = {})
    {
        while (frames-- > 0)
        {
            printed.clear();
            tops.clear();
            UpdateViewCache(1, mode, eye);
            DrawPlayerMarkers(1, bikes, options);
        }
        return printed;
    }

    std::vector<MarkedBike> bikes;
    int mode = 0;
    Vector3 eye;
};

TEST_F(RiderMarkers, ShowForFiveSecondsAndFade)
{
    bikes = {MakeBike("a", 20)};
    EXPECT_EQ(Run(1), "a");
    EXPECT_EQ(printedAlpha, 0);
    Run(8);
    EXPECT_NEAR(printedAlpha, 0.5f, 0.01f);
    Run(100);
    EXPECT_EQ(printedAlpha, 1);
    Run(184);
    EXPECT_NEAR(printedAlpha, 0.5f, 0.01f); // 292 steps old
    EXPECT_EQ(Run(7), "a");
    EXPECT_EQ(Run(1), "") << "300 frames are over";
    EXPECT_EQ(Run(100), "");
    bikes[0].distance = 91;
    Run(1);
    bikes[0].distance = 59;
    EXPECT_EQ(Run(1), "a") << "it was gone and came back";
}

TEST_F(RiderMarkers, OneMoreInAFrameAndTwoInAll)
{
    bikes = {MakeBike("a", 20), MakeBike("b", 30), MakeBike("c", 61), MakeBike("d", 10)};
    bikes[3].player = 1;
    bikes.push_back(MakeBike("e", 10));
    bikes[4].player = 0;
    EXPECT_EQ(Run(1), "e") << "players come first";
    EXPECT_EQ(Run(1), "e") << "none starts behind one that is drawn";
    bikes[4].isSeen = false;
    EXPECT_EQ(Run(1), "d");
    bikes[4].isSeen = true;
    EXPECT_EQ(Run(1), "ed") << "one starts ahead of it";
    EXPECT_EQ(Run(50), "ed");
    bikes[3].isSeen = bikes[4].isSeen = false;
    EXPECT_EQ(Run(1), "a");
    bikes[0].isSeen = bikes[1].isSeen = false;
    EXPECT_EQ(Run(1), "") << "60 units are too far to start";
}

TEST_F(RiderMarkers, HideInsteadOfCoveringAHelmet)
{
    bikes = {MakeBike("me", 5), MakeBike("a", 40)};
    bikes[0].isSeen = false;
    bikes[0].position.y = -1;
    bikes[1].position.y = 5;
    const MarkerOptions behindMe{.watched = 0};
    Run(50, behindMe);
    EXPECT_EQ(printedAlpha, 1) << "above the helmet";
    bikes[1].position.y = -9; // down a hill
    Run(1, behindMe);
    EXPECT_EQ(printedAlpha, 0);
    bikes[1].position.x = 15;
    Run(1, behindMe);
    EXPECT_EQ(printedAlpha, 1) << "beside it";

    ResetViewCaches();
    bikes.push_back(bikes[1]);
    bikes[2].name = "b";
    bikes[1].position.x = 0;
    EXPECT_EQ(Run(1, behindMe), "b") << "the next one has its turn";
}

TEST_F(RiderMarkers, NamesAreForThoseWhoWantThem)
{
    const struct
    {
        MarkedRider rider;
        MarkerOptions options;
        const char* names;
    } cases[] = {
        {MarkedRider::Person, {true, false}, "a"},   {MarkedRider::Person, {false, true}, ""},
        {MarkedRider::Computer, {false, true}, "a"}, {MarkedRider::Computer, {true, false}, ""},
        {MarkedRider::Nobody, {true, true}, ""},
    };
    for (const auto& c : cases)
    {
        bikes = {MakeBike("a", 20, c.rider)};
        EXPECT_EQ(Run(2, c.options), c.names);
        ResetViewCaches();
    }
    bikes = {MakeBike("a", 20)};
    mode = 7;
    EXPECT_EQ(Run(1), "") << "from the helicopter";
}

TEST_F(RiderMarkers, ACutOfTheCameraEndsThem)
{
    bikes = {MakeBike("a", 20)};
    Run(50);
    eye = {9.9f, 0, 0};
    Run(1);
    EXPECT_EQ(printedAlpha, 1);
    eye = {20, 0, 0};
    Run(1);
    EXPECT_EQ(printedAlpha, 0);
    Run(50);
    mode = 3;
    Run(1);
    EXPECT_EQ(printedAlpha, 0);
}

TEST_F(RiderMarkers, AreStackedAboveEachOther)
{
    constexpr float letters = 0.045f / 0.75f;
    bikes = {MakeBike("a", 20), MakeBike("b", 20.5f)};
    bikes[1].player = 0;
    Run(1);
    std::swap(bikes[0].player, bikes[1].player); // so that the second starts, too
    for (int frame = 0; frame < 50; ++frame)
    {
        const float before = tops.back();
        ASSERT_EQ(Run(1), "ab");
        EXPECT_LT(std::abs(tops.back() - before), letters / 4) << "it makes room without a jump";
    }
    for (const float height : {0.9f, 1.1f}) // over bumps no name changes places with another one
    {
        bikes[1].position.y = height;
        Run(1);
        EXPECT_GT(tops[1] - tops[0], letters * 0.99f);
    }
    bikes[1].position.x = 8;
    Run(1);
    EXPECT_LT(std::abs(tops[0] - tops[1]), letters / 2) << "beside each other";
}

TEST_F(RiderMarkers, AreReadableFromEverywhere)
{
    bikes = {MakeBike("a", 20)};
    for (const float distance : {10.0f, 80.0f})
        for (const bool mirrored : {false, true})
        {
            bikes[0].position = {0, -1.8f, distance};
            SetPerspectiveProjection(1, 0.75f, mirrored, 0.1f, 1000);
            Run(1);
            EXPECT_NEAR(topLeft.x, 0, 1e-4);
            EXPECT_NEAR(topLeft.y, 0, 1e-4) << "above the rider, whose bike stands lower than the camera";
            EXPECT_NEAR(topLeft.z, distance - 1, 1e-3);
            EXPECT_NEAR(oneRightOneDown.x, 1, 1e-4);
            EXPECT_NEAR(oneRightOneDown.y, -1 / 0.75f, 1e-4);
        }
}
