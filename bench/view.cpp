// Links: view

#include "../tests/race/WholeRace.h"
#include "Ratio.h"
#include "core/Heap.h"
#include "render/SceneSettings.h"
#include "view/cameras/Camera.h"
#include "view/cameras/PlayerViews.h"
#include "view/effects/RaceSources.h"

#include <filesystem>

static void Report(const char* what, const Shortest& time, double aim)
{
    std::printf("%-44s %.1f us  (aim %g)%s\n", what, time.milliseconds * 1000, aim,
                time.milliseconds * 1000 > aim ? "  MISSED" : "");
}

/// Views of a running race of 20, by the time that a tick of them takes.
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
                        UpdateCameras(false);
                });
        }
        time.milliseconds /= 10;
        Report(what, time, 20);
    }
}

int main()
{
    LoadGame(std::filesystem::absolute("build"));
    const std::unique_ptr<Race> race = MakeRace({});
    BeginHeapScope(GetGlobalHeap());
    MeasureCameras(*race);
    Shortest sources;
    for (int tick = 0; tick < 300; ++tick)
    {
        Tick(*race);
        sources.Run([] { GatherEffectSources(); });
    }
    Report("what effects know of 20 bikes", sources, 50);
    EndHeapScope(GetGlobalHeap());
}
