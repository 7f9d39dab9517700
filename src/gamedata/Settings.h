#pragma once
// What the game keeps for all players of this machine: the presets of sessions, sound and screen options, the
// best laps of every track, and who played last. It is one file, loaded before the menus
// and saved when it has changed.

#include "gamedata/SessionOptions.h"

#include <functional>

class ScriptState;

struct BestLap
{
    char name[120] = {};
    int32_t time = -1; ///< in ticks; below 1 there is none
};

/// Stored in this layout.
struct SettingsRecord
{
    static constexpr int bestLapCount = 20;
    static constexpr int recentNameCount = 100;

    enum MusicMode : int32_t
    {
        GameMusic,
        RandomGameTrack,
        OwnSoundtrack
    };

    std::array<SessionOptions, sessionPresetCount> presets;
    uint8_t splitSideBySide = 0; ///< two players' views are side by side, not one above the other
    uint8_t spare1[3] = {};
    int32_t reserved = 0;
    // Volumes from 0 to 10
    int32_t effectsVolume = 6, musicVolume = 6, raceMusicVolume = 8, speechVolume = 8;
    int32_t musicMode = GameMusic;
    int32_t shuffleMode = 0;   ///< 2: another track of the player's own soundtrack each time
    char soundtrack[256] = {}; ///< name of its folder
    std::array<std::array<BestLap, bestLapCount>, trackCount> bestLaps; ///< fastest first
    char recentNames[recentNameCount][120] = {};                        ///< of profiles, the last one first

    /// Enters a rider's lap on a track. It replaces the rider's former one when it is faster; for a rider without one
    /// it replaces the slowest.
    void OfferBestLap(const char* name, int track, int time);
    /// For a new profile: a name that was used before must not bring its laps.
    void ForgetBestLaps(const char* name);
    void SortBestLaps();
    void MoveProfileNameToFront(const char* name);
    /// Orders the list of profiles: whoever played last comes first. Negative, 0 or positive.
    int CompareProfileNames(const char* a, const char* b) const;
    /// Puts every value that came from the file into its range.
    void Check();
};
static_assert(sizeof(SettingsRecord) == 100400);

extern SettingsRecord settings;

/// Gets the settings ready for the title: what the player has chosen, if the file can be read, and the best laps from
/// the script "tracks". After that they can be loaded.
void InitSettings(ScriptState& tracks);
/// Loads the settings once; calls back at once if that has already happened.
void LoadSettingsFile(std::function<void()> finished);
/// False when they have changed and could not be saved.
bool SaveSettingsIfChanged();

/// The number of the preset that the menus show.
extern int chosenSessionPreset;
/// The names of the presets that have one, for a menu; `withCustom` adds a last item for options of one's
/// own. `chosenSessionPreset` is kept within the list.
std::vector<std::string> BuildSessionPresetList(bool withCustom);
