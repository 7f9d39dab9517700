#pragma once
// The hosts with their umbrellas, who stand beside the bikes before the start. The one at the bike that a view follows
// moves; the others are pictures.

#include "core/Maths.h"

#include <functional>
#include <optional>
#include <span>

struct Camera;
class Mesh;
class RaceBike;

void LoadGridFigures();
void ResetGridFigures();
/// Once a tick.
void UpdateGridFigures();
/// Of one view, after bikes and riders.
void DrawGridFigures(const Camera& camera);
/// The one that moves, as the road mirrors her: `place` flips the view about the ground below a bike (BikeModel.h).
void DrawReflectedGridHost(const Camera& camera, const std::function<bool(const RaceBike&)>& place);

/// The one that moves, for her shadow.
struct GridHost
{
    Transform frame;
    std::span<const Transform> bones;
    const Mesh& shadow;
};
std::optional<GridHost> FindGridHost(const Camera& camera);
