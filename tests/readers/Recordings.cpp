// Ghosts and replays. Their main files are given without a hash, so that every change reaches the game.

#include "core/SettingsLines.h"
#include "files/Mount.h"
#include "gamedata/Database.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Recording.h"
#include "gamedata/ReplayFiles.h"
#include "readers/Readers.h"

#include <filesystem>

using Bytes = std::vector<std::byte>;

template <class T>
static void Put(Bytes& file, size_t offset, const T& value)
{
    std::memcpy(&file[offset], &value, sizeof value);
}

/// A header with the stream that it belongs to.
struct Stored
{
    explicit Stored(size_t size) { StoreStream(Recording(size).stream, header, content); }
    StreamHeader header;
    Bytes content;
};

static PackedBike MakeBike()
{
    PackedBike bike;
    bike.type = uint8_t(BikeType::Human);
    bike.bikeModelIndex = 3;
    return bike;
}

static void WriteFile(const std::string& path, const Bytes& content)
{
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(content.data()), long(content.size()));
}

/// The stream's file of a record.
static Bytes StreamFile(const Bytes& content, size_t headerSize)
{
    Bytes file(headerSize + 4 + content.size());
    Put(file, 0, int16_t(5));
    Put(file, headerSize, uint32_t(content.size()));
    std::copy(content.begin(), content.end(), file.end() - long(content.size()));
    return file;
}

static Bytes MainFile(size_t size)
{
    Bytes file(6 + size);
    Put(file, 0, int16_t(5));
    Put(file, 2, uint32_t(size));
    return file;
}

struct StorageIsOn
{
    StorageIsOn()
    {
        [[maybe_unused]] static const bool loaded = (LoadDatabase(), true);
        LogSink = [](const char*) {};
        Switch("true");
    }
    ~StorageIsOn() { Switch("false"); }
    static void Switch(const std::string& value)
    {
        ExecuteConfigLine(("load/do_load = " + value).c_str());
        ExecuteConfigLine(("load/do_save = " + value).c_str());
    }
};

// A stream with its header, and nothing around it

static Bytes MakeRecording()
{
    const Stored stored(600);
    Bytes file(sizeof stored.header + stored.content.size());
    Put(file, 0, stored.header);
    std::copy(stored.content.begin(), stored.content.end(), file.begin() + sizeof stored.header);
    return file;
}
static bool ReadRecording(const std::string& path)
{
    Bytes file = ReadWholeFile(path);
    StreamHeader header;
    if (file.size() < sizeof header)
        return false;
    std::memcpy(&header, file.data(), sizeof header);
    const auto stream = FindStoredStream(header, std::span(file).subspan(sizeof header));
    if (!stream)
        return false;

    // As the player goes: from keyframe to keyframe, each with its inputs, and back.
    Keyframe keyframe;
    const auto go = [&](StreamPosition to)
    { std::memcpy(&keyframe, &stream->buffer[to.Offset()], sizeof keyframe); };
    int sum = 0;
    for (go(stream->first); keyframe.next; go(keyframe.next))
        for (size_t at = keyframe.endOfInputs.Offset(); at < keyframe.next.Offset(); ++at)
            sum += int(stream->buffer[at]);
    while (keyframe.previous)
        go(keyframe.previous);
    return sum >= 0;
}
static RegisterReader recording{{"recording", MakeRecording, ReadRecording}};

// Whole files

static Bytes MakeGhost()
{
    GhostHeader header;
    header.stream = Stored(ghostStreamSize).header;
    header.bike = MakeBike();
    Bytes file = MainFile(sizeof header);
    Put(file, 6, header);
    return file;
}
static bool ReadGhost(const std::string& path)
{
    static const Bytes streamFile = StreamFile(Stored(ghostStreamSize).content, 54);
    static Recording recorder(ghostStreamSize, 0);
    const StorageIsOn on;
    WriteFile(Folders().ghost + "ghosts/track_2/test/ghost", ReadWholeFile(path));
    WriteFile(Folders().ghost + "ghosts/track_2/test/ghost_", streamFile);
    chosenGhost = "test";
    bool loaded = false;
    LoadBuiltInGhost(GhostSource::Player, "save(noassert)|Player Ann", 2, recorder.stream,
                     [&](const PackedBike* bike)
                     {
                         loaded = bike;
                         AddGhostRacers(bike);
                     });
    chosenGhost.clear();
    return loaded;
}
static RegisterReader ghost{{"ghost", MakeGhost, ReadGhost}};

static Bytes MakeReplay()
{
    Bytes file = MainFile(19200);
    Put(file, 6, Stored(replayStreamSize).header);
    Put(file, 6 + 32, MakeBike());
    Put(file, 6 + 19088, 2); // the track
    return file;
}
static bool ReadReplay(const std::string& path)
{
    static const Bytes streamFile = StreamFile(Stored(replayStreamSize).content, 34);
    static Recording recorder(replayStreamSize, 0);
    const StorageIsOn on;
    Bytes file = ReadWholeFile(path);
    uint32_t hash = 0;
    for (const std::byte byte : file)
        hash = hash * 31 + uint32_t(byte);
    file.resize(file.size() + sizeof hash);
    Put(file, file.size() - sizeof hash, hash);
    WriteFile(Folders().save + "Replay test/buffer", file);
    WriteFile(Folders().save + "Replay test/buffer_", streamFile);
    bool loaded = false;
    LoadReplay("test", recorder.stream, [&](bool good) { loaded = good; });
    return loaded;
}
static RegisterReader replay{{"replay", MakeReplay, ReadReplay}};
