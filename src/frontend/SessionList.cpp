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

class NetworkSessionScreen : public MenuScreen
{
public:
    NetworkSessionScreen() : MenuScreen(LookupText(textLocalGames), {})
    {
        extra = LookupText(textSearchHint);
        for (const FoundSession& found : lanSearch.found)
            items.push_back({found.host});
        if (items.empty())
            items.push_back({LookupText(textSearchAgain)});
        items.push_back({LookupText(textHostGame)});
    }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        DrawItemsTo(0.60f);
        if (lanSearch.found.empty())
        {
            const TextStyle style(text, quiet);
            PrintText(LookupText(textNoGameFound), style,
                      {{x, topBarBottom + 0.04f}, {1 - margin, ContentMiddle()}}, AlignTop | TextWrap);
        }
        else if (size_t(selection) < lanSearch.found.size())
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

/// The page begins anew with what is there now.
static void SearchAgain()
{
    lanSearch.Begin();
    ShowBusy(
        LookupText(textSearching), [] { return lanSearch.IsRunning(); },
        []
        {
            GoBack();
            ShowSessionList();
        });
}

void ShowSessionList()
{
    GoToScreen(std::make_shared<NetworkSessionScreen>(),
               [](int row)
               {
                   const std::vector<FoundSession>& found = lanSearch.found;
                   if (row == Screen::Back)
                       GoBack();
                   else if (row == Screen::Extra || (found.empty() && row == 0))
                       SearchAgain();
                   else if (size_t(row) < found.size())
                       JoinGame(found[size_t(row)].ip, gamePort, found[size_t(row)].championship);
                   else
                       ChooseClass(Session::Kind::Lan);
               });
}
