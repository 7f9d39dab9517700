// What a spectator expects of every camera, over a lap on the game's own circuits.

#include "core/Heap.h"
#include "physics/CollisionMesh.h"
#include "race/WholeRace.h"
#include "render/SceneSettings.h"
#include "view/cameras/Camera.h"
#include "view/cameras/CameraSets.h"
#include "view/cameras/CameraSettings.h"
#include "view/cameras/FilmedBike.h"
#include "view/cameras/PlayerViews.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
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

    void StartRace(const char* track, int bikes)
    {
        race.reset(); // one at a time
        race = MakeRace({.track = track, .bikes = bikes});
        CreateRaceCameras();
        ResetViews();
        while (race->start.step < StartStep::Racing)
            Tick(*race);
    }

    std::unique_ptr<Race> race;
};

/// What was seen of a bike over a lap.
struct LapOfFilm
{
    int mode = 0, ticks = 0, cuts = 0, unseen = 0, hidden = 0, shortest = 1 << 30, sinceCut = 0;
    float lowest = 1e9f; ///< the eye above the ground, metres
    float longestStep = 0,
          widestTurn = 0; ///< between two ticks of one shot; metres beyond the bike's own way, radians
    Vector3 position{}, forward{};

    void Note(const Camera& camera)
    {
        const FilmedBike bike(*camera.target);
        const Vector3 way = bike.Middle() - camera.position;
        const Vector3 side = Vec3Normalise(Cross(camera.up, camera.forward));
        const float ahead = Dot(way, camera.forward), aside = Dot(way, side),
                    up = Dot(way, Cross(camera.forward, side));
        const float half = std::tan(camera.fov / 2);
        ++ticks;
        unseen += ahead <= 0 || std::fabs(up) > half * ahead || std::fabs(aside) > half * ahead / 0.5625f;
        hidden += SegmentHitsWorld(bike.Middle() + Vector3{0, 0.5f, 0}, camera.position).has_value();
        const std::optional<SegmentHit> ground =
            SegmentHitsWorld(camera.position + Vector3{0, 0.4f, 0}, camera.position - Vector3{0, 100, 0});
        if (ground)
            lowest = std::min(lowest, camera.position.y - ground->point.y);

        ++sinceCut;
        const bool wasCut = camera.positionDelta == Vector3{} && camera.forwardDelta == Vector3{} &&
                            Vec3Length(camera.position - position) > 0.01f;
        if (wasCut || ticks == 1)
        {
            cuts += ticks > 1;
            if (ticks > 1 && cuts > 1)
                shortest = std::min(shortest, sinceCut);
            sinceCut = 0;
        }
        else
        {
            longestStep = std::max(longestStep, Vec3Length(camera.position - position) - bike.speed);
            widestTurn = std::max(widestTurn, Vec3Length(camera.forward - forward));
        }
        position = camera.position;
        forward = camera.forward;
    }
};

TEST_F(Cameras, EveryModeFilmsALap)
{
    for (const char* track : {"lemans_2004", "tokyoex_2004"})
    {
        StartRace(track, 6);
        std::vector<LapOfFilm> films;
        cameras.assign(CameraGrid, {});
        for (int mode = 0; mode < CameraGrid; ++mode)
        {
            cameras[size_t(mode)].target = race->order[0];
            cameras[size_t(mode)].SetMode(mode);
            films.push_back({.mode = mode});
        }
        while (race->bikes[0]->cursor.highestLap < 3 && race->ticks < 60 * 400)
        {
            race->Advance();
            UpdateCameras(false);
            race->Conclude();
            for (LapOfFilm& film : films)
            {
                cameras[size_t(film.mode)].requestedMode = film.mode;
                film.Note(cameras[size_t(film.mode)]);
            }
        }
        for (const LapOfFilm& film : films)
            std::printf("%s %2d: ticks %d cuts %d shortest %d unseen %.1f%% hidden %.1f%% lowest %.2f step "
                        "%.2f turn %.3f\n",
                        track, film.mode, film.ticks, film.cuts, film.shortest,
                        100.0 * film.unseen / film.ticks, 100.0 * film.hidden / film.ticks, film.lowest,
                        film.longestStep, film.widestTurn);
        cameras.clear();
    }
}
