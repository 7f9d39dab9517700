#include "view/bikes/BikeModel.h"

#include "core/Heap.h"
#include "files/Channels.h"
#include "gamedata/BikeModels.h"
#include "gamedata/Liveries.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/Riders.h"
#include "race/Race.h"
#include "render/BikeSettings.h"
#include "render/DetailLevels.h"
#include "render/LightSetup.h"
#include "render/Shaders.h"
#include "render/Transforms.h"
#include "view/LoadTexture.h"
#include "view/bikes/BikeRanks.h"
#include "view/bikes/Cockpit.h"
#include "view/bikes/LiveryPainter.h"
#include "view/bikes/Shadows.h"
#include "view/bikes/Wear.h"

#include <algorithm>
#include <map>

static constexpr int shaderCodes[] = {SHADER_BIKE, SHADER_BIKE, SHADER_BIKE,   SHADER_BIKE,  SHADER_BIKE,
                                      SHADER_BIKE, SHADER_BIKE, SHADER_BIKE_2, SHADER_BIKE_2};

BikeShape::BikeShape(const std::string& name, Texture* parts, Texture* windscreen)
    : mesh(name + ".mesh", shaderCodes)
{
    Loader bounds(name + ".bounds");
    bounds.Read(&minimum, sizeof minimum);
    bounds.Read(&maximum, sizeof maximum);
    Loader pivots(name + ".pivots");
    const int count = std::clamp(int(pivots.BytesLeft() / sizeof(Vector3)), Grip + 0, PointCount + 0);
    pivots.Read(points.data(), size_t(count) * sizeof(Vector3));
    mesh.BindExternal(PartsSlot, parts);
    mesh.BindExternal(WindscreenSlot, windscreen);
}

// Which files

std::string FindPartsName(int model)
{
    const RaceClass& raceClass = ClassOfModel(model);
    return std::string(raceClass.folder) + "generic_" + raceClass.key;
}

/// All that the bikes of a race share.
struct BikeModels
{
    std::map<std::string, std::unique_ptr<BikeShape>> byName;
    std::map<std::string, std::unique_ptr<Texture>> parts;
    std::vector<std::unique_ptr<Texture>> liveries; ///< that players painted
    std::unique_ptr<Texture> windscreen = LoadTexture("rudoz_2004/windscreen.tex"), wear = PaintWear();
    std::vector<BikeShape*> ofBike; ///< by index
    Cockpit cockpit;
};
static BikeModels* models;

void LoadBikeModels()
{
    models = NewInScope<BikeModels>();
    models->ofBike.resize(maxRaceBikes);
    LightSetup::Instance().wear = models->wear.get();
    LiveryPainter painter;
    for (const auto& bike : race->bikes)
    {
        std::unique_ptr<Texture>& parts = models->parts[FindPartsName(bike->data.bikeModelIndex)];
        if (!parts)
            parts = LoadTexture(FindPartsName(bike->data.bikeModelIndex) + ".tex");
        const std::string name = bike->data.FindModel();
        // Each painted bike has a shape of its own, which wears the paint.
        const std::string owner = bike->data.customBike ? std::to_string(bike->index) : "";
        std::unique_ptr<BikeShape>& model = models->byName[name + owner];
        if (!model)
            model = std::make_unique<BikeShape>(name, parts.get(), models->windscreen.get());
        models->ofBike[size_t(bike->index)] = model.get();
        if (bike->data.customBike)
        {
            models->liveries.push_back(
                painter.PaintBike(bike->data.FindLivery(), bike->data.bikeNumber, bike->data.appearance));
            model->mesh.BindExternal(BikeShape::LiverySlot, models->liveries.back().get());
        }
    }
}

const BikeShape& ShapeOf(const RaceBike& bike)
{
    return *models->ofBike[size_t(bike.index)];
}

// Where the parts are

Transform FrameOf(const RaceBike& bike)
{
    return {{{bike.Side(), bike.pose.up, bike.pose.heading}}, bike.pose.position};
}

Transform RotationAboutPoint(const Vector3& point, const Vector3& axis, float angle)
{
    const Matrix3 turn = RotationFromAxisAngle(axis, angle);
    return {turn, point - point * turn};
}

static float SteeringAngle(const RaceBike& bike)
{
    const float steer = bike.physics->body.steer;
    if (bike.IsReversing())
        return steer * bikeView.reverseSteerFactor;
    const bool isRiddenHere = bike.IsLocalPlayer() || bike.entry.rider == BikeEntry::Rider::Computer;
    return isRiddenHere ? -steer * bikeView.steerFactor : 0;
}

BikeParts PlaceParts(const RaceBike& bike)
{
    const BikePose& pose = bike.pose;
    const auto& points = ShapeOf(bike).points;
    const Vector3 spinAxis{1, 0, 0};
    BikeParts parts;
    parts.body = FrameOf(bike);

    // The front wheel slides in the tubes that the bars hold, as far up as the suspension says.
    const Vector3 &top = points[BikeShape::SteeringTop], &axle = points[BikeShape::FrontAxle];
    const Vector3 down = Vec3Normalise(points[BikeShape::SteeringBottom] - top);
    const Vector3 way = down * ((pose.wheelPoints[0].y - axle.y) / std::min(down.y, -0.1f));
    const Transform steer = RotationAboutPoint(top, -down, SteeringAngle(bike));
    parts.bars = MultiplyTransform(steer, parts.body);
    parts.forks = MultiplyTransform({{}, way}, parts.bars);
    Transform roll = RotationAboutPoint(axle, spinAxis, pose.wheelAngles[0]);
    roll.translation += way;
    parts.frontWheel = MultiplyTransform(roll, parts.bars);

    // The rear wheel moves around the pivot of its arm.
    const Vector3 &pivot = points[BikeShape::SwingarmPivot], &hub = points[BikeShape::RearAxle];
    const float reach = std::max(Vec3Length(hub - pivot), 0.1f);
    const auto angleAt = [&](float height)
    { return std::asin(std::clamp((height - pivot.y) / reach, -1.0f, 1.0f)); };
    const Transform swing =
        RotationAboutPoint(pivot, spinAxis, angleAt(pose.wheelPoints[1].y) - angleAt(hub.y));
    parts.swingarm = MultiplyTransform(swing, parts.body);
    parts.rearWheel =
        MultiplyTransform(RotationAboutPoint(hub, spinAxis, pose.wheelAngles[1]), parts.swingarm);
    return parts;
}

Vector3 GetWheelContactPoint(const RaceBike& bike, int wheel)
{
    const GPBikeWheel& w = bike.physics->body.wheels[size_t(wheel)];
    const Vector3 hub = Vec3TransformByMatrix(bike.pose.wheelPoints[size_t(wheel)], FrameOf(bike));
    if (!w.onGround)
        return hub - bike.pose.up * w.radius;
    // The wheel has rolled on since its contact was found: what it leaves behind would begin half a metre too late.
    const Vector3& normal = w.contactPlane.normal;
    const Vector3 ahead = Vec3Normalise(bike.pose.heading - normal * Dot(bike.pose.heading, normal));
    return w.contactPoint + ahead * Dot(hub - w.contactPoint, ahead);
}

float GetRearLightLevel(const RaceBike& bike)
{
    const float least = bikeView.lights.rearlightMinimum;
    const Input& controls = bike.controls;
    const uint8_t brake = std::max({controls.brake, controls.frontBrake, controls.backBrake});
    return bike.IsBrakeDominant() ? least : least + (1 - least) * float(brake) / 255;
}

// Drawing

bool IsSeeThrough(const RaceBike& bike)
{
    return bike.data.ghosted || bike.entry.IsGhost() || bike.awayFade > 0 || GetLensFade(bike) > 0;
}

float GetOpacity(const RaceBike& bike)
{
    const float own = bike.entry.IsGhost() ? 160 : 255 - bike.awayFade;
    return std::min(own, float(255 - GetLensFade(bike)));
}

int WeatherNumber()
{
    return std::clamp(int(Weather(raceSettings.weather)), 0, 2);
}

static LitObject LightOf(const RaceBike& bike, const DetailRecord& record)
{
    const bool isGhost = bike.entry.IsGhost();
    const float worn = GetShadowFade(record, bikeView.damagedDistance, float(bikeView.maxDamaged));
    return {.position = bike.pose.position,
            .fullBright = isGhost,
            .shine = GetShadowFade(record, bikeView.shinyDistance, float(bikeView.maxShiny)),
            .surroundings = 1,
            .reflection = GetShadowFade(record, bikeView.reflectiveDistance, float(bikeView.maxReflective)),
            .alpha = GetOpacity(bike),
            .scratches = bike.damage * worn,
            .grass = bike.grass * worn,
            .gravel = bike.gravel * worn};
}

/// All parts with the same render state.
static void DrawParts(const RaceBike& bike, const DetailRecord& record, uint32_t word)
{
    const Mesh& mesh = ShapeOf(bike).mesh;
    const BikeParts parts = PlaceParts(bike);
    const auto& draw = bikeView.draw;
    const ShineSettings& shine = shineView[WeatherNumber()];
    LightSetup& lights = LightSetup::Instance();
    const LitObject light = LightOf(bike, record);
    LitObject paint = light, rubber = light;
    paint.shine *= shine.bike;
    rubber.shine *= shine.wheel;

    const MeshLook painted{word, lights.SetupBikeLighting(paint)};
    SetWorldFromFrame(parts.body);
    if (draw.body)
        mesh.Draw(BikeShape::Body, painted, record.level);
    if (record.level > 0)
    {
        if (draw.handlebars)
        {
            SetWorldFromFrame(parts.bars);
            mesh.Draw(BikeShape::Handlebars, painted, record.level);
        }
        if (draw.forks)
        {
            SetWorldFromFrame(parts.forks);
            mesh.Draw(BikeShape::Forks, painted, record.level);
        }
        if (draw.swingarm)
        {
            SetWorldFromFrame(parts.swingarm);
            mesh.Draw(BikeShape::Swingarm, painted, record.level);
        }
    }

    const MeshLook tyreLook{word, lights.SetupBikeLighting(rubber)};
    const auto drawWheel = [&](bool wanted, const Transform& frame, BikeShape::Group group, int level)
    {
        if (!wanted || level < 0)
            return;
        SetWorldFromFrame(frame);
        mesh.Draw(group, tyreLook, level);
    };
    drawWheel(draw.wheelFront, parts.frontWheel, BikeShape::FrontWheel, record.wheelLevels[0]);
    drawWheel(draw.wheelRear, parts.rearWheel, BikeShape::RearWheel, record.wheelLevels[1]);

    if (!draw.lights)
        return;
    SetWorldFromFrame(parts.body);
    const auto drawLamp = [&](BikeShape::Group group, float level)
    {
        if (group >= mesh.GroupCount())
            return;
        mesh.Draw(group, {word, lights.SetupLampLighting(light, level)}, record.level);
    };
    drawLamp(BikeShape::Headlight, 1);
    drawLamp(BikeShape::RearLight, GetRearLightLevel(bike));
}

void DrawBikes(const Camera& camera, BikeGroup group)
{
    if (group == SolidBikes && camera.IsOnBike() && camera.target)
        models->cockpit.Draw(*camera.target);
    const uint32_t usual = FullMipFilter | bikeView.aniso.GetStateBits();
    for (const DetailRecord& record : detailLists.bikes)
    {
        const RaceBike& bike = *race->bikes[size_t(record.bike)];
        if (record.level < 0 || IsSeeThrough(bike) != (group == SeeThroughBikes))
            continue;
        if (bikeView.cockpit)
            models->cockpit.Draw(bike);
        else if (group == SolidBikes)
            DrawParts(bike, record, usual | AlphaAtLeast(1) | MarkShadowStencil(record));
        else
        {
            // First its depth alone, so that its own far side doesn't show through.
            DrawParts(bike, record, usual | NoColourWrite | NoAlphaWrite);
            DrawParts(bike, record, usual | NoAlphaWrite | Blended(BLEND_XLU) | DepthTestOnly);
        }
    }
    SetWorldMatrix({});
}

void DrawReflectedBikes(const std::function<bool(const RaceBike&)>& place)
{
    constexpr int maxBikes = 10; // the nearest
    int count = 0;
    for (const DetailRecord& record : detailLists.bikes)
    {
        const RaceBike& bike = *race->bikes[size_t(record.bike)];
        if (record.level < 0 || IsSeeThrough(bike) || count == maxBikes || !place(bike))
            continue;
        DetailRecord coarse = record;
        coarse.level = 0;
        coarse.wheelLevels = {std::min(record.wheelLevels[0], 0), std::min(record.wheelLevels[1], 0)};
        DrawParts(bike, coarse, AlphaAtLeast(1));
        ++count;
    }
    SetWorldMatrix({});
}

void DrawBikeGlare()
{
    if (!bikeView.draw.lights)
        return;
    constexpr uint32_t word = FullMipFilter | NoAlphaWrite | Blended(BLEND_ADD) | DepthTestOnly;
    LightSetup& lights = LightSetup::Instance();
    for (const DetailRecord& record : detailLists.bikes)
    {
        const RaceBike& bike = *race->bikes[size_t(record.bike)];
        const Mesh& mesh = ShapeOf(bike).mesh;
        if (record.level < 0 || IsSeeThrough(bike) || mesh.GroupCount() <= BikeShape::Headlight)
            continue;
        SetWorldFromFrame(FrameOf(bike));
        const LitObject lamp{.position = bike.pose.position};
        mesh.Draw(BikeShape::Headlight,
                  {word, lights.SetupLampLighting(lamp, bikeView.lights.headlightGlare)}, record.level);
        if (mesh.GroupCount() <= BikeShape::RearLight)
            continue;
        const float braking = bikeView.lights.brakelightGlare * GetRearLightLevel(bike);
        mesh.Draw(BikeShape::RearLight, {word, lights.SetupLampLighting(lamp, braking)}, record.level);
    }
    SetWorldMatrix({});
}

static void DrawWindscreen(const RaceBike& bike, const DetailRecord& record)
{
    SetWorldFromFrame(FrameOf(bike));
    const float fade = GetShadowFade(record, bikeView.reflectiveDistance, float(bikeView.maxReflective));
    const Vector3 side = bike.Side();
    const float upright = std::hypot(side.x, side.z); // leaned, it turns away from the sky
    const StageFunction glass = LightSetup::Instance().SetupWindscreenLighting(
        {.position = bike.pose.position,
         .surroundings = windscreenView.reflection[WeatherNumber()] * fade * upright,
         .alpha = windscreenView.alpha * 255},
        false);
    ShapeOf(bike).mesh.Draw(BikeShape::Windscreen,
                            {FullMipFilter | Blended(BLEND_XLU) | DepthTestOnly, glass},
                            record.windscreenLevel);
}

void DrawWindscreens(const Camera& camera)
{
    if (bikeView.draw.windscreen)
        for (auto record = detailLists.bikes.rbegin(); record != detailLists.bikes.rend(); ++record)
            if (const RaceBike& bike = *race->bikes[size_t(record->bike)];
                record->level >= 0 && record->windscreenLevel > 0 && !IsSeeThrough(bike))
                bikeView.cockpit ? models->cockpit.DrawWindscreen(bike) : DrawWindscreen(bike, *record);
    SetWorldMatrix({});
    if (camera.IsOnBike() && camera.target)
        models->cockpit.DrawWindscreen(*camera.target);
}

void MarkWindscreen(const Camera& camera)
{
    using enum platform::StencilOperation;
    platform::Clear({.clearStencil = true});
    SetStencilMode(platform::Compare::Always, 1, Keep, Keep, Replace, 0xFF, 0xFF);
    models->cockpit.DrawWindscreenShape(*camera.target, NoCulling | NoColourWrite | NoAlphaWrite |
                                                            StencilTest | DepthTestOnly);
}
