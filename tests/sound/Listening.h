#pragma once
// The game's sound without a device or a thread that decodes: a test asks for blocks itself and looks at what would be
// heard, however busy the machine is.

#include "core/GameState.h"
#include "core/TweakVariables.h"
#include "files/Mount.h"
#include "sound/Output.h"
#include "sound/Sound.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

class Listening : public testing::Test
{
protected:
    Listening()
    {
        MountChannels(std::string(std::getenv("BUILD_DIR")) + "/game");
        FindTweakVariable("sound/buffer_size")
            ->SetFromTexts(0, "735", "735", true); // one block for each step
        setenv("SDL_AUDIODRIVER", "dummy", 1);     // whether there are loudspeakers or not
        StartSound();
        platform::CloseSoundDevice();
        EndStreams();
        SetSoundActive(true);
        Hear(2); // the end of what other tests have left
    }
    ~Listening() override
    {
        StopSounds(MenuSounds | RaceSounds | MusicAndSpeech);
        EndSound();
    }

    /// Runs `steps` steps of the game and returns what is heard: left and right in turn.
    std::vector<float> Hear(int steps, const SoundScene& scene = {})
    {
        const size_t stepSize = 2 * size_t(OutputFormat().frames);
        std::vector<float> heard(size_t(steps) * stepSize);
        for (size_t at = 0; at < heard.size(); at += stepSize)
        {
            ++StepCounter;
            UpdateSound(scene);
            DecodeStreams();
            MixBlock(std::span(heard).subspan(at, stepSize));
        }
        return heard;
    }
    static float Peak(const std::vector<float>& heard)
    {
        float peak = 0;
        for (const float value : heard)
            peak = std::max(peak, std::abs(value));
        return peak;
    }
};
