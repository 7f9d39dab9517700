#pragma once
// Options of players, bikes and sound. The menus open them, and the pause menu of a race; what is changed there holds at
// once.

#include "core/Texts.h"
#include "ui/Screen.h"

/// Finds out which player asks: the one who steers the pages, the only one, or who has just pressed. Otherwise it says
/// `refusal`, or only sounds so.
void RunIfPadActive(const std::function<void(int player)>& run, TextId refusal = NoText);

/// -1: options that concern everybody.
void ShowPlayerOptions(int player);
/// Tyres, suspension and gears, and the slots that keep them.
void ShowBikeSetup(ScreenResult closed = {});
void ShowControlStyle(int player);
void ShowSoundOptions();
