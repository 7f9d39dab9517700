#include "files/Packing.h"

#include <algorithm>
#include <climits>
#include <cstring>

using Bytes = std::span<const std::byte>;

/// Copies a match from `distance` bytes back. What lies before the first byte is zeros.
static void CopyMatch(std::span<std::byte> plain, size_t at, size_t distance, size_t length)
{
    std::byte* dest = plain.data() + at;
    if (distance > at)
    {
        const size_t zeros = std::min(length, distance - at);
        std::memset(dest, 0, zeros);
        dest += zeros, length -= zeros;
        if (length == 0)
            return;
    }
    const std::byte* source = dest - distance;
    // Sixteen at a time is faster, where the ranges don't overlap and the surplus has room.
    if (distance >= 16 && size_t(plain.data() + plain.size() - dest) >= length + 16)
        for (size_t i = 0; i < length; i += 16)
            std::memcpy(dest + i, source + i, 16);
    else
        for (size_t i = 0; i < length; ++i)
            dest[i] = source[i];
}

// LZSS: a byte of eight flags, then for each a plain byte (1) or a match of two bytes (0).

static bool UnpackLzss(Bytes code, std::span<std::byte> plain)
{
    // A match names its place in a ring of 4096 bytes, and the first byte that came out went to this place.
    constexpr size_t ringStart = PackWindow - LzssLongestMatch;
    const auto* next = reinterpret_cast<const uint8_t*>(code.data());
    const uint8_t* const end = next + code.size();
    unsigned flags = 0;
    for (size_t at = 0; at < plain.size();)
    {
        flags >>= 1;
        if (!(flags & 0x100))
        {
            if (next == end)
                return false;
            flags = *next++ | 0xFF00u;
        }
        if (flags & 1)
        {
            if (next == end)
                return false;
            plain[at++] = std::byte(*next++);
            continue;
        }
        if (end - next < 2)
            return false;
        const size_t place = next[0] | (next[1] & 0xF0u) << 4;
        const size_t length = std::min<size_t>((next[1] & 0x0Fu) + ShortestMatch, plain.size() - at);
        next += 2;
        const size_t distance = (ringStart + at - place - 1) % PackWindow + 1;
        CopyMatch(plain, at, distance, length);
        at += length;
    }
    return true;
}

// LZHUF

static constexpr std::array<DistanceCode, 256> MakeDistanceCodes()
{
    constexpr int codesOfLength[] = {0, 0, 0, 1, 3, 8, 12, 24, 16};
    std::array<DistanceCode, 256> codes{};
    size_t at = 0;
    uint8_t high = 0;
    for (uint8_t bits = 3; bits <= 8; ++bits)
        for (int i = 0; i < codesOfLength[bits]; ++i, ++high)
            for (int repeat = 0; repeat < 256 >> bits; ++repeat)
                codes[at++] = {high, bits};
    return codes;
}
constexpr std::array<DistanceCode, 256> lzhufDistances = MakeDistanceCodes();

LzhufTree::LzhufTree()
{
    for (int i = 0; i < Symbols; ++i)
    {
        frequency[i] = 1;
        child[i] = uint16_t(i + Nodes);
        parent[i + Nodes] = uint16_t(i);
    }
    for (int i = 0, node = Symbols; node < Nodes; i += 2, ++node)
    {
        frequency[node] = uint16_t(frequency[i] + frequency[i + 1]);
        child[node] = uint16_t(i);
        parent[i] = parent[i + 1] = uint16_t(node);
    }
    frequency[Nodes] = 0xFFFF; // stops every search upwards
    parent[Root] = 0;
}

void LzhufTree::HalveFrequencies()
{
    // Collect the leaves, then rebuild the tree above them.
    int leaf = 0;
    for (int i = 0; i < Nodes; ++i)
        if (child[i] >= Nodes)
        {
            frequency[leaf] = uint16_t((frequency[i] + 1) / 2);
            child[leaf++] = child[i];
        }
    for (int i = 0, node = Symbols; node < Nodes; i += 2, ++node)
    {
        const auto sum = uint16_t(frequency[i] + frequency[i + 1]);
        int place = node;
        while (sum < frequency[place - 1])
            --place;
        std::copy_backward(&frequency[place], &frequency[node], &frequency[node] + 1);
        std::copy_backward(&child[place], &child[node], &child[node] + 1);
        frequency[place] = sum;
        child[place] = uint16_t(i);
    }
    for (int i = 0; i < Nodes; ++i)
    {
        parent[child[i]] = uint16_t(i);
        if (child[i] < Nodes)
            parent[child[i] + 1] = uint16_t(i);
    }
}

void LzhufTree::Update(int symbol)
{
    constexpr uint16_t highestFrequency = 0x8000;
    if (frequency[Root] == highestFrequency)
        HalveFrequencies();
    int node = parent[symbol + Nodes];
    do
    {
        const uint16_t count = ++frequency[node];
        if (count > frequency[node + 1])
        {
            // Change places with the last node that is now rarer.
            int other = node + 1;
            while (count > frequency[other + 1])
                ++other;
            frequency[node] = frequency[other];
            frequency[other] = count;
            std::swap(child[node], child[other]);
            for (const int moved : {node, other})
            {
                parent[child[moved]] = uint16_t(moved);
                if (child[moved] < Nodes)
                    parent[child[moved] + 1] = uint16_t(moved);
            }
            node = other;
        }
        node = parent[node];
    } while (node != 0);
}

/// Takes bits from the top of each byte; zeros follow the last one.
class BitReader
{
public:
    explicit BitReader(Bytes code)
        : next(reinterpret_cast<const uint8_t*>(code.data())), end(next + code.size())
    {
    }

    /// Makes at least 56 bits ready to be taken.
    void Fill()
    {
        if (end - next >= 8)
        {
            uint64_t word;
            std::memcpy(&word, next, sizeof word);
            bits |= __builtin_bswap64(word) >> held;
            next += (63 - held) >> 3;
            held |= 56;
            return;
        }
        for (; held <= 56; held += 8)
            if (next < end)
                bits |= uint64_t(*next++) << (56 - held);
            else
                paddedBits += 8;
    }
    unsigned Peek(int count) const { return unsigned(bits >> (64 - count)); }
    void Skip(int count)
    {
        bits <<= count;
        held -= count;
    }
    unsigned Take(int count)
    {
        const unsigned value = Peek(count);
        Skip(count);
        return value;
    }
    bool HasOverrun() const { return held < paddedBits; }

private:
    const uint8_t* next;
    const uint8_t* end;
    uint64_t bits = 0;
    int held = 0;
    int paddedBits = 0; ///< how many bits came from beyond the end
};

static bool UnpackLzhuf(Bytes code, std::span<std::byte> plain)
{
    LzhufTree tree;
    BitReader reader(code);
    for (size_t at = 0; at < plain.size();)
    {
        // One filling is enough: no leaf lies deeper than 24, as frequencies end at 0x8000.
        reader.Fill();
        int node = tree.child[LzhufTree::Root];
        while (node < LzhufTree::Nodes)
            node = tree.child[node + int(reader.Take(1))];
        const int symbol = node - LzhufTree::Nodes;
        tree.Update(symbol);
        if (symbol < 256)
            plain[at++] = std::byte(symbol);
        else
        {
            const DistanceCode distance = lzhufDistances[reader.Peek(8)];
            reader.Skip(distance.bits);
            const size_t back = size_t(distance.high) << 6 | reader.Take(6);
            const size_t length = std::min<size_t>(size_t(symbol - 256 + ShortestMatch), plain.size() - at);
            CopyMatch(plain, at, back + 1, length);
            at += length;
        }
        if (reader.HasOverrun())
            return false;
    }
    return true;
}

std::optional<std::vector<std::byte>> Unpack(PackMethod method, Bytes stream)
{
    uint32_t size;
    if (stream.size() < sizeof size)
        return std::nullopt;
    std::memcpy(&size, stream.data(), sizeof size);
    const Bytes code = stream.subspan(sizeof size);

    // No packed byte can stand for more bytes than this: a match takes 17 bits of LZSS and 10 of LZHUF.
    const uint64_t maxExpansion = method == PackMethod::Lzss ? 9 : 48;
    if (size > INT_MAX || size > code.size() * maxExpansion)
        return std::nullopt;
    std::vector<std::byte> plain(size);
    const bool whole = method == PackMethod::Lzss ? UnpackLzss(code, plain) : UnpackLzhuf(code, plain);
    if (!whole)
        return std::nullopt;
    return plain;
}
