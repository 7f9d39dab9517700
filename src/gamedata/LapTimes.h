#pragma once
// Lap times in scripts, "1:23.45". Everywhere else they are counted in ticks of 1/60 s.

#include <cstdint>
#include <cstdio>
#include <string>

struct LapTime
{
    uint32_t minutes = 0, seconds = 0;
    uint32_t fraction = 0; ///< hundredths or thousandths, as the script's reader takes it
    bool complete = false;
};

/// What the text lacks stays 0.
inline LapTime ParseLapTime(const std::string& text)
{
    LapTime time;
    time.complete =
        std::sscanf(text.c_str(), "%6u:%6u.%6u", &time.minutes, &time.seconds, &time.fraction) == 3;
    return time;
}

constexpr int MillisecondsToTicks(uint32_t milliseconds)
{
    return int(uint64_t(milliseconds) * 60 / 1000);
}
