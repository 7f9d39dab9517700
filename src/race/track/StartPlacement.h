#pragma once
// Puts bikes where they start: on the grid, in the pit lane, or riding along the road.

class RaceBike;
struct Race;

void PlaceBikesAtStart(Race& race);
void PlaceBikeInPitLane(RaceBike& bike);
