// The pages that a race opens: its start, pause, end, and what goes wrong on the way.

#include "core/Format.h"
#include "core/GameState.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "hud/Hud.h"
#include "hud/HudTexts.h"
#include "hud/ResultsPage.h"
#include "hud/RiderTable.h"
#include "input/PlayerInput.h"
#include "race/Race.h"
#include "ui/MenuScreen.h"
#include "ui/UiTexts.h"
#include "view/cameras/Camera.h"

#include <algorithm>

using namespace look;

static void Restart()
{
    AddGameStateFlags(Leaving | Restarting);
}

// Before the start

/// Who stands where. The race begins when it closes.
class GridPage : public Page
{
public:
    GridPage() : Page(LookupText(textStartingGrid))
    {
        kind = HandsOff;
        subtitle = race->track.data.name.Text();
    }

    int HandleInput(uint32_t buttons) override { return buttons & ButtonSelect ? int(Close) : int(Nothing); }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        std::vector<const RaceBike*> bikes;
        for (const auto& bike : race->bikes)
            if (bike->entry.rider != BikeEntry::Rider::Ghost && !bike->absent)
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

void ShowRaceStartScreen(bool /*restarting*/)
{
    const bool isQualifying = raceSettings.mode == GameMode::ExtremeQualify;
    const auto begin = [](int) { AdvanceStart(*race); };
    if (race->start.step == StartStep::Grid && raceSettings.mode != GameMode::Demo)
        GoToScreen(std::make_shared<GridPage>(), begin);
    else if (race->start.step == StartStep::None && isQualifying)
        GoToScreen(MakeQualifyingPage(),
                   [](int)
                   {
                       GoBack();
                       for (Camera& camera : cameras)
                           camera.RestoreMode();
                       AdvanceStart(*race);
                   });
}

// Pause

static void Pause(const std::vector<std::pair<TextId, void (*)()>>& choices, int player)
{
    std::vector<MenuItem> items;
    for (const auto& choice : choices)
        items.push_back({.text = LookupText(choice.first),
                         .disabled = choice.second == ShowReplayPanel && !recordedRace.first});
    const auto menu = std::make_shared<MenuScreen>(LookupText(textPause), std::move(items));
    menu->subtitle = race->FindPlayer(player) ? race->FindPlayer(player)->data.fullName.Text() : "";
    menu->back = LookupText(textRideOn);
    GoToScreen(
        menu, [choices](int row) { row >= 0 ? choices[size_t(row)].second() : GoBack(); }, player);
}

void ShowPauseMenu(int player)
{
    if (race->isShared) // the others ride on
        Pause({{textRideOn, [] { GoBack(); }}, {textLeaveRace, ShowRaceExitScreen}}, player);
    else
        Pause({{textRideOn, [] { GoBack(); }},
               {textStartAgain, Restart},
               {textWatchReplay, ShowReplayPanel},
               {textLeaveRace, ShowRaceExitScreen}},
              player);
}

void ShowRaceExitScreen()
{
    ShowAlert(LookupText(textLeaveRaceQuestion), {LookupText(textRideOn), LookupText(textLeaveRace)},
              [](int button)
              {
                  if (button == 1)
                      AddGameStateFlags(Leaving);
              },
              {.mayGoBack = true});
}

// The end

static void ShowResults()
{
    enum
    {
        GoOn,
        StartAgain,
        WatchReplay
    };
    GoToScreen(MakeResultsPage(),
               [](int row)
               {
                   if (row == GoOn)
                       AddGameStateFlags(Leaving);
                   else if (row == StartAgain)
                       Restart();
                   else if (row == WatchReplay)
                       ShowReplayPanel();
               });
}

static void ShowQualifying()
{
    GoToScreen(MakeQualifyingPage(),
               [](int row)
               {
                   if (row == 0)
                       AddGameStateFlags(Leaving);
               });
}

/// The last corner is still seen, and then the table comes.
static void OpenResults()
{
    constexpr int delay = 150;
    static int finishedSince = 0;
    const uint32_t flags = GetGameStateFlags();
    const bool isOver = race->start.step >= StartStep::PlayersFinished &&
                        !(flags & (Leaving | ShowingReplay)) && raceSettings.mode != GameMode::Demo &&
                        raceSettings.mode != GameMode::Tutorial &&
                        std::any_of(race->bikes.begin(), race->bikes.end(),
                                    [](const auto& bike) { return IsPlayedHere(*bike); });
    finishedSince = isOver && !CurrentScreen(2) ? finishedSince + 1 : 0;
    if (finishedSince == delay)
        raceSettings.scoring == Scoring::Qualify ? ShowQualifying() : ShowResults();
}

// What goes wrong

/// Without a controller nobody rides. Those of the others still answer, and may end the race.
static void AskForLostPads()
{
    if (CurrentScreen(4) || GetGameStateFlags() & Leaving)
        return;
    for (const int pad : ActivePads)
        if (race->FindPlayer(pad) && !PlayerInputs[size_t(pad)].IsConnected())
        {
            ShowAlert(FormatText("%(%d)s", pad + 1, LookupText(textPadLost)),
                      {LookupText(textOk), LookupText(textLeaveRace)},
                      [](int button)
                      {
                          if (button == 1)
                              AddGameStateFlags(Leaving);
                      });
            return;
        }
}

void UpdateRacePages()
{
    FadeRaceDisplay();
    OpenResults();
    AskForLostPads();
}
