// Links: app
//
// How punctual the main loop is, and what its waiting costs: runs it for five seconds with an empty game and compares
// the start of each step with its time.

#include "app/FrameTick.h"
#include "core/GameState.h"
#include "platform/Clock.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <vector>

static std::vector<int64_t> starts;

int main()
{
    constexpr int seconds = 5, steps = seconds * 60;
    constexpr int64_t step = platform::TicksPerSecond / 60;
    starts.reserve(steps + 10);
    CurrentUpdate = [] { starts.push_back(platform::Ticks()); };

    const int64_t origin = platform::Ticks();
    RestartFrameSchedule(origin);
    const std::clock_t busy = std::clock();
    while (starts.size() < steps)
        FrameTick();
    const double busyShare = double(std::clock() - busy) / CLOCKS_PER_SEC / seconds;

    std::vector<double> late;
    for (size_t i = 0; i < starts.size(); ++i)
        late.push_back(double(starts[i] - (origin + int64_t(i) * step)) * 1000 / platform::TicksPerSecond);
    std::sort(late.begin(), late.end());
    std::printf("steps late by: median %.3f ms, 99 of 100 below %.3f ms, worst %.3f ms\n",
                late[late.size() / 2], late[late.size() * 99 / 100], late.back());
    std::printf("processor time while waiting: %.1f %% of one core\n", busyShare * 100);
}
