#pragma once
// Grain over the picture of a single view: that of film behind a bike, the noise of a video link in
// television's cameras. It conveys what the rider feels: a slide, hard braking, kerbs and grass make the
// picture rough for a moment. The post-effects draw it (render/PostEffects.h).

#include "core/Singleton.h"
#include "render/PostEffects.h"
#include "view/cameras/Camera.h"

class FilmGrainEffect : public Idiom::Singleton<FilmGrainEffect>
{
public:
    /// Once, after the mode is set.
    void LoadTextures();
    /// For each frame of a race, once the camera is in place. `clock` is the race's, in ticks: the grain stands
    /// still with it.
    void Update(const Camera& camera, int clock);
    bool IsActive() const;
    /// For the view's ViewPassRecord.
    FilmGrain GetGrain() const;

private:
    float MeasureRoughness(const Camera& camera);

    std::unique_ptr<Texture> film, video;
    float repeatU = 5, repeatV = 4; ///< one texel for each pixel
    bool isVideo = false;
    bool isShownHere = false; ///< this kind of camera always has grain
    float multiply = 1, add = 1;
    float level = 0;    ///< what is left of the last shock
    float lastTurn = 0; ///< of the crash camera
    int clock = 0;
};
