#include "ui/TimeFormats.h"

#include "core/Format.h"
#include "core/Texts.h"

#include <cstdint>

// Single precision and these constants: the last digit that a player sees depends on them.
constexpr float secondsPerTick = 0.016666668f;
constexpr float minutesPerSecond = 0.016666668f;
constexpr int ticksPerMinute = 3600;

constexpr TextId firstNumberedText = 779;

/// Running seconds and tenths are rounded down, so that each lasts equally long and none reads 60. A hundredth is less
/// than a tick.
static int CutTime(int ticks, int decimals)
{
    const int unit = decimals == 0 ? 60 : decimals == 1 ? 6 : 1;
    return ticks - ticks % unit;
}

std::string FormatTimeFormat(int ticks, int decimals, bool unset)
{
    if (ticks < 0 || unset)
        return decimals > 0 ? "--:--." + std::string(size_t(decimals), '-') : "--:--";
    ticks = CutTime(ticks, decimals);
    float seconds = float(ticks) * secondsPerTick;
    const int minutes = int(seconds * minutesPerSecond);
    seconds -= float(minutes * 60);
    return decimals == 0 ? FormatText("%d:%02.0f", minutes, seconds)
                         : FormatText("%d:%0*.*f", minutes, decimals + 3, decimals, seconds);
}

std::string FormatNumberFormat(int ticks, int decimals)
{
    return ticks <= ticksPerMinute
               ? FormatText("%.*f", decimals, float(CutTime(ticks, decimals)) * secondsPerTick)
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
