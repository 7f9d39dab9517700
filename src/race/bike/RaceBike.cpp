#include "race/bike/RaceBike.h"

#include "gamedata/BikeModels.h"
#include "gamedata/RaceSettings.h"
#include "input/PlayerInput.h"
#include "race/Race.h"

#include <algorithm>

/// What the physics must know of an entry.
static BikeEntry MakeEntry(const BikeGameData& data)
{
    BikeEntry entry;
    entry.rider = BikeEntry::Rider(int(BikeType(data.type)));
    entry.manualGears = data.manualGears;
    entry.ghosted = data.ghosted;
    entry.wetWeather = data.wetWeather;
    if (const BikeModelData* const model = GetBikeModel(data.bikeModelIndex))
    {
        entry.params = model->params;
        entry.extremeModel = model->type == GameType::Extreme;
    }
    entry.cornering = data.cornering;
    entry.braking = data.braking;
    entry.throttle = data.throttle;
    entry.transmission = data.transmission;
    entry.offroad = data.simOffroad;
    entry.handling = data.simHandling;
    entry.collision = data.simCollision;
    entry.tyresFront = data.tyresFront;
    entry.tyresRear = data.tyresRear;
    entry.suspensionFront = data.suspensionFront;
    entry.suspensionRear = data.suspensionRear;
    entry.rakeTrail = data.rakeTrail;
    std::copy(std::begin(data.gearRatios), std::end(data.gearRatios), entry.gearRatios.begin());
    entry.gearRatioMultiplier = data.gearRatioMultiplier;
    entry.powerslideSensitivity = data.powerslideSensitivity;
    return entry;
}

RaceBike::RaceBike(Race& race, BikeGameData& data, int number) : race(race), data(data)
{
    index = number;
    entry = MakeEntry(data);
    physics = CreateBikePhysObj(*this);
}

RaceBike::~RaceBike() = default;

void RaceBike::Reset(bool whole)
{
    controls.Clear();
    laps = raceSettings.numLaps;
    computer.Reset();
    times.Reset(*this, whole);
}

void RaceBike::Update()
{
    BlendBikeTowardsPose(*physics);
    cursor.Locate(race.track, pose.position);
    previousControls = controls;
    if (const int player = data.LocalPlayer(); IsHere() && player >= 0)
        CopyInputRecord(PlayerInputs[size_t(player)], controls);
    else
        computer.Ride(*this, controls);

    previousInput = input;
    input = {.steer = controls.steer,
             .rider = controls.rider,
             .throttle = controls.throttle,
             .brake = controls.brake,
             .frontBrake = controls.frontBrake,
             .backBrake = controls.backBrake,
             .shiftUp = (controls.pressed & ButtonShiftUp) != 0,
             .shiftDown = (controls.pressed & ButtonShiftDown) != 0};
    if (race.start.step < StartStep::Lights)
        input = {};
    UpdateBikeInputs(*physics);
    times.Update(*this);
}

void RaceBike::Respawn()
{
    if (physics->respawning)
        return;
    pose.position = cursor.position;
    pose.heading = cursor.direction;
    pose.up = {0, 1, 0};
    TeleportBikeBody(*physics);
    PlaceBikeOnGround(*physics);
    BlendBikeTowardsPose(*physics);
    ++jumps;
}

void RaceBike::StopLoopingSounds() {}
