#pragma once

/// What the game and the launcher hold while they run (platform::NamedLock). A second game says so and ends; beside a
/// launcher the game does not start, nor a launcher beside the game.
constexpr const char* gameLockName = "cqutaz4eodg";
constexpr const char* launcherLockName = "ptogan5qkmqvn";
