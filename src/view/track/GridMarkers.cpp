#include "view/track/GridMarkers.h"

#include "race/Race.h"
#include "render/Batch.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "view/cameras/Camera.h"

/// A narrow band that is turned to the viewer.
static void DrawLine(const Camera& camera, const Vector3& from, const Vector3& to, uint32_t colour)
{
    constexpr float halfWidth = 0.03f; // metres
    const Vector3 side = Vec3Normalise(Cross(to - from, camera.position - from)) * halfWidth;
    AddBatchQuad16({{from - side, colour}, {from + side, colour}, {to + side, colour}, {to - side, colour}});
}

void DrawGridMarkers(const Camera& camera)
{
    if (!scene.startsDraw)
        return;
    Texture* none = nullptr;
    BindDrawTextures({&none, 1}, 0, NoCulling | DepthTestOnly | Blended(BLEND_XLU), SHADER_GOURAUD);
    for (const StartPoint& place : race->track.grid)
    {
        DrawLine(camera, place.position, place.position + place.direction, PackColour(255, 0, 0));
        DrawLine(camera, place.position, place.position + place.up, PackColour(0, 255, 0));
    }
    FlushBatch();
}
