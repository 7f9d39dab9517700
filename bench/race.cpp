// Links: race

#include "../tests/race/WholeRace.h"

#include <chrono>
#include <cstdio>

int main(int argc, char** argv)
{
    LoadGame(argc > 1 ? argv[1] : "build");
    auto race = MakeRace({.laps = 3});
    std::printf("%zu bikes\n", race->bikes.size());
    std::vector<int> lapStart(20, 0), laps(20, 0), falls(20, 0);
    const auto begin = std::chrono::steady_clock::now();
    for (int tick = 0; tick < 60 * 600; ++tick)
    {
        Tick(*race);
        for (size_t i = 0; i < race->bikes.size(); ++i)
        {
            RaceBike& bike = *race->bikes[i];
            if (bike.pose.crashStarted)
                ++falls[i];
            if (bike.cursor.lap > laps[i])
            {
                std::printf("bike %zu lap %d: %.2f\n", i, laps[i], (race->clock - lapStart[i]) / 60.0);
                laps[i] = bike.cursor.lap;
                lapStart[i] = race->clock;
            }
        }
        if (tick % 600 == 0)
            for (int i : {0, 5})
            {
                RaceBike& b = *race->bikes[size_t(i)];
                std::printf("%d: %d speed %.1f point %d across %.2f lineoff %.2f fell %d thr %.2f br %.2f steer %d\n", tick / 60, i,
                            b.physics->body.speed, b.cursor.point, b.cursor.across, b.cursor.lineOffset, falls[size_t(i)],
                            b.computer.throttle, b.computer.brake, b.controls.steer);
            }
    }
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
    std::printf("%.1f s\n", time.count());
}
