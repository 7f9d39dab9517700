#include "frontend/BikeViewer.h"

#include "core/GameState.h"
#include "core/Random.h"
#include "files/Channels.h"
#include "gamedata/Liveries.h"
#include "platform/Graphics.h"
#include "race/rider/Rider.h"
#include "render/BikeSettings.h"
#include "render/LightSetup.h"
#include "render/Shaders.h"
#include "render/Transforms.h"
#include "ui/Look.h"
#include "view/bikes/BikeModel.h"
#include "view/bikes/LiveryPainter.h"
#include "view/bikes/Shadows.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <optional>

static struct
{
    FloatTweakVariable lightX{"frontend/mesh/light_x", -0.5f, -1, 1};
    FloatTweakVariable lightY{"frontend/mesh/light_y", -1, -1, 1};
    FloatTweakVariable lightZ{"frontend/mesh/light_z", 1, -1, 1};
    FloatTweakVariable diffuse{"frontend/mesh/light_diffuse", 0.6f, 0, 1};
    FloatTweakVariable ambient{"frontend/mesh/light_ambient", 0.2f, 0, 1};
    FloatTweakVariable shine{"frontend/mesh/bike/specularity", 0.5f, 0, 1};
    FloatTweakVariable surroundings{"frontend/mesh/bike/shinefade", 0.53f, 0, 1};
    FloatTweakVariable reflection{"frontend/mesh/bike/reflectivity", 1, 0, 1};
    IntTweakVariable alpha{"frontend/mesh/bike/alpha", 255, 0, 255};
    BoolTweakVariable wheelsTurn{"frontend/mesh/bike/debug_spin_wheels", false};
    FloatTweakVariable height{"frontend/mesh/standard_pos_y", -0.3687f, -1, 1}; ///< with a rider
    FloatTweakVariable riderlessHeight{"frontend/mesh/riderless_bike_pos_y", -0.3687f, -1, 1};
} tweaks;

static constexpr int skinned[] = {SHADER_SKINNED}, skinnedVolume[] = {SHADER_SKINNED_SHADOW};

/// Resting poses first, then the stretches, which come one time in three.
static constexpr const char* idleNames[] = {
    "stretch_neutral", "stretch_neutralb", "stretch_neutralc", "stretch_neutrald", "stretch1", "stretch2",
    "stretch3",        "stretch4",         "stretch5",         "stretch6",         "stretch7"};
constexpr int restCount = 4;

struct BikeViewer::State
{
    Texture* Load(const std::string& name)
    {
        std::unique_ptr<Texture>& texture = textures[name];
        if (!texture)
        {
            Loader loader(name + ".tex");
            texture = std::make_unique<Texture>(loader, false);
        }
        return texture.get();
    }
    void TakeBike(int model, const char* folder, const Spaghetto& name);
    void PickMovement();
    void Paint();
    void DrawBike(const Transform& frame, float light);
    void DrawRider(float light);

    Skeleton skeleton{"riders/mesh/rider.skeleton"};
    Mesh body{"riders/mesh/rider_high.animmesh", skinned};
    Mesh shadow{"riders/mesh/rider_high.stencil", skinnedVolume};
    std::vector<PackedAnimClip> movements;
    AnimPose pose{skeleton};
    AnimPlayer player{skeleton.BoneCount()};
    std::map<std::string, std::unique_ptr<Texture>> textures;
    std::map<std::string, std::unique_ptr<BikeShape>> shapes;
    std::unique_ptr<Texture> sky; ///< mirrored by paint and visor
    LiveryPainter painter;

    // What is shown

    BikeShape* shape = nullptr;
    std::optional<RiderReach> reach;
    Texture *leathers = nullptr, *helmet = nullptr;
    struct Own
    {
        RiderAppearance look;
        int livery = 0, number = 0;
    };
    std::optional<Own> own; ///< a player's; null: in a team's colours
    bool isPainted = false;
};

BikeViewer::BikeViewer()
{
    LightSetup::Instance().Reset();
    state = std::make_unique<State>();
    for (const char* const name : idleNames)
        state->movements.emplace_back("riders/animations/" + std::string(name) + ".animclipz",
                                      state->skeleton);
    state->player.Start(&state->movements[0]);
    Loader sky("tracks/lemans_2004/lemans_2004.bike_reflection");
    state->sky = std::make_unique<Texture>(sky, false);
    LightSetup::Instance().SetReflectionTexture(state->sky.get());
}

BikeViewer::~BikeViewer()
{
    LightSetup::Instance().Reset();
}

void BikeViewer::State::TakeBike(int model, const char* folder, const Spaghetto& name)
{
    const std::string path = ClassOfModel(model).folder + std::string(folder) + std::string(name);
    std::unique_ptr<BikeShape>& found = shapes[path];
    if (!found)
        found = std::make_unique<BikeShape>(path, Load(FindPartsName(model)), Load("rudoz_2004/windscreen"));
    if (shape != found.get())
        reach.emplace(skeleton, found->points[BikeShape::Grip] + Vector3{0, 0, halfWheelbase});
    shape = found.get();
}

void BikeViewer::Show(const RiderChoice& choice)
{
    if (!choice.rider)
        return;
    if (const auto* const custom = dynamic_cast<const CustomRiderData*>(choice.rider))
        return ShowCustomRider(*custom, choice.livery);
    const auto& rider = static_cast<const BuiltInRiderData&>(*choice.rider);
    state->own.reset();
    const std::string name(rider.riderTexture);
    state->leathers = state->Load("riders/textures/" + name);
    state->helmet = state->Load("riders/textures/" + name + "_helmet");
    state->TakeBike(rider.GetBikeModel(), "bikes/", rider.bikeMesh);
}

void BikeViewer::ShowCustomRider(const CustomRiderData& rider, int livery)
{
    const bool exists = livery >= 0 && livery < bikeLiveryCount && bikeLiveries[size_t(livery)].key.IsSet();
    const State::Own own{rider.Appearance(), exists ? livery : 0, rider.GetNumber()};
    if (state->own && std::memcmp(&state->own->look, &own.look, sizeof own.look) == 0 &&
        state->own->livery == own.livery && state->own->number == own.number)
        return;
    state->own = own;
    state->isPainted = false;
    const BikeLiveryData& bike = bikeLiveries[size_t(own.livery)];
    state->TakeBike(int(bike.model), "custom/", bike.bikeMesh);
    const auto helmets = Helmets();
    if (!helmets.empty())
        state->helmet = state->Load(
            "riders/custom/" +
            std::string(helmets[own.look.helmet < helmets.size() ? own.look.helmet : 0]->texture));
}

// Movement

void BikeViewer::State::PickMovement()
{
    const bool stretches = NextRandom(globalRandomState) % 3 == 0;
    const int draw = NextRandom(globalRandomState);
    const int count = int(std::size(idleNames)) - restCount;
    player.Start(&movements[size_t(stretches ? restCount + draw % count : draw % restCount)]);
}

void BikeViewer::StartAtRandomFrame()
{
    state->PickMovement();
    for (int frames = NextRandom(globalRandomState) % 300; frames > 0; --frames)
        if (!state->player.Step())
            state->PickMovement();
    Update();
}

void BikeViewer::Update()
{
    const AnimFrame* frame = state->player.Step();
    if (!frame)
    {
        state->PickMovement();
        frame = state->player.Step();
    }
    if (frame)
        state->pose.BlendSample(*frame, 1);
    constexpr Plane floor{{0, 1, 0}, 0};
    if (state->reach)
        state->pose.BuildSkinMatrices([&](std::span<Transform> bones)
                                      { state->reach->Adjust(bones, floor); });
}

// Drawing

/// What a player has changed.
void BikeViewer::State::Paint()
{
    if (!own || (isPainted && !painter.HasLostPreviews()))
        return;
    leathers = &painter.PreviewRider(own->look);
    shape->mesh.BindExternal(BikeShape::LiverySlot,
                             &painter.PreviewBike(own->livery, own->number, own->look));
    isPainted = true;
}

constexpr uint32_t solid = FullMipFilter | NoFog | AlphaAtLeast(1) | 2u << 21;

void BikeViewer::State::DrawBike(const Transform& frame, float light)
{
    const StageFunction paint =
        LightSetup::Instance().SetupBikeLighting({.shine = tweaks.shine,
                                                  .surroundings = tweaks.surroundings * light,
                                                  .reflection = tweaks.reflection * light,
                                                  .alpha = float(tweaks.alpha)});
    const auto draw = [&](int group, const Transform& at)
    {
        SetWorldFromFrame(at);
        if (group < shape->mesh.GroupCount())
            shape->mesh.Draw(group, {solid | ReceiveModelShadow(), paint}, 2);
    };
    for (const int group : {BikeShape::Body, BikeShape::Headlight, BikeShape::RearLight,
                            BikeShape::Handlebars, BikeShape::Forks, BikeShape::Swingarm})
        draw(group, frame);
    const float turn = tweaks.wheelsTurn ? 0.1f * float(StepCounter) : 0;
    const auto drawWheel = [&](int group, BikeShape::Point axle) {
        draw(group, MultiplyTransform(RotationAboutPoint(shape->points[axle], {1, 0, 0}, turn), frame));
    };
    drawWheel(BikeShape::FrontWheel, BikeShape::FrontAxle);
    drawWheel(BikeShape::RearWheel, BikeShape::RearAxle);
}

void BikeViewer::State::DrawRider(float light)
{
    body.BindExternal(0, leathers);
    body.BindExternal(1, helmet);
    body.BindExternal(2, Load("riders/textures/nm_gp2004_rider"));
    LightSetup& lights = LightSetup::Instance();
    const StageFunction leather =
        lights.SetupRiderLighting({.shine = 0.3f, .surroundings = light, .reflection = 0.3f * light});
    body.DrawSkinned(pose.SkinMatrices(), 0, {solid, leather});
    const StageFunction visor = lights.SetupVisorLighting({.reflection = 0.9f * light, .alpha = 230});
    body.DrawSkinned(pose.SkinMatrices(), 1, {solid | NoAlphaWrite, visor});
}

/// The part of the picture that a box of the page covers.
static ViewportRect ToViewport(const Box2& area)
{
    const int screens = ScreenCount();
    const float width = (ScreenRight() - ScreenLeft()) * float(screens);
    return {(area.min.x - ScreenLeft()) / width + float(screens / 2) / float(screens),
            area.min.y / ScreenBottom, area.Width() / width, area.Height() / ScreenBottom};
}

void BikeViewer::DrawLogos(LogoBank bank, int chosen, const Point2& corner, float size)
{
    if (!state->own)
        return;
    End2D();
    const KeepCamera keep;
    state->Paint();
    const auto [x, y, width, height] = ToViewport({corner, corner + Point2{size, size}});
    SetViewportRect(x, y, width, height); // what lies beyond the sheet doesn't show on the bike either
    SetOrthographicProjection(0, 1, 0, 1, -1, 1);
    state->painter.DrawLogoSheet(bank, chosen, state->own->livery, state->own->look);
    SetViewportRect(0, 0, 1, 1);
    End2D();
}

void BikeViewer::Draw(const Box2& area, float angle, float zoom, float light)
{
    if (!state->shape)
        return;
    // Far enough away for the whole bike, seen from its side, and for a rider standing over it.
    constexpr float fieldOfView = 0.6f, length = 2.5f, tall = 2.5f, nearest = 0.75f, farther = 2;
    const float aspect = area.Height() / area.Width(), half = std::tan(fieldOfView / 2);
    const float distance =
        std::max(length * aspect, tall) / (2 * half) * (nearest + farther * std::clamp(zoom, 0.0f, 0.25f));
    const float metre = area.Height() / (2 * half * distance); ///< on the page
    const float level = hasRider ? tweaks.height : tweaks.riderlessHeight;
    const Point2 middle{(area.min.x + area.max.x) / 2, (area.min.y + area.max.y) / 2};
    look::DrawGlow({middle.x, middle.y + (0.35f - level) * metre}, {1.3f * metre, 0.17f * metre},
                   {0, 0, 0, 150});
    End2D();
    const KeepCamera keep;
    state->Paint();

    // When the rider stretches, the hands reach out of the area.
    const float reach = std::min({0.14f * area.Height(), area.min.y, ScreenBottom - area.max.y});
    const float higher = 1 + 2 * reach / area.Height();
    const auto [x, y, width, height] =
        ToViewport({{area.min.x, area.min.y - reach}, {area.max.x, area.max.y + reach}});
    SetViewportRect(x, y, width, height);
    platform::Clear({.clearDepth = true, .clearStencil = true, .stencil = shadowless});
    SetPerspectiveProjection(2 * std::atan(half * higher), aspect * higher, false, 0.1f, 50);
    SetCameraView({0, 0.68f, -distance}, {0, 0.31f, 0}, {0, 1, 0});
    LightSetup::Instance().SetReflectionTexture(state->sky.get()); // several viewers share the lights
    const float sun = tweaks.diffuse * light, ambient = tweaks.ambient * light;
    SetDirectionalLight(Vec3Normalise({tweaks.lightX, tweaks.lightY, tweaks.lightZ}), {sun, sun, sun},
                        {ambient, ambient, ambient});

    const Transform rider{RotationFromAxisAngle({0, 1, 0}, angle), {0, level, 0}};
    const Transform bike = MultiplyTransform({{}, {0, 0, halfWheelbase}}, rider);
    state->DrawBike(bike, light);
    SetWorldFromFrame(rider);
    if (hasRider && light > 0)
        DrawModelShadow([this](uint32_t word)
                        { state->shadow.DrawSkinned(state->pose.SkinMatrices(), 0, word); },
                        uint8_t(110 * light));
    SetWorldFromFrame(rider);
    if (hasRider)
        state->DrawRider(light);
    SetWorldFromFrame(bike);
    const StageFunction glass = LightSetup::Instance().SetupWindscreenLighting(
        {.surroundings = 0.8f * light, .alpha = windscreenView.alpha * 255}, false);
    state->shape->mesh.Draw(BikeShape::Windscreen,
                            {FullMipFilter | NoFog | Blended(BLEND_XLU) | DepthTestOnly, glass}, 2);

    SetWorldMatrix({});
    SetViewportRect(0, 0, 1, 1);
}
