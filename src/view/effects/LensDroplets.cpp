#include "view/effects/LensDroplets.h"

#include "core/Heap.h"
#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "render/Batch.h"
#include "render/Buffers.h"
#include "render/PictureCheats.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/LoadTexture.h"
#include "view/cameras/CameraSets.h"
#include "view/effects/EffectSources.h"
#include "view/effects/OncePerRace.h"

#include <algorithm>
#include <cmath>

constexpr int maxDrops = 256;

/// Places go from 0 at the top of the view to 1 at its bottom; its middle is at 0.5, 0.5.
struct Drop
{
    float x = 0, y = 0;
    float vx = 0, vy = 0; ///< for each tick
    float size = 0, alpha = 0;
    bool isFading = false;
    bool isBig = false; ///< thrown there by others
    bool isThere = false;
};

struct DropVertex
{
    float x, y, size, alpha;
    Vector3 streak; ///< its direction; how long it is, in drops
    uint32_t corner;
};
static_assert(sizeof(DropVertex) == 32);

struct LensDroplets : OncePerRace<LensDroplets>
{
    std::array<Drop, maxDrops> drops;
    int mode = 0; ///< of the camera in the last tick
    Vector3 eye;
    bool isNew = true; ///< there was no last tick
    SingleBuffer vertices{platform::Buffer::Use::Vertices, maxDrops * 4, sizeof(DropVertex)};
    platform::Buffer indices;
    std::unique_ptr<Texture> texture;
};

/// Null: no drops on this camera.
static const DropletSettings* SettingsOf(const Camera& camera)
{
    return camera.IsBehindBike()    ? &scene.droplets[DropletsNormal]
           : camera.IsOnBike()      ? &scene.droplets[DropletsCockpit]
           : camera.IsBesideTrack() ? &scene.droplets[DropletsTrackCamera]
           : camera.IsMounted()     ? &scene.droplets[DropletsBikeCamera]
           : camera.IsAtWheel()     ? &scene.droplets[DropletsWheelCamera]
                                    : nullptr;
}

/// Drops bend the picture where there can be a copy of it to look into.
static bool CanRefract()
{
    return dx.pixelShader && sharedTargets.canvas && sharedTargets.canvas->surface;
}

void LoadDroplets()
{
    DeleteInScope(LensDroplets::current);
    if (!scene.dropletsDraw || viewCount != 1 || raceSettings.weather != Weather::Rainy)
        return;
    LensDroplets* const lens = NewInScope<LensDroplets>();
    if (!lens)
        return;
    std::vector<uint16_t> indices;
    for (int i = 0; i < maxDrops; ++i)
        for (const int corner : {0, 1, 2, 0, 2, 3})
            indices.push_back(uint16_t(4 * i + corner));
    lens->indices = CreateDeviceIndexBuffer(indices);
    lens->texture = LoadTexture(CanRefract() ? "misc/droplet.bumpmap" : "misc/droplet.tex");
}

// Every tick

struct LensTick
{
    const DropletSettings& settings;
    float downX, downY; ///< which way is down in the picture
    float left, right;  ///< its edges
    float speed = 0;    ///< forwards, metres a tick
    bool isBackwards = false, isCut = false;
};

static LensTick BeginTick(const LensDroplets& lens, const Camera& camera, const DropletSettings& settings)
{
    const Vector3 level = Vec3Normalise(Cross({0, 1, 0}, camera.forward));
    const float roll = std::asin(std::clamp(Dot(camera.up, level), -1.0f, 1.0f));
    const float half = 0.5f / camera.aspect, ahead = Dot(camera.positionDelta, camera.forward);
    const Vector3 jump = camera.position - lens.eye;
    constexpr float farthest = 3; // squared
    return {.settings = settings,
            .downX = -std::sin(roll),
            .downY = std::cos(roll),
            .left = 0.5f - half,
            .right = 0.5f + half,
            .speed = std::max(ahead, 0.0f),
            .isBackwards = ahead < -0.01f,
            .isCut = !lens.isNew && (lens.mode != camera.mode || Dot(jump, jump) > farthest)};
}

static void Move(Drop& drop, const LensTick& tick)
{
    const DropletSettings& s = tick.settings;
    drop.x += drop.vx;
    drop.y += drop.vy;
    const float wantedX = tick.downX * s.gravity + (drop.x - 0.5f) * s.windage * tick.speed;
    const float wantedY = tick.downY * s.gravity - s.upness * tick.speed;
    const float share = RandomUnit() * s.inertia;
    drop.vx = share * wantedX + (1 - share) * drop.vx;
    drop.vy = share * wantedY + (1 - share) * drop.vy;

    if (drop.isBig)
    {
        drop.alpha += drop.isFading ? -0.01f : 0.01f;
        drop.isFading |= drop.alpha > s.bigAlpha;
    }
    else if (drop.isFading)
        drop.alpha -= s.fadeSpeed + s.fadeFast * tick.speed;
    else
        drop.isFading = RandomUnit() < s.fadeout;

    constexpr float margin = 0.1f;
    drop.isThere = drop.x >= tick.left - margin && drop.x <= tick.right + margin && drop.y >= -margin &&
                   drop.y <= 1 + margin && drop.alpha > 0;
}

static void MaybeLand(Drop& drop, const LensTick& tick, const Camera& camera)
{
    NextRandom(globalRandomState); // would choose a view if there were several
    constexpr int dry = 240;
    if (camera.seen && camera.seen->shelter >= dry)
        return;
    const DropletSettings& s = tick.settings;
    const float chance = (tick.isBackwards ? 0 : s.freq) + s.speedFreq * tick.speed +
                         (tick.isCut ? s.splatter : 0) + s.spray * camera.spray;
    if (RandomUnit() >= chance * std::clamp(1 + camera.forward.y * s.tiltOff, 0.0f, 1.0f))
        return;
    const float spread = 1 - camera.spray + s.sprayFocus * camera.spray;
    drop = {.isThere = true};
    drop.x = spread * (RandomUnit() - 0.5f) / camera.aspect + 0.5f;
    drop.y = spread * (RandomUnit() - 0.5f) + 0.5f;
    drop.size = (1 - s.sizeRand + RandomUnit() * s.sizeRand) * s.size;
    drop.isBig = RandomUnit() < (CanRefract() ? s.bigFreq * tick.speed + s.spraySize * camera.spray : 0);
    if (drop.isBig)
        drop.size *= s.sizeBig;
    else
        drop.alpha = (1 - s.alphaRand + RandomUnit() * s.alphaRand) * s.alpha;
}

void UpdateDroplets(const Camera& camera)
{
    LensDroplets* const lens = LensDroplets::current;
    if (!lens)
        return;
    if (const DropletSettings* const settings = SettingsOf(camera))
    {
        const LensTick tick = BeginTick(*lens, camera, *settings);
        for (Drop& drop : lens->drops)
        {
            if (drop.isThere && tick.isCut)
                drop.isThere = false;
            else if (drop.isThere)
                Move(drop, tick);
            if (!drop.isThere)
                MaybeLand(drop, tick, camera);
        }
    }
    lens->mode = camera.mode;
    lens->eye = camera.position;
    lens->isNew = false;
}

// Drawing

void CopyPictureForDrops(const Camera& camera)
{
    if (!LensDroplets::current || !CanRefract() || !SettingsOf(camera))
        return;
    FlushBatch();
    RenderTarget* const picture = GetCustomRenderTarget();
    if (!picture)
        return platform::CopyPicture(platform::BackBuffer(), sharedTargets.canvas->surface);
    const KeepCamera keep;
    const DrawInto into(*sharedTargets.canvas);
    // On a windscreen they are a part of the picture, which gets its tint later.
    const LightColour tint = RainsOnWindscreen(camera) ? LightColour{1, 1, 1} : camera.tint;
    DrawTargetPass(*picture, STAGE_COLOUR | STAGE_VERTEX_ALPHA, tint);
}

/// Cameras beside the track have lenses of their own: drops grow with the zoom, and blur away at its ends.
struct LensLook
{
    float scale = 1, alpha = 1;
};
static LensLook LookOf(const Camera& camera)
{
    LensLook look;
    if (camera.IsBesideTrack())
    {
        constexpr uint32_t zooms =
            CameraNode::KeepsFraming | CameraNode::ZoomsAtRandom | CameraNode::ZoomsAtExit;
        const CameraNode* const node = camera.Node();
        const bool isZoomed = camera.zoom > 2 || (node && node->flags & zooms);
        const float zoom = look.scale = isZoomed ? camera.zoom / 2 : 1.5f;
        look.alpha = zoom < 5 ? std::clamp((zoom - 0.9f) * 2.857143f, 0.0f, 1.0f)
                              : std::clamp((25 - zoom) * 0.05f, 0.0f, 1.0f);
    }
    if (!camera.IsOnBike())
        look.alpha *= float(255 - camera.blur) / 255;
    return look;
}

/// To the card; returns how many there are.
static int SendDrops(LensDroplets& lens, const DropletSettings& settings, const LensLook& look)
{
    const bool bends = CanRefract();
    int first = 0, count = 0;
    lens.vertices.Restart();
    for (const Drop& drop : lens.drops)
    {
        if (!drop.isThere)
            continue;
        const float speed = std::hypot(drop.vx, drop.vy);
        const Vector3 streak = !bends || speed == 0 ? Vector3{0, 1, 1}
                                                    : Vector3{drop.vx / speed, drop.vy / speed,
                                                              1 + std::sqrt(speed) * settings.stretch};
        auto* const vertices = reinterpret_cast<DropVertex*>(lens.vertices.LockDynamicBuffer(4, first));
        constexpr uint32_t corners[4] = {0x00000000, 0x00FF0000, 0x00FFFF00, 0x0000FF00};
        for (int i = 0; i < 4; ++i)
            vertices[i] = {(drop.x - 0.5f) * look.scale + 0.5f,
                           (drop.y - 0.5f) * look.scale + 0.5f,
                           drop.size * look.scale,
                           drop.alpha * look.alpha,
                           streak,
                           corners[i]};
        ++count;
    }
    if (count > 0)
        lens.vertices.Send();
    return count;
}

/// Where the current projection and world matrix put the lens.
static void DrawDrops(const Camera& camera, uint32_t stencil)
{
    LensDroplets* const lens = LensDroplets::current;
    const int count = SendDrops(*lens, *SettingsOf(camera), LookOf(camera));
    if (count == 0)
        return;
    SetStreams(lens->vertices.device, sizeof(DropVertex), &lens->indices);
    const uint32_t word = NoCulling | NoFog | NoDepth | Blended(BLEND_XLU) | stencil;
    Texture* const textures[] = {lens->texture.get(), nullptr, sharedTargets.canvas.get(), nullptr};
    if (CanRefract())
        BindDrawTextures(textures, STAGES_DROPLETS, word, SHADER_DROPLETS);
    else
        BindDrawTextures({textures, 1}, STAGE_TEXTURE | STAGE_VERTEX_ALPHA, word, SHADER_DROPLETS);
    DrawTriangles(0, 2 * count);
}

static bool HasDrops(const Camera& camera)
{
    return LensDroplets::current && !HidesWeather() && SettingsOf(camera);
}

bool RainsOnWindscreen(const Camera& camera)
{
    return HasDrops(camera) && camera.IsOnBike() && camera.seen && scene.dropletsStencil &&
           currentMode.stencilBits > 0;
}

void DrawDropletsOnWindscreen(const Camera& camera)
{
    using enum platform::StencilOperation;
    constexpr float height = 0.26f;            ///< of the drops' square on the bike, metres
    constexpr Vector3 middle{0, 1.02f, 0.02f}; ///< from the bike's position
    const EffectBike& bike = *camera.seen;
    const Vector3 right = -bike.Side() * height, down = -bike.up * height;
    const Vector3 centre = bike.position + bike.up * middle.y + bike.forward * middle.z;
    FlushBatch();
    SetWorldFromFrame({{{right, down, bike.forward}}, centre - (right + down) * 0.5f});
    SetStencilMode(platform::Compare::Equal, 1, Keep, Keep, Keep, 0xFF, 0xFF);
    DrawDrops(camera, StencilTest);
    SetWorldMatrix({});
}

void DrawDroplets(const Camera& camera)
{
    if (!HasDrops(camera) || RainsOnWindscreen(camera))
        return;
    FlushBatch();
    const KeepCamera keep;
    const float half = 0.5f / camera.aspect;
    SetOrthographicProjection(0.5f - half, 0.5f + half, 0, 1, 0, 1);
    DrawDrops(camera, 0);
}
