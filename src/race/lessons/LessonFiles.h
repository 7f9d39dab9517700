#pragma once
// What a riding lesson adds to its track, from the files in "tracks/NAME/tutorial/LESSON/".

#include "race/lessons/EventBoxes.h"
#include "race/track/Track.h"

#include <string>
#include <vector>

struct GamelogicData
{
    /// Reads the files of a folder of the track, such as "/tutorial/hairpin". One that is missing or broken ends the
    /// program, which names it. Loose objects join the world.
    GamelogicData(const Track& track, const std::string& folder);
    GamelogicData(const GamelogicData&) = delete;

    std::vector<RoadArrow> arrows;
    std::vector<EventBox> boxes; ///< the last one is the finish
    std::vector<StartPoint> startPoints, endPoints;
};

/// The boxes of a file, without their arrows; none when it is broken.
std::vector<EventBox> ReadEventBoxes(Loader& loader);
