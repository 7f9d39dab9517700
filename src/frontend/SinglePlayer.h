#pragma once
// The races for one player.

#include "ui/Screen.h"

class PlayerProfile;

void ShowSinglePlayerMenu(Way way = Way::Onwards);
/// The riding school.
void ShowTutorials(PlayerProfile& player);
