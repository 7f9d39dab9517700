#pragma once
// Costly effects may keep their picture for some frames, as long as the camera moves smoothly.

#include "core/Maths.h"
#include "core/Singleton.h"

#include <cstdint>

struct CameraSnapshot
{
    Vector3 position, forward, up;
};

/// Whether the camera jumped or turned away since the snapshot, which is then brought up to date.
bool CheckCameraDiscontinuity(CameraSnapshot& snapshot, const CameraSnapshot& camera);

class FxAmortizer : public Idiom::Singleton<FxAmortizer>
{
public:
    /// For a new race: its first frame is drawn in full.
    void Reset() { *this = {}; }
    /// After every frame.
    void CountFrame()
    {
        ++frameCounter;
        detailBlurInvalid = false;
    }

    // Asked once a frame; true: the picture of the previous frame will do.

    bool CanSkipParticleFrame(const CameraSnapshot& camera);
    /// The blur has an angle from 0 to 2 pi and a strength up to 1.
    bool CanSkipDetailBlur(const CameraSnapshot& camera, float angle, float strength);

    int32_t frameCounter = 0;
    bool detailBlurInvalid = false; ///< this frame must redraw all of it, not only a part

private:
    bool forceParticles = true, forceDetailBlur = true;
    float previousAngle = 23, previousStrength = 42; ///< unlike any real ones
    CameraSnapshot particleSnapshot, blurSnapshot;
};
