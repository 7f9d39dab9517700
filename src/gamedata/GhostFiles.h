#pragma once
// Ghosts: a recorded lap that a see-through bike rides again. Every player keeps the best lap of each track as
// a file in the profile's folder. The guides of the riding lessons come with the game.
//
// Nothing is loaded or saved unless the settings "load/do_load" and "load/do_save" are both on.

#include "core/TweakVariables.h"
#include "gamedata/PackedBike.h"
#include "gamedata/RecordedStream.h"

#include <functional>
#include <string>

struct GhostHeader
{
    StreamHeader stream;
    PackedBike bike; ///< the ghost's bike and rider
};
static_assert(sizeof(GhostHeader) == 984);

enum class GhostSource
{
    Player, ///< the player's own, or `chosenGhost`
    Lesson, ///< the guide of the track's riding lesson
};

/// The name of a ghost that came with the game and takes the place of the player's own; usually empty.
extern std::string chosenGhost;
/// Ghosts are recorded for the riding lessons: every lap is kept, and saved apart from the players'.
extern BoolTweakVariable recordLessonGhosts;

/// Fills the recorder's stream with the ghost of a track before a race, and empties it when there is none.
/// `playerFolder` is the profile's folder as a channel path, empty for a guest. `finished` gets the ghost's
/// bike or null, perhaps after the player has been asked what to do with a damaged file;
/// `stream` must live until then.
void LoadBuiltInGhost(GhostSource source, const std::string& playerFolder, int track, RecordedStream& stream,
                      std::function<void(const PackedBike* bike)> finished);

/// Saves the lap in the stream as the player's ghost of the track. False when that fails, or when the lap
/// must not count: cheats changed the track, or what is there is better, or can't be read and is to be kept.
bool SaveGhost(const std::string& playerFolder, int track, const RecordedStream& stream,
               const BikeGameData& bike);

// The slot that a profile has for each track's ghost

enum class GhostSlot
{
    Empty,
    Ready,
    Damaged
};
/// Says what is in a slot without asking the player anything.
GhostSlot LoadGhostSlot(const std::string& playerFolder, int track);
/// Writes a lap into a slot, over whatever is there. Without a lap the slot becomes empty.
bool SaveGhostSlot(const std::string& playerFolder, int track, const RecordedStream& lap = {},
                   const PackedBike& bike = {});
/// Copies a ghost into another profile's folder. False when there is none that can be read.
bool CopyGhostSlot(const std::string& fromFolder, const std::string& toFolder, int track);
