#pragma once
// The end of a frame. With "vmode/multisamples" at "special" the scene is drawn into a target of its own.
// From there it goes to the back buffer, view by view: tinted, with a share of the previous frame, shaking in
// the heat (HeatHaze.h), glowing (Bloom.h), with film grain, or the way a cheat wants it (PictureCheats.h).
//
//     ViewPassRecord& record = AddViewPassRecord();   // for each view, before it is drawn
//     ...                                             // the scene
//     RenderPostEffects();                            // now, for whoever draws over the finished picture;
//                                                     // it happens by itself when the frame ends

#include "render/HeatHaze.h"
#include "render/Texture.h"

#include <span>

/// Film grain over a view.
struct FilmGrain
{
    Texture* texture = nullptr; ///< null: no grain
    TexturePoint topLeft, bottomRight;
    float multiply = 0, add = 0; ///< how much it does to dark and bright places
};

/// While the camera flies ahead, whatever stands beside its path is smeared; otherwise the frames that are
/// mixed would show it several times.
struct Smear
{
    TexturePoint ahead; ///< where the camera flies to, from 0, 0 at the top left of the view
    float length = 0;   ///< at one view height from there, as a share of that height; 0: none
    /// What is far away moves less: in a frame, its distance from `ahead` grows by a share of (infiniteDepth - its
    /// depth) x approach.
    float infiniteDepth = 1, approach = 0;
};

/// How one view gets to the screen.
struct ViewPassRecord
{
    float x = 0, y = 0, width = 1, height = 1; ///< of the screen
    float red = 1, green = 1, blue = 1;        ///< factors of its light, up to 2
    int blur = 0;                              ///< how much of the previous frame stays, from 0 to 255
    Smear smear{};                             ///< with `blur`
    HeatHaze haze{};
    FilmGrain grain{}; ///< in races
};

/// The reference holds until the next record is added. The records go when the frame ends.
ViewPassRecord& AddViewPassRecord();
std::span<ViewPassRecord> GetViewPassRecords();
void ScaleLightColours(float red, float green, float blue);

/// Copies the scene to the back buffer, which is drawn into from now on. Does nothing when that has already
/// happened in this frame, or when the scene has no target of its own.
void RenderPostEffects();

/// Sets the alpha of everything drawn so far in the view to a quarter: then it glows as much as
/// "display/bloom/pc/alpha_scale" says.
void DrawScreenShade();

/// Lets bikes mirror the present scene, with a single view. Not in races: what rushes by would flicker on paint.
void CaptureReflection();

/// Draws a picture over the whole of the current target.
void DrawTargetPass(Texture& picture, uint32_t stageBytes, const LightColour& light = {1, 1, 1});

/// Targets that effects share because they never need them at the same time. Any of them may lack a surface.
struct SharedTargets
{
    std::unique_ptr<RenderTarget> reflection; ///< with depth: the scene in wet roads and in water
    std::unique_ptr<RenderTarget> canvas; ///< 512 x 512: liveries, and the scene as drops on the lens bend it
    std::unique_ptr<RenderTarget> sceneCopy; ///< small: what bikes mirror
};
extern SharedTargets sharedTargets;
/// Once, after the mode is set.
void CreateSharedTargets();
