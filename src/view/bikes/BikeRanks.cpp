#include "view/bikes/BikeRanks.h"

#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "render/DetailLevels.h"
#include "view/cameras/Camera.h"
#include "view/effects/TrackAir.h"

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

void RankBikes(const Camera& camera)
{
    static std::vector<DetailBike> bikes;
    bikes.clear();
    int target = -1;
    for (const auto& bike : race->bikes)
    {
        if (bike.get() == camera.target)
            target = int(bikes.size());
        bikes.push_back(MeasureBike(*bike));
    }
    const bool isInside =
        camera.IsOnBike() || camera.mode == CameraFrontWheel || camera.mode == CameraRearWheel;
    const bool rides = isInside || (camera.mode >= CameraMounted1 && camera.mode <= CameraMounted6);
    constexpr float shadowLength = 5;
    UpdateBikeShadows({.position = camera.position,
                       .forward = camera.forward,
                       .up = camera.up,
                       .fieldOfView = camera.fov,
                       .distanceScale = camera.zoom,
                       .target = target,
                       .fromTarget = rides || camera.IsBehindBike(),
                       .inTarget = isInside,
                       .isDebug = false},
                      {.bikes = bikes,
                       .shadowOffset = GetTrackLightPosition(race->track) * shadowLength,
                       .demo = raceSettings.mode == GameMode::Demo,
                       .timeTrial = raceSettings.mode == GameMode::TimeTrial});
}
