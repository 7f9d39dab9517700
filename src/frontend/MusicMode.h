#pragma once
// A mode that only plays music, with shapes that turn to it and leave trails.

/// Asks first, since it leaves the menus.
void AskForMusicMode();
