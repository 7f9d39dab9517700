#include "race/computer/ComputerRider.h"

#include "core/Cheats.h"
#include "files/AlignedStream.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "race/computer/AiSettings.h"
#include "race/computer/Obstacles.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numbers>
#include <span>
#include <utility>

constexpr float pi = std::numbers::pi_v<float>;
constexpr float bikeLength = 2; // metres

/// Division by a setting that may be 0.
static float Share(float part, float whole)
{
    return whole != 0 ? part / whole : 1;
}
static Vector3 RightOf(const Vector3& direction)
{
    return Vec3Normalise({-direction.z, 0, direction.x});
}

/// One rider's thoughts in one tick.
class Decision
{
public:
    Decision(ComputerRider& rider, RaceBike& bike);

    float targetSpeed = 0, speed = 0;
    float steer = 0, weight = 0; ///< -1 to 1
    float throttle = 0, brake = 0;

private:
    struct Candidate
    {
        cBikeObstacle bike;
        float distance; ///< ahead, metres
        float aside;
        float speed; ///< what it would be where the rider is
    };

    float SpeedHere(const RaceBike& other) const;
    void ScanObstacles();
    float ComputeLookAheadDistance() const;
    void ComputeTargetSpeed();
    void ChooseLateralTarget();
    bool MeetsSomebodySoon() const { return encounterCount > 0 && encounters[0].time < 2; }
    float Weave() const;
    std::pair<float, float> FindRoom() const;
    void ChooseLane();
    float SpeedBehind(const Candidate& other) const;
    void Follow();
    Vector3 PointAcross(int point, float offset) const;
    Vector3 TargetPointAlongLine(float distance) const;
    void PlaceSteeringTargets();
    float ComputeTurnDemand() const;
    void ComputeControlTargets(float turnDemand);

    ComputerRider& rider;
    RaceBike& bike;
    const Race& race;
    const Track& track;
    const TrackCursor& cursor;
    const GPBike& body;
    const float aside; ///< from the racing line; 1 is half the road
    const float speedRatio, brakingDistance;
    bool isFollowing = false;

    std::array<Candidate, maxRaceBikes> candidates;
    int candidateCount = 0;

    struct Encounter
    {
        float time; ///< until they meet, seconds
        float aside;
    };
    std::array<Encounter, maxRaceBikes> encounters; ///< the soonest first
    int encounterCount = 0;

    std::array<Vector3, 2> aims; ///< where to steer
};

// Who is near

static constexpr float neverMeets = 10, latestMeeting = 9.999f; ///< seconds

static float TimeToContact(float distance, float closing)
{
    const float least = aiSettings.others.minClosingSpeed;
    if (distance > 1.5f)
        return closing < -1 ? neverMeets : Share(distance, std::max(closing, least));
    if (distance < -1.5f)
        return closing > 1 ? neverMeets : Share(distance, std::min(closing, -least));
    return 0;
}

/// A bike that is already braking for the next bend is no slower than those still on their way to it: what counts is
/// how fast it was here. One that is far slower than the bend demands is braking for another reason.
float Decision::SpeedHere(const RaceBike& other) const
{
    const RoadAhead& road = race.computerRiders.road;
    const float itsSpeed = Vec3Length(other.physics->body.linearVelocity);
    const float here = road.SafeSpeed(cursor.point),
                there = road.SafeSpeed(track.PointAt(other.cursor.point));
    const float usual = std::clamp((Share(itsSpeed, there) - 0.5f) * 4, 0.0f, 1.0f);
    return itsSpeed * (1 + usual * std::max(Share(here, there) - 1, 0.0f));
}

void Decision::ScanObstacles()
{
    const float range = std::max(3 * brakingDistance, 20.0f);
    constexpr float slack = 1; // metres
    const float nearest = aiSettings.others.lookBehind - slack, farthest = range + slack;
    for (const auto& other : race.bikes)
    {
        const float roughDistance = float(int16_t(other->cursor.place - cursor.place)) * track.length / 65536;
        if (roughDistance < nearest || roughDistance > farthest)
            continue;
        if (other.get() == &bike || !other->physics->physObj.simulated || other->skipped ||
            other->data.ghosted || other->wrongWay)
            continue;
        const cBikeObstacle obstacle(*other);
        const float distance = obstacle.GetLapDistance(bike);
        if (distance < aiSettings.others.lookBehind || distance > range)
            continue;
        const Candidate& candidate = candidates[size_t(candidateCount++)] = {
            obstacle, distance, obstacle.GetOffsetFromLine(), SpeedHere(*other)};

        if (std::fabs(candidate.aside - aside) > aiSettings.others.width)
            continue;
        const float time = TimeToContact(distance, speed - candidate.speed);
        if (!(time < latestMeeting))
            continue;
        int place = encounterCount++;
        for (; place > 0 && time < encounters[size_t(place - 1)].time; --place)
            encounters[size_t(place)] = encounters[size_t(place - 1)];
        encounters[size_t(place)] = {time, candidate.aside};
    }
}

// How fast

float Decision::ComputeLookAheadDistance() const
{
    float share = std::clamp(speedRatio, 0.0f, 1.0f);
    // Looks far ahead at first, so that nobody turns hard towards the line.
    if (rider.manoeuvre == ComputerRider::Returning ||
        (rider.manoeuvre == ComputerRider::LeavingGrid && !chosenCheats[Cheat::ReverseTrack] &&
         !MeetsSomebodySoon()))
        share = std::max(share, 1 - (1 - rider.timer) * (1 - rider.timer));
    const float slow = aiSettings.turning.lookAheadSlow, fast = aiSettings.turning.lookAheadFast;
    return std::max(slow + (fast - slow) * share, 5.0f);
}

void Decision::ComputeTargetSpeed()
{
    const auto& settings = aiSettings.speed;
    const float missing = std::fabs(aside - rider.lateralTarget);
    const float loss = settings.offLine.loss * std::max(missing - settings.offLine.tolerance, 0.0f);
    const float safe = std::max<float>(race.computerRiders.road.SafeSpeed(cursor.point), settings.slowest);
    float pace = race.computerRiders.groups.ShareOfSafeSpeed(rider.speedFactor);
    const float eager = 1 - Share(float(race.clock), 60 * aiSettings.catchUp.eagerFor);
    pace += (1 - pace) * std::clamp(eager, 0.0f, 1.0f);
    const float straight = std::min(safe * safe / (settings.equalAt * settings.equalAt), 1.0f);
    targetSpeed = safe * (pace + (1 - pace) * straight) * std::max<float>(1 - loss, settings.offLine.least);
}

// Where across the road

float Decision::Weave() const
{
    const auto& settings = aiSettings.weave;
    float offset = cursor.lineOffset;
    if (settings.amount != 0)
    {
        const float phase = float(bike.index) / float(race.bikes.size());
        const float period = 60 * settings.period * (1 + phase * settings.spread); // ticks
        offset += settings.amount * std::sin(2 * pi * (float(race.clock) / period + phase));
    }
    return std::clamp<float>(offset, -settings.limit, settings.limit);
}

void Decision::ChooseLateralTarget()
{
    float offset = Weave();
    if (rider.manoeuvre == ComputerRider::LeavingGrid && !MeetsSomebodySoon())
    {
        offset = (1 - rider.timer) * offset + rider.timer * cursor.across;
        rider.lateralTarget = offset - cursor.lineOffset;
    }
    if (encounterCount == 0)
        rider.lateralTarget = 0.95f * rider.lateralTarget + 0.05f * (offset - cursor.lineOffset);
    else
    {
        ChooseLane();
        Follow();
    }
    if (std::fabs(aiSettings.forceOffset) > 0.01f)
        rider.lateralTarget = aiSettings.forceOffset;
}

/// Between the edges of the road and whoever is alongside, if only by a wheel; its middle when two leave no room.
std::pair<float, float> Decision::FindRoom() const
{
    constexpr float edge = 0.88f;
    float left = -edge - cursor.lineOffset, right = edge - cursor.lineOffset;
    const float width = aiSettings.turning.avoidWidth;
    for (const Candidate& other : std::span(candidates).first(size_t(candidateCount)))
    {
        if (std::fabs(other.distance) > bikeLength ||
            std::fabs(other.aside - aside) > aiSettings.others.width)
            continue;
        if (other.aside < aside)
            left = std::max(left, other.aside + width);
        else
            right = std::min(right, other.aside - width);
    }
    return left < right ? std::pair(left, right) : std::pair((left + right) / 2, (left + right) / 2);
}

/// Heads for the lane that is free for longest; among equal ones for that nearest to where the rider is. Lanes lie
/// beside the racing line and bend with it, so that two can take a corner side by side.
void Decision::ChooseLane()
{
    constexpr int lanes = 8, outermost = 1;
    constexpr float always = 1000;
    const auto laneAt = [](float place) { return int(std::clamp((place + 1) * 4, 0.0f, 7.0f)); };
    const auto middleOf = [](int lane) { return float(2 * lane + 1) * 0.125f - 1; };
    const float width = aiSettings.turning.avoidWidth;
    std::array<float, lanes> freeFor;
    freeFor.fill(always);
    for (int i = encounterCount - 1; i >= 0; --i) // the soonest one counts
    {
        const Encounter& encounter = encounters[size_t(i)];
        for (int lane = laneAt(encounter.aside - width); lane <= laneAt(encounter.aside + width); ++lane)
            freeFor[size_t(lane)] = encounter.time;
    }

    const auto distanceTo = [&](int lane) { return std::fabs(middleOf(lane) - aside); };
    int best = outermost;
    float soonest = always;
    for (int lane = outermost; lane < lanes - outermost; ++lane)
    {
        const float time = freeFor[size_t(lane)], bestTime = freeFor[size_t(best)];
        if (time > bestTime || (time == bestTime && distanceTo(lane) < distanceTo(best)))
            best = lane;
        soonest = std::min(soonest, time);
    }
    const float urgency = soonest > 10  ? 0.5f - (soonest - 10) * 0.0005f
                          : soonest > 2 ? 1 - (soonest - 2) * 0.0625f
                                        : 1;
    const auto [left, right] = FindRoom();
    const float wanted = std::clamp(urgency * middleOf(best), left, right);
    rider.lateralTarget += aiSettings.turning.swerve * (wanted - rider.lateralTarget);
}

/// The speed from which the rider can still slow down behind somebody ahead.
float Decision::SpeedBehind(const Candidate& other) const
{
    const auto& settings = aiSettings.others;
    const float gap = other.distance - settings.followDistance;
    if (gap < -1)
        return 0.5f * other.speed;
    if (gap <= 0)
        return other.speed;
    const float aggression = other.bike.Bike().entry.IsComputer() ? 1 : float(settings.aggression);
    const float fastest =
        std::sqrt(other.speed * other.speed -
                  2 * aiSettings.speed.braking * aiSettings.speed.brakingDistanceFactor * gap);
    return other.speed + (fastest - other.speed) * aggression;
}

/// Keeps the rider from running into whoever is straight ahead. Only the one most in the way counts: a leader may
/// swerve round somebody who is standing still.
void Decision::Follow()
{
    const auto& settings = aiSettings.others;
    const Candidate* leader = nullptr;
    float allowed = 0;
    for (int i = 0; i < candidateCount; ++i)
    {
        const Candidate& candidate = candidates[size_t(i)];
        const float itsSpeed = candidate.bike.GetSpeed();
        const float width = settings.followWidth * (candidate.bike.Bike().entry.IsComputer() ? 0.6f
                                                    : itsSpeed < 5                           ? 2
                                                    : itsSpeed < 10                          ? 1.5f
                                                                                             : 1);
        if (std::fabs(candidate.aside - aside) >= width || candidate.distance <= 0 ||
            candidate.distance >= 100)
            continue;
        const std::pair way(SpeedBehind(candidate), candidate.distance);
        if (!leader || way < std::pair(allowed, leader->distance))
        {
            leader = &candidate;
            allowed = way.first;
        }
    }
    if (!leader)
        return;

    const float between = std::fabs(leader->aside - aside), itsPlace = leader->bike.GetLateralOffset();
    if (const float passing = Share(between, settings.followWidth) * 10 + 5; passing > allowed)
    {
        constexpr float bikeWidth = 0.2f, walking = 1.5f;
        const bool isBeside = between > bikeWidth;
        const bool passesRight = isBeside ? cursor.across > itsPlace : itsPlace < 0;
        // A rider who is too fast to turn off so sharply keeps to the chosen lane.
        if (speed < 1.5f * passing)
            rider.lateralTarget = (itsPlace > 0.5f    ? -0.5f
                                   : itsPlace < -0.5f ? 0.5f
                                   : passesRight      ? 0.9f
                                                      : -0.9f) -
                                  cursor.lineOffset;
        // While still straight behind the leader, the rider slows down so as not to push the leader along.
        allowed = isBeside
                      ? passing
                      : std::clamp(2 * (leader->distance - bikeLength), std::max(allowed, walking), passing);
    }
    if (targetSpeed > allowed)
    {
        targetSpeed = allowed;
        isFollowing = true;
    }
}

// Steering

Vector3 Decision::PointAcross(int point, float offset) const
{
    const TrackSplinePoint& at = track.points[size_t(track.PointAt(point))];
    const Vector3 right{-at.direction.z, 0, at.direction.x};
    return at.position + right * (offset >= 0 ? offset * at.rightEdge : -offset * at.leftEdge);
}

/// A place this far ahead, as far from the racing line as the rider wants to be.
Vector3 Decision::TargetPointAlongLine(float distance) const
{
    const RoadAhead& road = race.computerRiders.road;
    const auto lineOffset = [&](int point) { return track.points[size_t(track.PointAt(point))].lineOffset; };
    const int from = cursor.point;
    int next = 0;
    while (next < RoadAhead::window && distance > road.PathLength(from, next + 1))
        ++next;
    if (next == 0)
        return PointAcross(from, lineOffset(from) + rider.lateralTarget);
    if (next == RoadAhead::window)
        return PointAcross(from + next - 1, lineOffset(from + next - 1) + rider.lateralTarget);
    const float before = road.PathLength(from, next), behind = road.PathLength(from, next + 1);
    const float f = (distance - before) / (behind - before);
    const float across = std::clamp(lineOffset(from + next) + rider.lateralTarget, -1.0f, 1.0f);
    return PointAcross(from + next - 1, across) * (1 - f) + PointAcross(from + next, across) * f;
}

void Decision::PlaceSteeringTargets()
{
    const Vector3 segment = track.points[size_t(track.PointAt(cursor.point + 1))].position -
                            track.points[size_t(cursor.point)].position;
    const float passed = Vec3Length(segment) * cursor.fraction;
    const float lookAhead = ComputeLookAheadDistance();
    aims = {TargetPointAlongLine(lookAhead + passed), TargetPointAlongLine(1.7f * lookAhead + passed)};

    const Vector3 right = RightOf(cursor.direction);
    const float aside = Dot(bike.pose.position - TargetPointAlongLine(0), right);
    const float drift = Dot(bike.pose.frameMove, right) * 60;
    const float correction =
        aside * aiSettings.turning.correction + std::clamp(drift * aiSettings.turning.damping, -2.0f, 2.0f);
    for (Vector3& aim : aims)
        aim -= right * correction;
    if (rider.manoeuvre == ComputerRider::LeavingGrid && bike.inPitLane) // along its wall
        aims.fill(body.position + cursor.direction * lookAhead);
}

float Decision::ComputeTurnDemand() const
{
    const auto& settings = aiSettings.turning;
    const Vector3 right = RightOf(body.rotation.row[2]);
    const float angle = Dot(Vec3Normalise(aims[0] - body.position), right) +
                        Dot(Vec3Normalise(aims[1] - body.position), right) * (1 - settings.farPointLoss);

    float inside = Share(aside - rider.lateralTarget, settings.fullyAside);
    if (angle < 0)
        inside = -inside;
    const float onLine = settings.strengthOnLine;
    const float strength = inside > 0
                               ? onLine + (settings.strengthInside - onLine) * std::min(inside, 1.0f)
                               : onLine - (settings.strengthOutside - onLine) * std::max(inside, -1.0f);
    return strength * angle * (settings.gain + settings.gainBySpeed * speedRatio);
}

// The controls

/// Full at 65535, so that a pedal fits into a keyframe.
static uint16_t PackPedal(float way)
{
    return uint16_t(std::clamp(way, 0.0f, 1.0f) * 65535);
}

void Decision::ComputeControlTargets(float turnDemand)
{
    const auto& settings = aiSettings.speed;
    if (const float excess = std::fabs(turnDemand) - 1; excess > 0)
        targetSpeed *= std::max<float>(1 - excess, aiSettings.turning.hardTurnSpeed);
    steer = std::clamp(turnDemand, -1.0f, 1.0f);

    // While the bike still leans far to the other side, throttle and a hard pull bring it up. (The bike's own steering
    // is positive to the left.)
    const float limit = 0.9f * steer;
    if (!isFollowing && ((steer < 0 && limit > body.steer) || (steer > 0 && body.steer > limit)))
    {
        steer = std::clamp(steer * aiSettings.turning.turnBoost, -1.0f, 1.0f);
        targetSpeed *= aiSettings.turning.accelerationBoost;
    }

    ComputerRiders::Pedals& pedals = bike.race.computerRiders.pedals;
    const float missing = targetSpeed - speed, excess = -settings.deadBand - missing;
    if (missing > 0)
    {
        pedals = {PackPedal(missing * settings.throttle), 0};
        weight = std::min(0.1f * missing, 1.0f);
    }
    else if (excess > 0)
    {
        pedals = {0, PackPedal(excess * settings.brake)};
        weight = std::max(0.8f * missing, -1.0f);
    }
    throttle = float(pedals.throttle) / 65535;
    brake = float(pedals.brake) / 65535;
    if (body.wheels[1].airTime > 0)
        weight = -1;
}

static bool PointsUp(const GPBike& body)
{
    return body.rotation.row[2].y >= 0.05f;
}

Decision::Decision(ComputerRider& rider, RaceBike& bike)
    : speed(Vec3Length(bike.physics->body.linearVelocity)),
      rider(rider),
      bike(bike),
      race(bike.race),
      track(bike.race.track),
      cursor(bike.cursor),
      body(bike.physics->body),
      aside(cursor.across - cursor.lineOffset),
      speedRatio(std::min(Share(speed, aiSettings.speed.fast), 1.0f)),
      brakingDistance(std::min(speed * speed / std::max(-2 * aiSettings.speed.braking, 0.01f), 100000.0f))
{
    if (aiSettings.catchUp.forceSpeed > 0.1f)
        rider.speedFactor = aiSettings.catchUp.forceSpeed;
    ScanObstacles();
    ComputeTargetSpeed();
    if (bike.HasFinished() && !PointsUp(body))
        targetSpeed *= 0.6f;
    ChooseLateralTarget();
    PlaceSteeringTargets();
    ComputeControlTargets(ComputeTurnDemand());
}

/// Gears as a rider with a manual box needs them.
static uint32_t ChooseGearButton(const GPBike& body, int manoeuvre)
{
    const Gearbox& gearbox = body.gearbox;
    if (gearbox.targetGear != gearbox.currentGear)
        return 0;
    if (gearbox.shiftRequest != ShiftRequest::Drive)
        return ButtonShiftUp;
    if (manoeuvre >= ComputerRider::TurningLeft && manoeuvre <= ComputerRider::Burnout)
        return 0;
    const float revs = Share(body.engineRpm, body.torqueCurve.RangeEnd());
    if (revs > 0.75f)
        return ButtonShiftUp;
    return revs < 0.5f && gearbox.currentGear > 1 ? uint32_t(ButtonShiftDown) : 0;
}

/// A bike that points backwards turns on the spot; a winner does it for fun.
static void TurnAround(const ComputerRider& rider, const RaceBike& bike, float speed, Input& controls)
{
    const GPBike& body = bike.physics->body;
    const bool isBackwards = Dot(body.rotation.row[2], bike.cursor.lineDirection) < 0;
    const bool plays =
        rider.manoeuvre >= ComputerRider::TurningLeft && rider.manoeuvre <= ComputerRider::Burnout;
    if (!isBackwards && !plays)
        return;
    controls.frontBrake = 255;
    controls.backBrake = 0;
    controls.throttle = 255;
    controls.brake = 0;
    controls.rider = 0;
    if (isBackwards)
        controls.steer = Dot(body.rotation.row[0], bike.cursor.lineDirection) < 0 ? 64 : -64;
    if (speed * mphPerMetre >= 20)
        return;
    if (rider.manoeuvre == ComputerRider::TurningLeft)
        controls.steer = -64;
    else if (rider.manoeuvre == ComputerRider::TurningRight)
        controls.steer = 64;
    else if (rider.manoeuvre == ComputerRider::Burnout)
        controls.frontBrake = rider.timer > 3 ? 160 : uint8_t(rider.timer / 3 * 32 + 128);
}

/// Full throttle, and weight on the front as the bike comes up.
static void RideWheelie(const GPBike& body, Input& controls)
{
    const float safety = aiSettings.wheelie.safety;
    controls.rider =
        int8_t(std::clamp((body.rotation.row[1].y - safety) * -127 / (1 - safety), -127.0f, 0.0f));
    controls.throttle = 255;
    controls.brake = controls.frontBrake = controls.backBrake = 0;
}

void ComputerRider::Ride(RaceBike& bike, Input& controls)
{
    const Race& race = bike.race;
    if (race.clock < startTick && race.start.step != StartStep::DemoLap)
        return;
    const Decision decision(*this, bike);

    const auto& damping = aiSettings.controls;
    const float opening = decision.throttle > throttle ? accelerationFactor : 1;
    throttle += damping.throttle * opening * (decision.throttle - throttle);
    brake += damping.brake * (decision.brake - brake);
    turn += damping.steer * (decision.steer - turn);
    weight += damping.weight * (decision.weight - weight);

    const GPBike& body = bike.physics->body;
    controls.throttle = uint8_t(throttle * 255);
    controls.brake = uint8_t(brake * 255);
    controls.steer = int8_t(turn * 127);
    controls.rider = int8_t(weight * 127);
    controls.frontBrake = controls.backBrake = 0;
    controls.buttons = bike.entry.manualGears ? ChooseGearButton(body, manoeuvre) : 0;
    controls.pressed = controls.buttons & ~controls.previous;
    controls.previous = controls.buttons;

    UpdateRiderManoeuvre(bike, decision.targetSpeed);
    TurnAround(*this, bike, decision.speed, controls);
    if (aiSettings.wheelie.always || manoeuvre == Wheelie)
        RideWheelie(body, controls);
}

// What a rider does besides riding

void ComputerRider::UpdateRiderManoeuvre(const RaceBike& bike, float targetSpeed)
{
    constexpr float perTick[] = {0, 1.0f / 300, 3.0f / 60, 2.0f / 60, 2.0f / 60, 1.0f / 60, 0.003f};
    timer = std::max(timer - perTick[manoeuvre], 0.0f);
    const bool isUnderWay = manoeuvre == LeavingGrid || manoeuvre == Returning;
    const bool leavesPits = manoeuvre == LeavingGrid && bike.inPitLane;
    if (timer == 0 && !leavesPits)
        manoeuvre = Riding;
    if (isUnderWay || !bike.HasFinished() || bike.race.clock % 128 != 0)
        return;

    // Where exactly the bike stands is as good as a random number, and the same in a replay.
    const uint32_t chance = std::bit_cast<uint32_t>(bike.pose.position.z) & 31,
                   more = std::bit_cast<uint32_t>(bike.pose.position.x) & 255;
    const Outcome outcome = OutcomeFor(bike);
    const auto start = [&](Manoeuvre which, float seconds)
    {
        manoeuvre = which;
        timer = float(more & 3) + seconds;
    };
    if (chance == 0 || chance == 16)
    {
        if (targetSpeed > speedFactor * 60 * metrePerMph && outcome != Outcome::TopTen)
            start(Wheelie, 4);
    }
    else if (outcome == Outcome::Won && (chance == 1 || chance == 17))
        start(more & 4 ? TurningLeft : TurningRight, 7);
    else if (outcome == Outcome::Won && chance == 2)
        start(Burnout, 7);
}

// Replays

template <class Rider, class Visit>
static void ForEachRecordedValue(Rider& rider, Visit visit)
{
    visit(rider.throttle);
    visit(rider.brake);
    visit(rider.turn);
    visit(rider.weight);
    visit(rider.lateralTarget);
    visit(rider.manoeuvre);
    visit(rider.timer);
    visit(rider.group);
    visit(rider.speedFactor);
    visit(rider.accelerationFactor);
}

void ComputerRider::WriteReplay(AlignedStream& stream) const
{
    ForEachRecordedValue(*this, [&](const auto& value) { stream.Write(value); });
}

bool ComputerRider::ReadReplay(AlignedStream& stream)
{
    ComputerRider read = *this;
    bool isSane = true;
    ForEachRecordedValue(read,
                         [&]<class T>(T& value)
                         {
                             value = stream.Read<T>();
                             if constexpr (std::is_same_v<T, float>)
                                 isSane &= std::fabs(value) <= 10;
                         });
    for (const float control : {read.throttle, read.brake, read.turn, read.weight})
        isSane &= std::fabs(control) <= 1;
    if (stream.Overflowed() || !isSane || read.manoeuvre < Riding || read.manoeuvre > Returning ||
        read.group < 0 || read.group >= PaceGroups::maxGroups)
        return false;
    *this = read;
    return true;
}

// All of them

void SetUpComputerRiders(Race& race)
{
    race.computerRiders.road.Update(race.track);
    race.computerRiders.pedals = {};
    race.computerRiders.groups.SetUp(race);
}

void UpdateCatchUp(Race& race)
{
    race.computerRiders.groups.Update(race);
}
