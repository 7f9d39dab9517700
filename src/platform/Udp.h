#pragma once
// Datagrams over IPv4, and the addresses of this machine. Nothing here waits except FindHost.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace platform
{
struct UdpAddress
{
    uint32_t ip = 0; ///< in network order: the first number of "192.168.0.12" is the low byte
    uint16_t port = 0;
    bool operator==(const UdpAddress&) const = default;
};

class UdpSocket
{
public:
    UdpSocket() = default;
    ~UdpSocket() { Close(); }
    UdpSocket(const UdpSocket&) = delete;

    /// At an address of this machine, 0 for all of them. False when the port is taken or there is no network.
    bool Open(const UdpAddress& local, bool mayBroadcast);
    void Close();
    bool IsOpen() const { return handle >= 0; }

    /// False when the datagram was not taken whole.
    bool Send(const UdpAddress& to, std::span<const uint8_t> datagram);
    /// The next datagram that fits into the buffer; none when nothing waits.
    std::optional<size_t> Receive(std::span<uint8_t> buffer, UdpAddress& from);

private:
    int handle = -1;
};

struct NetworkInterface
{
    uint32_t ip = 0, broadcast = 0; ///< 0: it has none
};
/// Those that are up, without bridges to containers and virtual machines, which lead to no other player.
std::vector<NetworkInterface> ListNetworkInterfaces();

/// The addresses of a name or of a number such as "192.168.0.12". A name may take seconds.
std::vector<uint32_t> FindHost(const std::string& name);
}
