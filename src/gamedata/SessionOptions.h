#pragma once
// The options of a session of several races, which players on a network or at one machine ride together. The
// record travels to the other machines and is stored in presets in this layout.

#include "gamedata/Tracks.h"

#include <array>

constexpr uint16_t gamePort = 41455; ///< where each machine of a session is reached

/// What a session's race entry says.
struct SessionRace
{
    int track = 0;
    Weather weather{};
    bool mirrored = false, reversed = false;
};

struct SessionOptions
{
    enum TrackOrder : uint8_t
    {
        SingleRace, ///< the first entry
        InOrder,
        Shuffled
    };
    /// How a race's grid is made up.
    enum Grid : uint8_t
    {
        LastResult,
        Qualified, ///< each race begins with a leg that decides the grid
        RandomGrid,
        Points,
        LastResultReversed,
        PointsReversed
    };
    static constexpr int maxRaces = 132;
    /// The upper ends of `stuntScores`.
    static constexpr std::array<int, 11> maxStuntScores{200,  200,  50,   200, 50, 2000,
                                                        2000, 1000, 1000, 500, 500};

    uint8_t trackOrder = InOrder;
    uint8_t weather = uint8_t(Weather::Random);
    uint8_t mirror = 0, reverse = 0; ///< choices that this game doesn't offer: with 1, no race is added
    std::array<uint16_t, maxRaces> races{};
    uint8_t raceCount = 0;
    uint8_t raceNumber = 0;    ///< of the race that is ridden next
    uint8_t qualifyingLeg = 0; ///< that race decides the grid of another one
    uint8_t qualifyingMinutes = 10;
    uint8_t collisions = 0; ///< 0 on, 1 off, 2 on, but nobody rides backwards
    uint8_t laps = 2;       ///< choice of GetRaceLapCount
    uint8_t grid = LastResult;
    uint8_t aiDifficulty = uint8_t(AIDifficulty::Easy);
    uint8_t scoring = uint8_t(Scoring::Championship);
    uint8_t tagMode = uint8_t(TagMode::Ownership);
    uint8_t spare1[2] = {};
    /// The values of RaceSettings::StuntScores, in their order.
    std::array<int32_t, 11> stuntScores{20, 35, 15, 40, 15, 500, 500, 150, 150, 80, 100};
    char name[120] = {};
    uint8_t isPreset = 0; ///< has a name under which it can be chosen
    uint8_t spare2[3] = {};

    /// The race that is ridden next, on a track that can be ridden: another machine may have sent any other.
    SessionRace CurrentRace() const;
    void SetCurrentRace(const SessionRace& race);
    /// Adds a race on a track, its weather chosen or drawn.
    void AddRaceEntry(int track, Weather weather, int mirror, int reverse);
    /// Makes the list of races, on the tracks of a type.
    void Prepare(GameType series);
    /// Puts what came from a file or from another machine into its ranges.
    void Check();
};
static_assert(sizeof(SessionOptions) == 448);
/// What the host sends: everything before the name.
constexpr size_t sharedSessionOptionsSize = 324;

/// Those of the session that is set up or runs.
extern SessionOptions sessionOptions;

constexpr int builtInPresetCount = 6;
constexpr int sessionPresetCount = 14; ///< after the built-in ones, eight of the players' own
SessionOptions MakeBuiltInPreset(int preset);
