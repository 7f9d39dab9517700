#include "ui/EngineTexts.h"

#include "ui/UiPictureTest.h"

#include "view/RiderMarkers.h"

struct EngineTexts : UiPictureTest
{
    EngineTexts() { PrintTextHook = PrintEngineText; }
    ~EngineTexts() override { PrintTextHook = nullptr; }
};

TEST_F(EngineTexts, NamesStayInPlaceAndAreAsLargeFarAway)
{
    ResetViewCaches();
    Box2 ink[2];
    for (const bool far : {false, true})
    {
        const float distance = far ? 50 : 10;
        const MarkedBike bike{.position = {0, -1.8f, distance + 1},
                              .forward = {0, 0, 1},
                              .up = {0, 1, 0},
                              .distance = distance,
                              .isSeen = true,
                              .rider = MarkedRider::Computer,
                              .name = "Rider Name"};
        const auto draw = [&]
        {
            platform::Clear({.clearColour = true, .clearDepth = true});
            SetPerspectiveProjection(0.8f, 0.75f, false, 0.1f, 200);
            SetCameraView({0, 0, 0}, {0, 0, 10}, {0, 1, 0});
            UpdateViewCache(0, 0, {});
            DrawPlayerMarkers(0, {&bike, 1}, {});
        };
        for (int i = 0; i < 30; ++i)
            Draw(draw);
        ink[far] = Ink();
    }
    const Box2& near = ink[0];
    EXPECT_NEAR((near.min.x + near.max.x) / 2, 0.5f, 0.01f);
    EXPECT_NEAR(near.max.y, 0.375f, 0.01f) << "the middle of the screen is where the name stands";
    EXPECT_NEAR(near.Width(), ink[1].Width(), 0.005f);
}
