#include "platform/Clock.h"

#include <chrono>
#include <thread>

namespace platform
{
int64_t Ticks()
{
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::duration<int64_t, std::ratio<1, TicksPerSecond>>>(now)
        .count();
}

uint32_t Milliseconds()
{
    return uint32_t(Ticks() / (TicksPerSecond / 1000));
}

void SleepUntil(int64_t ticks)
{
    // The system wakes us up to a few tenths of a millisecond late: sleep a little less, then watch the clock.
    constexpr int64_t wakeLatency = TicksPerSecond / 2000;
    const int64_t sleep = ticks - Ticks() - wakeLatency;
    if (sleep > 0)
        std::this_thread::sleep_for(std::chrono::nanoseconds(sleep * (1'000'000'000 / TicksPerSecond)));
    while (Ticks() < ticks)
        std::this_thread::yield();
}
}
