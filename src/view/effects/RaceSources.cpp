#include "view/effects/RaceSources.h"

#include "race/Race.h"
#include "render/SceneSettings.h"
#include "view/bikes/BikeModel.h"
#include "view/cameras/Camera.h"
#include "view/cameras/CameraSets.h"
#include "view/effects/SkidMarks.h"
#include "view/effects/WaterTrails.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

struct RaceSources
{
    std::array<EffectBike, maxRaceBikes> bikes; ///< by the number of their entry
    std::array<EffectRider, maxRaceBikes> riders;
    std::array<const EffectBike*, maxRaceBikes> bikeList{}; ///< null: not on the road
    std::array<const EffectRider*, maxRaceBikes> riderList{};
    std::array<int, maxRaceBikes> jumps{}; ///< of each bike, up to the last tick
    int replayJumps = 0;                   ///< the same for the replay
    EffectSources sources;
    std::vector<Vector3> road; ///< its middle, all around the lap
};
static RaceSources all;

static void FillWheel(const RaceBike& bike, int number, EffectWheel& effect)
{
    const GPBike& body = bike.physics->body;
    const GPBikeWheel& wheel = body.wheels[size_t(number)];
    effect.touches = wheel.onGround;
    effect.surface = wheel.materialId;
    effect.point = GetWheelContactPoint(bike, number);
    effect.normal = wheel.contactPlane.normal;
    effect.hub = wheel.centre - body.position;
    effect.spin = wheel.spin;
    effect.lock = wheel.lock;
    const int lever = number == 0 ? bike.controls.frontBrake : bike.controls.backBrake;
    effect.brake = (float(bike.controls.brake) / 2 + float(lever)) / 255;
    effect.depth = std::max(wheel.depth, 0.0f);
    effect.suspension = number == 0 ? bike.entry.suspensionFront : bike.entry.suspensionRear;
}

/// Where fairing or bars slide over the ground: the contact that is pressed hardest.
static void FillBody(const GPBike& body, EffectBike& effect)
{
    effect.body = {};
    effect.scrape = 0;
    const Contact* hardest = nullptr;
    for (const Contact& contact : body.contacts)
        if (!contact.otherBody && (!hardest || contact.depth > hardest->depth))
            hardest = &contact;
    if (!hardest)
        return;
    const Vector3& way = hardest->relativeVelocity;
    const float along = Vec3Length(way - hardest->normal * Dot(way, hardest->normal));
    effect.body = {true, hardest->material, body.position + hardest->offset, hardest->normal};
    constexpr float still = 0.5f, full = 20; // metres a second
    effect.scrape = along > still ? std::min(along / full, 1.0f) : 0;
}

static void FillBike(const RaceBike& bike, EffectBike& effect)
{
    const GPBike& body = bike.physics->body;
    const BikePose& pose = bike.pose;
    effect.index = bike.index;
    effect.isGhost = effect.hasNoEffects = bike.entry.IsGhost();
    effect.position = pose.position;
    effect.forward = pose.heading;
    effect.up = pose.up;
    effect.move = pose.frameMove;
    effect.velocity = body.linearVelocity;
    effect.angularVelocity = body.angularVelocity;
    effect.lean = body.leanAngle;
    for (int wheel = 0; wheel < 2; ++wheel)
        FillWheel(bike, wheel, effect.wheels[size_t(wheel)]);
    FillBody(body, effect);
    effect.jitter = body.jitter;
    effect.slide = body.powersliding ? std::fabs(body.groundVelocity.x) : 0;
    effect.crashTimer = pose.crashTimer;
    effect.smokes = pose.backSlides;
    effect.exhaustSmokes = body.misfireCounter > 0;
    const auto& points = ShapeOf(bike).points;
    for (const int i : {0, 1})
        effect.exhausts[size_t(i)] =
            Vec3TransformByMatrix(points[size_t(BikeShape::Exhaust + i)], FrameOf(bike));
    effect.hasTwoExhausts = points[BikeShape::Exhaust] != points[BikeShape::OtherExhaust];
    effect.shelter = int(bike.cursor.sides[4]);
}

static void FillRider(const Rider& rider, EffectRider& effect)
{
    const RiderTouch& contact = rider.contact;
    effect.position = rider.position;
    effect.move = rider.move;
    effect.body = {contact.touches, contact.surface, contact.point, contact.normal};
    effect.slide = contact.touches ? contact.strength : 0;
    effect.hasNoEffects = rider.bike.entry.IsGhost();
}

/// Distance to the nearest camera that may show a place; what is well outside of all pictures has none.
static float NearestView(const Vector3& place)
{
    constexpr float margin = 12; // metres: what it kicks up may drift into the picture
    float nearest = FLT_MAX;
    for (const Camera& camera : cameras)
    {
        const Vector3 way = place - camera.position;
        const float distance = Vec3Length(way), ahead = Dot(way, camera.forward);
        const float aside = std::sqrt(std::max(distance * distance - ahead * ahead, 0.0f));
        const float halfDiagonal = std::tan(camera.fov / 2) * std::hypot(1.0f, 1 / camera.aspect);
        if (aside < std::max(ahead, 0.0f) * halfDiagonal + margin && ahead > -margin)
            nearest = std::min(nearest, distance);
    }
    return nearest;
}

/// Ranks what is seen by its distance. A bike and its rider share a rank.
static void RankByDistance()
{
    std::array<std::pair<float, int>, maxRaceBikes> order;
    int count = 0;
    for (int i = 0; i < maxRaceBikes; ++i)
    {
        all.bikes[size_t(i)].seen = all.riders[size_t(i)].seen = {};
        if (!all.bikeList[size_t(i)])
            continue;
        const bool hasFallen = all.riderList[size_t(i)] && all.bikes[size_t(i)].crashTimer > 0;
        const float ofBike = NearestView(all.bikes[size_t(i)].position);
        const float ofRider = hasFallen ? NearestView(all.riders[size_t(i)].position) : ofBike;
        all.bikes[size_t(i)].seen.distance = ofBike;
        all.riders[size_t(i)].seen.distance = ofRider;
        order[size_t(count++)] = {std::min(ofBike, ofRider), i};
    }
    std::sort(order.begin(), order.begin() + count);
    for (int rank = 0; rank < count; ++rank)
        for (Seen* const seen : {&all.bikes[size_t(order[size_t(rank)].second)].seen,
                                 &all.riders[size_t(order[size_t(rank)].second)].seen})
            seen->rank = seen->distance < FLT_MAX ? rank : -1;
}

const EffectSources& GatherEffectSources()
{
    all.bikeList.fill(nullptr);
    all.riderList.fill(nullptr);
    if (std::exchange(all.replayJumps, race->replay.jumps) != race->replay.jumps)
    {
        // What lies on the road belongs to another time.
        ResetSkidMarks();
        ResetWaterTrails();
    }
    for (const auto& bike : race->bikes)
    {
        const size_t i = size_t(bike->index);
        if (bike->absent)
            continue;
        if (std::exchange(all.jumps[i], bike->jumps) != bike->jumps)
        {
            CloseSkidMarks(bike->index);
            CloseWaterTrail(bike->index);
        }
        FillBike(*bike, all.bikes[i]);
        all.bikeList[i] = &all.bikes[i];
        if (!bike->rider)
            continue;
        FillRider(*bike->rider, all.riders[i]);
        all.riderList[i] = &all.riders[i];
    }
    RankByDistance();
    for (Camera& camera : cameras)
        camera.seen = camera.target ? all.bikeList[size_t(camera.target->index)] : nullptr;
    all.sources = {.clock = race->clock,
                   .track = race->track.data.index,
                   .view = cameras.size() == 1 ? &cameras[0] : nullptr,
                   .tyresAreSmokeless = race->start.step < StartStep::Lights,
                   .bikes = all.bikeList,
                   .riders = all.riderList};
    return all.sources;
}

const EffectSources& GetEffectSources()
{
    return all.sources;
}

HazeSource GetHazeSource(const Camera& camera)
{
    const CameraNode* const node = camera.Node();
    return {.strength = race->track.data.heatHaze,
            .road = all.road,
            .at = camera.target ? std::max(camera.target->cursor.point, 0) : 0,
            .isHazyPlace = node && node->Has(CameraNode::ShowsHaze)};
}

void ResetEffectSources()
{
    all = {};
    for (const TrackSplinePoint& point : race->track.points)
        all.road.push_back(point.position);
    for (Camera& camera : cameras)
        camera.seen = nullptr;
}
