#include "race/computer/RoadAhead.h"

#include "core/Cheats.h"
#include "physics/bike/BikeHandling.h"
#include "race/computer/AiSettings.h"
#include "race/track/Track.h"

#include <algorithm>
#include <cmath>

RoadAhead::Basis RoadAhead::CurrentBasis()
{
    auto& settings = aiSettings.speed;
    if (settings.lookAheadEnd > window)
        settings.lookAheadEnd.SetClamped(window);
    Basis now{.braking = -2 * settings.braking * settings.brakingDistanceFactor,
              .fudge = settings.fudge,
              .first = settings.lookAheadStart,
              .last = settings.lookAheadEnd};
    std::ranges::transform(
        settings.overrides, now.stretches.begin(),
        [](const SpeedOverride& stretch) {
            return Stretch{stretch.point, stretch.range, stretch.speed, stretch.isReversed};
        });
    return now;
}

void RoadAhead::Update(const Track& track)
{
    const Basis now = CurrentBasis();
    if (!aiSettings.speed.update && !ways.empty() && now == basis)
        return;
    basis = now;
    MeasureWays(track);
    FindSafeSpeeds(FindBendSpeeds(track));
    aiSettings.speed.update.SetValidated(false);
}

void RoadAhead::MeasureWays(const Track& track)
{
    ways = {0};
    for (size_t i = 0; i <= track.points.size() + window; ++i)
        ways.push_back(ways.back() + track.gaps[i % track.gaps.size()]);
}

/// What each point's bend allows, metres a second.
std::vector<float> RoadAhead::FindBendSpeeds(const Track& track) const
{
    const auto& settings = aiSettings.speed;
    cBinCurve1D curve;
    curve.Set(settings.byBend.Values(), settings.tightestBend, 1);
    const bool isReversed = chosenCheats[Cheat::ReverseTrack];

    std::vector<float> speeds;
    for (int i = 0; i < int(track.points.size()); ++i)
    {
        float speed = curve.Evaluate(track.bends[size_t(i)]);
        // A stretch is given by the points before those that it applies to.
        for (const Stretch& stretch : basis.stretches)
            if (stretch.isReversed == isReversed && stretch.point >= 0 &&
                std::abs(stretch.point - track.PointAt(i - 1)) <= stretch.range)
                speed = stretch.speed;
        speeds.push_back(speed * metrePerMph);
    }
    return speeds;
}

/// The speeds that let a rider brake in time for every bend in sight.
void RoadAhead::FindSafeSpeeds(const std::vector<float>& bendSpeeds)
{
    const int count = int(bendSpeeds.size());
    safeSpeeds.clear();
    for (int point = 0; point < count; ++point)
    {
        float lowest = 1000.0f * 1000.0f; // squared
        for (int i = basis.first; i < basis.last; ++i)
        {
            const float there = bendSpeeds[size_t((point + 1 + i) % count)];
            lowest = std::min(lowest, there * there + basis.braking * PathLength(point, i + 1));
        }
        safeSpeeds.push_back(std::min(std::sqrt(lowest) * basis.fudge, 1000.0f));
    }
}
