#include "frontend/TrackPanels.h"

#include "core/Format.h"
#include "core/Heap.h"
#include "frontend/FrontendTexts.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/SettingsBlock.h"
#include "gamedata/TextIds.h"
#include "render/TextureFiles.h"
#include "ui/Look.h"
#include "ui/MenuValues.h"
#include "view/track/TrackMap.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <memory>

using namespace look;

static FloatTweakVariable panelGap{"frontend/track_info_bars/info_bars_gap", 0.0055f, 0, 0.3f};
static FloatTweakVariable trackHeight{"frontend/track_info_bars/track_info_height", 0.1602f, 0, 0.3f};
static FloatTweakVariable roundNameHeight{"frontend/track_info_bars/round_name_height", 0.1602f, 0, 0.3f};
static FloatTweakVariable standingsHeight{"frontend/track_info_bars/championship_standings_height", 0.148f, 0,
                                          0.3f};
static FloatTweakVariable weatherX{"frontend/track_info_bars/weather_xoffset", 0.022f, 0, 0.3f};
static FloatTweakVariable weatherY{"frontend/track_info_bars/weather_yoffset", 0.023f, 0, 0.3f};
static FloatTweakVariable weatherHeight{"frontend/track_info_bars/weather_height", 0.1052f, 0, 0.3f};
static FloatTweakVariable iconSize{"frontend/track_info_bars/weather_icon_size", 0.0405f, 0, 0.3f};
static FloatTweakVariable iconGrowth{"frontend/track_info_bars/weather_icon_grow", 0.02f, 0, 0.3f};

/// How far each map is turned, in radians.
struct TrackAngles : private SettingsBlock
{
    TrackAngles() : SettingsBlock("frontend/track_splines")
    {
        for (int i = 0; i < trackCount; ++i)
            angles[size_t(i)] = std::make_unique<FloatTweakVariable>(Key(FormatText("track_%02d_rot", i)),
                                                                     0.0f, 0.0f, 6.28319f);
    }
    std::array<std::unique_ptr<FloatTweakVariable>, trackCount> angles;
};
static TrackAngles trackAngles;

/// Maps and flags are read when they are first seen, and go with the mode.
struct TrackPictures
{
    TrackPictures() { current = this; }
    ~TrackPictures() { current = nullptr; }
    static TrackPictures& Get() { return current ? *current : *NewInScope<TrackPictures>(); }

    const TrackMap& Map(int track)
    {
        auto& map = maps[size_t(track)];
        if (!map)
            map = std::make_unique<TrackMap>(BuildTrackMapMenu(tracks[size_t(track)].filename.Text()));
        return *map;
    }
    Texture* Flag(Country country)
    {
        std::string code = countryCodes[size_t(country)];
        std::transform(code.begin(), code.end(), code.begin(),
                       [](unsigned char c) { return std::tolower(c); });
        Texture*& flag = flags[size_t(country)];
        if (!flag)
            flag = OpenTextureFromFile(("(noassert)|frontend/flag_" + code + ".tex").c_str());
        return flag;
    }

private:
    static inline TrackPictures* current = nullptr;
    std::array<std::unique_ptr<TrackMap>, trackCount> maps;
    std::array<Texture*, countryCount> flags{};
};

void DrawMenuTrackMap(int track, const Point2& centre, float size, bool mirrored)
{
    const TrackMap& map = TrackPictures::Get().Map(track);
    if (!map.points.empty())
        DrawTrackMap(map, {.centre = centre,
                           .size = size,
                           .angle = *trackAngles.angles[size_t(track)],
                           .mirrored = mirrored,
                           .edge = steel,
                           .line = red});
}

float DrawTrackPanel(float x, float y, const TrackData& track)
{
    DrawPanel({{x, y}, {1, y + trackHeight}}, 0.7f, true);
    const float left = x + 0.01f, room = 1 - margin - left;
    Print(track.locationName.Text(), {left, y + 0.022f}, 22, paper, Left, room);
    Print(CountryName(int(track.country)), {left, y + 0.054f}, 15, steel, Left, room);
    DrawSpriteFull(TrackPictures::Get().Flag(track.country), {{left, y + 0.067f}, {x + 0.11f, y + 0.167f}});
    const float second = x + 0.125f;
    Print(FormatText("%d %s", track.length, LookupText(textMetres)), {second, y + 0.105f}, 15);
    Print(FormatText("%(%d)s", track.numTurns, LookupText(textCorners)), {second, y + 0.135f}, 15);
    return y + trackHeight + panelGap;
}

float DrawRoundPanel(float x, float y, const TrackData& track, int round)
{
    const float next = DrawTrackPanel(x, y, track);
    Print(FormatText("%s %d", LookupText(textRound), round), {1 - margin, y + 0.054f}, 15, paper, Right);
    return next;
}

float DrawRoundNamePanel(float x, float y, const std::string& name)
{
    DrawPanel({{x, y}, {1, y + roundNameHeight}}, 0.7f, true);
    PrintText(name.c_str(), TextStyle(22, paper),
              {{x + 0.01f, y + 0.005f}, {1 - margin, y + roundNameHeight}}, TextWrap);
    return y + roundNameHeight + panelGap;
}

float DrawStandingsPanel(float x, float y, const PlayerProfile& player)
{
    const CareerRecord& career = player.record.career.Current();
    const int position = career.StandingsPosition(career.event, player.rider);
    const int difficulty = std::clamp(career.difficulty, 0, 3);
    constexpr int ordinals = 20; // that have a text
    const std::string place = position < 0          ? "--"
                              : position < ordinals ? LookupText(textFirstOrdinal + TextId(position))
                                                    : std::to_string(position + 1);
    const auto line = [&](float below, const std::string& text) {
        Print(text, {x + 0.01f, y + below + 0.013f}, 15, paper, Left, 1 - margin - x - 0.01f);
    };
    const auto labelled = [](TextId label, const std::string& value)
    { return LabelValue(LookupText(label), value); };

    DrawPanel({{x, y}, {1, y + standingsHeight}}, 0.7f, true);
    line(0.005f, LookupText(raceClasses[player.record.career.championship].name));
    line(0.047f, labelled(textCareerDifficulty, LookupText(textFirstDifficulty + TextId(difficulty))));
    line(0.08f, labelled(textPosition, place));
    line(0.113f, labelled(textPoints, std::to_string(career.StandingsPoints(career.event, player.rider))));
    return y + standingsHeight + panelGap;
}

/// One track is ridden in the evening.
static Texture* WeatherIcon(int track, int weather)
{
    constexpr int sunset = 3;
    return pictures.weather[track == trainingTrack && weather == int(Weather::Cloudy) ? sunset : weather];
}

float DrawWeatherPanel(float x, float y, int track, int weather, float cursor)
{
    constexpr int weathers = 3;
    DrawPanel({{x, y}, {1, y + weatherHeight}}, 0.7f, true);
    const float middle = y + weatherY + (iconSize + iconGrowth) / 2;
    float at = x + weatherX;
    for (int i = 0; i < weathers; ++i)
    {
        const float weight = std::max(1 - std::abs(cursor - float(i)), 0.0f);
        const float size = iconSize + weight * iconGrowth;
        const uint8_t light = uint8_t(90 + weight * 38);
        DrawRectangle({{at, middle + 0.036f}, {at + size, middle + 0.039f}}, Faded(paper, weight));
        DrawSpriteFull(WeatherIcon(track, i), {{at, middle - size / 2}, {at + size, middle + size / 2}},
                       {light, light, light, 255});
        at += size + 0.022f;
    }
    Print(LookupText(textFirstWeather + TextId(weather)), {at, middle}, label, quiet, Left, 1 - margin - at);
    return y + weatherHeight + panelGap;
}
