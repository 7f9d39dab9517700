// What a spectator expects of every camera, over a lap on the game's own circuits.

#include "core/GameState.h"
#include "core/Heap.h"
#include "gamedata/Settings.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "physics/CollisionMesh.h"
#include "platform/Window.h"
#include "race/WholeRace.h"
#include "race/track/StartPlacement.h"
#include "render/SceneSettings.h"
#include "ui/Screen.h"
#include "view/bikes/BikeRanks.h"
#include "view/cameras/Camera.h"
#include "view/cameras/CameraSets.h"
#include "view/cameras/CameraSettings.h"
#include "view/cameras/FilmedBike.h"
#include "view/cameras/PlayerViews.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <map>
#include <set>
#include <utility>

struct Cameras : testing::Test
{
    static void SetUpTestSuite()
    {
        LoadGame(std::filesystem::absolute(std::getenv("BUILD_DIR")));
        LoadTweakFile("exe|tarvex_pc.cfg");
    }
    Cameras() { BeginHeapScope(GetGlobalHeap()); }
    ~Cameras() override
    {
        EndHeapScope(GetGlobalHeap());
        race.reset();
        viewCount = 1;
        cameraSettings.automatic.bike.SetValidated(false);
    }

    void StartRace(const char* track, int bikes, int player = -1)
    {
        race.reset(); // one at a time
        race = MakeRace({.track = track, .bikes = bikes, .player = player});
        CreateRaceCameras();
        ResetViews();
        while (race->start.step < StartStep::Racing)
            Tick(*race);
    }

    std::unique_ptr<Race> race;
};

/// What was seen of a bike over some laps.
struct Film
{
    int ticks = 0, unseen = 0, hidden = 0;
    int sunk = 0;        ///< the edge of the road hid the wheels, or the land beside it
    int pierced = 0;     ///< the eye went through a wall
    float lowest = 1e9f; ///< the eye above the ground, metres
    float longestStep = 0,
          widestTurn = 0; ///< between two ticks of one shot: metres more than the bike moved, and radians
    int shortestShot = 1 << 30, shot = 0; ///< ticks

    void Note(const Camera& camera, const Camera& before)
    {
        const FilmedBike bike(*camera.target);
        const Vector3 way = bike.Middle() - camera.position,
                      side = Vec3Normalise(Cross(camera.up, camera.forward));
        const float ahead = Dot(way, camera.forward), aside = Dot(way, side),
                    up = Dot(way, Cross(camera.forward, side));
        const float half = std::tan(camera.fov / 2) * ahead;
        ++ticks;
        unseen += ahead <= 0 || std::fabs(up) > half || std::fabs(aside) > half * 16 / 9;
        hidden += SegmentHitsWorld(bike.Middle() + Vector3{0, 0.5f, 0}, camera.position).has_value();
        const auto land = SegmentHitsWorld(camera.position, bike.position + Vector3{0, 0.3f, 0});
        sunk += land && land->plane.normal.y > 0.8f;
        if (const auto ground =
                SegmentHitsWorld(camera.position + Vector3{0, 0.4f, 0}, camera.position - Vector3{0, 100, 0}))
            lowest = std::min(lowest, camera.position.y - ground->point.y);

        const float step = Vec3Length(camera.position - before.position);
        ++shot;
        if (camera.positionDelta == Vector3{} && camera.forwardDelta == Vector3{} && step > 0.01f)
        {
            if (ticks > shot) // the first one began before the film
                shortestShot = std::min(shortestShot, shot);
            shot = 0;
            return;
        }
        if (ticks == 1)
            return;
        pierced += SegmentHitsWorld(before.position, camera.position).has_value();
        longestStep = std::max(longestStep, step - bike.speed);
        widestTurn = std::max(widestTurn, Vec3Length(camera.forward - before.forward));
    }
};

enum Wish : int
{
    SeesBike = 1,
    NothingBetween = 2 ///< neither ground nor walls
};
struct ModeRow
{
    int mode, wishes;
    float lowest, longestStep, widestTurn;
};

TEST_F(Cameras, EveryModeFilmsLaps)
{
    constexpr int clear = SeesBike | NothingBetween;
    constexpr ModeRow rows[] = {
        {CameraChaseNear, clear, 1, 0.2f, 0.1f},    {CameraChase, clear, 1, 0.2f, 0.1f},
        {CameraChaseFar, clear, 1.5f, 0.2f, 0.1f},  {CameraCockpit, 0, 0.2f, 0.2f, 0.15f},
        {CameraLeaned, 0, 0.2f, 0.2f, 0.15f},       {CameraCrash, NothingBetween, 0.1f, 0.5f, 0.2f},
        {CameraTrackside, clear, 1, 0.1f, 0.2f},    {CameraHelicopter, clear, 8, 1.1f, 0.1f},
        {CameraTolm, clear, 0.3f, 0.3f, 0.2f},      {CameraRear, clear, 1, 0.2f, 0.1f},
        {CameraMounted1, clear, 0.2f, 0.2f, 0.15f}, {CameraMounted2, clear, 0.2f, 0.2f, 0.15f},
        {CameraMounted3, clear, 0.2f, 0.3f, 0.2f},  {CameraMounted4, clear, 0.2f, 0.3f, 0.2f},
        {CameraMounted5, clear, 0.2f, 0.2f, 0.15f}, {CameraMounted6, clear, 0.2f, 0.2f, 0.15f},
        {CameraFrontWheel, 0, 0.1f, 0.2f, 0.15f},   {CameraRearWheel, 0, 0.1f, 0.2f, 0.15f},
        {CameraOrvel, 0, 1, 0.01f, 0.01f},          {CameraOrbit, SeesBike, 0.2f, 0.2f, 0.15f}};
    for (const char* track : {"lemans_2004", "tokyoex_2004"})
    {
        StartRace(track, 6);
        cameras.assign(std::size(rows), {});
        std::array<Film, std::size(rows)> films;
        int startShots = 0;
        for (size_t i = 0; i < std::size(rows); ++i)
        {
            cameras[i].target = race->order[0];
            cameras[i].SetMode(rows[i].mode);
        }
        while (race->bikes[0]->cursor.highestLap < 3 && race->ticks < 60 * 400)
        {
            const std::vector<Camera> before = cameras;
            race->Advance();
            for (size_t i = 0; i < std::size(rows); ++i)
                cameras[i].requestedMode = rows[i].mode; // some change by themselves
            UpdateCameras();
            for (size_t i = 0; i < std::size(rows); ++i)
                films[i].Note(cameras[i], before[i]);
            startShots += race->clock > 60 * 60 && cameras[0].trackNode == 0;
            race->FinishTick();
        }
        EXPECT_EQ(startShots, 0) << "the first camera beside the track is for the start";
        for (size_t i = 0; i < std::size(rows); ++i)
        {
            const ModeRow& row = rows[i];
            const Film& film = films[i];
            SCOPED_TRACE(std::string(track) + ", mode " + std::to_string(row.mode));
            EXPECT_LT(film.unseen, row.wishes & SeesBike ? film.ticks / 50 : film.ticks + 1);
            EXPECT_LE(film.hidden, row.wishes & NothingBetween ? film.ticks / 200 : film.ticks);
            EXPECT_LE(film.sunk, row.wishes & SeesBike ? film.ticks / 200 : film.ticks);
            EXPECT_EQ(film.pierced, 0);
            EXPECT_GT(film.lowest, row.lowest);
            EXPECT_LT(film.longestStep, row.longestStep);
            EXPECT_LT(film.widestTurn, row.widestTurn);
            if (row.mode == CameraOrvel)
                continue; // its shots change for all views at once, whenever they began
            EXPECT_GT(film.shortestShot, 60) << "nobody follows cuts that are so fast"; // falls cut as well
        }
        cameras.clear();
    }
}

/// Ten seconds before the start everybody sees his own bike, from one place after another.
TEST_F(Cameras, TheGridIsShownBeforeTheStart)
{
    for (const char* track : {"lemans_2004", "tokyoex_2004"})
        for (int player = 0; player < 20; player += 3)
        {
            SCOPED_TRACE(std::string(track) + ", bike " + std::to_string(player));
            race.reset();
            race = MakeRace({.track = track, .bikes = 20, .player = player});
            CreateRaceCameras();
            ResetViews();
            Film film;
            std::map<StartStep, float> ways; // of the camera
            for (int i = 0; i < 60 * 60 && race->start.step < StartStep::Lights; ++i)
            {
                const Camera before = cameras[0];
                race->Advance();
                UpdateCameras();
                race->FinishTick();
                ASSERT_EQ(cameras[0].mode, CameraGrid);
                ways[cameras[0].grid.step] += Vec3Length(cameras[0].positionDelta);
                film.Note(cameras[0], before);
            }
            EXPECT_EQ(cameras[0].target->index, player);
            EXPECT_GE(ways.size(), 2u);
            for (const auto& [step, way] : ways)
                EXPECT_GT(way, 0.5f) << "the picture stands still in step " << int(step);
            EXPECT_LT(film.unseen, film.ticks / 12) << film.ticks;
            EXPECT_GT(film.lowest, 0.2f);
            EXPECT_LT(film.longestStep, 0.15f);
            EXPECT_LT(film.widestTurn, 0.05f);
        }
}

TEST_F(Cameras, KeysFlyTheFreeCamera)
{
    StartRace("lemans_2004", 1);
    const auto hold = [](std::initializer_list<int> keys, bool down)
    {
        for (const int key : keys)
            HandleInputEvent({.kind = platform::Event::Kind::Key, .down = down, .key = key});
    };
    constexpr int a = 4, control = 224, shift = 225; // usage codes
    cameraSettings.debug.isFree = true;
    cameras[0].SetMode(CameraFree);
    UpdatePausedCameras();
    const Vector3 start = cameras[0].WithFreeEye(true).position;
    EXPECT_EQ(start, cameras[0].position);

    hold({a, control, shift}, true);
    UpdatePausedCameras();
    hold({a, control, shift}, false);
    const Camera there = cameras[0].WithFreeEye(true);
    EXPECT_NEAR(Dot(there.position - start, there.forward), 7.2f, 1e-3f);

    cameras[0].requestedMode = CameraChase;
    UpdatePausedCameras();
    EXPECT_FALSE(cameraSettings.debug.isFree) << "any other view switches it off";
}

/// Whoever stands up again with his back to a wall must see more than his own back, and not through a fence on it.
TEST_F(Cameras, WallsLeaveRoomBehindABike)
{
    for (const auto& [track, hasFences] : {std::pair("lemans_2004", false), std::pair("tokyoex_2004", true)})
    {
        StartRace(track, 1);
        RaceBike& bike = *race->bikes[0];
        for (const TrackSplinePoint& point : race->track.points)
            for (const float side : {-1.0f, 1.0f})
            {
                const Vector3 aside = Vec3Normalise(Cross({0, 1, 0}, point.direction)) * side,
                              road = point.position + Vector3{0, 0.5f, 0};
                const auto wall = SegmentHitsWorld(road, road + aside * 60);
                if (!wall)
                    continue;
                const Vector3 place = wall->point - aside * 0.8f;
                const auto ground = SegmentHitsWorld(place + Vector3{0, 1, 0}, place - Vector3{0, 5, 0});
                if (!ground)
                    continue;
                bike.cursor.Locate(race->track, ground->point, false);
                bike.pose.position = ground->point;
                bike.pose.up = bike.pose.heading = {};
                bike.RecoverToTrack();
                for (const int mode : {CameraChaseNear, CameraChase, CameraChaseFar})
                {
                    cameras[0].SetMode(mode);
                    UpdateCameras();
                    const Vector3 middle = FilmedBike(bike).Middle(), way = middle - cameras[0].position;
                    ASSERT_GT(Vec3Length(way), 2) << track << " at " << place.x << ", " << place.z;
                    ASSERT_GT(Dot(Vec3Normalise(way), cameras[0].forward), std::cos(cameras[0].fov / 2));
                    const Vector3& eye = cameras[0].position;
                    ASSERT_FALSE(SegmentHitsWorld(middle + Vector3{0, 0.5f, 0}, eye));
                    const float low = wall->point.y;
                    ASSERT_FALSE(hasFences &&
                                 SegmentHitsWorld({middle.x, low, middle.z}, {eye.x, low, eye.z}));
                }
            }
    }
}

TEST_F(Cameras, RidersInTheLensDoNotHideTheRoad)
{
    StartRace("lemans_2004", 3);
    Camera& camera = cameras[0];
    RaceBike& follower = *race->bikes[camera.target->index == 1 ? 2 : 1];
    camera.SetMode(CameraChase);
    UpdateCameras();
    const auto fadeAt = [&](const Vector3& place)
    {
        follower.pose.position = place;
        RankBikes(camera);
        return GetLensFade(follower);
    };
    const Vector3 below{0, -1, 0};
    EXPECT_GT(fadeAt(camera.position + below), 200);
    EXPECT_EQ(fadeAt(camera.position + below + camera.forward * 6), 0);
    EXPECT_EQ(GetLensFade(*camera.target), 0);
    camera.mode = CameraTrackside;
    EXPECT_GT(fadeAt(camera.position + below), 200);
    camera.mode = CameraCockpit; // a rider sees who is beside him
    EXPECT_EQ(fadeAt(camera.position + below), 0);
}

/// Spray on the lens also shows as haze. Without drops there is neither.
TEST_F(Cameras, SprayReachesOnlyALensWithDrops)
{
    StartRace("lemans_2004", 12);
    raceSettings.weather = Weather::Rainy;
    Camera& camera = cameras[0];
    camera.SetMode(CameraChase);
    const auto wettest = [&](bool drops)
    {
        scene.dropletsDraw = drops;
        float most = camera.spray = 0;
        for (int i = 0; i < 600; ++i)
        {
            Tick(*race);
            camera.target = race->order.back();
            UpdateCameras();
            most = std::max(most, camera.spray);
        }
        return most;
    };
    EXPECT_EQ(wettest(false), 0);
    EXPECT_GT(wettest(true), 0.5f);
}

/// Where the picture shows a place: aside and up from its middle, 1 at its upper edge, and half its height there in metres.
static Vector3 InPicture(const Camera& camera, const Vector3& place)
{
    const Vector3 way = place - camera.position, side = Vec3Normalise(Cross(camera.up, camera.forward));
    const float half = Dot(way, camera.forward) * std::tan(camera.fov / 2);
    return {Dot(way, side) / half, Dot(way, Cross(camera.forward, side)) / half, half};
}

/// Its cameras film from closer than they stand, in among the others.
TEST_F(Cameras, TelevisionLooksOverOthersAtItsTarget)
{
    for (const char* track : {"lemans_2004", "tokyoex_2004"})
    {
        StartRace(track, 20);
        cameras.assign(race->bikes.size(), {});
        for (size_t i = 0; i < cameras.size(); ++i)
        {
            cameras[i].target = race->bikes[i].get();
            cameras[i].SetMode(CameraTolm);
        }
        int pictures = 0, filled = 0;
        float farthestHop = 0;
        std::vector<float> heights(cameras.size());
        for (int tick = 0; tick < 60 * 60; ++tick)
        {
            race->Advance();
            UpdateCameras();
            for (size_t i = 0; i < cameras.size(); ++i)
            {
                const Camera& camera = cameras[i];
                for (const auto& bike : race->bikes)
                {
                    const Vector3 head = InPicture(camera, bike->pose.position + Vector3{0, 1.2f, 0});
                    filled += bike.get() != camera.target && head.z > 0.1f && head.z < 1 &&
                              std::hypot(head.x, head.y) < 0.7f;
                }
                ++pictures;
                const float height = InPicture(camera, FilmedBike(*camera.target).Middle()).y,
                            before = std::exchange(heights[i], height);
                if (camera.positionDelta != Vector3{})
                    farthestHop = std::max(farthestHop, std::fabs(height - before));
            }
            race->FinishTick();
        }
        EXPECT_LT(filled, pictures / 100) << track;
        EXPECT_LT(farthestHop, 0.1f) << track << ": whoever rushes past a camera shakes it a little";
        cameras.clear();
    }
}

/// It steps closer instead of zooming in.
TEST_F(Cameras, TelevisionShowsItsTargetAsLargeInAWiderView)
{
    StartRace("lemans_2004", 1);
    FloatTweakVariable& least = MinTolmFov(race->track.data.index);
    Camera views[2];
    for (Camera& view : views)
    {
        view.target = race->bikes[0].get();
        view.SetMode(CameraTolm);
    }
    constexpr int ticks = 60 * 90;
    int alike = 0, wider = 0;
    for (int tick = 0; tick < ticks; ++tick)
    {
        Tick(*race);
        float halfHeights[2];
        for (const int i : {0, 1})
        {
            least.SetClamped(i == 0 ? 0 : 0.4f);
            views[i].Update(false);
            halfHeights[i] = InPicture(views[i], views[i].focus).z;
        }
        alike += std::fabs(halfHeights[1] / halfHeights[0] - 1) < 0.2f;
        wider += views[1].fov > views[0].fov + 0.05f;
    }
    ResetTolmMinFov();
    EXPECT_GT(wider, ticks / 4);
    EXPECT_GT(alike, ticks * 9 / 10);
}

TEST_F(Cameras, ChangesAreCuts)
{
    StartRace("lemans_2004", 3);
    for (int i = 0; i < 600; ++i)
    {
        race->Advance();
        UpdateCameras();
        race->FinishTick();
    }
    Camera& camera = cameras[0];
    for (int mode = 0; mode < CameraGrid; ++mode)
    {
        camera.requestedMode = mode;
        UpdateCameras();
        EXPECT_EQ(camera.positionDelta, Vector3{}) << mode;
        const Vector3 there = camera.position;
        race->Advance();
        camera.requestedMode = mode;
        UpdateCameras();
        EXPECT_LT(Vec3Length(camera.position - there), 4) << "mode " << mode << " glides to its place";
    }
    camera.mode = CameraChase;
    camera.pendingTarget = race->bikes[2].get();
    UpdateCameras();
    EXPECT_EQ(camera.target, race->bikes[2].get());
    EXPECT_EQ(camera.positionDelta, Vector3{});
}

/// Its cameras don't see the pit lane. The next rider may be at the same one.
TEST_F(Cameras, TelevisionReturnsAfterARiderInThePitLane)
{
    StartRace("lemans_2004", 3);
    Camera& camera = cameras[0];
    for (int i = 0; i < 600; ++i)
        Tick(*race);
    camera.SetMode(CameraTolm);
    UpdateCameras();
    camera.target->inPitLane = true;
    UpdateCameras();
    EXPECT_EQ(camera.mode, CameraChaseNear);
    camera.pendingTarget = race->bikes[2].get();
    UpdateCameras();
    EXPECT_EQ(camera.mode, CameraTolm);
}

TEST_F(Cameras, TelevisionStaysWithARiderForAWhile)
{
    StartRace("lemans_2004", 6);
    Camera& camera = cameras[0];
    camera.SetMode(CameraTolm);
    cameraSettings.automatic.bike.SetValidated(true);
    constexpr int aWhile = 300; // ticks, in which several cameras may take turns
    int changes = 0;
    for (int tick = 0, last = 0; tick < 60 * 120; ++tick)
    {
        const RaceBike& before = *camera.target;
        race->Advance();
        UpdateCameras();
        race->FinishTick();
        if (camera.target == &before)
            continue;
        EXPECT_TRUE(changes == 0 || tick - last > aWhile || before.pose.crashTimer > 0) << tick - last;
        last = tick;
        ++changes;
    }
    EXPECT_GT(changes, 1);
}

TEST_F(Cameras, ThePlayersButtonsChooseTheView)
{
    StartRace("lemans_2004", 3, 1);
    const auto hold = [&](uint32_t button)
    {
        for (int i = 0; i < 3; ++i)
        {
            PlayerInputs[0].buttons = button;
            PlayerInputs[0].UpdateEdges(false);
            race->Advance();
            ChooseViews();
            UpdateCameras();
            race->FinishTick();
        }
        return cameras[0].mode;
    };
    hold(0);
    for (const auto& [next, back] : {std::pair{CameraChase, CameraRear},
                                     {CameraChaseFar, CameraRear},
                                     {CameraCockpit, CameraRearWheel},
                                     {CameraLeaned, CameraRearWheel}})
    {
        EXPECT_EQ(hold(ButtonView), next);
        EXPECT_EQ(int(playerGameData[0].cameraType), next) << "for the next race";
        EXPECT_EQ(hold(ButtonGlanceBack), back);
        EXPECT_LT(Dot(cameras[0].forward, cameras[0].target->pose.heading), 0);
        EXPECT_EQ(hold(0), next) << "back from the glance";
    }

    const RaceBike& own = *cameras[0].target;
    hold(ButtonGlanceBack);
    own.physics->body.StartCrash(CrashKind::Slide);
    for (int i = 0; i < 200 && cameras[0].mode != CameraCrash; ++i)
        hold(ButtonGlanceBack);
    for (const bool watches : {true, false})
    {
        race->replay.isPlaying = watches;
        ChooseViews();
    }
    for (int i = 0; i < 400 && own.pose.crashTimer > 0; ++i)
        hold(0);
    EXPECT_EQ(hold(0), CameraLeaned) << "back from the fall and its replay";
    PlayerInputs[0].Clear();
}

TEST_F(Cameras, PlayersLeaveTheGridViewToQualifyToo)
{
    StartRace("lemans_2004", 3, 1);
    for (const Scoring scoring : {Scoring::Championship, Scoring::Qualify})
    {
        raceSettings.scoring = scoring;
        ResetViews();
        ChooseViews();
        EXPECT_EQ(cameras[0].mode, int(playerGameData[0].cameraType));
    }
    raceSettings.scoring = Scoring::Championship;

    race->bikes[1]->data.playerNumber.SetClamped(1);
    playerGameData[1].cameraType.SetClamped(CameraCockpit);
    ResetViews();
    ChooseViews();
    EXPECT_EQ(cameras[0].mode, CameraCockpit) << "each player has a view of his own";
}

/// Until the session gives it to him, the computer rides it, perhaps on another machine.
TEST_F(Cameras, LateJoinersSeeTheirOwnBikeOnceTheyHaveIt)
{
    StartRace("lemans_2004", 3, 1);
    race->isShared = true;
    RaceBike& own = *race->bikes[1];
    own.entry.rider = BikeEntry::Rider::ComputerNet;
    ResetViews();
    ChooseViews();
    own.entry.rider = BikeEntry::Rider::Human;
    ChooseViews();
    EXPECT_EQ(cameras[0].target, &own);
    EXPECT_EQ(cameras[0].mode, int(playerGameData[0].cameraType));
    EXPECT_FALSE(cameraSettings.automatic.bike) << "television would go on to others";
}

TEST_F(Cameras, ARaceThatStartsAgainGivesPlayersTheirOwnBikes)
{
    StartRace("lemans_2004", 3, 1);
    cameras[0].pendingTarget = race->bikes[2].get(); // as the end of a race does
    UpdateCameras();
    ResetViews();
    EXPECT_EQ(cameras[0].target, race->bikes[1].get());
}

/// Television chooses whom to follow only when nobody rode at this machine.
TEST_F(Cameras, AReplayStaysWithThePlayer)
{
    struct Case
    {
        const char* name;
        int player;
        bool isSaved;
    };
    for (const auto& [name, player, isSaved] :
         {Case{"this race", 2, false}, {"a saved race", 2, true}, {"a saved race of others", -1, true}})
    {
        StartRace("lemans_2004", 4, player);
        RaceBike& own = *race->bikes[2];
        const RaceBike& exciting = *race->bikes[3];
        if (isSaved)
        {
            own.data.playerNumber.SetClamped(-1); // files don't say who sits here
            ResetViews();
        }
        else
        {
            ChooseViews();
            cameras[0].target = race->bikes[0].get(); // as the end of a race does
        }
        own.controls.throttle = 255; // past the first cameras
        race->replay.isPlaying = true;
        race->replay.target = exciting.index;
        for (int i = 0; i < 60 * 15; ++i)
        {
            Tick(*race);
            ChooseViews();
            UpdateCameras();
        }
        race->replay.isPlaying = false;
        EXPECT_EQ(cameras[0].target, player < 0 ? &exciting : &own) << name;
        ChooseViews();
        if (!isSaved)
        {
            EXPECT_EQ(cameras[0].target, race->bikes[0].get()) << "as before the replay";
        }
    }
}

TEST_F(Cameras, WhoeverWatchesThoseWhoFinishedChoosesTheView)
{
    StartRace("lemans_2004", 3, 1);
    ChooseViews();
    RaceBike* const own = race->FindPlayer(0);
    own->laps = -1;
    firstCameraAlone = true;
    cameras[0].requestedMode = CameraHelicopter;
    for (int i = 0; i < 3; ++i)
    {
        UpdateCameras();
        Tick(*race);
        ChooseViews();
    }
    EXPECT_EQ(cameras[0].mode, CameraHelicopter);
    EXPECT_EQ(cameras[0].target, own);

    cameras[0].pendingTarget = race->bikes[0].get();
    cameras[0].requestedMode = CameraMounted2;
    for (int i = 0; i < 150; ++i)
    {
        UpdateCameras();
        Tick(*race);
        ChooseViews();
    }
    EXPECT_EQ(cameras[0].mode, CameraMounted2) << "others are still racing";
}

/// The computer, which rides on for a player, falls too. A fall across the line comes to an end as well.
TEST_F(Cameras, FallsBehindTheFinishAreFilmedFromTheRoad)
{
    StartRace("lemans_2004", 3, 1);
    RaceBike& own = *race->FindPlayer(0);
    const auto watch = [&](auto until)
    {
        for (int i = 0; i < 60 * 15 && !until(); ++i)
        {
            race->Advance();
            ChooseViews();
            UpdateCameras();
            race->FinishTick();
        }
        return cameras[0].mode;
    };
    const auto isDown = [&] { return own.pose.crashTimer > 60; };
    const auto showsFinish = [&] { return cameras[0].mode == CameraMounted1; };
    for (const bool isOverLine : {false, true})
    {
        own.laps = isOverLine ? 3 : -1;
        watch([] { return false; });
        own.physics->body.StartCrash(CrashKind::Slide);
        EXPECT_EQ(watch(isDown), CameraCrash) << isOverLine;
        own.laps = -1;
        EXPECT_EQ(watch(showsFinish), CameraMounted1) << isOverLine;
        EXPECT_EQ(own.pose.crashTimer, 0);
    }
    own.entry.rider = BikeEntry::Rider::HumanNet; // as others in a session see him
    own.physics->body.StartCrash(CrashKind::Slide);
    EXPECT_EQ(watch(isDown), CameraCrash);
    EXPECT_EQ(watch(showsFinish), CameraMounted1);
    EXPECT_EQ(own.pose.crashTimer, 0);
}

TEST_F(Cameras, AFallIsFilmedWithASteadyHand)
{
    StartRace("lemans_2004", 2);
    Camera& camera = cameras[0];
    const GPBike& body = camera.target->physics->body;
    while (body.speed < 72)
        Tick(*race);
    camera.target->physics->body.RequestCrash(CrashKind::Hit);
    for (int i = 0; i < 300; ++i)
    {
        race->Advance();
        camera.requestedMode = CameraCrash;
        UpdateCameras();
        race->FinishTick();
        const Vector3 way = Vec3Normalise(camera.focus - camera.position);
        EXPECT_LT(Vec3Length(way - camera.forward), 0.5f * std::tan(camera.fov / 2)) << "out of the picture";
        if (!camera.crash.onBike)
        {
            EXPECT_LT(std::fabs(InPicture(camera, camera.target->rider->Hips()).x), 0.6f)
                << "behind the rider";
        }
        if (Vec3Length(camera.target->pose.frameMove) < 0.02f)
        {
            EXPECT_LT(Vec3Length(camera.forwardDelta), 0.01f) << "trembles although the bike lies still";
        }
    }
}

/// It films a fall beside a fence from this side, but it doesn't leap there.
TEST_F(Cameras, TelevisionFilmsFallsWithoutAJump)
{
    for (const char* track : {"lemans_2004", "tokyoex_2004"})
    {
        StartRace(track, 12);
        cameras.assign(race->bikes.size(), {});
        for (size_t i = 0; i < cameras.size(); ++i)
        {
            cameras[i].target = race->bikes[i].get();
            cameras[i].SetMode(CameraTolm);
        }
        float longestStep = 0;
        for (int tick = 1; tick < 60 * 240; ++tick)
        {
            race->Advance();
            UpdateCameras();
            for (const Camera& camera : cameras)
            {
                longestStep = std::max(longestStep, Vec3Length(camera.positionDelta));
                if (tick % 900 == 0)
                    camera.target->physics->body.RequestCrash(CrashKind::Slide);
            }
            race->FinishTick();
        }
        EXPECT_LT(longestStep, 2) << track;
        cameras.clear();
    }
}

/// Nor does it when its view widens until it need not step closer any more.
TEST_F(Cameras, TelevisionGlidesBackBehindAFence)
{
    StartRace("tokyoex_2004", 1);
    RaceBike& bike = *race->bikes[0];
    GPBike& body = bike.physics->body;
    const TrackSplinePoint& road = race->track.points[549];
    const Vector3 way = Vec3Normalise(Cross(road.direction, {0, 1, 0}));
    PlaceBike(bike, {race->track.Ground(road.position + way * (road.rightEdge - 1)), way, {0, 1, 0}});
    body.SetMomenta(way * (body.mass * 8), {});
    body.StartCrash(CrashKind::Slide);
    Camera& camera = cameras[0];
    const auto film = [&](int ticks)
    {
        for (; ticks > 0; --ticks)
        {
            race->Advance();
            camera.requestedMode = CameraTolm;
            UpdateCameras();
            race->FinishTick();
        }
    };
    film(120);
    ASSERT_GT(Vec3Length(camera.track.shove), 2);
    MinTolmFov(race->track.data.index).SetClamped(camera.track.baseFov - 0.01f);
    film(1);
    EXPECT_LT(Vec3Length(camera.positionDelta), 1);
}

/// The first moments, before the view changes.
TEST_F(Cameras, AFallAtFullSpeedStaysInThePicture)
{
    StartRace("lemans_2004", 8);
    cameras.assign(race->bikes.size(), {});
    for (size_t i = 0; i < cameras.size(); ++i)
    {
        cameras[i].target = race->bikes[i].get();
        cameras[i].SetMode(CameraChase);
    }
    std::set<const Camera*> falls;
    for (int tick = 0; tick < 60 * 60; ++tick)
    {
        race->Advance();
        UpdateCameras();
        for (const Camera& camera : cameras)
        {
            if (GPBike& body = camera.target->physics->body; body.speed > 74 && falls.insert(&camera).second)
                body.RequestCrash(CrashKind::Hit);
            if (const int ticks = camera.target->pose.crashTimer; ticks > 0 && ticks < 25)
            {
                const Vector3 rider = InPicture(camera, camera.target->rider->Hips());
                EXPECT_GT(rider.z, 0) << ticks;
                EXPECT_LT(std::hypot(rider.x, rider.y), 0.8f) << ticks;
            }
        }
        race->FinishTick();
    }
    EXPECT_GT(falls.size(), 4u);
}

TEST_F(Cameras, PlayersShareTheScreen)
{
    StartRace("lemans_2004", 4);
    const auto layOut = [](int count)
    {
        cameras.assign(size_t(count), {});
        std::vector<ViewportRect> areas;
        for (int i = 0; i < count; ++i)
        {
            cameras[size_t(i)].viewIndex = i;
            areas.push_back(cameras[size_t(i)].LayOut());
        }
        return areas;
    };
    const auto expect = [](const ViewportRect& area, std::array<float, 4> wanted) {
        EXPECT_EQ((std::array{area.x, area.y, area.width, area.height}), wanted);
    };
    expect(layOut(1)[0], {0, 0, 1, 1});
    expect(layOut(2)[1], {0, 0.5f, 1, 0.5f});
    settings.splitSideBySide = 1;
    expect(layOut(2)[1], {0.5f, 0, 0.5f, 1});
    settings.splitSideBySide = 0;
    expect(layOut(3)[2], {0, 0.5f, 0.5f, 0.5f});
    expect(layOut(4)[3], {0.5f, 0.5f, 0.5f, 0.5f});
    cameras.clear();
}

TEST_F(Cameras, WhoeverWatchesAloneSeesAsMuchAsASinglePlayer)
{
    viewCount = 2;
    StartRace("lemans_2004", 2);
    const auto angleOf = [](int mode)
    {
        cameras[0].requestedMode = mode;
        CutAllCameras();
        UpdatePausedCameras();
        return cameras[0].fov;
    };
    const float chase = angleOf(CameraChase), cockpit = angleOf(CameraCockpit);
    firstCameraAlone = true;
    EXPECT_FLOAT_EQ(angleOf(CameraChase), chase + cameraSettings.chaseShared.stackedFov);
    EXPECT_FLOAT_EQ(angleOf(CameraCockpit), cockpit + cameraSettings.cockpitShared.stackedFov);
}

TEST_F(Cameras, ViewsSideBySideDoNotCutOffFinishers)
{
    StartRace("lemans_2004", 1);
    const auto angleAt = [](float aspect)
    {
        cameras[0].aspect = aspect;
        cameras[0].requestedMode = CameraMounted1;
        CutAllCameras();
        UpdatePausedCameras();
        return cameras[0].fov;
    };
    const float whole = angleAt(0.75f);
    EXPECT_FLOAT_EQ(std::tan(angleAt(1.5f) / 2) / 1.5f, std::tan(whole / 2) / 0.75f);
    EXPECT_FLOAT_EQ(angleAt(0.28f), whole);
}

TEST_F(Cameras, SpeedIsSeenWhileWatchingButNotBehindPages)
{
    StartRace("lemans_2004", 1);
    Camera& camera = cameras[0];
    camera.positionDelta = {1, 0, 0};
    const float riding = camera.GetDetailFactor();
    EXPECT_GT(riding, 0);
    InitScreens();
    GoToScreen(std::make_shared<Screen>());
    EXPECT_EQ(camera.GetDetailFactor(), 0);
    firstCameraAlone = true; // the page is the panel of a replay
    EXPECT_EQ(camera.GetDetailFactor(), riding);
    ShowAlert("Leave?", {"Stay", "Leave"}); // over the panel; in a session nothing pauses the race
    EXPECT_EQ(camera.GetDetailFactor(), 0);
}
