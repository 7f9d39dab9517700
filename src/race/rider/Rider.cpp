#include "race/rider/Rider.h"

#include "core/Heap.h"
#include "files/AlignedStream.h"
#include "files/Channels.h"
#include "gamedata/BikeFiles.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "physics/Physics.h"
#include "race/Race.h"
#include "race/rider/RiderMoves.h"
#include "race/rider/RiderTweaks.h"

#include <algorithm>
#include <utility>

/// Where the left hand holds the bike, from the rider's origin.
static Vector3 FindGrip(const RaceBike& bike)
{
    Loader loader(bike.data.FindModel() + ".pivots");
    std::array<Vector3, BikeFiles::Grip + 1> points;
    if (size_t(loader.BytesLeft()) < sizeof points) // an older file
        return clipGrip;
    loader.Read(points.data(), sizeof points);
    return points.back() + Vector3{0, 0, halfWheelbase};
}

Rider::Rider(RaceBike& bike, RiderAssets& assets)
    : bike(bike),
      assets(assets),
      pose(assets.skeleton),
      player(assets.skeleton.BoneCount()),
      reach(assets.skeleton, FindGrip(bike)),
      bones(pose.WorldMatrices()),
      skin(bike.physics->body, bones, "riders/mesh/rider.animcoll"),
      physObj(&skin)
{
    physObj.enabled = false;
    if (bike.entry.IsGhost())
        physicsWorld.secondaryObjects.Add(physObj);
    else
        physicsWorld.movableObjects.Add(physObj);
}

/// The ground below the bike, in the rider's frame. A leaned tyre rolls on its side and lifts him.
static Plane RoadOf(const Rider& rider)
{
    constexpr float tyreWidth = 0.085f;
    const Vector3& normal = rider.road;
    const auto& [side, up, ahead] = rider.frame.rotation.row;
    return {{Dot(side, normal), Dot(up, normal), Dot(ahead, normal)}, tyreWidth * (1 - Dot(up, normal))};
}

/// The foot kicks down or lifts up, and is back when the angle has fallen to 0.
static void MoveGearFoot(Rider& rider, std::span<Transform> bones)
{
    constexpr size_t foot = 20;
    const float start = rider.riding.shiftedUp ? riderTweaks.gearChange.end : riderTweaks.gearChange.start;
    if (rider.riding.footAngle <= 0 || start <= 0)
        return;
    constexpr float maxAngle = 0.4f, halfTurn = 3.14159265f;
    const float way = maxAngle * std::sin(halfTurn * rider.riding.footAngle / start);
    const Matrix3 turn = RotationFromAxisAngle({1, 0, 0}, rider.riding.shiftedUp ? -way : way);
    bones[foot].rotation = turn * bones[foot].rotation;
}

void Rider::PoseBones()
{
    if (std::exchange(isPosed, true))
        return;
    if (!IsOnBike() || clip->Kind() == ClipCrashBegin)
        return pose.BuildSkinMatrices();
    pose.BuildSkinMatrices(
        [this](std::span<Transform> moved)
        {
            reach.Adjust(moved, RoadOf(*this));
            MoveGearFoot(*this, moved);
        });
}

Vector3 Rider::Hips() const
{
    return Vec3TransformByMatrix(pose.RootPosition(), frame);
}

static void FollowPosition(Rider& rider)
{
    constexpr float farSquared = 50;
    const Vector3 hips = rider.Hips();
    const Vector3 way = hips - rider.position;
    rider.position = Dot(way, way) >= farSquared ? hips : rider.position + way * 0.2f;
}

/// Wheels go on and off a kerb from tick to tick, and his knee would jump with its slope.
static void FollowRoad(Rider& rider)
{
    const Vector3& normal = rider.bike.physics->body.groundFrame.row[1];
    rider.road = rider.skipsEasing ? normal : Vec3Normalise(rider.road + (normal - rider.road) * 0.05f);
}

void Rider::Forget()
{
    road = bike.physics->body.groundFrame.row[1];
    riding = {.gear = bike.physics->body.gearbox.currentGear};
    look = {};
    hitBy = nullptr;
    hitTicks = reboundWait = finishDelay = 0;
    hasFinished = bike.HasFinished();
}

void Rider::Reset()
{
    random = raceSetup.seed + uint64_t(bike.index);
    Forget();
    ownBikeTicks = 0;
    mirrored = false;
    outcome = Outcome::None;
    contact = {};
    skipsEasing = true;
    ChoosePose(*this, ClipStarting | clipAnyFoot);
    PlaceRoot(*this);
    isPosed = false;
    PoseBones();
    FollowPosition(*this);
}

void SeatRiders(Race& race)
{
    auto* const assets = NewInScope<RiderAssets>();
    for (const auto& bike : race.bikes)
        bike->rider = std::make_unique<Rider>(*bike, *assets);
    ResetRiders(race);
}

void ResetRiders(Race& race)
{
    for (const auto& bike : race.bikes)
        bike->rider->Reset();
}

void NoteRiderHit(Rider& rider, const RaceBike& from, const Vector3& impulse)
{
    constexpr int remembered = 120;   ///< ticks
    constexpr float bumpSpeed = 0.5f; ///< metres a second; flanks rub against each other all the time
    if (std::fabs(Dot(impulse, rider.frame.rotation.row[2])) <= bumpSpeed)
        return;
    rider.hitBy = &from;
    rider.hitTicks = remembered;
}

// A tick

static Outcome FindOutcome(const RaceBike& bike)
{
    const GameMode mode = raceSettings.mode;
    if (mode == GameMode::None || mode == GameMode::Replay)
        return Outcome::None;
    if (mode != GameMode::Tutorial)
        return OutcomeFor(bike);
    const auto& school = bike.race.school;
    const auto result = school && school->lesson ? school->lesson->result : Tutorial::Result::None;
    return result == Tutorial::Result::Passed   ? Outcome::Won
           : result == Tutorial::Result::Failed ? Outcome::TopTen
                                                : Outcome::Other;
}

static void CountDown(int& ticks)
{
    ticks -= ticks > 0;
}

/// When the lights come on, hands are on the bars.
static bool IsReadyForLights(const RiderClip& clip)
{
    const uint32_t kind = clip.Kind();
    return kind == ClipStarting || kind == ClipLateStarting || kind == ClipRevving || kind == ClipStartLook;
}

static void Move(Rider& rider)
{
    RaceBike& bike = rider.bike;
    const bool crashed = bike.physics->body.crashed;
    if (bike.race.start.step == StartStep::Lights && !crashed &&
        !(rider.clip && IsReadyForLights(*rider.clip)))
        ChoosePose(rider, ClipStarting | clipAnyFoot);
    if (!rider.hasFinished && bike.HasFinished() && !crashed)
    {
        rider.hasFinished = true;
        if (const Outcome outcome = FindOutcome(bike); outcome != Outcome::None)
            StartFinish(rider, outcome);
    }
    if (rider.clip)
        rider.clip->handler(rider, true);
    else if (!crashed)
        ChoosePose(rider, ClipStarting | clipAnyFoot);
    if (crashed)
        ResolveContacts(rider);
}

void UpdateRider(Rider& rider)
{
    RaceBike& bike = rider.bike;
    if (bike.absent)
        return;
    rider.contact = {};
    if (!rider.IsOnBike())
        CountDown(rider.ownBikeTicks);
    CountDown(rider.reboundWait);
    CountDown(rider.hitTicks);
    rider.riding.footAngle = std::max(rider.riding.footAngle + riderTweaks.gearChange.step, 0.0f);
    const bool holdsButton = (bike.controls.buttons & ButtonGlanceBack) != 0;
    rider.look.holdsButton =
        holdsButton && (rider.look.holdsButton || (bike.controls.pressed & ButtonGlanceBack));
    if (rider.seenJumps != bike.jumps)
        rider.skipsEasing = rider.riding.fromRest = true;
    rider.seenJumps = bike.jumps;

    Move(rider);
    PlaceRoot(rider);
    FollowPosition(rider);
    FollowRoad(rider);
    // Only a fallen rider touches anything.
    const bool touches = bike.physics->body.crashed;
    rider.isPosed = false;
    if (touches || !rider.IsOnBike())
        rider.PoseBones();
    if (touches && !rider.physObj.enabled) // in this tick he may have flown through a wall
        rider.skin.Place(rider.frame.translation - rider.move, rider.frame.rotation);
    if (touches)
        rider.skin.Place(rider.frame.translation, rider.frame.rotation);
    rider.physObj.enabled = touches;
    rider.skipsEasing = false;
}

// Recordings

enum ClipTable : uint8_t
{
    NoTable,
    PoseTable,
    PlayedTable
};

void WriteRider(AlignedStream& stream, const Rider& rider)
{
    const auto indexIn = [&](const std::vector<RiderClip>& table)
    {
        return rider.clip >= table.data() && rider.clip < table.data() + table.size()
                   ? rider.clip - table.data()
                   : -1;
    };
    const auto pose = indexIn(rider.assets.poses), played = indexIn(rider.assets.played);
    stream.Write(rider.random);
    stream.Write(rider.outcome);
    stream.Write(int32_t(rider.player.FrameCounter()));
    stream.Write(int32_t(rider.clipFrame));
    stream.Write(uint8_t(pose >= 0 ? PoseTable : played >= 0 ? PlayedTable : NoTable));
    stream.Write(uint16_t(std::max({pose, played, std::ptrdiff_t(0)})));
    if (!rider.bike.physics->body.crashed)
        return;
    stream.Write(rider.frame.translation - rider.move);
    stream.Write(rider.frame.translation);
    stream.Write(rider.position);
    stream.Write(rider.frame.rotation.row[1]);
    stream.Write(rider.frame.rotation.row[2]);
    stream.Write(uint8_t(rider.mirrored));
    stream.Write(int32_t(rider.ownBikeTicks));
    for (size_t i = 0; i < rider.skin.CurrentSpheres().size(); ++i)
    {
        stream.Write(rider.skin.CurrentSpheres()[i]);
        stream.Write(rider.skin.PreviousSpheres()[i]);
    }
}

/// Plays a movement up to the frame at which the recording stood.
static bool PlayTo(Rider& rider, const RiderClip& clip, int frame)
{
    rider.player.Start(&*clip.movement);
    const AnimFrame* shown = nullptr;
    for (int i = 0; i < frame; ++i)
    {
        shown = rider.player.Step();
        if (!shown)
            return false;
    }
    if (shown)
        rider.pose.BlendSample(*shown, 1, rider.mirrored);
    return true;
}

static bool IsFrame(const Vector3& up, const Vector3& ahead)
{
    constexpr float tolerance = 0.01f;
    return std::fabs(Dot(up, up) - 1) < tolerance && std::fabs(Dot(ahead, ahead) - 1) < tolerance &&
           std::fabs(Dot(up, ahead)) < tolerance;
}

static bool ReadFall(AlignedStream& stream, Rider& rider, bool isContinuous)
{
    const auto previousRoot = stream.Read<Vector3>(), root = stream.Read<Vector3>(),
               position = stream.Read<Vector3>(), up = stream.Read<Vector3>(), ahead = stream.Read<Vector3>();
    const bool mirrored = stream.Read<uint8_t>() != 0;
    const int ownBikeTicks = stream.Read<int32_t>();
    std::vector<Sphere> current(rider.skin.CurrentSpheres().size()), previous(current.size());
    bool isSane = IsSane(previousRoot) && IsSane(root) && IsSane(position) && IsFrame(up, ahead);
    for (size_t i = 0; i < current.size(); ++i)
    {
        current[i] = stream.Read<Sphere>();
        previous[i] = stream.Read<Sphere>();
        isSane = isSane && IsSane(current[i].centre) && IsSane(previous[i].centre);
    }
    if (!isSane || stream.Overflowed())
        return false;
    if (isContinuous)
        return true;
    rider.move = root - previousRoot;
    rider.frame = {{{Cross(up, ahead), up, ahead}}, root};
    rider.position = position;
    rider.mirrored = mirrored;
    rider.ownBikeTicks = ownBikeTicks;
    rider.skin.LoadSpheres(current, previous);
    return true;
}

bool ReadRider(AlignedStream& stream, Rider& rider, bool isContinuous)
{
    const auto random = stream.Read<uint64_t>();
    const auto outcome = stream.Read<Outcome>();
    const int playerFrame = stream.Read<int32_t>(), clipFrame = stream.Read<int32_t>();
    const int table = stream.Read<uint8_t>();
    const size_t number = stream.Read<uint16_t>();
    const std::vector<RiderClip>& clips = table == PoseTable ? rider.assets.poses : rider.assets.played;
    if (stream.Overflowed() || table > PlayedTable || number >= clips.size() || outcome < Outcome::None ||
        outcome > Outcome::Other || playerFrame < 0 || clipFrame < 0)
        return false;
    if (rider.bike.physics->body.crashed && !ReadFall(stream, rider, isContinuous))
        return false;
    if (isContinuous)
        return true;
    rider.Forget();
    rider.random = random;
    rider.outcome = outcome;
    rider.clip = table == NoTable ? nullptr : &clips[number];
    rider.clipFrame = clipFrame;
    rider.player.Start(nullptr);
    rider.physObj.enabled = rider.bike.physics->body.crashed;
    rider.isPosed = false;
    rider.skipsEasing = true;
    if (rider.IsOnBike())
        PlaceRoot(rider); // the race may stand still and be looked at
    FollowPosition(rider);
    if (!rider.clip || !rider.clip->movement)
        return true;
    return PlayTo(rider, *rider.clip, playerFrame);
}
