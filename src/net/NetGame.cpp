#include "net/NetGame.h"

#include "core/GameState.h"
#include "core/Random.h"
#include "gamedata/Profiles.h"
#include "net/NetTexts.h"
#include "net/Reporting.h"
#include "platform/Clock.h"
#include "race/Race.h"

#include <algorithm>
#include <random>

Session* session = nullptr;
static UdpWire wire;
static std::unique_ptr<Session> current; ///< sends its goodbye
static Reporter reporter{wire};
LanSearch lanSearch;
LanQuestion lanQuestion;

/// The same for a name in every session, and hardly ever the same for two.
static uint32_t KeyOf(std::string_view name)
{
    uint32_t key = 2166136261;
    for (const char c : name)
        key = (key ^ uint8_t(c)) * 16777619;
    return key;
}

static std::vector<LocalPlayer> ListLocalPlayers(int championship)
{
    std::vector<LocalPlayer> players;
    for (PlayerProfile* const profile : ActivePlayers())
        players.push_back({.name = profile->record.name,
                           .key = KeyOf(profile->record.name),
                           .rating = profile->record.career.rating,
                           .choice = BuildRiderChoice(*profile, championship)});
    return players;
}

static void MakeSession(Session::Kind kind)
{
    LeaveSession();
    // The game's own random numbers could be worked out by others.
    current = std::make_unique<Session>(kind, sessionOptions, wire, std::random_device()());
    session = current.get();
}

bool OpenNetwork(Line line)
{
    return wire.MayUse(Line::Game) && wire.MayUse(line);
}

void HostSession(Session::Kind kind, int championship)
{
    MakeSession(kind);
    session->Host(championship, ListLocalPlayers(championship));
}

void JoinSession(const platform::UdpAddress& host, int championship)
{
    MakeSession(Session::Kind::Lan);
    session->Join(host, championship, ListLocalPlayers(championship));
}

void LeaveSession()
{
    reporter.Stop();
    session = nullptr;
    current.reset();
}

bool LeaveSessionThen(std::function<void()> left)
{
    if (!session)
        return false;
    LeaveSession();
    left();
    return true;
}

/// A game that others may join is listed, where a master server is known.
static void UpdateReporting()
{
    const bool isListed =
        session && session->active && session->hosting && session->kind == Session::Kind::Lan;
    if (isListed && !reporter.IsRunning())
    {
        if (reporter.Start(*session, uint32_t(NextRandom(globalRandomState))) == Reporter::Result::NoAddress)
            reporter.problem = "e_qrdnserror";
        session->answerQuestion = [](std::span<const uint8_t> question, const platform::UdpAddress& from)
        { reporter.Answer(question, from); };
    }
    else if (!isListed)
        reporter.Stop();
    reporter.Poll(platform::Milliseconds());
    if (!reporter.problem.empty() && session)
        session->Notice(std::string(LookupText(textNotAnnounced)) + " " + reporter.problem);
    reporter.problem.clear();
}

void UpdateNetwork(PeerState here)
{
    UpdateReporting();
    if (session)
    {
        if (!race)
            session->LeaveRace();
        if (!IsRacing(here)) // choices count until the race begins
            session->localPlayers = ListLocalPlayers(session->championship);
        session->Poll(here);
        return;
    }
    const bool isSearching = lanSearch.IsRunning() || lanQuestion.IsRunning();
    lanSearch.Poll(wire);
    lanQuestion.Poll(wire);
    if (!isSearching && wire.IsOpen())
        RefuseAll(wire);
}

void CountLostSteps(int count)
{
    if (!session || !session->race || session->FindTimekeeper() != session->here ||
        session->peers.size() <= 1)
        return;
    const int now = race->clock + count;
    race->clock = race->clock < 0 ? std::min(now, -1) : now; // nobody misses the start signal
}
