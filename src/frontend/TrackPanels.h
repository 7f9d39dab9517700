#pragma once
// What the menus know about a track: its map, and panels that stand below each other at the right edge.

#include "gamedata/Tracks.h"
#include "ui/Draw2D.h"

#include <string>

class PlayerProfile;

/// The map in the middle of a square, in the colours of the menus. Nothing for a track without a road.
void DrawMenuTrackMap(int track, const Point2& centre, float size, bool mirrored = false);

constexpr float trackPanelsX = 0.67f;
// Each panel returns where the next one begins.

/// Name, country and length.
float DrawTrackPanel(float x, float y, const TrackData& track);
/// The same for a round of a championship, from 1.
float DrawRoundPanel(float x, float y, const TrackData& track, int round);
/// A name of several words.
float DrawRoundNamePanel(float x, float y, const std::string& name);
/// Where the player stands in the career's championship.
float DrawStandingsPanel(float x, float y, const PlayerProfile& player);
/// The weathers side by side; the highlight is on its way to the chosen one.
float DrawWeatherPanel(float x, float y, int track, int weather, float cursor);
