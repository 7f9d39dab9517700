// The host's side: it lets machines in, gives each what it lacks, and takes what they say of themselves.

#include "net/Messages.h"
#include "net/Session.h"

#include <algorithm>
#include <utility>

void Session::UpdateHost()
{
    UpdateSharedSettings();
    AssignDrivers(false);
    std::vector<NetPeer*> gone;
    for (const auto& peer : peers)
        if (peer.get() != here && !UpdatePeer(*peer))
            gone.push_back(peer.get());
    for (NetPeer* const peer : gone)
        DropPeer(*peer);
}

/// False when the peer is gone.
bool Session::UpdatePeer(NetPeer& peer)
{
    constexpr int silenceLimit = 720;
    if (peer.state == PeerState::Gone)
        return false;
    if (peer.disconnect)
    {
        Goodbye(peer, Disconnected);
        return true;
    }
    if (++peer.sinceHeard >= silenceLimit)
        return false;
    if (peer.state == PeerState::None)
        return true;

    const bool maySend = MaySend(peer);
    if (maySend && peer.sinceMessage > 7)
        SendWantedPeer(peer);
    SendLackingSlots(peer, maySend);
    if (maySend && peer.sinceStatus > 60)
    {
        SendSessionState(peer);
        peer.sinceStatus = 0;
    }
    return true;
}

/// Describes one of the machines that this one has asked about.
void Session::SendWantedPeer(NetPeer& peer)
{
    const auto wanted = std::ranges::find_if(peer.wantedPeers, [](uint16_t id) { return id != 0; });
    if (wanted == peer.wantedPeers.end())
        return;
    const NetPeer* const other = FindPeer(std::exchange(*wanted, 0));
    if (other && other != &peer && other != here && other->playerCount > 0)
    {
        SizedOutputPacket<longestDatagram> record;
        record.Put(PeerRecord);
        WriteDescription(record, *other);
        Queue(peer, record);
    }
    peer.sinceMessage = 0;
}

/// Riders are more urgent than what they ride for.
void Session::SendLackingSlots(NetPeer& peer, bool maySend)
{
    static constexpr std::array order = []
    {
        std::array<int, sharedSlotCount> slotOrder{0, OptionsSlot, RosterSlot, 3};
        for (int rider = 0; rider < mostRiders; ++rider)
            slotOrder[size_t(DriversSlot + rider)] = FirstRiderSlot + rider;
        for (int slot = DriversSlot; slot < FirstRiderSlot; ++slot)
            slotOrder[size_t(slot + mostRiders)] = slot;
        return slotOrder;
    }();
    for (const int slot : order)
    {
        const bool isDue = slot >= FirstRiderSlot ? peer.sinceMessage > 3 : maySend && peer.sinceMessage > 7;
        if (peer.lacks[size_t(slot)] && (isDue || (slot == RosterSlot && sinceStateChange < 6)))
        {
            Queue(peer, slots[size_t(slot)]);
            peer.lacks[size_t(slot)] = false;
            peer.sinceMessage = 0;
        }
    }
}

void Session::SendSessionState(NetPeer& peer)
{
    SizedOutputPacket<64> message;
    message.Put(SessionState);
    message.Put(VersionSum());
    for (int i = 0; i < peer.playerCount; ++i)
        message.Put(peer.players[size_t(i)].choiceVersion);
    if (!IsRacing(peer.state) || peer.lobbyMark != 0)
    {
        if (progress.progress >= 0)
        {
            message.Put(uint8_t(progress.laps));
            message.Put(uint16_t(progress.progress));
        }
        else if (progress.seconds >= 0)
        {
            message.Put(uint8_t(255));
            message.Put(uint16_t(progress.seconds));
        }
    }
    Queue(peer, message);
}

/// The colours that the fewest others have.
void Session::AssignColours(NetPeer& peer)
{
    std::array<int, chatColourCount> uses{};
    for (const auto& other : peers)
        for (int i = 0; i < other->playerCount && other.get() != &peer; ++i)
            ++uses[size_t(other->players[size_t(i)].colour)];
    for (int i = 0; i < peer.playerCount; ++i)
    {
        const auto rarest = std::min_element(uses.begin() + 1, uses.end()); // the first one is for nobody
        peer.players[size_t(i)].colour = int(rarest - uses.begin());
        ++*rarest;
    }
}

// What comes from the others

/// False when the sender has no business here.
bool Session::HandleHostMessage(NetPeer& peer, int type, InputPacket message)
{
    if (peer.state == PeerState::Gone)
        return false;
    if (type == JoinRequest)
        ReceiveJoinRequest(peer, message);
    else if (type == JoinAnswer)
        ReceiveJoinAnswer(peer, message);
    else if (type == GoAway)
    {
        peer.state = PeerState::Gone;
        if (selectedPeer == peer.id)
            selectedPeer = 0;
    }
    else if (peer.state == PeerState::None)
        return true;
    else if (type == VersionReport)
        ReceiveVersionReport(peer, message);
    else if (type == PlayerChoice)
        ReceivePlayerChoice(peer, message);
    else if (type == PeerStatus)
        ReceivePeerStatus(peer, message);
    return true;
}

void Session::ReceiveJoinRequest(NetPeer& peer, InputPacket& message)
{
    constexpr uint32_t wantsToPlay = 1;
    const auto kind = message.Get<uint32_t>();
    const auto version = message.Get<uint16_t>();
    const int players = message.Get<uint8_t>();
    message.Get<uint8_t>();
    const NetAddress address = ReadNetAddress(message);
    const int wanted = message.Get<uint8_t>();
    const bool isKnown = peer.playerCount > 0;
    if (message.IsShort() || kind != wantsToPlay || version != protocolVersion || players < 1 ||
        players > mostPeerPlayers || (isKnown && players != peer.playerCount))
    {
        peer.state = PeerState::Gone;
        return;
    }
    peer.address.alternate = address.alternate; // it is reached where it wrote from
    if (!isKnown)
    {
        if (wanted != championship)
            return Goodbye(peer, GoAway);
        if (players > CountFreePlaces())
            return Goodbye(peer, SessionFull);
        peer.playerCount = players;
        SetPeerId(peer, NewPeerId());
        AssignColours(peer);
    }
    SizedOutputPacket<32> accept;
    accept.Put(JoinAccept);
    accept.Put(peer.id);
    for (const NetPlayer& player : peer.players)
        accept.Put(uint8_t(player.colour));
    WriteNetAddress(accept, peer.address);
    Queue(peer, accept);
}

void Session::ReceiveJoinAnswer(NetPeer& peer, InputPacket& message)
{
    if (peer.playerCount == 0 || !ReadDescription(message, peer, true))
        return;
    if (peer.state == PeerState::None)
    {
        peer.state = PeerState::Menus;
        peer.lacks.fill(true);
    }
    const bool isRacing = IsRacing(here->state) || here->state == PeerState::EntersRace;
    SizedOutputPacket<longestDatagram> welcome;
    welcome.Put(HostWelcome);
    welcome.Put(raceId - isRacing); // so that the race that is on counts as a new one
    WriteDescription(welcome, *here);
    Queue(peer, welcome);
}

void Session::ReceiveVersionReport(NetPeer& peer, InputPacket& message)
{
    const auto known = message.Get<std::array<uint32_t, sharedSlotCount>>();
    if (message.IsShort())
        return;
    for (size_t slot = 0; slot < known.size(); ++slot)
        peer.lacks[slot] |= known[slot] < versions[slot];
    for (uint16_t& id : peer.wantedPeers)
        id = message.Left() >= sizeof id ? message.Get<uint16_t>() : 0;
}

void Session::ReceivePlayerChoice(NetPeer& peer, InputPacket& message)
{
    const auto version = message.Get<uint32_t>();
    const int place = message.Get<uint8_t>();
    NetRiderChoice choice;
    choice.Read(message);
    message.Get<uint32_t>(); // carried, and read by nobody
    if (message.IsShort() || place >= peer.playerCount)
        return;
    NetPlayer& player = peer.players[size_t(place)];
    if (version < player.choiceVersion)
        return;
    player.choice = choice;
    player.choiceVersion = version;
}

void Session::ReceivePeerStatus(NetPeer& peer, InputPacket& message)
{
    const auto status = message.Get<uint16_t>();
    if (message.IsShort())
        return;
    TakeStatus(peer, status);
    while (message.Left() > 0)
    {
        const auto [index, value] = ReadWatched(message);
        if (message.IsShort())
            return;
        const size_t place = size_t(index) % resultIndexStep;
        if (uint32_t(index) / resultIndexStep != raceId % 3 || place >= riders.size())
            continue;
        NetRider& rider = riders[place];
        if ((rider.player & ~3) == peer.id || Drives(peer, rider))
            SetResult(rider, int32_t(value), false);
    }
}
