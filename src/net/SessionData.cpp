#include "net/SessionData.h"

#include "gamedata/RaceClasses.h"
#include "gamedata/RaceSettings.h"

#include <algorithm>

// Finding

NetPeer* SessionData::FindPeer(uint16_t id) const
{
    const auto found = std::ranges::find_if(peers, [&](const auto& peer) { return peer->id == id; });
    return id == 0 || found == peers.end() ? nullptr : found->get();
}

NetPlayer* SessionData::FindPlayer(uint16_t player) const
{
    NetPeer* const peer = PeerOfPlayer(player);
    const int place = player & 3;
    return peer && place < peer->playerCount ? &peer->players[size_t(place)] : nullptr;
}

int SessionData::CountPlayers() const
{
    int count = 0;
    for (const auto& peer : peers)
        if (peer->state != PeerState::Gone)
            count += peer->playerCount;
    return count;
}

int SessionData::CountFreePlaces() const
{
    const int places = std::min({int(raceSettings.maxBikes), maxRiders, raceClasses[championship].maxRiders});
    return std::max(0, places - CountPlayers());
}

std::vector<SessionData::RosterEntry> SessionData::CollectRoster(int flags) const
{
    std::vector<RosterEntry> roster;
    for (const auto& peer : peers)
        if (peer->IsThere() && (flags & WithOwn || peer.get() != here))
            for (const NetPlayer& player : peer->Players())
                if (roster.size() < maxRiders && (flags & WithSpectators || !player.notRacing))
                    roster.push_back({peer.get(), &player});
    return roster;
}

bool SessionData::Rides(const NetPeer& peer) const
{
    return std::ranges::any_of(riders, [&](const NetRider& rider) { return rider.IsRiddenAt(peer); });
}

bool SessionData::HasResult(const NetPeer& peer) const
{
    return std::ranges::any_of(riders, [&](const NetRider& rider)
                               { return rider.IsRiddenAt(peer) && rider.result >= 0; });
}

bool SessionData::IsRaceOn() const
{
    return active && (IsRacing(host->state) || host->state == PeerState::EntersRace);
}

std::vector<const NetPeer*> SessionData::FindMissingRiders() const
{
    const auto comes = [&](const NetPeer& peer) {
        return peer.state == PeerState::EntersRace || (IsRaceOn() && peer.lobbyMark == 0 && !HasResult(peer));
    };
    std::vector<const NetPeer*> missing;
    for (const auto& peer : peers)
        if (peer.get() != here && peer->IsThere() && !IsRacing(peer->state) && comes(*peer) && Rides(*peer))
            missing.push_back(peer.get());
    return missing;
}

const NetPeer* SessionData::FindTimekeeper() const
{
    if (IsRaceOn())
        return host;
    const auto first = std::ranges::find_if(peers, [](const auto& peer) { return IsRacing(peer->state); });
    return first == peers.end() ? nullptr : first->get();
}

bool SessionData::IsQualifying() const
{
    return options.qualifyingLeg || options.scoring == uint8_t(Scoring::Qualify);
}

void SessionData::ResetScores()
{
    for (const auto& peer : peers)
        for (NetPlayer& player : peer->players)
            player.points = 0;
    scoresFrozen = true;
}

// Coming and going

NetPeer* SessionData::AddPeer()
{
    if (peers.size() >= maxPeers)
        return nullptr;
    NetPeer& peer = *peers.emplace_back(std::make_unique<NetPeer>());
    peer.address.port = gamePort;
    chat.Skip(peer.chat);
    return &peer;
}

void SessionData::SetPeerId(NetPeer& peer, uint16_t id)
{
    peer.id = id;
    for (size_t i = 0; i < peer.players.size(); ++i)
        peer.players[i].id = uint16_t((id & ~3) + i);
    std::ranges::sort(peers, {}, [](const auto& other) { return other->id; });
}

void SessionData::DropPeers(const std::function<bool(NetPeer&)>& isGone)
{
    constexpr size_t maxDeparted = 10;
    std::vector<const NetPeer*> gone;
    for (const auto& peer : peers)
        if (isGone(*peer))
            gone.push_back(peer.get());
    for (const NetPeer* const peer : gone)
        for (const NetPlayer& player : peer->Players())
        {
            std::erase_if(departed, [&](const NetPlayer& other) { return other.key == player.key; });
            if (player.name.empty())
                continue;
            departed.push_front(player);
            departed.front().announced =
                !player.announced; // nobody was told of a player who never really came
        }
    departed.resize(std::min(departed.size(), maxDeparted));
    std::erase_if(peers, [&](const auto& peer) { return std::ranges::find(gone, peer.get()) != gone.end(); });
}

// How a peer is described to the others

void SessionData::WritePeer(OutputPacket& packet, const NetPeer& peer)
{
    packet.Put(peer.id, uint8_t(peer.playerCount));
    WriteNetAddress(packet, peer.address);
    packet.Put(uint16_t(peer.bandwidth));
    for (const NetPlayer& player : peer.Players())
        player.WriteRecord(packet);
}

bool SessionData::ReadPeer(InputPacket& message, NetPeer& peer, bool isSender)
{
    const auto id = message.Get<uint16_t>();
    const int count = message.Get<uint8_t>();
    const NetAddress address = ReadNetAddress(message);
    const int bandwidth = message.Get<uint16_t>();
    if (id == 0 || id & 3 || count < 1 || count > maxPeerPlayers)
        return false;
    std::array<NetPlayer, maxPeerPlayers> players = peer.players;
    for (int i = 0; i < count; ++i)
        players[size_t(i)].ReadRecord(message);
    if (message.IsShort() || (hosting && (id != peer.id || count != peer.playerCount)))
        return false;

    if (hosting) // the host gives the colours, and nobody can hide from its lists
        for (size_t i = 0; i < players.size(); ++i)
        {
            players[i].colour = peer.players[i].colour;
            players[i].notRacing = peer.players[i].notRacing;
        }
    peer.players = players;
    peer.playerCount = count;
    peer.bandwidth = bandwidth;
    peer.address.alternate = address.alternate;
    if (!isSender)
        peer.address = address;
    for (const NetPlayer& player : peer.Players())
        std::erase_if(departed, [&](const NetPlayer& other) { return other.key == player.key; });
    SetPeerId(peer, id);
    return true;
}
