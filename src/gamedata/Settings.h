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

/// Stored as it lies here.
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
    uint8_t splitSideBySide = 0; ///< two players' views stand side by side, not above each other
    uint8_t spare1[3] = {};
    int32_t reserved = 0;
    // Volumes from 0 to 10
    int32_t effectsVolume = 6, musicVolume = 6, raceMusicVolume = 8, speechVolume = 8;
    int32_t musicMode = GameMusic;
    int32_t shuffleMode = 0;   ///< 2: another track of the own soundtrack each time
    char soundtrack[256] = {}; ///< name of its folder
    std::array<std::array<BestLap, bestLapCount>, trackCount> bestLaps; ///< fastest first
    char recentNames[recentNameCount][120] = {};                        ///< of profiles, the last one first

    /// Enters a rider's lap on a track. It takes the place of the rider's former one when it is faster, otherwise of the
    /// slowest.
    void OfferBestLap(const char* name, int track, int time);
    /// Whoever begins anew under a name has no laps yet.
    void ForgetBestLaps(const char* name);
    void SortBestLaps();
    void MoveProfileNameToFront(const char* name);
    /// Orders the list of profiles: who played last comes first. Negative, 0 or positive.
    int CompareProfileNames(const char* a, const char* b) const;
    /// Puts every value that came from the file into its range.
    void Check();
};
static_assert(sizeof(SettingsRecord) == 100400);

extern SettingsRecord settings;

/// Fills the settings with what a new machine has, the best laps from the script "tracks".
/// They can be loaded then.
void InitSettings(ScriptState& tracks);
/// Loads the settings once; calls back at once when that has happened.
void LoadSettingsFile(std::function<void()> finished);
/// False when they have changed and could not be saved.
bool SaveSettingsIfChanged();

/// The number of the preset that the menus show.
extern int chosenSessionPreset;
/// The names of the presets that have one, for a menu; `withCustom` adds a last item for options of one's
/// own. The chosen preset moves into the list.
std::vector<std::string> BuildSessionPresetList(bool withCustom);
