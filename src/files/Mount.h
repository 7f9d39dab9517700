#pragma once
// Where the game's files are: the channels by name and the folders behind them.

#include <string>

/// Full names with a '/' at their end.
struct GameFolders
{
    std::string base; ///< the program's own folder
    std::string data, music, video;
    std::string save, ghost, soundtracks;
};
const GameFolders& Folders();

/// Registers every channel over a base folder and makes the folders that the game writes to. A test may mount
/// another folder at any time when no file is open.
void MountChannels(std::string baseFolder);
