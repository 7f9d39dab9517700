#pragma once
// A look into a bike while it is ridden: what the rider presses, what reaches the bike, and what wheels and
// engine make of it. Shown while "display/bike/controls" is set.

struct BikePhysics;

void DrawBikeTelemetryBars(const BikePhysics& bike);
