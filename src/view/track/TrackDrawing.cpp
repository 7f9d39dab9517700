#include "view/track/TrackDrawing.h"

#include "core/Cheats.h"
#include "gamedata/RaceSettings.h"
#include "render/Batch.h"
#include "render/DetailLevels.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/TrackSettings.h"
#include "view/effects/FxAmortizer.h"
#include "view/effects/Lightning.h"
#include "view/effects/TrackAir.h"
#include "view/effects/Water.h"

#include <algorithm>
#include <cmath>
#include <numeric>

// Which sectors are drawn, and how finely

/// From the planes of a sector's four sides, as "lod/mode" wants it; below 0 inside the sector.
static float DistanceTo(const MeshSector& box, const Vector3& eye)
{
    const float sides[] = {box.minimum.z - eye.z, eye.x - box.maximum.x, eye.z - box.maximum.z,
                           box.minimum.x - eye.x};
    const auto within = [&](int axis)
    { return box.minimum[axis] < eye[axis] && eye[axis] <= box.maximum[axis]; };
    if (within(0) && within(1) && within(2))
        return -1;
    switch (lod.mode)
    {
    case DistanceMin:
        return *std::min_element(std::begin(sides), std::end(sides));
    case DistanceMax:
        return *std::max_element(std::begin(sides), std::end(sides));
    default:
        return std::accumulate(std::begin(sides), std::end(sides), 0.0f);
    }
}

/// How many sectors are drawn in the finest detail. Players who share the screen share them, more or less.
static int FinestSectors()
{
    const int percent = 25 + 75 * lod.trackBias / 100;
    return int(std::sqrt(float(ScaleForViewCount(percent, 25))) * float(trackView.lod.finest) * 0.1f);
}

void CullTrackSectors(TrackModel& track, const Camera& camera)
{
    std::vector<MeshSector>& sectors = track.model->sectors;
    struct Place
    {
        size_t sector;
        bool isInView;
        float distance;
    };
    std::vector<Place> order;
    for (size_t i = 0; i < sectors.size(); ++i)
    {
        const auto corners = CornersOf(sectors[i].minimum, sectors[i].maximum);
        const bool isInView =
            ClassifyPointsInFrustum(corners, GetTransforms().viewProjection).view != InView::Outside;
        order.push_back({i, isInView, isInView ? DistanceTo(sectors[i], camera.position) : 0});
    }
    std::stable_sort(order.begin(), order.end(),
                     [](const Place& a, const Place& b) { return a.distance < b.distance; });

    int finest = FinestSectors(), middle = trackView.lod.middle;
    for (size_t rank = 0; rank < order.size(); ++rank)
    {
        const auto [sector, isInView, distance] = order[rank];
        track.ranks[sector] = int(rank);
        track.farFirst[sector] = int(order.size() - rank);
        int& level = sectors[sector].level;
        if (!isInView)
            level = -1;
        else if (finest-- > 0)
            level = 2;
        else if (trackView.lod.finestOnly)
            level = -1;
        else
            level = middle-- > 0 ? 1 : 0;
    }
    track.visibleParts.Hide(sectors, camera.position);
}

void BlurTrackGrain(TrackModel& track, const Camera& camera)
{
    FxAmortizer& skipper = FxAmortizer::Instance();
    if (track.grain.IsBlank())
        skipper.Reset();
    const Blur blur = FindBlur({.travel = camera.positionDelta,
                                .turn = camera.forwardDelta,
                                .turnScale = camera.zoom,
                                .trackside = camera.IsBesideTrack() || camera.mode == CameraHelicopter,
                                .view = camera.forward,
                                .none = camera.mode == CameraCrash && camera.GetDetailFactor() == 0});
    if (!skipper.CanSkipDetailBlur({camera.position, camera.forward, camera.up}, blur.angle, blur.amount))
        track.grain.RenderDetailBlur(blur, skipper.frameCounter, skipper.detailBlurInvalid);
}

// The sky

void UpdateSky(TrackModel& track, std::span<const Camera> views)
{
    const float rotate = trackView.sky.rotate, speed = trackView.sky.speed;
    for (size_t i = 0; i < std::min(views.size(), track.skyAngles.size()); ++i)
    {
        const Vector3& ahead = views[i].forward;
        track.skyAngles[i] += trackView.sky.straight
                                  ? (ahead.x * std::sin(rotate) + ahead.z * std::cos(rotate)) * speed
                                  : speed;
    }
}

/// Turned about the vertical, and for mirrors also upside down.
static Matrix3 TurnSky(float angle, bool mirrored)
{
    const float s = std::sin(angle), c = std::cos(angle);
    return {{{c, 0, -s}, {0, mirrored ? -1.0f : 1.0f, 0}, {s, 0, c}}};
}

/// Spray and lightning light up the haze in which the sky ends. False when there is neither.
static bool ApplySkyFog(const Camera& camera)
{
    constexpr float start = 114, end = 371; // the dome is 114 metres high
    const int flash = GetLightningBrightness(camera);
    if (flash <= 0 && camera.spray <= 0)
        return false;
    const float nearer = 150 * camera.spray + float(flash);
    const auto lit = [&](float sky) { return int(sky * 0.666f + (255 - sky * 0.666f) * float(flash) / 255); };
    const auto& colour = trackView.sky.colour;
    ApplyFogState(start - nearer, end - nearer);
    SetFogColour(lit(colour.red), lit(colour.green), lit(colour.blue), false);
    return true;
}

void DrawSky(const TrackModel& track, const Camera& camera, bool mirrored)
{
    if (renderCheats[Cheat::Wireframe] || !trackShowSky)
        return;
    const FogRange range = GetFogRange();
    uint32_t word = NoCulling | NoDepth;
    if (!ApplySkyFog(camera))
        word |= NoFog;
    const float angle = track.skyAngles[size_t(camera.viewIndex)] + trackView.sky.rotate;
    const Vector3 height{0, mirrored ? -trackView.sky.height : trackView.sky.height, 0};
    SetWorldFromFrame({TurnSky(angle, mirrored), camera.position + height});

    const MipBias bias = mipBias;
    if (camera.blur > 0)
    {
        mipBias.normal += float(camera.blur) * scene.skyBlur;
        word |= FullMipFilter;
    }
    track.sky->Draw(track.skyGroup, word, 0);
    mipBias = bias;
    ApplyFogState(range.start, range.end);
    RestoreFogColour();
    SetWorldMatrix({});
}

// The layers

static void DrawLayer(const TrackModel& track, TrackLayer layer, uint32_t word,
                      std::span<const int> order = {}, const StageFunction& material = nullptr)
{
    track.model->Draw(int(layer), {word | FullMipFilter, material}, Mesh::SectorLevel, order);
}

/// What is cut out by its picture's alpha.
static uint32_t Masked()
{
    return AlphaAtLeast(renderCheats[Cheat::Toon] ? 1 : uint8_t(int(scene.alphaReference)));
}

/// Detail textures blur while the view moves fast.
struct DetailBias
{
    explicit DetailBias(const Camera& camera) { UpdateMipBias(camera.GetDetailFactor()); }
    ~DetailBias() { UpdateMipBias(); }
};

/// Adds a reflection after the first texture.
static StageFunction Mirroring(Texture* picture, uint8_t operation)
{
    return [=](StageTable& table)
    {
        if (table.count == 0)
            return;
        std::move_backward(table.textures.begin() + 1, table.textures.end() - 1, table.textures.end());
        std::move_backward(table.operations.begin() + 1, table.operations.end() - 1, table.operations.end());
        std::move_backward(table.filters.begin() + 1, table.filters.end() - 1, table.filters.end());
        table.textures[1] = picture;
        table.operations[1] = operation;
        table.filters[1] = trackView.aniso.reflect ? 0 : -1;
        table.count = std::min(table.count + 1, 4);
    };
}

static void DrawGlass(const TrackModel& track)
{
    const uint32_t word = trackView.aniso.glass.GetStateBits();
    if (!dx.pixelShader)
        return DrawLayer(track, TrackLayer::Glass, word);
    DrawLayer(track, TrackLayer::Glass, word, {}, Mirroring(track.glassReflection.get(), STAGE_GLASS));
}

/// Races have spectators, qualifying and lessons have fewer; practice and races on a shared screen have none.
static void DrawCrowd(const TrackModel& track)
{
    bool first = trackView.show.crowd1, second = trackView.show.crowd2;
    switch (raceSettings.mode)
    {
    case GameMode::GPQualify:
    case GameMode::ExtremeQualify:
    case GameMode::Tutorial:
        second = false;
        break;
    case GameMode::Practice:
    case GameMode::Preview:
    case GameMode::Training:
    case GameMode::TimeTrial:
    case GameMode::SplitScreen:
        first = second = false;
        break;
    default:
        break;
    }
    const uint32_t word = Masked() | trackView.aniso.crowd.GetStateBits();
    if (first)
        DrawLayer(track, TrackLayer::Crowd1, word);
    if (second)
        DrawLayer(track, TrackLayer::Crowd2, word);
    if (!first && !second)
        DrawLayer(track, TrackLayer::EmptySeats, word);
}

void DrawTrackOpaque(const TrackModel& track, const Camera& camera)
{
    const auto& show = trackView.show;
    const auto& aniso = trackView.aniso;
    SetWorldMatrix({});
    const DetailBias bias(camera);
    if (show.opaque)
    {
        DrawLayer(track, TrackLayer::Opaque, aniso.opaque.GetStateBits(), track.ranks);
        if (show.noFog)
            DrawLayer(track, TrackLayer::OpaqueWithoutFog, aniso.opaque.GetStateBits() | NoFog);
    }
    if (show.masked)
    {
        const uint32_t word = Masked() | aniso.masked.GetStateBits();
        DrawLayer(track, TrackLayer::Masked, word, track.ranks);
        if (show.noFog)
            DrawLayer(track, TrackLayer::MaskedWithoutFog, word | NoFog);
    }
    if (show.glass)
        DrawGlass(track);
    DrawCrowd(track);
    if (show.facingViewer)
        DrawLayer(track, TrackLayer::Facing, Masked() | aniso.facingViewer.GetStateBits(), track.ranks);
    if (show.glare)
        DrawLayer(track, TrackLayer::Glare, aniso.glare.GetStateBits());
    if (show.racingLine && raceSettings.mode == GameMode::Tutorial)
        DrawLayer(track, TrackLayer::RacingLine, Masked() | aniso.racingLine.GetStateBits());
}

/// Where no shader can mirror, the picture, which is upside down, is laid over everything that the road has marked in
/// the stencil.
static void DrawMirrorOverRoad(Texture& mirror)
{
    const KeepCamera keep;
    SetStencilMode(platform::Compare::Equal, 1, platform::StencilOperation::Keep,
                   platform::StencilOperation::Keep, platform::StencilOperation::Zero, 0xFF, 0xFF);
    SetOrthographicProjection(0, 1, 0, 1, 0, 1);
    Texture* const picture = &mirror;
    BindDrawTextures({&picture, 1}, STAGE_COLOUR | STAGE_VERTEX_ALPHA,
                     NoCulling | NoFog | StencilTest | NoDepth | Blended(BLEND_XLU), SHADER_GOURAUD);
    const uint32_t grey = PackColour(0x80, 0x80, 0x80, 0x60);
    AddBatchQuad24({{{0, 0, 0}, grey, {{0, 1}}},
                    {{1, 0, 0}, grey, {{1, 1}}},
                    {{1, 1, 0}, grey, {{1, 0}}},
                    {{0, 1, 0}, grey, {{0, 0}}}});
    FlushBatch();
}

void DrawTrackRoad(const TrackModel& track, const Camera& camera, Texture* mirror)
{
    if (!trackView.show.road)
        return;
    SetWorldMatrix({});
    const DetailBias bias(camera);
    const uint32_t word = trackView.aniso.road.GetStateBits();
    if (track.roadCode != SHADER_GOURAUD)
    {
        const bool isWet = track.roadCode == SHADER_WET;
        Texture* const picture = isWet && mirror ? mirror : track.glassReflection.get();
        return DrawLayer(track, TrackLayer::Road, word, track.ranks,
                         Mirroring(picture, isWet ? STAGE_WET : STAGE_SUNNY));
    }
    if (!mirror)
        return DrawLayer(track, TrackLayer::Road, word, track.ranks);
    SetStencilMode(platform::Compare::Always, 1, platform::StencilOperation::Keep,
                   platform::StencilOperation::Keep, platform::StencilOperation::Replace, 0xFF, 0xFF);
    DrawLayer(track, TrackLayer::Road, word | StencilTest, track.ranks);
    DrawMirrorOverRoad(*mirror);
}

void DrawTrackSecondLayers(const TrackModel& track, const Camera& camera)
{
    const auto& aniso = trackView.aniso;
    SetWorldMatrix({});
    const DetailBias bias(camera);
    if (trackView.show.opaque2)
        DrawLayer(track, TrackLayer::Opaque2, aniso.opaque2.GetStateBits(), track.ranks);
    if (trackView.show.masked2)
        DrawLayer(track, TrackLayer::Masked2, Masked() | aniso.masked2.GetStateBits(), track.ranks);
    if (trackView.show.seaFloor)
    {
        WaterEffect::Instance().SetUnderwaterConstants();
        track.water->Draw(int(WaterLayer::Floor), aniso.opaque2.GetStateBits() | FullMipFilter);
    }
}

void DrawTrackWater(const Camera& camera)
{
    if (trackView.show.water)
        WaterEffect::Instance().Draw(camera);
}

void DrawTrackAlpha(const TrackModel& track)
{
    if (!trackView.show.alpha)
        return;
    SetWorldMatrix({});
    DrawLayer(track, TrackLayer::Alpha,
              trackView.aniso.alpha.GetStateBits() | Blended(BLEND_XLU) | AlphaAtLeast(1), track.farFirst);
}

// Mirrors

void DrawTrackReflectedInWater(const TrackModel& track)
{
    SetWorldMatrix({});
    if (trackView.show.reflectedInWater)
        track.water->Draw(int(WaterLayer::Reflected), AlphaAtLeast(1));
}

void DrawTrackReflectedInRoad(TrackModel& track, const Camera& camera, float ground)
{
    // Laid over the whole road, the surroundings would have sharp outlines, as in a lake.
    if (track.roadCode != SHADER_WET)
        return;
    DrawSky(track, camera, true);
    // The picture is small: the coarsest detail will do, and only of what stands close by.
    std::vector<MeshSector>& sectors = track.model->sectors;
    const std::vector<MeshSector> kept = sectors;
    for (MeshSector& sector : sectors)
        sector.level = sector.level > 0 ? 0 : -1;
    SetWorldFromFrame({{{{1, 0, 0}, {0, -1, 0}, {0, 0, 1}}}, {0, 2 * ground, 0}});
    track.model->Draw(int(TrackLayer::Opaque), FullMipFilter);
    for (const TrackLayer layer : {TrackLayer::Masked, TrackLayer::Facing})
        track.model->Draw(int(layer), FullMipFilter | Masked());
    sectors = kept;
    SetWorldMatrix({});
}
