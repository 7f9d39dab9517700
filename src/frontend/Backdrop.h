#pragma once
// What lies behind all pages of the menus: a video, and the rider of the page in front, who stands
// beside his bike (MenuWithRider.h).

/// With the mode.
void LoadBackdrop();
/// Again, after another one.
void OpenBackgroundVideo();
/// Once a step.
void UpdateBackdrop();
/// Before the pages.
void DrawMenuBackdrop();
