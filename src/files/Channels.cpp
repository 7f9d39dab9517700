#include "files/Backends.h"

#include "core/Log.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <utility>

static_assert(std::endian::native == std::endian::little, "numbers in files are little-endian");

void (*ReadErrorHook)(ChannelError error, const std::string& path) = nullptr;
void (*FileReadHook)() = nullptr;

static struct
{
    std::mutex mutex;
    ChannelError error = ChannelError::None;
    std::string path;
} pendingReport;

static void ReportChannelError(ChannelError error, const std::string& path)
{
    if (!OnMainThread())
    {
        std::lock_guard lock(pendingReport.mutex);
        pendingReport.error = error;
        pendingReport.path = path;
    }
    else if (ReadErrorHook)
        ReadErrorHook(error, path);
    else
        LogPrintf("%s: error %d\n", path, int(error));
}

void ReportErrorsOfOtherThreads()
{
    ChannelError error;
    std::string path;
    {
        std::lock_guard lock(pendingReport.mutex);
        error = std::exchange(pendingReport.error, ChannelError::None);
        path = pendingReport.path;
    }
    if (error != ChannelError::None)
        ReportChannelError(error, path);
}

// The channels

static std::vector<std::unique_ptr<CovFactory>>& Channels()
{
    // Never destroyed: static objects may still log when they end.
    static auto& channels = *new std::vector<std::unique_ptr<CovFactory>>;
    return channels;
}

static int FindChannel(std::string_view name)
{
    const auto& channels = Channels();
    const auto found = std::find_if(channels.begin(), channels.end(),
                                    [&](const auto& channel) { return channel->name == name; });
    return found == channels.end() ? -1 : int(found - channels.begin());
}

void RegisterChannel(std::unique_ptr<CovFactory> channel)
{
    if (const int index = FindChannel(channel->name); index >= 0)
        Channels()[index] = std::move(channel);
    else
        Channels().push_back(std::move(channel));
}

// Handles

CovFactory* FileHandle::Begin(const ChannelPath& path)
{
    text = path.text;
    error = ChannelError::None;
    suppressed = path.Switch("noassert");
    if (channel < 0)
        channel = FindChannel(path.root);
    if (channel >= 0)
        return Channels()[channel].get();
    Report(ChannelError::PathNotFound);
    return nullptr;
}

void FileHandle::Report(ChannelError newError)
{
    if (newError == ChannelError::None)
        return;
    if (error == ChannelError::None)
        error = newError;
    if (!suppressed)
        ReportChannelError(newError, text);
}

// Loader

Loader::Loader() = default;

Loader::Loader(std::string_view path)
{
    Open(path);
}

Loader::Loader(std::unique_ptr<CovLoader> source)
{
    Start(std::move(source));
}

Loader::~Loader()
{
    Close();
}

bool Loader::Open(std::string_view text)
{
    Close();
    const ChannelPath path(text);
    CovFactory* factory = Begin(path);
    if (!factory)
        return false;
    std::unique_ptr<CovLoader> source;
    Report(factory->OpenLoader(path, source));
    if (error != ChannelError::None)
        return false;
    Start(std::move(source));
    return true;
}

void Loader::Start(std::unique_ptr<CovLoader> source)
{
    file = std::move(source);
    size = file->size;
    if (const std::byte* contents = file->Contents())
    {
        cursor = contents;
        bufferEnd = contents + size;
        blockEnd = size;
    }
}

bool Loader::Close()
{
    const bool good = file && error == ChannelError::None;
    file.reset();
    buffer.reset();
    cursor = bufferEnd = nullptr;
    blockEnd = size = 0;
    return good;
}

void Loader::Fail(ChannelError reason)
{
    size = Tell();
    cursor = bufferEnd;
    blockEnd = size;
    Report(reason);
}

bool Loader::ReadMore(std::byte* dest, int count)
{
    cursor = bufferEnd = buffer.get();
    // The hook draws and may read files itself: it runs only before the outermost of nested reads.
    static bool reading = false;
    const bool outermost = OnMainThread() && !reading;
    if (outermost)
    {
        reading = true;
        if (FileReadHook)
            FileReadHook();
    }
    const ChannelError result = file->ReadAt(blockEnd, dest, count);
    if (outermost)
        reading = false;
    if (result != ChannelError::None)
    {
        Fail(result);
        return false;
    }
    blockEnd += count;
    return true;
}

bool Loader::NextBlock()
{
    if (!buffer)
        buffer = std::make_unique_for_overwrite<std::byte[]>(size_t(std::min(file->blockSize, size)));
    const int count = std::min(file->blockSize, size - blockEnd);
    if (!ReadMore(buffer.get(), count))
        return false;
    bufferEnd = cursor + count;
    return true;
}

size_t Loader::Read(void* dest, size_t count)
{
    auto* place = static_cast<std::byte*>(dest);
    size_t rest = count;
    while (rest > 0 && file)
    {
        if (cursor == bufferEnd)
        {
            if (blockEnd == size)
            {
                if (error == ChannelError::None)
                    Fail(ChannelError::EndOfData);
                break;
            }
            // What fills whole blocks needs no buffer in between.
            if (const int block = std::min(file->blockSize, size - blockEnd); rest >= size_t(block))
            {
                if (!ReadMore(place, block))
                    break;
                place += block;
                rest -= size_t(block);
                continue;
            }
            if (!NextBlock())
                break;
        }
        const size_t part = std::min(rest, size_t(bufferEnd - cursor));
        std::memcpy(place, cursor, part);
        cursor += part;
        place += part;
        rest -= part;
    }
    std::fill_n(place, rest, std::byte{});
    return count - rest;
}

void Loader::Seek(int offset, bool relative)
{
    if (!file || error != ChannelError::None)
        return;
    const int64_t target = int64_t(offset) + (relative ? Tell() : 0);
    if (target < 0)
        return Fail();
    if (target > size || (target == size && !file->endIsInside))
        return Fail(ChannelError::EndOfData);
    if (target == size)
        return; // leaves the position alone: readers count on it
    const int64_t fromBlockEnd = target - blockEnd;
    const std::byte* bufferStart = file->Contents() ? file->Contents() : buffer.get();
    if (fromBlockEnd <= 0 && bufferEnd && fromBlockEnd >= bufferStart - bufferEnd)
        cursor = bufferEnd + fromBlockEnd;
    else
    {
        cursor = bufferEnd = buffer.get();
        blockEnd = int(target);
    }
}

// Saver

Saver::Saver() = default;

Saver::Saver(std::string_view path)
{
    Open(path);
}

Saver::~Saver()
{
    Close();
}

bool Saver::Open(std::string_view text)
{
    Close();
    const ChannelPath path(text);
    CovFactory* factory = Begin(path);
    if (!factory)
        return false;
    Report(factory->OpenSaver(path, file));
    if (error != ChannelError::None)
        file.reset();
    return IsOpen();
}

bool Saver::Close()
{
    if (!file)
        return false;
    Flush();
    Report(file->Close());
    file.reset();
    buffer.clear();
    return error == ChannelError::None;
}

void Saver::Write(const void* source, size_t count)
{
    if (!file || error != ChannelError::None)
        return;
    const auto* bytes = static_cast<const std::byte*>(source);
    buffer.insert(buffer.end(), bytes, bytes + count);
    if (buffer.size() >= size_t(file->blockSize))
        Flush();
}

bool Saver::Flush()
{
    if (!file || error != ChannelError::None)
        return false;
    if (!buffer.empty())
        Report(file->Write(buffer.data(), buffer.size()));
    buffer.clear();
    return error == ChannelError::None;
}

// Everything that is done in one call

struct Operation : FileHandle
{
    template <class Call>
    Operation(std::string_view text, Call call)
    {
        const ChannelPath path(text);
        if (CovFactory* channel = Begin(path))
            Report(call(*channel, path.path));
    }
};

FileFinder::FileFinder(std::string_view pattern, bool directories)
{
    Operation(pattern, [&](CovFactory& channel, std::string_view path)
              { return channel.Find(path, directories, matches); });
}

const char* FileFinder::NextMatch(FindInfo* info)
{
    if (next == matches.size())
        return nullptr;
    const FindInfo& match = matches[next++];
    if (info)
        *info = match;
    return match.name.c_str();
}

bool AnyFileMatches(std::string_view pattern, bool directories)
{
    return FileFinder(pattern, directories).NextMatch() != nullptr;
}

bool IsFileName(std::string_view name)
{
    return !name.empty() && name[0] != '.' && name.find_first_of("/\\|*?") == name.npos &&
           std::none_of(name.begin(), name.end(), [](char c) { return uint8_t(c) < ' '; });
}

ChannelError RemoveFile(std::string_view path)
{
    return Operation(path, [](CovFactory& channel, std::string_view path) { return channel.Remove(path); })
        .Error();
}

ChannelError ReplaceFile(std::string_view path, std::string_view newPath)
{
    const ChannelPath place(newPath);
    return Operation(path,
                     [&](CovFactory& channel, std::string_view path) {
                         return place.root == channel.name ? channel.Replace(path, place.path)
                                                           : ChannelError::InvalidArgument;
                     })
        .Error();
}

ChannelError CreateDirectory(std::string_view path)
{
    return Operation(path,
                     [](CovFactory& channel, std::string_view path) { return channel.MakeDirectory(path); })
        .Error();
}

ChannelError RemoveDirectory(std::string_view path)
{
    return Operation(path,
                     [](CovFactory& channel, std::string_view path) { return channel.RemoveDirectory(path); })
        .Error();
}

ChannelError RemoveDirectoryTree(std::string_view pattern)
{
    return Operation(pattern,
                     [](CovFactory& channel, std::string_view path) { return channel.RemoveTree(path); })
        .Error();
}

std::vector<std::byte> ReadWholeFile(std::string_view path, ChannelError* error)
{
    constexpr int largest = 512 << 20;
    Loader loader(path);
    if (loader.BytesLeft() > largest)
        loader.Fail();
    std::vector<std::byte> bytes(size_t(loader.BytesLeft()));
    if (!bytes.empty())
        loader.Read(bytes.data(), bytes.size());
    if (loader.Error() != ChannelError::None)
        bytes.clear();
    if (error)
        *error = loader.Error();
    return bytes;
}
