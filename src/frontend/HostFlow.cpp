// What a new game rides, chosen by its host.

#include "frontend/FrontendTexts.h"
#include "frontend/Multiplayer.h"
#include "frontend/SessionOptionsPage.h"
#include "gamedata/Settings.h"
#include "net/NetGame.h"
#include "ui/MenuScreen.h"

#include <utility>

/// Draws the first track of a single race; the host may choose another one in the lobby.
static void PrepareRaces(GameType series)
{
    SessionOptions& o = sessionOptions;
    o.qualifyingLeg = o.grid == SessionOptions::Qualified && o.scoring != uint8_t(Scoring::Qualify);
    const uint8_t order = o.trackOrder;
    if (order == SessionOptions::SingleRace)
        o.trackOrder = SessionOptions::Shuffled;
    o.Prepare(series);
    o.trackOrder = order;
    if (order == SessionOptions::SingleRace)
        o.raceCount = 1;
}

static void CreateHostedSession(bool isShared, int championship)
{
    PrepareRaces(championship == 0 ? GameType::GP : GameType::Extreme);
    HostSession(isShared ? Session::Kind::Lan : Session::Kind::SplitScreen, championship);
    ShowLobby();
}

void ShowHostFlow(bool isShared, int championship)
{
    const std::vector<std::string> presets = BuildSessionPresetList(true);
    std::vector<MenuItem> items;
    for (const std::string& name : presets)
        items.push_back({name});
    const auto page = std::make_shared<MenuScreen>(LookupText(textNewGame), std::move(items));
    page->skin = championship == 0 ? look::Skin::GrandPrix : look::Skin::Extreme;
    page->Select(chosenSessionPreset);
    GoToScreen(page,
               [=](int row)
               {
                   if (row < 0)
                       return GoBack();
                   const auto goOn = [=]
                   { ChooseRiders(championship, [=] { CreateHostedSession(isShared, championship); }); };
                   chosenSessionPreset = row;
                   const SessionOptions& preset = settings.presets[size_t(row)];
                   if (!preset.isPreset)
                       return ShowSessionOptions(championship,
                                                 [=]
                                                 {
                                                     goOn();
                                                     // Back goes on from the options: it must not lead to them.
                                                     PopScreenHistory(2);
                                                 });
                   sessionOptions = preset;
                   goOn();
               });
}
