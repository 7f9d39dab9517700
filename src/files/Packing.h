#pragma once
// The two packed forms of data files: LZSS, which unpacks fast, and LZHUF, which packs tighter. A packed
// stream is its unpacked size (4 bytes) and the code. Both codes copy from the last 4096 bytes that came out,
// which are zeros before the first. tools/common/Packers.h writes them.

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

/// The numbers are those of archives; any other one there means Stored.
enum class PackMethod : uint32_t
{
    Stored = 0,
    Lzss = 1,
    Lzhuf = 2,
};

/// The plain bytes of a packed stream. None when it ends too early, or claims a size that it can't have.
std::optional<std::vector<std::byte>> Unpack(PackMethod method, std::span<const std::byte> stream);

constexpr int PackWindow = 4096;
constexpr int ShortestMatch = 3;
constexpr int LzssLongestMatch = 18;
constexpr int LzhufLongestMatch = 60;

/// The Huffman tree of LZHUF, which learns from every symbol. Symbols below 256 are bytes; 256 and above say
/// how long a match is.
class LzhufTree
{
public:
    static constexpr int Symbols = 256 - 2 + LzhufLongestMatch;
    static constexpr int Nodes = 2 * Symbols - 1;
    static constexpr int Root = Nodes - 1;

    LzhufTree();
    /// Counts a symbol and moves its leaf to where its frequency belongs.
    void Update(int symbol);

    // Children come in pairs: `child` and the one after it.
    // A value of Nodes or more is a leaf, symbol + Nodes.
    std::array<uint16_t, Nodes> child;
    std::array<uint16_t, Nodes + Symbols> parent;

private:
    void HalveFrequencies();
    std::array<uint16_t, Nodes + 1> frequency;
};

/// The upper six bits of a distance have a code of 3 to 8 bits, shorter for the near ones; the lower six
/// follow as they are.
struct DistanceCode
{
    uint8_t high;
    uint8_t bits;
};
/// By the next eight bits of the stream.
extern const std::array<DistanceCode, 256> lzhufDistances;
