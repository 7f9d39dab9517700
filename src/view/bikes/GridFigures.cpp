#include "view/bikes/GridFigures.h"

#include "core/GameState.h"
#include "core/Heap.h"
#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "race/rider/Animation.h"
#include "render/Batch.h"
#include "render/BikeSettings.h"
#include "render/LightSetup.h"
#include "render/Mesh.h"
#include "render/Shaders.h"
#include "render/Transforms.h"
#include "view/LoadTexture.h"
#include "view/TrackSettings.h"
#include "view/cameras/Camera.h"

#include <algorithm>

static struct
{
    BoolTweakVariable always{"umbrella/always", false}; ///< also while the race runs
    FloatTweakVariable shine{"umbrella/shine", 0.1f, 0, 1};
    FloatTweakVariable reflection{"umbrella/reflect", 0.1f, 0, 1};
    IntTweakVariable alpha{"umbrella/alpha", 255, 0, 255};
} tweaks;

static constexpr int skinned[] = {SHADER_SKINNED};
constexpr int movementCount = 5, pictureCount = 6;

struct GridFigures
{
    GridFigures()
    {
        for (int i = 1; i <= movementCount; ++i)
            movements.emplace_back("umbrella_girl/anim" + std::to_string(i) + ".animclipz", skeleton);
        for (int i = 1; i <= pictureCount; ++i)
            pictures.push_back(LoadTexture("umbrella_girl/girl" + std::to_string(i) + ".tex"));
    }

    Skeleton skeleton{"umbrella_girl/umbrella_girl.skeleton"};
    Mesh mesh{"umbrella_girl/umbrella_girl.animmesh", skinned};
    Mesh shadow{"umbrella_girl/umbrella_girl.planar", skinned};
    std::vector<PackedAnimClip> movements;
    std::vector<std::unique_ptr<Texture>> pictures;
    AnimPose pose{skeleton};
    AnimPlayer player{skeleton.BoneCount()};
    bool shown = false;
};
static GridFigures* figures;

void LoadGridFigures()
{
    figures = NewInScope<GridFigures>();
    OnScopeEnd([](void*) { figures = nullptr; }, nullptr);
    ResetGridFigures();
}

void ResetGridFigures()
{
    figures->shown = false;
    figures->player.Start(nullptr);
}

void UpdateGridFigures()
{
    figures->shown =
        tweaks.always || (raceSettings.phases.umbrellaGirls && race->start.step <= StartStep::UmbrellaGirls);
    if (!figures->shown)
        return;
    if (figures->player.HasEnded())
    {
        // She hardly has time for a second movement, so each race needs a different one.
        static uint64_t random = 0;
        random += uint64_t(int64_t(StepCounter));
        figures->player.Start(&figures->movements[size_t(NextRandom(random) % movementCount)]);
    }
    if (const AnimFrame* const frame = figures->player.Step())
        figures->pose.BlendSample(*frame, 1);
    figures->pose.BuildSkinMatrices();
}

std::optional<GridHost> FindGridHost(const Camera& camera)
{
    if (!figures || !figures->shown || !camera.target || !camera.target->rider)
        return {};
    return GridHost{camera.target->rider->frame, figures->pose.SkinMatrices(), figures->shadow};
}

/// On the side of a bike where she hides neither it nor the one that the view follows.
static Vector3 PlaceBeside(const StartPoint& slot, const StartPoint& watched, const Vector3& bike, int step,
                           bool& mirrored)
{
    constexpr float near = 10, aside = 0.9f;
    const Vector3 foot = slot.position - slot.direction * (float(step) / 255);
    Vector3 side = Vec3Normalise({-slot.direction.z, 0, slot.direction.x});
    const Vector3 fromWatched = foot - watched.position;
    mirrored = Vec3Length(fromWatched) <= near ? Dot(fromWatched, side) <= 0 : Dot(foot - bike, side) > 0;
    return foot + (mirrored ? -side : side) * aside;
}

static void AddPicture(const Vector3& foot, const Vector3& eye, uint32_t colour, bool mirrored)
{
    constexpr float halfWidth = 0.66f, height = 2.2f;
    const Vector3 way = foot - eye, right = Vec3Normalise({way.z, 0, -way.x}) * halfWidth, up{0, height, 0};
    const float left = mirrored ? 1 : 0;
    AddBatchQuad24({{foot - right, colour, {{left, 1}}},
                    {foot + right, colour, {{1 - left, 1}}},
                    {foot + right + up, colour, {{1 - left, 0}}},
                    {foot - right + up, colour, {{left, 0}}}});
}

static void DrawPictures(const Camera& camera)
{
    const auto& light = trackView.light;
    const auto grey = [](float ambient, float diffuse)
    { return std::clamp(int((ambient + diffuse) * 88), 0, 255); };
    const uint32_t colour =
        PackColour(grey(light.ambient.red, light.diffuse.red), grey(light.ambient.green, light.diffuse.green),
                   grey(light.ambient.blue, light.diffuse.blue));
    const std::vector<StartPoint>& grid = race->track.grid;
    const auto slotOf = [&](const RaceBike& bike)
    { return grid[size_t(std::clamp(bike.position, 0, int(grid.size()) - 1))]; };
    if (grid.empty())
        return;

    SetWorldMatrix({});
    uint64_t random = 0; // the same places in each picture
    for (int picture = 0; picture < pictureCount; ++picture)
    {
        Texture* const texture = figures->pictures[size_t(picture)].get();
        BindDrawTextures({&texture, 1}, STAGE_TEXTURE | STAGE_VERTEX_ALPHA, NoCulling | AlphaAtLeast(0x80),
                         SHADER_GOURAUD);
        for (size_t i = size_t(picture); i < race->bikes.size(); i += pictureCount)
        {
            const RaceBike& bike = *race->bikes[i];
            if (&bike == camera.target || bike.absent)
                continue;
            const StartPoint slot = slotOf(bike);
            bool mirrored = false;
            const Vector3 foot = PlaceBeside(slot, slotOf(*camera.target), bike.pose.position,
                                             NextRandom(random) & 0xFF, mirrored);
            AddPicture(foot, camera.position, colour, mirrored);
        }
        FlushBatch();
    }
}

static void DrawHost(const GridHost& host, uint32_t word)
{
    SetWorldFromFrame(host.frame);
    const StageFunction clothes =
        LightSetup::Instance().SetupRiderLighting({.position = host.frame.translation,
                                                   .shine = tweaks.shine,
                                                   .surroundings = 1,
                                                   .reflection = tweaks.reflection,
                                                   .alpha = float(tweaks.alpha)});
    figures->mesh.DrawSkinned(host.bones, 0, {word, clothes});
}

void DrawGridFigures(const Camera& camera)
{
    const auto host = FindGridHost(camera);
    if (!host)
        return;
    DrawHost(*host, FullMipFilter | AlphaAtLeast(1));
    DrawPictures(camera);
}

void DrawReflectedGridHost(const Camera& camera, const std::function<bool(const RaceBike&)>& place)
{
    if (const auto host = FindGridHost(camera); host && place(*camera.target))
        DrawHost(*host, AlphaAtLeast(1));
    SetWorldMatrix({});
}
