#pragma once

#include <cstdint>

/// Reads the game's logo, a solid. Once; it stays.
void LoadLogoOverlayMesh();

/// Black, and on it in turns the logo, which swings past, and "loading".
/// `fade`, from 0 to 255, says how bright they may get.
void DrawLoadingPicture(uint32_t milliseconds, int fade, bool withLogo);
