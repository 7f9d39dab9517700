#include "race/bike/RaceBike.h"

#include "gamedata/BikeModels.h"
#include "gamedata/DebugSettings.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "physics/Surfaces.h"
#include "race/Race.h"
#include "race/bike/BikeInput.h"
#include "race/bike/RaceBikeTweaks.h"
#include "race/rider/Rider.h"

#include <algorithm>
#include <utility>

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
        entry.folder = model->Class().folder;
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

/// A rider's rating in a career before its race; -1 elsewhere.
static float StartRating(const BikeGameData& data)
{
    const std::vector<PlayerProfile*> players = ActivePlayers();
    if (frontendGameType != FrontendGameType::Career || players.empty() || !data.rider)
        return -1;
    const PlayerProfile& player = *players.front();
    return player.record.career.Current().state == CareerRecord::Race ? GetRiderRating(player, *data.rider)
                                                                      : -1;
}

RaceBike::RaceBike(Race& race, BikeGameData& data, int number) : race(race), data(data)
{
    index = number;
    entry = MakeEntry(data);
    physics = CreateBikePhysObj(*this);
    cameras = camerasInSettings;
    networkId = entry.IsPerson() ? index % 19 + 1 : 0;
    startRating = StartRating(data);
    ChooseSpeedUnit();
}

RaceBike::~RaceBike() = default;

int RaceBike::RaceDistance() const
{
    return cursor.lap * 65536 + race.track.FromStart(cursor.place);
}

void RaceBike::ApplySetup()
{
    const BikeEntry before = std::exchange(entry, MakeEntry(data));
    if (entry == before)
        return;
    LoadGenericBikeParams("", *this);
    SetUpBikePhysics(physics->body);
    RefreshGearMode(*physics);
    hasNewSetup = true;
}

void RaceBike::ChooseSpeedUnit()
{
    const std::vector<PlayerProfile*> players = ActivePlayers();
    const int own = data.LocalPlayer();
    const int reader = own < 0 && !players.empty() ? players.front()->pad : std::max(own, 0);
    showsKmh = GetPlayerProfile(reader).record.showKilometres && !debugSettings.forceMph;
}

void RaceBike::Reset(bool whole)
{
    pose = {};
    input = previousInput = {};
    inPitLane = wrongWay = ridesBackwards = finished = goodShift = false;
    slowdownSpeed = -1;
    controls.Clear();
    previousControls.Clear();
    physics->tractionLimit = 255;

    laps = raceSettings.numLaps;
    position = 0;
    result = hostResult = -1;
    computer.Reset();
    times.Reset(*this, whole);
    stunts.Reset(*this);
    crossedLine = lapInvalid = lapExcluded = splitInvalid = lastSplitInvalid = false;
    pointClocks.assign(race.track.points.size(), 0);

    absent = hasRecording = isGuide = held = skipped = false;
    wantsRecovery = isRecovering = isPenalised = false;
    restTicks = recovery = offRoadTicks = 0;
    restartPoint.reset();
    ++jumps;
    damageTarget = damage = grass = gravel = 0;
    tagScore = 0;
    farthest = 0;
    isAway = false;
    awayTicks = silentTicks = 0;
    awayFade = 0;
    events = {};
    wrongWayCheck = {};
}

// Who takes part

/// In practice and qualifying only some of the field are on the road at once, and only one on the demonstration lap.
static bool IsLeftOut(const RaceBike& bike)
{
    const GameMode mode = raceSettings.mode;
    if (mode != GameMode::Practice && mode != GameMode::Preview && mode != GameMode::GPQualify)
        return false;
    if (bike.race.start.step == StartStep::DemoLap)
        return bike.index != 1;
    const int visible = raceBikeTweaks.numberVisible;
    const float ratio = visible ? float(bike.race.bikes.size()) / float(visible) : 0;
    return ratio > 0 && float(bike.index) - std::floor(float(bike.index) / ratio) * ratio >= 1;
}

bool RaceBike::UpdatePresence()
{
    bool frozen = held;
    absent = skipped;
    if (entry.IsGhost() && !isGuide)
    {
        frozen |= !hasRecording || ActivePlayers().empty();
        absent |= !hasRecording;
    }
    if ((race.handsOff && IsLocalPlayer()) || IsLeftOut(*this))
        frozen = absent = true;
    if (raceSettings.scoring == Scoring::Qualify && HasFinished())
        frozen = absent = false;
    physics->physObj.frozen = frozen;
    physics->physObj.simulated = !absent && !(entry.IsRemote() && isAway); // nobody runs into absent bikes
    return !absent;
}

/// A player of a session who has finished and does nothing more turns see-through; so do those of a silent machine.
void RaceBike::UpdateAway()
{
    const auto& t = raceBikeTweaks.away;
    if (IsLocalPlayer())
    {
        const bool acts = Vec3Length(physics->body.linearVelocity) > 0.5f || pose.crashTimer ||
                          !HasFinished() || !(controls == RiderInput{}) ||
                          race.start.step < StartStep::Racing;
        awayTicks = acts ? 0 : awayTicks + 1;
        isAway = race.handsOff || (raceSettings.mode != GameMode::SplitScreen && awayTicks > t.idleTime);
    }
    else if (entry.IsRemote())
        isAway |= ++silentTicks > 300; // its own machine says so as well
    else
        isAway = false;

    if (isAway)
        controls.Clear();
    awayFade =
        isAway ? std::min(awayFade + t.fadeRate, float(t.fadeMax)) : std::max(awayFade - t.fadeRate, 0.0f);
}

// Along the road

static bool HasGroundBelow(const Vector3& position)
{
    for (int i = 0; i < 3; ++i)
    {
        const float shift = float(i) * 0.01f;
        if (SegmentHitsWorld(position + Vector3{0, 1 - shift, 0}, position - Vector3{0, 5 + shift, 0}))
            return true;
    }
    return false;
}

void RaceBike::FollowRoad()
{
    if (IsLocalPlayer() && Dot(pose.frameMove, pose.frameMove) > 9) // nothing rides 3 metres a tick
        Respawn();

    const int lapBefore = cursor.highestLap;
    // Whoever jumps across the line has ridden no best lap.
    if (!cursor.Locate(race.track, pose.position, true, !entry.IsComputer(), &lapInvalid))
        Respawn();
    crossedLine = cursor.highestLap > lapBefore;

    const bool isNearStart = Vec3Length(pose.position - race.track.startLine) < 50;
    if (crossedLine && IsLocalPlayer() && !isNearStart && !HasGroundBelow(pose.position))
        InvalidateTimes();
    if (ContainsAny(race.track.resets, pose.position))
    {
        wantsRecovery = true;
        InvalidateTimes();
    }
}

/// What the wheels stand on: where it costs time, and where the pit lane's limit holds.
void RaceBike::UpdateSurfaces()
{
    isPenalised = false;
    bool touches = false;
    for (const GPBikeWheel& wheel : physics->body.wheels)
    {
        if (!wheel.onGround)
            continue;
        touches = true;
        const int material = wheel.materialId;
        if (material >= SurfaceJump && material <= SurfacePitlane)
            inPitLane = material == SurfacePitlane;
        if (IsTrackSurface(material) || material == SurfaceConcrete)
            offRoadTicks = 0;
        else if (!isPenalised)
        {
            isPenalised = true;
            ++offRoadTicks;
        }
        if (!IsTrackSurface(material))
            splitInvalid = true;
    }
    const int body = physics->body.hardestHitMaterial;
    if (!touches && (body == SurfaceSand || body > SurfaceGravel))
        InvalidateTimes();

    slowdownSpeed = -1;
    if (pose.crashTimer)
        return;
    for (const SlowZone& zone : race.track.slowZones)
        if (zone.box.Contains(pose.position))
        {
            slowdownSpeed = zone.topSpeed;
            return;
        }
}

/// In laps.
static float Progress(const RaceBike& bike)
{
    return float(bike.RaceDistance()) / 65536;
}

/// Compares the progress with that of some seconds ago.
void RaceBike::UpdateWrongWay()
{
    const float rate = raceBikeTweaks.wrongWay.speed;
    const float now = Progress(*this);
    auto& samples = wrongWayCheck.progress;
    wrongWayCheck.phase += rate;
    if (wrongWayCheck.phase >= 1)
    {
        wrongWayCheck.phase -= 1;
        std::shift_right(samples.begin(), samples.end(), 1);
        samples[0] = now;
    }
    ridesBackwards = wrongWay = false;
    if (!samples[3] || float(race.clock) < 4 / rate || cursor.inSkidpan)
        return;
    const float before = *samples[3] + (*samples[2] - *samples[3]) * wrongWayCheck.phase;
    ridesBackwards = now < before - raceBikeTweaks.wrongWay.threshold;
    wrongWay = ridesBackwards && raceSettings.noBackwardRiders;
}

/// Throttle that is held as the lights go out spins the rear wheel, but not that of a ghost on a flying lap.
void RaceBike::SpinAtStart()
{
    GPBike& body = physics->body;
    if (race.clock != 0 || !raceSettings.phases.startingLights || !controls.throttle ||
        body.ForwardSpeed() > 1)
        return;
    const float throttle = float(controls.throttle) / 256;
    body.wheels[1].spin = std::min(throttle * raceBikeTweaks.startSpin, 1.0f);
    body.wheels[1].spinning = true;
    body.throttle = throttle;
}

static int OwnedSplits(const RaceBike& bike)
{
    return int(std::ranges::count(bike.race.track.splits, bike.index, &TrackSplit::bestBike));
}

void RaceBike::UpdateTagScore()
{
    const float gain = std::max(Progress(*this) * 65536 - farthest, 0.0f);
    farthest += gain;
    const TagMode mode = raceSettings.tagMode;
    if (mode == TagMode::Ownership)
        tagScore = OwnedSplits(*this);
    else if (HasFinished() || !gain)
        return;
    else if (mode == TagMode::KingOfTheHill)
        tagScore += int(gain) * OwnedSplits(*this);
    else if (const int split = race.track.FindSplit(cursor.point); split >= 0)
    {
        RaceBike* const owner = race.FindBike(race.track.splits[size_t(split)].bestBike);
        if (owner && owner != this)
            owner->tagScore += int(gain);
    }
}

int ScaleTagScore(const Race& race, int score)
{
    const int splits = int(race.track.splits.size()), others = int(race.bikes.size()) - 1;
    switch (raceSettings.tagMode)
    {
    case TagMode::Ownership:
        return score;
    case TagMode::KingOfTheHill:
        return splits ? score / splits : 0;
    case TagMode::Monopoly:
        return others > 0 ? score / others : 0;
    }
    return 0;
}

bool RaceBike::IsBrakeDominant() const
{
    const int other = std::max(controls.frontBrake + controls.backBrake, int(controls.throttle));
    return IsReversing() && controls.brake - other > 128;
}

// A tick

void RaceBike::Update()
{
    if (race.isShared)
        UpdateAway();
    if (!UpdatePresence())
    {
        crossedLine = false;
        times.Update(*this);
        return;
    }
    BlendBikeTowardsPose(*physics);
    lapInvalid = false;
    FollowRoad();
    UpdateFall();
    UpdateWear();
    NoteEvents();
    UpdateWrongWay();
    UpdateSurfaces();

    finished = HasFinished();
    UpdateControls(*this);
    ApplyControls(*this);

    times.Update(*this);
    UpdateTagScore();
    if (cursor.point >= 0 && !race.replay.isPlaying)
        pointClocks[size_t(cursor.point)] = race.clock;
    SpinAtStart();
}

/// What the director of a replay may want to show.
void RaceBike::NoteEvents()
{
    events.crash |= std::exchange(pose.crashSeen, false);
    events.wheelie |= std::exchange(pose.wheelieSeen, false);
    events.collision |= physics->body.hardestHit >= raceBikeTweaks.damage.hardCollision;
}

void RaceBike::StopLoopingSounds()
{
    ++jumps;
}

void RaceBike::NoteContact(BikeOwner& from, const Vector3& impulse)
{
    RaceBike& other = static_cast<RaceBike&>(from);
    stunts.NoteContact(other);
    if (rider)
        NoteRiderHit(*rider, other, impulse);
}
