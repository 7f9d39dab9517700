#pragma once
// The texts of this folder. The message files hold them under these numbers.

#include "gamedata/TextIds.h"

constexpr TextId textOutOfTime = 22;
constexpr TextId textLapsDown = 818; ///< %1 laps
constexpr TextId textPlayerOptions = 604, textBikeSetup = 44, textOtherPlayers = 680;

constexpr TextId textPause = 1714, textRideOn = 1715, textStartAgain = 1716, textLeaveRace = 1717,
                 textLeaveRaceQuestion = 1718;
constexpr TextId textLapOf = 1719; ///< %1 of %2
constexpr TextId textBest = 1721, textFastestLap = 1722, textLastLap = 1723, textWrongWay = 1724;
constexpr TextId textResults = 1725, textLapTimes = 1726, textWatchReplay = 1727;
constexpr TextId textKilometres = 1728, textMiles = 1729;
constexpr TextId textRider = 1730, textCamera = 1731;
constexpr TextId textIsDown = 1733; ///< %1 has fallen
constexpr TextId textGoOn = 1735;

constexpr TextId textCleanSection = 2021, textWheelie = 2023, textStoppie = 2024, textPowerslide = 2025,
                 textBurnout = 2026, textOvertaking = 2027, textJump = 2028, textKnockDown = 2029;
constexpr TextId textScoring = 670, textTag = 1639, textStunts = 1640;

constexpr TextId textLeads = 1760; ///< %1
constexpr TextId textWins = 1761;  ///< %1
constexpr TextId textLap = 1762;   ///< %1; nobody knows how many there will be
constexpr TextId textStartingGrid = 1763, textQualifying = 1764, textWaiting = 1765, textWatchRace = 1766;
constexpr TextId textRemoveQuestion = 1767; ///< %1 is the player
constexpr TextId textRemove = 1768;

// The controls of a replay
constexpr TextId textToStart = 1745, textRewind = 1746, textSlowMotion = 1747, textPlay = 1748,
                 textStep = 1749, textFast = 1750, textSkip = 1751, textToEnd = 1752;

constexpr TextId textSaveReplay = 1769, textReplaceReplay = 1770, textReplace = 1771,
                 textReplayNotSaved = 1772, textReplaySaved = 1774; ///< the last one with the replay's name as %1
