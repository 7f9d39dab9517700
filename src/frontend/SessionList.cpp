// The games that were found on the local network.

#include "core/Format.h"
#include "frontend/BusyPage.h"
#include "frontend/FrontendTexts.h"
#include "frontend/Multiplayer.h"
#include "frontend/SessionOptionsPage.h"
#include "gamedata/RaceClasses.h"
#include "net/NetGame.h"
#include "ui/MenuScreen.h"
#include "ui/MenuValues.h"

using namespace look;

/// Of the window when there is none.
static struct
{
    FloatTweakVariable gapX{"ui/network_session_screen/xgap", 0.0355f, 0, 0.3f};
    FloatTweakVariable gapY{"ui/network_session_screen/safeygap", 0.0391f, 0, 0.1f};
    FloatTweakVariable textGapX{"ui/network_session_screen/textxgap", 0.01f, 0, 0.3f};
    FloatTweakVariable textGapY{"ui/network_session_screen/textygap", 0.0112f, 0, 0.3f};
    FloatTweakVariable textSize{"ui/network_session_screen/textfontsize", 16.8f, 10, 25};
    FloatTweakVariable choicesY{"ui/network_session_screen/menuy", 0.1939f, 0, 0.3f}; ///< below its top
    FloatTweakVariable choicesSize{"ui/network_session_screen/menufontsize", 15.3216f, 10, 25};
} measures;

class NetworkSessionScreen : public MenuScreen
{
public:
    NetworkSessionScreen() : MenuScreen(LookupText(textLocalGames), {})
    {
        extra = LookupText(textSearchHint);
        for (const FoundSession& found : lanSearch.found)
            items.push_back({found.host});
        items.push_back({LookupText(textHostGame)});
    }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        DrawItemsTo(0.60f);
        if (size_t(selection) < lanSearch.found.size())
            DrawDetails(lanSearch.found[size_t(selection)]);
    }

private:
    static void DrawDetails(const FoundSession& found)
    {
        constexpr float left = 0.63f, pitch = 0.031f;
        std::vector<std::string> lines = {
            FormatText("%s: %d/%d", LookupText(textGamePlayers), found.players,
                       found.players + found.freePlaces),
            LabelValue(LookupText(textClass), LookupText(raceClasses[found.championship].name)),
            LabelValue(LookupText(textGameNow),
                       LookupText(found.isRacing ? textGameIsRacing : textGameWaits))};
        const std::vector<std::string> options = Describe({.scoring = found.scoring,
                                                           .grid = found.grid,
                                                           .laps = found.laps,
                                                           .aiDifficulty = found.aiDifficulty,
                                                           .collisions = found.collisions});
        lines.insert(lines.end(), options.begin(), options.end());
        const float height = float(lines.size()) * pitch + 0.02f;
        float y = ContentMiddle() - height / 2;
        DrawPanel({{left, y}, {1, y + height}}, 0.7f, true);
        for (const std::string& line : lines)
            Print(line, {left + 0.02f, y += pitch}, label, paper, Left, 1 - margin - left - 0.02f);
    }
};

static void SayThereIsNone()
{
    const Point2 gap{0.14f + measures.gapX, 0.07f + measures.gapY}; // two lines need no more of the page
    const float height = contentBottom - topBarBottom - 2 * gap.y - popupBar; // without the title
    ShowAlert(LookupText(textNoGameFound), {LookupText(textHostInstead), LookupText(textSearchAgain)},
              [](int answer)
              {
                  if (answer == 0)
                      ChooseClass(Session::Kind::Lan);
                  else if (answer == 1)
                      FindGames();
              },
              {.mayGoBack = true,
               .title = LookupText(textLocalGames),
               .measures = {gap.x, gap.y, measures.textGapX, measures.textGapY, measures.textSize,
                            height - measures.choicesY, measures.choicesSize}});
}

void ShowSessionList()
{
    const bool isShown = dynamic_cast<const NetworkSessionScreen*>(CurrentScreen(PageLayer));
    if (lanSearch.found.empty())
    {
        if (isShown)
            GoBack();
        return SayThereIsNone();
    }
    GoToScreen(
        std::make_shared<NetworkSessionScreen>(),
        [](int row)
        {
            const std::vector<FoundSession>& found = lanSearch.found;
            if (row == Screen::Back)
                GoBack();
            else if (row == Screen::Extra)
                FindGames();
            else if (size_t(row) < found.size())
                JoinGame(found[size_t(row)].ip, gamePort, found[size_t(row)].championship);
            else
                ChooseClass(Session::Kind::Lan);
        },
        -1, isShown ? Way::Sideways : Way::Onwards);
}

void FindGames()
{
    if (!OpenNetwork(Line::Find))
        return ShowAlert(LookupText(textPortsTaken));
    lanSearch.Begin();
    ShowBusy(
        LookupText(textSearching), [] { return lanSearch.IsRunning(); }, ShowSessionList);
}
