#include "view/bikes/Shadows.h"

#include "core/Heap.h"
#include "gamedata/RaceSettings.h"
#include "physics/CollisionMesh.h"
#include "race/Race.h"
#include "render/Batch.h"
#include "render/DetailLevels.h"
#include "render/Mesh.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/TrackSettings.h"
#include "view/bikes/BikeModel.h"
#include "view/bikes/GridFigures.h"
#include "view/cameras/Camera.h"
#include "view/effects/TrackAir.h"

#include <cmath>

constexpr uint8_t counted = 0x1F, tagged = 0xE0, everybody = shadowless; ///< in the stencil

static constexpr int flat[] = {SHADER_FLAT}, skinnedFlat[] = {SHADER_SKINNED}, volume[] = {SHADER_SHADOW},
                     skinnedVolume[] = {SHADER_SKINNED_SHADOW};

struct ShadowMeshes
{
    Mesh bikeNear{"rudoz_2004/shadow/shadow.planar", flat};
    Mesh bikeFar{"rudoz_2004/shadow/shadow_distant.planar", flat};
    Mesh bikeVolume{"rudoz_2004/shadow/shadow.stencil", volume};
    Mesh riderNear{"riders/mesh/rider_mid.planar", skinnedFlat};
    Mesh riderFar{"riders/mesh/rider_low.planar", skinnedFlat};
    Mesh riderVolume{"riders/mesh/rider_high.stencil", skinnedVolume};
};
static ShadowMeshes* meshes;

static bool IsRainy()
{
    return raceSettings.weather == Weather::Rainy;
}

/// There are no shadows in the rain.
static bool HasShadows()
{
    return meshes && scene.shadow.draw && ScaleForViewCount(lod.shadowBias * 99 / 100 + 1, 1) != 0;
}

static STENCIL_MODE EffectiveMode()
{
    const STENCIL_MODE wanted = scene.shadow.stencil;
    const int bits = currentMode.stencilBits;
    return bits == 0 ? StencilNone : bits < 8 ? std::min(wanted, StencilCheap) : wanted;
}

void LoadShadows()
{
    meshes = nullptr;
    if (IsRainy())
        return;
    meshes = NewInScope<ShadowMeshes>();
    OnScopeEnd([](void*) { meshes = nullptr; }, nullptr);
}

/// What a caster marks itself with: all the same, or each its own, so that they darken each other.
static uint8_t TagOf(const DetailRecord& record)
{
    return scene.shadow.self ? record.shadowStencil : everybody;
}

using enum platform::StencilOperation;

uint32_t MarkShadowStencil(const DetailRecord& record)
{
    if (!HasShadows() || EffectiveMode() != StencilFull)
        return 0;
    SetStencilMode(platform::Compare::Always, TagOf(record), Keep, Keep, Replace, 0xFF, 0xFF);
    return StencilTest;
}

// Volumes: counted up where the line of sight enters one and down where it leaves it

template <class Draw>
static void DrawVolume(const DetailRecord& record, const Draw& draw)
{
    constexpr uint32_t word = StencilTest | NoFog | NoColourWrite | NoAlphaWrite | DepthTestOnly;
    const bool inside = record.cameraInside;
    for (const bool second : {false, true})
    {
        const auto change = second ? Decrement : Increment;
        SetStencilMode(platform::Compare::NotEqual, TagOf(record), Keep, inside ? change : Keep,
                       inside ? Keep : change, tagged, counted);
        draw(word | (second != inside ? uint32_t(CullClockwise) : 0u));
    }
}

// Flat shadows: the shape pressed onto the ground along the light

/// Flattens what is in the world onto a plane.
static Matrix4 FlattenOnto(const Plane& plane, const Vector3& light)
{
    // p' = p - light (n.p + d) / (n.light)
    const Vector3 way = light * (-1 / Dot(plane.normal, light));
    Matrix4 result;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            result.m[i][j] += plane.normal[i] * way[j];
    for (int j = 0; j < 3; ++j)
        result.m[3][j] = plane.distance * way[j];
    return result;
}

struct FlatLight
{
    STENCIL_MODE mode;
    Vector3 way, eye;
};

template <class Draw>
static void DrawFlatShadow(const FlatLight& light, DetailRecord* record, const Transform& frame,
                           const Vector3& reference, const Draw& draw)
{
    constexpr float reach = 5;
    Plane ground;
    if (record && record->hasGround)
        ground = record->ground;
    else if (const auto hit = SegmentHitsWorld(reference, reference + light.way * reach))
        ground = hit->plane;
    else
        return;
    if (record)
    {
        record->hasGround = true;
        record->ground = ground;
    }
    if (Dot(ground.normal, light.way) > -0.05f)
        return; // the light only grazes it

    // Shrunk towards the eye: it wins against the ground, which isn't quite flat, and keeps its place in the picture.
    constexpr float nearer = 0.03f;
    Matrix4 world = MultiplyMatrix4(Matrix4FromTransform(frame), FlattenOnto(ground, light.way));
    for (auto& row : world.m)
        for (int i = 0; i < 3; ++i)
            row[i] *= 1 - nearer;
    for (int i = 0; i < 3; ++i)
        world.m[3][i] += light.eye[i] * nearer;
    SetWorldMatrix(world);
    constexpr uint32_t word = NoCulling | DepthTestOnly;
    if (light.mode == StencilNone)
        return draw(word);
    SetStencilMode(platform::Compare::Equal, 0, Keep, Keep, dx.stencilIncrsat ? IncrementSaturate : Increment,
                   0xFF, 0xFF);
    draw(word | StencilTest | NoFog | NoColourWrite | NoAlphaWrite);
}

/// Every pixel that was counted takes the colour once, and is counted no more.
static void FillCounted(uint32_t blending, uint32_t shade)
{
    SetStencilMode(platform::Compare::NotEqual, 0, Keep, Keep, Zero, counted, counted);
    const KeepCamera camera;
    SetOrthographicProjection(0, 1, 0, 1, 0, 1);
    SetWorldMatrix({});
    BindDrawTextures({}, 0, NoCulling | NoFog | StencilTest | NoDepth | blending, SHADER_GOURAUD);
    AddBatchQuad16({{{0, 0, 0}, shade}, {{1, 0, 0}, shade}, {{1, 1, 0}, shade}, {{0, 1, 0}, shade}});
    FlushBatch();
}

uint32_t ReceiveModelShadow()
{
    SetStencilMode(platform::Compare::Always, 0, Keep, Keep, Replace, 0xFF, 0xFF);
    return StencilTest;
}

void DrawModelShadow(const std::function<void(uint32_t word)>& drawVolume, uint8_t strength)
{
    if (currentMode.stencilBits < 8)
        return;
    DetailRecord caster;
    caster.shadowStencil = everybody;
    DrawVolume(caster, drawVolume);
    FillCounted(Blended(BLEND_XLU), PackColour(0, 0, 0, strength));
}

/// Called once for each of the `layers` shadows that lie over one another.
static void DarkenShadowedPixels(int layers)
{
    const auto& colour = trackView.light.shadow;
    const auto byte = [](float value) { return int(value * 255 + 0.5f); };
    int strength = trackView.shadow;
    if (raceSettings.weather == Weather::Cloudy)
        strength /= 2;
    if (scene.shadow.showAlpha)
        return FillCounted(Blended(BLEND_OPAQUE), PackColour(255, 255, 255, 255));
    strength = int(255 * (1 - std::pow(1 - float(strength) / 255, 1 / float(layers))) + 0.5f);
    FillCounted(Blended(BLEND_XLU),
                PackColour(byte(colour.red), byte(colour.green), byte(colour.blue), strength));
}

/// A soft spot on the road, darkest in its middle. `ahead` and `aside` reach from there to its edge.
static void DrawSpot(const Vector3& middle, const Vector3& ahead, const Vector3& aside, const Vector3& eye,
                     float strength)
{
    constexpr int corners = 14;
    constexpr float lift = 0.3f, turn = 6.2831853f / corners;
    static constexpr struct
    {
        float way, share;
    } rings[] = {{0, 1}, {0.3f, 0.8f}, {0.55f, 0.42f}, {0.8f, 0.1f}, {1, 0}};
    BatchVertex16 places[std::size(rings)][corners + 1]; // each is a corner of up to six triangles
    for (int i = 0; i <= corners; ++i)
    {
        const float angle = float(i) * turn;
        const Vector3 side = ahead * std::cos(angle) + aside * std::sin(angle);
        for (size_t ring = 0; ring < std::size(rings); ++ring)
        {
            const Vector3 place = middle + side * rings[ring].way;
            // In front of the road, but in the same place in the picture.
            places[ring][i] = {place + Vec3Normalise(eye - place) * lift,
                               PackColour(0, 0, 0, uint8_t(strength * rings[ring].share))};
        }
    }
    for (size_t ring = 1; ring < std::size(rings); ++ring)
        for (int i = 0; i < corners; ++i)
        {
            const auto &inner = places[ring - 1], &outer = places[ring];
            QueueColouredTriangle({inner[i], outer[i], outer[i + 1]});
            if (ring > 1)
                QueueColouredTriangle({inner[i], outer[i + 1], inner[i + 1]});
        }
}

struct TyreShade
{
    Vector3 middle; ///< on the road
    float strength; ///< 1 where the tyre stands, less below one that is lifted
};

/// Brakes and bumps lift a wheel for a tick or two.
static TyreShade ShadeBelowTyre(const RaceBike& bike, int wheel)
{
    constexpr float highest = 0.4f;
    const GPBikeWheel& tyre = bike.physics->body.wheels[size_t(wheel)];
    const Vector3 lowest = GetWheelContactPoint(bike, wheel);
    if (tyre.onGround || bike.physics->body.crashed) // those of a fallen bike lie on their sides
        return {lowest, float(tyre.onGround)};
    const auto& [normal, distance] = tyre.contactPlane; // the last one
    const float height = Dot(normal, lowest) + distance;
    return {lowest - normal * height, std::max(1 - std::fabs(height) / highest, 0.0f)};
}

/// In any weather little of the sky reaches the road below a bike, and least of all where the tyres stand.
static void DrawShadeBelowBikes(const Camera& camera)
{
    constexpr float far = 45; ///< as the usual angle shows it
    const Vector3& eye = camera.position;
    SetWorldMatrix({});
    BindDrawTextures({}, 0, NoCulling | NoFog | NoAlphaWrite | DepthTestOnly | Blended(BLEND_XLU),
                     SHADER_GOURAUD);
    for (const DetailRecord& record : detailLists.bikes)
    {
        const RaceBike& bike = *race->bikes[size_t(record.bike)];
        const float distance = Vec3Length(bike.pose.position - eye) * camera.fov;
        if (record.level < 0 || distance > far || IsSeeThrough(bike))
            continue;
        const float share = std::min((far - distance) / 15, 1.0f);
        // Flat on the road, however the bike leans and dives: else the road would cut through it.
        const Matrix3& ground = bike.physics->body.groundFrame;
        const Vector3 &aside = ground.row[0], &ahead = ground.row[2];
        const TyreShade front = ShadeBelowTyre(bike, 0), rear = ShadeBelowTyre(bike, 1);
        for (const TyreShade& tyre : {front, rear})
            DrawSpot(tyre.middle, ahead * 0.38f, aside * 0.20f, eye, 220 * share * tyre.strength);
        DrawSpot((front.middle + rear.middle) * 0.5f, ahead * 1.4f, aside * 0.75f, eye,
                 200 * share * std::min(front.strength, rear.strength));
    }
    FlushBatch();
}

static void DrawBikeShadow(const FlatLight& light, DetailRecord& record)
{
    const RaceBike& bike = *race->bikes[size_t(record.bike)];
    const BikePose& pose = bike.pose;
    if (record.shadowLevel == 2 && light.mode == StencilFull)
    {
        SetWorldFromFrame(FrameOf(bike));
        return DrawVolume(record, [](uint32_t word) { meshes->bikeVolume.Draw(0, word); });
    }
    const Mesh& mesh = record.shadowLevel > 0 ? meshes->bikeNear : meshes->bikeFar;
    DrawFlatShadow(light, &record, FrameOf(bike), pose.position - pose.heading * 0.75f + pose.up * 0.25f,
                   [&](uint32_t word) { mesh.Draw(0, word); });
}

static void DrawRiderShadow(const FlatLight& light, DetailRecord& record)
{
    Rider& rider = *race->bikes[size_t(record.bike)]->rider;
    rider.PoseBones();
    const auto bones = rider.pose.SkinMatrices();
    if (record.shadowLevel == 2 && light.mode == StencilFull)
    {
        SetWorldFromFrame(rider.frame);
        return DrawVolume(record, [&](uint32_t word) { meshes->riderVolume.DrawSkinned(bones, 0, word); });
    }
    const Mesh& mesh = record.shadowLevel > 0 ? meshes->riderNear : meshes->riderFar;
    DrawFlatShadow(light, &record, rider.frame, rider.position,
                   [&](uint32_t word) { mesh.DrawSkinned(bones, 0, word); });
}

static void DrawShadows(const Camera& camera, const FlatLight& light)
{
    for (DetailRecord& record : detailLists.bikes)
        if (record.shadowLevel >= 0)
            DrawBikeShadow(light, record);
    for (DetailRecord& record : detailLists.riders)
        if (record.shadowLevel >= 0)
            DrawRiderShadow(light, record);
    if (const auto host = FindGridHost(camera))
        DrawFlatShadow(light, nullptr, host->frame, host->frame.translation + Vector3{0, 1, 0},
                       [&](uint32_t word) { host->shadow.DrawSkinned(host->bones, 0, word); });
}

/// The sun is not a point: in fine detail, shadows from several places on it make soft edges, softer the
/// higher the caster is.
static void DrawShadows(const Camera& camera, STENCIL_MODE mode)
{
    Vector3 way = mode == StencilNone ? Vector3{0, -1, 0} : GetTrackLightPosition(race->track);
    if (way.y > 0)
        way = -way;
    constexpr float sunRadius = 0.008f;
    static constexpr Vector3 places[] = {{1, 0, 0}, {-0.5f, 0, 0.866f}, {-0.5f, 0, -0.866f}};
    const bool isSoft = mode == StencilFull && ScaleForViewCount(lod.shadowBias, 1) > 75;
    const int layers = isSoft ? int(std::size(places)) : 1;
    for (int i = 0; i < layers; ++i)
    {
        const Vector3 from = isSoft ? Vec3Normalise(way + places[i] * sunRadius) : way;
        DrawShadows(camera, {mode, from, camera.position});
        if (mode != StencilNone)
            DarkenShadowedPixels(layers);
    }
    SetWorldMatrix({});
}

void DrawShadowsOnGround(const Camera& camera)
{
    if (scene.shadow.draw)
        DrawShadeBelowBikes(camera);
    if (const STENCIL_MODE mode = EffectiveMode(); HasShadows() && mode != StencilFull)
        DrawShadows(camera, mode);
}

void DrawShadowVolumes(const Camera& camera)
{
    if (HasShadows() && EffectiveMode() == StencilFull)
        DrawShadows(camera, StencilFull);
}
