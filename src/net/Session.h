#pragma once
// Machines that play together. Each is a peer with up to four players; one of them hosts: it decides who is there, what
// is ridden, and who rides which bike, and tells the others. Players of one machine who share its screen are a session
// too, of a single peer.
//
// After Host() or Join() comes Poll(), again and again. StartRace() on the host fills the grid, and `call` says on
// every machine that a race waits; its pages set it up and EnterRace(). Back from it, LeaveRace(), and the host's
// AdvanceSeries() turns to the next one. It ends with Leave(), or by itself: then `failure` says why.
//
// In a poll a machine first hears the others, then tells each what it lacks, where the bikes are that it drives, and
// what its players say:
//
//     SessionData.h      who is there, and who rides
//     SessionSide.h      what the host does, and what its guests do
//     SharedSettings.h   what the host tells all others, in versions
//     Grid.h             who starts, who drives, who has won
//     RiderStates.h      where the bikes are
//     Chat.h             what players say
//     Traffic.h          messages on their way to the others (below it Wire.h, Datagrams.h, Packets.h)
//     RaceLink.h         what a session needs from the race
//     Lan.h, Reporting.h whoever looks for sessions, or asks about one
//     NetGame.h          the session of this program
//
// Rules of the house:
// - Whatever comes from outside is checked where it is read, and acts only when its message was read whole.
// - A session knows no picture, no page and no global: a test runs many of them at once. Pages watch it.
// - Time is counted in polls, 60 a second.

#include "net/RiderStates.h"
#include "net/SessionSide.h"

/// A line that players read: what somebody says, or what has happened.
struct SessionLine
{
    std::string sender; ///< empty: nobody says it
    Colour colour;
    std::string text;
    int poll = 0; ///< in which it came
};

class Session : public SessionData
{
public:
    enum class Kind
    {
        SplitScreen,
        Lan
    };
    /// `seed` makes this session's numbers differ from those of the one before.
    Session(Kind kind, SessionOptions& options, Wire& wire, uint32_t seed = 1)
        : SessionData(options), kind(kind), traffic(*this, wire), seed(seed)
    {
    }
    ~Session() { Leave(); }

    /// One of them comes first. `championship` is the class that is ridden.
    void Host(int championship, std::vector<LocalPlayer> players);
    void Join(const platform::UdpAddress& host, int championship, std::vector<LocalPlayer> players);
    /// 60 times a second. `here` is what the others learn about this machine.
    void Poll(PeerState here);
    /// Tells the others. The session has ended then.
    void Leave();

    // Asked for by players

    void Say(const std::string& line) { AddLine(chat.Say(line), &here->players[0]); }
    void Disconnect(uint16_t peer);
    /// Nobody: 0. The selected peer comments on the race instead of riding.
    void Select(uint16_t peer) { selectedPeer = peer; }
    /// The host begins the next race, with everybody who is there.
    void StartRace();
    /// After a race, on the host: the next one is due.
    void AdvanceSeries();
    /// After the race's set-up: the clock starts again.
    void EnterRace(RaceLink& link);
    /// From its start, with the same riders. Only possible in a session without other machines.
    void RestartRace() { grid.ForgetResults(); }
    void LeaveRace() { race = nullptr; }

    // A line for the players of this machine only
    void Notice(const std::string& text) { AddLine(text, nullptr); }
    void Notice(TextId text, const std::string& name = {});

    const Kind kind;
    /// Whoever has just joined still has the options of the last game.
    bool KnowsOptions() const { return hosting || settings.KnowsOptions(); }

    /// A race waits for this machine's players.
    enum class Call
    {
        None,
        Ask,
        Start
    } call = Call::None;
    void Answer(bool comes);
    bool hasAnswered = false;   ///< they want to, whatever page they are on
    bool mustLeaveRace = false; ///< the others begin the next one

    /// Takes what asks about the game rather than playing it (Reporting.h).
    std::function<void(std::span<const uint8_t>, const platform::UdpAddress&)> answerQuestion;

    std::deque<SessionLine> lines; ///< the last 30
    uint32_t lineCount = 0;        ///< ever
    uint32_t linesRead = 0;        ///< of them, by the players; pages keep count
    /// Of the newest one, in polls.
    int LineAge() const { return lines.empty() ? longAgo : polls - lines.back().poll; }

private:
    void Begin(int championship, std::vector<LocalPlayer> players);
    void UpdateLocalPeer(PeerState state);
    void ComputeSendIntervals();
    void PostNotices();
    void AddLine(const std::string& text, const NetPlayer* sender);
    void Receive(std::span<const uint8_t> datagram, const platform::UdpAddress& from);
    NetPeer* FindSender(uint16_t id, const platform::UdpAddress& from);
    bool Take(NetPeer* peer, const platform::UdpAddress& from, int type, std::span<const uint8_t> message);
    bool MayAnswer(int pause);
    void SendChat();
    void CheckForRace();

    Traffic traffic;
    RiderStates states;
    Grid grid{*this};
    SharedSettings settings{*this, traffic};
    std::unique_ptr<SessionSide> side;
    const uint32_t seed;
    int polls = 0;
    int nextAnswer = -longAgo; ///< the poll from which one is allowed
    PeerState lastState = PeerState::None;
    uint16_t lastSelected = 0;
};
