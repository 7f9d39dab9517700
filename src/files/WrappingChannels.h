#pragma once
// Channels that hold no folder but work on another channel: their path is a path of that one.

#include "files/Backends.h"
#include "files/Packing.h"

/// "checksum|save|x": the file ends in a hash of everything before it. A reader sees the file without the
/// hash, and only when it is right. The option "hash" starts the hash from another number;
/// both sides must give it.
class ChecksumFactory : public CovFactory
{
public:
    using CovFactory::CovFactory;
    ChannelError OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader) override;
    ChannelError OpenSaver(const ChannelPath& path, std::unique_ptr<CovSaver>& saver) override;
};

/// "lzss|data|x": the plain bytes of a packed file.
class UnpackFactory : public CovFactory
{
public:
    UnpackFactory(std::string name, PackMethod method) : CovFactory(std::move(name)), method(method) {}
    ChannelError OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader) override;

private:
    PackMethod method;
};

/// "cache|x": the file out of the memory cache (MemoryCache.h), which loads it when nobody holds it.
class MemLoaderFactory : public CovFactory
{
public:
    using CovFactory::CovFactory;
    ChannelError OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader) override;
};

/// "bikes/gp/model.mesh" is the member "model.mesh" of the archive "bikes/gp.ark" (Archives.h).
class ArkFactory : public CovFactory
{
public:
    /// `below` is put before the archive's name: "data|".
    ArkFactory(std::string name, std::string below) : CovFactory(std::move(name)), below(std::move(below)) {}
    ChannelError OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader) override;

private:
    std::string below;
};
