#include "platform/Udp.h"

#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <cstdint>
#include <optional>
#include <thread>

#include <unistd.h>

TEST(UdpSocket, KnowsWhoHasWritten)
{
    // It writes to itself, at an address of its process: several tests may run at once.
    const platform::UdpAddress own{127 | uint32_t(getpid() & 0xFFFF) << 8 | 1u << 24, 27001};
    platform::UdpSocket socket;
    ASSERT_TRUE(socket.Open(own, false));
    EXPECT_TRUE(socket.Send(own, std::array<uint8_t, 3>{}));
    platform::UdpAddress from;
    std::array<uint8_t, 16> buffer;
    std::optional<size_t> size;
    for (int tries = 0; tries < 5000 && !size; ++tries) // a busy machine delivers late
    {
        size = socket.Receive(buffer, from);
        std::this_thread::sleep_for(std::chrono::milliseconds(size ? 0 : 1));
    }
    EXPECT_EQ(size, 3u);
    EXPECT_EQ(from, own);

    // Whoever looks for games asks everybody.
    ASSERT_TRUE(socket.Open(own, true));
    EXPECT_TRUE(socket.Send({127 | 0xFFFFFFu << 8, 27001}, std::array<uint8_t, 3>{}));
}
