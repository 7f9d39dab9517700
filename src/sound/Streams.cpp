#include "sound/Streams.h"

#include "core/Cheats.h"
#include "core/GameState.h"
#include "core/Log.h"
#include "gamedata/Settings.h"
#include "gamedata/Tracks.h"
#include "sound/Output.h"
#include "sound/Sound.h"
#include "sound/Soundtracks.h"
#include "sound/StreamPlayer.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

static BoolTweakVariable enabled{"sound/stream/enable", true};

static StreamPlayer musicPlayer, speechPlayer;

static std::jthread decoderThread; ///< ends before the players do

void DecodeStreams()
{
    musicPlayer.Serve();
    speechPlayer.Serve();
}

static void RunDecoder(const std::stop_token& end)
{
    constexpr std::chrono::milliseconds rest{8};
    for (; !end.stop_requested(); std::this_thread::sleep_for(rest))
        DecodeStreams();
}

void PrepareStreams()
{
    const platform::SoundFormat& format = OutputFormat();
    for (StreamPlayer* const player : {&musicPlayer, &speechPlayer})
        player->SetBlockSize((format.frames * streamRate + format.rate - 1) / format.rate);
}

void StartStreams()
{
    decoderThread = std::jthread(RunDecoder);
}

void EndStreams()
{
    decoderThread = {};
}

void MixStreams(std::span<float> bus)
{
    musicPlayer.Mix(bus);
    speechPlayer.Mix(bus);
}

// What follows decides, on the main thread, what plays and how loud.

/// 0 to 1: music and speech fade out while a race stands still.
static float musicPresence = 1, speechPresence = 1;

static StreamPlayer& PlayerOf(StreamKind kind)
{
    return kind == StreamKind::Speech ? speechPlayer : musicPlayer;
}

static bool StreamsAreOn()
{
    return SoundIsOn() && enabled;
}

/// The file of a stream that begins, or goes on to its next piece.
static std::string ChooseFile(StreamKind kind, const std::string& name)
{
    if (kind == StreamKind::Soundtrack)
        return PickSong();
    const std::string piece = kind == StreamKind::AnyTrack ? PickTrackMusic() : name;
    if (piece.empty())
        return {};
    return (kind == StreamKind::Speech ? "speech(noassert)|" : "music(noassert)|") + piece + ".ogg";
}

static void Play(StreamPlayer& player, StreamKind kind, const std::string& name)
{
    player.path = ChooseFile(kind, name);
    player.kind = player.path.empty() ? StreamKind::None : kind;
    player.Ask({player.path, kind == StreamKind::Music});
}

void StartStream(StreamKind kind, const std::string& name, int delay)
{
    if (!StreamsAreOn())
        return;
    StreamPlayer& player = PlayerOf(kind);
    player.startStep = StepCounter;
    player.delay = delay;
    player.failures = 0;
    Play(player, kind, name);
}

void StopStream(StreamKind kind)
{
    PlayerOf(kind).kind = StreamKind::None;
    PlayerOf(kind).Ask({});
}

void StopAllStreams()
{
    StopStream(StreamKind::Music);
    StopStream(StreamKind::Speech);
}

void EndSong()
{
    const StreamKind kind = musicPlayer.kind;
    if (kind == StreamKind::AnyTrack || kind == StreamKind::Soundtrack)
        musicPlayer.Ask({}); // UpdatePlayer goes on, unless the same press chooses a piece
    else if (kind == StreamKind::Music && GetGameStateFlags() & InRace && musicPresence == 1)
        StopStream(kind);
}

bool IsStreamPlaying(StreamKind kind)
{
    return StreamsAreOn() && PlayerOf(kind).kind != StreamKind::None;
}

void StartMenuMusic()
{
    constexpr int everywhere = 2; // players want their own music in the menus too
    if (settings.shuffleMode == everywhere)
        StartStream(StreamKind::Soundtrack);
    else
        StartStream(StreamKind::Music, "frontend");
}

void StartRaceMusic(int track)
{
    if (settings.musicMode == SettingsRecord::RandomGameTrack)
        StartStream(StreamKind::AnyTrack);
    else if (settings.musicMode == SettingsRecord::OwnSoundtrack)
        StartStream(StreamKind::Soundtrack);
    else
        StartStream(StreamKind::Music, TrackMusic(track));
}

static float LevelOf(StreamKind kind)
{
    const bool inRace = GetGameStateFlags() & InRace;
    const float effects = float(settings.effectsVolume) * 0.1f;
    switch (kind)
    {
    case StreamKind::Music:
    case StreamKind::AnyTrack:
    case StreamKind::Soundtrack:
        return float(inRace ? settings.raceMusicVolume : settings.musicVolume) * 0.1f * musicPresence *
               soundFaders.music * (renderCheats[Cheat::Brringadingding] ? 0.666f : 1.0f);
    case StreamKind::Jingle:
        return settings.musicVolume == 0 ? 0 : effects * musicPresence * soundFaders.music;
    case StreamKind::RaceJingle:
        return effects * musicPresence * soundFaders.effects * soundFaders.jingle;
    case StreamKind::Speech:
        return float(settings.speechVolume) * 0.1f * speechPresence * soundFaders.speech;
    default:
        return 0;
    }
}

/// What follows a piece that has ended or can't be played: one bad song must not silence the others.
static void GoOn(StreamPlayer& player, bool hasFailed)
{
    constexpr int patience = 20;
    if (hasFailed)
        LogPrintf("Can't be played: %s\n", player.path);
    player.failures = hasFailed ? player.failures + 1 : 0;
    const bool hasMore = player.kind == StreamKind::AnyTrack || player.kind == StreamKind::Soundtrack;
    if (hasMore && player.failures < patience)
        Play(player, player.kind, {});
    else
        player.kind = StreamKind::None;
}

static void UpdatePlayer(StreamPlayer& player)
{
    if (player.kind == StreamKind::None)
        return;
    const StreamPlayer::State state = player.GetState();
    if (state != StreamPlayer::State::Busy)
        GoOn(player, state == StreamPlayer::State::Failed);
    if (StepCounter - player.startStep > player.delay)
        player.delay = 0;
    player.level = LevelOf(player.kind);
    player.isHeard = player.level > 0.0001f && player.delay == 0 && StreamsAreOn();
}

void UpdateStreams(const SoundScene& scene)
{
    const float change = !scene.music ? -0.075f : scene.musicMayReturn ? 0.05f : 0;
    if (!scene.musicStays)
        for (float* const presence : {&musicPresence, &speechPresence})
            *presence = std::clamp(*presence + change, 0.0f, 1.0f);
    UpdatePlayer(musicPlayer);
    UpdatePlayer(speechPlayer);
}

void SetStreamPresence(float presence)
{
    musicPresence = speechPresence = presence;
}
