#pragma once
// Writers of the packed forms that the game reads (files/Packing.h, files/Archives.h).

#include "files/Packing.h"

#include <string>

/// A packed stream: size and code.
std::vector<std::byte> Pack(PackMethod method, std::span<const std::byte> plain);

struct ArchiveMember
{
    std::string name; ///< without a folder
    std::vector<std::byte> bytes;
    PackMethod method = PackMethod::Stored;
    bool byName = false; ///< stands in the table of names, not in that of hashes
};
/// Throws when two names have the same hash: the game could not tell the members apart.
std::vector<std::byte> WriteArchive(std::vector<ArchiveMember> members,
                                    PackMethod bodyMethod = PackMethod::Stored);
