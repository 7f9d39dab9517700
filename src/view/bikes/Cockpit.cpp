#include "view/bikes/Cockpit.h"

#include "core/Cheats.h"
#include "files/Channels.h"
#include "platform/Graphics.h"
#include "race/Race.h"
#include "render/Batch.h"
#include "render/BikeSettings.h"
#include "render/LightSetup.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/bikes/RiderModel.h"

#include <algorithm>

constexpr uint32_t red = PackColour(224, 0, 0);
constexpr float strokeWidth = 0.0016f; ///< metres

static constexpr int shaderCodes[] = {SHADER_BIKE};

static std::string CockpitFile()
{
    const int model = race->bikes.empty() ? 0 : race->bikes.front()->data.bikeModelIndex;
    return ClassOfModel(model).folder + std::string("cockpit/cockpit");
}

Cockpit::Cockpit() : mesh(CockpitFile() + ".mesh", shaderCodes)
{
    Loader pivots(CockpitFile() + ".pivots");
    Vector3 bottom;
    pivots.Read(&barTop, sizeof barTop);
    pivots.Read(&bottom, sizeof bottom);
    barAxis = Vec3Normalise(barTop - bottom);
    Loader revs(CockpitFile() + ".revpoints");
    LoadRevMarks(revs);
    Loader digits(CockpitFile() + ".speedopoints");
    digits.Read(digitPoints.data(), sizeof digitPoints);
}

/// The first point is the needle's pivot, the others are where its tip points at so many revs.
void Cockpit::LoadRevMarks(Loader& loader)
{
    struct Record
    {
        Vector3 point;
        int32_t revs;
        float spare;
    };
    static_assert(sizeof(Record) == 20);
    std::vector<Record> records(size_t(loader.BytesLeft()) / sizeof(Record));
    if (records.size() < 3)
        return loader.Fail();
    loader.Read(records.data(), records.size() * sizeof(Record));
    std::ranges::stable_sort(records, {}, &Record::revs);

    needlePivot = records[0].point;
    needleLength = Vec3Length(records[1].point - needlePivot);
    Vector3 before = needleStart = Vec3Normalise(records[1].point - needlePivot);
    needleAxis = Vec3Normalise(Cross(needleStart, Vec3Normalise(records[2].point - needlePivot)));
    float angle = 0;
    for (size_t i = 1; i < records.size(); ++i)
    {
        const Vector3 way = Vec3Normalise(records[i].point - needlePivot);
        angle += std::acos(std::clamp(Dot(before, way), -1.0f, 1.0f));
        marks.push_back({float(records[i].revs), angle});
        before = way;
    }
}

float Cockpit::NeedleAngle(float revs) const
{
    const auto above = std::ranges::find_if(marks, [&](const RevMark& mark) { return mark.revs >= revs; });
    if (above == marks.begin())
        return marks.front().angle;
    if (above == marks.end())
        return marks.back().angle;
    const RevMark &a = above[-1], &b = *above;
    return a.angle + (b.angle - a.angle) * (revs - a.revs) / (b.revs - a.revs);
}

/// A line with some width on the instrument's face.
static void DrawStroke(const Vector3& from, const Vector3& to, const Vector3& normal)
{
    const Vector3 aside = Vec3Normalise(Cross(normal, to - from)) * (strokeWidth / 2);
    AddBatchQuad16({{from - aside, red}, {from + aside, red}, {to + aside, red}, {to - aside, red}});
}

void Cockpit::DrawNeedle(float revs) const
{
    const Vector3 way = needleStart * RotationFromAxisAngle(needleAxis, NeedleAngle(revs / 1000));
    DrawStroke(needlePivot, needlePivot + way * needleLength, needleAxis);
}

void Cockpit::DrawDigits(const RaceBike& bike) const
{
    // Top, middle, bottom; then the sides: upper left and right, lower left and right.
    static constexpr int ends[7][2] = {{0, 1}, {2, 3}, {4, 5}, {0, 2}, {1, 3}, {2, 4}, {3, 5}};
    static constexpr uint8_t segments[10] = {0b1111101, 0b1010000, 0b0110111, 0b1010111, 0b1011010,
                                             0b1001111, 0b1101111, 0b1010001, 0b1111111, 0b1011111};
    const auto draw = [&](int place, int digit)
    {
        for (int i = 0; i < 7 && digit >= 0 && digit <= 9; ++i)
            if (segments[digit] >> i & 1)
                DrawStroke(digitPoints[size_t(place * 6 + ends[i][0])],
                           digitPoints[size_t(place * 6 + ends[i][1])], needleAxis);
    };
    const int speed = int(bike.pose.displaySpeed);
    draw(0, speed / 100);
    draw(1, speed / 10 % 10);
    draw(2, speed % 10);
    draw(4, bike.pose.displayGear);
}

void Cockpit::Draw(const RaceBike& bike)
{
    mesh.BindExternal(BikeFiles::LeathersSlot, LeathersOf(bike));
    // In thick spray fog begins behind the eyes, but gloves and instruments must stay clear.
    uint32_t word = FullMipFilter | AlphaAtLeast(1) | NoFog | bikeView.aniso.GetStateBits();
    Transform frame = FrameOf(bike);
    float steer = bike.IsLocalPlayer() || bike.entry.rider == BikeEntry::Rider::Computer
                      ? -bike.physics->body.steer * cockpitView.steerFactor
                      : 0;
    if (renderCheats[Cheat::MirrorTrack]) // mirrored twice, the instrument can be read
    {
        word |= CullClockwise;
        frame.rotation.row[0] = -frame.rotation.row[0];
        steer = -steer;
    }
    const StageFunction paint =
        LightSetup::Instance().SetupBikeLighting({.position = bike.pose.position,
                                                  .shine = shineView[WeatherNumber()].bike,
                                                  .surroundings = 1,
                                                  .reflection = 1});
    SetWorldFromFrame(frame);
    mesh.Draw(Body, {word, paint});

    const Matrix3 turn = RotationFromAxisAngle(barAxis, steer);
    SetWorldFromFrame(MultiplyTransform({turn, barTop - barTop * turn}, frame));
    platform::SetDepthClamp(true); // the rider's sleeves reach the eyes
    mesh.Draw(Bars, {word, paint});
    platform::SetDepthClamp(false);

    SetWorldFromFrame(frame);
    BindDrawTextures({}, 0, NoCulling | NoFog, SHADER_GOURAUD);
    DrawNeedle(bike.pose.displayRevs);
    DrawDigits(bike);
    FlushBatch();
    SetWorldMatrix({});
}

void Cockpit::DrawWindscreenShape(const RaceBike& bike, uint32_t renderWord) const
{
    SetWorldFromFrame(FrameOf(bike));
    mesh.Draw(Screen, renderWord);
    SetWorldMatrix({});
}

void Cockpit::DrawWindscreen(const RaceBike& bike) const
{
    SetWorldFromFrame(FrameOf(bike));
    const StageFunction glass =
        LightSetup::Instance().SetupWindscreenLighting({.position = bike.pose.position,
                                                        .surroundings = cockpitView.windscreenReflectivity,
                                                        .alpha = cockpitView.windscreenAlpha * 255},
                                                       false);
    mesh.Draw(Screen, {FullMipFilter | Blended(BLEND_XLU) | DepthTestOnly, glass});
    SetWorldMatrix({});
}
