#include "hud/Hud.h"

#include "core/Cheats.h"
#include "core/Format.h"
#include "gamedata/DebugSettings.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/Settings.h"
#include "hud/CrashIndicatorTweaks.h"
#include "hud/HudTexts.h"
#include "hud/LessonDisplay.h"
#include "hud/Messages.h"
#include "hud/RaceDisplay.h"
#include "hud/ResultsPage.h"
#include "hud/RiderTable.h"
#include "race/Race.h"
#include "sound/Sound.h"
#include "ui/Screen.h"
#include "view/cameras/Camera.h"
#include "view/track/TrackMap.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

using namespace look;

/// What the display remembers about the bike in a view.
struct WatchedBike
{
    const RaceBike* bike = nullptr;
    RaceReadings readings = {};
    int lastSector = -1;
    std::array<uint32_t, 4> bestSectors{}; ///< before the sector that ended last
    int gapUntil = 0;                      ///< in Race::ticks, as the next ones
    int lapUntil = 0;
    int place = 0, movedUntil = 0;
};
static std::array<WatchedBike, maxLocalPlayers> watched;

constexpr int lampCount = 5, lampTicks = 36, lampsShownFor = 60;

static struct
{
    std::vector<Point2> line; ///< of the track, in a square from -1 to 1
    Texture* lamp = nullptr;
    int lampsLit = 0;
    int goneSince = 0;  ///< ticks
    float strength = 0; ///< the display fades in and out
} display;

void LoadRaceDisplay()
{
    const std::string lamp = FormatText("(noassert)|tracks/%s/startlights.tex", race->track.data.key.Text());
    display = {.line = BuildTrackMapRace(race->track).Line(), .lamp = OpenTextureFromFile(lamp.c_str())};
    if (initCheats[Cheat::MirrorTrack])
        for (Point2& point : display.line)
            point.x = -point.x;
    ResetRaceDisplay();
}

void ResetRaceDisplay()
{
    watched = {};
    display.lampsLit = 0;
    display.goneSince = lampsShownFor;
    display.strength = 0;
    ResetRaceMessages();
    ForgetLaps();
}

// Readings

/// A rider who is laps ahead has been where the other one is now several times: `since` counts from the last time.
static int TicksOfWholeLaps(const RaceBike& ahead, const RaceBike& behind, int since)
{
    const uint32_t lap = ahead.times.lastLapShown;
    if (lap == LapTimes::none)
        return 0;
    const float between = float(ahead.RaceDistance() - behind.RaceDistance()) / 65536;
    return std::max(int(std::lround(between - float(since) / float(lap))), 0) * int(lap);
}

/// The time between two bikes: how long ago the one ahead was where the other is now.
static int GapTo(const RaceBike& ahead, const RaceBike& behind)
{
    const int point = behind.cursor.point;
    if (point < 0 || size_t(point) >= ahead.pointClocks.size())
        return 0;
    // Clocks are kept for each point of the road until the next one is reached. Late joiners have seen bikes on the
    // road before their own clock ran.
    const auto passed = [&](int at)
    { return std::max(ahead.pointClocks[size_t(race->track.PointAt(at))], 0); };
    const int entered = passed(point - 1), left = passed(point);
    const float way = ahead.cursor.point == point ? std::max(ahead.cursor.fraction, 0.01f) : 1;
    const float share = std::min(behind.cursor.fraction / way, 1.0f);
    const int since = std::max(race->clock - entered - int(float(left - entered) * share), 0);
    return std::min(since + TicksOfWholeLaps(ahead, behind, since), 60 * 600);
}

static const RaceBike* FindRival(const RaceBike& bike, int step)
{
    for (int i = bike.position + step; i >= 0 && i < int(race->order.size()); i += step)
        if (const RaceBike* const rival = race->order[size_t(i)]; rival->TakesPart())
            return rival->HasFinished() ? nullptr : rival;
    return nullptr;
}

static RaceReadings::Rival ReadRival(const RaceBike& bike, int step)
{
    const RaceBike* const rival = FindRival(bike, step);
    if (!rival)
        return {};
    return {rival->data.ShortName(), step < 0 ? GapTo(*rival, bike) : GapTo(bike, *rival)};
}

static void ReadRivals(const RaceBike& bike, RaceReadings& r)
{
    // At first nobody has passed any point. Where points or best laps count, whoever is in front isn't ahead.
    if (race->clock < 60 * 5 || bike.HasFinished() || raceSettings.scoring != Scoring::Championship)
    {
        r.ahead = r.behind = {};
        return;
    }
    r.ahead = ReadRival(bike, -1);
    r.behind = ReadRival(bike, 1);
}

static void ReadSector(WatchedBike& w)
{
    constexpr int shownFor = 180;
    const LapTimes& times = w.bike->times;
    if (times.lastSector != w.lastSector)
    {
        const size_t sectors = race->track.sectors.size() + 1, sector = size_t(times.lastSector) % sectors;
        const uint32_t best = w.bestSectors[std::min(sector, w.bestSectors.size() - 1)];
        const bool hasTime = times.lastSector >= 0 && times.sectorTime != LapTimes::none;
        const bool hasGap = hasTime && best != LapTimes::none;
        if (hasGap)
        {
            w.readings.sectorGap = int(times.sectorTime) - int(best);
            w.gapUntil = race->ticks + shownFor;
        }
        if (hasTime && w.bike->IsLocalPlayer())
            PlaySound(!hasGap                    ? Sample::Lap
                      : w.readings.sectorGap < 0 ? Sample::BetterLap
                                                 : Sample::WorseLap,
                      0.5f);
        w.lastSector = times.lastSector;
    }
    w.bestSectors = times.bestSectors;
    w.bestSectors[race->track.sectors.size()] = times.bestLap; // it may be from another day
    w.readings.showSectorGap =
        race->ticks < w.gapUntil && raceSettings.messages.split != OverlayMessageOption::Never;
}

static void ReadPlace(WatchedBike& w)
{
    constexpr int shownFor = 120;
    const RaceBike& bike = *w.bike;
    RaceReadings& r = w.readings;
    r.riders = CountPlaces(*race);
    r.place = PlaceInRace(bike) + 1;
    if (r.place != w.place && w.place > 0 && race->clock > 0)
    {
        r.moved = w.place - r.place;
        w.movedUntil = race->ticks + shownFor;
    }
    else if (race->ticks >= w.movedUntil)
        r.moved = 0;
    w.place = r.place;
}

/// Until the current lap is the bike's last, or its stunts are worth nothing.
static int TimeLeft(const RaceBike& bike)
{
    const bool isLimited = raceSettings.scoring == Scoring::Stunt ||
                           RaceEndCondition(raceSettings.raceEnd) == RaceEndCondition::TimeLimit;
    return isLimited && !bike.HasFinished() ? std::max(bike.times.timeLimit - std::max(race->clock, 0), 0)
                                            : -1;
}

/// The stunt in progress, or the one that ended last.
static RaceReadings::Stunt ReadStunt(const StuntScore& score)
{
    static constexpr std::pair<Stunt, TextId> names[] = {{Stunt::CleanSection, textCleanSection},
                                                         {Stunt::Wheelie, textWheelie},
                                                         {Stunt::Endo, textStoppie},
                                                         {Stunt::Powerslide, textPowerslide},
                                                         {Stunt::Burnout, textBurnout},
                                                         {Stunt::Overtake, textOvertaking},
                                                         {Stunt::Jump, textJump},
                                                         {Stunt::Kill, textKnockDown}};
    RaceReadings::Stunt newest;
    int hold = -1;
    for (const auto& [stunt, name] : names)
        if (const StuntScore::Line& line = score[stunt]; line.pending > 0 && line.hold > hold)
        {
            newest = {LookupText(name), line.pending};
            hold = line.hold;
        }
    return newest;
}

/// The time of a lap that has just ended stands still for a moment, so that it can be read.
static void ReadLapTimes(WatchedBike& w)
{
    constexpr int shownFor = 180;
    const LapTimes& times = w.bike->times;
    RaceReadings& r = w.readings;
    const bool hasLap = times.lastLapShown < uint32_t(INT_MAX);
    if (w.bike->crossedLine && hasLap)
        w.lapUntil = race->ticks + shownFor;
    const bool stands = hasLap && (race->ticks < w.lapUntil || w.bike->HasFinished());
    // Whoever starts beyond the line, in the pit lane, is timed before the lights go out.
    const int sinceLine = times.running ? std::max(race->clock - times.lapStart, 0) : 0;
    r.lapTime = stands ? int(times.lastLapShown) : sinceLine;
    const int best = times.bestLap < uint32_t(INT_MAX) ? int(times.bestLap) : -1;
    const int beaten = std::exchange(r.bestLap, best);
    // A rider's own machine may correct it a little later.
    const bool beatsNow = w.bike->crossedLine && beaten >= 0 && best < beaten;
    r.isNewBest = stands && (r.isNewBest || beatsNow);
}

static void Read(WatchedBike& w, const Camera& camera)
{
    const RaceBike& bike = *w.bike;
    RaceReadings& r = w.readings;
    constexpr int calm = 15; // riders side by side pass each other again and again
    if (w.place == 0 || race->ticks % calm == 0)
    {
        ReadPlace(w);
        ReadRivals(bike, r);
    }
    r.lap = DescribeLap(bike);
    ReadLapTimes(w);
    r.timeLeft = TimeLeft(bike);
    r.points = PointsInRace(bike);
    r.stunt = raceSettings.scoring == Scoring::Stunt ? ReadStunt(bike.stunts) : RaceReadings::Stunt();
    r.gear = bike.pose.displayGear;
    r.speed = std::max(int(std::lround(bike.pose.displaySpeed)), 0);
    r.unit = LookupText(bike.showsKmh ? textKilometres : textMiles);
    const GPBike& body = bike.physics->body;
    r.revs = (bike.pose.displayRevs - body.minRevs) / std::max(body.handling.maxRevs - body.minRevs, 1.0f);
    r.showEngine = camera.target == &bike && !camera.IsOnBike() && !bike.HasFinished();
    ReadSector(w);
}

// The start

/// There are no lights in qualifying that players begin in their own time, unless they are early.
static bool IsAtLights()
{
    return race->start.step == StartStep::Lights && !race->start.WaitsForPlayers();
}

static void UpdateStartLights()
{
    // The last one comes on one interval before the start.
    const int ticks = race->clock + (lampCount + 1) * lampTicks;
    const bool isLit = IsAtLights() && race->clock < 0 && ticks > 0;
    const int lit = isLit ? std::min(ticks / lampTicks, lampCount) : 0;
    if (lit > display.lampsLit)
        PlaySound(Sample::Lap);
    else if (lit < display.lampsLit)
    {
        PlaySound(Sample::BetterLap);
        display.goneSince = 0;
    }
    if (lit == 0)
        ++display.goneSince;
    display.lampsLit = lit;
}

// A tick

static bool IsWanted()
{
    return race->start.step >= StartStep::Lights && !race->replay.isPlaying && !race->Ends() &&
           raceSettings.mode != GameMode::Demo && !CurrentScreen(PageLayer);
}

void FadeRaceDisplay()
{
    constexpr float step = 0.12f;
    display.strength = std::clamp(display.strength + (IsWanted() ? step : -step), 0.0f, 1.0f);
}

void UpdateRaceDisplay()
{
    if (race->replay.isPlaying) // nobody reads it, and the race goes on as it stood
        return;
    for (const Camera& camera : cameras)
    {
        WatchedBike& w = watched[size_t(camera.viewIndex)];
        // After the finish everybody sees the winner, but reads how their own race ended.
        const bool hasFinished =
            w.bike && w.bike->IsLocalPlayer() && w.bike->HasFinished() && !firstCameraAlone;
        if (w.bike != camera.target && !hasFinished)
        {
            w = {.bike = camera.target};
            if (w.bike)
                w.lastSector = w.bike->times.lastSector;
        }
        if (w.bike)
            Read(w, camera);
    }
    UpdateStartLights();
    UpdateRaceMessages();
    NoteLaps();
}

// A frame

static std::vector<MapRider> RidersOnMap(const RaceBike* only)
{
    std::vector<MapRider> riders;
    for (const RaceBike* const bike : race->order)
        if (bike->TakesPart() && bike->cursor.point >= 0)
        {
            const auto view = std::ranges::find(watched, bike, &WatchedBike::bike);
            const bool isMarked = view != watched.end() && (!only || bike == only);
            riders.push_back({float(bike->cursor.place) / 65536, isMarked ? view->readings.place : 0});
        }
    return riders;
}

/// Who is who on the map for three players, in the order of the race.
static void DrawPlayersBelowMap(float left)
{
    constexpr float inset = 0.02f;
    const float column = (ScreenRight() - left - 2 * inset) / 3;
    float x = left + inset;
    std::multimap<int, const RaceBike*> players;
    for (const WatchedBike& w : watched)
        if (w.bike)
            players.emplace(w.readings.place, w.bike);
    for (const auto& [number, bike] : players)
    {
        const std::string place = std::to_string(number);
        const float wide = Width(place, text) + 0.008f;
        Print(place, {x, 0.722f}, text);
        Print(bike->data.ShortName(), {x + wide, 0.722f}, label, steel, Left, column - wide - 0.01f);
        x += column;
    }
}

/// For whoever tunes the handling: how near each view's bike is to a fall, by the causes that are switched on.
static void DrawCrashIndicator(const View& view, const RaceBike& bike)
{
    const CrashIndicatorTweaks& tweaks = crashIndicatorTweaks;
    if (!tweaks.enable)
        return;
    const GPBike& body = bike.physics->body;
    const std::pair<bool, float> risks[] = {
        {tweaks.general, body.crashRiskImpact}, {tweaks.slide, body.crashRiskSlide},
        {tweaks.steer, body.crashRiskRoll},     {tweaks.lean, body.crashRiskLean},
        {tweaks.tilt, body.crashRiskBodyDown},  {tweaks.damage, bike.damage}};
    float highest = 0;
    for (const auto& [counts, risk] : risks)
        if (counts)
            highest = std::max(highest, std::min(risk, 1.0f));
    const float middle = (view.box.min.x + view.box.max.x) / 2, bottom = view.box.max.y - 0.03f;
    DrawRectangle({{middle - 0.1f, bottom - 0.01f}, {middle + 0.1f, bottom}}, Faded(night, 0.7f));
    DrawRectangle({{middle - 0.1f, bottom - 0.01f}, {middle - 0.1f + 0.2f * highest, bottom}}, red);
}

static void DrawMaps(const std::vector<View>& views)
{
    if (!raceSettings.showMap || display.line.size() < 3)
        return;
    const auto draw = [](const Point2& at, float size, const RaceBike* only)
    { DrawMap(display.line, float(race->track.startPlace) / 65536, at, size, RidersOnMap(only)); };
    const float middle = (ScreenLeft() + ScreenRight()) / 2;
    if (views.size() == 3)
    {
        draw({(middle + ScreenRight()) / 2, 0.545f}, 0.31f, nullptr);
        DrawPlayersBelowMap(middle);
    }
    else if (views.size() == 4)
    {
        DrawRoundedBox({{middle - 0.09f, 0.315f}, {middle + 0.09f, 0.435f}}, night);
        draw({middle, 0.375f}, 0.11f, nullptr);
    }
    else
        for (size_t i = 0; i < views.size(); ++i)
        {
            const Box2& box = views[i].box;
            const bool whole = views.size() == 1;
            const Point2 at{box.min.x + (whole ? 0.117f : 0.09f), box.max.y - (whole ? 0.13f : 0.07f)};
            draw(at, whole ? 0.17f : 0.125f, watched[i].bike);
        }
}

/// What some televisions cut off: a tenth of the picture, shaded.
static void DrawSafeArea()
{
    const auto& guide = debugSettings.safeArea;
    if (!guide.show)
        return;
    const float left = guide.wideScreen ? -0.125f : 0, wide = 1 - 2 * left;
    const Box2 safe{{left + wide * 0.05f, ScreenBottom * 0.05f}, {left + wide * 0.95f, ScreenBottom * 0.95f}};
    const Box2 whole = WholeScreen();
    const Colour shade{0, 0, 0, uint8_t(guide.alpha * 255)};
    DrawRectangle({whole.min, {whole.max.x, safe.min.y}}, shade);
    DrawRectangle({{whole.min.x, safe.max.y}, whole.max}, shade);
    DrawRectangle({{whole.min.x, safe.min.y}, {safe.min.x, safe.max.y}}, shade);
    DrawRectangle({{safe.max.x, safe.min.y}, {whole.max.x, safe.max.y}}, shade);
}

void DrawRaceDisplay()
{
    SetUiProjection();
    DrawSafeArea();
    if (display.strength == 0)
        return;
    ForgetSpriteQueue();
    UiAlpha = display.strength;
    std::vector<View> views = SplitScreen(int(ShownCameras().size()), settings.splitSideBySide);
    for (size_t i = 0; i < views.size(); ++i)
        if (watched[i].bike)
        {
            views[i].hasFinished = watched[i].bike->HasFinished();
            DrawReadings(views[i], watched[i].readings);
            DrawCrashIndicator(views[i], *watched[i].bike);
        }
    DrawMaps(views);
    const bool isStarting = IsAtLights() || display.lampsLit > 0 || display.goneSince < lampsShownFor;
    for (size_t i = 0; i < views.size(); ++i)
    {
        float messageEnd = 0;
        if (isStarting && display.lamp)
            DrawStartLights(views[i], display.lamp, display.lampsLit);
        else
            messageEnd = DrawRaceMessages(int(i), views[i]);
        DrawStunt(views[i], watched[i].readings.stunt, messageEnd);
    }
    DrawLessonDisplay();
    FlushSpriteQueue();
    UiAlpha = 1;
    End2D();
}
