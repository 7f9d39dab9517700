#pragma once
// Small functions of the bike. Curves that the C library may round differently on another machine are in
// plain arithmetic here: a replay must ride the same way everywhere.

#include "core/Maths.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

/// In radians. Values that rounding has put beyond -1 or 1 count as those.
inline float ArcSine(float x)
{
    constexpr float halfPi = 1.57079633f;
    const auto nearZero = [](float s)
    {
        const float q = s * s;
        const float series =
            0.166666725f +
            q * (0.0749884939f + q * (0.0450022083f + q * (0.0265500887f + q * 0.0380929904f)));
        return s + s * q * series;
    };
    const float size = std::min(std::fabs(x), 1.0f);
    const float angle = size <= 0.5f ? nearZero(size) : halfPi - 2 * nearZero(std::sqrt((1 - size) * 0.5f));
    return std::copysign(angle, x);
}

/// sin(pi x), for x from -0.5 to 0.5.
inline float SineOfHalfTurns(float x)
{
    const float q = x * x;
    return x *
           (3.14159264f + q * (-5.16771008f + q * (2.55007738f + q * (-0.598290401f + q * 0.0776558946f))));
}

/// A wave from 0 up to 2 and back, one for each unit of x: 1 - cos(2 pi x).
inline float Wave(float x)
{
    const float sine = SineOfHalfTurns(x - std::floor(x + 0.5f));
    return 2 * sine * sine;
}

/// a / b, or `otherwise` where settings have made b zero.
inline float Ratio(float a, float b, float otherwise = 0)
{
    return std::fabs(b) > 1e-6f ? a / b : otherwise;
}

/// x kept between -size and size; NaN becomes size.
inline float Limit(float x, float size)
{
    return x < size ? (x > -size ? x : -size) : size;
}

inline float Lerp(float a, float b, float t)
{
    return a + (b - a) * t;
}

/// The lowest bits of a number's pattern: chance that a replay repeats.
inline uint32_t RandomBits(float x, uint32_t mask)
{
    return std::bit_cast<uint32_t>(x) & mask;
}

/// A turn about a unit axis by less than half a turn, in radians.
inline Matrix3 RotationAbout(const Vector3& axis, float angle)
{
    const float sine = SineOfHalfTurns(Limit(angle * 0.159154943f, 0.5f));
    const Vector3 v = axis * sine;
    return QuaternionToMatrix3({v.x, v.y, v.z, std::sqrt(std::max(1 - sine * sine, 0.0f))});
}
