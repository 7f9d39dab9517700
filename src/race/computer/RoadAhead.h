#pragma once
// What a computer rider sees of the road ahead: how long it is and how fast it can be ridden. Both are worked out for
// the whole lap at once, so that twenty riders can look 50 points ahead in every tick.

#include <array>
#include <cstddef>
#include <vector>

struct Track;

class RoadAhead
{
public:
    static constexpr int window = 50; ///< points that a rider sees

    /// Again whenever the settings say that speeds have changed, or a stretch has got another one.
    void Update(const Track& track);

    /// The way from the point that a rider comes to next to the one `count` points behind that; up to `window`.
    float Way(int point, int count) const
    {
        return ways[size_t(point + 1 + count)] - ways[size_t(point + 1)];
    }
    /// The most with which every bend ahead can still be taken, metres a second, by a rider who has passed the point.
    float SafeSpeed(int point) const;

private:
    /// A SpeedOverride as it was taken into account.
    struct Stretch
    {
        bool operator==(const Stretch&) const = default;

        int point = -1, range = 0;
        float speed = 0; ///< mph
        bool isReversed = false;
    };
    using Stretches = std::array<Stretch, 8>;

    static Stretches CurrentStretches();
    void MeasureWays(const Track& track);
    void FindSpeeds(const Track& track);

    Stretches stretches;

    // By point; the first ones once more behind the last.

    std::vector<float> ways;          ///< metres from the first point, along the fastest way
    std::vector<float> squaredSpeeds; ///< that a bend allows
};
