#include "view/View.h"

#include "core/Heap.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "render/Transforms.h"
#include "view/bikes/BikeModel.h"
#include "view/effects/TrackAir.h"
#include "view/track/TrackModel.h"

static TrackModel* trackModel;

void LoadView()
{
    trackModel =
        NewInScope<TrackModel>(std::string(race->track.data.filename), int(Weather(raceSettings.weather)));
    LoadBikeModels();
    CreateCameras();
}

void ResetView() {}

void UpdateView()
{
    UpdateCameras(false);
}

void DrawView(Camera& camera)
{
    ApplyCamera(camera);
    SetTrackLights(trackModel->sun);
    SetTrackFogAndClip(camera);
    SetWorldMatrix({});
    trackModel->Cull(camera);
    trackModel->DrawSky(camera, 0);
    trackModel->DrawSolid();
    trackModel->DrawRoad(nullptr);
    trackModel->DrawSecondLayers();
    DrawBikes(camera);
    trackModel->DrawAlpha();
}

void DrawLens(Camera& /*camera*/) {}
