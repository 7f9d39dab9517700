#pragma once
// Behind the handles of Channels.h: a channel is a CovFactory, which opens the source of a Loader or the
// target of a Saver. A source knows only how to fetch bytes from a position; buffers, numbers, seeking and
// the rule for errors are the handles' work. A back-end that works on another channel holds a handle on it.

#include "files/Channels.h"

#include <optional>

/// A channel path taken apart: "root(options)|path". The parts point into the given text.
struct ChannelPath
{
    explicit ChannelPath(std::string_view text);

    /// The value of an option: "7" for "hash=7" and "hash7", empty for a bare "hash",
    /// none when it isn't there.
    std::optional<std::string_view> Option(std::string_view key) const;
    /// Whether an option is there and not 0.
    bool Switch(std::string_view key) const;

    std::string_view text; ///< all of it
    std::string_view root, options, path;
};

/// The number in an option's value: decimal, 0x and hexadecimal or 0 and octal.
int OptionNumber(std::string_view value);

class CovLoader
{
public:
    virtual ~CovLoader() = default;
    /// Fetches bytes that all lie inside the size.
    virtual ChannelError ReadAt(int position, std::byte* dest, int count) = 0;
    /// The whole file, when it lies in memory.
    virtual const std::byte* Contents() const { return nullptr; }

    int size = 0;
    int blockSize = 1024;    ///< how much a handle fetches at once
    bool endIsInside = true; ///< seeking to the size is allowed
};

class CovSaver
{
public:
    virtual ~CovSaver() = default;
    virtual ChannelError Write(const std::byte* source, size_t count) = 0;
    virtual ChannelError Close() = 0;

    int blockSize = 1024; ///< how much a handle collects
};

/// Serves bytes that lie in memory.
class MemoryLoader : public CovLoader
{
public:
    explicit MemoryLoader(std::shared_ptr<const std::vector<std::byte>> bytes) : bytes(std::move(bytes))
    {
        size = int(this->bytes->size());
    }
    explicit MemoryLoader(std::vector<std::byte> bytes)
        : MemoryLoader(std::make_shared<const std::vector<std::byte>>(std::move(bytes)))
    {
    }
    ChannelError ReadAt(int position, std::byte* dest, int count) override
    {
        std::memcpy(dest, bytes->data() + position, size_t(count));
        return ChannelError::None;
    }
    const std::byte* Contents() const override { return bytes->data(); }

private:
    std::shared_ptr<const std::vector<std::byte>> bytes;
};

/// A channel. What it does not offer is an invalid argument.
class CovFactory
{
public:
    explicit CovFactory(std::string name) : name(std::move(name)) {}
    virtual ~CovFactory() = default;

    using Path = std::string_view;
    virtual ChannelError OpenLoader(const ChannelPath&, std::unique_ptr<CovLoader>&) { return notSupported; }
    virtual ChannelError OpenSaver(const ChannelPath&, std::unique_ptr<CovSaver>&) { return notSupported; }
    /// A folder that isn't there has no matches.
    virtual ChannelError Find(Path, bool /*directories*/, std::vector<FindInfo>&) { return notSupported; }
    virtual ChannelError Remove(Path) { return notSupported; }
    virtual ChannelError Replace(Path, Path /*newPath*/) { return notSupported; }
    virtual ChannelError MakeDirectory(Path) { return notSupported; }
    virtual ChannelError RemoveDirectory(Path) { return notSupported; }
    virtual ChannelError RemoveTree(Path /*pattern*/) { return notSupported; }

    const std::string name;

private:
    static constexpr ChannelError notSupported = ChannelError::InvalidArgument;
};

/// Adds a channel, or replaces the one that has its name. Only while no file is open.
void RegisterChannel(std::unique_ptr<CovFactory> channel);
