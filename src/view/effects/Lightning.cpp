#include "view/effects/Lightning.h"

#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/Tracks.h"
#include "render/SceneSettings.h"
#include "sound/Voices.h"
#include "view/effects/EffectSources.h"

#include <algorithm>

struct Storm
{
    bool isActive = false;
    int brightness = 0;
    int flashesLeft = 0;     ///< of the present group
    int ticksToThunder = 0;  ///< 0: none is on its way
    bool hasThunder = false; ///< the present group has its thunder already
};
static Storm storm;

void StartLightning(int track)
{
    storm = {.isActive = tracks[track].lightning && raceSettings.weather == Weather::Rainy};
}

static void Flash(uint64_t& chance)
{
    storm.brightness = std::min(storm.brightness + 128 + (NextRandom(chance) & 0x7F), 255);
    --storm.flashesLeft;
    if (storm.ticksToThunder == 0 && !storm.hasThunder)
    {
        storm.ticksToThunder = (NextRandom(chance) + 30) & 63;
        storm.hasThunder = true;
    }
}

/// One of three claps on either side.
static void Thunder(uint64_t& chance)
{
    for (const VoiceGains& side : {mostlyLeft, mostlyRight})
        StartVoice(Sample::Thunder + NextRandom(chance) % 3, {.gains = side, .once = true});
}

void UpdateLightning(int track, int clock)
{
    if (!storm.isActive)
        return;
    const auto& settings = scene.lightning;
    uint64_t chance = uint64_t(int64_t(track * 42666 + 12345 + clock));
    const int draw = NextRandom(chance) & 0xFFFF;
    if (storm.flashesLeft > 0)
    {
        if (draw < settings.flashFrequency)
            Flash(chance);
    }
    else if (draw < settings.groupFrequency)
    {
        storm.flashesLeft = (NextRandom(chance) >> 5 & 7) + 3;
        storm.hasThunder = false;
    }
    storm.brightness = std::max(storm.brightness - settings.fade, 0);
    if (storm.ticksToThunder > 0 && --storm.ticksToThunder == 0)
        Thunder(chance);
}

int GetLightningBrightness(const Camera& camera)
{
    const int shelter = camera.seen ? camera.seen->shelter : 0;
    return storm.isActive ? (255 - shelter) * std::max(int(scene.lightning.force), storm.brightness) / 255
                          : 0;
}
