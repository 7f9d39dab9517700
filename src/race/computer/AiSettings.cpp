#include "race/computer/AiSettings.h"

#include "core/SettingsLines.h"
#include "files/DataFiles.h"
#include "race/track/Track.h"

#include <algorithm>

AiSettings aiSettings;

/// mph, for bends of 0, 0.02 and so on.
static constexpr char defaultSpeeds[] =
    "200.0, 200.0, 198.17101, 193.953, 182.246, 161.94501, 139.57499, 120.841, 105.92299, 92.561501, "
    "79.248901, 69.181801, 59.7859, 51.489601, 44.481899, 39.541698, 35.701302, 33.0, 32.3465, 32.401001, "
    "31.7635";

SpeedOverride::SpeedOverride(const char* key)
    : point(TweakKey(key, "point"), -1, -1, 1000),
      range(TweakKey(key, "range"), 0, 0, 1000),
      speed(TweakKey(key, "speed"), 0, 0, 200),
      isReversed(TweakKey(key, "reversed"), false)
{
}

void SpeedOverride::Clear()
{
    point.SetClamped(-1);
    range.SetClamped(0);
    speed.SetClamped(0);
    isReversed.SetValidated(false);
}

static float Damping(int skippedFrames, float perFrame)
{
    return std::min(float(skippedFrames + 1) * perFrame, 1.0f);
}

AiSettings::Controls::Controls(int skippedFrames)
    : throttle("ai/controls/accel_damp", Damping(skippedFrames, 0.15f), 0.001f, 1),
      brake("ai/controls/brake_damp", Damping(skippedFrames, 0.5f), 0.001f, 1),
      steer("ai/controls/turn_damp", Damping(skippedFrames, 1), 0.001f, 1),
      weight("ai/controls/lean_damp", Damping(skippedFrames, 0.7f), 0.001f, 1)
{
}

void LoadAiParams(const Track& track)
{
    for (SpeedOverride& stretch : aiSettings.speed.overrides)
        stretch.Clear();
    ApplyTweakText(aiSettings.speed.byBend, defaultSpeeds, false);
    LoadTweakFile("(noassert)|" + track.base + "aiparams");
    aiSettings.speed.update.SetValidated(true);
}
