#pragma once
// The bikes that can be raced, from the "bikes" script.

#include "core/StringPool.h"
#include "gamedata/RaceClasses.h"

#include <array>

class ScriptState;

/// A bike model's number: its place among the folder names in BikeModels.cpp.
enum class BikeModel : int
{
};
constexpr int bikeModelCount = 28; ///< 0 to 11 Grand Prix, 12 to 27 extreme
extern const std::array<const char*, bikeModelCount> bikeModelKeys;

/// Numbers in the lists of NameList.h.
enum class BikeCategory : int
{
};
enum class EngineType : int
{
};

struct BikeModelData
{
    Spaghetto key; ///< not set while the slot is empty
    Spaghetto manufacturer, model, shortName;
    Spaghetto params; ///< the parameter file that tunes its physics
    EngineType engine{};
    int strokes = 0;
    BikeCategory category{-1};
    Championship championship{};
    GameType type{};

    const RaceClass& Class() const { return raceClasses[int(championship)]; }
};

/// Fills the table from the script's table "bikes".
void LoadBikeModels(ScriptState& script);

/// How many were loaded. The lookups end there: for each model that the script lacks, they miss one at the end.
int BikeModelCount();
/// Null for a number that no model has.
const BikeModelData* GetBikeModel(int index);
/// The class of a model; the first for a number that no model has.
const RaceClass& ClassOfModel(int index);
/// The number of a model by its exact key; 0 when there is none.
int FindBikeModel(const char* key);
/// The models' names, for settings that choose one.
EnumNames BikeModelNames();
