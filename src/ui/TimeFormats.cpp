#include "ui/TimeFormats.h"

#include "core/Format.h"

#include <cstdint>

// Single precision and these constants: the last digit that a player sees depends on them.
constexpr float secondsPerTick = 0.016666668f;
constexpr float minutesPerSecond = 0.016666668f;
constexpr int ticksPerMinute = 3600;

constexpr TextId firstNumberedText = 779;

std::string FormatTimeFormat(int ticks, int decimals, bool unset)
{
    if (ticks < 0 || unset)
        return decimals > 0 ? "--:--." + std::string(size_t(decimals), '-') : "--:--";
    // A second that would be rounded up to 60 belongs to the next minute.
    const int halfOfLastDigit = decimals == 0 ? 30 : decimals == 1 ? 3 : 0;
    if (const int left = ticksPerMinute - ticks % ticksPerMinute; left <= halfOfLastDigit)
        ticks += left;
    float seconds = float(ticks) * secondsPerTick;
    const int minutes = int(seconds * minutesPerSecond);
    seconds -= float(minutes * 60);
    return decimals == 0 ? FormatText("%d:%02.0f", minutes, seconds)
                         : FormatText("%d:%0*.*f", minutes, decimals + 3, decimals, seconds);
}

std::string FormatNumberFormat(int ticks, int decimals)
{
    return ticks <= ticksPerMinute ? FormatText("%.*f", decimals, float(ticks) * secondsPerTick)
                                   : FormatTimeFormat(ticks, decimals);
}

std::string FormatSignedTimeFormat(int ticks, int decimals, ZeroSign zero)
{
    const char sign = ticks > 0 ? '+' : ticks < 0 ? '-' : char(zero);
    const int64_t size = ticks < 0 ? -int64_t(ticks) : ticks;
    const int minutes = int(size / ticksPerMinute);
    const float seconds = float(size % ticksPerMinute) * secondsPerTick;
    return minutes == 0 ? FormatText("%c%0*.*f", sign, decimals + 2, decimals, seconds)
                        : FormatText("%c%d:%0*.*f", sign, minutes, decimals + 3, decimals, seconds);
}

const char* LookupNumberedText(int n)
{
    return LookupText(firstNumberedText + TextId(n) - 1);
}
