#pragma once
// What a player meets outside a race: the title cards, and the menus as a mode of the program.
//
//     title cards -> SignOn -> MainMenu -> SinglePlayer -> RaceOptions -> a race -> MainMenu
//
//     Splash.h         the title cards
//     SignOn.h         who plays, and with which profile
//     MainMenu.h       the first menu, and the way out of the game
//     SinglePlayer.h   races for one player: RaceOptions.h, TrackSelect.h, RiderSelect.h, and more in PreRace.h
//     Multiplayer.h    games of several players, here and elsewhere
//     OptionPages.h    options of players, bikes and sound, which a race opens as well
//     Extras.h         replays, what is locked, credits
//     MenuWithRider.h  menus beside which a player's rider stands
//     Backdrop.h       what lies behind all of them
//
// Rules of the house:
// - The first row of every page is the one that goes on: pressing one button leads to the grid.
// - Each page that leads on is opened by one function, Show...(), which also says what follows from its rows.
// - What a player chooses goes into the profile at once. The screens save it.

#include "core/GameState.h"

#include <functional>

/// For `frontendMode`. Players who come from a race find the main menu; everybody else signs in first.
extern const MainMode menuMode;

/// Fades the menus to black and calls back; every race begins this way.
void LeaveMenus(std::function<void()> left);
/// Into the race that has been set up.
void EnterRace();
