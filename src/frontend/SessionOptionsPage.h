#pragma once
// What a session rides and how it counts. Its host chooses before it begins and between races.

#include "gamedata/SessionOptions.h"
#include "ui/MenuValues.h"

// The choices of an option, in the order of its values

std::vector<EnumChoice> ListTrackOrders();
std::vector<EnumChoice> ListGrids();
std::vector<EnumChoice> ListScorings();
std::vector<EnumChoice> ListCollisions();
std::vector<EnumChoice> ListLaps();
std::vector<EnumChoice> ListComputerRiders();

/// "Laps: 5" and the like, below each other.
struct SessionFacts
{
    uint8_t scoring = 0, grid = 0, laps = 0, aiDifficulty = 0, collisions = 0, qualifyingMinutes = 0;
};
std::vector<std::string> Describe(const SessionFacts& facts);

/// Edits `sessionOptions`; `closed` follows when the host has finished.
void ShowSessionOptions(int championship, std::function<void()> closed);
