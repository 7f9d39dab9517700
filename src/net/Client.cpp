// The side of everybody but the host: what it needs of us, and what it says.

#include "net/Messages.h"
#include "net/NetTexts.h"
#include "net/Session.h"

#include <algorithm>
#include <utility>

void Session::Fail(TextId text)
{
    if (failure == NoText)
        failure = text;
    host->state = PeerState::Gone;
}

/// False when the host is lost.
bool Session::UpdateClient()
{
    constexpr int silenceLimit = 480, requestInterval = 60;
    if (host->state == PeerState::Gone)
    {
        Fail(here->state == PeerState::None ? textNoAnswer : textConnectionLost); // it no longer knows us
        return false;
    }
    const bool isAccepted = here->state != PeerState::None;
    if (++host->sinceHeard >= silenceLimit)
    {
        Goodbye(*host, GoAway);
        Fail(isAccepted ? textConnectionLost : textNoAnswer);
        return false;
    }
    if (!isAccepted)
    {
        if (host->sinceStatus > requestInterval)
            SendJoinRequest();
        return true;
    }

    const bool maySend = MaySend(*host);
    if (maySend && host->sinceMessage > 7)
        for (int i = 0; i < here->playerCount; ++i)
            if (std::exchange(here->players[size_t(i)].sendChoice, false))
            {
                Queue(*host, choices[size_t(i)]);
                host->sinceMessage = 0;
            }
    const bool lacksPeers = std::ranges::any_of(unknownPeers, [](uint16_t id) { return id != 0; });
    if ((reportVersions || lacksPeers) && maySend && host->sinceMessage > 7)
    {
        SizedOutputPacket<128> report;
        report.Put(VersionReport);
        report.Put(versions);
        for (uint16_t& id : unknownPeers)
            if (const uint16_t unknown = std::exchange(id, 0))
                report.Put(unknown);
        Queue(*host, report);
        reportVersions = false;
        host->sinceMessage = 0;
    }
    if ((maySend && host->sinceStatus > requestInterval) || sinceStateChange < 6)
        SendStatus();
    return true;
}

void Session::SendJoinRequest()
{
    SizedOutputPacket<32> request;
    request.Put(JoinRequest);
    request.Put<uint32_t>(1);
    request.Put(protocolVersion);
    request.Put(uint8_t(here->playerCount));
    request.Put<uint8_t>(0);
    WriteNetAddress(request, here->address);
    request.Put(uint8_t(championship));
    Queue(*host, request);
    host->sinceStatus = 0;
}

void Session::SendStatus()
{
    SizedOutputPacket<256> status;
    status.Put(PeerStatus);
    status.Put(PackStatus(*here));
    for (size_t i = 0; i < riders.size(); ++i)
    {
        const NetRider& rider = riders[i];
        if (rider.result >= 0 && ((rider.player & ~3) == here->id || Drives(*here, rider)))
            WriteWatched(status, int(i + resultIndexStep * (raceId % 3)), uint32_t(rider.result));
    }
    Queue(*host, status);
    host->sinceStatus = 0;
}

// What the host says

void Session::HandleClientMessage(int type, std::span<const uint8_t> bytes)
{
    if (here->state == PeerState::Gone || host->state == PeerState::Gone)
        return;
    InputPacket message(bytes.subspan(1));
    switch (type)
    {
    case 0:
    case 1:
    case 2:
    case 3:
    case 4:
    case 5:
    case 6:
    case RiderSettings:
        return ReadSlot(type, bytes);
    case JoinAccept:
        return ReceiveJoinAccept(message);
    case HostWelcome:
        return ReceiveHostWelcome(message);
    case PeerRecord:
        return ReceivePeerRecord(message);
    case SessionState:
        return ReceiveSessionState(message);
    case GoAway:
        host->state = PeerState::Gone;
        return;
    case SessionFull:
        return Fail(textGameFull);
    case Disconnected:
        return Fail(textDisconnected);
    case DisconnectedForGood:
        return Fail(textDisconnectedForGood);
    case HostLeaves:
        return Fail(textHostHasLeft);
    default:
        return;
    }
}

void Session::ReceiveJoinAccept(InputPacket& message)
{
    const auto id = message.Get<uint16_t>();
    const auto colours = message.Get<std::array<uint8_t, mostPeerPlayers>>();
    const NetAddress seen = ReadNetAddress(message);
    if (message.IsShort() || id == 0 || id & 3 || here->state != PeerState::None)
        return;
    SetPeerId(*here, id);
    for (size_t i = 0; i < colours.size(); ++i)
        here->players[i].colour = std::min(int(colours[i]), chatColourCount - 1);
    const std::vector<uint32_t> own = wire.OwnAddresses();
    publicAddress = std::ranges::find(own, seen.ip) == own.end() ? seen.ip : 0;

    SizedOutputPacket<longestDatagram> answer;
    answer.Put(JoinAnswer);
    WriteDescription(answer, *here);
    Queue(*host, answer);
}

void Session::ReceiveHostWelcome(InputPacket& message)
{
    const auto race = message.Get<uint32_t>();
    if (here->id == 0 || !ReadDescription(message, *host, true))
        return;
    if (here->state == PeerState::None)
    {
        offeredRace = race;
        here->state = host->state = PeerState::Menus;
    }
}

void Session::ReceivePeerRecord(InputPacket& message)
{
    InputPacket ahead = message;
    const auto id = ahead.Get<uint16_t>();
    if (id == here->id || id == host->id)
        return;
    NetPeer* const known = FindPeer(id);
    NetPeer* const peer = known ? known : AddPeer();
    if (peer && !ReadDescription(message, *peer, false) && !known)
        std::erase_if(peers, [&](const auto& other) { return other.get() == peer; });
}

void Session::ReceiveSessionState(InputPacket& message)
{
    const auto sum = message.Get<uint32_t>();
    std::array<uint32_t, mostPeerPlayers> known{};
    for (int i = 0; i < here->playerCount; ++i)
        known[size_t(i)] = message.Get<uint32_t>();
    if (message.IsShort())
        return;
    progress = {};
    if (message.Left() >= 3)
    {
        constexpr int timed = 255;
        const int laps = message.Get<uint8_t>();
        const int value = message.Get<uint16_t>();
        if (laps == timed)
            progress.seconds = value;
        else
            progress = {.progress = value, .laps = laps};
    }
    reportVersions |= sum > VersionSum();
    UpdateOwnChoices();
    for (int i = 0; i < here->playerCount; ++i)
        here->players[size_t(i)].sendChoice |= known[size_t(i)] < here->players[size_t(i)].choiceVersion;
}

/// A new version of each choice that has changed.
void Session::UpdateOwnChoices()
{
    for (int i = 0; i < here->playerCount; ++i)
    {
        NetPlayer& player = here->players[size_t(i)];
        player.choice = localPlayers[size_t(i)].choice;
        OutputPacket& packet = choices[size_t(i)];
        const size_t sizeBefore = packet.size;
        packet.Rewind();
        packet.Put(PlayerChoice);
        packet.Put(player.choiceVersion);
        packet.Put(uint8_t(i));
        player.choice.Write(packet);
        packet.Put<uint32_t>(0);
        if (packet.changed || packet.size != sizeBefore)
        {
            packet.position = 1;
            packet.Put(++player.choiceVersion);
            player.sendChoice = true;
        }
    }
}
