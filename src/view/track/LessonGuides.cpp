#include "view/track/LessonGuides.h"

#include "core/Heap.h"
#include "race/Race.h"
#include "render/Batch.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "view/LoadTexture.h"
#include "view/cameras/Camera.h"

#include <array>
#include <cmath>
#include <iterator>
#include <memory>

struct ArrowSettings
{
    FloatTweakVariable height, width, lift; ///< metres; the last one of its middle over the ground
    FloatTweakVariable wobbleSpeed, wobble; ///< in a tick; metres
};
static ArrowSettings lessonArrows{{"event_boxes/arrows/height", 4.5f, 0, 15},
                                  {"event_boxes/arrows/width", 3, 0, 11.25f},
                                  {"event_boxes/arrows/up_from_ground", 2.5f, 0, 10},
                                  {"event_boxes/arrows/wobble_speed", 0.15f, 0, 0.4f},
                                  {"event_boxes/arrows/wobble_amount", 0.5f, 0, 10}};
static ArrowSettings challengeArrows{{"challenge/arrows/height", 6, 0, 15},
                                     {"challenge/arrows/width", 4, 0, 11.25f},
                                     {"challenge/arrows/up_from_ground", 10, 0, 10},
                                     {"challenge/arrows/wobble_speed", 0.0825f, 0, 0.4f},
                                     {"challenge/arrows/wobble_amount", 2.1376f, 0, 10}};

static BoolTweakVariable showEventBoxes{"event_boxes/render", false};
static IntTweakVariable eventBoxAlpha{"event_boxes/alpha", 127, 0, 255};
static BoolTweakVariable mayShowChallengeBoxes{"challenge/requirements/boxes/draw", true};
static BoolTweakVariable showChallengeBoxes{"challenge/debug/draw_boxes", false};
static IntTweakVariable challengeBoxAlpha{"challenge/debug/gBoxAlpha", 128, 0, 255};

static BoolTweakVariable showGuidePlane{"tutorial/ghost_plane", false}; ///< a wall where the guide is
static FloatTweakVariable guidePlaneWidth{"tutorial/ghost_plane_width", 7, 0, 100};
static FloatTweakVariable guidePlaneHeight{"tutorial/ghost_plane_height", 5, 0, 100};

/// By EventBox::picture.
static constexpr const char* lessonPictures[EventBox::arrowPictures] = {
    "Major_Left_arrow", "Major_Right_arrow", "Slow_Left_arrow", "Slow_Right_arrow", "180_left_arrow",
    "180_right_arrow",  "360_arrow",         "Ahead_arrow",     "down_arrow",       "halt"};
/// By ChallengeArrow::picture.
static constexpr const char* challengePictures[] = {"uturn_arrow", "down_arrow", "360_arrow"};

struct LessonGuides
{
    std::array<std::unique_ptr<Texture>, EventBox::arrowPictures> lesson;
    std::array<std::unique_ptr<Texture>, std::size(challengePictures)> challenge;
};
static LessonGuides* guides;

static std::unique_ptr<Texture> LoadArrow(const char* name)
{
    return LoadTexture("challenges/arrows/" + std::string(name) + ".tex");
}

void LoadLessonGuides()
{
    guides = NewInScope<LessonGuides>();
    if (race->school)
        for (const EventBox& box : race->school->world.boxes)
            if (box.kind == EventBox::Kind::Arrow && !guides->lesson[size_t(box.picture)])
                guides->lesson[size_t(box.picture)] = LoadArrow(lessonPictures[box.picture]);
    if (race->challenge)
        for (size_t i = 0; i < guides->challenge.size(); ++i)
            guides->challenge[i] = LoadArrow(challengePictures[i]);
}

/// Upright, turned to the viewer.
static void DrawArrow(const Camera& camera, const ArrowSettings& settings, const Vector3& foot,
                      Texture* texture, int alpha)
{
    const Vector3 way = foot - camera.position;
    const Vector3 right = Vec3Normalise({-way.z, 0, way.x}) * (settings.width / 2);
    const float wobble = settings.wobble * std::sin(float(race->clock) * settings.wobbleSpeed);
    const Vector3 middle = foot + Vector3{0, settings.lift + wobble, 0}, up{0, settings.height / 2, 0};
    const uint32_t colour = PackColour(255, 255, 255, alpha);
    BindDrawTextures({&texture, 1}, STAGE_TEXTURE | STAGE_VERTEX_ALPHA,
                     NoCulling | DepthTestOnly | Blended(BLEND_XLU), SHADER_GOURAUD);
    AddBatchQuad24({{middle - right + up, colour, {{0, 0}}},
                    {middle + right + up, colour, {{1, 0}}},
                    {middle + right - up, colour, {{1, 1}}},
                    {middle - right - up, colour, {{0, 1}}}});
    FlushBatch();
}

/// A wall between two points of the ground.
static void DrawWall(const Vector3& from, const Vector3& to, float height, uint32_t colour)
{
    const Vector3 up{0, height, 0};
    AddBatchQuad16({{from, colour}, {to, colour}, {to + up, colour}, {from + up, colour}});
}

static void BindWalls()
{
    Texture* none = nullptr;
    BindDrawTextures({&none, 1}, 0, NoCulling | DepthTestOnly | Blended(BLEND_XLU), SHADER_GOURAUD);
}

/// Its sides in four colours, so that one sees which way it points.
static void DrawBox(const BoxShape& box, int alpha)
{
    const Vector3 along = box.axis * box.halfExtents.z,
                  side = Vector3{box.axis.z, 0, -box.axis.x} * box.halfExtents.x;
    const Vector3 ground = box.centre - Vector3{0, box.halfExtents.y, 0};
    const Vector3 corners[4] = {ground - along - side, ground - along + side, ground + along + side,
                                ground + along - side};
    const uint32_t colours[4] = {PackColour(255, 0, 0, alpha), PackColour(0, 255, 0, alpha),
                                 PackColour(255, 255, 0, alpha), PackColour(0, 0, 255, alpha)};
    BindWalls();
    for (int i = 0; i < 4; ++i)
        DrawWall(corners[i], corners[(i + 1) % 4], box.halfExtents.y * 2, colours[i]);
    FlushBatch();
}

static void DrawLesson(const Camera& camera, const TutorialManager& school)
{
    if (!school.lesson)
        return;
    if (school.lesson->phase == Tutorial::Phase::Lesson)
        for (const EventBox& box : school.world.boxes)
        {
            if (box.arrow && box.alpha > 0)
                DrawArrow(camera, lessonArrows, box.arrow->position,
                          guides->lesson[size_t(box.picture)].get(), box.alpha);
            if (showEventBoxes)
                DrawBox(box.shape, eventBoxAlpha);
        }
    if (showGuidePlane)
    {
        const BikePose& guide = school.lesson->GetGuide().pose;
        const Vector3 side = Vec3Normalise({guide.heading.z, 0, -guide.heading.x}) * (guidePlaneWidth / 2);
        BindWalls();
        DrawWall(guide.position - side, guide.position + side, guidePlaneHeight, PackColour(255, 0, 0));
        FlushBatch();
    }
}

static void DrawChallenge(const Camera& camera, const Challenge& challenge)
{
    const ChallengeBox* const next = challenge.NextBox();
    if (next && next->arrow && next->arrow->picture >= 0)
        DrawArrow(camera, challengeArrows, next->arrow->position,
                  guides->challenge[size_t(next->arrow->picture)].get(), 255);
    if (!mayShowChallengeBoxes || !showChallengeBoxes)
        return;
    for (const auto& box : challenge.boxes)
    {
        const bool isBlinking = box.get() == next && race->ticks % 10 > 5;
        DrawBox(box->shape, isBlinking ? challengeBoxAlpha / 2 : int(challengeBoxAlpha));
    }
}

void DrawLessonGuides(const Camera& camera)
{
    if (race->school)
        DrawLesson(camera, *race->school);
    if (race->challenge)
        DrawChallenge(camera, *race->challenge);
}
