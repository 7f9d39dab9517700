#pragma once
// Archives, "FOLDER.ark": all files of one data folder in one file. Each of them may be packed, and the whole may be
// packed again. With an archive "rudoz_2004.ark" in the data folder the game reads archives only, and no loose files.
//
//     u32 method of the body
//     body:  u32 directory size, directory, members
//     directory:  u32 hash entries, u32 their offset, u32 name entries, u32 their offset, the tables, the names
//     entry:  u32 method, u32 offset of the member, u32 its size, u32 name hash or offset of the name
//
// Offsets in the directory count from its own start; those of members from the start of the file, or from the start of
// the unpacked body. A member is in one table or in both: sorted by hash, sorted by name ignoring case.
// tools/common/Packers.h writes archives.

#include <cstdint>
#include <string_view>

struct ArchiveEntry
{
    uint32_t method, position, size;
    uint32_t key; ///< name hash or offset of the name
};

/// Ignores the case of plain letters. Bytes count as signed.
constexpr uint32_t ArchiveNameHash(std::string_view name)
{
    uint32_t hash = 0;
    for (const char c : name)
        hash = hash * 31 + uint32_t(int32_t(int8_t(c)) + (c >= 'A' && c <= 'Z' ? 32 : 0));
    return hash;
}

/// Forgets the archive that is open. Members that somebody still reads stay readable.
void CloseArkArchive();
