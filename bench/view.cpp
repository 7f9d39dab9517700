// Links: view

#include "view/View.h"
#include "../tests/race/WholeRace.h"
#include "Ratio.h"
#include "core/Heap.h"
#include "platform/Window.h"
#include "render/DetailLevels.h"
#include "render/Device.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/VisibilityTests.h"
#include "view/bikes/BikeModel.h"
#include "view/bikes/RiderModel.h"
#include "view/cameras/Camera.h"
#include "view/cameras/PlayerViews.h"
#include "view/effects/LensDroplets.h"
#include "view/effects/Particles.h"
#include "view/effects/RaceSources.h"
#include "view/effects/SkidMarks.h"
#include "view/effects/WaterTrails.h"

#include <filesystem>

static void Report(const char* what, const Shortest& time, double aim)
{
    std::printf("%-44s %.1f us  (aim %g)%s\n", what, time.milliseconds * 1000, aim,
                time.milliseconds * 1000 > aim ? "  MISSED" : "");
}

/// How long a tick of the cameras takes in a race of 20.
static void MeasureCameras(Race& race)
{
    viewCount = 4;
    CreateRaceCameras();
    ResetViews();
    for (const auto& [what, modes] : {std::pair("four views from behind", std::array{0, 1, 2, 0}),
                                      std::pair("four views of every kind", std::array{3, 6, 7, 11})})
    {
        Shortest time;
        for (int tick = 0; tick < 600; ++tick)
        {
            Tick(race);
            for (size_t i = 0; i < cameras.size(); ++i)
                cameras[i].requestedMode = modes[i];
            time.Run(
                []
                {
                    for (int i = 0; i < 10; ++i)
                        UpdateCameras();
                });
        }
        time.milliseconds /= 10;
        Report(what, time, 20);
    }
}

/// How long a frame's effects take behind the last of 20 bikes in the rain, a tick and a picture: the median.
static void MeasureEffects()
{
    viewCount = 1;
    const std::unique_ptr<Race> race = MakeRace({.weather = Weather::Rainy});
    BeginHeapScope(GetGlobalHeap());
    LoadView();
    Camera& camera = cameras[0];
    camera.target = race->order.back();
    Shortest gathering;
    std::vector<double> times; ///< milliseconds
    for (int i = 0; i < 2500; ++i)
    {
        race->Advance();
        camera.requestedMode = CameraChase;
        UpdateCameras();
        race->FinishTick();
        gathering.Run([] { GatherEffectSources(); });
        const EffectSources& sources = GetEffectSources();
        camera.ApplyView();
        Shortest frame;
        frame.Run(
            [&]
            {
                UpdateSkidMarks(sources);
                UpdateWaterTrails(sources);
                UpdateParticles(sources);
                UpdateDroplets(camera);
                DrawWaterTrails(sources);
                DrawSkidMarks(camera);
                DrawParticles(camera);
                DrawDroplets(camera);
            });
        if (race->ticks > 600) // they ride, and everything is wet
            times.push_back(frame.milliseconds);
    }
    Report("what effects know of 20 bikes", gathering, 50);
    std::ranges::nth_element(times, times.begin() + int(times.size() / 2));
    Report("effects of 20 bikes in the rain, a frame", {.milliseconds = times[times.size() / 2]}, 1000);
    EndHeapScope(GetGlobalHeap());
}

/// How much of a frame bikes and riders take when it shows all 20 on their way to the first corner.
static void MeasureField()
{
    const std::unique_ptr<Race> race = MakeRace({});
    BeginHeapScope(GetGlobalHeap());
    viewCount = 1;
    LoadView();
    while (race->clock < 180)
    {
        Tick(*race);
        cameras[0].target = race->order.back();
        cameras[0].requestedMode = CameraChase;
        UpdateView();
    }
    DrawView(cameras[0]); // ranks them
    cameras[0].ApplyView();
    const auto isShown = [](const DetailRecord& record) { return record.level >= 0; };
    Shortest bikes, riders;
    for (int i = 0; i < 200; ++i)
    {
        bikes.Run(
            []
            {
                DrawBikes(cameras[0], SolidBikes);
                DrawBikeGlare();
                DrawWindscreens(cameras[0]);
            });
        for (const auto& bike : race->bikes)
            bike->rider->isPosed = false;
        riders.Run([] { DrawRiders(SolidBikes); });
    }
    std::printf("in view: %d bikes, %d riders\n", int(std::ranges::count_if(detailLists.bikes, isShown)),
                int(std::ranges::count_if(detailLists.riders, isShown)));
    Report("bikes, a frame", bikes, 1000);
    Report("riders, skinned and drawn", riders, 1000);
    EndHeapScope(GetGlobalHeap());
}

/// Everything that a single view shows, a while after the start, where the field is still together.
static void MeasurePicture(const char* track, Weather weather)
{
    const std::unique_ptr<Race> race = MakeRace({.track = track, .weather = weather});
    BeginHeapScope(GetGlobalHeap());
    viewCount = 1;
    Shortest loading, time;
    loading.Run(LoadView);
    for (int tick = 0; tick < 900; ++tick)
    {
        Tick(*race);
        UpdateView();
        if (tick > 600)
            time.Run([] { DrawView(cameras[0]); });
    }
    Report(track, time, 2000);
    Report("    loading it", loading, 2e6);
    EndHeapScope(GetGlobalHeap());
}

/// With Mesa, on a driver that draws nothing: the time is what the game and the graphics library take.
static bool OpenPicture()
{
    setenv("GALLIUM_NOOP", "true", 1);
    if (!platform::OpenWindow("bench"))
        return false;
    vmode.windowed = true;
    ChooseVideoMode();
    CreateBatchBuffers();
    CreateVertexShaders();
    CreatePixelShaders();
    CreateSharedTargets();
    CreateVisibilityTests();
    return true;
}

int main()
{
    LoadGame(std::filesystem::absolute("build"));
    if (!OpenPicture())
        return 1;
    MeasureField();
    MeasureEffects();
    const std::unique_ptr<Race> race = MakeRace({});
    BeginHeapScope(GetGlobalHeap());
    MeasureCameras(*race);
    EndHeapScope(GetGlobalHeap());
    MeasurePicture("lemans_2004", Weather::Sunny);
    MeasurePicture("lemans_2004", Weather::Rainy);
    MeasurePicture("tokyoex_2004", Weather::Sunny);
}
