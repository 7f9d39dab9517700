#pragma once
// The texts of this folder. The message files hold them under these numbers.

#include "core/Texts.h"

constexpr TextId textFirstCountry = 453; ///< 43 names, in the order of countryCodes

constexpr TextId textOptionValues[] = {993, 990, 991}; ///< of an option with three values
constexpr TextId textOptionValueNoMode = 994;          ///< value 1 where no game mode is chosen

constexpr TextId textFirstUpgradeCategory = 1604; ///< 5 names: engine, weight, braking, traction, power
constexpr TextId textFirstUpgradeLevel = 1609;    ///< 15 names: levels 1 to 3 of each category
constexpr TextId textFirstUnlockableKind = 1624;  ///< 12 names, of kinds 3 to 14

constexpr TextId textFirstSessionPreset = 1636; ///< 6 names, of MakeBuiltInPreset
constexpr TextId textCustomSession = 1642;      ///< options of one's own

// Profiles

constexpr TextId textProfile = 1643;  ///< before a profile's name in messages about its file
constexpr TextId textSettings = 1644; ///< the same for the settings
constexpr TextId textSaveFailed =
    1645; ///< could not be saved, the game will try again; %1 is LookupSaveAdvice()
constexpr TextId textLoseProgress = 1692;      ///< could not be saved before signing out; %1 as above
constexpr TextId textLoseIt = 1693;            ///< an answer to that
constexpr TextId textTryAgain = 1694;          ///< the other answer
constexpr TextId textGuest = 887;              ///< name of a player without a profile
constexpr TextId textNewProfileName = 1647;    ///< the first name that is proposed
constexpr TextId textProfileNeeded = 1648;     ///< somebody must play with a profile
constexpr TextId textOnePlayerNeeded = 1649;   ///< this is for one player
constexpr TextId textMorePlayersNeeded = 1650; ///< this needs two players

// Unlockable goals

constexpr TextId textGoalWinRace = 1651;
constexpr TextId textGoalRacePosition = 1652; ///< finish %1 ("3rd") in a race
constexpr TextId textGoalLapTime = 1653;      ///< a lap in %1:%2
constexpr TextId textGoalCompleteChampionship = 1654;
constexpr TextId textGoalWinChampionship = 1655;
constexpr TextId textGoalChampionshipPosition = 1656; ///< finish %1 in a championship
constexpr TextId textGoalPoints = 1657;               ///< %1 points in a championship
constexpr TextId textGoalSeed = 1658;                 ///< a rating of seed %1
constexpr TextId textGoalAtTrack = 1659;              ///< %1 on the track %2
constexpr TextId textGoalInMode = 1660;               ///< %1 in the game mode %2
constexpr TextId textGoalAtDifficulty = 1661;         ///< %1 at the difficulty %2
constexpr TextId textGoalReward = 1662;               ///< %1 for %2
constexpr TextId textUnlocked = 1663;                 ///< %1 is unlocked
constexpr TextId textPlayerUnlocked = 1664;           ///< %1 has unlocked %2
constexpr TextId textFirstGameMode = 1665;            ///< 16 names
constexpr TextId textFirstDifficulty = 1681;          ///< 4 names, from easy
constexpr TextId textSingleItem = 1689;               ///< the item that has a name of its own
constexpr TextId textSingleItemShort = 1690;
constexpr TextId textVideo = 1691;
constexpr TextId textFirstOrdinal = 779; ///< "1st" to "20th"

// Saved files, which these texts name %1%2

constexpr TextId textRecordDamaged = 501;  ///< overwrite it?
constexpr TextId textRecordMissing = 1646; ///< make a new one?
constexpr TextId textRecordUnusable = 1000;
constexpr TextId textNoRoomToSave = 1094; ///< the game ends; %1 as above
constexpr TextId textFreeSpace = 1695, textAllowWriting = 1696;
constexpr TextId textEndGame = 149;
constexpr TextId textNo = 502, textYes = 503;

// Ghosts and replays, in messages about their files

constexpr TextId textGhost = 1700;       ///< %1 is the track
constexpr TextId textReplay = 1701;      ///< %1 is the replay's name
constexpr TextId textRemoveGhost = 1702; ///< %1 is damaged: remove it?

// Rules and results, which menus, sessions and races name alike

constexpr TextId textFirstScoring = 2011; ///< 4 names
constexpr TextId textFirstTagRule = 2016; ///< 3 names
constexpr TextId textQualifyingFor = 666; ///< %1 minutes
constexpr TextId textPoints = 213;
