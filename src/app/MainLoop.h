#pragma once

/// Handles the window's events and runs a frame whenever none is waiting, until the window is closed.
void RunMainLoop();

/// Makes the window active or lets it rest. A resting game sleeps and forgets every key that was held.
void SetWindowActive(bool active);
