#pragma once
// Where something is along the road. Each bike has a cursor and moves it once a tick; the search goes on from the last
// place, so that a bridge above the road confuses nobody.

#include "race/track/Track.h"

class AlignedStream;

struct TrackCursor
{
    /// Moves to a position. `fromLastPlace` searches around the last place, else the whole lap is searched. `mayDrift`
    /// follows a skid pan. False when there was no last place, or when it is too far away to tell what lies between:
    /// then no lap is counted. `gainedLap` is set when a lap was gained although the whole lap had to be searched.
    bool Locate(const Track& track, const Vector3& position, bool fromLastPlace = true, bool mayDrift = false,
                bool* gainedLap = nullptr);

    int point = -1;              ///< the last one that was passed; -1: not located yet
    float fraction = 0;          ///< of the way to the next one
    LapPlace place = 0;          ///< see Track::FromStart
    int lap = 0;                 ///< crossings of the start line, forwards minus backwards
    int highestLap = 1;          ///< the lap being ridden; above the race's laps the bike has finished
    float across = 0;            ///< -1 at the left edge to 1 at the right one; beyond them it is larger
    Vector3 position, direction; ///< of the road's middle
    float leftEdge = 0, rightEdge = 0;
    Vector3 linePosition, lineDirection;
    float lineOffset = 0; ///< where the racing line is, as `across`
    float sides[5]{};     ///< TrackSplinePoint::sides here
    bool inSkidpan = false;

    /// A point across the road, from -1 to 1.
    Vector3 PointAcross(float offset) const;
    /// The edge that the cursor is closer to.
    Vector3 NearerEdge() const;
    /// The distance from here to a place counted from the start line, in laps; the shorter way round.
    float LapsTo(const Track& track, LapPlace fromStart) const;
    /// How fast a rider can take the next stretch, metres a second.
    float SafeSpeedAhead(const Track& track) const;

    void WriteReplay(AlignedStream& stream) const;
    /// Restores what a recording says, after a Locate() from the restored position. False when it can't be true.
    bool ReadReplay(AlignedStream& stream, const Track& track);
};
