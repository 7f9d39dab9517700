#pragma once

#include "launcher/GameSettings.h"
#include "launcher/Widgets.h"

// Two dialogs have these lists, each with its label at the left.

void AddAdapters(Dialog& dialog, LauncherSettings& settings, const Place& place, int labelWidth);
void AddResolutions(Dialog& dialog, LauncherSettings& settings, const Place& place, int labelWidth);
