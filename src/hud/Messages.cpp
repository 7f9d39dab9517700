#include "hud/Messages.h"

#include "core/Format.h"
#include "gamedata/RaceSettings.h"
#include "hud/HudTexts.h"
#include "net/NetGame.h"
#include "race/Race.h"
#include "sound/Sound.h"
#include "ui/Screen.h"
#include "ui/TimeFormats.h"
#include "view/cameras/Camera.h"

#include <algorithm>
#include <deque>
#include <utility>

using namespace look;

constexpr int messageTicks = 150, fadeTicks = 8;
constexpr size_t maxWaiting = 4;

struct MessageLine
{
    std::deque<RaceMessage> messages; ///< the first one shows
    int age = 0;                      ///< ticks since it appeared
    int wrongWayTicks = 0;
    bool timeIsUp = false; ///< stunts are worth nothing until the next lap
};
static std::array<MessageLine, maxLocalPlayers> lines;

/// What was true in the previous tick.
static struct
{
    const RaceBike* leader = nullptr; ///< as last announced
    const RaceBike* first = nullptr;  ///< in the order of the race
    int firstTicks = 0;               ///< in the lead
    uint32_t fastestLap = LapTimes::none;
    bool hasWinner = false, hasBegun = false;
} before;

void ResetRaceMessages()
{
    lines = {};
    before = {};
    for (const auto& bike : race->bikes)
        if (bike->IsLocalPlayer()) // a time trial knows the player's best lap of earlier days
            before.fastestLap = std::min(before.fastestLap, bike->times.bestLap);
}

void ShowRaceMessage(const RaceMessage& message, int view)
{
    for (int i = 0; i < int(lines.size()); ++i)
        if (auto& messages = lines[size_t(i)].messages;
            (view < 0 || view == i) && messages.size() <= maxWaiting)
            messages.push_back(message);
}

/// Whether a setting wants a bike's events to be shown in a view.
static bool WantsMessage(OverlayMessageOption whose, const RaceBike& bike, const Camera& camera)
{
    const bool own = camera.target == &bike, computer = bike.entry.IsComputer();
    switch (whose)
    {
    case OverlayMessageOption::Never:
        return false;
    case OverlayMessageOption::Always:
        return true;
    case OverlayMessageOption::Humans:
        return !computer;
    case OverlayMessageOption::Local:
        return own;
    case OverlayMessageOption::Remote:
        return !own;
    case OverlayMessageOption::AIRemote:
        return !own && computer;
    }
    return false;
}

static void Tell(OverlayMessageOption whose, const RaceBike& bike, const RaceMessage& message)
{
    for (const Camera& camera : cameras)
        if (WantsMessage(whose, bike, camera))
            ShowRaceMessage(message, camera.viewIndex);
}

static std::string NameIn(TextId text, const RaceBike& bike)
{
    return FormatText("%(%s)s", bike.data.ShortName(), LookupText(text));
}

/// A crash far behind interests nobody.
static bool IsNear(const RaceBike& a, const RaceBike& b)
{
    constexpr float near = 120; // metres
    return Vec3Length(a.pose.position - b.pose.position) < near;
}

static void AnnounceCrashes()
{
    for (const auto& bike : race->bikes)
        if (bike->pose.crashStarted && !bike->absent)
            for (const Camera& camera : cameras)
                if (WantsMessage(raceSettings.messages.crash, *bike, camera) && camera.target &&
                    IsNear(*bike, *camera.target))
                    ShowRaceMessage({SignWarning, NameIn(textIsDown, *bike)}, camera.viewIndex);
}

static void AnnounceLeader()
{
    constexpr int settledAfter = 60 * 20; // at first it changes too often
    constexpr int sureAfter = 60;         // riders side by side pass each other again and again
    const RaceBike* const leader = race->order.empty() ? nullptr : race->order.front();
    before.firstTicks = leader == before.first ? before.firstTicks + 1 : 0;
    before.first = leader;
    if (!leader || leader == before.leader || race->clock < settledAfter || before.firstTicks < sureAfter)
        return;
    if (before.leader && !leader->HasFinished() && race->bikes.size() > 1)
        Tell(raceSettings.messages.leader, *leader, {SignFlag, NameIn(textLeads, *leader)});
    before.leader = leader;
}

static void AnnounceFastestLap()
{
    for (const auto& bike : race->bikes)
    {
        if (!bike->crossedLine || bike->cursor.highestLap < 2 || bike->entry.IsGhost())
            continue;
        // Other machines report exact times of their riders, even for laps that nobody here has seen.
        for (const auto& other : race->bikes)
            if (!other->crossedLine && !other->entry.IsGhost())
                before.fastestLap = std::min(before.fastestLap, other->times.bestLap);
        if (bike->times.lastLap >= before.fastestLap)
            continue;
        const bool isFirst = before.fastestLap == LapTimes::none; // somebody has to have it
        before.fastestLap = bike->times.lastLap;
        if (!isFirst)
            Tell(raceSettings.messages.fastestLap, *bike,
                 {SignWatch,
                  std::string(bike->data.ShortName()) + "  " + FormatTimeFormat(int(before.fastestLap), 2),
                  LookupText(textFastestLap)});
    }
}

static void AnnounceWinner()
{
    if (before.hasWinner || race->order.empty() || !race->order.front()->HasFinished() ||
        race->bikes.size() < 2)
        return;
    before.hasWinner = true;
    Tell(raceSettings.messages.winner, *race->order.front(),
         {SignFlag, NameIn(textWins, *race->order.front())});
}

static void AnnounceLastLap()
{
    for (const Camera& camera : cameras)
        if (const RaceBike* const bike = camera.target; bike && bike->crossedLine && bike->laps > 1 &&
                                                        bike->cursor.highestLap == bike->laps &&
                                                        raceSettings.raceEnd == RaceEndCondition::LapCount)
            ShowRaceMessage({SignFlag, LookupText(textLastLap)}, camera.viewIndex);
}

/// A race that is not about places says so when it begins.
static void AnnounceScoring()
{
    const Scoring scoring = raceSettings.scoring;
    const bool begins = race->clock > 0 && !std::exchange(before.hasBegun, true);
    if (begins && raceSettings.startGridScoringMode && (scoring == Scoring::Tag || scoring == Scoring::Stunt))
        ShowRaceMessage(
            {SignFlag, LookupText(scoring == Scoring::Tag ? textTag : textStunts), LookupText(textScoring)});
}

/// Who comes and goes, as soon as players can read it: they ride, and no page lies over the road.
static void AnnounceSessionEvents()
{
    const StartStep step = race->start.step;
    if (!session || session->linesRead == session->lineCount ||
        (step != StartStep::Racing && step != StartStep::SomeFinished) || IsPageShown())
        return;
    const size_t unread = std::min(size_t(session->lineCount - session->linesRead++), session->lines.size());
    if (const SessionLine& line = session->lines[session->lines.size() - unread]; line.sender.empty())
        ShowRaceMessage({SignNetwork, line.text}); // what somebody said to the lobby stays there
}

static void AnnounceTimeUp()
{
    for (const Camera& camera : cameras)
    {
        const bool isUp = camera.target && camera.target->stunts.timeIsUp;
        if (const bool wasUp = std::exchange(lines[size_t(camera.viewIndex)].timeIsUp, isUp); isUp && !wasUp)
            ShowRaceMessage({.sign = SignWatch, .line = LookupText(textOutOfTime), .urgent = true},
                            camera.viewIndex);
    }
}

void UpdateRaceMessages()
{
    AnnounceSessionEvents();
    if (race->start.step >= StartStep::Racing)
    {
        // Elsewhere the rider in front need not be leading, and the first to finish need not win.
        const bool isRace = raceSettings.scoring == Scoring::Championship;
        AnnounceScoring();
        AnnounceCrashes();
        if (isRace)
            AnnounceLeader();
        AnnounceLastLap(); // before anything else that crossing the line brings
        if (isRace)
            AnnounceWinner(); // the results come soon, and they name the fastest lap
        AnnounceFastestLap();
        AnnounceTimeUp();
    }
    for (const Camera& camera : cameras)
    {
        MessageLine& line = lines[size_t(camera.viewIndex)];
        const RaceBike* const bike = camera.target;
        const bool isWrong = bike && bike->ridesBackwards && bike->IsLocalPlayer() && !bike->HasFinished();
        line.wrongWayTicks = isWrong ? line.wrongWayTicks + 1 : 0;
        if (line.messages.empty() || ++line.age < messageTicks)
            continue;
        line.messages.pop_front();
        line.age = 0;
    }
}

float DrawRaceMessages(int view, const View& place)
{
    const MessageLine& line = lines[size_t(view)];
    constexpr int sureAfter = 30;
    if (line.wrongWayTicks > sureAfter)
        return DrawMessage(place, {.sign = SignTurn, .line = LookupText(textWrongWay), .urgent = true});
    if (line.messages.empty())
        return 0;
    const float alpha = UiAlpha;
    UiAlpha *= std::clamp(float(std::min(line.age, messageTicks - line.age)) / fadeTicks, 0.0f, 1.0f);
    const float end = DrawMessage(place, line.messages.front());
    UiAlpha = alpha;
    return end;
}
