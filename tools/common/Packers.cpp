#include "Packers.h"

#include "core/Strings.h"
#include "files/Archives.h"

#include <algorithm>
#include <memory>
#include <set>
#include <stdexcept>

using Bytes = std::span<const std::byte>;

template <class T>
static void Append(std::vector<std::byte>& out, const T& value)
{
    const auto* bytes = reinterpret_cast<const std::byte*>(&value);
    out.insert(out.end(), bytes, bytes + sizeof(T));
}

// Matches

struct Match
{
    int distance = 0, length = 0;
};

/// Finds earlier places with the same next bytes, over a text that begins with the window's zeros.
class MatchFinder
{
public:
    MatchFinder(Bytes plain, int longest)
        : longest(longest), window(PackWindow - longest), text(size_t(window))
    {
        text.insert(text.end(), plain.begin(), plain.end());
        previous.resize(text.size(), -1);
        latest.fill(-1);
        for (int i = window - longest; i < window; ++i)
            Enter(i);
    }

    /// The longest match for the text at `at`, then enters it.
    Match Find(int at)
    {
        at += window;
        Match best;
        const int limit = std::min(longest, int(text.size()) - at);
        int tries = 256;
        for (int place = limit < ShortestMatch ? -1 : latest[Key(at)]; place >= at - window && tries-- > 0;
             place = previous[size_t(place)])
        {
            int length = 0;
            while (length < limit && text[size_t(place + length)] == text[size_t(at + length)])
                ++length;
            if (length > best.length)
                best = {at - place, length};
        }
        Enter(at);
        return best.length < ShortestMatch ? Match{} : best;
    }
    void Skip(int at) { Enter(at + window); }

private:
    size_t Key(int at) const
    {
        const auto* next = reinterpret_cast<const uint8_t*>(&text[size_t(at)]);
        return (next[0] << 10 ^ next[1] << 5 ^ next[2]) & 0x3FFFF;
    }
    void Enter(int at)
    {
        if (at + ShortestMatch > int(text.size()))
            return;
        int& head = latest[Key(at)];
        previous[size_t(at)] = head;
        head = at;
    }

    int longest, window;
    std::vector<std::byte> text;
    std::vector<int> previous;
    std::array<int, 0x40000> latest;
};

/// Calls back for each item of the packed text: a plain byte (a match of length 0) or a match.
template <class Callback>
static void ForEachItem(Bytes plain, int longestMatch, Callback callback)
{
    const auto finder = std::make_unique<MatchFinder>(plain, longestMatch);
    for (int at = 0; at < int(plain.size());)
    {
        const Match match = finder->Find(at);
        callback(at, match);
        for (int i = 1; i < match.length; ++i)
            finder->Skip(at + i);
        at += std::max(match.length, 1);
    }
}

// LZSS

static void PackLzss(Bytes plain, std::vector<std::byte>& out)
{
    size_t flagsAt = 0;
    int item = 8;
    ForEachItem(plain, LzssLongestMatch,
                [&](int at, Match match)
                {
                    if (item == 8)
                    {
                        flagsAt = out.size();
                        out.push_back({});
                        item = 0;
                    }
                    if (match.length == 0)
                    {
                        out[flagsAt] |= std::byte(1 << item);
                        out.push_back(plain[size_t(at)]);
                    }
                    else
                    {
                        const int place =
                            (2 * PackWindow - LzssLongestMatch + at - match.distance) % PackWindow;
                        out.push_back(std::byte(place));
                        out.push_back(std::byte((place >> 4 & 0xF0) | (match.length - ShortestMatch)));
                    }
                    ++item;
                });
}

// LZHUF

class BitWriter
{
public:
    explicit BitWriter(std::vector<std::byte>& out) : out(out) {}
    void Put(unsigned value, int count)
    {
        while (count-- > 0)
        {
            if (free == 0)
            {
                out.push_back({});
                free = 8;
            }
            out.back() |= std::byte((value >> count & 1) << --free);
        }
    }

private:
    std::vector<std::byte>& out;
    int free = 0;
};

static void PutSymbol(BitWriter& bits, LzhufTree& tree, int symbol)
{
    // The way up from the leaf is the code read backwards: an odd node is the second of its pair.
    unsigned code = 0;
    int length = 0;
    for (int node = tree.parent[size_t(symbol + LzhufTree::Nodes)]; node != LzhufTree::Root;
         node = tree.parent[size_t(node)])
        code |= unsigned(node & 1) << length++;
    bits.Put(code, length);
    tree.Update(symbol);
}

static void PackLzhuf(Bytes plain, std::vector<std::byte>& out)
{
    LzhufTree tree;
    BitWriter bits(out);
    ForEachItem(plain, LzhufLongestMatch,
                [&](int at, Match match)
                {
                    if (match.length == 0)
                        return PutSymbol(bits, tree, int(plain[size_t(at)]));
                    PutSymbol(bits, tree, 256 + match.length - ShortestMatch);
                    const int back = match.distance - 1;
                    const auto code = std::find_if(lzhufDistances.begin(), lzhufDistances.end(),
                                                   [&](DistanceCode code) { return code.high == back >> 6; });
                    bits.Put(unsigned(code - lzhufDistances.begin()) >> (8 - code->bits), code->bits);
                    bits.Put(unsigned(back & 63), 6);
                });
}

std::vector<std::byte> Pack(PackMethod method, Bytes plain)
{
    std::vector<std::byte> out;
    Append(out, uint32_t(plain.size()));
    if (method == PackMethod::Lzss)
        PackLzss(plain, out);
    else
        PackLzhuf(plain, out);
    return out;
}

// Archives

std::vector<std::byte> WriteArchive(std::vector<ArchiveMember> members, PackMethod bodyMethod)
{
    std::sort(members.begin(), members.end(),
              [](const ArchiveMember& a, const ArchiveMember& b)
              { return CompareTextNoCase(a.name.c_str(), b.name.c_str()) < 0; });
    std::set<uint32_t> hashes;
    std::vector<ArchiveEntry> byHash, byName;
    std::string names;
    std::vector<std::byte> data;
    for (ArchiveMember& member : members)
    {
        if (member.method != PackMethod::Stored)
            member.bytes = Pack(member.method, member.bytes);
        const uint32_t hash = ArchiveNameHash(member.name);
        ArchiveEntry entry{uint32_t(member.method), uint32_t(data.size()), uint32_t(member.bytes.size()),
                           hash};
        data.insert(data.end(), member.bytes.begin(), member.bytes.end());
        if (!hashes.insert(hash).second)
            throw std::runtime_error("the name of archive member " + member.name + " needs a change");
        if (!member.byName)
            byHash.push_back(entry);
        else
        {
            entry.key = uint32_t(names.size());
            byName.push_back(entry);
            names += member.name + '\0';
        }
    }
    std::sort(byHash.begin(), byHash.end(),
              [](const ArchiveEntry& a, const ArchiveEntry& b) { return a.key < b.key; });

    // Now that the tables' sizes are known, places count from where they should.
    const uint32_t tables = 16;
    const auto hashTable = tables, nameTable = hashTable + uint32_t(byHash.size() * sizeof(ArchiveEntry));
    const uint32_t nameTexts = nameTable + uint32_t(byName.size() * sizeof(ArchiveEntry));
    const uint32_t directorySize = nameTexts + uint32_t(names.size());
    const uint32_t bodyStart = bodyMethod == PackMethod::Stored ? 4 : 0;
    for (auto* table : {&byHash, &byName})
        for (ArchiveEntry& entry : *table)
            entry.position += bodyStart + 4 + directorySize;
    for (ArchiveEntry& entry : byName)
        entry.key += nameTexts;

    std::vector<std::byte> body;
    for (const uint32_t value :
         {directorySize, uint32_t(byHash.size()), hashTable, uint32_t(byName.size()), nameTable})
        Append(body, value);
    for (const auto* table : {&byHash, &byName})
        for (const ArchiveEntry& entry : *table)
            Append(body, entry);
    for (const char c : names)
        Append(body, c);
    body.insert(body.end(), data.begin(), data.end());

    std::vector<std::byte> archive;
    Append(archive, bodyMethod);
    if (bodyMethod != PackMethod::Stored)
        body = Pack(bodyMethod, body);
    archive.insert(archive.end(), body.begin(), body.end());
    return archive;
}
