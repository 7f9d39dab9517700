#include "files/SaveRecords.h"

#include "core/Format.h"
#include "core/Texts.h"
#include "core/TweakVariables.h"
#include "files/Backends.h"
#include "platform/Window.h"

#include <algorithm>

static BoolTweakVariable doLoad{"load/do_load", false};
static BoolTweakVariable doSave{"load/do_save", false};
static BoolTweakVariable forceCorrupt{"load/force_corrupt", false};

void (*AskPlayerHook)(const std::string& message, const std::vector<std::string>& buttons,
                      std::function<void(int button)> answered) = nullptr;

bool LoadingIsOn()
{
    return doLoad;
}
bool SavingIsOn()
{
    return doSave;
}

// The files of a record. New ones are written as ".new" and renamed to ".ready" when they are whole, the main
// file last: once it is ready, the new record is the one that counts, and what remains are names.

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

/// Gives up new files. As long as the main one is ready, the stream belongs to it.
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

static ChannelError ReadRecord(const SaveRecord& record, const LoadOptions& options)
{
    const RecordFiles files(record.path);
    const bool unfinished = Exists(files.main + ".ready");
    const auto current = [&](const std::string& file)
    { return unfinished && Exists(file + ".ready") ? file + ".ready" : file; };

    Loader loader((options.shipped ? "" : checksum) + current(files.main));
    if (!loader.IsOpen())
        return loader.Error();
    if (forceCorrupt)
    {
        forceCorrupt.SetAllowed(false);
        return ChannelError::ChecksumMismatch;
    }
    if (!ReadContent(loader, record.version, record.data, 0, 0, options.shipped))
        return ChannelError::InvalidArgument;
    if (!record.stream.empty())
    {
        Loader stream(current(files.stream));
        if (!ReadContent(stream, record.version, record.stream, reservedBytes, options.shipped ? 20 : 0,
                         options.shipped))
        {
            std::fill(record.data.begin(), record.data.end(), std::byte(0));
            return ChannelError::InvalidArgument;
        }
    }
    if (!record.makesSense || record.makesSense())
        return ChannelError::None;
    for (const std::span<std::byte> memory : {record.data, record.stream})
        std::fill(memory.begin(), memory.end(), std::byte(0));
    return ChannelError::InvalidArgument;
}

// What the player is asked

static void Ask(const LoadOptions& options, TextId text, std::initializer_list<TextId> buttons,
                std::function<void(int button)> answered)
{
    if (!AskPlayerHook)
        return answered(int(buttons.size()) - 1);
    std::vector<std::string> labels;
    for (const TextId button : buttons)
        labels.push_back(LookupText(button));
    AskPlayerHook(FormatText("%(%s%s)s", options.subject, options.name, LookupText(text)), labels,
                  std::move(answered));
}

constexpr TextId damagedText = 501, keepText = 502, replaceText = 503;
constexpr TextId unusableText = 1000, missingText = 1646;
constexpr TextId noRoomText = 1094, quitText = 149;

using Finished = std::function<void(LoadResult)>;

/// Makes the record out of what is in memory.
static void MakeAnew(const SaveRecord& record, const LoadOptions& options, const Finished& finished)
{
    const std::string path = RecordFiles(record.path).main;
    const size_t slash = path.find_last_of("/\\|");
    const std::string folder = path.substr(0, slash);
    const bool madeFolder = doSave && path[slash] != '|' && CreateDirectory(folder) == ChannelError::None;
    if (WriteSaveRecord(record))
        return finished(LoadResult::Done);

    if (madeFolder)
        RemoveDirectory(folder);
    if (!AskPlayerHook)
        return finished(LoadResult::Unusable);
    // A game that could not save anything would only disappoint later.
    Ask(options, noRoomText, {quitText}, [](int) { platform::RequestClose(); });
}

void LoadSaveRecord(const SaveRecord& record, const LoadOptions& options, Finished finished)
{
    if (!finished)
        finished = [](LoadResult) {};
    const ChannelError error = doLoad ? ReadRecord(record, options) : ChannelError::None;
    const bool missing = error == ChannelError::FileNotFound || error == ChannelError::PathNotFound;
    if (error == ChannelError::None)
        finished(LoadResult::Done);
    else if (options.keepDamaged && options.silent)
        finished(LoadResult::Unusable);
    else if (options.keepDamaged)
        Ask(options, unusableText, {}, [finished](int) { finished(LoadResult::Unusable); });
    else if (missing && !options.askBeforeMaking)
        MakeAnew(record, options, finished);
    else
        Ask(options, missing ? missingText : damagedText, {replaceText, keepText},
            [=](int button)
            {
                if (button == 0 && (!options.isStillWanted || options.isStillWanted()))
                    MakeAnew(record, options, finished);
                else
                    finished(LoadResult::Declined);
            });
}
