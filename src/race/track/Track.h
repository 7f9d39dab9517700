#pragma once
// The road that a race is ridden on, as rules, riders and cameras know it: where its middle and its edges run, where
// laps and sectors begin, where bikes start. What it looks like belongs to view/track.

#include "core/Maths.h"
#include "gamedata/Tracks.h"
#include "physics/CollisionMesh.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

/// A place along the lap: 65536ths from the first point of the road. Differences wrap around.
using LapPlace = uint16_t;

/// A point of the road as its file holds it. They lie a few metres apart; the last is followed by the first.
struct TrackSplinePoint
{
    Vector3 position, direction;         ///< of the road's middle
    float leftEdge = 0, rightEdge = 0;   ///< metres aside, left negative
    Vector3 linePosition, lineDirection; ///< of the racing line
    float lineOffset = 0;                ///< where the racing line is: -1 left edge to 1 right edge
    float lap = 0;                       ///< how far along the lap it is, 0 to 1
    float spare = 0;
    uint8_t sides[5]{}; ///< two values left and right, one for the middle: tunnels, walls, crowds
    uint8_t padding[3]{};
};
static_assert(sizeof(TrackSplinePoint) == 76);

struct StartPoint
{
    Vector3 position, direction, up;
};

/// A box with any orientation. Points on its faces are outside.
struct TrackBox
{
    Vector3 centre, u, v;                  ///< the third axis is u x v
    float sizeW = 0, sizeV = 0, sizeU = 0; ///< along u x v, v and u

    bool Contains(const Vector3& point) const;
};
static_assert(sizeof(TrackBox) == 48);
bool ContainsAny(const std::vector<TrackBox>& boxes, const Vector3& point);

struct SlowZone
{
    TrackBox box;
    int topSpeed = 0; ///< km/h; 0: the usual limit
};
static_assert(sizeof(SlowZone) == 52);

/// A part of the lap whose best time is kept.
struct TrackSplit
{
    int first = 0, last = 0; ///< points; the last may come before the first
    int value = 0;
    int bestBike = -1;
    uint32_t bestTime = UINT32_MAX; ///< ticks
};

struct TrackTurn
{
    std::string name;
    int value = 0;
};

struct Track
{
    /// Reads the files of "tracks/NAME/". One that is missing or broken ends the program, which names it.
    explicit Track(const TrackData& data);
    ~Track();

    const TrackData& data;
    std::string base; ///< what the names of its files begin with: "tracks/NAME/NAME."

    std::vector<TrackSplinePoint> points;
    float length = 0;         ///< of the lap, metres
    std::vector<float> bends; ///< at each point, how tight it is: 0 straight to 1
    std::vector<float> gaps;  ///< from each point to the next, along the racing line

    Vector3 startLine;
    int startPoint = 0;
    LapPlace startPlace = 0;
    std::vector<LapPlace> sectors; ///< where all but the last end, counted from the start line
    std::vector<TrackSplit> splits;
    std::vector<TrackTurn> turns;

    std::vector<StartPoint> grid, qualifyGrid;
    Vector3 pitStart, pitEnd;

    std::vector<TrackBox> screens, resets, skidpan;
    std::vector<SlowZone> slowZones;
    int skidpanEntrance = 0; ///< a point of the road
    Vector3 skidpanCentre;

    Vector3 offset; ///< of what is drawn
    Vector3 sun;    ///< the direction of its light
    std::unique_ptr<cCollSkinMesh> ground;

    /// A place counted from the start line.
    LapPlace FromStart(LapPlace place) const { return LapPlace(place - startPlace); }
    /// The number of a point that was counted on past either end of the lap.
    int PointAt(int point) const;
    /// How tight the road is at a point, judged by neighbours `reach` points away: 0 straight to 1.
    float BendAt(int point, int reach) const;
    /// The point moved to the ground, from up to 100 metres above or below it; the point itself where there is none.
    Vector3 Ground(const Vector3& point) const;

    int FindSplit(int point) const;
    /// Of equal times the first one counts; in a session, whose machines hear of them in different orders, that of the
    /// lowest number.
    void RecordSplitBest(int split, uint32_t time, int bike, bool isShared);
    void ClearSplitBests();
};
