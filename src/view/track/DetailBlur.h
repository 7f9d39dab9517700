#pragma once
// The grain of the road blurs in the direction that the camera moves. A track brings pictures of its grain that
// are already blurred, one for each of up to 64 directions over half a turn. The two nearest are mixed, with
// the sharp one among them while the camera is slow, into a target that the road shows in place of its own
// detail texture. The target is drawn an eighth at a time, and not in every frame: FxAmortizer
// (effects/FxAmortizer.h) decides.
//
//     const Blur blur = FindBlur(motion);
//     if (!skipper.CanSkipDetailBlur(camera, blur.angle, blur.amount))
//         track.grain.RenderDetailBlur(blur, skipper.frameCounter, skipper.detailBlurInvalid);

#include "core/Maths.h"
#include "render/Texture.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

/// What a camera says about its motion.
struct BlurMotion
{
    Vector3 travel, turn; ///< four times the one and twenty times the other make the motion
    float turnScale = 1;
    bool trackside = false; ///< stands beside the track and watches the bikes, along `view`
    Vector3 view{0, 0, 1};
    bool none = false; ///< nothing blurs, whatever moves
};

struct Blur
{
    float angle = 0;  ///< 0 to 2 pi
    float amount = 0; ///< 0 sharp, 1 blurred
};
Blur FindBlur(const BlurMotion& motion);

class DetailBlur
{
public:
    static constexpr int MaxDirections = 64;

    /// Reads "PATH.detail_blur" and "PATH.detail_color" and takes the place of the marked texture among the
    /// track's. Does nothing for a track without them, with several views or with
    /// "display/detail_blur/on" off.
    void LoadDetailTextures(const std::string& path, std::span<Texture*> trackTextures);

    /// `frame` counts drawn frames; `all` draws the whole target at once.
    void RenderDetailBlur(const Blur& blur, int frame, bool all);

    /// Nothing was drawn yet, or a lost device took it.
    bool IsBlank() const { return target && target->isBlank; }

    const RenderTarget* Target() const { return target.get(); }
    const Vector3& Colour() const { return colour; }

private:
    std::vector<std::unique_ptr<Texture>> directions;
    Vector3 colour; ///< of the grain as a whole
    Texture* sharp = nullptr;
    std::unique_ptr<RenderTarget> target;
};

/// The part of a square target that a frame draws.
platform::Rectangle GetDetailBlurStrip(int size, int frame, bool all);
