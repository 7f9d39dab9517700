#include "view/ControlsDisplay.h"
#include "PictureTest.h"
#include "physics/bike/BikePhysics.h"
#include "render/BikeSettings.h"

struct ControlsDisplay : PictureTest
{
};

TEST_F(ControlsDisplay, ShowsWhatReachesTheBike)
{
    BikeOwner owner;
    BikePhysics bike(owner);
    owner.input.throttle = 255;
    bike.body.throttleTarget = 0.5f;
    bike.body.steer = 1;
    const auto draw = [&] { DrawBikeTelemetryBars(bike); };
    Draw(draw);
    EXPECT_COLOUR(7, 35, 0) << "hidden";

    bikeView.controls = true;
    Draw(draw);
    bikeView.controls = false;
    EXPECT_COLOUR(4, 35, 0xFFC828) << "pressed";
    EXPECT_COLOUR(8, 35, 0xFFC828);
    EXPECT_COLOUR(4, 37, 0x3CC85A) << "and half of it let through";
    EXPECT_COLOUR(8, 37, 0);
}
