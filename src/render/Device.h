#pragma once
// The one graphics device: its start, the screen's mode, frames, and what happens when the device is lost.

#include "platform/GraphicsAdapter.h"
#include "render/Texture.h"

#include <cstdint>

enum DeviceFlag : uint32_t
{
    DeviceReady = 0x01,       ///< there is a mode to draw in
    PresentPending = 0x02,    ///< a frame is drawn but not yet shown
    PresentNow = 0x04,        ///< show the next frame as soon as it is drawn
    ScreenshotPending = 0x10, ///< save the next frame as a picture
    DeviceLost = 0x20,        ///< nothing is drawn until the device is back
    PictureUnchanged = 0x40,  ///< set by a step that changes nothing in the picture
};
extern uint32_t DeviceFlags;

// Start

/// Chooses the adapter, writes what it can do to the log and narrows the settings to it.
void InitGraphicsDevice();
const platform::GraphicsAdapter& GetAdapter();

/// Tries the mode that the "vmode/" settings ask for.
bool SetVideoMode();
/// Tries that mode and then lesser ones; ends the program when none works.
void ChooseVideoMode();
/// Frees the device; every texture, buffer and shader must be gone by then, or never be used again.
void CloseGraphicsDevice();

// Frames

/// Draws one frame with CurrentDraw (core/GameState.h) and shows it with the next frame, or at once.
void BeginRenderFrame(bool presentAtOnce);
/// Shows a frame that is still waiting.
void PresentFrame();
/// The next frame that is shown is saved as a picture beside the program.
inline void RequestScreenshot()
{
    DeviceFlags |= ScreenshotPending;
}

/// The part of the target that is drawn into, as fractions of it.
void SetViewportRect(float x, float y, float width, float height);
struct ViewportRect
{
    float x = 0, y = 0, width = 1, height = 1;
};
const ViewportRect& GetViewportRect();
/// Width over height of the whole picture on the player's screen. A 4:3 mode with "vmode/widescreen" is
/// stretched to the wide screen.
float PictureAspect();

/// Puts target and viewport back when it ends. Projection and view are KeepCamera's (Transforms.h).
class KeepTarget
{
public:
    KeepTarget() = default;
    ~KeepTarget()
    {
        BindRenderTarget(colour, depth);
        SetViewportRect(viewport.x, viewport.y, viewport.width, viewport.height);
    }
    KeepTarget(const KeepTarget&) = delete;
    KeepTarget& operator=(const KeepTarget&) = delete;

private:
    const platform::Surface& colour = GetBoundTarget();
    const platform::Surface* const depth = GetBoundDepth();
    const ViewportRect viewport = GetViewportRect();
};

/// Draws into the whole of a target until it ends.
class DrawInto : KeepTarget
{
public:
    explicit DrawInto(RenderTarget& target)
    {
        BindRenderTarget(target.surface, target.Depth());
        SetViewportRect(0, 0, 1, 1);
    }
};

// The scene's own target, used with "vmode/multisamples" at "special":
// effects read the finished scene from it.

/// Null when the scene goes straight to the back buffer.
RenderTarget* GetCustomRenderTarget();
/// Its edges are smoothed where there is a card. For tests: also where there is none, from the next mode on.
extern bool smoothsInSoftware;

// Losing the device

void LoseAllResources();
void RestoreAllResources();
bool ResetDevice();
