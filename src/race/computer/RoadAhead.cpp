#include "race/computer/RoadAhead.h"

#include "core/Cheats.h"
#include "physics/bike/Curve.h"
#include "race/computer/AiSettings.h"
#include "race/track/Track.h"

#include <algorithm>
#include <cmath>

RoadAhead::Stretches RoadAhead::CurrentStretches()
{
    Stretches now;
    std::ranges::transform(
        aiSettings.speed.overrides, now.begin(),
        [](const SpeedOverride& stretch) {
            return Stretch{stretch.point, stretch.range, stretch.speed, stretch.isReversed};
        });
    return now;
}

void RoadAhead::Update(const Track& track)
{
    const Stretches now = CurrentStretches();
    if (!aiSettings.speed.update && !ways.empty() && now == stretches)
        return;
    stretches = now;
    MeasureWays(track);
    FindSpeeds(track);
    aiSettings.speed.update.SetAllowed(false);
}

void RoadAhead::MeasureWays(const Track& track)
{
    ways = {0};
    for (size_t i = 0; i <= track.points.size() + window; ++i)
        ways.push_back(ways.back() + track.gaps[i % track.gaps.size()]);
}

void RoadAhead::FindSpeeds(const Track& track)
{
    const auto& settings = aiSettings.speed;
    cBinCurve1D curve;
    curve.Set(settings.byBend.Values(), settings.widestBend, 1);
    const bool isReversed = chosenCheats[Cheat::ReverseTrack];

    const int count = int(track.points.size());
    squaredSpeeds.resize(size_t(count));
    for (int i = 0; i < count; ++i)
    {
        float speed = curve.Evaluate(track.bends[size_t(i)]);
        // A stretch is named by the points from which one comes.
        for (const Stretch& stretch : stretches)
            if (stretch.isReversed == isReversed && stretch.point >= 0 &&
                std::abs(stretch.point - track.PointAt(i - 1)) <= stretch.range)
                speed = stretch.speed;
        speed *= metresPerSecondPerMph;
        squaredSpeeds[size_t(i)] = speed * speed;
    }
    for (int i = 0; i <= window; ++i)
        squaredSpeeds.push_back(squaredSpeeds[size_t(i)]);
}

float RoadAhead::SafeSpeed(int point) const
{
    auto& settings = aiSettings.speed;
    if (settings.lookAheadEnd > window)
        settings.lookAheadEnd.SetClamped(window);
    const float braking = -2 * settings.braking * settings.brakingWay;
    const float* const speeds = &squaredSpeeds[size_t(point) + 1];
    const float* const way = &ways[size_t(point) + 2];
    float lowest = 1000.0f * 1000.0f;
    for (int i = settings.lookAheadStart; i < settings.lookAheadEnd; ++i)
        lowest = std::min(lowest, speeds[i] + braking * (way[i] - way[-1]));
    return std::min(std::sqrt(lowest) * settings.fudge, 1000.0f);
}
