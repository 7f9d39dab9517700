#pragma once
// The classes of bikes that race, a row for each. What tells one from another is here: other code looks it up.
// Profiles keep a career for each class, so a new row makes their files longer (PlayerProfile.h).

#include "core/Texts.h"
#include "gamedata/Enumerations.h"

#include <array>

/// A class's number, its row below. Profiles, replays and packets hold it: the order never changes.
enum class Championship : int
{
};

struct RaceClass
{
    const char* key;            ///< its name in scripts
    TextId name, riderName;     ///< riderName: what one of its riders is called
    GameType type;              ///< the kind of tracks that it rides
    const char* folder;         ///< of its bikes' shapes, pictures, parameters and engines
    int maxRiders;              ///< in a race
    std::array<int, 15> points; ///< for the first places
    bool hasWeather;            ///< that players choose; else it is sunny, except in sessions
    uint32_t light;             ///< the colour behind its menus
};

// clang-format off
inline constexpr RaceClass raceClasses[] = {
    {"gp", 1600, 1685, GameType::GP, "rudoz_2004/", 20, {25, 20, 16, 13, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1}, true, 0xFF7088A0},
    {"ex600", 1601, 1686, GameType::Extreme, "bikes_extreme/", 10, {25, 15, 10, 6, 3, 2, 1}, false, 0xFFB07858},
    {"ex1000", 1602, 1687, GameType::Extreme, "bikes_extreme/", 10, {25, 15, 10, 6, 3, 2, 1}, false, 0xFFB07858},
    {"ex1200", 1603, 1688, GameType::Extreme, "bikes_extreme/", 10, {25, 15, 10, 6, 3, 2, 1}, false, 0xFFB07858}};
// clang-format on
constexpr int championshipCount = int(std::size(raceClasses));
extern const EnumNames championshipNames; ///< the keys
