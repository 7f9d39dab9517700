#pragma once

#include <cstdint>

/// Reads the game's logo, a solid. Once; it stays.
void LoadLogoOverlayMesh();

/// Black, then in turns the logo that swings past and "loading". Both grow brighter and darker; `fade`, from 0 to 255,
/// says how bright they may get.
void DrawLoadingPicture(uint32_t milliseconds, int fade, bool withLogo);
