// Bikes of a race in a picture: painted by their player, see-through, braking.

#include "PictureTest.h"
#include "VirtualPad.h"
#include "core/Cheats.h"
#include "core/GameState.h"
#include "core/Heap.h"
#include "core/Scripts.h"
#include "core/SettingsLines.h"
#include "files/DataFiles.h"
#include "gamedata/GameData.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "race/Race.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/TextHook.h"
#include "ui/Font.h"
#include "ui/LoadingPicture.h"
#include "view/LogoWipes.h"
#include "view/RaceNames.h"
#include "view/RiderMarkers.h"
#include "view/View.h"
#include "view/bikes/BikeModel.h"
#include "view/bikes/BikeRanks.h"
#include "view/bikes/GridFigures.h"
#include "view/bikes/RiderModel.h"
#include "view/bikes/Shadows.h"
#include "view/cameras/Camera.h"
#include "view/effects/RaceSources.h"
#include "view/effects/SkidMarks.h"
#include "view/effects/WaterTrails.h"
#include "view/track/LessonGuides.h"

#include <algorithm>
#include <set>
#include <vector>

struct RaceBikes : PictureTest
{
    RaceBikes()
    {
        [[maybe_unused]] static const bool isLoaded = Load();
        Draw([] {});
        BeginHeapScope(GetGlobalHeap());
    }
    ~RaceBikes() override
    {
        EndHeapScope(GetGlobalHeap());
        ClearGrid();
    }
    static bool Load()
    {
        LoadGameTables();
        LoadFont("fonts/small_eurostile_bold_26pt");
        CreateSharedTargets();
        return true;
    }

    /// A player on a green bike, and perhaps one in yellow leathers on a pink bike of the same model.
    Race& Start(int players = 1)
    {
        ClearGrid();
        AddAIRacers(players, 0);
        for (int i = 0; i < players; ++i)
        {
            BikeGameData& entry = bikeGameData[size_t(i)];
            entry.meshName.Set("custom_gp2004_hayatori");
            entry.customBike.SetValidated(true);
        }
        bikeGameData[0].appearance.bikeColours = {Colour{0, 255, 0}, Colour{0, 255, 0}, Colour{0, 200, 0}};
        RiderAppearance& second = bikeGameData[1].appearance;
        second.bikeColours.fill({255, 0, 255});
        second.riderColours.fill({255, 255, 0});
        raceSetup.track = FindTrackByName("lemans_2004");
        raceSettings.weather = Weather::Sunny;
        Race& race = *NewInScope<Race>(tracks[size_t(raceSetup.track)]);
        LoadBikeModels();
        LoadRiderModels();
        for (int i = 0; i < 60; ++i)
            race.Advance();
        return race;
    }
    /// A player and computer riders on the grid, with all that is seen of a race.
    Race& StartView(int bikes)
    {
        ClearGrid();
        AddAIRacers(bikes, 0);
        bikeGameData[0].type = BikeType::Human;
        bikeGameData[0].playerNumber = 0;
        raceSettings.weather = Weather::Sunny;
        raceSetup.track = FindTrackByName("lemans_2004");
        Race& race = *NewInScope<Race>(tracks[size_t(raceSetup.track)]);
        LoadView();
        race.Advance();
        UpdateView();
        race.FinishTick();
        return race;
    }
    /// What a camera sees in front of one colour.
    void Picture(const Camera& camera, float angle, uint32_t colour, const std::function<void()>& draw)
    {
        RenderTarget target({.width = 512, .height = 512, .mainDepth = true});
        {
            const DrawInto into(target);
            platform::Clear(
                {.clearColour = true, .clearDepth = true, .clearStencil = true, .colour = colour});
            SetPerspectiveProjection(angle, 1, false, 0.1f, 100);
            SetCameraView(camera.position, camera.position + camera.forward, camera.up);
            draw();
        }
        Keep(target.surface);
    }
    /// From a place beside the bike: metres to the left, up and ahead of the front wheel.
    void Film(const RaceBike& bike, const Vector3& from)
    {
        const BikePose& pose = bike.pose;
        Camera camera;
        camera.position =
            pose.position + bike.Side() * from.x + Vector3{0, from.y, 0} + pose.heading * from.z;
        camera.forward =
            Vec3Normalise(pose.position - pose.heading * 0.7f + Vector3{0, 0.6f, 0} - camera.position);
        camera.mode = CameraTrackside;
        Picture(camera, 0.6f, 0xFF0000FF,
                [&]
                {
                    SetDirectionalLight({0, -1, 0}, {1, 1, 1}, {0.8f, 0.8f, 0.8f});
                    RankBikes(camera);
                    DrawBikes(camera, SolidBikes);
                    DrawRiders(SolidBikes);
                    DrawBikes(camera, SeeThroughBikes);
                    DrawRiders(SeeThroughBikes);
                    DrawBikeGlare();
                    DrawWindscreens(camera);
                });
    }
    /// How much of the road around a place is covered, seen from above.
    int CountOnRoad(const Vector3& place, const std::function<void(const Camera&)>& draw)
    {
        constexpr uint32_t bare = 0xFF808080;
        Camera camera;
        camera.position = place + Vector3{0, 12, 0};
        camera.forward = {0, -1, 0};
        camera.up = {0, 0, 1};
        camera.aspect = camera.fov = 1;
        Picture(camera, camera.fov, bare, [&] { draw(camera); });
        return Count([](int red, int green, int blue)
                     { return std::abs(red + green + blue - 3 * 128) > 12; });
    }
    template <class Test>
    int Count(Test test) const
    {
        int count = 0;
        for (int i = 0; i < 512 * 512; ++i)
        {
            const uint32_t pixel = Pixel(i % 512, i / 512);
            count += test(int(pixel >> 16 & 255), int(pixel >> 8 & 255), int(pixel & 255));
        }
        return count;
    }
};

TEST_F(RaceBikes, PlayersRideWhatTheyPainted)
{
    Race& race = Start(2);
    const auto isGreen = [](int red, int green, int blue)
    { return green > 60 && green > 2 * red && green > 2 * blue; };
    const auto isPink = [](int red, int green, int blue)
    { return std::min(red, blue) > 60 && std::min(red, blue) > 2 * green; };
    const auto isYellow = [](int red, int green, int blue)
    { return std::min(red, green) > 60 && std::min(red, green) > 2 * blue; };
    RaceBike &bike = *race.bikes[0], &other = *race.bikes[1];
    Film(other, {4, 1, 0.5f});
    EXPECT_GT(Count(isPink), 4000);
    EXPECT_GT(Count(isYellow), 4000) << "his leathers";
    other.awayFade = 240;
    Film(other, {4, 1, 0.5f});
    EXPECT_LT(Count(isPink) + Count(isYellow), 100) << "the rider fades with the bike";
    other.absent = true;
    Film(other, {4, 1, 0.5f});
    EXPECT_EQ(Count(isPink), 0) << "he has left the session";

    Film(bike, {4, 1, 0.5f});
    SavePictureAs("RaceBikes.Painted");
    EXPECT_GT(Count(isGreen), 4000);

    const auto isBackground = [](int red, int green, int blue) { return red < 8 && green < 8 && blue > 245; };
    const int covered = 512 * 512 - Count(isBackground);
    const auto shinesThrough = [](int red, int green, int blue)
    { return blue > 100 && blue > red + 40 && red + green > 20; };
    const int before = Count(shinesThrough);
    bike.awayFade = 192;
    Film(bike, {4, 1, 0.5f});
    SavePictureAs("RaceBikes.Away");
    EXPECT_GT(Count(shinesThrough), before + covered / 3);
}

TEST_F(RaceBikes, TheHostMovesDifferentlyBeforeEachRace)
{
    Camera camera;
    camera.target = Start().bikes[0].get();
    ExecuteConfigLine("umbrella/always = true");
    std::set<float> places; // of her head after a second
    for (int races = 0; races < 16; ++races)
    {
        LoadGridFigures();
        for (int i = 0; i < 60; ++i, ++StepCounter)
            UpdateGridFigures();
        places.insert(FindGridHost(camera)->bones.back().translation.x);
    }
    EXPECT_GT(places.size(), 2u);
    ExecuteConfigLine("umbrella/always = false");
}

TEST_F(RaceBikes, SoftShadowsAreAsDarkAsHardOnes)
{
    for (const char* line :
         {"track/shadow = 120", "lod/bike/shadow/quota/2 = 0", "lod/rider/shadow/quota/2 = 0"})
        ExecuteConfigLine(line);
    const RaceBike& bike = *Start().bikes[0];
    LoadShadows();
    Camera camera;
    camera.position = bike.pose.position + Vector3{4, 5, 0};
    camera.forward = Vec3Normalise(bike.pose.position - camera.position);
    const int lit = 255;
    int darkest[2], edges[2];
    for (const bool isSoft : {false, true})
    {
        ExecuteConfigLine(isSoft ? "lod/shadow_bias = 100" : "lod/shadow_bias = 70");
        Picture(camera, 0.8f, 0xFFFFFFFF,
                [&]
                {
                    RankBikes(camera);
                    DrawShadowVolumes(camera);
                });
        int& least = darkest[isSoft] = lit;
        Count([&](int, int green, int) { return (least = std::min(least, green)), false; });
        edges[isSoft] = Count([&](int, int green, int) { return green > least + 10 && green < lit - 10; });
    }
    EXPECT_LT(darkest[false], 180);
    EXPECT_NEAR(darkest[true], darkest[false], 3);
    EXPECT_EQ(edges[false], 0);
    EXPECT_GT(edges[true], 300);
}

TEST_F(RaceBikes, ShadowsStayWholeWhereTheRoadRises)
{
    for (const char* line : {"track/shadow = 120", "lod/bike/shadow/quota/2 = 0",
                             "lod/rider/shadow/quota/2 = 0", "lod/shadow_bias = 70"})
        ExecuteConfigLine(line);
    const RaceBike& bike = *Start().bikes[0];
    LoadShadows();
    Camera camera;
    camera.position = bike.pose.position + Vector3{8, 1.3f, 0};
    camera.forward = Vec3Normalise(bike.pose.position - camera.position);
    const auto countShaded = [&](float rise)
    {
        const auto corner = [&](float x, float z) {
            return BatchVertex16{bike.pose.position + Vector3{x, rise, z}, 0xFFFFFFFF};
        };
        Picture(camera, 0.8f, 0xFFFFFFFF,
                [&]
                {
                    SetWorldMatrix({});
                    BindDrawTextures({}, 0, NoCulling | NoFog | DepthWriteOnly, SHADER_GOURAUD);
                    QueueColouredTriangle({corner(-30, -30), corner(7, 0), corner(-30, 30)});
                    FlushBatch();
                    RankBikes(camera);
                    DrawShadowVolumes(camera);
                });
        return Count([](int, int green, int) { return green < 250; });
    };
    const int flat = countShaded(-0.3f);
    EXPECT_GT(flat, 1000);
    EXPECT_NEAR(countShaded(0.045f), flat, flat / 50);
    for (const char* line : {"lod/bike/shadow/quota/1 = 0", "lod/rider/shadow/quota/1 = 0"})
        ExecuteConfigLine(line);
    EXPECT_NEAR(countShaded(-0.3f), flat, flat / 4) << "in the coarse shapes of a whole field";
    for (const char* line : {"lod/bike/shadow/quota/1 = 3", "lod/rider/shadow/quota/1 = 3"})
        ExecuteConfigLine(line);
}

TEST_F(RaceBikes, TheRoadStaysDarkBelowAWheelThatIsLiftedForATick)
{
    RaceBike& bike = *Start().bikes[0];
    const auto countDark = [&]
    {
        return CountOnRoad(bike.pose.position,
                           [](const Camera& camera)
                           {
                               RankBikes(camera);
                               DrawShadowsOnGround(camera);
                           });
    };
    const int before = countDark();
    EXPECT_GT(before, 1000);
    bike.physics->body.wheels[1].onGround = false;
    EXPECT_NEAR(countDark(), before, before / 20);
    bike.physics->body.crashed = true;
    EXPECT_LT(countDark(), before / 2);
    bike.physics->body.crashed = false;
    bike.physics->body.wheels[1].contactPlane.distance += 1; // the road is far below it
    EXPECT_LT(countDark(), before / 2);
}

TEST_F(RaceBikes, TheBrakeLightTellsWhoBrakes)
{
    RaceBike& bike = *Start().bikes[0];
    const auto isLit = [](int red, int green, int blue) { return red > 180 && green < 120 && blue < 120; };
    bike.controls.Clear();
    Film(bike, {0.3f, 1, -4});
    const int dim = Count(isLit);
    for (uint8_t* const lever : {&bike.controls.brake, &bike.controls.frontBrake, &bike.controls.backBrake})
    {
        bike.controls.Clear();
        *lever = 255;
        Film(bike, {0.3f, 1, -4});
        EXPECT_GT(Count(isLit), dim + 20);
    }
}

TEST_F(RaceBikes, RidersSeeTheirHandsAndInstruments)
{
    RaceBike& bike = *Start().bikes[0];
    for (const int mode : {CameraCockpit, CameraLeaned})
    {
        Camera camera;
        camera.mode = mode;
        camera.target = &bike;
        camera.position = bike.pose.position + bike.pose.up * 1.15f - bike.pose.heading * 0.6f;
        camera.forward = bike.pose.heading;
        RenderTarget target({.width = 512, .height = 512, .mainDepth = true});
        {
            const DrawInto into(target);
            platform::Clear({.clearColour = true, .clearDepth = true, .colour = 0xFF0000FF});
            SetPerspectiveProjection(1.3f, 1, false, 0.1f, 100);
            SetCameraView(camera.position, camera.position + camera.forward, bike.pose.up);
            RankBikes(camera);
            DrawBikes(camera, SolidBikes);
        }
        Keep(target.surface);
        SavePictureAs("RaceBikes.Cockpit" + std::to_string(mode));
        EXPECT_GT(Count([](int red, int, int blue) { return blue < 200 || red > 60; }), 20000) << mode;
    }
}

TEST_F(RaceBikes, InstrumentsAreReadOnAMirroredTrack)
{
    RaceBike& bike = *Start().bikes[0];
    Camera camera;
    camera.mode = CameraCockpit;
    camera.target = &bike;
    const auto look = [&](bool isMirrored)
    {
        renderCheats[Cheat::MirrorTrack] = isMirrored;
        RenderTarget target({.width = 512, .height = 512, .mainDepth = true});
        {
            const DrawInto into(target);
            platform::Clear({.clearColour = true, .clearDepth = true});
            SetPerspectiveProjection(1, 1, isMirrored, 0.1f, 100);
            const Vector3 eyes = bike.pose.position + bike.pose.up * 1.15f - bike.pose.heading * 0.6f;
            SetCameraView(eyes, eyes + bike.pose.heading - bike.pose.up * 0.5f, bike.pose.up);
            RankBikes(camera);
            DrawBikes(camera, SolidBikes);
        }
        Keep(target.surface);
        renderCheats[Cheat::MirrorTrack] = false;
        return Pixels(0, 0, 512, 512);
    };
    bike.pose.displayRevs = 4000;
    const std::vector<uint32_t> slow = look(false);
    bike.pose.displayRevs = 8000;
    EXPECT_TRUE(look(false) != slow) << "the needle moves";

    int digits[2][2] = {}; // on the left and on the right
    for (const bool isMirrored : {false, true})
    {
        const std::vector<uint32_t> pixels = look(isMirrored);
        for (size_t i = 0; i < pixels.size(); ++i)
            digits[isMirrored][i % 512 >= 256] += (pixels[i] & 0xFFFFFF) == 0xE00000;
    }
    EXPECT_GT(digits[false][1], 2 * digits[false][0]) << "right of the needle";
    EXPECT_GT(digits[true][1], 2 * digits[true][0]);
}

/// An arrow to the left comes in from below on the right.
TEST_F(RaceBikes, ArrowsOfALessonPointIntoItsCorners)
{
    LoadTutorials();
    raceSettings.mode = GameMode::Tutorial;
    raceSettings.tutorial = 4; // with bends to both sides
    ClearGrid();
    AddAIRacers(1, 0);
    bikeGameData[0].type = BikeType::Human;
    AddGhostRacers(nullptr);
    raceSetup.track = FindTrackByName("lemans_2004");
    std::vector<EventBox>& boxes = NewInScope<Race>(tracks[size_t(raceSetup.track)])->school->world.boxes;
    LoadLessonGuides();
    std::set<int> seen;
    for (const EventBox& box : boxes)
        if (const int picture = box.picture; box.arrow && picture < 2) // 0 to the left, 1 to the right
        {
            for (EventBox& other : boxes)
                other.alpha = &other == &box ? 255 : 0;
            Camera camera;
            camera.position = box.arrow->position + Vector3{0, 2.5f, -8};
            camera.forward = {0, 0, 1};
            Picture(camera, 0.8f, 0xFF000000, [&] { DrawLessonGuides(camera); });
            int below[2] = {};
            for (int y = 300; y < 512; ++y)
                for (int x = 0; x < 512; ++x)
                    below[x >= 256] += (Pixel(x, y) & 0xFFFFFF) != 0;
            EXPECT_GT(below[1 - picture], 5 * below[picture]) << picture;
            seen.insert(picture);
        }
    EXPECT_EQ(seen.size(), 2u);
    raceSettings.mode = GameMode::QuickRace;
    raceSettings.tutorial = 0;
}

/// Its parts have tests of their own. This one notices when one of them is left out.
TEST_F(RaceBikes, TheWholeViewLivesOnWithEachTick)
{
    static uint32_t clearest; // of all names
    PrintTextHook = [](const PrintedText& text) { clearest = std::max(clearest, text.colour >> 24); };
    const VirtualPad pad;
    OpenInput();
    for (platform::Event event; platform::PollEvent(event);)
        HandleInputEvent(event);
    PlayerInputs[0].AddDevice(platform::AttachedDevices().back().id);
    lastUsedDevice = platform::DeviceKind::Pad;
    playerGameData[0].displayAINames.SetValidated(true);
    Race& race = StartView(2);
    const Camera& camera = cameras[0];
    EXPECT_EQ(camera.mode, CameraGrid);
    int hardest = 0, ticksWithHost = 0;
    while (race.clock < 60)
    {
        PollInput();
        PlayerInputs[0].throttle = 255;
        race.Advance();
        UpdateView();
        race.FinishTick();
        hardest = std::max(hardest, pad.motors.second);
        ticksWithHost += FindGridHost(camera).has_value();

        const BikePose& own = race.bikes[0]->pose;
        race.bikes[1]->pose.position = own.position + own.heading * 20 + race.bikes[0]->Side() * 5;
        SetPerspectiveProjection(camera.fov, 1, false, 0.1f, 1000);
        SetCameraView(camera.position, camera.position + camera.forward, camera.up);
        RankBikes(camera);
        DrawRaceNames(camera);
    }
    EXPECT_GT(hardest, 2000);
    EXPECT_GT(ticksWithHost, 100);
    EXPECT_FALSE(FindGridHost(camera)) << "she would stand on the road";
    EXPECT_EQ(clearest, 255u);
    PrintTextHook = nullptr;
    PlayerInputs[0].Clear();
    playerGameData[0].displayAINames.SetValidated(false);
}

/// All views are drawn before the first one gets what lies on its lens.
TEST_F(RaceBikes, OnASharedScreenEachViewNamesTheRidersInIt)
{
    static int printed;
    PrintTextHook = [](const PrintedText&) { ++printed; };
    viewCount = 2;
    Race& race = StartView(2);
    const BikePose& own = race.bikes[0]->pose;
    race.bikes[1]->pose.position = own.position + own.heading * 20 + race.bikes[0]->Side() * 5;
    for (Camera& camera : cameras)
    {
        playerGameData[size_t(camera.viewIndex)].displayAINames.SetValidated(true);
        camera.target = race.bikes[0].get();
        camera.SetMode(camera.viewIndex == 0 ? CameraChase : CameraRear);
    }
    UpdateCameras();
    UpdateRaceNames();
    int names[2];
    Draw(
        [&]
        {
            for (Camera& camera : cameras)
                DrawView(camera);
            for (const Camera& camera : cameras)
            {
                printed = 0;
                DrawLens(camera);
                names[camera.viewIndex] = printed;
            }
        });
    EXPECT_EQ(names[0], 1);
    EXPECT_EQ(names[1], 0) << "he looks back";
    viewCount = 1;
    for (PlayerGameData& options : playerGameData)
        options.displayAINames.SetValidated(false);
    PrintTextHook = nullptr;
}

TEST_F(RaceBikes, SpeedAndChangesOfViewBlurThePicture)
{
    RaceBike& bike = *StartView(1).bikes[0];
    Camera& camera = cameras[0];
    camera.SetMode(CameraChase);
    const auto blurAfter = [&](int ticks)
    {
        for (; ticks > 0; --ticks)
            UpdateCameras();
        int blur = 0;
        Draw(
            [&]
            {
                DrawView(camera);
                blur = GetViewPassRecords().back().blur;
            });
        return blur;
    };
    bike.pose.frameMove = {};
    camera.blurFloor = 255; // as with each change
    EXPECT_GT(blurAfter(1), 100);
    EXPECT_EQ(blurAfter(20), 0);
    bike.pose.frameMove = bike.pose.heading * 1.3f; // 280 km/h
    EXPECT_GT(blurAfter(1), 0);
}

TEST_F(RaceBikes, ALogoHidesACut)
{
    LoadLogoOverlayMesh();
    Race& race = Start();
    for (const bool isActive : {false, true})
    {
        race.wipe = {isActive, 0.5f};
        Draw(
            []
            {
                platform::Clear({.clearColour = true, .colour = 0xFFFFFFFF});
                DrawSharedLogoWipe();
            });
        EXPECT_COLOUR(1, 1, isActive ? 0 : 0xFFFFFF);
    }
}

TEST_F(RaceBikes, NamesShowWhileRidersRide)
{
    static int printed;
    PrintTextHook = [](const PrintedText&) { ++printed; };
    Race& race = Start();
    Film(*race.bikes[0], {0, 1, 5});
    playerGameData[0].displayAINames.SetValidated(true);
    Camera camera;
    const auto countNames = [&]
    {
        printed = 0;
        UpdateViewCache(0, camera.mode, camera.position);
        DrawRaceNames(camera);
        return printed;
    };
    camera.position = race.bikes[0]->pose.position + race.bikes[0]->pose.heading * 5;
    countNames();
    EXPECT_EQ(countNames(), 1);
    BikeEntry::Rider& rider = race.bikes[0]->entry.rider;
    playerGameData[0].displayHumanNames.SetValidated(false);
    rider = BikeEntry::Rider::HumanNet;
    EXPECT_EQ(countNames(), 0) << "only those of computer riders";
    rider = BikeEntry::Rider::Computer;
    playerGameData[0].displayHumanNames.SetValidated(true);
    PlayerProfile& onlyPlayer = GetPlayerProfile(1); // with a pad
    onlyPlayer.signedIn = true;
    EXPECT_EQ(countNames(), 0) << "he wants none";
    onlyPlayer.Reset();
    camera.target = race.bikes[0].get();
    EXPECT_EQ(countNames(), 0) << "his own";
    camera.target = nullptr;
    countNames();
    race.isPaused = true;
    EXPECT_EQ(countNames(), 0);
    race.isPaused = false;
    race.replay.isPlaying = true;
    EXPECT_EQ(countNames(), 0);
    race.replay.isPlaying = false;
    EXPECT_EQ(countNames(), 1);
    race.End();
    EXPECT_EQ(countNames(), 0);
    playerGameData[0].displayAINames.SetValidated(false);
    PrintTextHook = nullptr;
}

/// They neither lead to the place where a fallen bike stands up again, nor lie there when a replay begins.
TEST_F(RaceBikes, MarksStayWhereSomebodyRode)
{
    Race& race = Start();
    RaceBike& bike = *race.bikes[0];
    raceSettings.weather = Weather::Rainy;
    LoadSkidMarks();
    LoadWaterTrails();
    const auto trails = [](const Camera&) { DrawWaterTrails(GetEffectSources()); };
    const auto ride = [&](int ticks)
    {
        for (int i = 0; i < ticks; ++i)
        {
            race.Advance();
            bike.physics->body.wheels[1].lock = 1;
            const EffectSources& sources = GatherEffectSources();
            UpdateSkidMarks(sources);
            UpdateWaterTrails(sources);
            race.FinishTick();
            if (i % 8 == 0)
                CountOnRoad(bike.pose.position, trails); // whoever is seen has one
        }
    };
    while (race.start.step < StartStep::Racing)
        ride(1);
    ride(240);
    const Vector3 place = bike.pose.position;
    EXPECT_GT(CountOnRoad(place, DrawSkidMarks), 100);
    EXPECT_GT(CountOnRoad(place, trails), 100);

    bike.restartPoint = race.track.points[size_t(race.track.PointAt(bike.cursor.point + 12))].position;
    bike.wantsRecovery = true;
    bike.RecoverToTrack();
    ride(8);
    EXPECT_GT(Vec3Length(bike.pose.position - place), 40);
    const Vector3 halfWay = (place + bike.pose.position) * 0.5f;
    EXPECT_EQ(CountOnRoad(halfWay, DrawSkidMarks), 0);
    EXPECT_EQ(CountOnRoad(halfWay, trails), 0);

    ASSERT_TRUE(race.replay.Watch(race));
    race.replay.PrepareTick(race);
    ride(1);
    EXPECT_GT(Vec3Length(bike.pose.position - place), 30);
    EXPECT_EQ(CountOnRoad(place, DrawSkidMarks), 0);
    for (int i = 0; i < 8; ++i)
        ride(1);
    EXPECT_EQ(CountOnRoad(place, trails), 0);
    raceSettings.weather = Weather::Sunny;
}
