#include "view/View.h"

#include "core/Heap.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "render/PostEffects.h"
#include "render/Transforms.h"
#include "view/FrameSkipper.h"
#include "view/TrackSettings.h"
#include "view/bikes/BikeModel.h"
#include "view/cameras/PlayerViews.h"
#include "view/effects/RoadMirror.h"
#include "view/effects/TrackAir.h"
#include "view/effects/Water.h"
#include "view/track/TrackDrawing.h"

static TrackModel* track;

void LoadView()
{
    FxAmortizer::Instance().Reset();
    track = NewInScope<TrackModel>(race->track, Weather(raceSettings.weather));
    LoadReflectionTextures();
    LoadBikeModels();
    CreateRaceCameras();
    ResetViews();
}

void ResetView()
{
    ResetViews();
}

void UpdateView()
{
    ChooseViews();
    UpdateCameras(false);
    UpdateSky(*track, cameras);
}

/// The grain of the road blurs along the way that the camera moves.
static void BlurRoad(const Camera& camera)
{
    FxAmortizer& skipper = FxAmortizer::Instance();
    const Blur blur = FindBlur({.travel = camera.positionDelta,
                                .turn = camera.forwardDelta,
                                .turnScale = camera.zoom,
                                .trackside = camera.IsBesideTrack(),
                                .view = camera.forward});
    if (!skipper.CanSkipDetailBlur({camera.position, camera.forward, camera.up}, blur.angle, blur.amount))
        track->grain.RenderDetailBlur(blur, skipper.frameCounter, skipper.detailBlurInvalid);
}

/// What a wet road mirrors; null: nothing.
static Texture* DrawRoadMirror(const Camera& camera)
{
    const float ground = camera.target ? camera.target->cursor.position.y : 0;
    const bool mirrors = DrawReflectionPass(
        camera, [&] { DrawTrackReflectedInRoad(*track, camera, ground); }, [] {});
    return mirrors ? sharedTargets.reflection.get() : nullptr;
}

static void DrawMirroredInWater()
{
    if (trackView.show.reflectedSky)
        DrawSky(*track, cameras[0], true); // there is water for a single view only
    DrawTrackReflectedInWater(*track);
}

void DrawView(Camera& camera)
{
    camera.ApplyView();
    BlurRoad(camera);
    CullTrackSectors(*track, camera);
    SetTrackLights(GetTrackLightPosition(race->track));
    SetTrackFogAndClip(camera);
    DrawSky(*track, camera);
    DrawTrackOpaque(*track, camera);
    DrawTrackRoad(*track, camera, DrawRoadMirror(camera));
    WaterEffect::Instance().Update(camera, float(race->ticks) / 60, DrawMirroredInWater);
    DrawTrackSecondLayers(*track, camera);
    DrawBikes(camera);
    DrawTrackWater(*track, camera);
    DrawTrackAlpha(*track);
}

void DrawLens(Camera& /*camera*/) {}
