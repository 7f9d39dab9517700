#include "view/RiderMarkers.h"

#include "render/Batch.h"
#include "render/Bloom.h"
#include "render/RenderState.h"
#include "render/TextHook.h"
#include "render/Transforms.h"
#include "view/cameras/Camera.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

constexpr int lifetime = 300, fade = 16;        ///< steps
constexpr float startRange = 60, endRange = 90; ///< distances
constexpr int maxAtOnce = 2;

struct ViewCache
{
    ViewCache() { ages.fill(-1); }

    int cameraMode = -1;
    Vector3 cameraPosition;
    std::array<int, MaxMarkedBikes> ages; ///< steps; -1: no marker
};
static std::array<ViewCache, MaxViews> caches;

void ResetViewCaches()
{
    caches = {};
}

void UpdateViewCache(int view, int cameraMode, const Vector3& cameraPosition)
{
    ViewCache& cache = caches[view];
    const Vector3 way = cameraPosition - cache.cameraPosition;
    if (cameraMode != cache.cameraMode || Dot(way, way) > 100)
        cache.ages.fill(-1);
    cache.cameraMode = cameraMode;
    cache.cameraPosition = cameraPosition;
    for (int& age : cache.ages)
        age += age >= 0;
}

static bool MayHaveMarker(const MarkedBike& bike, const MarkerOptions& options)
{
    const bool isWanted = bike.rider == MarkedRider::Person     ? options.people
                          : bike.rider == MarkedRider::Computer ? options.computers
                                                                : false;
    return isWanted && bike.isSeen && bike.distance <= endRange;
}

/// The bikes that may have a marker: first the players', then the others, each in their order.
/// The rest lose theirs.
static std::vector<int> ChooseBikes(ViewCache& cache, std::span<const MarkedBike> bikes,
                                    const MarkerOptions& options)
{
    std::vector<int> chosen;
    for (int i = 0; i < int(std::min(bikes.size(), cache.ages.size())); ++i)
        if (MayHaveMarker(bikes[i], options))
            chosen.push_back(i);
        else
            cache.ages[i] = -1;
    std::stable_sort(chosen.begin(), chosen.end(),
                     [&](int a, int b) { return unsigned(bikes[a].player) < unsigned(bikes[b].player); });
    return chosen;
}

constexpr float height = 0.045f; ///< of the letters, in halves of the view's width

static Vector3 PlaceOf(const MarkedBike& bike)
{
    return bike.position - bike.forward + bike.up * 1.8f; // over the saddle
}

/// In halves of the view's width, to the right and up, and how far away.
static Vector3 FindOnScreen(const Vector3& place)
{
    const TransformState& transforms = GetTransforms();
    const auto& view = transforms.view.m;
    const auto along = [&](int i) { return Dot(place, {view[0][i], view[1][i], view[2][i]}) + view[3][i]; };
    const float wide = std::max(along(2), 0.1f) / std::abs(transforms.projection.m[0][0]);
    return {along(0) / wide, along(1) / wide, along(2)};
}

/// How far a name rises to leave another one below it readable. It does so even from a little below that one:
/// otherwise the names of riders side by side would keep changing places.
static float RiseAbove(const MarkedBike& bike, const MarkedBike& below)
{
    constexpr float length = 0.3f, soft = 0.1f; // names pass each other without a jump
    const Vector3 way = FindOnScreen(PlaceOf(bike)) - FindOnScreen(PlaceOf(below));
    const float share = std::clamp((length - std::abs(way.x)) / soft, 0.0f, 1.0f);
    return share * std::max(std::min(height - way.y, 2 * (way.y + 2 * height)), 0.0f);
}

/// How much of a name shows beside the rider whom the view follows: half a word is worse than none.
static float VisibleShare(const MarkedBike& bike, const MarkedBike& watched)
{
    constexpr float tall = 1.4f, reach = 0.12f, soft = 0.02f; // half a name and half a helmet
    const Vector3 name = FindOnScreen(PlaceOf(bike)),
                  head = FindOnScreen(watched.position + watched.up * tall);
    if (head.z < 1 || head.z > name.z)
        return 1;
    return std::clamp(std::max(std::abs(name.x - head.x) - reach, name.y - head.y) / soft, 0.0f, 1.0f);
}

/// How far a name has faded in, and not yet out.
static float Presence(int age)
{
    return std::min({1.0f, float(age) / fade, float(lifetime - age) / fade});
}

/// Turned to the camera, and of the same size on the screen wherever it is.
static void DrawMarker(const MarkedBike& bike, float alpha, float raised)
{
    const Vector3 place = PlaceOf(bike);
    const TransformState& transforms = GetTransforms();
    const auto& view = transforms.view.m;
    const auto axis = [&](int i) { return Vector3{view[0][i], view[1][i], view[2][i]}; };
    const float depth = Dot(place, axis(2)) + view[3][2];
    if (depth <= 0)
        return;
    // A mirrored picture still has to be read from left to right.
    const float right = depth / transforms.projection.m[0][0], down = -std::abs(right);
    SetWorldFromFrame({{{axis(0) * right, axis(1) * down, axis(2)}}, place});

    const uint32_t colour = 0xFFFFFF | uint32_t(alpha * 255) << 24;
    PrintTextHook({.text = bike.name, .size = 30, .colour = colour, .top = -height - raised});
}

void DrawPlayerMarkers(int view, std::span<const MarkedBike> bikes, const MarkerOptions& options)
{
    ViewCache& cache = caches[view];
    // The show on the grid looks at bikes from close by: names of others would lie across them.
    if (cache.cameraMode == CameraHelicopter || cache.cameraMode == CameraGrid || !PrintTextHook)
        return;
    const auto isShown = [&](int bike) { return cache.ages[bike] >= 0 && cache.ages[bike] < lifetime; };
    const std::vector<int> chosen = ChooseBikes(cache, bikes, options);
    const auto shown = std::count_if(chosen.begin(), chosen.end(), isShown);

    FlushBatch();
    nextDraw.state.blend.hasSeparateAlpha = IsBloomActive(); // alpha is what glows, and names don't
    nextDraw.state.blend.sourceAlpha = platform::BlendFactor::Zero;
    nextDraw.state.blend.targetAlpha = platform::BlendFactor::One;
    bool drawn = false;
    for (const int i : chosen)
    {
        const float seen = options.watched < 0 ? 1 : VisibleShare(bikes[i], bikes[size_t(options.watched)]);
        if (cache.ages[i] < 0 && !drawn && shown < maxAtOnce && bikes[i].distance < startRange && seen == 1)
            cache.ages[i] = 0;
        if (isShown(i))
        {
            float raised = 0;
            for (const int other : chosen)
                if (other < i && isShown(other))
                    raised =
                        std::max(raised, RiseAbove(bikes[i], bikes[other]) * Presence(cache.ages[other]));
            DrawMarker(bikes[i], std::min(Presence(cache.ages[i]), seen), raised);
            drawn = true;
        }
    }
    FlushBatch();
    nextDraw.state.blend.hasSeparateAlpha = false;
}
