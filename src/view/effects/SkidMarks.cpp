#include "view/effects/SkidMarks.h"

#include "core/Cheats.h"
#include "core/Heap.h"
#include "physics/CollisionSkin.h"
#include "render/Batch.h"
#include "render/Buffers.h"
#include "render/DetailLevels.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/LoadTexture.h"
#include "view/TrackSettings.h"
#include "view/effects/OncePerRace.h"

#include <algorithm>
#include <cmath>
#include <memory>

constexpr int nobody = -1;

struct SkidStrip
{
    int countdown = -12768; ///< draws that it must stay out of sight before it may be reused
    int owner = nobody;     ///< the bike that lays it
    int wheel = -1;
    int surface = -1;
    float v = 0;            ///< of the newest pair in the texture
    Vector3 lastPosition{}; ///< of the newest pair that stays
    Vector3 side{};         ///< half the width
    int floatTicks = -1;    ///< how long the newest pair has followed the wheel
    Bounds box{};           ///< of all that was written
    bool isVisible = false;
    int first = 0, end = 0; ///< vertices

    int Count() const { return end - first; }
};

struct SkidMarks : OncePerRace<SkidMarks>
{
    SkidMarks(int stripCount, int vertexCount)
        : strips(size_t(stripCount)),
          verticesPerStrip(vertexCount / stripCount),
          buffer(platform::Buffer::Use::Vertices, vertexCount, sizeof(BatchVertex24))
    {
        for (auto& wheels : ofBike)
            wheels = {};
    }

    std::vector<SkidStrip> strips;
    std::array<std::array<SkidStrip*, 2>, maxRaceBikes> ofBike; ///< being laid now
    const int verticesPerStrip;
    BackedBuffer buffer;
    std::unique_ptr<Texture> soft, hard;
};

// The pool

void LoadSkidMarks()
{
    DeleteInScope(SkidMarks::current);
    const int density = skidView.density;
    if (density == 0)
        return;
    const int stripCount = std::max(1, density * 256 / 100);
    const int vertexCount = std::max(12, density * 65536 / 100) / int(sizeof(BatchVertex24)) | 1;
    SkidMarks* const marks = NewInScope<SkidMarks>(stripCount, vertexCount);
    if (!marks)
        return;
    marks->soft = LoadTexture("misc/skid-grass.tpage");
    marks->hard = LoadTexture("misc/skid-track.tpage");
    ResetSkidMarks();
}

void ResetSkidMarks()
{
    SkidMarks* const marks = SkidMarks::current;
    if (!marks)
        return;
    for (size_t i = 0; i < marks->strips.size(); ++i)
    {
        const int first = int(i) * marks->verticesPerStrip;
        marks->strips[i] = {.first = first, .end = first};
    }
    for (auto& wheels : marks->ofBike)
        wheels = {};
}

static void Close(SkidMarks& marks, int bike, int wheel)
{
    if (SkidStrip*& strip = marks.ofBike[bike][wheel])
    {
        strip->owner = nobody;
        strip = nullptr;
    }
}

void CloseSkidMarks(int bike)
{
    if (SkidMarks* const marks = SkidMarks::current)
        for (int wheel = 0; wheel < 2; ++wheel)
            Close(*marks, bike, wheel);
}

/// The one that has been out of sight for longest.
static SkidStrip* FindFree(SkidMarks& marks)
{
    SkidStrip* found = nullptr;
    for (SkidStrip& strip : marks.strips)
        if (strip.owner == nobody && strip.countdown < (found ? found->countdown : 0))
            found = &strip;
    return found;
}

static void Grow(Bounds& box, const Vector3& point)
{
    box.Add({point, point});
}

/// Begins with the last pair of the strip before, so that the mark has no gap.
static void Continue(SkidMarks& marks, SkidStrip& strip, const SkidStrip& before)
{
    if (before.Count() == 0)
        return;
    strip.v = before.v;
    strip.lastPosition = before.lastPosition;
    strip.side = before.side;
    const int from = std::max(before.first, before.end - 2);
    for (int i = 0; i < 2; ++i)
    {
        const BatchVertex24& vertex = marks.buffer.At<BatchVertex24>(from + i);
        marks.buffer.At<BatchVertex24>(strip.first + i) = vertex;
        Grow(strip.box, vertex.position);
    }
    strip.end = strip.first + 2;
    marks.buffer.Upload(strip.first, 2);
}

static void Start(SkidMarks& marks, const EffectBike& bike, int wheel, const SkidStrip* before)
{
    SkidStrip* const strip = FindFree(marks);
    SkidStrip*& slot = marks.ofBike[bike.index][wheel];
    slot = strip == before ? nullptr : strip;
    if (!slot)
        return;
    *strip = {.countdown = 5,
              .owner = bike.index,
              .wheel = wheel,
              .surface = bike.wheels[wheel].surface,
              .v = 1,
              .lastPosition = bike.wheels[wheel].point,
              .first = strip->first,
              .end = strip->first};
    if (before)
        Continue(marks, *strip, *before);
}

// Which wheels leave marks

static bool Marks(const EffectBike& bike, int number)
{
    const EffectWheel& wheel = bike.wheels[number];
    if (!wheel.touches || wheel.surface == SurfaceNone)
        return false;
    const float speed = Dot(bike.velocity, bike.velocity);
    if (skidView.debug)
        return number == 1 && speed > skidView.minSpeedCrash;
    return wheel.spin > skidView.minSpin || wheel.lock > skidView.minLock ||
           (number == 1 && (std::abs(bike.jitter) > skidView.minJitter || bike.slide > 0)) ||
           (speed > skidView.minSpeedTrail && IsSoftSurface(wheel.surface)) ||
           (bike.crashTimer != 0 && speed > skidView.minSpeedCrash);
}

static void ChooseStrip(SkidMarks& marks, const EffectBike& bike, int wheel)
{
    SkidStrip* const strip = marks.ofBike[bike.index][wheel];
    if (!Marks(bike, wheel))
        Close(marks, bike.index, wheel);
    else if (!strip)
        Start(marks, bike, wheel, nullptr);
    else if (strip->surface != bike.wheels[wheel].surface)
    {
        Close(marks, bike.index, wheel);
        Start(marks, bike, wheel, strip);
    }
}

// Laying them

struct SkidPair
{
    Vector3 centre, side;
    float v;
    bool replaces; ///< the newest one, which has followed the wheel
};

/// False when the strip is full.
static bool Append(SkidMarks& marks, SkidStrip& strip, const SkidPair& pair)
{
    if (pair.replaces)
        strip.end = std::max(strip.first, strip.end - 2);
    if (strip.Count() + 2 >= marks.verticesPerStrip)
        return false;
    const uint32_t colour = dx.modulate2x ? 0x80808080 : 0xFFFFFFFF;
    for (int i = 0; i < 2; ++i)
    {
        const Vector3 position = pair.centre + pair.side * (i ? -1.0f : 1.0f);
        marks.buffer.At<BatchVertex24>(strip.end + i) = {position, colour, {{i ? 0.0f : 1.0f, pair.v}}};
        Grow(strip.box, position);
    }
    marks.buffer.Upload(strip.end, 2);
    strip.end += 2;
    return true;
}

static float HalfWidth(const EffectWheel& wheel, const Vector3& velocity, const Vector3& across)
{
    float width = skidView.width;
    const float speed = Dot(velocity, velocity);
    if (speed > skidView.minSpeedWidth)
        width += skidView.widthMultiplier * std::min(1.0f, std::abs(Dot(Vec3Normalise(velocity), across)));
    return width * (wheel.surface == SurfaceGrass    ? float(skidView.grassMultiplier)
                    : wheel.surface == SurfaceGravel ? float(skidView.sandMultiplier)
                                                     : 1);
}

static void Lay(SkidMarks& marks, SkidStrip& strip, const EffectBike& bike)
{
    const int number = strip.wheel;
    const EffectWheel& wheel = bike.wheels[number];
    const Vector3 point = wheel.point + wheel.normal * skidView.floorShift;
    const Vector3 velocity = bike.velocity + Cross(bike.angularVelocity, wheel.hub),
                  across = Vec3Normalise(bike.Side());
    const float sliding = Dot(velocity, across);

    const Vector3 way = point - strip.lastPosition;
    const float far = Dot(way, way);
    const bool isNear = far < skidView.minGap / std::max(1.0f, sliding * sliding);
    const bool floats = isNear && (strip.floatTicks < skidView.maxFloatTime || far < 0.01f);

    const Vector3 side = Cross(Vec3Normalise(way), wheel.normal) * HalfWidth(wheel, velocity, across);
    if (Dot(side, side) > 0)
        strip.side = side;
    if (!floats)
    {
        strip.v -= std::sqrt(far) * skidView.textureLength;
        strip.lastPosition = point;
    }
    const SkidPair pair{point, strip.side, strip.v, floats};
    const int floatTicks = floats ? strip.floatTicks + 1 : 0;
    if (!Append(marks, strip, pair))
    {
        Close(marks, bike.index, number);
        Start(marks, bike, number, &strip);
        if (SkidStrip* const next = marks.ofBike[bike.index][number])
            Append(marks, *next, pair);
    }
    strip.floatTicks = floatTicks;
}

void UpdateSkidMarks(const EffectSources& sources)
{
    SkidMarks* const marks = SkidMarks::current;
    if (!marks)
        return;
    if (!skidView.update)
    {
        for (int bike = 0; bike < maxRaceBikes; ++bike)
            CloseSkidMarks(bike);
        return;
    }
    std::array<const EffectBike*, maxRaceBikes> bikes{};
    for (const EffectBike* const bike : sources.bikes)
        if (bike && !bike->isGhost)
        {
            ChooseStrip(*marks, *bike, 0);
            ChooseStrip(*marks, *bike, 1);
            bikes[bike->index] = bike;
        }
    for (SkidStrip& strip : marks->strips)
        if (strip.owner != nobody && bikes[strip.owner])
            Lay(*marks, strip, *bikes[strip.owner]);
}

// Drawing

/// A view that ends earlier than the camera's.
static Matrix4 SkidView(const Camera& camera)
{
    const auto& clip = trackView.clip;
    const float near =
        std::max(std::min(clip.near * camera.zoom, float(clip.maxNear)), float(clip.minNear)) * skidView.near;
    const float far = (ScaleForViewCount(drawDistance, 33) + 25) * clip.far * 0.008f * skidView.far;
    const float up = 1 / std::tan(camera.fov / 2), q = far / (far - near);
    const float across = up * camera.aspect * (renderCheats[Cheat::MirrorTrack] ? -1.0f : 1.0f);
    return MultiplyMatrix4(GetTransforms().view,
                           {{{across, 0, 0, 0}, {0, up, 0, 0}, {0, 0, q, 1}, {0, 0, -q * near, 0}}});
}

static bool IsSeen(const Bounds& box, const Matrix4& view)
{
    return ClassifyPointsInFrustum(CornersOf(box.min, box.max), view).view != InView::Outside;
}

/// Ruts dim the ground and add their colour; rubber multiplies the road. Fog has to leave both alone.
static void BindPage(Texture* page, bool isSoft)
{
    const int fog = isSoft ? 0 : 255;
    SetFogColour(fog, fog, fog, false);
    BindDrawTextures({&page, 1}, STAGE_TEXTURE, DepthTestOnly | Blended(isSoft ? BLEND_AMUL : BLEND_MUL),
                     SHADER_GOURAUD);
}

/// What stays. The newest piece of an open strip still moves.
static void DrawLaid(SkidMarks& marks, Texture* page, bool isSoft)
{
    SetStreams(marks.buffer.device, sizeof(BatchVertex24), nullptr);
    BindPage(page, isSoft);
    do
        for (const SkidStrip& strip : marks.strips)
            if (strip.isVisible && IsSoftSurface(strip.surface) == isSoft)
                if (const int triangles = strip.Count() - (strip.owner == nobody ? 2 : 4); triangles > 0)
                    DrawTriangleStrip(strip.first, triangles);
    while (NextPass());
}

static void DrawNewest(SkidMarks& marks, Texture* page, bool isSoft)
{
    BindPage(page, isSoft);
    for (const SkidStrip& strip : marks.strips)
        if (strip.isVisible && strip.owner != nobody && strip.Count() >= 4 &&
            IsSoftSurface(strip.surface) == isSoft)
        {
            const BatchVertex24* const last = &marks.buffer.At<BatchVertex24>(strip.end - 4);
            AddBatchQuad24({last[0], last[1], last[3], last[2]});
        }
    FlushBatch();
}

void DrawSkidMarks(const Camera& camera)
{
    SkidMarks* const marks = SkidMarks::current;
    if (!marks || !skidView.draw || skidView.density == 0)
        return;
    FlushBatch();
    SetWorldMatrix({});
    const Matrix4 view = SkidView(camera);
    for (SkidStrip& strip : marks->strips)
    {
        strip.isVisible = strip.Count() > 0 && IsSeen(strip.box, view);
        strip.countdown = strip.isVisible ? 5 : strip.countdown - 1;
    }
    for (const bool isSoft : {true, false})
    {
        Texture* const page = (isSoft ? marks->soft : marks->hard).get();
        DrawLaid(*marks, page, isSoft);
        if (skidView.dynamic)
            DrawNewest(*marks, page, isSoft);
    }
    RestoreFogColour();
}
