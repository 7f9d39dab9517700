#include "race/bike/ReplayFrame.h"

#include "files/AlignedStream.h"
#include "race/Race.h"

#include <algorithm>

/// As it lies in the stream, after the states of body and skin.
struct RidingRecord
{
    Vector3 position, heading;
    int32_t tractionLimit = 0;
    uint8_t wheelie = 0, padding1[3]{};
    int32_t wheelieTicks = 0;
    uint8_t stoppie = 0, padding2[3]{};
    int32_t stoppieTicks = 0;
    float damageTarget = 0, damage = 0, grass = 0, gravel = 0;
    uint8_t inPitLane = 0, padding3[3]{};
    float pitch = 0, yaw = 0, roll = 0;
    int32_t crashTimer = 0, recovery = 0, restTicks = 0;
    uint32_t flags = 0; ///< RecordedFlags
};
static_assert(sizeof(RidingRecord) == 92);

enum RecordedFlags : uint32_t
{
    WantsRecovery = 1,
    SplitInvalid = 2,
    LapExcluded = 4,
    WrongWay = 8,
    SetupFollows = 16
};

/// Follows the RidingRecord of a person, who may change the set-up on the way. Old recordings don't have it.
struct SetupRecord
{
    PackedBikeSetup setup;
    int32_t manualGears = 0, powerslideSensitivity = 0;
};
static_assert(sizeof(SetupRecord) == 44);

/// Follows the place along the road.
struct LapRecord
{
    uint32_t lastLap = 0;
    int32_t laps = 0;
    uint8_t invalid = 0, padding[3]{};
    int32_t result = 0;
};
static_assert(sizeof(LapRecord) == 16);

static SetupRecord RecordSetup(const BikeGameData& data)
{
    return {PackBikeSetup(data.GetSetup()), data.manualGears, data.powerslideSensitivity};
}

static void Restore(const SetupRecord& record, RaceBike& bike)
{
    bike.data.ClampSetup(UnpackBikeSetup(record.setup));
    bike.data.manualGears.SetValidated(record.manualGears != 0);
    bike.data.powerslideSensitivity.SetClamped(record.powerslideSensitivity);
    bike.ApplySetup();
}

static RidingRecord Record(const RaceBike& bike)
{
    const BikePose& pose = bike.pose;
    const BikePhysics& physics = *bike.physics;
    RidingRecord record;
    record.position = pose.position;
    record.heading = pose.heading;
    record.tractionLimit = physics.tractionLimit;
    record.wheelie = pose.wheelie;
    record.wheelieTicks = pose.wheelieTicks;
    record.stoppie = pose.stoppie;
    record.stoppieTicks = pose.stoppieTicks;
    record.damageTarget = bike.damageTarget;
    record.damage = bike.damage;
    record.grass = bike.grass;
    record.gravel = bike.gravel;
    record.inPitLane = bike.inPitLane;
    record.pitch = physics.pitch;
    record.yaw = physics.yaw;
    record.roll = physics.roll;
    record.crashTimer = pose.crashTimer;
    record.recovery = bike.recovery;
    record.restTicks = bike.restTicks;
    record.flags = (bike.wantsRecovery ? WantsRecovery : 0u) | (bike.splitInvalid ? SplitInvalid : 0u) |
                   (bike.lapExcluded ? LapExcluded : 0u) | (bike.wrongWay ? WrongWay : 0u) |
                   (bike.entry.IsPerson() ? SetupFollows : 0u);
    return record;
}

static float Share(float value)
{
    return value >= 0 ? std::min(value, 1.0f) : 0; // also for NaN
}

static bool Restore(const RidingRecord& record, RaceBike& bike)
{
    const float length = Vec3Length(record.heading);
    const bool isSane = IsSane(record.position) && length > 0.9f && length < 1.1f &&
                        std::isfinite(record.pitch + record.yaw + record.roll) && record.crashTimer >= 0 &&
                        record.restTicks >= 0;
    if (!isSane)
        return false;
    BikePose& pose = bike.pose;
    BikePhysics& physics = *bike.physics;
    pose.position = record.position;
    pose.heading = record.heading;
    const Vector3& bodyUp = physics.body.rotation.row[1];
    pose.up = Vec3Normalise(bodyUp - pose.heading * Dot(bodyUp, pose.heading));
    pose.lastLean = physics.body.leanAngle;
    pose.blendCount = 0;
    physics.tractionLimit = std::clamp(record.tractionLimit, 0, 255);
    pose.wheelie = record.wheelie;
    pose.wheelieTicks = record.wheelieTicks;
    pose.stoppie = record.stoppie;
    pose.stoppieTicks = record.stoppieTicks;
    bike.damageTarget = Share(record.damageTarget);
    bike.damage = Share(record.damage);
    bike.grass = Share(record.grass);
    bike.gravel = Share(record.gravel);
    bike.inPitLane = record.inPitLane;
    physics.pitch = record.pitch;
    physics.yaw = record.yaw;
    physics.roll = record.roll;
    pose.crashTimer = record.crashTimer;
    bike.recovery = std::clamp(record.recovery, 0, 255);
    bike.restTicks = record.restTicks;
    bike.wantsRecovery = record.flags & WantsRecovery;
    bike.splitInvalid = record.flags & SplitInvalid;
    bike.lapExcluded = record.flags & LapExcluded;
    bike.wrongWay = record.flags & WrongWay;
    return true;
}

void WriteBikeFrame(AlignedStream& stream, RaceBike& bike)
{
    stream.Write(bike.physics->body.SaveState());
    stream.Write(bike.physics->skin.SaveState());
    stream.Write(Record(bike));
    if (bike.entry.IsPerson())
        stream.Write(RecordSetup(bike.data));
    bike.cursor.WriteReplay(stream);
    LapRecord lap;
    lap.lastLap = bike.times.lastLap;
    lap.laps = bike.laps;
    lap.invalid = bike.lapInvalid;
    lap.result = bike.result;
    stream.Write(lap);
    bike.computer.WriteReplay(stream);
    if (bike.rider)
        WriteRider(stream, *bike.rider);
}

bool ReadBikeFrame(AlignedStream& stream, RaceBike& bike, bool isContinuous)
{
    const auto body = stream.Read<GPBikeState>();
    const auto skin = stream.Read<CollSkinGPBikeState>();
    const auto riding = stream.Read<RidingRecord>();
    const bool hasSetup = riding.flags & SetupFollows;
    const auto setup = hasSetup ? stream.Read<SetupRecord>() : SetupRecord();
    if (stream.Overflowed())
        return false;
    if (hasSetup)
        Restore(setup, bike); // first: it resets the wheels
    if (!bike.physics->body.LoadState(body) || !bike.physics->skin.LoadState(skin) || !Restore(riding, bike))
        return false;

    const Race& race = bike.race;
    bike.cursor.Locate(race.track, bike.pose.position, false, !bike.entry.IsComputer());
    if (!bike.cursor.ReadReplay(stream, race.track))
        return false;
    if (bike.entry.IsGhost())
    {
        bike.cursor.lap = race.bikes.front()->cursor.lap;
        bike.cursor.highestLap = race.bikes.front()->cursor.highestLap;
    }
    const auto lap = stream.Read<LapRecord>();
    bike.times.lastLap = lap.lastLap;
    bike.laps = lap.laps;
    bike.lapInvalid = lap.invalid;
    bike.result = lap.result;
    return bike.computer.ReadReplay(stream) &&
           (!bike.rider || ReadRider(stream, *bike.rider, isContinuous)) && !stream.Overflowed();
}
