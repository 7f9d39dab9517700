#pragma once
// What lies behind all pages of the menus: a video, and in the first menus the player's rider beside his bike.

/// With the mode.
void LoadBackdrop();
/// Again, after another one.
void OpenBackgroundVideo();
/// Once a step.
void UpdateBackdrop();
/// Before the pages.
void DrawMenuBackdrop();
