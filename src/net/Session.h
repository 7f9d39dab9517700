#pragma once
// Machines that play together. Each is a peer with up to four players; one of them hosts: it knows who is there, what is
// ridden, and who rides which bike, and tells the others. Players of one machine who share its screen are a session too,
// of a single peer.
//
//     Wire.h           what carries datagrams
//     Packets.h        messages as bytes
//     Datagrams.h      several messages in one datagram
//     Players.h        players, riders and bikes
//     SharedSettings   what the host tells all others, in versions
//     Host, Client     the two sides of a session
//     RiderStates      where the bikes are
//     Grid             who starts, who drives, who has won
//     RaceLink.h       what a session needs of the race
//     Lan.h            finding sessions of the local network
//     NetGame.h        the session of this program
//
// Rules of the house:
// - Whatever comes from outside is checked where it is read, and acts only when its message was read whole.
// - A session knows no picture, no page and no global: a test runs many of them at once. Pages watch it.
// - Time is counted in polls, 60 a second.

#include "core/Texts.h"
#include "gamedata/SessionOptions.h"
#include "net/Datagrams.h"
#include "net/Players.h"
#include "net/RaceLink.h"
#include "net/Wire.h"

#include <deque>
#include <memory>

/// What a machine is doing. The numbers travel.
enum class PeerState : uint8_t
{
    None, ///< not accepted yet
    Lobby,
    Menus,
    EntersRace,
    BeforeStart,
    Rides,
    PageInRace, ///< its players look at a page
    Monitor,    ///< of a qualifying
    Finished,
    Loading, ///< and no race follows
    Gone
};
constexpr bool IsRacing(PeerState state)
{
    return state >= PeerState::BeforeStart && state <= PeerState::Finished;
}

constexpr int mostPeers = 23, mostRiders = 16;
constexpr int silentFor = 3600; ///< polls: where counters start, so that everything is due

/// Where the host keeps what it tells all others: SharedSettings.cpp.
enum Slot
{
    OptionsSlot = 1,
    RosterSlot,
    DriversSlot = 4,
    ResultsSlot,
    PointsSlot,
    FirstRiderSlot
};
constexpr int sharedSlotCount = FirstRiderSlot + mostRiders;

struct NetPeer
{
    uint16_t id = 0; ///< a multiple of 4; 0: not known yet
    PeerState state = PeerState::None;
    bool spectates = false; ///< its players get no bikes in the next race
    int lobbyMark = 0;      ///< 3: it is the selected peer, else `spectates`
    int playerCount = 0;
    std::array<NetPlayer, mostPeerPlayers> players;
    NetAddress address;
    int bandwidth = 64; ///< kilobits a second
    int sendInterval = 2;

    // Counted in polls

    int sinceHeard = 0;
    int sinceMessage = silentFor; ///< of the kinds that must not crowd a datagram
    int sinceStatus = silentFor;  ///< sent, or a request to join

    // What it lacks, on the host

    std::array<bool, sharedSlotCount> lacks{};
    std::array<uint16_t, 4> wantedPeers{};
    bool disconnect = false; ///< asked for on this machine

    // Rider states, on the race's clock

    std::optional<int> lastSent, lastReceived;

    // Chat: numbers of lines

    uint32_t confirmedLine = 0, receivedLine = 0;

    DatagramBuilder outgoing;
    bool IsThere() const { return state != PeerState::None && state != PeerState::Gone; }
};

/// A place on the grid.
struct NetRider
{
    uint16_t player = 0; ///< id of the player who rides; 0 for a computer rider
    uint16_t driver = 0; ///< whose machine simulates the bike
    bool isComputer = false;
    int colour = 0;
    int32_t result = -1; ///< ticks or points, by the race's scoring; -1 none yet
    bool isFinal = false;
    uint32_t points = 0; ///< given for this race
    NetRiderChoice choice{};
};

/// A line that players read: what somebody says, or what has happened.
struct SessionLine
{
    std::string sender; ///< empty: nobody says it
    Colour colour;
    std::string text;
    int poll = 0; ///< in which it came
};

class Session
{
public:
    enum class Kind
    {
        SplitScreen,
        Lan
    };
    /// `seed` sets this session's numbers apart from those of the one before.
    Session(Kind kind, SessionOptions& options, Wire& wire, uint32_t seed = 1);
    ~Session();

    /// One of them comes first. `championship` is the class that is ridden.
    void Host(int championship, std::vector<LocalPlayer> players);
    void Join(const platform::UdpAddress& host, int championship, std::vector<LocalPlayer> players);
    /// 60 times a second. `here` is what the others learn of this machine.
    void Poll(PeerState here);
    /// Tells the others. The session has ended then.
    void Leave();

    // Asked for by players

    void Say(const std::string& line);
    void Disconnect(uint16_t peer);
    /// Nobody: 0. The selected peer comments on the race instead of riding.
    void Select(uint16_t peer);
    /// The host begins the next race, with everybody who is there.
    void StartRace();
    /// After a race, on the host: the next one is due.
    void AdvanceSeries();
    void ResetScores();
    /// After the race's set-up: the clock begins anew.
    void EnterRace(RaceLink& link);
    void LeaveRace() { race = nullptr; }

    // A line for the players of this machine only
    void Notice(const std::string& text);
    void Notice(TextId text, const std::string& name = {});

    // What pages ask

    /// The next race, or the one that is on, is a leg that decides a grid.
    bool IsQualifying() const;
    NetPeer* FindPeer(uint16_t id) const;
    NetPeer* PeerOfPlayer(uint16_t player) const { return FindPeer(player & ~3); }
    NetPlayer* FindPlayer(uint16_t player) const;
    int CountPlayers() const;
    int CountFreePlaces() const;
    struct RosterEntry
    {
        const NetPeer* peer = nullptr;
        const NetPlayer* player = nullptr;
    };
    enum RosterFlag
    {
        WithSpectators = 1, ///< and others who don't race
        WithOwn = 2
    };
    std::vector<RosterEntry> CollectRoster(int flags) const;
    /// Other machines whose players ride in this race, but are not on the grid yet.
    std::vector<const NetPeer*> FindMissingRiders() const;

    const Kind kind;
    SessionOptions& options;
    int championship = 0;
    bool active = false, hosting = false;
    std::vector<std::unique_ptr<NetPeer>> peers; ///< by id, the lowest first
    NetPeer *here = nullptr, *host = nullptr;    ///< the same one on the host
    std::vector<LocalPlayer> localPlayers;
    uint16_t selectedPeer = 0;
    std::deque<NetPlayer> departed; ///< the newest first
    /// Why the session has ended by itself.
    TextId failure = NoText;

    // The race that is prepared or ridden

    uint32_t raceId = 0; ///< 0: none yet
    std::vector<NetRider> riders;
    std::vector<uint16_t> spectators; ///< peers
    uint16_t selectedRider = 0;       ///< the peer who comments
    bool scoresFrozen = false;
    /// A race waits for this machine's players.
    enum class Call
    {
        None,
        Ask,
        Start
    } call = Call::None;
    void Answer(bool comes);
    bool hasAnswered = false;   ///< they want to, whatever page they are on
    bool declined = false;      ///< the race that is on; they may still come
    bool mustLeaveRace = false; ///< the others begin the next one

    struct Progress ///< of the race that is on, for those who wait
    {
        int seconds = -1;  ///< left
        int progress = -1; ///< of the leader, in hundredths of laps
        int laps = 0;
    } progress;

    /// Takes what asks about the game rather than playing it (Reporting.h).
    std::function<void(std::span<const uint8_t>, const platform::UdpAddress&)> answerQuestion;

    std::deque<SessionLine> lines; ///< the last 30
    uint32_t lineCount = 0;        ///< ever
    /// Of the newest one, in polls.
    int LineAge() const { return lines.empty() ? silentFor : polls - lines.back().poll; }

private:
    // Session.cpp
    void Reset(bool asHost, std::vector<LocalPlayer> players);
    NetPeer* AddPeer();
    void DropPeer(NetPeer& peer);
    uint16_t NewPeerId();
    void SetPeerId(NetPeer& peer, uint16_t id);
    void UpdateLocalPeer(PeerState state);
    void Goodbye(NetPeer& peer, int reason);
    void ComputeSendIntervals();
    void PostNotices();
    void AddLine(const SessionLine& line);

    // Traffic.cpp
    void ReceiveAll();
    void Receive(std::span<const uint8_t> datagram, const platform::UdpAddress& from);
    NetPeer* FindSender(uint16_t id, const platform::UdpAddress& from);
    bool Dispatch(NetPeer* peer, const platform::UdpAddress& from, int type,
                  std::span<const uint8_t> message);
    bool MayAnswer(int pause);
    void AnswerFind(const platform::UdpAddress& from);
    void AnswerQuery(const platform::UdpAddress& from);
    void SendTo(const NetAddress& to, std::span<const uint8_t> datagram);
    void Queue(NetPeer& peer, const OutputPacket& message);
    void Flush(NetPeer& peer);
    bool MaySend(const NetPeer& peer) const;
    void WriteDescription(OutputPacket& packet, const NetPeer& peer) const;
    bool ReadDescription(InputPacket& message, NetPeer& peer, bool isSender);
    void SendChat(NetPeer& peer);
    void ReceiveChat(NetPeer& peer, InputPacket message);

    // Host.cpp
    void UpdateHost();
    bool UpdatePeer(NetPeer& peer);
    void SendWantedPeer(NetPeer& peer);
    void SendLackingSlots(NetPeer& peer, bool maySend);
    bool HandleHostMessage(NetPeer& peer, int type, InputPacket message);
    void ReceiveJoinRequest(NetPeer& peer, InputPacket& message);
    void ReceiveJoinAnswer(NetPeer& peer, InputPacket& message);
    void ReceiveVersionReport(NetPeer& peer, InputPacket& message);
    void ReceivePlayerChoice(NetPeer& peer, InputPacket& message);
    void ReceivePeerStatus(NetPeer& peer, InputPacket& message);
    void SendSessionState(NetPeer& peer);
    void AssignColours(NetPeer& peer);

    // Client.cpp
    bool UpdateClient();
    void Fail(TextId text);
    void HandleClientMessage(int type, std::span<const uint8_t> bytes);
    void SendJoinRequest();
    void SendStatus();
    void ReceiveJoinAccept(InputPacket& message);
    void ReceiveHostWelcome(InputPacket& message);
    void ReceivePeerRecord(InputPacket& message);
    void ReceiveSessionState(InputPacket& message);
    void UpdateOwnChoices();

    // SharedSettings.cpp
    void UpdateSharedSettings();
    void WriteSlot(int slot);
    void WriteSlotContent(int slot, OutputPacket& packet) const;
    void WriteRider(int rider, OutputPacket& packet) const;
    void ReadSlot(int type, std::span<const uint8_t> bytes);
    bool ReadSlotContent(int slot, InputPacket& message);
    bool ReadRoster(InputPacket& message);
    bool ReadRider(int rider, InputPacket& message);
    uint32_t VersionSum() const;
    bool TakeNewRace();
    void CheckForRace();

    // Grid.cpp
    bool Rides(const NetPeer& peer) const; ///< one of its players
    void AddComputerRiders();
    void OrderGrid(const std::vector<NetRider>& last, bool fastIsFirst);
    void AssignDrivers(bool forced);
    void UpdateOwnResults();
    void SetResult(NetRider& rider, int32_t result, bool isOwn);
    void AwardPoints();
    bool Drives(const NetPeer& peer, const NetRider& rider) const { return (rider.driver & ~3) == peer.id; }

    // RiderStates.cpp
    void SendRiderStates();
    void ReceiveRiderStates(NetPeer& peer, InputPacket message);

    Wire& wire;
    RaceLink* race = nullptr; ///< while this machine rides
    /// Draws the peers' numbers. Who joins proves by his own that he hears us. If it followed from the host's, which all may
    /// know, a few datagrams with another's address on them would bring him a whole race.
    uint64_t random;
    uint32_t publicAddress = 0; ///< by which others reach this machine, when it is not its own
    int polls = 0;
    int nextAnswer = -silentFor; ///< the poll from which one is allowed
    int sinceStateChange = silentFor;
    int sinceRiderStates = silentFor;
    int sendInterval = 2;
    PeerState lastState = PeerState::None;
    uint16_t lastSelected = 0;

    std::array<SizedOutputPacket<768>, sharedSlotCount> slots; ///< as they were sent last
    std::array<uint32_t, sharedSlotCount> versions{};
    std::array<uint16_t, 4> unknownPeers{};
    bool reportVersions = false;
    std::array<SizedOutputPacket<768>, mostPeerPlayers> choices; ///< of this machine's players

    /// What a client has heard of the next race.
    struct RiderNews
    {
        bool isKnown = false, isRidden = false;
        uint32_t race = 0, settingsVersion = 0;
        uint16_t spectator = 0, selected = 0;
        NetRider rider{};
    };
    std::array<RiderNews, mostRiders> news;
    uint32_t raceSettingsVersion = 0;
    uint32_t offeredRace = 0;
    bool driversPending = false;
    uint8_t lastScoring = 0; ///< of the last race

    std::deque<std::string> chat; ///< the last lines of this machine
    uint32_t chatCount = 0;
    std::vector<BikeWatch> watches;
};
