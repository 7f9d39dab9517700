#pragma once
// The game's sound without a device: a test asks for blocks itself and looks at what would be heard.

#include "core/GameState.h"
#include "core/TweakVariables.h"
#include "files/Mount.h"
#include "sound/Output.h"
#include "sound/Sound.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <thread>
#include <vector>

class Listening : public testing::Test
{
protected:
    Listening()
    {
        MountChannels(std::string(std::getenv("BUILD_DIR")) + "/game");
        FindTweakVariable("sound/buffer_size")
            ->SetFromTexts(0, "735", "735", true); // one block for each step
        setenv("SDL_AUDIODRIVER", "dummy", 1);     // also where there are loudspeakers, or none
        StartSound();
        platform::CloseSoundDevice();
        SetSoundActive(true);
    }
    ~Listening() override
    {
        StopSounds(MenuSounds | RaceSounds | MusicAndSpeech);
        EndSound();
    }

    /// So many steps of the game with what is heard of them: left and right by turns.
    std::vector<float> Hear(int steps, const SoundScene& scene = {})
    {
        const size_t stepSize = 2 * size_t(OutputFormat().frames);
        std::vector<float> heard(size_t(steps) * stepSize);
        for (size_t at = 0; at < heard.size(); at += stepSize)
        {
            ++StepCounter;
            UpdateSound(scene);
            MixBlock(std::span(heard).subspan(at, stepSize));
        }
        return heard;
    }
    /// Decoding needs time of its own.
    static void LetDecode() { std::this_thread::sleep_for(std::chrono::milliseconds(100)); }

    /// Hears on until it is loud, or silent; a busy machine may decode late.
    bool BecomesLoud(bool loud)
    {
        for (int tries = 0; tries < 50; ++tries)
        {
            LetDecode();
            Hear(2);
            if ((Peak(Hear(10)) > 0) == loud)
                return true;
        }
        return false;
    }

    static float Peak(const std::vector<float>& heard)
    {
        float peak = 0;
        for (const float value : heard)
            peak = std::max(peak, std::abs(value));
        return peak;
    }
};
