#pragma once
// Options of players, bikes and sound. The menus open them, and the pause menu of a race; changes take effect at once.

#include "core/Texts.h"
#include "ui/Screen.h"

/// Finds out which player asks: the one who steers the pages, the only one, or whoever has just pressed a button.
/// Otherwise it shows `refusal`, or without one only plays a sound.
void RunIfPadActive(const std::function<void(int player)>& run, TextId refusal = NoText);

/// -1: options that concern everybody.
void ShowPlayerOptions(int player);
/// Tyres, suspension and gears, and the slots that keep them.
void ShowBikeSetup(ScreenResult closed = {});
void ShowControlStyle(int player);
void ShowSoundOptions();
