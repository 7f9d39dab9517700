#include "physics/bike/Vehicle.h"
#include "physics/bike/Wheel.h"

#include <gtest/gtest.h>

#include <limits>

TEST(Curve, FollowsItsSamplesAndHoldsTheEnds)
{
    std::array<float, 11> samples;
    for (int i = 0; i < 11; ++i)
        samples[i] = float(i * i);
    cBinCurve1D curve;
    EXPECT_EQ(curve.Evaluate(3), 0) << "without samples";
    curve.Set(samples, 10000, 2);
    constexpr float infinity = std::numeric_limits<float>::infinity();
    for (const auto& [x, y] : {std::pair{0.0f, 0.0f},
                               {-50.0f, 0.0f},
                               {3500.0f, 25.0f},
                               {3000.0f, 18.0f},
                               {10000.0f, 200.0f},
                               {infinity, 200.0f},
                               {-infinity, 0.0f}})
        EXPECT_NEAR(curve.Evaluate(x), y, 1e-3f) << x;
    curve.Set({}, 20000, 1);
    EXPECT_NEAR(curve.Evaluate(7000), 12.5f, 1e-3f) << "no new samples: the old ones over the new range";

    curve.Set(std::array{3.0f, 4.0f}, 0, 2);
    EXPECT_EQ(curve.Evaluate(1), 6) << "no range";
    curve.Set(std::array{3.0f}, 10, 2);
    EXPECT_EQ(curve.Evaluate(5), 3) << "a single sample is not scaled";

    OffsetCurve offset;
    offset.Set(std::array{0.0f, 1.0f}, 10, 20, 5);
    EXPECT_NEAR(offset.Evaluate(15), 2.5f, 1e-5f);
    EXPECT_NEAR(offset.Evaluate(5), 0, 1e-5f);
}

struct Drivetrain : testing::Test
{
    Drivetrain()
    {
        const GearEntry gears[] = {{0, 0, 0, 0},
                                   {3, 0, 7000, 9000},
                                   {2, 4000, 7000, 9000},
                                   {1.5f, 4000, 7000, 9000},
                                   {1, 4000, 7000, 9000}};
        vehicle.gearbox.SetGears(gears);
        vehicle.gearbox.finalDrive = 10;
        vehicle.gearbox.Reset(1);
        vehicle.gearbox.shiftBlend = 0;
        vehicle.torqueCurve.Set(std::array{0.5f, 1.0f, 0.8f}, 10000, 1);
        vehicle.throttle = 1;
        vehicle.engineRpm = 5000;
    }
    /// The speed at which the engine turns at `rpm` in this gear.
    static float SpeedAt(float rpm, float ratio) { return rpm / (ratio * 10 * rpmPerRadian); }
    void Run(float speed, float seconds)
    {
        for (int i = 0; i < int(seconds * 120 + 0.5f); ++i)
            vehicle.gearbox.Update(vehicle, speed, 1 / 120.0f);
    }

    cVehicle vehicle;
};

TEST_F(Drivetrain, TheAutomaticShiftsByEngineSpeed)
{
    struct
    {
        const char* what;
        int gear;
        float rpm, blend;
        int wanted;
    } const cases[] = {
        {"below the point", 2, 8900, 0, 2},
        {"above the point", 2, 9100, 0, 3},
        {"in a corner", 2, 7100, 1, 3},
        {"half way into a corner", 2, 7900, 0.5f, 2},
        {"slower than the gear allows", 3, 3900, 0, 2},
        {"far too fast", 1, 26000, 0, 4},
        {"first gear stays", 1, 10, 0, 1},
    };
    for (const auto& c : cases)
    {
        vehicle.gearbox.Reset(c.gear);
        vehicle.gearbox.shiftBlend = c.blend;
        Run(SpeedAt(c.rpm, vehicle.gearbox.gears[c.gear].ratio), 0.4f);
        EXPECT_EQ(vehicle.gearbox.currentGear, c.wanted) << c.what;
        EXPECT_FALSE(vehicle.gearbox.shifting) << c.what;
    }
}

TEST_F(Drivetrain, TheClutchOpensForAChange)
{
    Run(5, 0.3f);
    EXPECT_EQ(vehicle.gearbox.clutch, 1);
    Run(SpeedAt(9500, 3), 0.05f);
    EXPECT_TRUE(vehicle.gearbox.shifting);
    EXPECT_EQ(vehicle.gearbox.currentGear, 1);
    EXPECT_LT(vehicle.gearbox.clutch, 0.6f);
    Run(SpeedAt(9500, 3), 0.2f);
    EXPECT_EQ(vehicle.gearbox.currentGear, 2);
    EXPECT_EQ(vehicle.gearbox.clutch, 1);

    // Off the throttle it follows the wheels.
    vehicle.throttle = 0;
    vehicle.engineRpm = 9000;
    Run(SpeedAt(4500, 2), 0.5f);
    EXPECT_NEAR(vehicle.gearbox.clutch, 0.5f, 0.1f);

    vehicle.gearbox.shiftTime = 0;
    Run(SpeedAt(4500, 2), 0.1f);
    EXPECT_NEAR(vehicle.gearbox.clutch, 0.5f, 1e-3f) << "a change that takes no time must not make it jump";
}

TEST_F(Drivetrain, HoldAndReverse)
{
    Gearbox& box = vehicle.gearbox;
    box.autoShiftOff = true;
    Run(5, 0.3f);
    EXPECT_EQ(box.shiftRequest, ShiftRequest::Hold);
    EXPECT_EQ(box.clutch, 0);
    box.autoShiftOff = false;
    Run(5, 0.3f);
    EXPECT_EQ(box.shiftRequest, ShiftRequest::Drive);
    EXPECT_EQ(box.clutch, 1);

    box.EngageReverse();
    Run(0, 0.3f);
    EXPECT_EQ(box.currentGear, 0);
    Run(20, 0.3f);
    EXPECT_EQ(box.currentGear, 0) << "no choice in reverse";
    box.EngageDrive();
    Run(5, 0.3f);
    EXPECT_EQ(box.currentGear, 1);
}

TEST_F(Drivetrain, ManualGearsChangeOnRequestOnly)
{
    Gearbox& box = vehicle.gearbox;
    box.mode = GearMode::Manual;
    box.EngageDrive();
    box.windowBelow = box.windowAbove = 300;
    Run(SpeedAt(12000, 3), 0.5f);
    EXPECT_EQ(box.currentGear, 1);
    vehicle.engineRpm = 8800;
    box.RequestShiftUp();
    Run(30, 0.1f);
    EXPECT_EQ(box.currentGear, 2);
    EXPECT_TRUE(box.inShiftWindow);
    vehicle.engineRpm = 6000;
    box.RequestShiftUp();
    Run(30, 0.1f);
    EXPECT_EQ(box.currentGear, 3);
    EXPECT_FALSE(box.inShiftWindow);
    for (int i = 0; i < 9; ++i)
        box.RequestShiftUp();
    Run(30, 0.1f);
    EXPECT_EQ(box.currentGear, 4) << "there is no higher one";
    box.RequestShiftDown();
    Run(30, 0.1f);
    EXPECT_EQ(box.currentGear, 3);
}

TEST_F(Drivetrain, TheBestPullWins)
{
    vehicle.gearbox.mode = GearMode::BestPull;
    vehicle.gearbox.EngageDrive();
    Run(SpeedAt(4000, 3), 0.3f);
    EXPECT_EQ(vehicle.gearbox.currentGear, 1);
    Run(SpeedAt(9900, 3), 0.3f);
    EXPECT_EQ(vehicle.gearbox.currentGear, 2) << "near its limit an engine has nothing to give";
    Run(SpeedAt(10500, 1), 0.5f);
    EXPECT_EQ(vehicle.gearbox.currentGear, 4) << "too fast for every gear: the highest suffers least";
}

TEST_F(Drivetrain, StatesComeBackOrAreRefused)
{
    Run(5, 0.3f);
    vehicle.steerTarget = -0.5f;
    const VehicleState state = vehicle.SaveState();
    cVehicle other;
    EXPECT_FALSE(other.LoadState(state)) << "it has no first gear";
    other.gearbox = vehicle.gearbox;
    other.gearbox.Reset(2);
    ASSERT_TRUE(other.LoadState(state));
    EXPECT_EQ(other.gearbox.currentGear, 1);
    EXPECT_EQ(other.steerTarget, -0.5f);
    VehicleState broken = state;
    broken.controls.throttle = std::numeric_limits<float>::infinity();
    EXPECT_FALSE(other.LoadState(broken));
}

namespace
{
struct FreeWheel : cWheel
{
    using cWheel::cWheel;
    void ProcessContacts(float) override {}
    void ResolveCollisions(float) override {}
};
}

TEST_F(Drivetrain, AWheelRollsOnTheGroundAndRunsFreeInTheAir)
{
    FreeWheel wheel(vehicle);
    wheel.offset = {0, -0.3f, 0.7f};
    wheel.stiffness = 100;
    wheel.damping = 10;
    wheel.minPos = -0.1f;
    wheel.maxPos = 0.1f;
    wheel.maxVel = 5;
    wheel.Reset();
    const auto run = [&](int steps)
    {
        for (int i = 0; i < steps; ++i)
        {
            wheel.Update(1 / 120.0f);
            ASSERT_GE(wheel.angle, 0);
            ASSERT_LT(wheel.angle, 6.2832f);
        }
    };

    vehicle.SetMomenta({0, 0, 30}, {});
    wheel.onGround = true;
    run(240);
    EXPECT_NEAR(wheel.angularSpeed, 30 / 0.3f, 0.1f);
    EXPECT_NEAR(wheel.centre.z, 0.7f, 1e-5f);

    wheel.onGround = false;
    wheel.travel = 0.1f;
    vehicle.gearbox.currentGear = 0;
    run(360);
    EXPECT_NEAR(wheel.angularSpeed, 0, 0.1f) << "nothing turns it in neutral";
    EXPECT_NEAR(wheel.travel, 0, 1e-3f) << "the spring has let it out";

    wheel.spinning = true;
    wheel.spin = 0.5f;
    wheel.locked = true; // without an amount
    const WheelState state = wheel.SaveState();
    EXPECT_FALSE(wheel.locked);
    FreeWheel other(vehicle);
    ASSERT_TRUE(other.LoadState(state));
    EXPECT_TRUE(other.spinning);
    EXPECT_EQ(other.depth, -1);
}
