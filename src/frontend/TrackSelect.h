#pragma once
// The list of tracks, with map and weather.

#include "gamedata/Tracks.h"
#include "ui/Screen.h"

struct TrackChoice
{
    int track = -1; ///< -1: the first that can be ridden
    Weather weather = Weather::Sunny;
    int variation = 0; ///< 1 mirrored, 2 ridden backwards; both are reset for another track
};
struct TrackSelectOptions
{
    TrackChoice choice;
    int championship = 0;                    ///< whose tracks are listed; championshipCount: all
    bool information = true, weather = true; ///< panels
    std::string subtitle = {};
};
/// Once a track is chosen, the previous page comes back and `chosen` is told.
void ShowTrackSelect(const TrackSelectOptions& options, std::function<void(const TrackChoice&)> chosen);
