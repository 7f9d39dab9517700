#pragma once

#include "core/Maths.h"

constexpr Vector3 worldUp{0, 1, 0};

inline float Blend(float from, float to, float share)
{
    return from + (to - from) * share;
}
inline Vector3 Blend(const Vector3& from, const Vector3& to, float share)
{
    return from + (to - from) * share;
}
/// The direction nearest to `up` that is square to a view.
inline Vector3 SquareTo(const Vector3& up, const Vector3& forward)
{
    return Vec3Normalise(up - forward * Dot(up, forward));
}
