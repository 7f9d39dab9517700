#pragma once
// The races for one player.

#include "ui/Screen.h"

void ShowSinglePlayerMenu(Way way = Way::Onwards);
