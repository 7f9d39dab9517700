#include "view/effects/RoadMirror.h"

#include "core/Heap.h"
#include "gamedata/RaceSettings.h"
#include "physics/CollisionMesh.h"
#include "render/Batch.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/LoadTexture.h"
#include "view/TrackSettings.h"
#include "view/effects/Lightning.h"
#include "view/effects/OncePerRace.h"
#include "view/effects/TrackAir.h"

#include <algorithm>
#include <cmath>

struct RoadMirror : OncePerRace<RoadMirror>
{
    std::unique_ptr<Texture> sky; ///< where nothing else is drawn
};

void LoadReflectionTextures()
{
    DeleteInScope(RoadMirror::current);
    // The road looks its mirror up, or where it can't, the mirror is laid over what the stencil says is road.
    const bool canDraw = (dx.pixelShader && textureSettings.layers >= 4) || currentMode.stencilBits > 0;
    if (!scene.reflection.draw || raceSettings.weather != Weather::Rainy || viewCount > 2 || !canDraw)
        return;
    if (RoadMirror* const mirror = NewInScope<RoadMirror>())
        mirror->sky = LoadTexture("misc/ireflection.tex");
}

/// From the horizon, which is the picture's top, down to what is straight above.
static void DrawSkyBelow(const RoadMirror& mirror, const Camera& camera)
{
    const KeepCamera keep;
    const float tangent = std::tan(camera.fov / 2),
                pitch = std::asin(std::clamp(camera.forward.y, -1.0f, 1.0f));
    const float horizon = 0.5f - 0.5f * std::tan(pitch) / tangent + scene.reflection.offset;
    const float high = 0.5f * scene.reflection.heightBase / tangent;
    const int flash = GetLightningBrightness(camera);
    const auto lit = [&](float sky)
    { return std::clamp(int(sky * 0.5f + float(255 - int(sky)) * float(flash) / 510), 0, 255); };
    const auto& sky = trackView.sky.colour;
    const uint32_t colour = PackColour(lit(sky.red), lit(sky.green), lit(sky.blue));

    Texture* const texture = mirror.sky.get();
    SetOrthographicProjection(0, 1, 0, 1, 0, 1);
    BindDrawTextures({&texture, 1}, STAGE_TEXTURE, NoCulling | NoFog | NoDepth, SHADER_GOURAUD);
    const float top = horizon / high, bottom = (horizon - 1) / high;
    AddBatchQuad24({{{0, 0, 0}, colour, {{0, top}}},
                    {{1, 0, 0}, colour, {{1, top}}},
                    {{1, 1, 0}, colour, {{1, bottom}}},
                    {{0, 1, 0}, colour, {{0, bottom}}}});
    FlushBatch();
}

bool DrawReflectionPass(const Camera& camera, const std::function<void()>& drawTrack,
                        const std::function<void()>& drawBikes)
{
    const RoadMirror* const mirror = RoadMirror::current;
    RenderTarget* const target = sharedTargets.reflection.get();
    if (!mirror || !scene.reflection.draw || dx.noRenderReflect || !target || !target->surface)
        return false;
    FlushBatch();
    {
        const KeepCamera keep;
        const DrawInto into(*target);
        platform::Clear({.clearDepth = true, .clearStencil = currentMode.stencilBits > 0});
        DrawSkyBelow(*mirror, camera);
        Matrix4 view = GetTransforms().view;
        for (auto& row : view.m)
            row[1] = -row[1];
        SetViewMatrix(view);
        drawTrack();
        const float far = trackView.clip.far * std::max(camera.zoom * 0.1f + 0.9f, 1.0f) * 0.1f;
        ApplyFogState(-far, far);
        drawBikes();
        FlushBatch();
    }
    SetWorldMatrix({});
    SetTrackFogAndClip(camera);
    return true;
}

Transform MirrorAt(const Plane& ground)
{
    const Vector3& n = ground.normal;
    Transform mirror;
    for (int i = 0; i < 3; ++i)
        mirror.rotation.row[i] -= n * (2 * n[i]);
    mirror.translation = n * (-2 * ground.distance);
    return mirror;
}

bool FindGroundBelow(const Vector3& place, Plane& ground)
{
    const std::optional<SegmentHit> hit = SegmentHitsWorld(place, place - Vector3{0, 5, 0});
    if (hit)
        ground = hit->plane;
    return hit.has_value();
}
