#pragma once
// Videos that players have earned, and the picture effects as a menu that tries them on itself. No page leads here yet.

#include "ui/Screen.h"

#include <cstdint>

void ShowVideos();

/// What was chosen, in the 16 bits in which it is kept: the cheat's number, and two switches.
struct PictureCheatChoice
{
    uint16_t cheat : 14 = 0;
    uint16_t mirrorsTrack : 1 = 0;
    uint16_t reversesTrack : 1 = 0;
};
static_assert(sizeof(PictureCheatChoice) == 2);
/// `choice` must live as long as the page; it changes when the player goes back.
void ShowPictureCheats(PictureCheatChoice& choice);
