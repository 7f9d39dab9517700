#include "files/SaveRecords.h"

#include "core/TweakVariables.h"
#include "files/Backends.h"

#include <algorithm>

static BoolTweakVariable doLoad{"load/do_load", false};
static BoolTweakVariable doSave{"load/do_save", false};

bool IsLoadingEnabled()
{
    return doLoad;
}
bool IsSavingEnabled()
{
    return doSave;
}

// The files of a record. New ones are written as ".new" and renamed to ".ready" when they are whole, the main
// file last: once it is ready, the new record is the one that counts, and only renaming is left.

struct RecordFiles
{
    explicit RecordFiles(const std::string& path)
    {
        // Failures are this module's to judge.
        const ChannelPath parts(path);
        main = std::string(parts.root) + "(noassert," + std::string(parts.options) + ")|" +
               std::string(parts.path);
        stream = main + "_";
    }
    std::string main, stream;
};

static bool Exists(const std::string& path)
{
    return AnyFileMatches(path);
}

static bool FinishSave(const RecordFiles& files)
{
    if (!Exists(files.main + ".ready"))
        return true;
    for (const std::string& file : {files.stream, files.main})
        if (Exists(file + ".ready") && ReplaceFile(file + ".ready", file) != ChannelError::None)
            return false;
    return true;
}

void FinishInterruptedSave(const std::string& path)
{
    FinishSave(RecordFiles(path));
}

/// Discards new files. As long as the main one is ready, the stream belongs to it.
static void DiscardNewFiles(const RecordFiles& files)
{
    RemoveFile(files.main + ".ready");
    if (Exists(files.main + ".ready"))
        return;
    for (const std::string& file : {files.main + ".new", files.stream + ".ready", files.stream + ".new"})
        if (Exists(file))
            RemoveFile(file);
}

ChannelError RemoveSaveRecord(const std::string& path)
{
    const RecordFiles files(path);
    DiscardNewFiles(files);
    if (Exists(files.stream))
        RemoveFile(files.stream);
    return RemoveFile(files.main);
}

// Writing

template <class T>
static void Append(std::vector<std::byte>& out, const T& value)
{
    const auto* bytes = reinterpret_cast<const std::byte*>(&value);
    out.insert(out.end(), bytes, bytes + sizeof value);
}

constexpr size_t reservedBytes = 32;

static std::vector<std::byte> MainContent(const SaveRecord& record)
{
    std::vector<std::byte> out;
    Append(out, record.version);
    Append(out, uint32_t(record.data.size()));
    out.insert(out.end(), record.data.begin(), record.data.end());
    return out;
}

static std::vector<std::byte> StreamContent(const SaveRecord& record)
{
    std::vector<std::byte> out;
    Append(out, record.version);
    out.resize(out.size() + reservedBytes);
    Append(out, uint32_t(record.stream.size()));
    out.insert(out.end(), record.stream.begin(), record.stream.end());
    return out;
}

/// Writes a file beside the old one and reads it back.
static bool WriteNew(const std::string& wrapper, const std::string& file,
                     const std::vector<std::byte>& content)
{
    const std::string path = wrapper + file + ".new";
    Saver saver(path);
    saver.Write(content.data(), content.size());
    return saver.Close() && ReadWholeFile(path) == content;
}

constexpr const char* checksum = "checksum(noassert)|";

bool WriteSaveRecord(const SaveRecord& record)
{
    if (!doSave)
        return true;
    const RecordFiles files(record.path);
    if (!FinishSave(files))
        return false;

    const bool hasStream = !record.stream.empty();
    const auto makeReady = [](const std::string& file)
    { return ReplaceFile(file + ".new", file + ".ready") == ChannelError::None; };
    const bool ready = (!hasStream || WriteNew("", files.stream, StreamContent(record))) &&
                       WriteNew(checksum, files.main, MainContent(record)) &&
                       (!hasStream || makeReady(files.stream)) && makeReady(files.main);
    if (!ready)
    {
        DiscardNewFiles(files);
        return false;
    }
    FinishSave(files); // should it fail, the record is found under its other names
    return true;
}

// Reading

/// Fills `dest` from a file with its version, size and data. False when anything is not as expected; then
/// `dest` is untouched.
static bool ReadContent(Loader& loader, int16_t version, std::span<std::byte> dest, size_t reserved,
                        int skipped, bool mayBeLonger)
{
    bool good = int16_t(loader.ReadU16()) == version;
    for (size_t i = 0; i < reserved; ++i)
        good &= loader.ReadU8() == 0;
    if (skipped > 0)
        loader.Seek(skipped, true);
    good &= loader.ReadU32() == dest.size();
    const auto left = size_t(loader.BytesLeft());
    if (!good || loader.Error() != ChannelError::None || left < dest.size() ||
        (left > dest.size() && !mayBeLonger))
        return false;
    std::vector<std::byte> content(dest.size());
    if (loader.Read(content.data(), content.size()) != content.size())
        return false;
    std::copy(content.begin(), content.end(), dest.begin());
    return true;
}

static RecordState Damaged(const SaveRecord& record)
{
    std::ranges::fill(record.data, std::byte(0));
    return RecordState::Damaged;
}

RecordState ReadSaveRecord(const SaveRecord& record, bool shipped)
{
    if (!doLoad)
        return RecordState::Intact;
    const RecordFiles files(record.path);
    const bool unfinished = Exists(files.main + ".ready");
    const auto current = [&](const std::string& file)
    { return unfinished && Exists(file + ".ready") ? file + ".ready" : file; };

    Loader loader((shipped ? "" : checksum) + current(files.main));
    if (loader.Error() == ChannelError::FileNotFound || loader.Error() == ChannelError::PathNotFound)
        return RecordState::Missing;
    if (!loader.IsOpen())
        return RecordState::Damaged;
    if (!ReadContent(loader, record.version, record.data, 0, 0, shipped))
        return RecordState::Damaged;
    if (!record.stream.empty())
    {
        Loader stream(current(files.stream));
        if (!ReadContent(stream, record.version, record.stream, reservedBytes, shipped ? 20 : 0, shipped))
            return Damaged(record);
    }
    if (!record.makesSense || record.makesSense())
        return RecordState::Intact;
    std::ranges::fill(record.stream, std::byte(0));
    return Damaged(record);
}
