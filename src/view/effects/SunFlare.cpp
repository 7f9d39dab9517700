#include "view/effects/SunFlare.h"

#include "core/Heap.h"
#include "core/Random.h"
#include "render/Batch.h"
#include "render/PictureCheats.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "render/VisibilityTests.h"
#include "view/LoadTexture.h"
#include "view/TrackSettings.h"
#include "view/effects/OncePerRace.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr float turn = 2 * std::numbers::pi_v<float>;
constexpr int side = 4, tests = side * side; ///< small squares around the sun, column by column from the left

struct SunFlare : OncePerRace<SunFlare>
{
    std::unique_ptr<Texture> rays, glow;
    std::array<float, tests> visible{}; ///< 0 to 1, one frame ago
    bool isQueryPending = false;        ///< the card has not answered yet
    bool isVisible = false;
    Vector3 direction{0, 1, 0}; ///< towards the sun
    float glare = 0;            ///< how much it blinds
    TransformState view;        ///< in which it was measured; the flare is drawn when that is gone

    float Mean() const
    {
        float sum = 0;
        for (const float share : visible)
            sum += share;
        return sum / tests;
    }
    /// At a place around the sun, from -1 to 1.
    float At(float right, float up) const
    {
        const auto place = [](float v) { return std::clamp((v + 1) * (side - 1) / 2, 0.0f, side - 1.001f); };
        const float x = place(right), y = place(-up);
        const int i = int(x), j = int(y);
        const auto column = [&](int c)
        { return std::lerp(visible[c * side + j], visible[c * side + j + 1], y - float(j)); };
        return std::lerp(column(i), column(i + 1), x - float(i));
    }
};

static bool EffectsAllowed()
{
    return trackView.sun.on && sunView.on && viewCount < 2 && !HidesWeather();
}

void LoadSunTextures()
{
    DeleteInScope(SunFlare::current);
    if (!trackView.sun.on || !sunView.on || viewCount >= 2)
        return;
    if (SunFlare* const sun = NewInScope<SunFlare>())
    {
        sun->rays = LoadTexture("misc/flare.tex");
        sun->glow = LoadTexture("misc/glare.tex");
    }
}

/// A place of the picture: -1 to 1 to the right and up.
struct ScreenPlace
{
    float x = 0, y = 0;
    bool isAhead = false;
};

static ScreenPlace Project(const Vector3& direction, const TransformState& view)
{
    const auto [x, y, z, w] = ToClipSpace(view.cameraPosition + direction * 1000, view.viewProjection);
    return w > 0 ? ScreenPlace{x / w, y / w, true} : ScreenPlace{};
}

// How much of it is seen

static int FirstTest(const Camera& camera)
{
    return camera.viewIndex * 64;
}

static void CollectTests(SunFlare& sun, const Camera& camera)
{
    constexpr uint32_t pixels = 32;
    for (int i = 0; i < tests; ++i)
        if (uint32_t seen = 0; GetVisibilityQueryResult(FirstTest(camera) + i, seen, 0))
        {
            sun.visible[i] = float(std::min(seen, pixels)) / pixels;
            sun.isQueryPending = false;
        }
    sun.isVisible =
        std::any_of(sun.visible.begin(), sun.visible.end(), [](float share) { return share > 0; });
}

static void IssueTests(SunFlare& sun, const Camera& camera)
{
    const ScreenPlace place = Project(sun.direction, sun.view);
    if (!place.isAhead)
    {
        sun.visible = {};
        return;
    }
    FlushBatch();
    const float width = camera.viewport.width * float(currentMode.width),
                height = camera.viewport.height * float(currentMode.height);
    const float middleX = (place.x * 0.5f + 0.5f) * width, middleY = (0.5f - place.y * 0.5f) * height;
    const KeepCamera keep;
    SetOrthographicProjection(0, width, 0, height, 0, 1);
    BindDrawTextures({}, 0, NoCulling | NoFog | NoColourWrite | NoAlphaWrite | DepthTestOnly, SHADER_GOURAUD);
    for (int i = 0; i < tests; ++i)
    {
        constexpr float wide = 8, high = 4, depth = 0.99999f;
        const float left = middleX + float(i / side - side / 2) * wide,
                    top = middleY + float(i % side - side / 2) * high;
        BeginVisibilityQuery(FirstTest(camera) + i);
        AddBatchQuad16({{{left, top, depth}},
                        {{left + wide, top, depth}},
                        {{left + wide, top + high, depth}},
                        {{left, top + high, depth}}});
        FlushBatch();
        EndVisibilityQuery(FirstTest(camera) + i);
    }
    sun.isQueryPending = true;
}

void MeasureSun(const Camera& camera, const Vector3& sunlight)
{
    SunFlare* const sun = SunFlare::current;
    if (!sun || !EffectsAllowed())
        return;
    sun->view = GetTransforms();
    sun->direction = Vec3Normalise({-sunlight.x, -sunlight.y * trackView.sun.heightFactor, -sunlight.z});
    if (!trackView.sun.visibility)
    {
        sun->visible.fill(1);
        sun->isVisible = true;
        return;
    }
    if (sun->isQueryPending)
        CollectTests(*sun, camera);
    if (!sun->isQueryPending)
        IssueTests(*sun, camera);
}

void ApplySunGlareToFog(const Camera& camera, FogRange& range, FogColour& colour)
{
    SunFlare* const sun = SunFlare::current;
    if (!sun || !EffectsAllowed())
        return;
    const ScreenPlace place = Project(sun->direction, GetTransforms());
    const float x = place.x * camera.viewport.width, y = place.y * camera.viewport.height;
    const float near = place.isAhead && sun->isVisible ? std::clamp(1 - x * x - y * y, 0.0f, 1.0f) : 0;
    const float now = near * near * near * sun->Mean();
    sun->glare = now > sun->glare ? now : 0.1f * now + 0.9f * sun->glare; // the eye recovers slowly

    for (int* const channel : {&colour.red, &colour.green, &colour.blue})
        *channel = int(float(*channel) * (1 - sun->glare));
    const float closer = sun->glare * sun->glare * sun->glare;
    range.start -= std::abs(range.start) * closer;
    range.end -= std::abs(range.end) * closer;
}

// Drawing. Places are those of the view: half its height is 1, up and to the right.

struct FlareColour
{
    float red, green, blue, alpha; ///< 0 to 255
};

static FlareColour Colour(const AlphaColourTweak<IntTweakVariable>& colour)
{
    return {float(colour.red), float(colour.green), float(colour.blue), float(colour.alpha)};
}
static FlareColour Mix(const FlareColour& a, const FlareColour& b, float share)
{
    return {std::lerp(a.red, b.red, share), std::lerp(a.green, b.green, share),
            std::lerp(a.blue, b.blue, share), std::lerp(a.alpha, b.alpha, share)};
}

struct FlarePicture
{
    const SunFlare& sun;
    ScreenPlace centre;
    float aspect;       ///< width over height
    LightColour light;  ///< of the view
    float toMiddle = 0; ///< squared distance from the picture's middle

    uint32_t Tint(const FlareColour& colour, float share = 1) const
    {
        const auto channel = [&](float value, float factor)
        { return std::clamp(int(value * factor * share), 0, 255); };
        return PackColour(channel(colour.red, light.red), channel(colour.green, light.green),
                          channel(colour.blue, light.blue), channel(colour.alpha, 1));
    }
};

static void BindFlare(Texture* texture, BLEND_MODE mode)
{
    BindDrawTextures({&texture, texture ? 1u : 0u}, texture ? STAGE_TEXTURE | STAGE_VERTEX_ALPHA : 0,
                     NoCulling | NoFog | NoDepth | Blended(mode), SHADER_GOURAUD);
}

static void DrawGlow(const FlarePicture& picture)
{
    const auto& settings = trackView.sun.glow;
    const float near = std::clamp(
        settings.centreModifier1 / ((picture.toMiddle + 0.01f) * settings.centreModifier2), 0.0f, 1.0f);
    const FlareColour centre = Mix(Colour(settings.centreSmallColour), Colour(settings.centreColour), near),
                      end = Mix(Colour(settings.endSmallColour), Colour(settings.endColour), near);
    BindFlare(picture.sun.glow.get(), sunView.glowBlend.GetMode());
    const auto rim = [&](int i) -> BatchVertex24
    {
        const float angle = turn * float(i) / float(settings.segments), x = std::cos(angle),
                    y = std::sin(angle);
        const float seen =
            trackView.sun.visibility ? (picture.sun.At(x, y) + picture.sun.At(x / 2, y / 2)) / 2 : 1;
        return {{picture.centre.x + x * settings.hScale * 2, picture.centre.y + y * settings.vScale * 2, 0},
                picture.Tint(end, seen),
                {{0.5f + 0.5f * x, 0.5f - 0.5f * y}}};
    };
    const BatchVertex24 middle{
        {picture.centre.x, picture.centre.y, 0}, picture.Tint(centre, picture.sun.Mean()), {{0.5f, 0.5f}}};
    for (int i = 0; i < settings.segments; ++i)
        QueueTexturedTriangle({middle, rim(i), rim(i + 1)});
    FlushBatch();
}

/// The same ones in every frame.
class FlareChance
{
public:
    explicit FlareChance(int seed) : state(uint64_t(seed)) {}
    float Next() { return float(NextRandom(state) % 500) * 0.002f; }

private:
    uint64_t state;
};

static void DrawRays(const FlarePicture& picture)
{
    const auto& settings = trackView.sun.flare;
    if (std::abs(picture.centre.x / picture.aspect) > settings.cutoff ||
        std::abs(picture.centre.y) > settings.cutoff)
        return;
    BindFlare(picture.sun.rays.get(), sunView.flareBlend.GetMode());
    FlareChance chance(settings.seed);
    const float length = settings.sizeModifier1 / std::max(float(settings.sizeModifier2), 0.01f);
    const uint32_t inner = picture.Tint(Colour(settings.centreColour)),
                   outer = picture.Tint(Colour(settings.endColour));
    const int count = int(picture.sun.Mean() * settings.count);
    for (int i = 0; i < count; ++i)
    {
        const float angle = chance.Next() * turn + settings.angle,
                    far = length * (0.35f + 1.3f * chance.Next() * chance.Next());
        const float half = settings.width * turn / 8 * (0.4f + chance.Next());
        const auto place = [&](float a)
        {
            return Vector3{picture.centre.x + std::cos(a) * far * settings.hScale * 2,
                           picture.centre.y + std::sin(a) * far * settings.vScale * 2, 0};
        };
        QueueTexturedTriangle({{{picture.centre.x, picture.centre.y, 0}, inner, {{0.5f, 0}}},
                               {place(angle - half), outer, {{0, 1}}},
                               {place(angle + half), outer, {{1, 1}}}});
    }
    FlushBatch();
}

static void DrawSparkles(const FlarePicture& picture)
{
    const auto& settings = trackView.sun.sparkle;
    // In the middle of the picture they would all lie on the sun.
    const float way = std::max(settings.cutoff - settings.endCutoff, 0.0001f);
    const float share = std::clamp((picture.toMiddle - settings.endCutoff) / way, 0.0f, 1.0f);
    BindFlare(nullptr, sunView.sparkleBlend.GetMode());
    FlareChance chance(settings.seed);
    const int count = int(picture.sun.Mean() * share * float(settings.count));
    for (int i = 0; i < count; ++i)
    {
        const float along = (chance.Next() - 0.5f) * settings.spread + settings.spreadBias;
        const float size = std::lerp(float(settings.minSize), float(settings.maxSize), chance.Next());
        const float angle = chance.Next() * turn;
        const auto less = [&](int range) { return chance.Next() * float(range); };
        const FlareColour own = Colour(settings.colour);
        const uint32_t colour =
            picture.Tint({own.red - less(settings.range.red), own.green - less(settings.range.green),
                          own.blue - less(settings.range.blue), own.alpha});
        const Vector3 middle{picture.centre.x * (1 - along), picture.centre.y * (1 - along), 0};
        const auto corner = [&](int k) -> BatchVertex16
        {
            const float a = angle + turn * float(k) / float(settings.sides);
            return {middle + Vector3{std::cos(a) * settings.width * size * 2,
                                     std::sin(a) * settings.height * size * 2, 0},
                    colour};
        };
        for (int k = 0; k < settings.sides; ++k)
            QueueColouredTriangle({{middle, colour}, corner(k), corner(k + 1)});
    }
    FlushBatch();
}

void DrawSunFlare(const Camera& camera)
{
    const SunFlare* const sun = SunFlare::current;
    if (!sun || !EffectsAllowed() || !sun->isVisible)
        return;

    // It leans towards the side that is seen.
    float x = 0, y = 0, sum = 0;
    for (int i = 0; i < tests; ++i)
    {
        x += sun->visible[i] * (float(i / side) * 2 / (side - 1) - 1);
        y += sun->visible[i] * (1 - float(i % side) * 2 / (side - 1));
        sum += sun->visible[i];
    }
    const float lean = sum > 0 ? sunView.hiddenRange / sum : 0;
    const Vector3 right = Cross(camera.forward, camera.up);
    const ScreenPlace place =
        Project(sun->direction + right * (x * lean) + camera.up * (y * lean), sun->view);
    if (!place.isAhead)
        return;

    const float aspect = 1 / camera.aspect, light = float(255 - camera.blur) / 255;
    FlarePicture picture{*sun,
                         {place.x * aspect, place.y, true},
                         aspect,
                         {camera.tint.red * light, camera.tint.green * light, camera.tint.blue * light}};
    const float across = place.x * camera.viewport.width, up = place.y * camera.viewport.height;
    picture.toMiddle = across * across + up * up;
    FlushBatch();
    const KeepCamera keep;
    SetOrthographicProjection(-aspect, aspect, 1, -1, 0, 1);
    DrawGlow(picture);
    DrawRays(picture);
    DrawSparkles(picture);
}
