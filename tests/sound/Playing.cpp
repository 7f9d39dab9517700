#include "IsSdl3.h"
#include "TestFolder.h"
#include "common/VorbisWriter.h"
#include "core/Random.h"
#include "gamedata/NameList.h"
#include "gamedata/Settings.h"
#include "sound/EngineTypes.h"
#include "sound/Listening.h"
#include "sound/Soundtracks.h"
#include "sound/Voices.h"

#include <array>
#include <chrono>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <set>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <utility>

TEST(SoundOutput, EveryFormatIsCutAtItsEnds)
{
    const std::vector<float> bus{40000, -40000, 256, -512, 0, 1000};
    const auto write = [&](int channels, int bits)
    {
        std::vector<std::byte> block(bus.size() / 2 * size_t(channels * bits / 8));
        WriteBlock(bus, {.channels = channels, .bits = bits, .frames = 3}, block);
        std::vector<int> samples;
        for (size_t at = 0; at < block.size(); at += size_t(bits) / 8)
            samples.push_back(bits == 8 ? int(block[at])
                                        : int16_t(uint32_t(block[at]) | uint32_t(block[at + 1]) << 8));
        return samples;
    };
    EXPECT_EQ(write(2, 16), (std::vector{32767, -32768, 256, -512, 0, 1000}));
    EXPECT_EQ(write(2, 8), (std::vector{255, 0, 129, 126, 128, 132}));
    EXPECT_EQ(write(1, 16), (std::vector{32767, 256, 0})) << "the left side alone";
    EXPECT_EQ(write(1, 8), (std::vector{255, 129, 128}));
}

class SoundPlaying : public Listening
{
};

// Samples

TEST_F(SoundPlaying, AMenuSoundIsHeardOnceAndEverySampleIsThere)
{
    EXPECT_EQ(Peak(Hear(5)), 0);
    PlaySound(Sample::MenuRow);
    EXPECT_GT(Peak(Hear(5)), 500);
    Hear(120);
    EXPECT_EQ(Peak(Hear(5)), 0);
    for (int i = 0; i < sampleCount; ++i)
        EXPECT_GT(DataOf(Sample(i)).FrameCount(), 100u) << i;
}

TEST_F(SoundPlaying, AVoiceIsHeldUntilItsFadeIsOver)
{
    const SoundScene race{.race = true};
    Hear(30, race);
    Voice* const rain = StartVoice(Sample::Rain, {.fadeIn = 10});
    ASSERT_TRUE(rain);
    const float soft = Peak(Hear(2, race));
    Hear(20, race);
    const float loud = Peak(Hear(10, race));
    EXPECT_LT(soft, loud / 2);
    EXPECT_GT(loud, 100);
    rain->SetVolume(0.25f);
    Hear(1, race);
    EXPECT_NEAR(Peak(Hear(20, race)), loud / 4, loud / 8);
    rain->Release(10);
    EXPECT_TRUE(rain->IsPlaying());
    Hear(12, race);
    EXPECT_FALSE(rain->IsPlaying());
    EXPECT_EQ(Peak(Hear(2, race)), 0);
}

TEST_F(SoundPlaying, WithoutAFreeVoiceNothingIsCutOff)
{
    int started = 0;
    while (Voice* const voice = StartVoice(Sample::Helicopter, {}))
        started += voice != nullptr;
    EXPECT_EQ(started, 32);
    EXPECT_FALSE(StartVoice(Sample::Engine, {})) << "a bike's sample without a channel";
    StopSounds(RaceSounds);
    EXPECT_TRUE(StartVoice(Sample::Helicopter, {.once = true}));
}

TEST_F(SoundPlaying, RaceSoundsPauseOutsideARaceAndMenuSoundsDont)
{
    const SoundScene race{.race = true};
    Hear(30, race);
    Voice* const rain = StartVoice(Sample::Rain, {});
    EXPECT_GT(Peak(Hear(2, race)), 100);
    Hear(20);
    EXPECT_TRUE(rain->IsPaused());
    EXPECT_EQ(Peak(Hear(2)), 0);
    PlaySound(Sample::MenuRow);
    EXPECT_GT(Peak(Hear(2)), 100);
    Hear(120, race);
    EXPECT_GT(Peak(Hear(2, race)), 100);
}

// A step of the volume would be a step in the sound: it takes a block to get there.
TEST_F(SoundPlaying, NothingClicks)
{
    const auto sharpest = [](const std::vector<float>& heard)
    {
        float most = 0;
        for (size_t i = 4; i < heard.size(); i += 2)
            most = std::max(most, std::abs(heard[i] - 2 * heard[i - 2] + heard[i - 4]));
        return most;
    };
    const SoundScene race{.race = true};
    SoundChannel& channel = soundChannels[2];
    channel.Place({}, {});
    channel.SetLevel(1);
    Hear(30, race);
    Voice* const engine = StartVoice(Sample::Engine, {.channel = &channel});
    const float usual = sharpest(Hear(60, race));
    std::vector<float> heard;
    for (int i = 0; i < 60; ++i)
    {
        engine->SetVolume(i % 4 < 2 ? 1 : 0.1f);
        channel.Place({i % 6 < 3 ? 8.0f : -8.0f, 0, 0}, {});
        const std::vector<float> more = Hear(1, race);
        heard.insert(heard.end(), more.begin(), more.end());
    }
    channel.Silence();
    const std::vector<float> end = Hear(2, race);
    heard.insert(heard.end(), end.begin(), end.end());
    EXPECT_LT(sharpest(heard), 2.5f * usual); // on one side it is twice as loud
    EXPECT_EQ(Peak(Hear(1, race)), 0);
}

TEST_F(SoundPlaying, DistanceAndSideOfAChannel)
{
    const SoundScene race{.race = true};
    Hear(30, race);
    SoundChannel& channel = soundChannels[0];
    channel.SetLevel(1);
    StartVoice(Sample::Engine, {.channel = &channel, .volume = 0.5f});
    const auto levels = [&](const Vector3& place)
    {
        channel.Place(place, {});
        Hear(1, race);
        std::pair<double, double> power;
        const std::vector<float> heard = Hear(20, race);
        for (size_t i = 0; i < heard.size(); i += 2)
            power.first += heard[i] * heard[i], power.second += heard[i + 1] * heard[i + 1];
        return power;
    };
    const auto left = levels({5, 0, 0}), near = levels({0, 0, 7.5758f}), far = levels({0, 0, 10.5758f});
    EXPECT_EQ(left.second, 0);
    EXPECT_NEAR(near.first / left.first, 0.25, 0.05);
    EXPECT_NEAR(near.first, near.second, near.first * 0.01);
    EXPECT_NEAR(far.first / near.first, 0.25, 0.05) << "three metres on, half as loud";
    channel.Place({0, 0, 50}, {0, 0, -10});
    EXPECT_EQ(channel.Doppler(), 2);
    channel.Place({0, 0, 50}, {0, 0, 1});
    EXPECT_FLOAT_EQ(channel.Doppler(), 0.85f);
}

// Streams

TEST_F(SoundPlaying, MusicPlaysUntilItIsStopped)
{
    StartStream(StreamKind::Music, "frontend");
    EXPECT_GT(Peak(Hear(60)), 1000);
    EXPECT_GT(Peak(Hear(60)), 1000);
    StopStream(StreamKind::Music);
    EXPECT_FALSE(IsStreamPlaying(StreamKind::Music));
    Hear(1); // it fades out
    EXPECT_EQ(Peak(Hear(10)), 0);
    soundFaders.music = 0; // as a race leaves it
    StopSounds(MusicAndSpeech);
    StartStream(StreamKind::Music, "frontend");
    EXPECT_GT(Peak(Hear(60)), 1000);
}

TEST_F(SoundPlaying, MusicRestsWithTheGame)
{
    const auto isHeard = [&](const SoundScene& scene)
    {
        Hear(20, scene);
        return Peak(Hear(60, scene)) > 1000;
    };
    StartStream(StreamKind::Music, "frontend");
    EXPECT_TRUE(isHeard({.music = false, .musicStays = true})) << "a page tells what a lesson is about";
    EXPECT_FALSE(isHeard({.music = false}));
    EXPECT_FALSE(isHeard({.musicMayReturn = false})) << "the race is over";
    EXPECT_TRUE(isHeard({}));
    SetSoundActive(false);
    EXPECT_FALSE(isHeard({})) << "another window is used";
    SetSoundActive(true);
}

TEST_F(SoundPlaying, MusicIsDecodedAlongsideTheGame)
{
    StartStreams();
    StartStream(StreamKind::Music, "frontend");
    std::vector<float> block(2 * size_t(OutputFormat().frames));
    for (int tries = 0; tries < 30000 && Peak(block) == 0; ++tries) // a busy machine decodes late
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        UpdateSound({});
        MixBlock(block);
    }
    EXPECT_GT(Peak(block), 0);
}

/// The game's data with music of a test's own.
class SoundStreams : public SoundPlaying
{
protected:
    SoundStreams()
    {
        std::filesystem::create_directories(base / "pcdata/music");
        MountChannels(base);
    }
    ~SoundStreams() override { std::filesystem::remove_all(base); }

    void Write(const std::string& name, float seconds, int rate = 44100)
    {
        std::vector<std::vector<float>> channels{std::vector<float>(size_t(seconds * float(rate)))};
        for (size_t i = 0; i < channels[0].size(); ++i)
            channels[0][i] = 0.3f * std::sin(float(i) * 0.05f);
        const std::vector<std::byte> bytes = MakeVorbisFile(channels, rate);
        std::filesystem::create_directories((base / name).parent_path());
        std::ofstream(base / name, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    }
    bool IsLoud() { return Peak(Hear(1)) > 100; }
    int CountLoudSteps(int steps)
    {
        int loud = 0;
        for (; steps > 0; --steps)
            loud += IsLoud();
        return loud;
    }
    const std::filesystem::path base = MakeTestFolder();
};

TEST_F(SoundStreams, MusicBeginsAgainAndJinglesDont)
{
    Write("pcdata/music/short.ogg", 0.4f);
    StartStream(StreamKind::Jingle, "short");
    EXPECT_NEAR(CountLoudSteps(60), 24, 1);
    EXPECT_FALSE(IsStreamPlaying(StreamKind::Jingle));

    StartStream(StreamKind::Music, "short");
    Hear(1); // what is left of the jingle
    EXPECT_EQ(CountLoudSteps(60), 60) << "there are gaps";
}

TEST_F(SoundStreams, SkippingASongInTheMenusLeavesNoSilence)
{
    Write("pcdata/music/short.ogg", 1);
    for (const auto& [mode, playsOn] : {std::pair(InFrontend, true), std::pair(InRace, false)})
    {
        SetGameStateFlags(mode);
        StartStream(StreamKind::Music, "short");
        EndSong();
        EXPECT_EQ(IsStreamPlaying(StreamKind::Music), playsOn);
    }
    StartStream(StreamKind::Music, "short");
    SetStreamPresence(0.5f);
    EndSong();
    EXPECT_TRUE(IsStreamPlaying(StreamKind::Music)) << "while the pause page comes";
    SetStreamPresence(1);
    SetGameStateFlags(0);
}

TEST_F(SoundStreams, PlayersTurnDownWhatTheyLike)
{
    Write("pcdata/music/short.ogg", 1);
    Write("short.ogg", 1); // speech
    const struct
    {
        StreamKind kind;
        GameStateFlag mode;
        int32_t& volume;
    } cases[] = {{StreamKind::Music, InFrontend, settings.musicVolume},
                 {StreamKind::Music, InRace, settings.raceMusicVolume},
                 {StreamKind::Speech, InRace, settings.speechVolume}};
    for (const auto& [kind, mode, volume] : cases)
    {
        SetGameStateFlags(mode);
        StartStream(kind, "short");
        const int usual = std::exchange(volume, 0);
        EXPECT_EQ(CountLoudSteps(5), 0);
        volume = usual;
        EXPECT_EQ(CountLoudSteps(5), 5);
        StopStream(kind);
        Hear(1);
    }
    SetGameStateFlags(0);

    const SoundScene race{.race = true};
    Hear(30, race);
    const int usual = std::exchange(settings.effectsVolume, 0);
    PlaySound(Sample::MenuRow);
    PlaySound(Sample::Rain);
    EXPECT_EQ(Peak(Hear(5, race)), 0);
    settings.effectsVolume = usual;
}

TEST_F(SoundStreams, PlayersChooseWhereTheirOwnMusicPlays)
{
    for (const char* const name : {"a", "b"}) // the only music that there is
        Write(std::string("soundtracks/Mine/") + name + ".ogg", 1);
    std::strcpy(settings.soundtrack, "Mine");
    const auto plays = [&](const auto& start)
    {
        start();
        Hear(2);
        return IsStreamPlaying(StreamKind::Music);
    };
    for (const bool wanted : {true, false})
    {
        settings.musicMode = wanted ? SettingsRecord::OwnSoundtrack : SettingsRecord::GameMusic;
        EXPECT_EQ(plays([] { StartRaceMusic(0); }), wanted);
        settings.shuffleMode = wanted ? 2 : 0;
        EXPECT_EQ(plays(StartMenuMusic), wanted);
        const uint64_t before = globalRandomState;
        EndSong();
        Hear(2);
        EXPECT_EQ(globalRandomState != before, wanted) << "the next song is drawn";
    }
    settings.soundtrack[0] = 0;
}

TEST_F(SoundStreams, ADelayedStreamWaits)
{
    Write("pcdata/music/short.ogg", 1);
    StartStream(StreamKind::Music, "short", 30);
    EXPECT_EQ(CountLoudSteps(30), 0);
    EXPECT_EQ(CountLoudSteps(30), 30);
}

TEST_F(SoundStreams, WhatCannotBePlayedIsSilent)
{
    std::ofstream(base / "pcdata/music/text.ogg") << "no music";
    Write("pcdata/music/slow.ogg", 0.5f, 22050);
    for (const char* name : {"text", "slow", "missing", "../../etc/passwd"})
    {
        StartStream(StreamKind::Music, name);
        EXPECT_EQ(CountLoudSteps(10), 0) << name;
        EXPECT_FALSE(IsStreamPlaying(StreamKind::Music)) << name;
    }
    Write("soundtracks/Mixed/slow.ogg", 0.5f, 22050);
    std::strcpy(settings.soundtrack, "Mixed");
    StartStream(StreamKind::Soundtrack);
    Hear(60);
    EXPECT_FALSE(IsStreamPlaying(StreamKind::Soundtrack));
    Write("soundtracks/Mixed/short.ogg", 0.5f);
    StartStream(StreamKind::Soundtrack);
    EXPECT_GT(CountLoudSteps(180), 120) << "it silences the others";
    settings.soundtrack[0] = 0;
}

TEST_F(SoundStreams, ACustomSoundtrackPlaysEachPieceOnce)
{
    std::filesystem::create_directories(base / "soundtracks/Nothing in it");
    for (const char* piece : {"a", "b", "c"})
        Write(std::string("soundtracks/Whose music?/") + piece + ".ogg", 0.1f);
    EXPECT_EQ(ListSoundtracks(), std::vector<std::string>{"Whose music?"});
    std::strcpy(settings.soundtrack, "Whose music?");
    for (const int pieces : {1, 1, 3, 3}) // ends the round that other picks have begun: all share one memory
        ShuffleNext(pieces);
    for (int round = 0; round < 3; ++round)
    {
        std::set<std::string> songs;
        for (int i = 0; i < 3; ++i)
            songs.insert(PickSong());
        EXPECT_EQ(songs.size(), 3u);
    }
    StartStream(StreamKind::Soundtrack);
    EXPECT_GT(CountLoudSteps(60), 20) << "several pieces";
    const uint64_t before = globalRandomState;
    EndSong();
    EXPECT_EQ(globalRandomState, before) << "in the music show the same press chooses a song";
    EXPECT_TRUE(IsStreamPlaying(StreamKind::Soundtrack));
    std::strcpy(settings.soundtrack, "Nothing in it");
    EXPECT_EQ(PickSong(), "");
    std::strcpy(settings.soundtrack, "..");
    EXPECT_EQ(PickSong(), "");
    settings.soundtrack[0] = 0;
}

// Under the thread sanitizer this shows whether the three threads get along.
TEST_F(SoundPlaying, EverythingAtOnceWithARealDevice)
{
    EndSound();
    StartSound();
    for (int step = 0; step < 120; ++step)
    {
        ++StepCounter;
        PlaySound(Sample(step % sampleCount));
        StartVoice(Sample::Engine, {.channel = &soundChannels[step % 5], .once = true});
        soundChannels[step % 5].Place({float(step), 0, 1}, {});
        if (step % 20 == 0)
            StartStream(StreamKind::Music, step % 40 ? "frontend" : "credits");
        if (step % 20 == 15)
            StopSounds(step % 40 ? MusicAndSpeech : RaceSounds);
        SetSoundActive(step % 30 != 29);
        UpdateSound({.race = step % 50 < 40});
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

TEST_F(SoundPlaying, ADeviceThatIsLateOrLostIsOpenedBesideTheGame)
{
    if (IsSdl3())
        GTEST_SKIP() << "it doesn't say when a device has gone";
    const auto waitFor = [](const auto& condition)
    {
        for (int i = 0; i < 1000; ++i)
        {
            if (condition())
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        return false;
    };
    EndSound();
    std::signal(SIGPIPE, SIG_IGN);
    const std::filesystem::path folder = MakeTestFolder(), pipe = folder / "heard";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0); // whoever opens it waits until somebody listens
    const auto listen = [&] { return open(pipe.c_str(), O_RDONLY | O_NONBLOCK); };
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", pipe.c_str(), 1);
    const auto isHeard = [&](int listener)
    {
        PlaySound(Sample::MenuRow);
        UpdateSound({});
        std::array<char, 4096> heard{};
        return read(listener, heard.data(), heard.size()) > 0 && std::ranges::any_of(heard, std::identity());
    };
    StartSound(); // nobody answers for now
    const int first = listen();
    EXPECT_TRUE(waitFor([&] { return isHeard(first); }));
    close(first); // the device goes with its next block
    ASSERT_TRUE(waitFor(platform::SoundDeviceIsLost));
    for (int step = 0; step < 150; ++step)
        UpdateSound({});
    const int second = listen();
    EXPECT_TRUE(waitFor([&] { return isHeard(second); }));
    close(second);
    std::filesystem::remove_all(folder);
}

TEST_F(SoundStreams, AnEngineWithoutItsFileIsSilent)
{
    engineTypes.FindOrAdd("nobody_built_this");
    BikeModelData model;
    model.engine = EngineType(engineTypes.Count() - 1);
    const EngineSound& sound = LoadEngineSound(model);
    EXPECT_EQ(sound.partVolumes[AccPart], 0);
    EXPECT_NEAR(sound.parts[IdlePart].volume[1], 0.304f, 0.001f);
    EXPECT_NEAR(sound.parts[TopPart].pitch[6], 2.612f, 0.001f);
    EXPECT_EQ(FindTweakVariable("sound/engine/nobody_built_this/basic/engine_acc_sample"),
              &sound.sampleNumbers[AccPart]);
    EXPECT_TRUE(FindTweakVariable("sound/engine/nobody_built_this/4sample/flutter/pitch_speed_idle"));
    EXPECT_TRUE(FindTweakVariable("sound/bike/aibodge/nobody_built_this_volume"));
}
