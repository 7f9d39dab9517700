// What a spectator expects of every camera, over a lap on the game's own circuits.

#include "core/Heap.h"
#include "gamedata/Settings.h"
#include "input/PlayerInput.h"
#include "physics/CollisionMesh.h"
#include "race/WholeRace.h"
#include "render/SceneSettings.h"
#include "view/cameras/Camera.h"
#include "view/cameras/CameraSets.h"
#include "view/cameras/CameraSettings.h"
#include "view/cameras/FilmedBike.h"
#include "view/cameras/PlayerViews.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <filesystem>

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
    float lowest = 1e9f; ///< the eye above the ground, metres
    float longestStep = 0,
          widestTurn = 0; ///< between two ticks of one shot: metres beyond the bike's way, and radians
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
    constexpr ModeRow rows[] = {{CameraChaseNear, SeesBike | NothingBetween, 0.2f, 0.6f, 0.2f},
                                {CameraChase, SeesBike | NothingBetween, 0.2f, 0.6f, 0.2f},
                                {CameraChaseFar, SeesBike | NothingBetween, 0.2f, 0.6f, 0.2f},
                                {CameraCockpit, 0, 0.2f, 0.3f, 0.3f},
                                {CameraScreen, 0, 0.2f, 0.3f, 0.3f},
                                {CameraCrash, 0, 0.05f, 1.5f, 0.9f},
                                {CameraTrackside, SeesBike, 1, 0.1f, 0.15f},
                                {CameraHelicopter, SeesBike, 8, 1.1f, 0.1f},
                                {CameraTolm, SeesBike, 0.2f, 0.6f, 0.25f},
                                {CameraRear, SeesBike | NothingBetween, 0.2f, 0.8f, 1.5f},
                                {CameraMounted1, SeesBike | NothingBetween, 0.1f, 0.6f, 0.5f},
                                {CameraMounted2, SeesBike | NothingBetween, 0.1f, 0.6f, 0.5f},
                                {CameraMounted3, SeesBike | NothingBetween, 0.1f, 0.6f, 0.5f},
                                {CameraMounted4, SeesBike | NothingBetween, 0.1f, 0.6f, 0.5f},
                                {CameraMounted5, SeesBike | NothingBetween, 0.1f, 0.6f, 0.5f},
                                {CameraMounted6, SeesBike | NothingBetween, 0.1f, 0.6f, 0.5f},
                                {CameraFrontWheel, 0, -0.2f, 0.3f, 0.3f},
                                {CameraRearWheel, 0, -0.2f, 0.3f, 0.3f}};
    for (const char* track : {"lemans_2004", "tokyoex_2004"})
    {
        StartRace(track, 6);
        cameras.assign(std::size(rows), {});
        std::array<Film, std::size(rows)> films;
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
            UpdateCameras(false);
            for (size_t i = 0; i < std::size(rows); ++i)
                films[i].Note(cameras[i], before[i]);
            race->Conclude();
        }
        for (size_t i = 0; i < std::size(rows); ++i)
        {
            const ModeRow& row = rows[i];
            const Film& film = films[i];
            SCOPED_TRACE(std::string(track) + ", mode " + std::to_string(row.mode));
            EXPECT_LT(film.unseen, row.wishes & SeesBike ? film.ticks / 12 : film.ticks + 1);
            EXPECT_LE(film.hidden, row.wishes & NothingBetween ? film.ticks / 500 : film.ticks);
            EXPECT_GT(film.lowest, row.lowest);
            EXPECT_LT(film.longestStep, row.longestStep);
            EXPECT_LT(film.widestTurn, row.widestTurn);
            EXPECT_GT(film.shortestShot, 60) << "nobody follows cuts that are so fast"; // falls cut as well
        }
        cameras.clear();
    }
}

TEST_F(Cameras, ChangesAreCuts)
{
    StartRace("lemans_2004", 3);
    for (int i = 0; i < 600; ++i)
    {
        race->Advance();
        UpdateCameras(false);
        race->Conclude();
    }
    Camera& camera = cameras[0];
    for (int mode = 0; mode < CameraGrid; ++mode)
    {
        camera.requestedMode = mode;
        UpdateCameras(false);
        EXPECT_EQ(camera.positionDelta, Vector3{}) << mode;
        const Vector3 there = camera.position;
        race->Advance();
        camera.requestedMode = mode;
        UpdateCameras(false);
        EXPECT_LT(Vec3Length(camera.position - there), 4) << "mode " << mode << " glides to its place";
    }
    camera.mode = CameraChase;
    camera.pendingTarget = race->bikes[2].get();
    UpdateCameras(false);
    EXPECT_EQ(camera.target, race->bikes[2].get());
    EXPECT_EQ(camera.positionDelta, Vector3{});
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
            UpdateCameras(false);
            race->Conclude();
        }
        return cameras[0].mode;
    };
    hold(0);
    for (const auto& [next, back] :
         {std::pair{CameraChase, CameraRear}, {CameraChaseFar, CameraRear}, {CameraCockpit, CameraRearWheel}})
    {
        EXPECT_EQ(hold(ButtonView), next);
        EXPECT_EQ(hold(ButtonGlanceBack), back);
        EXPECT_EQ(hold(0), next) << "back from the glance";
    }
    PlayerInputs[0].Clear();
}

TEST_F(Cameras, ARaceThatStartsAgainGivesPlayersTheirOwnBikes)
{
    StartRace("lemans_2004", 3, 1);
    cameras[0].pendingTarget = race->bikes[2].get(); // as the end of a race does
    UpdateCameras(false);
    ResetViews();
    EXPECT_EQ(cameras[0].target, race->bikes[1].get());
}

TEST_F(Cameras, AFallIsFilmedWithAQuietHand)
{
    StartRace("lemans_2004", 2);
    Camera& camera = cameras[0];
    const GPBike& body = camera.target->physics->body;
    while (body.speed < 50)
        Tick(*race);
    camera.target->physics->body.RequestCrash(CrashKind::Hit);
    for (int i = 0; i < 300; ++i)
    {
        race->Advance();
        camera.requestedMode = CameraCrash;
        UpdateCameras(false);
        race->Conclude();
        const Vector3 way = Vec3Normalise(camera.focus - camera.position);
        EXPECT_LT(Vec3Length(way - camera.forward), 0.5f * std::tan(camera.fov / 2)) << "out of the picture";
        if (Vec3Length(camera.target->pose.frameMove) < 0.02f)
        {
            EXPECT_LT(Vec3Length(camera.forwardDelta), 0.01f) << "trembles before what lies still";
        }
    }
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
