#include "core/Texts.h"

#include <bit>
#include <cstring>
#include <vector>

// A message file: the number of entries, then for each the offset of its text, then the texts. Offsets count
// from the end of the first word.

static_assert(std::endian::native == std::endian::little);

namespace
{
struct TextTable
{
    std::vector<char> bytes; ///< all after the first word
    std::vector<uint32_t> offsets;
};
}

static std::vector<TextTable>& Tables()
{
    static std::vector<TextTable> tables;
    return tables;
}

const char* LookupText(TextId id)
{
    if (id == NoText)
        return nullptr;
    const size_t table = id >> 16, entry = id & 0xFFFF;
    if (table >= Tables().size() || entry >= Tables()[table].offsets.size())
        return "";
    return Tables()[table].bytes.data() + Tables()[table].offsets[entry];
}

bool InstallTextTable(int table, std::span<const std::byte> messageFile)
{
    int32_t count;
    if (messageFile.size() < sizeof count)
        return false;
    std::memcpy(&count, messageFile.data(), sizeof count);
    if (count < 0)
        return false;
    const std::span<const std::byte> rest = messageFile.subspan(sizeof count);

    TextTable result;
    if (count > 0)
    {
        if (size_t(count) > rest.size() / sizeof(uint32_t) || rest.back() != std::byte(0))
            return false;
        result.offsets.resize(count);
        std::memcpy(result.offsets.data(), rest.data(), count * sizeof(uint32_t));
        for (const uint32_t offset : result.offsets)
            if (offset < count * sizeof(uint32_t) || offset >= rest.size())
                return false;
        result.bytes.resize(rest.size());
        std::memcpy(result.bytes.data(), rest.data(), rest.size());
    }
    if (Tables().size() <= size_t(table))
        Tables().resize(table + 1);
    Tables()[table] = std::move(result);
    return true;
}
