// What a session is made of, each piece alone.

#include "net/Grid.h"
#include "net/SharedSettings.h"

#include "Party.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

/// Machines with one player each, numbered 4, 8, 12 and so on; we are the first.
struct Known : SessionData
{
    explicit Known(SessionOptions& options, int count) : SessionData(options)
    {
        options.aiDifficulty = uint8_t(AIDifficulty::Off);
        for (int i = 1; i <= count; ++i)
        {
            NetPeer& peer = *AddPeer();
            peer.state = PeerState::Lobby;
            peer.playerCount = 1;
            SetPeerId(peer, uint16_t(4 * i));
        }
        here = host = peers[0].get();
    }
};

TEST(Datagrams, HoldMessagesOfAllLengths)
{
    std::vector<std::vector<uint8_t>> sent, heard;
    DatagramBuilder datagram;
    for (const size_t length : {1, 255, 256, 300, 2})
        datagram.Add(sent.emplace_back(length, uint8_t(sent.size() + 1)));
    ForEachMessage(datagram.Finish(4),
                   [&](int type, std::span<const uint8_t> message)
                   {
                       heard.emplace_back(message.begin(), message.end());
                       heard.back()[0] = uint8_t(type);
                       return true;
                   });
    EXPECT_EQ(heard, sent);
}

TEST(Grids, AreOrderedAsTheHostHasChosen)
{
    SessionOptions options;
    options.scoring = uint8_t(Scoring::Stunt); // the last race was one for times
    Known session(options, 4);
    constexpr uint32_t points[] = {20, 40, 10, 30};
    for (size_t i = 0; i < 4; ++i)
        session.peers[i]->players[0].points = points[i];
    struct Case
    {
        SessionOptions::Grid order;
        std::vector<int> players;
    };
    for (const auto& [order, players] : {Case{SessionOptions::LastResult, {12, 4, 8, 16}},
                                         {SessionOptions::Qualified, {12, 4, 8, 16}},
                                         {SessionOptions::LastResultReversed, {16, 8, 4, 12}},
                                         {SessionOptions::Points, {8, 16, 4, 12}},
                                         {SessionOptions::PointsReversed, {12, 4, 16, 8}}})
    {
        session.riders = {{.player = 4, .result = 5100},
                          {.player = 8, .result = 5200 | 1 << 29}, // the leader has lapped him
                          {.player = 12, .result = 5000}};         // and 16 has not arrived
        options.grid = order;
        Grid(session).Fill();
        std::vector<int> grid;
        for (const NetRider& rider : session.riders)
            grid.push_back(rider.player);
        EXPECT_EQ(grid, players) << int(order);
    }
}

TEST(Traffic, ReachesNeighboursBehindTheSameRouter)
{
    MemoryNetwork network;
    MemoryWire wire(network, IpOf(0)), neighbour(network, IpOf(1));
    SessionOptions options;
    Known session(options, 2);
    Traffic traffic(session, wire);
    traffic.publicAddress = IpOf(50); // the router's
    NetPeer& peer = *session.peers[1];
    peer.address = {{IpOf(50), 5000}, IpOf(1)};
    SizedOutputPacket<1000> message;
    message.Put(std::array<uint8_t, 1000>{});
    for (int i = 0; i < 2; ++i)
        traffic.Queue(peer, message);
    traffic.Flush(peer);
    uint8_t buffer[2048];
    platform::UdpAddress from;
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(neighbour.Receive(Line::Game, buffer, from), 1002u) << "no datagram holds both";
}

TEST(SharedSettings, WhatIsLateChangesNothing)
{
    MemoryNetwork network;
    MemoryWire wire(network, IpOf(0));
    SessionOptions ours, theirs;
    Known host(ours, 2), guest(theirs, 2);
    Traffic traffic(host, wire), noTraffic(guest, wire);
    SharedSettings written(host, traffic), read(guest, noTraffic);
    NetPeer& peer = *host.peers[1];
    const auto send = [&](int laps)
    {
        ours.laps = uint8_t(laps);
        written.Write();
        written.SendMissing(peer, true);
        const std::span<const uint8_t> bytes = peer.outgoing.Finish(4);
        const std::vector<uint8_t> datagram(bytes.begin(), bytes.end());
        peer.outgoing.Clear();
        peer.sinceMessage = longAgo;
        return datagram;
    };
    const auto hear = [&](const std::vector<uint8_t>& datagram)
    {
        ForEachMessage(datagram,
                       [&](int type, std::span<const uint8_t> message)
                       {
                           read.Read(type, message);
                           return true;
                       });
        return int(theirs.laps);
    };
    const std::vector<uint8_t> first = send(3), second = send(4);
    EXPECT_EQ(hear(second), 4);
    EXPECT_EQ(hear(first), 4);
    EXPECT_EQ(hear(send(5)), 5);
}
