#pragma once
// Who plays, and with which profile. Every controller has a window of its own, in which its player joins, and then
// chooses a profile, makes one or plays as a guest.

#include "gamedata/Profiles.h"

/// Before the first menu. There is no way back but out of the game.
void ShowFirstSignOn();
/// Signs everybody out and asks again. `signedIn` takes the page's place; whoever goes back is signed in as before.
void QuitToSignOn(SignInRule rule, std::function<void()> signedIn);
