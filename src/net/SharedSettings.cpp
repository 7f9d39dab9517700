#include "net/SharedSettings.h"

#include "net/Messages.h"

#include <algorithm>
#include <utility>

constexpr int computerBit = 0x80; ///< of a rider's colour

// The host writes

void SharedSettings::Write()
{
    for (int slot = 0; slot < sharedSlotCount; ++slot)
        if (slot < DriversSlot || (slot == PointsSlot ? !session.race : session.raceId != 0))
            WriteSlot(slot);
}

void SharedSettings::WriteSlot(int slot)
{
    OutputPacket& packet = slots[size_t(slot)];
    const size_t sizeBefore = packet.size;
    packet.Rewind();
    packet.Put(uint8_t(std::min(slot, int(RiderSettings))), versions[size_t(slot)]);
    WriteContent(slot, packet);
    if (!packet.changed && packet.size == sizeBefore)
        return;
    packet.position = 1;
    packet.Put(++versions[size_t(slot)]);
    for (const auto& peer : session.peers)
        peer->lacks[size_t(slot)] = peer.get() != session.here;
}

void SharedSettings::WriteContent(int slot, OutputPacket& packet) const
{
    if (slot >= FirstRiderSlot)
        return WriteRider(size_t(slot - FirstRiderSlot), packet);
    if (slot == OptionsSlot)
        packet.Write({reinterpret_cast<const uint8_t*>(&session.options), sharedSessionOptionsSize});
    if (slot == DriversSlot || slot == ResultsSlot)
    {
        packet.Put(session.raceId);
        for (const NetRider& rider : session.riders)
            slot == DriversSlot ? packet.Put(rider.driver) : packet.Put(rider.result);
    }
    if (slot == RosterSlot)
        packet.Put(session.selectedPeer);
    for (const auto& peer : session.peers)
        if (peer->IsThere() && slot == RosterSlot)
            packet.Put(peer->id, PackStatus(*peer));
        else if (peer->IsThere() && slot == PointsSlot)
            for (const NetPlayer& player : peer->Players())
                packet.Put(player.id, player.points, player.rating);
}

void SharedSettings::WriteRider(size_t place, OutputPacket& packet) const
{
    packet.Put(uint8_t(place), session.raceId, raceOptions);
    if (place == 0)
        packet.Put(session.selectedRider);
    packet.Put(place < session.spectators.size() ? session.spectators[place] : uint16_t(0));
    if (place >= session.riders.size())
        return;
    const NetRider& rider = session.riders[place];
    packet.Put(rider.player, uint8_t(rider.colour | (rider.isComputer ? computerBit : 0)));
    rider.choice.Write(packet);
}

void SharedSettings::SendMissing(NetPeer& peer, bool maySend)
{
    // Riders are more urgent than what they ride for. Results come last: in some races they change all the time.
    static constexpr std::pair<int, int> order[] = {{0, DriversSlot},
                                                    {FirstRiderSlot, sharedSlotCount},
                                                    {PointsSlot, FirstRiderSlot},
                                                    {DriversSlot, PointsSlot}};
    for (const auto& [first, end] : order)
        for (int slot = first; slot < end; ++slot)
        {
            const bool isDue =
                slot >= FirstRiderSlot ? peer.sinceMessage > 3 : maySend && peer.sinceMessage > 7;
            const bool isWritten = versions[size_t(slot)] > 0; // before the first race there are no riders
            if (!peer.lacks[size_t(slot)] || !isWritten ||
                !(isDue || (slot == RosterSlot && traffic.sinceStateChange < 6)))
                continue;
            traffic.Queue(peer, slots[size_t(slot)]);
            peer.lacks[size_t(slot)] = false;
            peer.sinceMessage = 0;
        }
}

void SharedSettings::TakeReport(NetPeer& peer, InputPacket& message) const
{
    const auto known = message.Get<std::array<uint32_t, sharedSlotCount>>();
    if (message.IsShort())
        return;
    for (size_t slot = 0; slot < known.size(); ++slot)
        peer.lacks[slot] |= known[slot] < versions[slot];
    for (uint16_t& id : peer.wantedPeers)
        id = message.Left() >= sizeof id ? message.Get<uint16_t>() : 0;
}

// The others read

void SharedSettings::SendReport(bool maySend)
{
    NetPeer& host = *session.host;
    if ((!isOutdated && unknownPeers.empty()) || !maySend || host.sinceMessage <= 7)
        return;
    SizedOutputPacket<128> report;
    report.Put(VersionReport, versions);
    for (const uint16_t id : std::exchange(unknownPeers, {}))
        report.Put(id);
    traffic.Queue(host, report);
    isOutdated = false;
    host.sinceMessage = 0;
}

void SharedSettings::Read(int type, std::span<const uint8_t> bytes)
{
    constexpr size_t riderByte = 5; // after type and version
    const int rider = type == RiderSettings && bytes.size() > riderByte ? bytes[riderByte] : 0;
    if (rider >= maxRiders)
        return;
    const int slot = type + rider;
    InputPacket message(bytes.subspan(1));
    const auto version = message.Get<uint32_t>();
    if (message.IsShort() || session.here->state == PeerState::None || version <= versions[size_t(slot)])
        return;
    if (ReadContent(slot, message))
        versions[size_t(slot)] = version;
}

/// False when it can't be used yet: it will come again.
bool SharedSettings::ReadContent(int slot, InputPacket& message)
{
    if (slot >= FirstRiderSlot)
        return ReadRider(size_t(slot - FirstRiderSlot), message);
    if (slot == OptionsSlot)
    {
        const auto bytes = message.Get<std::array<uint8_t, sharedSessionOptionsSize>>();
        if (message.IsShort())
            return false;
        std::memcpy(static_cast<void*>(&session.options), bytes.data(), bytes.size());
        session.options.Check();
    }
    else if (slot == RosterSlot)
        return ReadRoster(message);
    else if (slot == DriversSlot || slot == ResultsSlot)
    {
        if (message.Get<uint32_t>() != session.raceId || session.raceId == 0)
            return false;
        std::vector<NetRider> changed = session.riders;
        for (NetRider& rider : changed)
            if (slot == DriversSlot)
                rider.driver = message.Get<uint16_t>();
            else
                rider.result = message.Get<int32_t>();
        if (message.IsShort())
            return false;
        session.riders = std::move(changed);
    }
    else if (slot == PointsSlot)
        while (message.Left() > 0)
        {
            const auto id = message.Get<uint16_t>();
            const auto points = message.Get<uint32_t>();
            const float rating = CheckRating(message.Get<float>());
            NetPlayer* const player = session.FindPlayer(id);
            if (message.IsShort() || !player)
                return false;
            player->points = points;
            if (rating >= 0)
                player->rating = rating;
        }
    return true;
}

bool SharedSettings::ReadRoster(InputPacket& message)
{
    const auto selected = message.Get<uint16_t>();
    std::vector<std::pair<uint16_t, uint16_t>> entries; ///< peer and status
    while (message.Left() > 0)
    {
        const auto id = message.Get<uint16_t>();
        entries.emplace_back(id, message.Get<uint16_t>());
    }
    if (message.IsShort())
        return false;
    session.selectedPeer = selected;
    session.DropPeers(
        [&](NetPeer& peer)
        {
            const auto entry = std::ranges::find(entries, peer.id, &std::pair<uint16_t, uint16_t>::first);
            if (entry != entries.end() && &peer != session.here)
                TakeStatus(peer, entry->second);
            return entry == entries.end() && &peer != session.here && &peer != session.host;
        });
    roster.clear();
    for (const auto& [id, status] : entries)
        roster.push_back(id);
    for (const uint16_t id : roster)
        if (!session.FindPeer(id) && id != 0)
        {
            constexpr size_t maxUnknown = 4;
            if (unknownPeers.size() < maxUnknown && std::ranges::find(unknownPeers, id) == unknownPeers.end())
                unknownPeers.push_back(id);
        }
    return KnowsRoster();
}

bool SharedSettings::KnowsRoster() const
{
    return !roster.empty() &&
           std::ranges::all_of(roster, [&](uint16_t id) { return id == 0 || session.FindPeer(id); });
}

bool SharedSettings::ReadRider(size_t place, InputPacket& message)
{
    RiderNews next;
    message.Get<uint8_t>();
    next.race = message.Get<uint32_t>();
    next.options = message.Get<uint32_t>();
    if (place == 0)
        next.selected = message.Get<uint16_t>();
    next.spectator = message.Get<uint16_t>();
    if (message.Left() > 0)
    {
        NetRider& rider = next.rider.emplace();
        rider.player = rider.driver =
            message.Get<uint16_t>(); // whose machine drives a computer rider comes later
        const auto colour = message.Get<uint8_t>();
        rider.colour = std::min(colour & ~computerBit, chatColourCount - 1);
        rider.isComputer = colour & computerBit;
        rider.choice.Read(message);
    }
    if (message.IsShort())
        return false;
    news[place] = next;
    return true;
}

void SharedSettings::TakeNewRace()
{
    const RiderNews& first = news[0];
    const auto isKnown = [&](const RiderNews& one)
    { return one.race == first.race && one.options <= versions[OptionsSlot]; };
    const auto hasRider = [](const RiderNews& one) { return one.rider.has_value(); };
    if (first.race == 0 || first.race == session.raceId || !std::ranges::all_of(news, isKnown) ||
        std::ranges::none_of(news, hasRider) || // there is no such race
        !KnowsRoster())                         // the grid shows players' names
        return;
    if (session.raceId != 0)
        session.progress = {}; // was that of the previous race
    session.raceId = first.race;
    session.selectedRider = first.selected;
    session.riders.clear();
    session.spectators.clear();
    for (const RiderNews& one : news)
    {
        if (one.spectator != 0)
            session.spectators.push_back(one.spectator);
        if (one.rider)
            session.riders.push_back(*one.rider);
    }
}
