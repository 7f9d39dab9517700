// What bikes and weather leave in the picture.

#include "PictureTest.h"

#include "core/Heap.h"
#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/Tracks.h"
#include "physics/CollisionMesh.h"
#include "physics/Physics.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/VisibilityTests.h"
#include "view/LoadTexture.h"
#include "view/TrackSettings.h"
#include "view/effects/LensDroplets.h"
#include "view/effects/Lightning.h"
#include "view/effects/ParticleEmitters.h"
#include "view/effects/ParticleKinds.h"
#include "view/effects/Particles.h"
#include "view/effects/RoadMirror.h"
#include "view/effects/SkidMarks.h"
#include "view/effects/SunGlare.h"
#include "view/effects/TrackAir.h"

#include <algorithm>
#include <string>

/// A bike on a level road that goes north, seen from behind and above.
struct Effects : PictureTest
{
    Effects()
    {
        BeginHeapScope(GetGlobalHeap());
        raceSettings.weather = Weather::Sunny;
        for (FloatTweakVariable* const channel :
             {&trackView.light.diffuse.red, &trackView.light.diffuse.green, &trackView.light.diffuse.blue})
            *channel = 1;
        trackView.fog.end = 1;
        CreateSharedTargets();
        bike.seen = {0, 5};
        bike.smokes = true;
        camera.position = {0, 6, -12};
        camera.forward = Vec3Normalise({0, -0.45f, 1});
        camera.up = Vec3Normalise(Vector3{0, 1, 0} - camera.forward * camera.forward.y);
        camera.aspect = 1;
        camera.seen = &bike;
        MoveTo({});
    }
    ~Effects() override
    {
        EndHeapScope(GetGlobalHeap());
        sharedTargets = {};
    }

    void MoveTo(const Vector3& place)
    {
        bike.move = place - bike.position;
        bike.velocity = bike.move * 60;
        bike.position = place;
        for (int i = 0; i < 2; ++i)
        {
            bike.wheels[i].touches = true;
            bike.wheels[i].surface = surface;
            bike.wheels[i].point = place - Vector3{0, 0, i * 1.4f};
        }
    }
    EffectSources Sources()
    {
        return {.clock = ++clock, .track = 2, .view = &camera, .bikes = bikes, .riders = {}};
    }

    void DrawView(const std::function<void()>& effect)
    {
        Draw(
            [&]
            {
                platform::Clear({.clearColour = true, .clearDepth = true, .colour = 0xFF808080});
                SetPerspectiveProjection(camera.fov, camera.aspect, false, 0.1f, 1000);
                SetCameraView(camera.position, camera.position + camera.forward, camera.up);
                SetTrackLights({0, -1, 0});
                SetTrackFogAndClip(camera);
                effect();
            });
    }
    /// Pixels that are no longer the grey of the ground.
    int Changed(int row = -1)
    {
        int count = 0;
        for (int y = row < 0 ? 0 : row; y < (row < 0 ? Size : row + 1); ++y)
            for (int x = 0; x < Size; ++x)
                count += (Pixel(x, y) & 0xFFFFFF) != 0x808080;
        return count;
    }

    EffectBike bike;
    const EffectBike* bikes[1] = {&bike};
    Camera camera;
    int clock = 0, surface = SurfaceTrack;
};

TEST_F(Effects, EachGroundThrowsUpItsOwn)
{
    struct Case
    {
        const char* what;
        int surface;
        float speed, spin, lock, scrape;  ///< speed in metres a tick
        float amounts[ParticleKindCount]; ///< grass, gravel, smoke, spark, spray, dust
    };
    const Case cases[] = {
        {"rolling on the road", SurfaceTrack, 0.5f, 0, 0, 0, {0, 0, 0, 0, 0.5f, 0}},
        {"braking hard", SurfaceTrack, 0.5f, 0, 0.8f, 0, {0, 0, 0.2f, 0, 0.5f, 0}},
        {"wheelspin", SurfaceTrack, 0, 1, 0, 0, {0, 0, 0.25f, 0, 1, 1}},
        {"standing on grass", SurfaceGrass, 0, 0, 0, 0, {0, 0, 0, 0, 0, 0}},
        {"wheelspin on grass", SurfaceGrass, 0.1f, 1, 0, 0, {0.766f, 0, 0, 0, 1, 0.5f}},
        {"through the gravel", SurfaceGravel, 0.3f, 0, 0, 0, {0, 0.3f, 0, 0, 0.3f, 1.2f}},
        {"lying in the gravel", SurfaceGravel, 0.3f, 0, 0, 1, {0, 0.9f, 0, 0, 1.5f, 2.4f}},
    };
    for (const Case& c : cases)
    {
        SCOPED_TRACE(c.what);
        bike = {};
        bike.smokes = true;
        bike.move = {0, 0, c.speed};
        bike.scrape = c.scrape;
        for (EffectWheel& wheel : bike.wheels)
        {
            wheel.touches = c.scrape == 0;
            wheel.surface = c.surface;
        }
        bike.wheels[1].spin = c.spin;
        bike.wheels[1].lock = c.lock;
        bike.body.surface = c.surface;
        for (int kind = 0; kind < ParticleKindCount; ++kind)
            EXPECT_NEAR(particleEmitters[kind].bike(bike, {}).amount, c.amounts[kind], 1e-4f)
                << particleKindNames[kind];
    }
}

/// Wheelspin for minutes: a full ring takes no more, and its places come back only when frames were drawn.
TEST_F(Effects, SmokeNeverRunsOutOfPlaces)
{
    particleLooks[ParticleSmoke].spawnRate = 32;
    LoadParticleTextures();
    bike.wheels[1].spin = 1;
    const int places = particleLooks[ParticleSmoke].count;
    for (int tick = 0; tick < 200; ++tick)
    {
        UpdateParticles(Sources());
        EXPECT_LT(CountParticles(ParticleSmoke), places);
    }
    EXPECT_EQ(CountParticles(ParticleSmoke), 0) << "without frames the card may still read the old ones";
    for (int tick = 0; tick < 200; ++tick)
    {
        UpdateParticles(Sources());
        DrawView([&] { DrawParticles(camera); });
    }
    EXPECT_GT(CountParticles(ParticleSmoke), places / 4);
    EXPECT_GT(Changed(), 20);

    clock += 1000; // a replay jumps
    bike.wheels[1].spin = 0;
    UpdateParticles(Sources());
    EXPECT_EQ(CountParticles(ParticleSmoke), 0);
    particleLooks[ParticleSmoke].spawnRate = 10.7979f;
}

/// Less than one particle a tick.
TEST_F(Effects, GentleBrakingSmokesALittle)
{
    LoadParticleTextures();
    for (int tick = 0; tick < 30; ++tick)
    {
        MoveTo({0, 0, 0.1f * float(tick)});
        bike.wheels[1].lock = 0.5f;
        UpdateParticles(Sources());
    }
    EXPECT_GT(CountParticles(ParticleSmoke), 2);
    EXPECT_LT(CountParticles(ParticleSmoke), 20);
}

/// A particle shows one of four pictures in a texture: what reached across their borders would end in straight edges.
TEST_F(Effects, NoParticleIsCutOff)
{
    constexpr int width = 256, middle = width / 2;
    for (const char* const name : {"grass", "gravel", "smoke", "spark", "spray", "dust", "toon"})
    {
        RenderTarget target({.width = width, .height = width});
        {
            const DrawInto into(target);
            DrawTargetPass(*LoadTexture(std::string("misc/") + name + "1.particle"), STAGE_TEXTURE);
        }
        Keep(target.surface);
        uint32_t crossing = 0, inside = 0;
        for (int i = 0; i < width; ++i)
        {
            crossing = std::max({crossing, Pixel(i, middle) >> 24, Pixel(middle, i) >> 24});
            inside = std::max(inside, Pixel(i, middle / 2) >> 24);
        }
        EXPECT_LT(crossing, 16u) << name;
        EXPECT_GT(inside, 64u) << name;
    }
}

TEST_F(Effects, AMarkHasNoGapWhereItsStripsMeet)
{
    LoadSkidMarks();
    bike.wheels[0].lock = 0;
    for (int tick = 0; tick < 120; ++tick)
    {
        MoveTo({0, 0, -8 + 0.25f * float(tick)}); // across four strips, the last part of it on grass
        surface = tick < 80 ? SurfaceTrack : SurfaceGrass;
        bike.wheels[1].lock = 1;
        UpdateSkidMarks(Sources());
    }
    DrawView([&] { DrawSkidMarks(camera); });
    int first = Size, last = 0, marked = 0;
    for (int row = 0; row < Size; ++row)
        if (Changed(row) > 0)
        {
            first = std::min(first, row);
            last = row;
            ++marked;
        }
    EXPECT_GT(marked, 20);
    EXPECT_EQ(marked, last - first + 1);
    const auto rednessAt = [&](int row)
    { return int(Pixel(Size / 2, row) >> 16 & 0xFF) - int(Pixel(Size / 2, row) & 0xFF); };
    EXPECT_GT(rednessAt(first + 2), 10) << "earth";
    EXPECT_LT(rednessAt(last), 5) << "rubber";

    const int before = Changed();
    ResetDevice();
    DrawView([&] { DrawSkidMarks(camera); });
    EXPECT_EQ(Changed(), before) << "they outlive the device";
}

/// The pool is small, but what nobody has seen for a while makes room.
TEST_F(Effects, NewMarksTakeThePlaceOfForgottenOnes)
{
    LoadSkidMarks();
    const auto brake = [&](float from)
    {
        for (int tick = 0; tick < 4000; ++tick)
        {
            MoveTo({0, 0, from + 0.5f * float(tick)});
            bike.wheels[1].lock = 1;
            UpdateSkidMarks(Sources());
            if (tick % 16 == 0)
                DrawView([&] { DrawSkidMarks(camera); });
        }
    };
    brake(100); // far beyond the camera
    MoveTo({0, 0, -6});
    CloseSkidMarks(0);
    for (int tick = 0; tick < 40; ++tick)
    {
        MoveTo({0, 0, -6 + 0.3f * float(tick)});
        bike.wheels[1].lock = 1;
        UpdateSkidMarks(Sources());
    }
    DrawView([&] { DrawSkidMarks(camera); });
    EXPECT_GT(Changed(), 10);
}

TEST_F(Effects, StormsAreTheSameForEverybody)
{
    raceSettings.weather = Weather::Rainy;
    tracks[2].lightning = true;
    const auto watch = [&]
    {
        std::vector<int> brightness;
        StartLightning(2);
        for (int tick = 0; tick < 20000; ++tick)
        {
            UpdateLightning(2, tick);
            brightness.push_back(GetLightningBrightness(camera));
        }
        return brightness;
    };
    const std::vector<int> storm = watch();
    EXPECT_GT(*std::max_element(storm.begin(), storm.end()), 120);
    EXPECT_GT(std::count(storm.begin(), storm.end(), 0), 15000) << "most of the time it is dark";
    NextRandom(globalRandomState);
    EXPECT_EQ(watch(), storm);

    bike.shelter = 255;
    EXPECT_EQ(GetLightningBrightness(camera), 0);
    bike.shelter = 0;
    raceSettings.weather = Weather::Cloudy;
    const std::vector<int> dry = watch();
    EXPECT_EQ(std::count(dry.begin(), dry.end(), 0), 20000);
    tracks[2].lightning = false;
}

TEST_F(Effects, DropsComeWithRainAndGoWithACut)
{
    const auto drive = [&](int ticks)
    {
        for (int i = 0; i < ticks; ++i)
        {
            camera.positionDelta = {0, 0, 0.8f};
            camera.position.z += 0.8f;
            UpdateDroplets(camera);
        }
        DrawView([&] { DrawDroplets(camera); });
        return Changed();
    };
    LoadDroplets();
    EXPECT_EQ(drive(300), 0) << "dry weather";
    raceSettings.weather = Weather::Rainy;
    LoadDroplets();
    EXPECT_GT(drive(300), 30);
    camera.position.x += 50;
    UpdateDroplets(camera);
    DrawView([&] { DrawDroplets(camera); });
    EXPECT_LT(Changed(), 30);
}

/// A misspelt setting would be passed over in silence.
TEST_F(Effects, TheirFilesNameRealSettings)
{
    for (const char* weather : {"sunny", "cloudy", "rainy"})
    {
        std::ifstream file(std::string("assets/effects/") + weather + ".tweaks");
        int count = 0;
        for (std::string key, rest; file >> key; std::getline(file, rest))
            if (key[0] != '#')
            {
                EXPECT_NE(FindTweakVariable(key.c_str()), nullptr) << weather << ": " << key;
                ++count;
            }
        EXPECT_GT(count, 10) << weather;
    }
}

TEST_F(Effects, TheSunBlindsUntilSomethingHidesIt)
{
    CreateVisibilityTests();
    ResetSunGlare();
    sunGlareView.fadeStart.SetClamped(10); // the picture is small
    const auto look = [&](bool isHidden)
    {
        for (int frame = 0; frame < 30; ++frame)
            DrawView(
                [&]
                {
                    const Vector3 sunlight = -camera.forward;
                    if (isHidden)
                    {
                        const KeepCamera keep;
                        SetOrthographicProjection(0, Size, 0, Size, 0, 1);
                        BindDrawTextures({}, 0, NoCulling | NoFog, SHADER_GOURAUD);
                        FillRectangle(0, 0, Size, Size, 0xFF808080, 0.5f);
                        FlushBatch();
                    }
                    IssueSunQueries(camera, sunlight);
                    DrawSunGlare(camera);
                });
        return Changed();
    };
    EXPECT_GT(look(false), 100);
    EXPECT_EQ(look(true), 0);
    sunGlareView.fadeStart.SetClamped(100);
}

TEST_F(Effects, AWetRoadShowsItsPictureUpsideDown)
{
    raceSettings.weather = Weather::Rainy;
    LoadReflectionTextures();
    DrawView(
        [&]
        {
            const auto drawBelow = [&]
            {
                const Vector3 place = camera.position + camera.forward * 10 - camera.up * 2;
                SetWorldMatrix({});
                BindDrawTextures({}, 0, NoCulling | NoFog, SHADER_GOURAUD);
                QueueColouredTriangle({{place, 0xFFFF0000},
                                       {place + Vector3{1, 0, 0}, 0xFFFF0000},
                                       {place + camera.up, 0xFFFF0000}});
            };
            EXPECT_TRUE(DrawReflectionPass(camera, drawBelow, [] {}));
        });
    Keep(sharedTargets.reflection->surface);
    const int width = sharedTargets.reflection->Width(), height = sharedTargets.reflection->Height();
    int red[2] = {}; // in the upper half and in the lower one
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            red[y >= height / 2] += (Pixel(x, y) & 0xFFFFFF) == 0xFF0000;
    EXPECT_GT(red[0], 10);
    EXPECT_EQ(red[1], 0);
}

TEST_F(Effects, AMirrorTurnsThingsOverAtTheirGround)
{
    const Plane slope{Vec3Normalise({0.1f, 1, 0}), -2};
    const Transform mirror = MirrorAt(slope);
    const Vector3 place{3, 7, 5}, there = Vec3TransformByMatrix(place, mirror);
    const auto height = [&](const Vector3& p) { return Dot(slope.normal, p) + slope.distance; };
    EXPECT_NEAR(height(there), -height(place), 1e-4f);
    EXPECT_NEAR(Vec3Length(Cross(there - place, slope.normal)), 0, 1e-4f);
}
