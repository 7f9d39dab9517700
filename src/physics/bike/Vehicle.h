#pragma once
// A body with an engine, a gearbox and a driver's controls. What they do to it is up to the derived vehicle.

#include "physics/Body.h"
#include "physics/bike/Curve.h"
#include "physics/bike/Gearbox.h"

constexpr float rpmPerRadian = 9.549296f; ///< revolutions per minute in one radian per second
constexpr float radiansPerRpm = 0.10471976f;

/// The driver's controls: throttle and brake from 0 to 1, steering from -1 to 1.
struct VehicleControls
{
    float throttleTarget = 0, steerTarget = 0, brakeTarget = 0; ///< what the driver wants
    float throttle = 0, brake = 0, steer = 0; ///< what the vehicle does, following the targets
};

/// What replays and save states keep of a vehicle.
struct VehicleState
{
    BodyState body;
    float engineRpm = 0;
    float targetRevs = 0;
    int32_t currentGear = 0;
    int32_t targetGear = 0;
    float clutch = 0;
    float shiftTimer = 0;
    float timeSinceShift = 0;
    ShiftRequest shiftRequest = ShiftRequest::Drive;
    int32_t shifting = 0;
    VehicleControls controls;
};
static_assert(sizeof(VehicleState) == 136);

class cVehicle : public cBody, public VehicleControls
{
public:
    VehicleState SaveState() const;
    /// Refuses a state that is not finite or names a gear that the box does not have.
    bool LoadState(const VehicleState& state);

    cBinCurve1D torqueCurve; ///< over engine speed; its range ends at the engine's highest
    float minRevs = 0;       ///< idling, rpm
    float engineRpm = 0;
    float targetRevs = 0;     ///< where the engine speed is going, rpm
    float revRate = 0;        ///< how fast it gets there, per second
    float engineFriction = 0; ///< braking with the throttle closed

    Gearbox gearbox;
};
