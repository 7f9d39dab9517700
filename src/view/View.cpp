#include "view/View.h"

#include "core/Cheats.h"
#include "core/Heap.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "render/DisplaySettings.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/LogoWipes.h"
#include "view/RaceNames.h"
#include "view/RiderMarkers.h"
#include "view/TrackSettings.h"
#include "view/bikes/BikeModel.h"
#include "view/bikes/BikeRanks.h"
#include "view/bikes/GridFigures.h"
#include "view/bikes/RiderModel.h"
#include "view/bikes/Rumble.h"
#include "view/bikes/Shadows.h"
#include "view/cameras/CameraSettings.h"
#include "view/cameras/PlayerViews.h"
#include "view/effects/FilmGrain.h"
#include "view/effects/FxAmortizer.h"
#include "view/effects/LensDroplets.h"
#include "view/effects/Lightning.h"
#include "view/effects/Particles.h"
#include "view/effects/RaceSources.h"
#include "view/effects/RoadMirror.h"
#include "view/effects/SkidMarks.h"
#include "view/effects/SunFlare.h"
#include "view/effects/SunGlare.h"
#include "view/effects/TrackAir.h"
#include "view/effects/Water.h"
#include "view/effects/WaterTrails.h"
#include "view/track/GridMarkers.h"
#include "view/track/LessonGuides.h"
#include "view/track/LooseObjects.h"
#include "view/track/TrackDrawing.h"

#include <algorithm>
#include <cmath>
#include <utility>

static TrackModel* track;

static int stepsSinceFrame = 0; ///< since the previous frame
static bool isFrameDrawn = false;

void LoadView()
{
    FxAmortizer::Instance().Reset();
    track = NewInScope<TrackModel>(race->track, Weather(raceSettings.weather));
    LoadReflectionTextures();
    LoadSunTextures();
    ResetSunGlare();
    LoadSkidMarks();
    LoadParticleTextures();
    LoadWaterTrails();
    StartLightning(race->track.data.index);
    LoadBikeModels();
    LoadRiderModels();
    LoadLessonGuides();
    LoadLooseObjects();
    LoadShadows();
    LoadGridFigures();
    CreateRaceCameras();
    LoadDroplets();
    ResetView();
}

void ResetView()
{
    ResetEffectSources();
    ResetSkidMarks();
    ResetWaterTrails();
    ResetViews();
    ResetViewCaches();
    ResetLogoWipes();
    ResetGridFigures();
}

void UpdateView()
{
    stepsSinceFrame = std::exchange(isFrameDrawn, false) ? 1 : stepsSinceFrame + 1;
    const EffectSources& sources = GatherEffectSources();
    UpdateSkidMarks(sources);
    UpdateWaterTrails(sources);
    UpdateLightning(sources.track, sources.clock);
    UpdateParticles(sources);
    ChooseViews();
    UpdateCameras();
    UpdateRaceNames();
    if (const RaceBike* const bike = cameras[0].target; !bike || !bike->held)
        UpdateDroplets(cameras[0]);
    UpdateSky(*track, cameras);
    UpdateLogoWipes();
    UpdateGridFigures();
    UpdateRumble();
}

/// Each thing is flipped about the ground below it. In a cartoon the road mirrors none of them.
static void DrawBikesReflectedInRoad(const Camera& camera)
{
    if (renderCheats[Cheat::Toon])
        return;
    const Matrix4 view = GetTransforms().view;
    const auto place = [&](const RaceBike& bike)
    {
        Plane ground;
        const bool isThere = FindGroundBelow(bike.pose.position + Vector3{0, 0.25f, 0}, ground);
        if (isThere)
            SetViewMatrix(MultiplyMatrix4(Matrix4FromTransform(MirrorAt(ground)), view));
        return isThere;
    };
    DrawReflectedBikes(place);
    DrawReflectedRiders(place);
    DrawReflectedGridHost(camera, place);
    SetViewMatrix(view);
}

/// What a wet road mirrors; null: nothing.
static Texture* DrawRoadMirror(const Camera& camera)
{
    const float ground = camera.target ? camera.target->cursor.position.y : 0;
    const bool mirrors = DrawReflectionPass(
        camera, [&] { DrawTrackReflectedInRoad(*track, camera, ground); },
        [&] { DrawBikesReflectedInRoad(camera); });
    return mirrors ? sharedTargets.reflection.get() : nullptr;
}

static void DrawMirroredInWater()
{
    if (trackView.show.reflectedSky)
        DrawSky(*track, cameras[0], true); // there is water for a single view only
    DrawTrackReflectedInWater(*track);
}

/// The free camera may look at what another one would leave out.
static void CullForView(const Camera& own)
{
    if (!cameraSettings.debug.isFree || cameraSettings.debug.movesCulling)
        return CullTrackSectors(*track, own.WithFreeEye(true));
    const KeepCamera keep;
    SetCameraView(own.position, own.position + own.forward * 10, own.up);
    CullTrackSectors(*track, own);
}

/// The picture that roads or water mirror, in a corner of the view, for whoever tunes it.
static void ShowMirror(const Camera& camera)
{
    RenderTarget* const mirror = sharedTargets.reflection.get();
    if (!(scene.reflection.debug || scene.water.showEnvMap) || !mirror || !mirror->surface)
        return;
    const auto [x, y, width, height] = camera.viewport;
    const KeepCamera keep;
    SetViewportRect(x + width * 0.02f, y + height * 0.5f, width * 0.25f, height * 0.48f);
    DrawTargetPass(*mirror, STAGE_TEXTURE);
    SetViewportRect(x, y, width, height);
}

/// Projection and view of each picture, for what lies over it when it is finished.
static std::array<std::pair<Matrix4, Matrix4>, maxLocalPlayers> viewTransforms;

/// For what stands beside the road at a middling distance. Whoever switches off the road's blur does without this, too.
static Smear FindSmear(const Camera& camera)
{
    const Vector3 move = camera.positionDelta;
    const float way = Vec3Length(move);
    if (camera.blur == 0 || !detailBlurOn || std::fabs(Dot(move, camera.forward)) <= 0.8f * way)
        return {};
    constexpr float far = 1000, aside = 24;
    const Vector4 ahead = ToClipSpace(camera.position + move * (far / way), GetTransforms().viewProjection);
    const auto& projection = GetTransforms().projection.m;
    // So that nothing smears across the whole picture after a pause between frames
    constexpr int maxSteps = 3;
    const float smearLength =
        way * float(std::min(stepsSinceFrame, maxSteps)) * std::min(float(camera.blur) / 100, 1.0f);
    return {.ahead = {0.5f + 0.5f * ahead.x / ahead.w, 0.5f - 0.5f * ahead.y / ahead.w},
            .length = smearLength / (aside * camera.zoom),
            .infiniteDepth = projection[2][2],
            .approach = smearLength / -projection[3][2]};
}

void DrawView(Camera& own)
{
    isFrameDrawn = true;
    own.ApplyView();
    viewTransforms[size_t(own.viewIndex)] = {GetTransforms().projection, GetTransforms().view};
    const Camera camera = own.WithFreeEye(cameraSettings.debug.movesEffects);
    RankBikes(camera);
    FilmGrainEffect::Instance().Update(camera, race->clock);
    ViewPassRecord& record = GetViewPassRecords().back();
    record.smear = FindSmear(camera);
    record.haze = ComputeHeatHaze(camera, GetHazeSource(camera));
    record.grain = FilmGrainEffect::Instance().GetGrain();
    BlurTrackGrain(*track, camera);
    CullForView(own);
    SetTrackLights(GetTrackLightPosition(race->track));
    SetTrackFogAndClip(camera);
    DrawSky(*track, camera);
    DrawTrackOpaque(*track, camera);
    DrawTrackRoad(*track, camera, DrawRoadMirror(camera));
    WaterEffect::Instance().Update(camera, float(race->ticks) / 60, DrawMirroredInWater);
    DrawWaterTrails(GetEffectSources());
    DrawTrackSecondLayers(*track, camera);
    DrawGridMarkers(camera);
    DrawSkidMarks(camera);
    DrawShadowsOnGround(camera);
    DrawBikes(camera, SolidBikes);
    DrawRiders(SolidBikes);
    DrawGridFigures(camera);
    DrawLooseObjects();
    DrawShadowVolumes(camera);
    DrawBikes(camera, SeeThroughBikes);
    DrawTrackWater(camera);
    DrawTrackAlpha(*track);
    DrawLessonGuides(camera);
    DrawRiders(SeeThroughBikes);
    DrawBikeGlare();
    DrawWindscreens(camera);
    DrawParticles(camera);
    MeasureSun(camera, GetTrackLightPosition(race->track));
    IssueSunQueries(camera, GetTrackLightPosition(race->track));
    CopyPictureForDrops(camera);
    if (RainsOnWindscreen(camera))
    {
        MarkWindscreen(camera);
        DrawDropletsOnWindscreen(camera);
    }
    ShowMirror(camera);
}

/// In front of the drops on the lens, which would swallow letters.
static void DrawNames(const Camera& camera)
{
    const KeepCamera keep;
    const auto& [projection, view] = viewTransforms[size_t(camera.viewIndex)];
    SetProjectionMatrix(projection);
    SetViewMatrix(view);
    RankBikes(camera); // the lists are those of the last view
    DrawRaceNames(camera);
}

void DrawLens(const Camera& own)
{
    const Camera camera = own.WithFreeEye(cameraSettings.debug.movesEffects);
    SetViewportRect(camera.viewport.x, camera.viewport.y, camera.viewport.width, camera.viewport.height);
    DrawDroplets(camera);
    DrawSunFlare(camera);
    DrawSunGlare(camera);
    DrawNames(camera);
    DrawLogoWipe(camera);
}
