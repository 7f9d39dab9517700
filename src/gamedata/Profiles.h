#pragma once
// The profiles on the disk, and who plays with them. Each has a folder "Player NAME" with its file and the
// player's ghosts.
//
// Everything that may have to ask the player calls back when it is done.

#include "gamedata/PlayerProfile.h"

#include <optional>

/// Whether a profile may have this name: it becomes the name of a folder.
bool IsProfileName(std::string_view name);
/// The folder of a profile as a channel path.
std::string ProfileFolder(std::string_view name);

struct SavedProfiles
{
    static constexpr size_t maxNames = 100;
    std::vector<std::string> names; ///< whoever played last comes first
    bool hasMore = false;           ///< there are more than are listed
};
SavedProfiles FindSavedProfiles();
bool IsProfileSaved(std::string_view name);
/// A name for a new profile that none in the list has.
std::string ProposeProfileName(std::span<const std::string> names);

/// What a profile's file holds, while nobody has signed in with it. False when it can't be read.
bool ReadProfile(const std::string& name, ProfileRecord& record);

/// Makes a profile's file: a new one, or one that begins as a copy of another with its ghosts. False when
/// that fails or the name is taken; then nothing has changed.
bool CreateProfile(const std::string& name, const std::string& copyOf = {});
/// Deletes a profile with everything in its folder.
bool DeleteProfile(const std::string& name);

// Signing in and out

/// How many players may sign in for what comes next.
enum class SignInRule
{
    AnyNumber,
    OnePlayer,
    SeveralPlayers,
    AsBefore ///< those who were playing: nobody is refused
};
struct JoiningPlayer
{
    int pad;
    std::string name; ///< of the profile; empty for a guest
};
/// Signs the players in and loads their profiles. A sign-in that the rule refuses tells the players why and
/// signs everybody out; `finished` learns how it went.
void SignInPlayerProfiles(const std::vector<JoiningPlayer>& players, SignInRule rule,
                          std::function<void(bool signedIn)> finished);

/// Saves what has changed and signs everybody out, once the network session, if there is one, has been left.
void SignOutAllProfiles(std::function<void()> finished = {});
/// Leaves the network session and calls back; false when there is none. Filled by src/app/.
extern bool (*LeaveSessionHook)(std::function<void()> left);

/// Saves the settings and the profiles of all players where they have changed. Called between the modes of
/// the game, after menus and races, and at the end.
void AutoSaveSettingsAndProfiles();

/// A lap that was better than all before and has not been announced.
struct NewBestLap
{
    const PlayerProfile* player;
    int track;
    int time; ///< in ticks
};
/// The next of them, which then counts as announced.
std::optional<NewBestLap> TakeNewBestLap();
