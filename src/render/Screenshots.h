#pragma once
// Pictures of the game, "gp001.tga" and so on beside the program.

/// Saves the back buffer under the next free name. A folder that can't be written costs the picture,
/// not the game.
void SaveScreenshot();
