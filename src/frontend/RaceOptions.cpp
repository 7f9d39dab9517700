#include "frontend/RaceOptions.h"

#include "core/Format.h"
#include "frontend/FrontendTexts.h"
#include "frontend/OptionPages.h"
#include "frontend/RiderSelect.h"
#include "frontend/TrackPanels.h"
#include "frontend/TrackSelect.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "gamedata/TextIds.h"
#include "ui/MenuValues.h"
#include "ui/TimeFormats.h"

#include <algorithm>

using namespace look;

static FloatTweakVariable mapSize{"frontend/quickrace/spline_size", 0.16f, 0, 1};
static FloatTweakVariable mapY{"frontend/track_info_bars/spline_y", 0.181f, 0, 0.75f}; ///< above the name
static FloatTweakVariable nameSize{"frontend/track_info_bars/track_name_font", 17, 10, 20};
static FloatTweakVariable nameHeight{"frontend/track_info_bars/track_name_height", 0.1f, 0, 0.3f};
static FloatTweakVariable nameWidth{"frontend/track_info_bars/track_name_width", 0.157f, 0,
                                    0.3f}; ///< to each side
static IntTweakVariable shownLaps{"frontend/options_screen/scoreboards/num_scores", 9, 0, 12};

static std::vector<EnumChoice> ListChampionships()
{
    std::vector<EnumChoice> names;
    for (const RaceClass& raceClass : raceClasses)
        names.emplace_back(LookupText(raceClass.name));
    return names;
}

static std::vector<EnumChoice> ListDifficulties()
{
    std::vector<EnumChoice> names;
    for (TextId i = 0; i < 4; ++i)
        names.emplace_back(LookupText(textFirstDifficulty + i));
    return names;
}

GameModeOptionsScreen::GameModeOptionsScreen(TextId title, PlayerProfile& player, RaceChoices& choices,
                                             std::vector<Row> rows)
    : MenuScreen(LookupText(title), std::vector<MenuItem>(rows.size())),
      player(player),
      choices(choices),
      rows(std::move(rows)),
      championship(LookupText(textClass), choices.championship, ListChampionships()),
      difficulty(LookupText(textDifficulty), player.record.quickRaceDifficulty, ListDifficulties())
{
    subtitle = player.record.name;
    extra = LookupText(textMoreOptions);
    Update();
}

std::string GameModeOptionsScreen::TrackRow() const
{
    return LabelValue(LookupText(textTrack),
                      tracks[size_t(std::max(choices.Track(), 0))].locationName.Text());
}

std::string GameModeOptionsScreen::RiderRow() const
{
    const RiderChoice rider = player.ChoiceForClass(choices.championship);
    return LabelValue(LookupText(textRider), rider.rider ? rider.rider->GetName() : "");
}

/// Each class keeps a track of its own, so a changed class changes other rows.
void GameModeOptionsScreen::Update()
{
    skin = Skin(choices.Class().light);
    choices.Track() = FindTrackOfType(choices.Track(), choices.Class().type);
    for (size_t i = 0; i < rows.size(); ++i)
        switch (MenuItem& item = items[i]; rows[i])
        {
        case Row::Start:
            item.text = LookupText(textStart);
            break;
        case Row::Class:
            item.value = &championship;
            break;
        case Row::Track:
            item.text = TrackRow();
            break;
        case Row::Rider:
            item.text = RiderRow();
            break;
        case Row::Difficulty:
            item.value = &difficulty;
            break;
        case Row::PlayerOptions:
            item.text = LookupText(textPlayerOptions);
            break;
        }
    MenuScreen::Update();
}

void GameModeOptionsScreen::ShowTracks()
{
    ShowTrackSelect(
        {.choice = {.track = choices.Track(), .weather = choices.GetWeather(), .variation = choices.Flags()},
         .championship = choices.championship,
         .subtitle = subtitle},
        [&choices = choices](const TrackChoice& choice)
        {
            choices.Track() = choice.track;
            choices.Flags() = choice.variation;
            if (choices.Class().hasWeather)
                choices.weatherGP = int(choice.weather);
        });
}

int GameModeOptionsScreen::HandleInput(uint32_t buttons)
{
    const int row = MenuScreen::HandleInput(buttons);
    if (row < 0)
        return row;
    switch (rows[size_t(row)])
    {
    case Row::Start:
        return 0;
    case Row::Track:
        ShowTracks();
        break;
    case Row::Rider:
        GoToScreen(
            std::make_shared<RiderSelectScreen>(player, choices.championship, NoGarage | AllRidersUnlocked),
            [](int) { GoBack(); });
        break;
    default:
        ShowPlayerOptions(player.pad);
    }
    return Nothing;
}

void GameModeOptionsScreen::DrawContent(bool /*hasFocus*/)
{
    DrawItemsTo(0.58f);
    DrawBesideRows();
}

std::vector<Hint> GameModeOptionsScreen::Hints() const
{
    std::vector<Hint> hints = MenuScreen::Hints();
    if (rows[size_t(selection)] == Row::Start)
        for (Hint& hint : hints)
            if (hint.button == 'A')
                hint.text = LookupText(textStart);
    return hints;
}

// Quick races and time trials

class QuickraceOptionsScreen : public GameModeOptionsScreen
{
public:
    explicit QuickraceOptionsScreen(PlayerProfile& player)
        : GameModeOptionsScreen(textQuickRace, player, player.record.quickRace,
                                {Row::Start, Row::Class, Row::Track, Row::Rider, Row::Difficulty})
    {
    }

protected:
    void DrawBesideRows() override
    {
        constexpr float x = 0.76f;
        const float y = contentBottom - nameHeight;
        const TrackData& track = tracks[size_t(choices.Track())];
        DrawMenuTrackMap(track.index, {x, y - mapY}, 2 * mapSize, choices.Flags() & 1);
        Print(track.locationName.Text(), {x, y + 0.01f}, nameSize, paper, Middle, 2 * nameWidth);
        std::string facts = FormatText("%d %s", track.length, LookupText(textMetres)) + "   " +
                            FormatText("%(%d)s", track.numTurns, LookupText(textCorners));
        if (choices.Class().hasWeather)
            facts += std::string("   ") + LookupText(textFirstWeather + TextId(choices.GetWeather()));
        Print(facts, {x, y + 0.037f}, label, steel, Middle, 2 * nameWidth);
    }
};

class TimeTrialsOptionsScreen : public GameModeOptionsScreen
{
public:
    explicit TimeTrialsOptionsScreen(PlayerProfile& player)
        : GameModeOptionsScreen(textTimeTrial, player, player.record.timeTrial, ListRows(player.record))
    {
    }

protected:
    /// The best laps on this machine. The last row is the player's own best if that is further down the list.
    void DrawBesideRows() override
    {
        const auto& laps = settings.bestLaps[size_t(choices.Track())];
        const auto isOwn = [&](const BestLap& lap)
        { return lap.time > 0 && std::string_view(lap.name) == player.record.name; };
        int last = shownLaps - 1;
        for (int i = shownLaps; i < SettingsRecord::bestLapCount; ++i)
            if (isOwn(laps[size_t(i)]))
                last = i;

        const float x = 0.64f, top = topBarBottom + 0.03f, pitch = 0.034f;
        DrawPanel({{x, top}, {1, top + 0.055f + float(shownLaps) * pitch}}, 0.7f, true);
        Print(tracks[size_t(choices.Track())].locationName.Text(), {x + 0.015f, top + 0.025f}, text, paper,
              Left, 1 - margin - x - 0.015f);
        for (int i = 0; i < shownLaps; ++i)
        {
            const int place = i + 1 < shownLaps ? i : last;
            const BestLap& lap = laps[size_t(place)];
            const float y = top + 0.062f + float(i) * pitch;
            const Colour& colour = isOwn(lap) ? paper : quiet;
            if (lap.time < 1)
                break;
            Print(std::to_string(place + 1), {x + 0.035f, y}, label, steel, Right);
            Print(lap.name, {x + 0.045f, y}, label, colour, Left, 0.15f);
            Print(FormatTimeFormat(lap.time, 2), {1 - margin, y}, label, colour, Right);
        }
    }

private:
    static std::vector<Row> ListRows(const ProfileRecord& record)
    {
        std::vector<Row> rows = {Row::Start, Row::Class, Row::Track, Row::Rider};
        if (record.moreTimeTrialOptions)
            rows.push_back(Row::PlayerOptions);
        return rows;
    }
};

std::shared_ptr<GameModeOptionsScreen> MakeQuickRaceOptions(PlayerProfile& player)
{
    return std::make_shared<QuickraceOptionsScreen>(player);
}

std::shared_ptr<GameModeOptionsScreen> MakeTimeTrialOptions(PlayerProfile& player)
{
    return std::make_shared<TimeTrialsOptionsScreen>(player);
}
