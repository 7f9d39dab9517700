// Machines meet, learn of each other and part again.

#include "core/SettingsLines.h"
#include "net/Messages.h"
#include "net/NetTexts.h"
#include "net/Reporting.h"

#include "Party.h"

#include <gtest/gtest.h>

#include <set>

static std::vector<std::string> NamesAt(const Session& session)
{
    std::vector<std::string> names;
    for (const auto& [peer, player] : session.CollectRoster(Session::WithOwn))
        names.push_back(player->name);
    std::ranges::sort(names);
    return names;
}

TEST(Sessions, AllWhoJoinKnowAllOthers)
{
    Party party(3);
    party.machines[0]->options.laps = 5;
    party.machines[1]->wire.own = {IpOf(50)}; // its address in another network
    party.JoinAll();
    party.Run(400);
    for (int i = 0; i < 4; ++i)
    {
        EXPECT_TRUE(party[i].active) << i;
        EXPECT_EQ(NamesAt(party[i]),
                  (std::vector<std::string>{"Player 0", "Player 1", "Player 2", "Player 3"}))
            << i;
        EXPECT_EQ(party[i].options.laps, 5);
        EXPECT_EQ(party[i].host->id, party[0].here->id);
    }
}

TEST(Sessions, EveryPlayerTalksInAnotherColour)
{
    Party party(2);
    for (const int guest : {1, 2})
        party.Join(guest, 4);
    party.Run(400);
    std::set<int> colours;
    for (const auto& [peer, player] : party[1].CollectRoster(Session::WithOwn))
        colours.insert(player->colour);
    EXPECT_EQ(colours.size(), 9u);
}

TEST(Sessions, GuestsOfANewGameKnowItsOptionsAtOnce)
{
    Party party(1);
    party.machines[0]->options.laps = 5;
    party.JoinAll();
    party.Run(20);
    EXPECT_EQ(party[1].options.laps, 5);
}

TEST(Sessions, APoorConnectionDelaysButNeverDisconnects)
{
    Party party(5);
    party.network.faults = {.delay = 6, .jitter = 2, .lossPercent = 20, .repeatPercent = 10};
    party.JoinAll();
    party.Run(3600);
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(NamesAt(party[i]).size(), 6u) << i;
}

TEST(Sessions, RefusedPlayersLearnWhy)
{
    Party party(6);
    party.Join(1, 1, 2); // another class
    for (int i = 2; i < 6; ++i)
        party.Join(i, 4); // 16 of 15
    party.Run(300);
    EXPECT_FALSE(party[1].active);
    const auto isFull = [&](int i) { return party[i].failure == textGameFull; };
    EXPECT_EQ(isFull(2) + isFull(3) + isFull(4) + isFull(5), 1);
    EXPECT_EQ(party[0].CountPlayers(), 13);

    party[6].Join({IpOf(77), gamePort}, 0, party.machines[6]->Players()); // nobody is there
    party.Run(500);
    EXPECT_EQ(party[6].failure, TextId(textNoAnswer));
}

TEST(Sessions, LeavingEndsWhatItMust)
{
    Party party(3);
    party.JoinAll();
    party.Run(300);
    party[1].Leave();
    party.Run(100);
    EXPECT_EQ(NamesAt(party[2]).size(), 3u);
    EXPECT_EQ(party[0].departed.size(), 1u);

    party[0].Disconnect(party[3].here->id);
    party.Run(100);
    EXPECT_EQ(party[3].failure, TextId(textDisconnected));

    party[0].Leave();
    party.Run(10);
    EXPECT_FALSE(party[2].active);
    EXPECT_EQ(party[2].failure, TextId(textHostHasLeft));
}

TEST(Sessions, VanishedPeersAreMissedAfterSomeSeconds)
{
    Party party(2);
    party.JoinAll();
    party.Run(300);
    party.machines.erase(party.machines.begin() + 2);
    party.network.faults.lossPercent = 0;
    party.Run(900);
    EXPECT_EQ(party[0].CountPlayers(), 2);
    party.network.faults.lossPercent = 100;
    party.Run(600);
    EXPECT_EQ(party[1].failure, TextId(textConnectionLost));
}

TEST(Sessions, PeersAwayTooLongLoseTheConnection)
{
    Party party(1);
    party.JoinAll();
    party.Run(300);
    for (int i = 0; i < 800; ++i)
    {
        party.network.Advance();
        party[0].Poll(PeerState::Lobby);
    }
    party.Run(100);
    EXPECT_EQ(party[1].failure, TextId(textConnectionLost)) << "and the game goes on";
}

TEST(Sessions, NobodyHidesFromTheHost)
{
    Party party(1);
    party.JoinAll();
    party[1].here->players[0].notRacing = true;
    party.Run(300);
    EXPECT_EQ(NamesAt(party[0]).size(), 2u);
}

/// Somebody whose address others forge must not be flooded with answers.
TEST(Sessions, ForgedDatagramsHaveShortAnswers)
{
    MemoryNetwork network;
    MemoryWire wire(network, IpOf(0)), other(network, IpOf(1));
    SessionOptions options;
    Session host(Session::Kind::Lan, options, wire);
    host.Host(0, {{.name = "Host"}});
    const auto send = [&](const OutputPacket& message)
    {
        DatagramBuilder datagram;
        datagram.Add(message.Bytes());
        other.Send({IpOf(0), gamePort}, datagram.Finish(0));
        network.Advance();
        host.Poll(PeerState::Lobby);
    };
    for (const int newer : {1, 0}) // a program whose messages differ from ours stays outside
    {
        SizedOutputPacket<32> request;
        request.Put(JoinRequest);
        request.Put<uint32_t>(1);
        request.Put(uint16_t(protocolVersion + newer));
        request.Put<uint16_t>(1); // player
        WriteNetAddress(request, {});
        request.Put<uint8_t>(0);
        send(request);
        EXPECT_EQ(host.CountPlayers(), 2 - newer);
    }
    SizedOutputPacket<32> talk;
    talk.Put(ChatLines, uint32_t(0), uint32_t(1), std::array{'H', 'i', '\0'});
    send(talk);
    EXPECT_TRUE(host.lines.empty()) << "whoever has only asked to come in says nothing";
    for (int guess = 1; guess <= 20; ++guess) // anybody may know the host's number
    {
        SizedOutputPacket<256> answer;
        answer.Put(JoinAnswer);
        answer.Put(uint16_t(host.here->id + 4 * guess));
        answer.Put<uint8_t>(1);
        WriteNetAddress(answer, {});
        answer.Put<uint16_t>(64);
        NetPlayer().WriteRecord(answer);
        send(answer);
    }
    for (int i = 0; i < 600; ++i)
        host.Poll(PeerState::Lobby);
    EXPECT_LT(wire.sent, 100u);

    wire.sent = 0;
    for (int i = 0; i < 6000; ++i)
    {
        other.Send({IpOf(0), gamePort}, std::array<uint8_t, 3>{1, 0, Find});
        if (i % 100 == 0)
            host.Poll(PeerState::Lobby);
    }
    EXPECT_LT(wire.sent, 5000u) << "in a second";
}

TEST(Sessions, ProgramsWithoutOneRefuseEachOtherOnce)
{
    MemoryNetwork network;
    MemoryWire one(network, IpOf(0)), other(network, IpOf(1));
    SendBareMessage(one, {IpOf(1), gamePort}, PeerStatus);
    for (int i = 0; i < 10; ++i)
    {
        network.Advance();
        RefuseAll(other);
        RefuseAll(one);
    }
    EXPECT_EQ(network.count, 2u);
}

TEST(Sessions, LinesReachEverybodyOnce)
{
    Party party(2);
    party.network.faults = {.delay = 3, .jitter = 2, .lossPercent = 30, .repeatPercent = 20};
    party.JoinAll();
    party.Run(1200);
    party[1].Say("Who rides a Corvanti?");
    party[1].Say("100 % %1 %s");
    party.Run(1200);
    for (int i = 0; i < 3; ++i)
    {
        std::vector<std::string> said;
        for (const SessionLine& line : party[i].lines)
            if (!line.sender.empty())
                said.push_back(line.text);
        EXPECT_EQ(said, (std::vector<std::string>{"Who rides a Corvanti?", "100 % %1 %s"})) << i;
    }
    for (int i = 0; i < 40; ++i)
        party[0].Say(std::to_string(i));
    EXPECT_EQ(party[0].lines.back().text, "39") << "however long they talk";
}

TEST(Sessions, HostsAreFoundAndAsked)
{
    Party party(1);
    party.machines.push_back(std::make_unique<Machine>(party.network, 2));
    party[2].Host(3, party.machines[2]->Players(2));
    LanSearch search;
    LanQuestion question;
    Wire& wire = party.machines[1]->wire;
    const auto find = [&]
    {
        search.Begin();
        while (search.IsRunning())
        {
            party.Run(1);
            search.Poll(wire);
        }
    };
    find();
    ASSERT_EQ(search.found.size(), 2u);
    const FoundSession& found = search.found[search.found[0].ip == IpOf(2) ? 0 : 1];
    EXPECT_EQ(found.host, "Player 2");
    EXPECT_EQ(found.players, 2);
    EXPECT_EQ(found.freePlaces, 8);
    EXPECT_EQ(found.championship, 3);
    EXPECT_FALSE(found.isRacing);

    question.Begin({IpOf(2), gamePort});
    while (question.IsRunning())
    {
        party.Run(1);
        question.Poll(wire);
    }
    EXPECT_EQ(question.championship, 3);
    question.Begin({IpOf(50), gamePort});
    while (question.IsRunning())
        question.Poll(wire);
    EXPECT_EQ(question.championship, int(LanQuestion::noAnswer));

    AnswerFind(party[2], party.machines[2]->wire, {IpOf(1), findPort}); // to the last call, and late
    party[2].Leave();
    find();
    EXPECT_EQ(search.found.size(), 1u) << "the other game is over";
    party[0].Leave();
    find();
    EXPECT_TRUE(search.found.empty());
}

TEST(Reports, AMasterWhoDoesNotAnswerHearsLittle)
{
    ExecuteConfigLine("net/master/address=10.0.0.9");
    Party party(0);
    Reporter reporter(party.machines[0]->wire);
    reporter.Start(party[0], 1);
    const auto hear = [&]
    {
        int heartbeats = 0;
        uint8_t buffer[2048];
        platform::UdpAddress from;
        while (party.network.Take({IpOf(8), 27900}, buffer, from))
            heartbeats += buffer[0] == 3;
        return heartbeats;
    };
    for (uint32_t second = 100; second < 160; ++second)
        reporter.Poll(1000 * second);
    EXPECT_EQ(hear(), 4);
    EXPECT_FALSE(reporter.problem.empty());
    reporter.Stop();
    EXPECT_EQ(hear(), 1) << "the game is over";
    ExecuteConfigLine("net/master/address=");
}

TEST(Reports, QuestionsAboutAGameAreAnswered)
{
    Party party(1);
    MemoryWire asker(party.network, IpOf(9));
    Reporter reporter(party.machines[0]->wire);
    reporter.Start(party[0], 1);
    party[0].answerQuestion = [&](std::span<const uint8_t> question, const platform::UdpAddress& from)
    { reporter.Answer(question, from); };
    const auto ask = [&](const std::string& question) -> std::string
    {
        asker.Send({IpOf(0), gamePort}, {reinterpret_cast<const uint8_t*>(question.data()), question.size()});
        party.Run(2);
        uint8_t reply[2048];
        platform::UdpAddress from;
        const auto size = asker.Receive(Line::Game, reply, from);
        return size ? std::string(reply, reply + *size) : "none";
    };
    const std::string head = "\xFE\xFD";
    EXPECT_EQ(ask(head + std::string("\0keyz\2\1\4\0\0", 10)), std::string("\0keyzPlayer 0\00041455\0", 20));
    EXPECT_EQ(ask(head + std::string("\0keyz\7\1", 7)), "none") << "a list longer than the question";
    EXPECT_EQ(ask(head + "\2keyz" + std::string(40, 'e')), "\5keyz" + std::string(32, 'e'));
    EXPECT_NE(ask("\\status\\").find("\\player_0\\Player 0\\"), std::string::npos);
    EXPECT_EQ(AnswerChallenge("Plaintext", "Key"), "u/MW6NlArwrT") << "as the cipher's known example";
}
