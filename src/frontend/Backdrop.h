#pragma once
// What lies behind all pages of the menus: a video, and the rider of the page in front, who stands beside a bike
// (MenuWithRider.h).

/// When the menus are loaded.
void LoadBackdrop();
/// Needed again after another video.
void OpenBackgroundVideo();
/// Once a step.
void UpdateBackdrop();
/// Before the pages.
void DrawMenuBackdrop();
