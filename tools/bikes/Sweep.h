#pragma once
// Beams and pipes that follow a smooth line.

#include "common/Box3.h"

#include <vector>

struct SweepPoint
{
    Vector3 place;
    float halfWidth = 0.01f, halfHeight = 0.01f; ///< across the bike, and across that and the line
};

class Sweep
{
public:
    /// A beam has a rectangular section, upright as far as the line lets it, with corners of radius `round`, in metres.
    /// With 0 it is a pipe.
    explicit Sweep(const std::vector<SweepPoint>& points, float round = 0);

    /// Negative inside.
    float Distance(const Vector3& p) const;

    /// Where a point lies beside the line.
    struct Place
    {
        float along;                 ///< 0 to 1
        float side, up;              ///< from the line
        float halfWidth, halfHeight; ///< of the section there
        float beyond;                ///< an end, in metres; below 0 in between
    };
    Place PlaceOf(const Vector3& p) const;

    /// Everything that lies near, for Polygonise().
    Box3 Bounds() const;

private:
    std::vector<SweepPoint> points;
    float round, longest = 0; ///< of the pieces between two points
};

/// Points on the smooth line through others, about `step` metres apart.
std::vector<Vector3> SmoothLine(const std::vector<Vector3>& points, float step);
