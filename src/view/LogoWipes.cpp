#include "view/LogoWipes.h"

#include "platform/Graphics.h"
#include "race/Race.h"
#include "ui/LoadingPicture.h"
#include "ui/Shapes.h"
#include "view/cameras/Camera.h"

#include <array>

static struct
{
    FloatTweakVariable arc{"overlays/logowipe/arc", 2};        ///< radians of its path around the middle
    FloatTweakVariable distance{"overlays/logowipe/dist", 10}; ///< from the middle
    FloatTweakVariable size{"overlays/logowipe/size", 1};
    FloatTweakVariable eye{"overlays/logowipe/z", 18}; ///< where the viewer stands
    FloatTweakVariable stretch{"overlays/logowipe/aspect", 1.1f};
} tweaks;

static std::array<LogoWipe, maxLocalPlayers> wipes; ///< of each view

void ResetLogoWipes()
{
    wipes = {};
}

void UpdateLogoWipes()
{
    for (const Camera& camera : cameras)
    {
        LogoWipe& wipe = wipes[size_t(camera.viewIndex)];
        wipe.Update();
        if (camera.target && camera.target->isRecovering)
            wipe.Start();
    }
}

static void Draw(const LogoWipe& wipe)
{
    if (!wipe.isActive)
        return;
    SetUiProjectionFixed();
    DrawRectangle({{0, 0}, {1, ScreenBottom}}, {0, 0, 0, uint8_t(wipe.Blackout())});
    End2D();
    platform::Clear({.clearDepth = true}); // it flies in front of everything

    const float angle = (wipe.progress - 0.5f) * tweaks.arc;
    Transform frame{RotationFromAxisAngle({0, 1, 0}, angle), {}};
    frame.translation = frame.rotation.row[2] * tweaks.distance;
    frame.rotation.row[0] = frame.rotation.row[0] * tweaks.stretch;
    const ViewportRect& view = GetViewportRect(); // of two players: flatter or narrower than the screen
    frame.rotation.row[1] *= view.width / view.height;
    DrawLogo(frame, tweaks.eye, tweaks.size, 1);
}

void DrawLogoWipe(const Camera& camera)
{
    Draw(wipes[size_t(camera.viewIndex)]);
}

void DrawSharedLogoWipe()
{
    Draw(race->wipe);
}
