#pragma once
// Localised texts. An id names a table in its high 16 bits and an entry in its low 16;
// only table 0 is loaded.

#include <cstddef>
#include <cstdint>
#include <span>

using TextId = uint32_t;
constexpr TextId NoText = 0xFFFFFFFF;

/// The text of an id in the chosen language; null for NoText, empty for an id that the table does not hold.
const char* LookupText(TextId id);

/// Takes over a message file's bytes as a table; false when they are damaged. The table lives for the run.
bool InstallTextTable(int table, std::span<const std::byte> messageFile);
