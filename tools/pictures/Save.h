#pragma once
// Files that are written whole.

#include <cstddef>
#include <filesystem>
#include <span>

/// Throws when it can't be written.
void Save(const std::filesystem::path& path, std::span<const std::byte> bytes);
