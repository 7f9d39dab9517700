#pragma once
// A circuit seen from above, as a line that menus and the race display draw in any place and size.
//
//     const TrackMap map = BuildTrackMapMenu(tracks[2].filename);
//     DrawTrackMap(map, {.centre = {0.8f, 0.3f}, .size = 0.25f, .edge = steel, .line = paper});

#include "ui/Shapes.h"

#include <string_view>
#include <vector>

struct Track;

struct TrackMap
{
    std::vector<Point2> points;  ///< metres from the map's middle, as they lie on the screen
    std::vector<Point2> normals; ///< to the right of the road, of length 1
    float scale = 1;             ///< 1 over the longer side

    /// The closed line in a square from -1 to 1.
    std::vector<Point2> Line() const;
};

/// Reads a track that need not be loaded, by the name of its files. It has a point wherever the road has turned so far
/// that a line would show it. Empty without the file.
TrackMap BuildTrackMapMenu(std::string_view trackFile, float minimumCosine = 0.965f);
/// Of the race's track: one point out of four, all equally far apart, so that a place along the lap is a place in the
/// line.
TrackMap BuildTrackMapRace(const Track& track);

struct TrackMapStyle
{
    Point2 centre;
    float size = 0.25f; ///< of the square that the map fills
    float angle = 0;    ///< radians
    bool mirrored = false;
    /// From one point to another, wrapping; the same twice is the whole lap. `open`: the ends aren't joined.
    int start = 0, end = 0;
    bool open = false;
    Colour edge, line;
};
void DrawTrackMap(const TrackMap& map, const TrackMapStyle& style);
