#pragma once
// What all machines of a session know: who is there, and who rides. The host decides it, the others hold what they have
// heard. Nothing here sends.

#include "core/Texts.h"
#include "gamedata/SessionOptions.h"
#include "net/Chat.h"
#include "net/Datagrams.h"
#include "net/Players.h"
#include "net/RaceLink.h"
#include "net/Wire.h"

#include <deque>
#include <memory>
#include <optional>

/// What a machine is doing. The numbers are part of the protocol.
enum class PeerState : uint8_t
{
    None, ///< not accepted yet
    Lobby,
    Menus,
    EntersRace,
    BeforeStart,
    Rides,
    PageInRace, ///< its players look at a page
    Monitor,    ///< in qualifying
    Finished,
    Loading, ///< and no race follows
    Gone
};
constexpr bool IsRacing(PeerState state)
{
    return state >= PeerState::BeforeStart && state <= PeerState::Finished;
}

constexpr int maxPeers = 23, maxRiders = 16;
constexpr int longAgo = 3600; ///< polls: where counters start, so that everything is due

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
constexpr int sharedSlotCount = FirstRiderSlot + maxRiders;

struct NetPeer
{
    uint16_t id = 0; ///< a multiple of 4; 0: not known yet
    PeerState state = PeerState::None;
    bool spectates = false; ///< its players get no bikes in the next race
    int lobbyMark = 0;      ///< 3: it is the selected peer; 1: its players stay away from the race that is on
    int playerCount = 0;
    std::array<NetPlayer, maxPeerPlayers> players;
    NetAddress address;
    int bandwidth = 64; ///< kilobits a second
    int sendInterval = 2;

    // Counted in polls

    int sinceHeard = 0;
    int sinceMessage = longAgo; ///< of the kinds that must not crowd a datagram
    int sinceStatus = longAgo;  ///< sent, or a request to join

    // What it lacks, on the host

    std::array<bool, sharedSlotCount> lacks{};
    std::array<uint16_t, 4> wantedPeers{};
    bool disconnect = false; ///< asked for on this machine

    // Rider states, on the race's clock

    std::optional<int> lastSent, lastReceived;

    Chat::Progress chat;
    DatagramBuilder outgoing;
    bool IsThere() const { return state != PeerState::None && state != PeerState::Gone; }
    std::span<NetPlayer> Players() { return {players.data(), size_t(playerCount)}; }
    std::span<const NetPlayer> Players() const { return {players.data(), size_t(playerCount)}; }
};

/// A place on the grid.
struct NetRider
{
    uint16_t player = 0; ///< id of the player who rides; 0 for a computer rider
    uint16_t driver = 0; ///< whose machine simulates the bike
    bool isComputer = false;
    int colour = 0;
    int32_t result = -1; ///< ticks or points, by the race's scoring; -1 none yet
    uint32_t points = 0; ///< given for this race
    NetRiderChoice choice{};

    bool IsRiddenAt(const NetPeer& peer) const { return player != 0 && (player & ~3) == peer.id; }
    bool IsDrivenBy(const NetPeer& peer) const { return (driver & ~3) == peer.id; }
};

struct SessionData
{
    explicit SessionData(SessionOptions& options) : options(options) {}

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

    bool Rides(const NetPeer& peer) const;     ///< one of its players
    bool HasResult(const NetPeer& peer) const; ///< one of its players, in this race
    /// The host is in the race, or on the way to it. Others may join until the host comes back and turns to the next
    /// one.
    bool IsRaceOn() const;
    /// This machine's players stay away from the race that is on, or have left it without a result; they may still
    /// come.
    bool HasDeclined() const { return declinedRace == raceId && IsRaceOn() && !HasResult(*here); }
    /// Other machines that the grid waits for, except in qualifying: their players ride in this race, and are on their
    /// way or may still come.
    std::vector<const NetPeer*> FindMissingRiders() const;
    /// Whose clock the race goes by: the host's, and once the host has left, that of the first who is there. Null:
    /// nobody's.
    const NetPeer* FindTimekeeper() const;
    /// The next race, or the one that is on, is a leg that decides a grid.
    bool IsQualifying() const;
    void ResetScores();

    // For the session itself

    /// Null when there are too many.
    NetPeer* AddPeer();
    void SetPeerId(NetPeer& peer, uint16_t id);
    /// Its players are remembered among those who have left.
    void DropPeers(const std::function<bool(NetPeer&)>& isGone);
    /// A peer as it is described to the others.
    static void WritePeer(OutputPacket& packet, const NetPeer& peer);
    /// `isSender`: the peer's address is already known, better than the peer knows it itself.
    bool ReadPeer(InputPacket& message, NetPeer& peer, bool isSender);

    SessionOptions& options;
    int championship = 0;
    bool active = false, hosting = false;
    std::vector<std::unique_ptr<NetPeer>> peers; ///< by id, the lowest first
    NetPeer *here = nullptr, *host = nullptr;    ///< the same one on the host
    std::vector<LocalPlayer> localPlayers; ///< the same to the end: whoever signs out ends the session first
    uint16_t selectedPeer = 0;             ///< comments on the race instead of riding; 0: nobody
    std::deque<NetPlayer> departed;        ///< the newest first
    Chat chat;
    TextId failure = NoText; ///< why the session has ended by itself

    // The race that is prepared or ridden

    uint32_t raceId = 0; ///< 0: none yet
    std::optional<uint32_t> declinedRace;
    std::vector<NetRider> riders;
    std::vector<uint16_t> spectators; ///< peers
    uint16_t selectedRider = 0;       ///< the peer who comments
    bool scoresFrozen = false;        ///< it gives no points
    uint32_t offeredRace = 0;         ///< the last one that this machine's players were called to
    RaceLink* race = nullptr;         ///< while this machine rides
    struct Progress                   ///< of the race that is on, for those who wait
    {
        int seconds = -1;  ///< left
        int progress = -1; ///< of the leader, in hundredths of laps
        int laps = 0;
    } progress;
};
