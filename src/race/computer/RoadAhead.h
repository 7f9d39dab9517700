#pragma once
// What a computer rider sees of the road ahead: how long it is and how fast it can be ridden. Both are worked out for
// the whole lap at once, so that twenty riders can look 50 points ahead, and at each other's places, in every tick.

#include <array>
#include <cstddef>
#include <vector>

struct Track;

class RoadAhead
{
public:
    static constexpr int window = 50; ///< points that a rider sees

    /// Works them out again when the speed settings have changed.
    void Update(const Track& track);

    /// The distance from the point that a rider comes to next to the one `count` points after it; up to `window`.
    float PathLength(int point, int count) const
    {
        return ways[size_t(point + 1 + count)] - ways[size_t(point + 1)];
    }
    /// The highest speed at which a rider who has passed the point can still take every bend ahead, metres a second.
    float SafeSpeed(int point) const { return safeSpeeds[size_t(point)]; }

private:
    /// A SpeedOverride as it was taken into account.
    struct Stretch
    {
        bool operator==(const Stretch&) const = default;

        int point = -1, range = 0;
        float speed = 0; ///< mph
        bool isReversed = false;
    };
    /// What the speeds were worked out from.
    struct Basis
    {
        bool operator==(const Basis&) const = default;

        std::array<Stretch, 8> stretches{};
        float braking = 0; ///< twice what is counted on, metres per second squared
        float fudge = 0;
        int first = 0, last = 0; ///< of the points that are looked at
    };

    static Basis CurrentBasis();
    void MeasureWays(const Track& track);
    std::vector<float> FindBendSpeeds(const Track& track) const;
    void FindSafeSpeeds(const std::vector<float>& bendSpeeds);

    Basis basis;

    // By point

    std::vector<float> ways; ///< metres from the first point, along the racing line; on into the next lap
    std::vector<float> safeSpeeds; ///< metres a second
};
