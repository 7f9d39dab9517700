#pragma once
// Whole files in memory, read once for all who want them. A level acquires the files that it will open again
// and again, and reads them as "cache|PATH". Main thread only.

#include "files/Channels.h"

/// Keeps a file in memory for as long as somebody has a copy of this.
using CachedFile = std::shared_ptr<const std::vector<std::byte>>;

/// Finds a file by the path that it was acquired with, ignoring case, or loads it.
/// Null when it can't be read.
CachedFile AcquireCachedFile(std::string_view path, ChannelError* error = nullptr);
