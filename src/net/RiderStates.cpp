#include "net/RiderStates.h"

#include "net/Messages.h"

#include <algorithm>
#include <cmath>

/// The race's clock in three bytes, and which race it is.
struct Stamp
{
    static constexpr int lowBits = 13, allBits = 21, longBefore = -18000;

    uint16_t low = 0; ///< bit 13: the clock has not begun; 14 and 15: the race
    uint8_t high = 0;
};

static Stamp PackStamp(int clock, uint32_t raceId)
{
    return {.low = uint16_t((clock & 0x1FFF) | (clock < Stamp::longBefore ? 0x2000 : 0) | (raceId & 3) << 14),
            .high = uint8_t(clock >> Stamp::lowBits)};
}

/// The time nearest to ours that has the same bits. None before both countdowns have begun.
static std::optional<int> UnpackStamp(const Stamp& stamp, int clock)
{
    if (stamp.low & 0x2000 || clock < -300)
        return {};
    constexpr int unused = 32 - Stamp::allBits;
    const uint32_t bits = uint32_t(stamp.high) << Stamp::lowBits | (stamp.low & 0x1FFF);
    return clock + (int32_t((bits - uint32_t(clock)) << unused) >> unused);
}

// A bike in 56 bytes

struct PackedPose
{
    int8_t orientation[4];
    Vector3 position, linearMomentum, angularMomentum, momentumChange;
    int8_t steer;
    uint8_t throttleAndFrontBrake, brakesAndRider, struts;
};
static_assert(sizeof(PackedPose) == 56);

static int Pack(float value, float scale, int maximum)
{
    return std::clamp(int(value * scale), 0, maximum);
}

static PackedPose Pack(const BikeReport& bike)
{
    PackedPose pose;
    const Quaternion& q = bike.orientation;
    const float components[] = {q.x, q.y, q.z, q.w};
    for (int i = 0; i < 4; ++i)
        pose.orientation[i] = int8_t(std::clamp(int(components[i] * 127.5f), -127, 127));
    pose.position = bike.position;
    pose.linearMomentum = bike.linearMomentum;
    pose.angularMomentum = bike.angularMomentum;
    pose.momentumChange = bike.momentumChange;
    pose.steer = int8_t(std::clamp(int(bike.steer * 127), -127, 127));
    pose.throttleAndFrontBrake =
        uint8_t(Pack(bike.throttle, 15.5f, 15) << 4 | Pack(bike.frontBrake, 15.5f, 15));
    const int rider = bike.rider > 0.25f ? 3 : Pack(bike.rider, -2.5f, 2);
    pose.brakesAndRider =
        uint8_t(Pack(bike.brake, 7.5f, 7) << 5 | Pack(bike.backBrake, 7.5f, 7) << 2 | rider);
    pose.struts = uint8_t(Pack(bike.struts[0], 300, 15) << 4 | Pack(bike.struts[1], 300, 15));
    return pose;
}

static bool IsSane(const Vector3& v)
{
    constexpr float limit = 1e5f; ///< metres, or what moves a bike
    return std::abs(v.x) <= limit && std::abs(v.y) <= limit && std::abs(v.z) <= limit;
}

/// None when no bike can be like that.
static std::optional<BikeReport> Unpack(const PackedPose& pose)
{
    BikeReport bike;
    float length = 0;
    for (const int8_t component : pose.orientation)
        length += float(component) * float(component);
    if (length < 100 * 100)
        return {};
    const float scale = 1 / std::sqrt(length);
    bike.orientation = {float(pose.orientation[0]) * scale, float(pose.orientation[1]) * scale,
                        float(pose.orientation[2]) * scale, float(pose.orientation[3]) * scale};
    bike.position = pose.position;
    bike.linearMomentum = pose.linearMomentum;
    bike.angularMomentum = pose.angularMomentum;
    bike.momentumChange = pose.momentumChange;
    if (!IsSane(bike.position) || !IsSane(bike.linearMomentum) || !IsSane(bike.angularMomentum) ||
        !IsSane(bike.momentumChange))
        return {};
    bike.steer = float(std::max(int(pose.steer), -127)) / 127;
    bike.throttle = float(pose.throttleAndFrontBrake >> 4) / 15;
    bike.frontBrake = float(pose.throttleAndFrontBrake & 15) / 15;
    bike.brake = float(pose.brakesAndRider >> 5) / 7;
    bike.backBrake = float(pose.brakesAndRider >> 2 & 7) / 7;
    const int rider = pose.brakesAndRider & 3;
    bike.rider = rider == 3 ? 1 : float(rider) * -0.5f;
    bike.struts = {float(pose.struts >> 4) / 300, float(pose.struts & 15) / 300};
    return bike;
}

// Values that change seldom

static void NoteChanges(BikeWatch& watch, const RaceLink& race, int rider)
{
    constexpr int copies = 5;
    for (int i = 0; i < watchedValueCount; ++i)
        if (const auto now = race.Watched(rider, i); now && *now != watch.values[size_t(i)].last)
        {
            watch.values[size_t(i)].last = *now;
            watch.values[size_t(i)].owed = copies;
        }
}

/// The one that owes most; when none does, the one that was sent longest ago.
static void WriteDue(OutputPacket& packet, BikeWatch& watch, const RaceLink& race, int rider)
{
    int due = -1;
    for (int i = 0; i < watchedValueCount; ++i)
    {
        if (!race.Watched(rider, i))
            continue;
        const BikeWatch::Value &value = watch.values[size_t(i)],
                               &best = watch.values[size_t(std::max(due, 0))];
        if (due < 0 || value.owed > best.owed || (best.owed == 0 && value.sentAt < best.sentAt))
            due = i;
    }
    if (due < 0)
        return WriteWatched(packet, watchedValueCount, 0); // a number that nobody takes
    BikeWatch::Value& value = watch.values[size_t(due)];
    WriteWatched(packet, due, *race.Watched(rider, due));
    value.sentAt = watch.sends++;
    value.owed = std::max(value.owed - 1, 0);
}

// Messages

enum RiderHeader : uint8_t
{
    RiderNumber = 0x1F,
    RiderCrashed = 0x40,
    RiderAway = 0x80
};

void RiderStates::Begin(const SessionData& session)
{
    watches.assign(session.riders.size(), {});
    for (const auto& peer : session.peers)
        peer->lastSent = peer->lastReceived = std::nullopt;
}

void RiderStates::Send(const SessionData& session, Traffic& traffic)
{
    const RaceLink& race = *session.race;
    const std::vector<NetRider>& riders = session.riders;
    const NetPeer& here = *session.here;
    for (size_t i = 0; i < riders.size(); ++i)
        if (riders[i].IsDrivenBy(here))
            NoteChanges(watches[i], race, int(i));
    if (!here.IsThere() || traffic.sinceRiderStates <= here.sendInterval)
        return;
    traffic.sinceRiderStates = 0;
    const int clock = race.Clock();
    SizedOutputPacket<4096> message;
    const Stamp stamp = PackStamp(clock, session.raceId);
    message.Put(RiderPoses, stamp.low, stamp.high);
    for (size_t i = 0; i < riders.size(); ++i)
    {
        if (!riders[i].IsDrivenBy(here))
            continue;
        const BikeReport bike = race.Report(int(i));
        message.Put(uint8_t(int(i) | (bike.crashed ? RiderCrashed : 0) | (bike.isAway ? RiderAway : 0)));
        WriteDue(message, watches[i], race, int(i));
        message.Put(Pack(bike));
    }
    for (const auto& peer : session.peers)
        if (peer.get() != &here && IsRacing(peer->state) &&
            (!peer->lastSent || uint32_t(clock) - uint32_t(*peer->lastSent) > uint32_t(peer->sendInterval)))
        {
            peer->lastSent = clock;
            traffic.Queue(*peer, message);
        }
}

void RiderStates::Receive(const SessionData& session, NetPeer& from, InputPacket message)
{
    if (!session.race || !session.here->IsThere())
        return;
    RaceLink& race = *session.race;
    const auto low = message.Get<uint16_t>();
    const Stamp stamp{low, message.Get<uint8_t>()};
    if (message.IsShort() || stamp.low >> 14 != (session.raceId & 3))
        return;
    const int clock = race.Clock();
    const std::optional<int> time = UnpackStamp(stamp, clock);
    if (time && from.lastReceived && *time <= *from.lastReceived)
        return;
    if (time)
        from.lastReceived = time;
    // Whoever joins just after the host has left may be the timekeeper, but the others know the time.
    constexpr int late = 60;
    const bool isLate = !session.IsRaceOn() && time && *time > clock + late;
    if (isLate || &from == session.FindTimekeeper())
        race.FollowClock(time);

    constexpr int minAge = -10; // this machine's clock may be a little behind the sender's
    const int age = time ? std::max(clock - *time, minAge) : 0;
    while (message.Left() > 0)
    {
        const auto header = message.Get<uint8_t>();
        const auto [index, value] = ReadWatched(message);
        const auto pose = message.Get<PackedPose>();
        const int place = header & RiderNumber;
        if (message.IsShort() || size_t(place) >= session.riders.size())
            return;
        // A bike is moved by the machine that drives it, and by no other. Late joiners begin at the start, though
        // another machine drives their bikes until the host gives them back.
        const NetRider& rider = session.riders[size_t(place)];
        const bool isOurs = rider.IsDrivenBy(*session.here) || rider.IsRiddenAt(*session.here);
        if (isOurs || (rider.driver != 0 && !rider.IsDrivenBy(from)))
            continue;
        std::optional<BikeReport> bike = Unpack(pose);
        if (!bike)
            continue;
        bike->crashed = header & RiderCrashed;
        bike->isAway = header & RiderAway;
        if (race.Place(place, *bike, age) && index < watchedValueCount && race.Watched(place, index))
            race.TakeWatched(place, index, value);
    }
}
