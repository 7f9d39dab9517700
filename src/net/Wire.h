#pragma once
// What carries datagrams: the network, or memory in a test.

#include "gamedata/SessionOptions.h"
#include "net/Packets.h"
#include "platform/Udp.h"

#include <functional>

/// From which a machine looks for others. It is reached at gamePort.
constexpr uint16_t findPort = 41456;

/// Where a peer is reached.
struct NetAddress : platform::UdpAddress
{
    uint32_t alternate = 0; ///< another address of that machine, in its own network
};

enum class Line
{
    Game,
    Find
};

void WriteNetAddress(OutputPacket& packet, const NetAddress& address);
NetAddress ReadNetAddress(InputPacket& message);

class Wire
{
public:
    virtual ~Wire() = default;

    virtual bool Send(const platform::UdpAddress& to, std::span<const uint8_t> datagram) = 0;
    /// From the line for finding, to every machine of the local network.
    virtual void Broadcast(std::span<const uint8_t> datagram) = 0;
    /// None when nothing waits.
    virtual std::optional<size_t> Receive(Line line, std::span<uint8_t> buffer,
                                          platform::UdpAddress& from) = 0;
    /// Of this machine.
    virtual std::vector<uint32_t> OwnAddresses() = 0;

    using Visit = std::function<void(std::span<const uint8_t> datagram, const platform::UdpAddress& from)>;
    /// All that waits; but whoever sends more than a thousand at once doesn't stop the game.
    void ReceiveAll(Line line, const Visit& visit);
};

/// Both sockets open with their first use, and again after a failure.
class UdpWire : public Wire
{
public:
    bool Send(const platform::UdpAddress& to, std::span<const uint8_t> datagram) override;
    void Broadcast(std::span<const uint8_t> datagram) override;
    std::optional<size_t> Receive(Line line, std::span<uint8_t> buffer, platform::UdpAddress& from) override;
    std::vector<uint32_t> OwnAddresses() override;

    /// False when another program holds the line's port.
    bool MayUse(Line line) { return Open(line) != nullptr; }
    bool IsOpen() const { return sockets[0].IsOpen(); }
    void Close();

private:
    platform::UdpSocket* Open(Line line);

    platform::UdpSocket sockets[2];
};

/// The address that other players would call this machine's: a public one if there is any.
uint32_t PickPublicAddress(std::span<const uint32_t> own);
