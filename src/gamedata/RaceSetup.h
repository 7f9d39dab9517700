#pragma once
// From a player's choices to a race that can begin: its settings (RaceSettings.h), track and weather, and the
// entries of the grid (BikeGameData.h). Whoever calls these functions enters the race afterwards.

#include "gamedata/PackedBike.h"
#include "gamedata/PlayerProfile.h"

/// What the player has chosen in the menus.
enum class FrontendGameType
{
    None = 0,
    QuickRace = 1,
    Career = 2,
    TimeTrial = 4,
    Tutorials = 5,
    Extras = 7
};
extern FrontendGameType frontendGameType;

/// The race that is set up or runs, besides its settings.
struct RaceSetup
{
    int track = 0;
    uint64_t seed = 0;     ///< of the race's random numbers; a replay brings its own
    bool isReplay = false; ///< it is not ridden but watched
};
extern RaceSetup raceSetup;

/// The number of the first class that rides on a kind of track.
int FindClassFor(GameType type);
/// The track, when it can be ridden and has the wanted type, otherwise the first that does; -1 without any.
int FindTrackOfType(int track, GameType type);

// Every way into a race goes through these two, in this order.

/// Puts what earlier races have changed for themselves back to what the game's settings files say, and takes over what
/// the players have chosen in the options.
void ApplyRaceSettings();
/// Chooses the track and whether it is mirrored or reversed, and picks the weather.
void SetRaceConditions(Weather weather, int track, bool mirrored = false, bool reversed = false);

// The grid. Entries are in the order of their places.

void ClearGrid();
/// A player at this machine, or somebody elsewhere when there is no profile.
BikeGameData& AddHumanRacer(int place, const RiderChoice& choice, PlayerProfile* player);
BikeGameData& AddComputerRacer(int place, const RiderData& rider, BikeType type = BikeType::AI);
/// A rider from a recording, whom nobody here steers.
BikeGameData& AddReplayRacer(int place, const PackedBike& bike);
/// The two ghosts of a race for one player. The first one rides the lap that was loaded before the race, if
/// any, the second one the best lap of the race.
void AddGhostRacers(const PackedBike* loaded);
/// Fills the free places of a grid with riders of a class, as far as there are any.
void AddAIRacers(int places, int championship);

// Races for one player, from the choices in the profile

void SetUpQuickRace(PlayerProfile& player);
void SetUpTimeTrial(PlayerProfile& player);
/// What the game shows while nobody plays: computer riders on any track.
void SetUpDemoRace();
/// Since the program began.
int CountDemoRaces();
/// A lesson; `bike` is what it is ridden on.
void SetUpTutorial(PlayerProfile& player, int tutorial, Weather weather, int track, const BikeGameData& bike);
