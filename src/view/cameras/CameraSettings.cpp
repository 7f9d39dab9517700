#include "view/cameras/CameraSettings.h"

#include "gamedata/Tracks.h"

#include <utility>

CameraSettings cameraSettings;

using FovOfTracks = std::array<FloatTweakVariable, trackCount>;

template <size_t... I>
static FovOfTracks MakeFovs(const char* folder, std::index_sequence<I...>)
{
    return {FloatTweakVariable{TweakKey(folder, trackKeys[I]), 0, 0, 3}...};
}
static FovOfTracks tracksideFovs = MakeFovs("camera/track/min_fov", std::make_index_sequence<trackCount>());
static FovOfTracks tolmFovs = MakeFovs("camera/tolm/min_fov", std::make_index_sequence<trackCount>());

static FloatTweakVariable& FovOf(FovOfTracks& fovs, int track)
{
    return fovs[IsTrack(track) ? size_t(track) : 0];
}
FloatTweakVariable& MinTracksideFov(int track)
{
    return FovOf(tracksideFovs, track);
}
FloatTweakVariable& MinTolmFov(int track)
{
    return FovOf(tolmFovs, track);
}
void ResetTolmMinFov()
{
    for (FloatTweakVariable& fov : tolmFovs)
        fov.SetClamped(0.4f);
}
