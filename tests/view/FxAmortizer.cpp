#include "view/effects/FxAmortizer.h"
#include "render/SceneSettings.h"
#include "view/TrackSettings.h"
#include "view/track/DetailBlur.h"

#include <gtest/gtest.h>

struct FxAmortizerTest : testing::Test
{
    ~FxAmortizerTest() override
    {
        scene.frameSkipper.enable = true;
        scene.detailBlur.skipFrames = 2;
        particleView.skipFrames = 2;
    }

    /// One frame, with a question in the middle.
    bool Skips(float angle, float strength, const Vector3& position = {})
    {
        const bool skips = skipper.CanSkipDetailBlur({position, camera.forward, camera.up}, angle, strength);
        whole = skipper.detailBlurInvalid;
        skipper.CountFrame();
        return skips;
    }

    FxAmortizer skipper;
    CameraSnapshot camera{{}, {0, 0, 1}, {0, 1, 0}};
    bool whole = false;
};

TEST_F(FxAmortizerTest, EverySecondFrameIsDrawn)
{
    EXPECT_FALSE(Skips(1, 0.5f));
    EXPECT_TRUE(whole);
    for (int i = 0; i < 6; ++i)
    {
        EXPECT_EQ(Skips(1, 0.5f), i % 2 == 1);
        EXPECT_FALSE(whole);
    }
    scene.frameSkipper.enable = false;
    EXPECT_FALSE(Skips(1, 0.5f));
    EXPECT_FALSE(Skips(1, 0.5f));
    skipper.Reset();
    EXPECT_EQ(skipper.frameCounter, 0);
}

TEST_F(FxAmortizerTest, AnotherBlurOrPlaceIsDrawnAtOnce)
{
    scene.detailBlur.skipFrames = 100;
    const struct
    {
        float fromAngle, toAngle, fromStrength, toStrength;
        Vector3 way;
        bool skips;
    } cases[] = {
        {1, 1, 0.5f, 0.5f, {1.5f, 0, 0}, true},                                   // 2.25 when squared
        {1, 1, 0.5f, 0.5f, {1.6f, 0, 0}, false}, {1, 1.5f, 0.1f, 0.1f, {}, true}, // only turns one way count
        {1.5f, 1, 0.1f, 0.1f, {}, false},        {5, 1, 0.1f, 0.1f, {}, true},    // the shorter way round
        {1, 5, 0.1f, 0.1f, {}, false},           {1, 1, 0.5f, 0.49f, {}, true},
        {1, 1, 0.5f, 0.4f, {}, false},           {1, 1, 0.4f, 0.5f, {}, true},
    };
    for (const auto& c : cases)
    {
        skipper.Reset();
        Skips(c.fromAngle, c.fromStrength);
        EXPECT_EQ(Skips(c.toAngle, c.toStrength, c.way), c.skips) << c.fromAngle << " to " << c.toAngle;
        EXPECT_NE(whole, c.skips);
    }
    camera.forward = {0.2f, 0, 0.98f};
    EXPECT_FALSE(Skips(1, 0.5f));
}

TEST_F(FxAmortizerTest, ParticlesHaveACameraOfTheirOwn)
{
    EXPECT_FALSE(skipper.CanSkipParticleFrame(camera));
    skipper.CountFrame();
    EXPECT_TRUE(skipper.CanSkipParticleFrame(camera));
    camera.position.y = 9;
    EXPECT_FALSE(skipper.CanSkipParticleFrame(camera));
    EXPECT_TRUE(skipper.CanSkipParticleFrame(camera));
}

TEST_F(FxAmortizerTest, SettingsWithRangesOfTheirOwnDoNoHarm)
{
    scene.detailBlur.skipFrames = 0;
    particleView.skipFrames = 0;
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_FALSE(skipper.CanSkipParticleFrame(camera));
        EXPECT_FALSE(Skips(1, 0.5f));
    }
    EXPECT_EQ(GetDetailBlurStrip(512, 1, false).x, 64);
}
