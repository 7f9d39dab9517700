#pragma once

#include "core/Maths.h"

#include <cstdint>

/// Reads the game's logo, a 3D model. Once; it stays.
void LoadLogoOverlayMesh();
/// The logo in the current viewport, seen from `distance` in front of the origin. `light` is 0 to 1.
void DrawLogo(const Transform& frame, float distance, float size, float light);

/// A black screen that shows in turn the logo, which swings past, and "loading".
/// `fade`, from 0 to 255, says how bright they may get.
void DrawLoadingPicture(uint32_t milliseconds, int fade, bool withLogo);
