#include "net/Wire.h"

#include "core/TweakVariables.h"

#include <algorithm>

/// For a machine with several, or several games on one machine; empty: all.
static StringTweakVariable<40> ownAddress{"net/address", ""};

static bool IsLoopback(uint32_t ip)
{
    return (ip & 0xFF) == 127;
}

static uint32_t ChosenAddress()
{
    if (!*ownAddress)
        return 0;
    const std::vector<uint32_t> found = platform::FindHost(ownAddress.Text());
    return found.empty() ? 0 : found.front();
}

void Wire::ReceiveAll(Line line, const Visit& visit)
{
    uint8_t buffer[2048];
    platform::UdpAddress from;
    for (int left = 1000; left > 0; --left)
        if (const std::optional<size_t> size = Receive(line, buffer, from))
            visit({buffer, *size}, from);
        else
            return;
}

platform::UdpSocket* UdpWire::Open(Line line)
{
    platform::UdpSocket& socket = sockets[int(line)];
    const bool finds = line == Line::Find;
    const bool isOpen = socket.IsOpen() || socket.Open({ChosenAddress(), finds ? findPort : gamePort}, finds);
    return isOpen ? &socket : nullptr;
}

void UdpWire::Close()
{
    for (platform::UdpSocket& socket : sockets)
        socket.Close();
}

bool UdpWire::Send(const platform::UdpAddress& to, std::span<const uint8_t> datagram)
{
    platform::UdpSocket* const socket = Open(Line::Game);
    return socket && socket->Send(to, datagram);
}

void UdpWire::Broadcast(std::span<const uint8_t> datagram)
{
    platform::UdpSocket* const socket = Open(Line::Find);
    if (!socket)
        return;
    if (const uint32_t own = ChosenAddress(); IsLoopback(own))
    {
        // Games on one machine have neighbouring addresses, which no broadcast reaches.
        for (uint32_t last = 1; last <= 32; ++last)
            socket->Send({(own & 0xFFFFFF) | last << 24, gamePort}, datagram);
        return;
    }
    // The general broadcast address uses one interface only, and none at all without a default route.
    socket->Send({0xFFFFFFFF, gamePort}, datagram);
    for (const platform::NetworkInterface& interface : platform::ListNetworkInterfaces())
        if (interface.broadcast != 0 && !IsLoopback(interface.ip))
            socket->Send({interface.broadcast, gamePort}, datagram);
}

std::optional<size_t> UdpWire::Receive(Line line, std::span<uint8_t> buffer, platform::UdpAddress& from)
{
    platform::UdpSocket* const socket = Open(line);
    return socket ? socket->Receive(buffer, from) : std::nullopt;
}

std::vector<uint32_t> UdpWire::OwnAddresses()
{
    if (const uint32_t chosen = ChosenAddress())
        return {chosen};
    std::vector<uint32_t> own;
    for (const platform::NetworkInterface& interface : platform::ListNetworkInterfaces())
        own.push_back(interface.ip);
    return own;
}

uint32_t PickPublicAddress(std::span<const uint32_t> own)
{
    const auto isPrivate = [](uint32_t ip)
    { return (ip & 0xFF) == 10 || (ip & 0xFFFF) == (192 | 168 << 8) || IsLoopback(ip); };
    auto found = std::ranges::find_if_not(own, isPrivate);
    if (found == own.end())
        found = std::ranges::find_if_not(own, IsLoopback);
    return found == own.end() ? 0 : *found;
}

void WriteNetAddress(OutputPacket& packet, const NetAddress& address)
{
    packet.Put(address.ip, address.port, address.alternate);
}

NetAddress ReadNetAddress(InputPacket& message)
{
    NetAddress address;
    address.ip = message.Get<uint32_t>();
    address.port = message.Get<uint16_t>();
    address.alternate = message.Get<uint32_t>();
    return address;
}
