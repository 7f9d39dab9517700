#pragma once
// The texts of this folder. The message files hold them under these numbers.

#include "core/Texts.h"

// Main menu and extras

constexpr TextId textSinglePlayer = 205, textMultiplayer = 177, textOptions = 665, textExtras = 1710,
                 textQuit = 149;
constexpr TextId textQuitQuestion = 1900, textStay = 1901;

// Who plays

constexpr TextId textChooseProfile = 892, textExit = 891, textContinue = 889;
constexpr TextId textNewProfile = 188, textDelete = 192;
constexpr TextId textTooManyProfiles = 189; ///< %1 is how many
constexpr TextId textMakeRoom = 190, textNoRoomForProfile = 191;
constexpr TextId textJoin = 911;
constexpr TextId textWhoRides = 1014, textOneRiderOnly = 1015, textSeveralRiders = 1016;
constexpr TextId textDeleteQuestion = 215; ///< %1
constexpr TextId textNewGame = 497;
constexpr TextId textCopyOf = 1902;         ///< %1 is another profile
constexpr TextId textProfileIsMade = 1903;  ///< %1 is its name
constexpr TextId textProfileExists = 1904;  ///< %1
constexpr TextId textProfileNotMade = 1905; ///< %1

// Single player

constexpr TextId textQuickRace = 201, textCareer = 202, textTimeTrial = 203, textRidingSchool = 204,
                 textMinigames = 1017;
constexpr TextId textNotInDemo = 1906; ///< why something is locked

// Race options

constexpr TextId textChooseRider = 828;
constexpr TextId textStart = 132, textTrack = 133, textChooseTrack = 1711, textRider = 134, textClass = 1466,
                 textDifficulty = 130, textLaps = 131, textMoreOptions = 1713;
constexpr TextId textPlayerOptions = 135;
constexpr TextId textWeather = 1712;
constexpr TextId textMetres = 1528;
constexpr TextId textCorners = 940; ///< %1

// Back in the menus

constexpr TextId textNewBestLap = 1907;       ///< on %1: %2
constexpr TextId textPlayerNewBestLap = 1908; ///< of %1 on %2: %3
