#include "frontend/TrackSelect.h"

#include "frontend/FrontendTexts.h"
#include "frontend/TrackPanels.h"
#include "gamedata/RaceClasses.h"
#include "input/Input.h"
#include "sound/Sound.h"
#include "ui/MenuScreen.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <utility>

using namespace look;

static FloatTweakVariable menuFont{"frontend/track_select/menu_font", 15.6821f, 10, 30};
static FloatTweakVariable menuY{"frontend/track_select/menu_y", 0.0545f, 0, 0.75f};
static FloatTweakVariable mapX{"frontend/track_info_bars/spline_x", 0.5f, 0, 1};
static FloatTweakVariable mapSize{"frontend/track_info_bars/spline_size", 0.15f, 0, 1};

/// Over a track that can't be ridden.
static struct
{
    FloatTweakVariable y{"frontend/track_info_bars/lock_y", 0.39f, 0, 0.75f};
    FloatTweakVariable size{"frontend/track_info_bars/lock_size", 0.1618f, 0, 0.2f};
    FloatTweakVariable angle{"frontend/track_info_bars/lock_ang", 0.5482f, 0, 6.28319f};
    FloatTweakVariable textSize{"frontend/track_info_bars/locked_font", 15, 10, 20};
} lock;

class TrackSelectScreen : public Page
{
public:
    explicit TrackSelectScreen(const TrackSelectOptions& options)
        : Page(LookupText(textChooseTrack)), choice(options.choice), options(options)
    {
        subtitle = options.subtitle;
        const bool hasRaceClass = options.championship >= 0 && options.championship < championshipCount;
        const RaceClass* const raceClass = hasRaceClass ? &raceClasses[options.championship] : nullptr;
        for (const TrackData& track : tracks)
            if (track.key.IsSet() && (!raceClass || track.type == raceClass->type))
            {
                ids.push_back(track.index);
                items.push_back({.text = track.locationName.Text(), .locked = !IsOpenTrack(track.index)});
            }
        hasWeather = options.weather && raceClass && raceClass->hasWeather;
        if (raceClass)
            skin = Skin(raceClass->light);

        auto row = std::find(ids.begin(), ids.end(), choice.track);
        if (row == ids.end())
            row = std::find_if(ids.begin(), ids.end(), IsOpenTrack);
        selection = row == ids.end() ? 0 : int(row - ids.begin());
        cursor = float(selection);
        weather = std::clamp(int(choice.weather), 0, int(Weather::Rainy));
        weatherCursor = float(weather);
    }

    void Update() override
    {
        StepMenuCursor(selection, items, cursor);
        StepMenuCursor(weather, weathers, weatherCursor);
    }

    int HandleInput(uint32_t buttons) override
    {
        if (buttons & (ButtonUp | ButtonDown) && cursor == float(selection) &&
            Step(selection, items, buttons & ButtonUp ? -1 : 1))
            choice.variation = 0;
        if (buttons & (ButtonLeft | ButtonRight) && hasWeather && weatherCursor == float(weather))
            Step(weather, weathers, buttons & ButtonLeft ? -1 : 1);
        if (buttons & ButtonSelect)
        {
            if (IsOpen())
                return Choose();
            PlaySound(Sample::Refused);
        }
        if (buttons & ButtonBack)
            return Back;
        if (buttons & ButtonExtra && std::exchange(choice.variation, 0) != 0)
            PlaySound(Sample::MenuChoice);
        return Nothing;
    }

    TrackChoice choice;

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        ListWidget list{.items = items,
                        .selection = selection,
                        .cursor = cursor,
                        .at = {margin, topBarBottom + menuY},
                        .halfWindow = 4,
                        .size = menuFont,
                        .shortest = 0.25f,
                        .longest = 0.25f};
        DrawListWidget(list);
        const int track = ids[size_t(selection)];
        if (IsOpen())
            DrawMenuTrackMap(track, {mapX, ContentMiddle()}, 2 * mapSize, choice.variation & 1);
        else
            DrawLock();
        float y = topBarBottom + 0.01f;
        if (options.information)
            y = DrawTrackPanel(trackPanelsX, y, tracks[size_t(track)]);
        if (hasWeather)
            DrawWeatherPanel(trackPanelsX, y, track, weather, weatherCursor);
    }
    std::vector<Hint> Hints() const override
    {
        std::vector<Hint> hints = {{'u', LookupText(textChooseTrack)}};
        if (hasWeather)
            hints.push_back({'l', LookupText(textWeather)});
        hints.push_back({'B', LookupText(textBack)});
        if (IsOpen())
            hints.push_back({'A', LookupText(textSelect)});
        return hints;
    }

private:
    bool IsOpen() const { return IsOpenTrack(ids[size_t(selection)]); }

    static void DrawLock()
    {
        const Point2 centre{mapX, lock.y}, half{lock.size / 2, lock.size / 2};
        DrawRotatedSprite(startUpIcons.padlock, WholeTexture, {centre - half, centre + half}, centre,
                          lock.angle, {70, 70, 70, 200});
        Print(LookupText(textNotAvailable), {mapX, lock.y + 0.8f * lock.size}, lock.textSize, quiet, Middle);
    }

    static bool Step(int& selection, MenuItems items, int step)
    {
        const int before = selection;
        StepMenuSelection(selection, items, step);
        if (selection == before)
            return false;
        PlaySound(Sample::MenuRow);
        return true;
    }

    int Choose()
    {
        choice.track = ids[size_t(selection)];
        choice.weather = Weather(weather);
        return choice.track;
    }

    const TrackSelectOptions options;
    std::vector<int> ids; ///< of each row
    std::vector<MenuItem> items;
    int selection = 0;
    float cursor = 0;
    const std::array<MenuItem, 3> weathers{};
    int weather = 0;
    float weatherCursor = 0;
    bool hasWeather = false;
};

void ShowTrackSelect(const TrackSelectOptions& options, std::function<void(const TrackChoice&)> chosen)
{
    const auto page = std::make_shared<TrackSelectScreen>(options);
    GoToScreen(page,
               [page = page.get(), chosen = std::move(chosen)](int result)
               {
                   const TrackChoice choice = page->choice;
                   GoBack();
                   if (result >= 0)
                       chosen(choice);
               });
}
