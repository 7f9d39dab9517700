#pragma once
// The channels over a folder of the disk, and how names in them are read: both slashes separate, letter case
// matters only when two names differ in nothing else, and no path leads out of the folder. A player's links
// may be followed for reading and writing; removing a tree removes the link alone.

#include "files/Backends.h"

class FolderFactory : public CovFactory
{
public:
    FolderFactory(std::string name, std::string folder, int blockSize);

    ChannelError OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader) override;
    /// With the option "a" the file keeps what it has, and the new bytes follow.
    ChannelError OpenSaver(const ChannelPath& path, std::unique_ptr<CovSaver>& saver) override;
    ChannelError Find(std::string_view pattern, bool directories, std::vector<FindInfo>& matches) override;
    ChannelError Remove(std::string_view path) override;
    ChannelError Replace(std::string_view path, std::string_view newPath) override;
    ChannelError MakeDirectory(std::string_view path) override;
    ChannelError RemoveDirectory(std::string_view path) override;
    ChannelError RemoveTree(std::string_view pattern) override;

private:
    std::optional<std::string> Locate(std::string_view path) const;
    std::optional<std::string> LocateNew(std::string_view path) const;
    template <class Callback>
    void ForEachMatch(std::string_view pattern, Callback callback) const;

    std::string folder; ///< without a '/' at its end
    int blockSize;
};

/// A path inside a folder in its plain form, "a/b/c"; none when it leads out of the folder, or holds a
/// character that no file name has.
std::optional<std::string> NormalisePath(std::string_view path);

/// Whether a name fits a pattern with '*' and '?', ignoring case. "*.*" fits every name.
bool MatchesPattern(const std::string& name, const std::string& pattern);
