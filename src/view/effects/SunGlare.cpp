#include "view/effects/SunGlare.h"

#include "core/Cheats.h"
#include "gamedata/RaceSettings.h"
#include "render/Batch.h"
#include "render/PictureCheats.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "render/VisibilityTests.h"
#include "view/TrackSettings.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

struct SunGlare
{
    bool isQueryPending = false; ///< the card has not answered yet
    uint32_t pixels = 1;         ///< of the test box that were seen
    float level = 1;
    std::optional<Vector3> place; ///< on the picture, -1 to 1 to the right and up; none behind the viewer
};
static SunGlare glare;

static bool IsSunGlareEnabled()
{
    return raceSettings.weather == Weather::Sunny && sunGlareView.on && sunView.on && viewCount == 1 &&
           !HidesWeather() && !renderCheats[Cheat::Wireframe] && dx.gouraudAlpha;
}

void ResetSunGlare()
{
    glare = {};
}

/// Where the sun stands on the picture that is being drawn.
static std::optional<Vector3> FindSun(const Vector3& sunlight)
{
    const TransformState& view = GetTransforms();
    const auto [x, y, z, w] =
        ToClipSpace(view.cameraPosition - Vec3Normalise(sunlight) * 1000, view.viewProjection);
    if (w <= 0)
        return {};
    return Vector3{x / w, y / w + sunGlareView.height, 0};
}

/// Within the picture, as far as it reaches.
static void DrawTestBox(const Vector3& sun, bool outline)
{
    const auto inside = [](float v) { return std::clamp(v, -1.0f, 1.0f); };
    const float left = inside(sun.x - sunGlareView.testWidth), right = inside(sun.x + sunGlareView.testWidth),
                low = inside(sun.y - sunGlareView.testHeight), high = inside(sun.y + sunGlareView.testHeight);
    const float depth = outline ? 0 : float(sunGlareView.testDepth);
    const KeepCamera keep;
    SetOrthographicProjection(-1, 1, 1, -1, 0, 1);
    const uint32_t hidden = outline ? uint32_t(Wireframe) : NoColourWrite | NoAlphaWrite;
    BindDrawTextures({}, 0, NoCulling | NoFog | (outline ? NoDepth : DepthTestOnly) | hidden, SHADER_GOURAUD);
    constexpr uint32_t white = 0xFFFFFFFF;
    AddBatchQuad16({{{left, high, depth}, white},
                    {{right, high, depth}, white},
                    {{right, low, depth}, white},
                    {{left, low, depth}, white}});
    FlushBatch();
}

void IssueSunQueries(const Camera& camera, const Vector3& sunlight)
{
    if (!IsSunGlareEnabled())
        return;
    const int slot = camera.viewIndex * 64 + 16;
    glare.place = FindSun(sunlight);
    if (glare.isQueryPending)
        glare.isQueryPending = !GetVisibilityQueryResult(slot, glare.pixels, 0);
    if (!glare.place)
        glare.pixels = 0;
    else if (!glare.isQueryPending)
    {
        FlushBatch();
        BeginVisibilityQuery(slot);
        DrawTestBox(*glare.place, false);
        EndVisibilityQuery(slot);
        glare.isQueryPending = true;
    }
    if (glare.place && sunGlareView.showTest)
        DrawTestBox(*glare.place, true);
}

static uint32_t Tint(const AlphaColourTweak<IntTweakVariable>& colour, const LightColour& light)
{
    const auto channel = [](int value, float factor)
    { return std::clamp(int(float(value) * factor), 0, 255); };
    return PackColour(channel(colour.red, light.red), channel(colour.green, light.green),
                      channel(colour.blue, light.blue), colour.alpha);
}

/// A point of the fan's rim. A part of the circle may have a rim of its own.
static BatchVertex16 RimPoint(int i, const Vector3& sun, float aspect, float size, const LightColour& light)
{
    const auto& glow = sunGlareView.glow;
    const float part = std::fmod(float(i) / float(glow.segments), 1.0f),
                angle = 2 * std::numbers::pi_v<float> * float(i) / float(glow.segments) + glow.rotate;
    const bool isFirst = part >= glow.start && part <= glow.end;
    const float width = isFirst ? glow.width : glow.width2, height = isFirst ? glow.height : glow.height2;
    return {{sun.x * aspect + std::cos(angle) * width * size, sun.y - std::sin(angle) * height * size, 0},
            Tint(isFirst ? glow.endColour : glow.end2Colour, light)};
}

void DrawSunGlare(const Camera& camera)
{
    if (!IsSunGlareEnabled())
        return;
    const float change =
        int(glare.pixels) < sunGlareView.fadeStart ? -sunGlareView.fadeSpeed : +sunGlareView.fadeSpeed;
    glare.level = std::clamp(glare.level + change, 0.0f, 1.0f);
    if (glare.level == 0 || !glare.place)
        return;

    // A sun that is far outside of the picture has lost its power over it.
    const float outside = std::max({std::fabs(glare.place->x), std::fabs(glare.place->y), 1.0f});
    const float share = glare.level * float(255 - camera.blur) / 255 / (outside * outside);
    const LightColour light{camera.tint.red * share, camera.tint.green * share, camera.tint.blue * share};
    const float size = std::max(
        1 + sunGlareView.fovAdjust * sunGlareView.fovFactor * (sunGlareView.fovCentre - camera.fov), 0.2f);
    const float aspect = 1 / camera.aspect;

    FlushBatch();
    const KeepCamera keep;
    SetOrthographicProjection(-aspect, aspect, 1, -1, 0, 1);
    BindDrawTextures({}, 0, NoCulling | NoFog | NoDepth | Blended(sunGlareView.glow.blend.GetMode()),
                     SHADER_GOURAUD);
    const BatchVertex16 middle{{glare.place->x * aspect, glare.place->y, 0},
                               Tint(sunGlareView.glow.centreColour, light)};
    for (int i = 0; i < sunGlareView.glow.segments; ++i)
        QueueColouredTriangle({middle, RimPoint(i, *glare.place, aspect, size, light),
                               RimPoint(i + 1, *glare.place, aspect, size, light)});
    FlushBatch();
}
