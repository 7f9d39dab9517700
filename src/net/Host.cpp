// The host's side: it lets machines in, gives each what it lacks, and takes what they say about themselves.

#include "core/Random.h"
#include "net/Messages.h"
#include "net/SessionSide.h"

#include <algorithm>
#include <utility>

class HostSide : public SessionSide
{
public:
    HostSide(const SessionParts& parts, uint32_t seed) : SessionSide(parts), random(seed)
    {
        LetIn(*session.here);
    }

    bool Update() override
    {
        settings.Write();
        session.progress = {};
        if (const RaceLink* const race = session.race; race && race->SecondsLeft() >= 0)
            session.progress.seconds = race->SecondsLeft();
        else if (race)
            session.progress = {.progress = race->Progress(), .laps = race->Laps()};
        grid.AssignDrivers(false);
        session.DropPeers([&](NetPeer& peer) { return &peer != session.here && !UpdatePeer(peer); });
        return true;
    }

    bool Take(NetPeer* peer, const platform::UdpAddress& from, int type,
              std::span<const uint8_t> bytes) override
    {
        if (!peer && type == JoinRequest && (peer = session.AddPeer()))
            peer->address = {from};
        if (!peer || peer->state == PeerState::Gone)
            return false;
        InputPacket message(bytes.subspan(1));
        if (type == JoinRequest)
            TakeJoinRequest(*peer, message);
        else if (type == JoinAnswer)
            TakeJoinAnswer(*peer, message);
        else if (type == GoAway)
        {
            peer->state = PeerState::Gone;
            if (session.selectedPeer == peer->id)
                session.selectedPeer = 0;
        }
        else if (peer->state == PeerState::None)
            return true;
        else if (type == VersionReport)
            settings.TakeReport(*peer, message);
        else if (type == PlayerChoice)
            TakeChoice(*peer, message);
        else if (type == PeerStatus)
            TakeStatusAndResults(*peer, message);
        return true;
    }

private:
    // A peer comes

    uint16_t NewId()
    {
        constexpr int backslash = 0x5C; ///< a question about the game begins with it
        constexpr int searcher = 0x100; ///< the call for games has this one
        for (;;)
        {
            const auto id = uint16_t(NextRandom(random) & 0xFFFC);
            if (id != 0 && id >> 8 != backslash && id != searcher && !session.FindPeer(id))
                return id;
        }
    }

    /// With the colours that the fewest others have.
    void LetIn(NetPeer& peer)
    {
        session.SetPeerId(peer, NewId());
        std::array<int, chatColourCount> uses{};
        for (const auto& other : session.peers)
            if (other.get() != &peer)
                for (const NetPlayer& player : other->Players())
                    ++uses[size_t(player.colour)];
        for (NetPlayer& player : peer.Players())
        {
            const auto rarest = std::min_element(uses.begin() + 1, uses.end()); // the first one is for nobody
            player.colour = int(rarest - uses.begin());
            ++*rarest;
        }
    }

    void TakeJoinRequest(NetPeer& peer, InputPacket& message)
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
            players > maxPeerPlayers || (isKnown && players != peer.playerCount))
        {
            peer.state = PeerState::Gone;
            return;
        }
        peer.address.alternate = address.alternate; // it is reached at the address it wrote from
        if (!isKnown)
        {
            if (wanted != session.championship)
                return traffic.Goodbye(peer, GoAway);
            if (players > session.CountFreePlaces())
                return traffic.Goodbye(peer, SessionFull);
            peer.playerCount = players;
            LetIn(peer);
        }
        SizedOutputPacket<32> accept;
        accept.Put(JoinAccept, peer.id);
        for (const NetPlayer& player : peer.players)
            accept.Put(uint8_t(player.colour));
        WriteNetAddress(accept, peer.address);
        traffic.Queue(peer, accept);
    }

    void TakeJoinAnswer(NetPeer& peer, InputPacket& message)
    {
        if (peer.playerCount == 0 || !session.ReadPeer(message, peer, true))
            return;
        if (peer.state == PeerState::None)
        {
            peer.state = PeerState::Menus;
            peer.lacks.fill(true);
        }
        SizedOutputPacket<longestDatagram> welcome;
        welcome.Put(HostWelcome,
                    session.raceId - session.IsRaceOn()); // so that the race that is on counts as a new one
        SessionData::WritePeer(welcome, *session.here);
        traffic.Queue(peer, welcome);
    }

    // What it lacks

    /// False when the peer is gone.
    bool UpdatePeer(NetPeer& peer)
    {
        constexpr int silenceLimit = 720;
        if (peer.state == PeerState::Gone)
            return false;
        if (peer.disconnect)
        {
            traffic.Goodbye(peer, Disconnected);
            return true;
        }
        if (++peer.sinceHeard >= silenceLimit)
            return false;
        if (peer.state == PeerState::None)
            return true;

        const bool maySend = traffic.MaySend(peer);
        if (maySend && peer.sinceMessage > 7)
            SendWantedPeer(peer);
        settings.SendMissing(peer, maySend);
        if (maySend && peer.sinceStatus > 60)
            SendState(peer);
        return true;
    }

    /// Describes one of the machines that this one has asked about.
    void SendWantedPeer(NetPeer& peer)
    {
        const auto wanted = std::ranges::find_if(peer.wantedPeers, [](uint16_t id) { return id != 0; });
        if (wanted == peer.wantedPeers.end())
            return;
        const NetPeer* const other = session.FindPeer(std::exchange(*wanted, 0));
        if (other && other != &peer && other != session.here && other->playerCount > 0)
        {
            SizedOutputPacket<longestDatagram> record;
            record.Put(PeerRecord);
            SessionData::WritePeer(record, *other);
            traffic.Queue(peer, record);
        }
        peer.sinceMessage = 0;
    }

    void SendState(NetPeer& peer)
    {
        SizedOutputPacket<64> message;
        message.Put(SessionState, settings.VersionSum());
        for (const NetPlayer& player : peer.Players())
            message.Put(player.choiceVersion);
        const SessionData::Progress& now = session.progress;
        const bool isTimed = now.progress < 0;
        if ((!IsRacing(peer.state) || peer.lobbyMark != 0) && (!isTimed || now.seconds >= 0))
            message.Put(uint8_t(isTimed ? 255 : now.laps), uint16_t(isTimed ? now.seconds : now.progress));
        traffic.Queue(peer, message);
        peer.sinceStatus = 0;
    }

    // What it says

    static void TakeChoice(NetPeer& peer, InputPacket& message)
    {
        const auto version = message.Get<uint32_t>();
        const size_t place = message.Get<uint8_t>();
        NetRiderChoice choice;
        choice.Read(message);
        message.Get<uint32_t>(); // carried, and read by nobody
        if (message.IsShort() || place >= peer.Players().size() ||
            version < peer.players[place].choiceVersion)
            return;
        peer.players[place].choice = choice;
        peer.players[place].choiceVersion = version;
    }

    void TakeStatusAndResults(NetPeer& peer, InputPacket& message)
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
            if (uint32_t(index) / resultIndexStep != session.raceId % 3 || place >= session.riders.size())
                continue;
            NetRider& rider = session.riders[place];
            if (rider.IsDrivenBy(peer)) // a player who is back in the lobby only repeats old news
                grid.TakeResult(rider, int32_t(value));
        }
    }

    /// Draws the numbers of those who join. Using its number proves that a machine hears us, so it must not follow from
    /// the host's, which anybody may know: a few datagrams with a forged address would send a whole race there.
    uint64_t random;
};

std::unique_ptr<SessionSide> MakeHost(const SessionParts& parts, uint32_t seed)
{
    return std::make_unique<HostSide>(parts, seed);
}
