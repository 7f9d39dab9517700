#include "render/DetailLevels.h"

#include "core/Cheats.h"
#include "render/SceneSettings.h"
#include "render/Transforms.h"

#include <algorithm>
#include <cmath>

DetailLists detailLists;

int ScaleForViewCount(int value, int percent)
{
    if (viewCount == 2)
        return value * (percent + 100) / 200;
    return viewCount > 2 ? value * percent / 100 : value;
}

float GetShadowFade(const DetailRecord& record, float distance, float count)
{
    const float near = 0.75f * distance, far = 1.25f * distance;
    const float byDistance = std::clamp((far - record.priority) / (far - near), 0.0f, 1.0f);
    return byDistance * std::clamp(count - record.rank, 0.0f, 1.0f);
}

// What is in view

FrustumPlace ClassifyPointsInFrustum(std::span<const Vector3> points, const Matrix4& matrix,
                                     const Vector3* offset)
{
    std::array<size_t, 6> beyond{}; // the planes of the view
    const auto count = [&](const Vector3& p)
    {
        const auto [x, y, z, w] = ToClipSpace(p, matrix);
        beyond[0] += x < -w;
        beyond[1] += x > w;
        beyond[2] += y < -w;
        beyond[3] += y > w;
        beyond[4] += z < 0;
        beyond[5] += z > w;
    };
    const auto judge = [&](size_t all)
    {
        const size_t most = *std::max_element(beyond.begin(), beyond.end());
        return most == all ? InView::Outside : most ? InView::Crossing : InView::Inside;
    };

    for (const Vector3& point : points)
        count(point);
    FrustumPlace place{judge(points.size()), {}};
    place.volume = place.view;
    if (offset)
    {
        for (const Vector3& point : points)
            count(point + *offset);
        place.volume = judge(2 * points.size());
    }
    return place;
}

std::array<Vector3, 8> CornersOf(const Vector3& minimum, const Vector3& maximum)
{
    std::array<Vector3, 8> corners;
    for (int i = 0; i < 8; ++i)
        corners[i] = {i & 1 ? maximum.x : minimum.x, i & 2 ? maximum.y : minimum.y,
                      i & 4 ? maximum.z : minimum.z};
    return corners;
}

static bool LiesBetween(const Vector3& place, std::span<const Vector3> corners, const Vector3& offset)
{
    for (int axis = 0; axis < 3; ++axis)
    {
        const auto [low, high] =
            std::minmax_element(corners.begin(), corners.end(),
                                [=](const Vector3& a, const Vector3& b) { return a[axis] < b[axis]; });
        const float minimum = (*low)[axis] + std::min(offset[axis], 0.0f);
        const float maximum = (*high)[axis] + std::max(offset[axis], 0.0f);
        if (place[axis] <= minimum || place[axis] > maximum)
            return false;
    }
    return true;
}

/// Whatever reaches into the picture counts as no farther out than its edge: a bike that passes close to a
/// television camera fills half of the picture while its middle is far outside.
static float FindPriority(const DetailCamera& camera, const Vector3& place, bool isInView)
{
    const Vector3 away = place - camera.position;
    const float cosine = Dot(Vec3Normalise(away), Vec3Normalise(camera.forward)),
                edgeCosine = std::cos(camera.fieldOfView / 2);
    const float aside = (1 - cosine) / (1 - edgeCosine);
    return Vec3Length(away) / camera.distanceScale + 2 * (isInView ? std::min(aside, 1.0f) : aside);
}

/// Adds a record unless both the box and its shadow are out of sight.
static void AddRecord(std::vector<DetailRecord>& list, int bike, const DetailBox& box,
                      const DetailCamera& camera, const Vector3& shadowOffset)
{
    const std::array<Vector3, 8> corners = CornersOf(box.minimum, box.maximum);
    const Vector3 localOffset = shadowOffset * Transpose(box.frame.rotation);
    const Matrix4 toClip = MultiplyMatrix4(Matrix4FromTransform(box.frame), GetTransforms().viewProjection);
    const FrustumPlace place = ClassifyPointsInFrustum(corners, toClip, &localOffset);
    if (place.view == InView::Outside && place.volume == InView::Outside)
        return;

    DetailRecord record;
    record.bike = bike;
    record.view = place.view;
    record.volume = place.volume;
    const bool favoured = camera.fromTarget && bike == camera.target;
    record.priority =
        favoured ? 0.1f : FindPriority(camera, box.frame.translation, place.view != InView::Outside);
    std::array<Vector3, 8> inWorld;
    for (int i = 0; i < 8; ++i)
        inWorld[i] = Vec3TransformByMatrix(corners[i], box.frame);
    record.cameraInside = LiesBetween(camera.position, inWorld, shadowOffset);
    list.push_back(record);
}

// Ranks and levels

/// Calls `visit(record, its number)` for those whose own shape is in view.
template <class Visit>
static void ForEachVisible(std::vector<DetailRecord>& list, Visit visit)
{
    int number = 0;
    for (DetailRecord& record : list)
        if (record.view != InView::Outside)
            visit(record, number++);
}

static void Rank(std::vector<DetailRecord>& list)
{
    std::stable_sort(list.begin(), list.end(),
                     [](const DetailRecord& a, const DetailRecord& b) { return a.priority < b.priority; });
    // The fraction says how far the record is on the way from the one before it to the one after it.
    float before = 0;
    DetailRecord* last = nullptr;
    const auto finish = [&](float behind)
    {
        if (behind > before)
            last->rank += (last->priority - before) / (behind - before);
        before = last->priority;
    };
    ForEachVisible(list,
                   [&](DetailRecord& record, int number)
                   {
                       if (last)
                           finish(record.priority);
                       record.rank = float(number);
                       last = &record;
                   });
    if (last)
        finish(4294967296.0f);
}

namespace
{
struct Limits
{
    std::array<float, 3> distances;
    std::array<int, 3> quotas;

    /// The finest level that a distance allows; -1 when it allows none.
    int ByDistance(float distance) const
    {
        int level = 2;
        while (level >= 0 && distance > distances[level])
            --level;
        return level;
    }
    int ByQuota(int number) const
    {
        int level = 2;
        while (level >= 0 && quotas[level] <= number)
            --level;
        return level;
    }
};
}

static void SetDrawingLevels(std::vector<DetailRecord>& list, const DetailSettings::Levels& levels,
                             const IntTweakVariable (&quotas)[3], int bias, bool timeTrial)
{
    const float b = float(bias);
    const Limits limits{{(b + 100) * levels.distance[0] * 0.005f, (b + 25) * levels.distance[1] * 0.008f,
                         (b + 25) * levels.distance[2] * 0.008f},
                        {quotas[0], quotas[1] * (bias + 50) / 150, quotas[2] * (bias + 25) / 125}};
    ForEachVisible(list,
                   [&](DetailRecord& record, int number)
                   {
                       record.distanceLevel = timeTrial ? 2 : limits.ByDistance(record.priority);
                       record.level = std::min(record.distanceLevel, limits.ByQuota(number));
                   });
}

/// Only the camera's own bike or rider has a shadow of the finest kind.
static void SetShadowLevels(std::vector<DetailRecord>& list, const DetailSettings::Levels& levels, int bias,
                            int favourite, int firstStencil)
{
    const float b = float(bias);
    const Limits limits{
        {(b + 50) * levels.distance[0] / 150, (b + 25) * levels.distance[1] * 0.008f,
         (b + 25) * levels.distance[2] * 0.008f},
        {levels.quota[0], levels.quota[1] * bias / 100, levels.quota[2] * bias * bias / 10000}};
    int number = 0, stencil = firstStencil;
    for (DetailRecord& record : list)
    {
        if (record.volume == InView::Outside)
            continue;
        record.shadowLevel = std::min(
            {limits.ByDistance(record.priority), limits.ByQuota(number++), record.bike == favourite ? 2 : 1});
        if (record.shadowLevel == 2 && !renderCheats[Cheat::Toon])
        {
            record.shadowStencil = uint8_t(stencil);
            stencil += 0x20;
        }
    }
}

/// The front wheel hides behind the bike when it is seen from the rear, and the rear wheel from the front:
/// they count as farther away then.
static float WheelDistance(const DetailCamera& camera, const DetailBike& bike, int wheel)
{
    const Vector3 place = Vec3TransformByMatrix(bike.wheels[wheel], bike.body.frame);
    const Vector3& up = bike.body.frame.rotation.row[1];
    const Vector3& forward = bike.body.frame.rotation.row[2];
    Vector3 toCamera = camera.position - place;
    const float distance = Vec3Length(toCamera) / camera.distanceScale;
    if (Dot(camera.up, up) <= 0.8f)
        return distance;
    toCamera.y *= 0.25f;
    const float inLine = Dot(Vec3Normalise(toCamera), forward) * (wheel == 0 ? -1.0f : 1.0f);
    return distance + (inLine > 0 ? 15 * std::pow(inLine, 8.0f) : 0);
}

static void SetPartLevels(DetailRecord& record, const DetailCamera& camera, const DetailBike& bike)
{
    const bool near = record.priority < lod.windscreenDistance;
    record.windscreenLevel = near ? std::max(record.level, 1) : record.level;
    for (int wheel = 0; wheel < 2; ++wheel)
    {
        int& level = record.wheelLevels[wheel] = record.level;
        const float distance = WheelDistance(camera, bike, wheel);
        while (level >= 0 && distance > lod.wheelDistance[level])
            --level;
    }
}

void UpdateBikeShadows(const DetailCamera& camera, const DetailRace& race)
{
    auto& [bikes, riders] = detailLists;
    bikes.clear();
    riders.clear();
    for (int i = 0; i < int(race.bikes.size()); ++i)
    {
        const DetailBike& bike = race.bikes[i];
        if (bike.hidden || (camera.inTarget && i == camera.target))
            continue;
        AddRecord(bikes, i, bike.body, camera, race.shadowOffset);
        AddRecord(riders, i, bike.rider, camera, race.shadowOffset);
    }
    Rank(bikes);
    Rank(riders);

    const bool replay = race.isWatched;
    SetDrawingLevels(bikes, lod.bike, replay ? lod.bikeReplayQuota : lod.bike.quota,
                     ScaleForViewCount(lod.bikeBias, 0), race.timeTrial);
    SetDrawingLevels(riders, lod.rider, replay ? lod.riderReplayQuota : lod.rider.quota,
                     ScaleForViewCount(lod.riderBias, 0), race.timeTrial);
    const int shadowBias = ScaleForViewCount(lod.shadowBias, 1);
    SetShadowLevels(bikes, lod.bikeShadow, shadowBias, camera.target, 0x20);
    SetShadowLevels(riders, lod.riderShadow, shadowBias, camera.target, 0x80);
    ForEachVisible(bikes, [&](DetailRecord& record, int)
                   { SetPartLevels(record, camera, race.bikes[record.bike]); });
}
