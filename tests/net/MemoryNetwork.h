#pragma once
// A network in memory: machines with addresses, and between them lines that delay, lose, repeat, reorder and damage
// datagrams, the same way for the same seed.

#include "core/Random.h"
#include "net/Wire.h"

#include <algorithm>
#include <vector>

struct LineFaults
{
    int delay = 0, jitter = 0; ///< polls
    int lossPercent = 0, repeatPercent = 0, damagePercent = 0;
    int damages = 1; ///< bits of a damaged datagram
};

class MemoryNetwork
{
public:
    explicit MemoryNetwork(uint64_t seed = 1) : random(seed) {}

    /// A sixtieth of a second.
    void Advance() { ++now; }

    int Draw(int count) { return count > 0 ? int(NextRandom(random) % count) : 0; }
    bool Happens(int percent) { return Draw(100) < percent; }

    void Carry(const platform::UdpAddress& from, const platform::UdpAddress& to,
               std::span<const uint8_t> datagram)
    {
        ++count;
        if (keepsHeard && heard.size() < 2000 && Happens(10))
            heard.emplace_back(datagram.begin(), datagram.end());
        if (Happens(faults.lossPercent))
            return;
        for (int copies = 1 + Happens(faults.repeatPercent); copies > 0; --copies)
        {
            Letter letter{from,
                          to,
                          now + faults.delay + Draw(2 * faults.jitter + 1) - faults.jitter,
                          {datagram.begin(), datagram.end()}};
            for (int i = Happens(faults.damagePercent) ? faults.damages : 0; i > 0; --i)
                letter.bytes[size_t(Draw(int(letter.bytes.size())))] ^= uint8_t(1 << Draw(8));
            letters.push_back(std::move(letter));
        }
    }

    std::optional<size_t> Take(const platform::UdpAddress& at, std::span<uint8_t> buffer,
                               platform::UdpAddress& from)
    {
        const auto found = std::ranges::find_if(letters, [&](const Letter& letter)
                                                { return letter.to == at && letter.arrives <= now; });
        if (found == letters.end())
            return {};
        const size_t size = std::min(found->bytes.size(), buffer.size());
        std::copy_n(found->bytes.begin(), size, buffer.begin());
        from = found->from;
        letters.erase(found);
        return size;
    }

    LineFaults faults;
    std::vector<uint32_t> machines;
    size_t count = 0; ///< of datagrams so far
    bool keepsHeard = false;
    std::vector<std::vector<uint8_t>> heard; ///< some of them

private:
    struct Letter
    {
        platform::UdpAddress from, to;
        int arrives;
        std::vector<uint8_t> bytes;
    };
    std::vector<Letter> letters;
    int now = 0;
    uint64_t random;
};

class MemoryWire : public Wire
{
public:
    MemoryWire(MemoryNetwork& network, uint32_t ip) : own{ip}, network(network), ip(ip)
    {
        network.machines.push_back(ip);
    }

    bool Send(const platform::UdpAddress& to, std::span<const uint8_t> datagram) override
    {
        sent += datagram.size();
        network.Carry({ip, gamePort}, to, datagram);
        return true;
    }
    void Broadcast(std::span<const uint8_t> datagram) override
    {
        for (const uint32_t machine : network.machines)
            network.Carry({ip, findPort}, {machine, gamePort}, datagram);
    }
    std::optional<size_t> Receive(Line line, std::span<uint8_t> buffer, platform::UdpAddress& from) override
    {
        return network.Take({ip, line == Line::Game ? gamePort : findPort}, buffer, from);
    }
    std::vector<uint32_t> OwnAddresses() override { return own; }

    std::vector<uint32_t> own; ///< addresses
    size_t sent = 0;           ///< bytes

private:
    MemoryNetwork& network;
    const uint32_t ip;
};
