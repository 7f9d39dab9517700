#include "hud/ResultsPage.h"

#include "core/Format.h"
#include "core/GameState.h"
#include "gamedata/RaceSettings.h"
#include "hud/HudTexts.h"
#include "hud/RiderTable.h"
#include "race/Race.h"
#include "ui/MenuScreen.h"
#include "ui/TimeFormats.h"
#include "ui/UiTexts.h"
#include "view/cameras/Camera.h"

#include <algorithm>

using namespace look;

/// Lap times of each player at this machine, in ticks.
static std::array<std::vector<int>, maxLocalPlayers> lapsRidden;

void ForgetLaps()
{
    lapsRidden = {};
}

void NoteLaps()
{
    for (const auto& bike : race->bikes)
        if (const int player = bike->data.LocalPlayer(); player >= 0 && bike->crossedLine &&
                                                         bike->cursor.highestLap <= bike->laps + 1 &&
                                                         bike->times.lastLapShown < uint32_t(INT_MAX))
            lapsRidden[size_t(player)].push_back(int(bike->times.lastLapShown));
}

/// A computer rider may have no time from qualifying: 0.
static bool HasTime(const RaceBike& bike)
{
    return bike.times.bestLapInRace != 0 && bike.times.bestLapInRace != LapTimes::none;
}

static const RaceBike* FindQuickest()
{
    const RaceBike* quickest = nullptr;
    for (const auto& bike : race->bikes)
        if (HasTime(*bike) && !bike->entry.IsGhost() &&
            (!quickest || bike->times.bestLapInRace < quickest->times.bestLapInRace))
            quickest = bike.get();
    return quickest;
}

static RiderRow MakeRow(const RaceBike& bike, int place, const RaceBike* quickest)
{
    return {.place = std::to_string(place + 1),
            .name = bike.data.fullName.Text(),
            .best = LapText(HasTime(bike) ? bike.times.bestLapInRace : LapTimes::none),
            .isPlayer = IsPlayedHere(bike),
            .isQuickest = &bike == quickest};
}

/// What a rider has reached: a time, a gap, laps or points.
static std::string ResultText(const Standing& standing, bool isFirst)
{
    if (const int points = PointsInRace(*standing.bike); points >= 0)
        return std::to_string(points);
    if (isFirst)
        return FormatTimeFormat(standing.ticks, 2);
    return standing.lapsDown > 0 ? FormatText("%(%d)s", standing.lapsDown, LookupText(textLapsDown))
                                 : FormatSignedTimeFormat(standing.gap, 2);
}

/// Everybody who is in the table, and those who are still riding: they may finish before somebody who was lapped.
static std::vector<RiderRow> ListResults()
{
    const RaceBike* const quickest = FindQuickest();
    std::vector<RiderRow> rows;
    std::vector<const RaceBike*> listed;
    for (const Standing& standing : ListStandings(*race))
    {
        if (!standing.bike)
        {
            rows.emplace_back();
            continue;
        }
        rows.push_back(MakeRow(*standing.bike, standing.place, quickest));
        rows.back().time = ResultText(standing, listed.empty());
        if (standing.ratingGain)
            rows.back().rating = (*standing.ratingGain > 0 ? "+" : "") + std::to_string(*standing.ratingGain);
        listed.push_back(standing.bike);
    }
    if (raceSettings.scoring == Scoring::Championship)
        for (const RaceBike* const bike : race->order)
            if (bike->TakesPart() && std::find(listed.begin(), listed.end(), bike) == listed.end())
            {
                const int place = PlaceInRace(*bike);
                rows.insert(rows.begin() + std::min(place, int(rows.size())),
                            MakeRow(*bike, place, quickest));
            }
    return rows;
}

/// Pages with a list of riders on the left and a few choices on the right.
class TablePage : public MenuScreen
{
public:
    TablePage(TextId title, std::vector<MenuItem> items) : MenuScreen(LookupText(title), std::move(items))
    {
        kind = 0; // the race goes on behind it
        subtitle = race->track.data.name.Text();
        x = 0.65f;
    }

    void DrawBackground(float progress) override
    {
        MenuScreen::DrawBackground(progress);
        DrawRectangle(WholePicture(), Faded(night, 0.5f)); // twenty rows must be readable on it
    }

protected:
    void DrawChoices()
    {
        ListWidget list{.items = items,
                        .selection = selection,
                        .cursor = cursor,
                        .at = {x, 0.45f},
                        .shortest = 0.26f,
                        .longest = 0.30f};
        DrawListWidget(list);
    }
    std::vector<Hint> Hints() const override
    {
        return {{'u', LookupText(textMove)}, {'A', LookupText(textSelect)}};
    }
};

// Results

class ResultsPage : public TablePage
{
public:
    using TablePage::TablePage;

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        std::vector<RiderRow> rows = ListResults();
        DrawOwnPlace(rows);
        if (HasSeveralLaps())
        {
            Print(LookupText(textBest), {riderTableBest, topBarBottom - subtitleHeight / 2}, label, steel,
                  Right);
            DrawLaps();
        }
        else
            for (RiderRow& row : rows)
                row.best.clear(), row.isQuickest = false;
        DrawRiderTable(rows);
        DrawChoices();
    }

private:
    /// In a race of one lap, the lap's time would look wrong beside the race's: leaving the road adds to the lap's.
    static bool HasSeveralLaps()
    {
        return raceSettings.raceEnd != RaceEndCondition::LapCount || raceSettings.numLaps > 1;
    }

    /// Of the only player here, whoever the camera follows by now; null for several.
    static const RaceBike* FindOwnBike()
    {
        const auto own = std::find_if(race->bikes.begin(), race->bikes.end(),
                                      [](const auto& bike) { return IsPlayedHere(*bike); });
        return cameras.size() == 1 && own != race->bikes.end() ? own->get() : nullptr;
    }

    /// What the player wants to know first. Several players find themselves in the table.
    static void DrawOwnPlace(const std::vector<RiderRow>& rows)
    {
        const RaceBike* const own = FindOwnBike();
        const auto row = std::ranges::find(rows, true, &RiderRow::isPlayer);
        const auto riders = std::ranges::count_if(rows, [](const RiderRow& r) { return !r.name.empty(); });
        if (!own || row == rows.end() || riders < 2)
            return;
        constexpr float high = 0.062f;
        const float x = margin + NumberWidth(row->place.size(), high) + 0.018f;
        DrawNumber(row->place, {margin, 0.046f}, high, paper);
        Print("/" + std::to_string(riders), {x, 0.060f}, text, steel);
        Print(own->data.fullName.Text(), {x, 0.094f}, text, paper, Left, 0.30f);
    }

    /// Each lap, and what was lost on the best of them.
    void DrawLaps()
    {
        constexpr size_t maxLaps = 5;
        const RaceBike* const own = FindOwnBike();
        if (!own || lapsRidden[size_t(own->data.LocalPlayer())].empty())
            return;
        const std::vector<int>& laps = lapsRidden[size_t(own->data.LocalPlayer())];
        const auto [least, most] = std::minmax_element(laps.begin(), laps.end());
        const float top = topBarBottom, end = 1 - margin;
        DrawPanel({{x - 0.02f, top + 0.01f}, {1, top + 0.232f}}, 0.8f, true);
        Print(LookupText(textLapTimes), {x, top + 0.034f}, text, paper, Left, end - x);
        // A long race shows its last laps.
        const size_t first = laps.size() - std::min(laps.size(), maxLaps);
        for (size_t i = first; i < laps.size(); ++i)
        {
            const float y = top + 0.072f + float(i - first) * 0.032f;
            const int lost = laps[i] - *least;
            Print(std::to_string(i + 1), {x + 0.012f, y}, label, steel, Right);
            Print(FormatTimeFormat(laps[i], 2), {x + 0.105f, y}, label, lost ? paper : quiet, Right);
            if (lost == 0)
            {
                DrawSign(SignBest, {x + 0.128f, y}, 0.020f, redLit);
                continue;
            }
            const float wide = 0.085f * float(lost) / float(*most - *least);
            DrawRectangle({{x + 0.120f, y - 0.005f}, {x + 0.120f + wide, y + 0.005f}}, Faded(steel, 0.55f));
            Print(FormatSignedTimeFormat(lost, 2), {end, y}, label, steel, Right);
        }
    }
};

std::shared_ptr<Screen> MakeResultsPage(std::vector<MenuItem> choices)
{
    return std::make_shared<ResultsPage>(textResults, std::move(choices));
}

// Qualifying

class QualifyingPage : public TablePage
{
public:
    explicit QualifyingPage(std::vector<MenuItem> choices) : TablePage(textQualifying, std::move(choices))
    {
        kind = HandsOff;
    }

    /// The others are watched beside the table.
    void DrawBackground(float progress) override
    {
        MenuScreen::DrawBackground(progress);
        const Box2 whole = WholeScreen();
        DrawRectangle({WholePicture().min, {whole.min.x, whole.max.y}}, Faded(night, 0.7f));
        DrawFade({whole.min, {riderTableEnd + 0.3f, whole.max.y}}, Faded(night, 0.7f));
    }

    /// Everybody is watched from above the road.
    void Enter() override
    {
        for (Camera& camera : cameras)
            camera.requestedMode = CameraOrvel;
    }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        // Whoever reads this page is off the road meanwhile, but belongs in the table.
        std::vector<RaceBike*> bikes = OrderByBestLap(*race);
        std::erase_if(bikes, [](const RaceBike* bike)
                      { return bike->entry.IsGhost() || (bike->absent && !IsPlayedHere(*bike)); });
        std::ranges::stable_partition(bikes, [](const RaceBike* bike) { return HasTime(*bike); });
        const RaceBike* const quickest = FindQuickest();
        std::vector<RiderRow> rows;
        for (const RaceBike* const bike : bikes)
            rows.push_back(MakeRow(*bike, int(rows.size()), quickest));
        Print(LookupText(textBest), {riderTableBest, topBarBottom - subtitleHeight / 2}, label, steel, Right);
        DrawRiderTable(rows);
        DrawTimeLeft();
        DrawChoices();
    }

private:
    static void DrawTimeLeft()
    {
        if (RaceEndCondition(raceSettings.raceEnd) != RaceEndCondition::TimeLimit)
            return;
        const int left = std::max(raceSettings.timeLimit * 60 - std::max(race->clock, 0), 0);
        constexpr float y = 0.075f, icon = 0.034f;
        DrawSign(SignWatch, {margin + icon / 2, y}, icon, steel);
        Print(Running(FormatTimeFormat(left, 0)), {margin + icon + 0.012f, y}, heading);
    }
};

std::shared_ptr<Screen> MakeQualifyingPage(std::vector<MenuItem> choices)
{
    return std::make_shared<QualifyingPage>(std::move(choices));
}

bool IsQualifyingPageShown()
{
    return dynamic_cast<const QualifyingPage*>(CurrentScreen(PageLayer)) != nullptr;
}
