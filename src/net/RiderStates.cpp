// Every machine simulates all bikes, and each bike is driven by one of them, which tells the others several times a second
// where it is. They put their copy there, moved on by the time that the message took.

#include "net/Messages.h"
#include "net/Session.h"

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

/// The time nearest to ours that has the same bits.
static int UnpackStamp(const Stamp& stamp, int clock)
{
    if (stamp.low & 0x2000 || clock < -300)
        return clock;
    constexpr int unused = 32 - Stamp::allBits;
    const uint32_t bits = uint32_t(stamp.high) << Stamp::lowBits | (stamp.low & 0x1FFF);
    return clock + (int32_t((bits - uint32_t(clock)) << unused) >> unused);
}

// A bike in 56 bytes

struct PackedPose
{
    int8_t orientation[4];
    float position[3], linearMomentum[3], angularMomentum[3], momentumChange[3];
    int8_t steer;
    uint8_t throttleAndFrontBrake, brakesAndRider, struts;
};
static_assert(sizeof(PackedPose) == 56);

static int Pack(float value, float scale, int most)
{
    return std::clamp(int(value * scale), 0, most);
}

static void Pack(const Vector3& v, float (&packed)[3])
{
    packed[0] = v.x;
    packed[1] = v.y;
    packed[2] = v.z;
}
static Vector3 Unpack(const float (&packed)[3])
{
    return {packed[0], packed[1], packed[2]};
}

static PackedPose Pack(const BikeReport& bike)
{
    PackedPose pose;
    const Quaternion& q = bike.orientation;
    const float components[] = {q.x, q.y, q.z, q.w};
    for (int i = 0; i < 4; ++i)
        pose.orientation[i] = int8_t(std::clamp(int(components[i] * 127.5f), -127, 127));
    Pack(bike.position, pose.position);
    Pack(bike.linearMomentum, pose.linearMomentum);
    Pack(bike.angularMomentum, pose.angularMomentum);
    Pack(bike.momentumChange, pose.momentumChange);
    pose.steer = int8_t(std::clamp(int(bike.steer * 127), -127, 127));
    pose.throttleAndFrontBrake =
        uint8_t(Pack(bike.throttle, 15.5f, 15) << 4 | Pack(bike.frontBrake, 15.5f, 15));
    const int rider = bike.rider > 0.25f ? 3 : Pack(bike.rider, -2.5f, 2);
    pose.brakesAndRider =
        uint8_t(Pack(bike.brake, 7.5f, 7) << 5 | Pack(bike.backBrake, 7.5f, 7) << 2 | rider);
    pose.struts = uint8_t(Pack(bike.struts[0], 300, 15) << 4 | Pack(bike.struts[1], 300, 15));
    return pose;
}

static bool IsSound(const Vector3& v, float most)
{
    return std::abs(v.x) <= most && std::abs(v.y) <= most && std::abs(v.z) <= most;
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
    bike.position = Unpack(pose.position);
    bike.linearMomentum = Unpack(pose.linearMomentum);
    bike.angularMomentum = Unpack(pose.angularMomentum);
    bike.momentumChange = Unpack(pose.momentumChange);
    constexpr float mostMetres = 1e5f, mostMomentum = 1e5f;
    if (!IsSound(bike.position, mostMetres) || !IsSound(bike.linearMomentum, mostMomentum) ||
        !IsSound(bike.angularMomentum, mostMomentum) || !IsSound(bike.momentumChange, mostMomentum))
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

void Session::SendRiderStates()
{
    for (size_t i = 0; i < riders.size(); ++i)
        if (Drives(*here, riders[i]))
            NoteChanges(watches[i], *race, int(i));
    if (!here->IsThere() || sinceRiderStates <= sendInterval)
        return;
    sinceRiderStates = 0;
    const int clock = race->Clock();
    SizedOutputPacket<4096> message;
    message.Put(RiderStates);
    const Stamp stamp = PackStamp(clock, raceId);
    message.Put(stamp.low);
    message.Put(stamp.high);
    for (size_t i = 0; i < riders.size(); ++i)
    {
        if (!Drives(*here, riders[i]))
            continue;
        const BikeReport bike = race->Report(int(i));
        message.Put(uint8_t(int(i) | (bike.crashed ? RiderCrashed : 0) | (bike.isAway ? RiderAway : 0)));
        WriteDue(message, watches[i], *race, int(i));
        message.Put(Pack(bike));
    }
    for (const auto& peer : peers)
        if (peer.get() != here && IsRacing(peer->state) &&
            (!peer->lastSent || uint32_t(clock) - uint32_t(*peer->lastSent) > uint32_t(peer->sendInterval)))
        {
            peer->lastSent = clock;
            Queue(*peer, message);
        }
}

void Session::ReceiveRiderStates(NetPeer& peer, InputPacket message)
{
    if (!race || !here->IsThere())
        return;
    const auto low = message.Get<uint16_t>();
    const Stamp stamp{low, message.Get<uint8_t>()};
    if (message.IsShort() || stamp.low >> 14 != (raceId & 3))
        return;
    const int clock = race->Clock();
    const int time = UnpackStamp(stamp, clock);
    if (peer.lastReceived && time <= *peer.lastReceived)
        return;
    peer.lastReceived = time;
    if (&peer == host)
        race->FollowClock(time);

    constexpr int mostAhead = -10; // this machine's clock may be a little behind the sender's
    while (message.Left() > 0)
    {
        const auto header = message.Get<uint8_t>();
        const auto [index, value] = ReadWatched(message);
        const auto pose = message.Get<PackedPose>();
        const int place = header & RiderNumber;
        if (message.IsShort() || size_t(place) >= riders.size())
            return;
        // A bike is moved by the machine that drives it, and by no other.
        const NetRider& rider = riders[size_t(place)];
        if (Drives(*here, rider) || (rider.driver != 0 && !Drives(peer, rider)))
            continue;
        std::optional<BikeReport> bike = Unpack(pose);
        if (!bike)
            continue;
        bike->crashed = header & RiderCrashed;
        bike->isAway = header & RiderAway;
        if (race->Place(place, *bike, std::max(clock - time, mostAhead)) && index < watchedValueCount &&
            race->Watched(place, index))
            race->TakeWatched(place, index, value);
    }
}
