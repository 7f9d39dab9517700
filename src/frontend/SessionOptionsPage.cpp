#include "frontend/SessionOptionsPage.h"

#include "core/Format.h"
#include "core/Strings.h"
#include "frontend/FrontendTexts.h"
#include "gamedata/Profiles.h"
#include "gamedata/Settings.h"
#include "gamedata/TextIds.h"
#include "gamedata/UnlockableGoals.h"
#include "ui/MenuScreen.h"
#include "ui/TextPages.h"

#include <algorithm>

static std::vector<EnumChoice> ListTexts(TextId first, int count)
{
    std::vector<EnumChoice> texts;
    for (int i = 0; i < count; ++i)
        texts.emplace_back(LookupText(first + TextId(i)));
    return texts;
}

std::vector<EnumChoice> ListTrackOrders()
{
    return ListTexts(textFirstTrackOrder, 3);
}
std::vector<EnumChoice> ListGrids()
{
    constexpr TextId random = textFirstWeather + 4;
    std::vector<EnumChoice> grids;
    for (const TextId text : {textByLastResult, textByQualifying, random, textByPoints,
                              textByLastResultReversed, textByPointsReversed})
        grids.emplace_back(LookupText(text));
    return grids;
}
std::vector<EnumChoice> ListScorings()
{
    return ListTexts(textFirstScoring, 4);
}
static std::vector<EnumChoice> ListTagRules()
{
    return ListTexts(textFirstTagRule, 3);
}
std::vector<EnumChoice> ListCollisions()
{
    return {LookupText(textOn), LookupText(textOff), LookupText(textNoWrongWayHits)};
}
std::vector<EnumChoice> ListLaps()
{
    std::vector<EnumChoice> laps;
    for (int choice = 0; choice < 8; ++choice)
        laps.emplace_back(std::to_string(GetRaceLapCount(0, choice)));
    laps.emplace_back(LookupText(textFullDistance));
    return laps;
}
std::vector<EnumChoice> ListComputerRiders()
{
    std::vector<EnumChoice> riders = ListTexts(textFirstDifficulty, 4);
    riders.insert(riders.begin(), LookupText(textOff));
    return riders;
}

std::vector<std::string> Describe(const SessionFacts& facts)
{
    const auto line = [](TextId label, const std::vector<EnumChoice>& choices, int value)
    {
        return LabelValue(LookupText(label),
                          choices[size_t(std::clamp(value, 0, int(choices.size()) - 1))].text);
    };
    std::vector<std::string> lines = {line(textScoring, ListScorings(), facts.scoring)};
    if (facts.scoring == uint8_t(Scoring::Tag) && facts.tagMode)
        lines.push_back(line(textTagRules, ListTagRules(), *facts.tagMode));
    const bool isTimed = facts.scoring == uint8_t(Scoring::Qualify);
    if (isTimed && facts.qualifyingMinutes > 0)
        lines.push_back(FormatText("%(%d)s", int(facts.qualifyingMinutes), LookupText(textQualifyingFor)));
    if (isTimed)
        for (const TextId label : {textRaceLaps, textComputerRiders, textGrid})
            lines.push_back(LabelValue(LookupText(label), LookupText(textWithout)));
    else
        lines.insert(lines.end(), {line(textRaceLaps, ListLaps(), facts.laps),
                                   line(textComputerRiders, ListComputerRiders(), facts.aiDifficulty),
                                   line(textGrid, ListGrids(), facts.grid)});
    if (!isTimed && facts.grid == SessionOptions::Qualified && facts.qualifyingMinutes > 0)
        lines.back() += FormatText(" (%d %s)", int(facts.qualifyingMinutes), LookupText(textMinutes));
    lines.push_back(line(textCollisions, ListCollisions(), facts.collisions));
    return lines;
}

// What each kind of stunt is worth

class StuntScoresPage : public MenuScreen
{
public:
    StuntScoresPage() : MenuScreen(LookupText(textStuntScores), {})
    {
        /// In the order of the rows; the value's place among the options' scores, and how far a press changes it.
        static constexpr struct
        {
            int score, step;
            bool isPercentage = false; ///< of a place's bonus, or of a track's time
        } rows[] = {{9, 10, true}, {7, 25}, {8, 25}, {0, 5},  {1, 5},        {4, 1},
                    {2, 1},        {3, 5},  {5, 50}, {6, 50}, {10, 10, true}};
        for (size_t i = 0; i < std::size(rows); ++i)
        {
            const size_t score = size_t(rows[i].score);
            values.push_back(std::make_unique<IntValue>(LookupText(textFirstStuntScore + TextId(i)),
                                                        sessionOptions.stuntScores[score], 0,
                                                        SessionOptions::maxStuntScores[score], rows[i].step));
            if (rows[i].isPercentage)
                values.back()->format = [](int value) { return std::to_string(value) + "%"; };
            items.push_back({.value = values.back().get()});
        }
    }

private:
    std::vector<std::unique_ptr<IntValue>> values;
};

// The options

static bool HasQualifying(const SessionOptions& o)
{
    return o.grid == SessionOptions::Qualified && o.scoring != uint8_t(Scoring::Qualify);
}

class SessionOptionsPage : public MenuScreen
{
public:
    enum Row
    {
        Options,
        LoadPreset,
        StuntScores,
        SavePreset
    };

    /// `isNew`: for a game that doesn't exist yet. Leaving the page then leads to saving its preset.
    SessionOptionsPage(bool hasWeather, bool isNew)
        : MenuScreen(LookupText(textGameType), {}), hasWeather(hasWeather), isNew(isNew)
    {
        if (isNew)
            back = LookupText(textSavePreset);
    }

    void Enter() override
    {
        hasQualified = HasQualifying(sessionOptions) && !sessionOptions.qualifyingLeg;
        FillRows();
    }

    void Update() override
    {
        FillRows();
        MenuScreen::Update();
    }

    int HandleInput(uint32_t buttons) override
    {
        const int row = MenuScreen::HandleInput(buttons);
        return row >= 0 ? kinds[size_t(row)] : row;
    }

private:
    void Add(MenuValue& value)
    {
        items.push_back({.value = &value});
        kinds.push_back(Options);
    }
    void Add(TextId text, Row kind)
    {
        items.push_back({.text = LookupText(text)});
        kinds.push_back(kind);
    }

    /// Some rows are there only with certain options.
    void FillRows()
    {
        SessionOptions& o = sessionOptions;
        const bool isTimed = o.scoring == uint8_t(Scoring::Qualify);
        o.mirror = o.reverse = 0;
        o.qualifyingLeg = HasQualifying(o) && !hasQualified;
        items.clear();
        kinds.clear();
        if (!isNew)
            Add(textLoadPreset, LoadPreset);
        Add(order);
        if (hasWeather && o.trackOrder != SessionOptions::SingleRace)
            Add(weather);
        Add(scoring);
        if (o.scoring == uint8_t(Scoring::Tag))
            Add(tagRules);
        if (o.scoring == uint8_t(Scoring::Stunt))
            Add(textStuntScores, StuntScores);
        if (!isTimed)
            Add(grid);
        if (isTimed || HasQualifying(o))
            Add(minutes);
        if (!isTimed)
        {
            Add(laps);
            Add(computerRiders);
        }
        Add(collisions);
        if (!isNew)
            Add(textSavePreset, SavePreset);
    }

    static std::vector<EnumChoice> ListDifficulties()
    {
        std::vector<EnumChoice> choices = ListComputerRiders();
        const bool mustBeEarned =
            std::ranges::any_of(unlockableGoals, [](const UnlockableGoalData& goal)
                                { return goal.reward == UnlockableGoalData::Difficulty; });
        choices.back().enabled = !mustBeEarned || AnyPlayerHasProfileFlag();
        return choices;
    }

    const bool hasWeather, isNew;
    bool hasQualified = false; ///< it isn't repeated for whoever only looks at other grids
    std::vector<int> kinds;    ///< of the rows
    EnumValue order{LookupText(textRaces), sessionOptions.trackOrder, ListTrackOrders()};
    EnumValue weather{LookupText(textWeather), sessionOptions.weather, ListTexts(textFirstWeather, 5)};
    EnumValue scoring{LookupText(textScoring), sessionOptions.scoring, ListScorings()};
    EnumValue tagRules{LookupText(textTagRules), sessionOptions.tagMode, ListTagRules()};
    EnumValue grid{LookupText(textGrid), sessionOptions.grid, ListGrids()};
    IntValue minutes{LookupText(textQualifyingMinutes), sessionOptions.qualifyingMinutes, 2, 60};
    EnumValue laps{LookupText(textRaceLaps), sessionOptions.laps, ListLaps()};
    EnumValue computerRiders{LookupText(textComputerRiders), sessionOptions.aiDifficulty, ListDifficulties()};
    EnumValue collisions{LookupText(textCollisions), sessionOptions.collisions, ListCollisions()};
};

// Presets

SessionPresetsPage::SessionPresetsPage(TextId title, bool hasCustomRules)
    : MenuWithRider(LookupText(title), {}), hasCustomRules(hasCustomRules)
{
}

void SessionPresetsPage::Enter()
{
    items.clear();
    for (const std::string& name : BuildSessionPresetList(hasCustomRules))
        items.push_back({name});
    Select(chosenSessionPreset);
}

static void BeginSeries(int championship)
{
    SessionOptions& o = sessionOptions;
    o.qualifyingLeg = HasQualifying(o);
    o.Prepare(raceClasses[championship].type);
}

void PrepareSessionRaces(int championship)
{
    SessionOptions& o = sessionOptions;
    const uint8_t order = o.trackOrder;
    if (order == SessionOptions::SingleRace)
        o.trackOrder = SessionOptions::Shuffled;
    BeginSeries(championship);
    o.trackOrder = order;
    if (order == SessionOptions::SingleRace)
        o.raceCount = 1;
}

static void ChoosePreset(int championship)
{
    const auto page = std::make_shared<SessionPresetsPage>(textLoadPreset, false);
    page->championship = championship;
    GoToScreen(page,
               [=](int row)
               {
                   if (row >= 0)
                   {
                       chosenSessionPreset = row;
                       sessionOptions = settings.presets[size_t(row)];
                       BeginSeries(championship);
                   }
                   GoBack();
               });
}

static void StorePreset(int number, const std::string& name)
{
    CopyText(sessionOptions.name, name);
    sessionOptions.isPreset = 1;
    settings.presets[size_t(number)] = sessionOptions;
    chosenSessionPreset = number;
    SaveSettingsIfChanged();
}

static void NamePreset(int number, const std::function<void()>& closed)
{
    const SessionOptions& preset = settings.presets[size_t(number)];
    const std::string name = preset.isPreset ? preset.name
                                             : FormatText("%(%d)s", number - builtInPresetCount + 1,
                                                          LookupText(textFirstPresetName));
    AskForText({.title = LookupText(textPresetName), .text = name, .maxLength = 32},
               [=](const std::string& entered)
               {
                   StorePreset(number, entered);
                   closed();
               });
}

/// `closed` follows, whether something was kept or not.
static void SavePreset(const std::function<void()>& closed)
{
    std::vector<MenuItem> items;
    for (int i = builtInPresetCount; i < sessionPresetCount; ++i)
        if (const SessionOptions& preset = settings.presets[size_t(i)]; preset.isPreset)
            items.push_back({preset.name});
        else
        {
            items.push_back({LookupText(textNewPreset)});
            break;
        }
    const auto page = std::make_shared<MenuScreen>(LookupText(textSavePreset), std::move(items));
    const int own = chosenSessionPreset - builtInPresetCount;
    const int last = int(page->items.size()) - 1; // nothing is lost there
    page->Select(own >= 0 && own < last ? own : last);
    GoToScreen(page,
               [=](int row)
               {
                   if (row < 0)
                       return closed();
                   const int number = row + builtInPresetCount;
                   if (!settings.presets[size_t(number)].isPreset)
                       return NamePreset(number, closed);
                   ShowAlert(LookupText(textOverwritePreset), {},
                             [=](int answer)
                             {
                                 if (answer == 0)
                                     NamePreset(number, closed);
                             },
                             {.mayGoBack = true});
               });
}

static void ShowOptions(int championship, bool isNew, std::function<void()> closed)
{
    GoToScreen(std::make_shared<SessionOptionsPage>(isNew || raceClasses[championship].hasWeather, isNew),
               [=](int row)
               {
                   if (row == SessionOptionsPage::LoadPreset)
                       ChoosePreset(championship);
                   else if (row == SessionOptionsPage::StuntScores)
                       GoToScreen(std::make_shared<StuntScoresPage>());
                   else if (row == SessionOptionsPage::SavePreset)
                       SavePreset([] { GoBack(); });
                   else if (row == Screen::Back)
                       closed();
               });
}

void ShowSessionOptions(int championship, std::function<void()> closed)
{
    ShowOptions(championship, false, std::move(closed));
}

void ShowCustomRules(int championship)
{
    const auto returnToPresets = []
    {
        PopMenuHistoryTo<SessionPresetsPage>();
        GoBack();
    };
    ShowOptions(championship, true, [=] { SavePreset(returnToPresets); });
}
