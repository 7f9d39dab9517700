#pragma once
// The racing teams, from the "teams" script. A team's number follows from the order in which the script's
// table is walked and means nothing outside this run.

#include "core/Colour.h"
#include "core/StringPool.h"
#include "core/TweakVariables.h"

#include <array>

class ScriptState;

enum class Team : int
{
};

struct TeamData
{
    Spaghetto key;
    Spaghetto name;
    Spaghetto logo;         ///< name of the team's logo
    Spaghetto umbrellaGirl; ///< name of the one who holds the umbrella on the grid
    Spaghetto colours;      ///< as "e3301a f2efe8 1b2140", the main one first

    /// Black where the script names none.
    std::array<Colour, 3> Colours() const;
};

/// Fills the table from the script's table "teams": at most 32.
void LoadTeams(ScriptState& script);

int TeamCount();
/// Null for a number that no team has.
const TeamData* GetTeam(int number);
/// The number of a team by its exact key; 0 when there is none.
int FindTeam(const char* key);
/// The teams' keys, for settings that choose one.
EnumNames TeamKeys();
