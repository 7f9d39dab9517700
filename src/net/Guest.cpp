// A guest's side: what it needs from the host, and what the host says.

#include "net/Messages.h"
#include "net/NetTexts.h"
#include "net/SessionSide.h"

#include <algorithm>
#include <utility>

class GuestSide : public SessionSide
{
public:
    using SessionSide::SessionSide;

    bool Update() override
    {
        constexpr int silenceLimit = 480, requestInterval = 60;
        const bool isAccepted = here.state != PeerState::None;
        if (host.state != PeerState::Gone && ++host.sinceHeard >= silenceLimit)
            traffic.Goodbye(host, GoAway);
        if (host.state == PeerState::Gone) // perhaps it no longer knows us
        {
            Fail(isAccepted ? textConnectionLost : textNoAnswer);
            return false;
        }
        if (!isAccepted)
        {
            if (host.sinceStatus > requestInterval)
                SendJoinRequest();
            return true;
        }
        const bool maySend = traffic.MaySend(host);
        if (maySend && host.sinceMessage > 7)
            SendChoices();
        settings.SendReport(maySend);
        if ((maySend && host.sinceStatus > requestInterval) || traffic.sinceStateChange < 6)
            SendStatus();
        return true;
    }

    bool Take(NetPeer* peer, const platform::UdpAddress& /*from*/, int type,
              std::span<const uint8_t> bytes) override
    {
        InputPacket message(bytes.subspan(1));
        if (peer != &host || here.state == PeerState::Gone || host.state == PeerState::Gone)
            return true;
        if (type <= RiderSettings)
            settings.Read(type, bytes);
        else if (type == JoinAccept)
            TakeAccept(message);
        else if (type == HostWelcome)
            TakeWelcome(message);
        else if (type == PeerRecord)
            TakePeerRecord(message);
        else if (type == SessionState)
            TakeState(message);
        else if (type == GoAway)
            host.state = PeerState::Gone;
        else if (type >= SessionFull && type <= HostLeaves)
        {
            static constexpr TextId reasons[] = {textGameFull, textDisconnected, textDisconnectedForGood,
                                                 textHostHasLeft};
            Fail(reasons[type - SessionFull]);
        }
        return true;
    }

private:
    void Fail(TextId text)
    {
        if (session.failure == NoText)
            session.failure = text;
        host.state = PeerState::Gone;
    }

    // Joining

    void SendJoinRequest()
    {
        SizedOutputPacket<32> request;
        request.Put(JoinRequest, uint32_t(1), protocolVersion, uint8_t(here.playerCount), uint8_t(0));
        WriteNetAddress(request, here.address);
        request.Put(uint8_t(session.championship));
        traffic.Queue(host, request);
        host.sinceStatus = 0;
    }

    void TakeAccept(InputPacket& message)
    {
        const auto id = message.Get<uint16_t>();
        const auto colours = message.Get<std::array<uint8_t, maxPeerPlayers>>();
        const NetAddress seen = ReadNetAddress(message);
        if (message.IsShort() || id == 0 || id & 3 || here.state != PeerState::None)
            return;
        session.SetPeerId(here, id);
        for (size_t i = 0; i < colours.size(); ++i)
            here.players[i].colour = std::min(int(colours[i]), chatColourCount - 1);
        const std::vector<uint32_t> own = traffic.wire.OwnAddresses();
        traffic.publicAddress = std::ranges::find(own, seen.ip) == own.end() ? seen.ip : 0;

        SizedOutputPacket<longestDatagram> answer;
        answer.Put(JoinAnswer);
        SessionData::WritePeer(answer, here);
        traffic.Queue(host, answer);
    }

    void TakeWelcome(InputPacket& message)
    {
        const auto race = message.Get<uint32_t>();
        if (here.id == 0 || !session.ReadPeer(message, host, true) || here.state != PeerState::None)
            return;
        session.offeredRace = race;
        here.state = host.state = PeerState::Menus;
    }

    void TakePeerRecord(InputPacket& message)
    {
        InputPacket ahead = message;
        const auto id = ahead.Get<uint16_t>();
        if (id == here.id || id == host.id)
            return;
        NetPeer* const known = session.FindPeer(id);
        NetPeer* const peer = known ? known : session.AddPeer();
        if (peer && !session.ReadPeer(message, *peer, false) && !known)
            std::erase_if(session.peers, [&](const auto& other) { return other.get() == peer; });
    }

    // What both know

    void SendStatus()
    {
        SizedOutputPacket<256> status;
        status.Put(PeerStatus, PackStatus(here));
        for (size_t i = 0; i < session.riders.size(); ++i)
            if (const NetRider& rider = session.riders[i];
                rider.result >= 0 && (rider.IsRiddenAt(here) || rider.IsDrivenBy(here)))
                WriteWatched(status, int(i + resultIndexStep * (session.raceId % 3)), uint32_t(rider.result));
        traffic.Queue(host, status);
        host.sinceStatus = 0;
    }

    void TakeState(InputPacket& message)
    {
        const auto sum = message.Get<uint32_t>();
        std::array<uint32_t, maxPeerPlayers> known{};
        for (int i = 0; i < here.playerCount; ++i)
            known[size_t(i)] = message.Get<uint32_t>();
        if (message.IsShort())
            return;
        session.progress = {};
        if (message.Left() >= 3)
        {
            constexpr int timed = 255;
            const int laps = message.Get<uint8_t>(), value = message.Get<uint16_t>();
            if (laps == timed)
                session.progress.seconds = value;
            else
                session.progress = {.progress = value, .laps = laps};
        }
        settings.isOutdated |= sum > settings.VersionSum();
        for (size_t i = 0; i < here.Players().size(); ++i)
        {
            NetPlayer& player = here.players[i];
            player.choice = session.localPlayers[i].choice;
            player.sendChoice |= WriteChoice(i) || known[i] < player.choiceVersion;
        }
    }

    // Rider and bike of each player

    /// False when it is the same as before, else it has a new version.
    bool WriteChoice(size_t place)
    {
        NetPlayer& player = here.players[place];
        OutputPacket& packet = choices[place];
        const size_t sizeBefore = packet.size;
        packet.Rewind();
        packet.Put(PlayerChoice, player.choiceVersion, uint8_t(place));
        player.choice.Write(packet);
        packet.Put<uint32_t>(0);
        if (!packet.changed && packet.size == sizeBefore)
            return false;
        packet.position = 1;
        packet.Put(++player.choiceVersion);
        return true;
    }

    void SendChoices()
    {
        for (size_t i = 0; i < here.Players().size(); ++i)
            if (std::exchange(here.players[i].sendChoice, false))
            {
                traffic.Queue(host, choices[i]);
                host.sinceMessage = 0;
            }
    }

    NetPeer &here = *session.here, &host = *session.host;
    std::array<SizedOutputPacket<768>, maxPeerPlayers> choices;
};

std::unique_ptr<SessionSide> MakeGuest(const SessionParts& parts)
{
    return std::make_unique<GuestSide>(parts);
}
