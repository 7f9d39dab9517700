#pragma once
// Players' own music: every folder in "soundtracks" that holds Ogg files.

#include <string>
#include <vector>

/// The names of the folders, for a menu.
std::vector<std::string> ListSoundtracks();

/// The next file of the chosen soundtrack as a channel path; empty when there is none.
std::string PickSong();
/// The name of a track's own music.
std::string TrackMusic(int track);
/// The next track whose music the game has, by its name; empty when there is none.
std::string PickTrackMusic();

/// One of `count`, each once before any comes again, and never the same twice in a row.
int ShuffleNext(int count);
