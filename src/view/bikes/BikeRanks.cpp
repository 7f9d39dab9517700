#include "view/bikes/BikeRanks.h"

#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "render/DetailLevels.h"
#include "view/cameras/Camera.h"
#include "view/effects/TrackAir.h"

#include <algorithm>
#include <array>
#include <cmath>

static DetailBike MeasureBike(const RaceBike& bike)
{
    const BikePose& pose = bike.pose;
    DetailBike result;
    result.hidden = bike.absent;
    result.body = {
        {-0.45f, 0, -1.8f}, {0.45f, 1.2f, 0.4f}, {{{bike.Side(), pose.up, pose.heading}}, pose.position}};
    result.rider = {{-0.9f, -0.2f, -1}, {0.9f, 1.8f, 1}, bike.rider->frame};
    result.wheels = pose.wheelPoints;
    return result;
}

static std::array<int, maxRaceBikes> lensFades; ///< by RaceBike::index

int GetLensFade(const RaceBike& bike)
{
    return lensFades[size_t(bike.index)];
}

/// From a place to the nearest part of a bike or its rider, metres.
static float DistanceTo(const RaceBike& bike, const Vector3& place)
{
    const BikePose& pose = bike.pose;
    const Vector3 way = place - pose.position;
    const auto beyond = [](float value, float low, float high) {
        return std::max({low - value, value - high, 0.0f});
    };
    return std::hypot(beyond(Dot(way, bike.Side()), -0.4f, 0.4f), beyond(Dot(way, pose.up), 0, 1.5f),
                      beyond(Dot(way, pose.heading), -1.8f, 0.4f));
}

static void FadeBikesAtLens(const Camera& camera)
{
    constexpr float begins = 1.2f, all = 0.3f; // metres
    constexpr float maxFade = 215;
    for (const auto& bike : race->bikes)
    {
        const bool mayHide = camera.IsBesideTrack() || (!camera.IsOnBike() && bike.get() != camera.target);
        const float near = mayHide ? (begins - DistanceTo(*bike, camera.position)) / (begins - all) : 0;
        lensFades[size_t(bike->index)] = int(std::clamp(near, 0.0f, 1.0f) * maxFade);
    }
}

void RankBikes(const Camera& camera)
{
    FadeBikesAtLens(camera);
    static std::vector<DetailBike> bikes;
    bikes.clear();
    int target = -1;
    for (const auto& bike : race->bikes)
    {
        if (bike.get() == camera.target)
            target = int(bikes.size());
        bikes.push_back(MeasureBike(*bike));
    }
    const bool isInside = camera.IsOnBike() || camera.IsAtWheel();
    const bool rides = isInside || camera.IsMounted();
    constexpr float shadowLength = 5;
    UpdateBikeShadows({.position = camera.position,
                       .forward = camera.forward,
                       .up = camera.up,
                       .fieldOfView = camera.fov,
                       .distanceScale = camera.zoom,
                       .target = target,
                       .fromTarget = rides || camera.IsBehindBike() || camera.mode == CameraGrid,
                       .inTarget = isInside},
                      {.bikes = bikes,
                       .shadowOffset = GetTrackLightPosition(race->track) * shadowLength,
                       .isWatched = raceSettings.mode == GameMode::Demo || race->replay.isPlaying,
                       .timeTrial = raceSettings.mode == GameMode::TimeTrial});
}
