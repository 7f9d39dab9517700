#pragma once
// Puts bikes where they start: on the grid, in the pit lane, or already riding, spread along the road.

class RaceBike;
struct Race;
struct StartPoint;

/// Before each start. Where the settings ask for it, bikes start from the pit lane; in practice and qualifying only the
/// first one does, and the others are on their way.
void PlaceBikesAtStart(Race& race);
/// One bike, in the place of its grid position.
void PlaceBikeOnGrid(RaceBike& bike);
void PlaceBikeInPitLane(RaceBike& bike);
/// One bike at a point of the track, with no lap ridden yet; at rest, or as fast as the next stretch allows.
void PlaceBike(RaceBike& bike, const StartPoint& start, bool riding = false);
