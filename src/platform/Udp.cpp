#include "platform/Udp.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>

namespace platform
{
static sockaddr_in ToSocketAddress(const UdpAddress& address)
{
    sockaddr_in system{};
    system.sin_family = AF_INET;
    system.sin_addr.s_addr = address.ip;
    system.sin_port = htons(address.port);
    return system;
}

bool UdpSocket::Open(const UdpAddress& local, bool mayBroadcast)
{
    Close();
    handle = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const int on = 1;
    const sockaddr_in system = ToSocketAddress(local);
    if (handle >= 0 && (!mayBroadcast || setsockopt(handle, SOL_SOCKET, SO_BROADCAST, &on, sizeof on) == 0) &&
        bind(handle, reinterpret_cast<const sockaddr*>(&system), sizeof system) == 0)
        return true;
    Close();
    return false;
}

void UdpSocket::Close()
{
    if (handle >= 0)
        close(handle);
    handle = -1;
}

bool UdpSocket::Send(const UdpAddress& to, std::span<const uint8_t> datagram)
{
    const sockaddr_in system = ToSocketAddress(to);
    return sendto(handle, datagram.data(), datagram.size(), 0, reinterpret_cast<const sockaddr*>(&system),
                  sizeof system) == ssize_t(datagram.size());
}

std::optional<size_t> UdpSocket::Receive(std::span<uint8_t> buffer, UdpAddress& from)
{
    for (;;)
    {
        sockaddr_in system{};
        socklen_t length = sizeof system;
        const ssize_t size = recvfrom(handle, buffer.data(), buffer.size(), MSG_TRUNC,
                                      reinterpret_cast<sockaddr*>(&system), &length);
        if (size < 0)
            return {};
        if (size_t(size) > buffer.size())
            continue; // its end is lost, and so is all of it
        from = {system.sin_addr.s_addr, ntohs(system.sin_port)};
        return size_t(size);
    }
}

std::vector<NetworkInterface> ListNetworkInterfaces()
{
    constexpr size_t maxInterfaces = 10;
    std::vector<NetworkInterface> interfaces;
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0)
        return interfaces;
    const auto ipOf = [](const sockaddr* address)
    { return address ? reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr : 0; };
    for (const ifaddrs* entry = list; entry && interfaces.size() < maxInterfaces; entry = entry->ifa_next)
    {
        const bool isUp = entry->ifa_flags & IFF_UP;
        std::error_code error;
        const bool isBridge =
            std::filesystem::exists(std::string("/sys/class/net/") + entry->ifa_name + "/bridge", error);
        if (isUp && !isBridge && entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET)
            interfaces.push_back(
                {ipOf(entry->ifa_addr), entry->ifa_flags & IFF_BROADCAST ? ipOf(entry->ifa_broadaddr) : 0});
    }
    freeifaddrs(list);
    return interfaces;
}

std::vector<uint32_t> FindHost(const std::string& name)
{
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_DGRAM;
    addrinfo* list = nullptr;
    std::vector<uint32_t> addresses;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &list) != 0)
        return addresses;
    for (const addrinfo* entry = list; entry; entry = entry->ai_next)
        addresses.push_back(reinterpret_cast<const sockaddr_in*>(entry->ai_addr)->sin_addr.s_addr);
    freeaddrinfo(list);
    return addresses;
}
}
