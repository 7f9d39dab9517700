#pragma once
// The places on the grid with their directions, for whoever lays out a track: "display/starts/draw".

struct Camera;

void DrawGridMarkers(const Camera& camera);
