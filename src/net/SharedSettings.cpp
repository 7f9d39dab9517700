// What the host tells all others stands in numbered slots. Each is written anew in every poll; where its bytes differ from
// the last ones its version rises, and everybody needs it again. Clients take newer versions only and report what they have.
//
//     0, 3   nothing yet          4   whose machines drive the bikes
//     1      the options          5   results
//     2      who is there         6   points of all players
//     7 up   one rider of the next race each

#include "net/Messages.h"
#include "net/Session.h"

#include <algorithm>
#include <numeric>

uint32_t Session::VersionSum() const
{
    return std::accumulate(versions.begin(), versions.end(), 0u);
}

// The host writes

void Session::UpdateSharedSettings()
{
    for (int slot = 0; slot < DriversSlot; ++slot)
        WriteSlot(slot);
    if (raceId != 0)
    {
        for (int slot = FirstRiderSlot; slot < sharedSlotCount; ++slot)
            WriteSlot(slot);
        WriteSlot(DriversSlot);
        WriteSlot(ResultsSlot);
    }
    if (!race)
        WriteSlot(PointsSlot);
    progress = {};
    if (race && race->SecondsLeft() >= 0)
        progress.seconds = race->SecondsLeft();
    else if (race)
        progress = {.progress = race->Progress(), .laps = race->Laps()};
}

void Session::WriteSlot(int slot)
{
    OutputPacket& packet = slots[size_t(slot)];
    const size_t sizeBefore = packet.size;
    packet.Rewind();
    packet.Put(uint8_t(std::min(slot, int(RiderSettings))));
    packet.Put(versions[size_t(slot)]);
    WriteSlotContent(slot, packet);
    if (!packet.changed && packet.size == sizeBefore)
        return;
    packet.position = 1;
    packet.Put(++versions[size_t(slot)]);
    for (const auto& peer : peers)
        peer->lacks[size_t(slot)] = peer.get() != here;
}

void Session::WriteSlotContent(int slot, OutputPacket& packet) const
{
    if (slot >= FirstRiderSlot)
        return WriteRider(slot - FirstRiderSlot, packet);
    if (slot == OptionsSlot)
        packet.Write({reinterpret_cast<const uint8_t*>(&options), sharedSessionOptionsSize});
    if (slot == DriversSlot || slot == ResultsSlot)
    {
        packet.Put(raceId);
        for (const NetRider& rider : riders)
            slot == DriversSlot ? packet.Put(rider.driver) : packet.Put(rider.result);
    }
    if (slot == RosterSlot)
        packet.Put(selectedPeer);
    for (const auto& peer : peers)
        if (peer->IsThere() && slot == RosterSlot)
        {
            packet.Put(peer->id);
            packet.Put(PackStatus(*peer));
        }
        else if (peer->IsThere() && slot == PointsSlot)
            for (int i = 0; i < peer->playerCount; ++i)
            {
                const NetPlayer& player = peer->players[size_t(i)];
                packet.Put(player.id);
                packet.Put(player.points);
                packet.Put(player.rating);
            }
}

void Session::WriteRider(int place, OutputPacket& packet) const
{
    constexpr int computerBit = 0x80;
    packet.Put(uint8_t(place));
    packet.Put(raceId);
    packet.Put(raceSettingsVersion);
    if (place == 0)
        packet.Put(selectedRider);
    packet.Put(size_t(place) < spectators.size() ? spectators[size_t(place)] : uint16_t(0));
    if (size_t(place) >= riders.size())
        return;
    const NetRider& rider = riders[size_t(place)];
    packet.Put(rider.player);
    packet.Put(uint8_t(rider.colour | (rider.isComputer ? computerBit : 0)));
    rider.choice.Write(packet);
}

// The others read

void Session::ReadSlot(int type, std::span<const uint8_t> bytes)
{
    constexpr size_t riderByte = 5; // after type and version
    int slot = type;
    if (type == RiderSettings)
    {
        if (bytes.size() <= riderByte || bytes[riderByte] >= mostRiders)
            return;
        slot += bytes[riderByte];
    }
    InputPacket message(bytes.subspan(1));
    const auto version = message.Get<uint32_t>();
    if (message.IsShort() || here->state == PeerState::None || version <= versions[size_t(slot)])
        return;
    if (ReadSlotContent(slot, message))
        versions[size_t(slot)] = version;
}

/// False when it can't be used yet: it will come again.
bool Session::ReadSlotContent(int slot, InputPacket& message)
{
    if (slot >= FirstRiderSlot)
        return ReadRider(slot - FirstRiderSlot, message);
    if (slot == OptionsSlot)
    {
        const auto bytes = message.Get<std::array<uint8_t, sharedSessionOptionsSize>>();
        if (message.IsShort())
            return false;
        std::memcpy(static_cast<void*>(&options), bytes.data(), bytes.size());
        options.Check();
    }
    else if (slot == RosterSlot)
        return ReadRoster(message);
    else if (slot == DriversSlot || slot == ResultsSlot)
    {
        if (message.Get<uint32_t>() != raceId || raceId == 0)
            return false;
        std::vector<NetRider> changed = riders;
        for (NetRider& rider : changed)
            if (slot == DriversSlot)
                rider.driver = message.Get<uint16_t>();
            else
                rider.result = message.Get<int32_t>();
        if (message.IsShort())
            return false;
        riders = std::move(changed);
    }
    else if (slot == PointsSlot)
        while (message.Left() > 0)
        {
            const auto id = message.Get<uint16_t>();
            const auto points = message.Get<uint32_t>();
            const float rating = CheckRating(message.Get<float>());
            NetPlayer* const player = FindPlayer(id);
            if (message.IsShort() || !player)
                return false;
            player->points = points;
            if (rating >= 0)
                player->rating = rating;
        }
    return true;
}

bool Session::ReadRoster(InputPacket& message)
{
    const auto selected = message.Get<uint16_t>();
    std::vector<std::pair<uint16_t, uint16_t>> entries;
    while (message.Left() > 0)
    {
        const auto id = message.Get<uint16_t>();
        entries.emplace_back(id, message.Get<uint16_t>());
    }
    if (message.IsShort())
        return false;
    selectedPeer = selected;
    std::vector<NetPeer*> gone;
    for (const auto& peer : peers)
    {
        const auto entry = std::ranges::find(entries, peer->id, &std::pair<uint16_t, uint16_t>::first);
        if (entry != entries.end() && peer.get() != here)
            TakeStatus(*peer, entry->second);
        else if (entry == entries.end() && peer.get() != here && peer.get() != host)
            gone.push_back(peer.get());
    }
    for (NetPeer* const peer : gone)
        DropPeer(*peer);
    bool isComplete = true;
    for (const auto& [id, status] : entries)
        if (!FindPeer(id) && id != 0)
        {
            isComplete = false;
            const auto free = std::ranges::find(unknownPeers, 0);
            if (free != unknownPeers.end() && std::ranges::find(unknownPeers, id) == unknownPeers.end())
                *free = id;
        }
    return isComplete;
}

bool Session::ReadRider(int place, InputPacket& message)
{
    constexpr int computerBit = 0x80;
    RiderNews next{.isKnown = true};
    message.Get<uint8_t>();
    next.race = message.Get<uint32_t>();
    next.settingsVersion = message.Get<uint32_t>();
    if (place == 0)
        next.selected = message.Get<uint16_t>();
    next.spectator = message.Get<uint16_t>();
    next.isRidden = message.Left() > 0;
    if (next.isRidden)
    {
        next.rider.player = message.Get<uint16_t>();
        const auto colour = message.Get<uint8_t>();
        next.rider.colour = std::min(colour & ~computerBit, chatColourCount - 1);
        next.rider.isComputer = colour & computerBit;
        next.rider.choice.Read(message);
    }
    if (message.IsShort())
        return false;
    news[size_t(place)] = next;
    return true;
}

// A new race

/// On a client: once all of it is known.
bool Session::TakeNewRace()
{
    const RiderNews& first = news[0];
    const bool isWhole = std::ranges::all_of(
        news, [&](const RiderNews& one)
        { return one.isKnown && one.race == first.race && one.settingsVersion <= versions[OptionsSlot]; });
    if (!isWhole || first.race == raceId || first.race == 0)
        return false;
    raceId = first.race;
    selectedRider = first.selected;
    riders.clear();
    spectators.clear();
    for (const RiderNews& one : news)
    {
        if (one.spectator != 0)
            spectators.push_back(one.spectator);
        if (!one.isRidden)
            continue;
        riders.push_back(one.rider);
        riders.back().driver = one.rider.player; // for computer riders that comes later
    }
    return true;
}

void Session::CheckForRace()
{
    if (race)
    {
        // Our players are still in the last one.
        mustLeaveRace = !hosting && news[0].isKnown && news[0].race > raceId;
        return;
    }
    mustLeaveRace = false;
    if (!hosting)
        TakeNewRace();
    if (raceId <= offeredRace)
        return;
    offeredRace = raceId;
    const bool takesPart = selectedRider == here->id || Rides(*here) ||
                           std::ranges::find(spectators, here->id) != spectators.end();
    call = takesPart ? Call::Start : Call::Ask;
}

void Session::Answer(bool comes)
{
    call = comes ? Call::Start : Call::None;
    hasAnswered = comes;
    declined = !comes;
}

void Session::EnterRace(RaceLink& link)
{
    call = Call::None;
    hasAnswered = false;
    race = &link;
    watches.assign(riders.size(), {});
    for (const auto& peer : peers)
        peer->lastSent = peer->lastReceived = std::nullopt;
}
