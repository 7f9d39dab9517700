#include "ui/LoadingPicture.h"

#include "core/Heap.h"
#include "core/Texts.h"
#include "render/Mesh.h"
#include "render/RenderState.h"
#include "render/Shaders.h"
#include "render/Transforms.h"
#include "ui/Text.h"

#include <cmath>

constexpr TextId loadingText = 64;
constexpr int quietFrames = 40;     ///< before the text comes
constexpr int framesPerCycle = 160; ///< the logo is there for the first half of them
constexpr float brightness = 1.7f;  ///< of the logo, whose light comes from the side

static const Mesh* logo = nullptr;

void LoadLogoOverlayMesh()
{
    const int code = SHADER_LIT;
    logo = NewInScope<Mesh>("overlays/tarvex_logo.mesh", std::span(&code, 1));
}

void DrawLogo(const Transform& frame, float distance, float size, float light)
{
    constexpr float fieldOfView = 1;
    // As wide as the flat part of the picture.
    const float heightOverWidth = ScreenBottom / (ScreenRight() - ScreenLeft()) / float(ScreenCount());
    SetPerspectiveProjection(fieldOfView, heightOverWidth, false, 0.01f, 100);
    SetCameraView({0, 0, distance}, {}, {0, 1, 0});
    const float ambient = 0.05f * light, sun = 0.75f * light;
    SetDirectionalLight(Vec3Normalise({-0.7f, -0.8f, -1}), {sun, sun, sun}, {ambient, ambient, ambient});
    SetWorldFromFrame(frame, size);
    logo->Draw(0, FullMipFilter | NoFog);
}

void DrawLoadingPicture(uint32_t milliseconds, int fade, bool withLogo)
{
    platform::Clear({.clearColour = true});
    if (!withLogo)
        return;

    const uint32_t frames = uint32_t(uint64_t(milliseconds) * 60 / 1000);
    const float phase = float(frames % framesPerCycle) * 2 / framesPerCycle;
    const float pulse = phase <= 1 ? 1 - 2 * std::fabs(0.5f - phase) : 0;
    if (frames > quietFrames)
    {
        const uint8_t grey = uint8_t(float(fade) * (1 - pulse) * (1 - pulse));
        SetUiProjection();
        PrintText(LookupText(loadingText), TextStyle(18, {grey, grey, grey, 255}),
                  {{0, 0}, {1, ScreenBottom}}, AlignCentre);
        End2D();
    }
    if (phase < 1 && logo) // in the middle it faces the viewer
        DrawLogo({RotationFromAxisAngle({0, 1, 0}, 2 * (phase - 0.5f)), {}}, 10, 0.666f,
                 brightness * pulse * float(fade) / 255);
}
