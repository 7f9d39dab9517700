#include "physics/bike/Gearbox.h"

#include "physics/bike/Vehicle.h"

#include <algorithm>
#include <cmath>

void Gearbox::SetGears(std::span<const GearEntry> entries)
{
    gearCount = int(std::min<size_t>(entries.size(), maxGears));
    gears = {};
    std::copy_n(entries.begin(), gearCount, gears.begin());
}

void Gearbox::Reset(int gear)
{
    currentGear = targetGear = gear;
    clutch = 0;
    shiftTimer = timeSinceShift = 0;
    shifting = inShiftWindow = autoShiftOff = false;
    shiftBlend = clutchCap = 1;
    shiftRequest = ShiftRequest::Hold;
}

void Gearbox::StartShift(int gear)
{
    targetGear = gear;
    shifting = true;
    shiftTimer = timeSinceShift = 0;
}

void Gearbox::CancelShift()
{
    if (targetGear != currentGear)
        StartShift(currentGear);
}

void Gearbox::RequestShiftUp()
{
    if (targetGear < gearCount - 1)
        StartShift(targetGear + 1);
}

void Gearbox::RequestShiftDown()
{
    if (targetGear > 0)
        StartShift(targetGear - 1);
}

void Gearbox::EngageReverse()
{
    if (targetGear != 0)
        StartShift(0);
    shiftRequest = ShiftRequest::Reverse;
}

void Gearbox::EngageDrive()
{
    CancelShift();
    shiftRequest = ShiftRequest::Drive;
}

float Gearbox::Rpm(int gear, float speed) const
{
    return TotalRatio(gear) * speed * rpmPerRadian;
}

void Gearbox::Update(const cVehicle& vehicle, float speed, float h)
{
    if (mode == GearMode::Manual)
        UpdateManual(vehicle, h);
    else
        UpdateAutomatic(vehicle, speed, h);
    UpdateClutch(vehicle, speed, h);
}

void Gearbox::UpdateAutomatic(const cVehicle& vehicle, float speed, float h)
{
    if (shiftRequest == ShiftRequest::Hold && !autoShiftOff)
        EngageDrive();
    else if (shiftRequest == ShiftRequest::Drive && !autoShiftOff)
    {
        const int gear =
            mode == GearMode::BestPull ? ChooseByPull(vehicle, speed) : ChooseByShiftPoints(speed);
        if (gear != targetGear && gear != currentGear && timeSinceShift > minShiftInterval)
            StartShift(gear);
    }
    if (shifting)
    {
        shiftTimer += h;
        if (shiftTimer > shiftTime)
        {
            currentGear = targetGear;
            shiftTimer = 0;
            shifting = false;
        }
    }
    timeSinceShift += h;
}

/// From the first change on, `shifting` stays set: the clutch keeps slipping by how far the engine is ahead
/// of the wheels.
void Gearbox::UpdateManual(const cVehicle& vehicle, float h)
{
    if (!shifting)
        return;
    timeSinceShift += h;
    if (currentGear != targetGear && timeSinceShift >= shiftTimer)
    {
        shiftTimer += h;
        const float ideal = gears[currentGear].upShiftRpm;
        inShiftWindow = currentGear < targetGear && vehicle.engineRpm >= ideal - windowBelow &&
                        vehicle.engineRpm <= ideal + windowAbove;
        currentGear = targetGear;
        timeSinceShift = 0;
        clutch = 0;
    }
    else
    {
        // `targetRevs` is what the wheel turns the engine at, even while it spins. Judged by the road's speed, a
        // spinning wheel would open the clutch, and the engine without load would keep it open.
        constexpr float fullSlip = 10000; // rpm
        const float ahead = TotalRatio(currentGear) == 0 ? 0 : vehicle.engineRpm - vehicle.targetRevs;
        clutch = std::min(1 - std::clamp(ahead / fullSlip, 0.0f, 1.0f), clutchCap);
    }
    clutchCap = 1;
}

void Gearbox::UpdateClutch(const cVehicle& vehicle, float speed, float h)
{
    float wanted = 0;
    if (!shifting && shiftRequest != ShiftRequest::Hold)
    {
        if (vehicle.throttle != 0)
            wanted = 1;
        else if (vehicle.engineRpm > 0)
            wanted = std::clamp(Rpm(currentGear, speed) / vehicle.engineRpm, 0.0f, 1.0f);
    }
    if (shiftTime <= 0)
        clutch = wanted;
    else if (clutch != wanted)
        clutch = std::clamp(clutch + (clutch < wanted ? h : -h) / shiftTime, 0.0f, 1.0f);
}

int Gearbox::ChooseByPull(const cVehicle& vehicle, float speed) const
{
    int best = 1;
    float bestPull = -INFINITY; // beyond its limit the engine holds back, the highest gear least
    for (int gear = 1; gear < gearCount; ++gear)
    {
        const float rpm = Rpm(gear, speed);
        if (rpm <= 0)
            continue;
        const float effort = rpm / vehicle.torqueCurve.RangeEnd();
        const float pull =
            gears[gear].ratio * vehicle.torqueCurve.Evaluate(rpm) * (1 - effort * effort * effort);
        if (pull >= bestPull)
        {
            bestPull = pull;
            best = gear;
        }
    }
    return best;
}

int Gearbox::ChooseByShiftPoints(float speed) const
{
    if (currentGear == 0)
        return 1;
    int gear = currentGear;
    while (gear > 1 && Rpm(gear, speed) < gears[gear].downShiftRpm)
        --gear;
    const auto upShiftRpm = [this](const GearEntry& entry)
    { return entry.upShiftRpm * (1 - shiftBlend) + entry.upShiftRpmMin * shiftBlend; };
    while (gear < gearCount - 1 && Rpm(gear, speed) > upShiftRpm(gears[gear]))
        ++gear;
    return gear;
}
