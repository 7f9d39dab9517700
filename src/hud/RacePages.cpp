// The pages that a race opens: its start, pause, end, and what goes wrong on the way.

#include "core/Format.h"
#include "frontend/Multiplayer.h"
#include "frontend/OptionPages.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "hud/Hud.h"
#include "hud/HudTexts.h"
#include "hud/LessonDisplay.h"
#include "hud/ResultsPage.h"
#include "hud/RiderTable.h"
#include "input/PlayerInput.h"
#include "net/NetGame.h"
#include "race/Race.h"
#include "race/bike/BikeInput.h"
#include "ui/MenuScreen.h"
#include "ui/UiTexts.h"
#include "view/cameras/Camera.h"

#include <algorithm>
#include <utility>

using namespace look;

/// What a page offers: a text, and what follows when it is chosen.
struct Choice
{
    TextId text;
    std::function<void()> follow;
};

static std::vector<MenuItem> ItemsOf(const std::vector<Choice>& choices)
{
    std::vector<MenuItem> items;
    for (const Choice& choice : choices)
        items.push_back({LookupText(choice.text)});
    return items;
}

static void End(AfterRace next)
{
    race->End(next);
    for (const int layer : {PageLayer, PopupLayer})
        CloseLayer(layer); // the picture fades with it
}
static void Leave()
{
    End(AfterRace::Menus);
}
static void Restart()
{
    End(AfterRace::SameRace);
}
static void Return()
{
    GoBack();
}

/// What nobody else has to agree to. Not every race is recorded.
static void AddSoloChoices(std::vector<Choice>& choices)
{
    choices.push_back({textStartAgain, Restart});
    if (recordedRace.first)
        choices.push_back({textWatchReplay, ShowReplayPanel});
}

// Before the start

/// Who stands where. The race begins when the page closes.
class GridPage : public Page
{
public:
    GridPage() : Page(LookupText(textStartingGrid)) { subtitle = race->track.data.name.Text(); }

    int HandleInput(uint32_t buttons) override { return buttons & ButtonSelect ? int(Close) : int(Nothing); }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        std::vector<const RaceBike*> bikes;
        for (const auto& bike : race->bikes)
            if (bike->TakesPart())
                bikes.push_back(bike.get());
        std::stable_sort(bikes.begin(), bikes.end(),
                         [](const RaceBike* a, const RaceBike* b)
                         { return int(a->data.position) < int(b->data.position); });
        // Two columns, the right one half a row lower, as the bikes stand.
        constexpr float column = 0.45f;
        const float pitch = (contentBottom - topBarBottom - 0.02f) / 10.5f;
        for (size_t i = 0; i < bikes.size(); ++i)
        {
            const Point2 at{margin + float(i % 2) * column,
                            topBarBottom + 0.01f + (float(i / 2) + 0.5f + float(i % 2) * 0.5f) * pitch};
            const bool isPlayer = IsPlayedHere(*bikes[i]);
            const Box2 plate{{at.x, at.y - 0.42f * pitch}, {at.x + column - 0.03f, at.y + 0.42f * pitch}};
            DrawBar(plate, isPlayer ? paper : Faded(night, 0.6f), LeftReachOut);
            DrawNumber(std::to_string(i + 1), {at.x + 0.055f, at.y - 0.013f}, 0.026f, isPlayer ? red : steel,
                       true);
            Print(bikes[i]->data.fullName.Text(), {at.x + 0.07f, at.y}, text, isPlayer ? night : paper, Left,
                  column - 0.12f);
        }
    }
    std::vector<Hint> Hints() const override { return {{'A', LookupText(textGoOn)}}; }
};

static void WaitForSession();
static void ShowQualifyingMonitor();

void ShowRaceStartScreen()
{
    const bool isQualifying = raceSettings.mode == GameMode::ExtremeQualify;
    const auto begin = [](int) { AdvanceStart(*race); };
    if (race->start.step == StartStep::Grid && race->isShared && session)
        WaitForSession();
    else if (race->start.step == StartStep::Grid && raceSettings.mode != GameMode::Demo)
        raceSettings.disableGridOverlay ? begin(0) : GoToScreen(std::make_shared<GridPage>(), begin);
    else if (race->start.step == StartStep::None && isQualifying)
        ShowQualifyingMonitor();
}

/// The players of a session set off when they want to, as long as there is time.
static void LeaveQualifyingMonitor()
{
    if (race->isShared && race->clock >= raceSettings.timeLimit * 60)
        return Leave();
    GoBack();
    for (Camera& camera : cameras)
        camera.RestoreMode();
    AdvanceStart(*race);
}

static void ShowQualifyingMonitor()
{
    std::vector<Choice> choices = {{textGoOn, LeaveQualifyingMonitor}};
    if (race->isShared)
        choices.push_back({textLeaveRace, ShowRaceExitScreen});
    GoToScreen(MakeQualifyingPage(ItemsOf(choices)),
               [choices](int row)
               {
                   if (row >= 0)
                       choices[size_t(row)].follow();
               });
}

static void OpenQualifyingMonitor()
{
    if (race->start.WaitsForPlayers() && !race->replay.isPlaying && !CurrentScreen(PageLayer) &&
        !race->Ends())
        ShowQualifyingMonitor();
}

/// Who in the session is still missing. The race goes on without a press as soon as nobody is.
class WaitingPage : public MenuScreen
{
public:
    WaitingPage(std::function<std::vector<MissingPlayer>()> findMissing, bool mayRemove)
        : MenuScreen(LookupText(textWaiting), {}), findMissing(std::move(findMissing)), mayRemove(mayRemove)
    {
        kind = 0; // the others are already riding
    }

    void Update() override
    {
        const bool wasComplete = missing.empty();
        missing = findMissing();
        items.clear();
        for (const MissingPlayer& player : missing)
            items.push_back({player.name});
        if (items.empty() && !wasComplete)
            CloseLayer(PopupLayer); // the others set off, whatever the player was asked
        MenuScreen::Update();
    }

    int HandleInput(uint32_t buttons) override
    {
        if (items.empty())
            return Close;
        const int result = MenuScreen::HandleInput(buttons);
        return result == Back || (result >= 0 && mayRemove) ? result : int(Nothing);
    }

    std::vector<MissingPlayer> missing; ///< by row

protected:
    std::vector<Hint> Hints() const override
    {
        std::vector<Hint> hints = {{'B', LookupText(textLeaveRace)}};
        if (mayRemove)
            hints.insert(hints.end(), {{'u', LookupText(textMove)}, {'A', LookupText(textRemove)}});
        return hints;
    }

private:
    const std::function<std::vector<MissingPlayer>()> findMissing;
    const bool mayRemove;
};

void ShowWaitingForPlayers(std::function<std::vector<MissingPlayer>()> missing,
                           std::function<void(int)> remove)
{
    const auto page = std::make_shared<WaitingPage>(std::move(missing), bool(remove));
    GoToScreen(page,
               [page = page.get(), remove = std::move(remove)](int result)
               {
                   if (result == Screen::Back)
                       return ShowRaceExitScreen();
                   if (result < 0)
                       return AdvanceStart(*race);
                   const MissingPlayer& player = page->missing[size_t(result)];
                   ShowAlert(FormatText("%(%s)s", player.name, LookupText(textRemoveQuestion)),
                             {LookupText(textCancel), LookupText(textRemove)},
                             [peer = player.peer, remove](int button)
                             {
                                 if (button == 1)
                                     remove(peer);
                             },
                             {.mayGoBack = true});
               });
}

static void WaitForSession()
{
    // Late joiners miss the show: its bikes are already on the road.
    const NetPeer* const timekeeper = session->FindTimekeeper();
    if (timekeeper && timekeeper->state > PeerState::BeforeStart)
        race->start.request = StartStep::Lights;
    const auto missing = []
    {
        std::vector<MissingPlayer> players;
        if (session && session->active)
            for (const NetPeer* const peer : session->FindMissingRiders())
                // Players qualify when they want to; they only need the host's time.
                if (raceSettings.scoring != Scoring::Qualify || peer == session->host)
                    players.push_back({peer->id, peer->players[0].DisplayName()});
        return players;
    };
    const auto remove = [](int id)
    {
        if (session && session->active)
            for (const NetPeer* const peer : session->FindMissingRiders()) // who may have arrived by now
                if (peer->id == id)
                    session->Disconnect(peer->id);
    };
    ShowWaitingForPlayers(missing,
                          session->hosting ? std::function<void(int)>(remove) : std::function<void(int)>());
}

// Pause

/// When it comes back from the options, what was changed there takes effect.
class PauseMenu : public MenuScreen
{
public:
    PauseMenu(int player, std::vector<MenuItem> items)
        : MenuScreen(LookupText(textPause), std::move(items)),
          profile(GetPlayerProfile(player)),
          bike(race->FindPlayer(player))
    {
        subtitle = bike ? bike->data.fullName.Text() : "";
        back = LookupText(textRideOn);
    }

    void Enter() override
    {
        if (std::exchange(isNew, false) || !bike)
            return;
        profile.EnterRace(bike->data, true);
        bike->ApplySetup();
        for (const auto& shown : race->bikes)
            shown->ChooseSpeedUnit();
    }

    /// The button that has opened it closes it.
    int HandleInput(uint32_t buttons) override
    {
        return buttons & ButtonPause ? int(Back) : MenuScreen::HandleInput(buttons);
    }

private:
    PlayerProfile& profile;
    RaceBike* const bike;
    bool isNew = true;
};

void ShowPauseMenu(int player)
{
    std::vector<Choice> choices = {{textRideOn, Return}};
    if (race->isShared) // the others ride on
        choices.push_back({textOtherPlayers, ShowSessionPlayers});
    else
        AddSoloChoices(choices);
    choices.insert(choices.end(), {{textPlayerOptions, [player] { ShowPlayerOptions(player); }},
                                   {textBikeSetup, [] { ShowBikeSetup(); }},
                                   {textLeaveRace, ShowRaceExitScreen}});
    GoToScreen(
        std::make_shared<PauseMenu>(player, ItemsOf(choices)),
        [choices](int row) { row >= 0 ? choices[size_t(row)].follow() : GoBack(); }, player);
}

void ShowRaceExitScreen()
{
    ShowAlert(LookupText(textLeaveRaceQuestion), {LookupText(textCancel), LookupText(textLeaveRace)},
              [](int button)
              {
                  if (button == 1)
                      Leave();
              },
              {.mayGoBack = true});
}

// The end

static void ShowResults()
{
    const bool isQualifying = raceSettings.scoring == Scoring::Qualify;
    std::vector<Choice> choices = {{textGoOn, Leave}};
    if (race->start.step < StartStep::AllFinished)
        choices.push_back({textWatchRace, [] { ShowSpectatePanel(); }});
    if (!race->isShared && !isQualifying)
        AddSoloChoices(choices);
    if (IsSavingEnabled() && recordedRace.first)
        choices.push_back({textSaveReplay, AskForReplayName});
    GoToScreen((isQualifying ? MakeQualifyingPage : MakeResultsPage)(ItemsOf(choices)),
               [choices](int row)
               {
                   if (row >= 0)
                       choices[size_t(row)].follow();
               });
}

/// Without a machine that moves them, bikes stand still.
static bool IsAnybodyDriving()
{
    return std::ranges::any_of(session->riders,
                               [](const NetRider& rider)
                               {
                                   const NetPeer* const driver = session->PeerOfPlayer(rider.driver);
                                   return driver && IsRacing(driver->state);
                               });
}

/// Players who comment on a session's race, or only watch, see the riders until the last player has finished or left.
static void ShowRaceToWatchers()
{
    static bool hasSeenResults = false;
    // Late joiners get their bikes a moment after they arrive.
    const bool watches =
        race->isShared && std::none_of(race->bikes.begin(), race->bikes.end(),
                                       [](const auto& bike) { return bike->data.LocalPlayer() >= 0; });
    const StartStep step = race->start.step;
    if (!watches || step < StartStep::Racing || race->Ends())
    {
        hasSeenResults = false;
        return;
    }
    if (step >= StartStep::PeopleFinished && !std::exchange(hasSeenResults, true))
        ShowResults();
    else if ((step < StartStep::PeopleFinished || IsSpectatePanelShown()) && session && !IsAnybodyDriving())
        Leave();
    else if (!CurrentScreen(PageLayer))
        ShowSpectatePanel(ShowRaceExitScreen);
}

/// The last corner is still seen, and then the table comes.
static void OpenResults()
{
    constexpr int delay = 150;
    static int finishedSince = 0;
    const bool isOver = race->start.step >= StartStep::PlayersFinished && !race->Ends() &&
                        !race->replay.isPlaying && raceSettings.mode != GameMode::Demo &&
                        raceSettings.mode != GameMode::Tutorial && raceSettings.mode != GameMode::Training &&
                        std::any_of(race->bikes.begin(), race->bikes.end(),
                                    [](const auto& bike) { return IsPlayedHere(*bike); });
    finishedSince = isOver && !CurrentScreen(PageLayer) ? finishedSince + 1 : 0;
    if (finishedSince == delay)
        ShowResults();
}

// What goes wrong

/// Whoever plays alone can press something on another device, and rides on with that.
static bool HasLostController(const RaceBike& bike)
{
    return !InputInUse(bike).IsConnected() || (PlaysAlone(bike) && !IsLastUsedDeviceThere());
}

/// Nobody rides on without a controller. Those of the other players still work, and may end the race.
static void AskForLostPads()
{
    if (CurrentScreen(PopupLayer) || race->Ends() || race->replay.isPlaying)
        return;
    for (const int pad : ActivePads)
        if (const RaceBike* const bike = race->FindPlayer(pad);
            bike && !bike->HasFinished() && HasLostController(*bike))
        {
            ShowAlert(FormatText("%(%d)s", pad + 1, LookupText(textPadLost)),
                      {LookupText(textOk), LookupText(textLeaveRace)},
                      [](int button)
                      {
                          if (button == 1)
                              Leave();
                      });
            return;
        }
}

void UpdateRacePages()
{
    FadeRaceDisplay();
    OpenQualifyingMonitor();
    OpenResults();
    ShowRaceToWatchers();
    UpdateLessonPages();
    AskForLostPads();
}
