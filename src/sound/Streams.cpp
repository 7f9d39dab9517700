#include "sound/Streams.h"

#include "core/Cheats.h"
#include "core/GameState.h"
#include "core/Log.h"
#include "files/Channels.h"
#include "gamedata/Settings.h"
#include "gamedata/Tracks.h"
#include "platform/SoundFile.h"
#include "sound/Output.h"
#include "sound/Shared.h"
#include "sound/Sound.h"
#include "sound/Soundtracks.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

static BoolTweakVariable enabled{"sound/stream/enable", true};

constexpr int streamRate = 44100;

/// Decoded sound on its way from one thread to another: frames of left and right in blocks, as many as the mixer wants at
/// a time. Neither side waits for the other.
class BlockRing
{
public:
    void SetBlockSize(int newFrames)
    {
        frames = newFrames;
        samples.resize(blockCount * FrameSpace());
    }

    // The decoder's side

    bool HasRoom() const { return written - read.load(std::memory_order_acquire) < blockCount; }
    std::span<int16_t> Next() { return Block(written); }
    void Publish() { written.store(written + 1, std::memory_order_release); }
    /// The mixer passes over what is left.
    void Discard() { discarded.store(written, std::memory_order_release); }
    bool IsPlayed() const { return CountFrom(read.load(std::memory_order_acquire)) == 0; }

    // The mixer's side

    bool IsDiscarded() const { return int32_t(discarded.load(std::memory_order_acquire) - read) > 0; }
    void PassOver() { read.store(discarded, std::memory_order_release); }
    /// Empty when there is nothing to play.
    std::span<const int16_t> Front() { return CountFrom(read) == 0 ? std::span<int16_t>() : Block(read); }
    void Pop() { read.store(read + 1, std::memory_order_release); }

private:
    static constexpr uint32_t blockCount = 128;

    size_t FrameSpace() const { return size_t(2 * frames); }
    std::span<int16_t> Block(uint32_t number)
    {
        return std::span(samples).subspan(number % blockCount * FrameSpace(), FrameSpace());
    }
    /// The newest block waits until another follows: a piece ends with its last whole block, not with padding.
    uint32_t CountFrom(uint32_t first) const
    {
        const uint32_t count = written.load(std::memory_order_acquire) - first;
        return count > 1 ? count - 1 : 0;
    }

    int frames = 0;
    std::vector<int16_t> samples;
    std::atomic<uint32_t> written = 0, read = 0, discarded = 0;
};

/// What is wanted of a player.
struct StreamWish
{
    std::string path;   ///< empty: silence
    bool again = false; ///< at its end it begins anew
};

class StreamPlayer
{
public:
    enum class State
    {
        Busy,
        Over,
        Failed
    };

    // The main thread's

    StreamKind kind{};
    std::string path;
    int startStep = 0, delay = 0;
    void Ask(const StreamWish& newWish);
    /// What has become of the last wish.
    State GetState();
    Shared<float> level;
    Shared<bool> isHeard = false; ///< else the stream stands still

    // The decoder's

    void SetBlockSize(int frames) { ring.SetBlockSize(frames); }
    void Serve();

    // The mixer's

    void Mix(std::span<float> bus);

private:
    bool TakeWish();
    bool OpenFile();
    size_t ReadFrames(std::span<int16_t> frames);
    void FillBlock();
    void Finish(State newState);

    std::mutex mutex; ///< for the next three
    StreamWish wish;
    bool isNew = false;
    State state = State::Over;

    StreamWish playing;                         ///< the decoder's own
    std::optional<platform::SoundFile> decoder; ///< gone when its file is over
    std::optional<Loader> file;                 ///< a new one each time: it stays with its first channel

    BlockRing ring;
    float heardLevel = 0; ///< the mixer's own
};
static StreamPlayer musicPlayer, speechPlayer;

void StreamPlayer::Ask(const StreamWish& newWish)
{
    const std::lock_guard lock(mutex);
    wish = newWish;
    isNew = true;
    state = State::Busy;
}

StreamPlayer::State StreamPlayer::GetState()
{
    const std::lock_guard lock(mutex);
    return state;
}

bool StreamPlayer::TakeWish()
{
    const std::lock_guard lock(mutex);
    if (isNew)
        playing = wish;
    return std::exchange(isNew, false);
}

void StreamPlayer::Finish(State newState)
{
    playing = {};
    const std::lock_guard lock(mutex);
    if (!isNew)
        state = newState;
}

bool StreamPlayer::OpenFile()
{
    decoder.reset();
    file.emplace(playing.path);
    decoder.emplace([this](std::span<std::byte> bytes)
                    { return file->Read(bytes.data(), std::min(bytes.size(), size_t(file->BytesLeft()))); });
    if (!*decoder || decoder->Rate() != streamRate || decoder->Channels() > 2)
        decoder.reset();
    return decoder.has_value();
}

/// Fills frames from the file and returns how many there were. A single channel is heard on both sides.
size_t StreamPlayer::ReadFrames(std::span<int16_t> frames)
{
    if (decoder->Channels() == 2)
        return decoder->Read(frames) / 2;
    const size_t count = decoder->Read(frames.first(frames.size() / 2));
    for (size_t i = count; i-- > 0;)
        frames[2 * i] = frames[2 * i + 1] = frames[i];
    return count;
}

/// Music that begins again does so within the block: the beat goes on.
void StreamPlayer::FillBlock()
{
    std::span<int16_t> rest = ring.Next();
    for (bool isFresh = false; !rest.empty(); isFresh = true)
    {
        const size_t count = ReadFrames(rest);
        rest = rest.subspan(2 * count);
        const bool isEmpty = isFresh && count == 0;
        if (!rest.empty() && (!playing.again || isEmpty || !OpenFile()))
        {
            std::fill(rest.begin(), rest.end(), int16_t(0));
            decoder.reset();
            break;
        }
    }
    ring.Publish();
}

void StreamPlayer::Serve()
{
    if (TakeWish())
    {
        ring.Discard();
        decoder.reset();
        if (playing.path.empty())
            Finish(State::Over);
        else if (!OpenFile())
            Finish(State::Failed);
    }
    while (decoder && isHeard && ring.HasRoom())
        FillBlock();
    if (!decoder && !playing.path.empty() && ring.IsPlayed())
        Finish(State::Over);
}

void StreamPlayer::Mix(std::span<float> bus)
{
    const bool isCut = ring.IsDiscarded();
    const float target = isHeard && !isCut ? float(level) : 0.0f;
    const std::span<const int16_t> block = ring.Front();
    if (!block.empty() && (target > 0 || heardLevel > 0))
    {
        const size_t frames = bus.size() / 2, blockFrames = block.size() / 2;
        const float change = (target - heardLevel) / float(frames);
        for (size_t i = 0; i < frames; ++i, heardLevel += change)
        {
            const size_t from = i * blockFrames / frames; // another rate has another number of frames
            bus[2 * i] += float(block[2 * from]) * heardLevel;
            bus[2 * i + 1] += float(block[2 * from + 1]) * heardLevel;
        }
        heardLevel = target;
        ring.Pop();
    }
    if (!isCut)
        return;
    ring.PassOver();
    heardLevel = isHeard ? float(level) : 0.0f; // a piece begins with its own edge
}

static std::jthread decoderThread; ///< ends before the players do

static void Decode(const std::stop_token& end)
{
    constexpr std::chrono::milliseconds rest{8};
    for (; !end.stop_requested(); std::this_thread::sleep_for(rest))
        for (StreamPlayer* const player : {&musicPlayer, &speechPlayer})
            player->Serve();
}

void PrepareStreams()
{
    const platform::SoundFormat& format = OutputFormat();
    for (StreamPlayer* const player : {&musicPlayer, &speechPlayer})
        player->SetBlockSize((format.frames * streamRate + format.rate - 1) / format.rate);
}

void StartStreams()
{
    decoderThread = std::jthread(Decode);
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

/// 0 to 1: music and speech step back while a race stands still.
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
        StartStream(kind);
    else if (kind == StreamKind::Music)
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

/// At its end a stream goes on to another piece, or is over.
static void UpdatePlayer(StreamPlayer& player)
{
    if (player.kind == StreamKind::None)
        return;
    const StreamPlayer::State state = player.GetState();
    if (state == StreamPlayer::State::Failed)
        LogPrintf("Not to be played: %s\n", player.path);
    const bool goesOn = player.kind == StreamKind::AnyTrack || player.kind == StreamKind::Soundtrack;
    if (state == StreamPlayer::State::Over && goesOn)
        Play(player, player.kind, {});
    else if (state != StreamPlayer::State::Busy)
        player.kind = StreamKind::None;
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
