#pragma once
// What the cheats of core/Cheats.h do to the picture: the finished one is redrawn as a cartoon, a sketch, a
// mosaic and so on, and in cartoons bikes and riders have ink edges. That takes pixel shaders and the scene
// in a target of its own; where they are missing, a notice on the screen says so.

#include "render/Batch.h"
#include "render/Texture.h"

#include <cstdint>
#include <optional>

struct CheatTextures
{
    Texture* toonLight = nullptr; ///< steps from dark to light
    Texture* toonEdge = nullptr;  ///< ink where a surface turns away
    Texture* sketch = nullptr;    ///< strokes on paper
};
extern CheatTextures cheatTextures;
/// Once; the textures stay.
void LoadCheatTextures();

/// Whether bikes and riders are drawn as cartoons.
bool DrawsToons();

/// A way to redraw the scene.
struct PictureCheat
{
    uint8_t stageByte; ///< names its pixel program
    Texture* texture;  ///< what it draws with, as the second texture; may be null
};
/// By the cheat that is on.
std::optional<PictureCheat> GetPictureCheat();
/// Whether one is on that leaves no room for rain, sun and smoke; with cartoons they are still drawn.
bool HidesWeather();
/// For the view between two places of the scene's target.
void SetPictureCheatConstants(TexturePoint topLeft, TexturePoint bottomRight, const Texture& scene);

/// Sketches of a race are made from a scene of half the width and height: its viewports have to be halved.
bool SketchIsDrawnSmall();

/// Names the cheat that can't be shown on this machine.
void DrawRenderCheatNotice();
