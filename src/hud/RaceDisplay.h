#pragma once
// The race display: what a rider reads while riding. Everything is in the corners; the road stays free.

#include "ui/Look.h"

/// What a view shows; the race fills it once a step.
struct RaceReadings
{
    int place = 1, riders = 20;    ///< nobody else: no place
    std::string lap = {};          ///< "Lap 1/5"
    int lapTime = 0, bestLap = -1; ///< steps of 1/60 s
    int timeLeft = -1;             ///< the same; -1: there is no limit
    bool isNewBest = false;        ///< `lapTime` stands still, and is the player's best
    int gear = 1;                  ///< 0: none
    int speed = 0;                 ///< in the player's unit
    const char* unit = "km/h";
    float revs = 0;         ///< from idling, 0, to the most that the engine can take, 1
    bool showEngine = true; ///< the cockpit has instruments of its own
    int points = -1;        ///< -1: they don't count
    int moved = 0;          ///< places gained (above 0) or lost a moment ago

    struct Rival
    {
        std::string name = {};
        int gap = 0;           ///< steps
    } ahead = {}, behind = {}; ///< no name: nobody is there

    struct Stunt
    {
        std::string name = {};
        int points = 0;
    } stunt = {}; ///< that is collecting points now; no name: none

    /// Against the best lap, at the end of a sector; shown for three seconds.
    int sectorGap = 0;
    bool showSectorGap = false;
};

struct RaceMessage
{
    look::Sign sign = look::SignNetwork;
    std::string line;
    std::string head = {}; ///< small, above the line
    bool urgent = false;
};

/// Where in the picture a view lies, and how much it has room for.
enum class ViewKind
{
    Whole,
    Half,
    Quarter
};
struct View
{
    Box2 box;
    ViewKind kind = ViewKind::Whole;
    bool onRight = false;     ///< a quarter on the right has its readings on the right
    bool hasFinished = false; ///< its player has, and sees the winner
};
std::vector<View> SplitScreen(int views, bool sideBySide);

void DrawReadings(const View& view, const RaceReadings& readings);
/// Returns where it ends.
float DrawMessage(const View& view, const RaceMessage& message);
/// Above the bike, where the rider looks anyway, but below a message that ends there.
void DrawStunt(const View& view, const RaceReadings::Stunt& stunt, float messageEnd);
/// Lamps come on one after the other; when all go out, the race is on. The track's picture shows a lamp off and on.
void DrawStartLights(const View& view, Texture* lamp, int lit);

/// Riders in their order, the leader first.
struct MapRider
{
    float along = 0; ///< the track, 0 to 1
    int place = 0;   ///< as a view shows it; 0: in none
};
/// The track's closed line fills a square from -1 to 1; the start line is at `start` along it. One player is an arrow.
/// On a map for several, each is the number of the place that is shown large in that player's view.
void DrawMap(std::vector<Point2> line, float start, const Point2& centre, float size,
             const std::vector<MapRider>& riders);
