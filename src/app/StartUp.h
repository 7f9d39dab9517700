#pragma once

#include <string>

/// Starts every subsystem in its order and enters the first mode.
void InitGame(const std::string& programFolder, const char* build = "test build");
/// Ends what must not outlive the main loop.
void ShutDown();
