#include "physics/bike/Vehicle.h"

#include <cmath>

VehicleState cVehicle::SaveState() const
{
    return {cBody::SaveState(),
            engineRpm,
            targetRevs,
            gearbox.currentGear,
            gearbox.targetGear,
            gearbox.clutch,
            gearbox.shiftTimer,
            gearbox.timeSinceShift,
            gearbox.shiftRequest,
            gearbox.shifting,
            *this};
}

static bool IsSane(const VehicleState& state, int gearCount)
{
    const VehicleControls& c = state.controls;
    for (const float value :
         {state.engineRpm, state.targetRevs, state.clutch, state.shiftTimer, state.timeSinceShift,
          c.throttleTarget, c.steerTarget, c.brakeTarget, c.throttle, c.brake, c.steer})
        if (!std::isfinite(value))
            return false;
    const auto hasGear = [&](int gear) { return gear >= 0 && gear < std::max(gearCount, 1); };
    return hasGear(state.currentGear) && hasGear(state.targetGear) && uint32_t(state.shiftRequest) <= 2;
}

bool cVehicle::LoadState(const VehicleState& state)
{
    if (!IsSane(state, gearbox.gearCount) || !cBody::LoadState(state.body))
        return false;
    engineRpm = state.engineRpm;
    targetRevs = state.targetRevs;
    gearbox.currentGear = state.currentGear;
    gearbox.targetGear = state.targetGear;
    gearbox.clutch = state.clutch;
    gearbox.shiftTimer = state.shiftTimer;
    gearbox.timeSinceShift = state.timeSinceShift;
    gearbox.shiftRequest = state.shiftRequest;
    gearbox.shifting = state.shifting != 0;
    static_cast<VehicleControls&>(*this) = state.controls;
    return true;
}
