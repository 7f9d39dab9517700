#include "net/Lan.h"

#include "gamedata/RaceClasses.h"
#include "gamedata/SessionOptions.h"
#include "gamedata/StoredValues.h"
#include "net/Datagrams.h"
#include "net/Messages.h"
#include "net/Players.h"
#include "net/Reporting.h"
#include "net/SessionData.h"

#include <algorithm>

constexpr size_t replySize = 768;
constexpr size_t nameSize = 50;
constexpr uint8_t replyVersion = 1;

void SendBareMessage(Wire& wire, const platform::UdpAddress& to, uint8_t type)
{
    const uint8_t datagram[] = {0, 0, type};
    wire.Send(to, datagram);
}

void RefuseAll(Wire& wire)
{
    wire.ReceiveAll(Line::Game,
                    [&](auto datagram, const auto& from)
                    {
                        if (datagram.size() > datagramHeader && datagram[datagramHeader] != GoAway &&
                            !IsQuestion(datagram))
                            SendBareMessage(wire, from, GoAway);
                    });
}

// Finding

/// Whoever calls for games has no number; hosts know the call by its type.
static std::array<uint8_t, 3> MakeSearchMessage(uint8_t type)
{
    return {1, 0, type};
}

void LanSearch::Begin()
{
    pollsLeft = polls;
    hasAnswers = false;
}

void LanSearch::Poll(Wire& wire)
{
    if (!IsRunning())
        return;
    const bool hasCalled = pollsLeft < polls; // else these are late answers to the last search
    for (const Line line : {Line::Game, Line::Find})
        wire.ReceiveAll(line,
                        [&](auto datagram, const auto& from)
                        {
                            if (hasCalled)
                                Read(datagram, from);
                        });
    if (pollsLeft % 15 == 0)
        wire.Broadcast(MakeSearchMessage(Find));
    if (--pollsLeft == 0 && !hasAnswers)
        found.clear();
}

void LanSearch::Read(std::span<const uint8_t> datagram, const platform::UdpAddress& from)
{
    if (datagram.size() <= datagramHeader || datagram[datagramHeader] != FindReply)
        return;
    InputPacket reply(datagram.subspan(datagramHeader + 1));
    if (reply.Get<uint8_t>() != replyVersion)
        return;
    ReadNetAddress(reply); // it is reached at the address that the reply came from
    FoundSession session{.ip = from.ip};
    session.freePlaces = reply.Get<uint8_t>();
    session.players = reply.Get<uint8_t>();
    const auto name = reply.Get<std::array<char, nameSize>>();
    session.host = CleanText({name.data(), name.size()}, nameSize - 1);
    session.isRacing = reply.Get<uint8_t>() != 0;
    SessionOptions options;
    for (uint8_t* value :
         {&options.aiDifficulty, &options.grid, &options.scoring, &options.laps, &options.collisions})
        *value = reply.Get<uint8_t>();
    session.championship = reply.Get<uint8_t>();
    if (reply.IsShort() || session.championship >= championshipCount)
        return;
    options.Check();
    session.aiDifficulty = options.aiDifficulty;
    session.grid = options.grid;
    session.scoring = options.scoring;
    session.laps = options.laps;
    session.collisions = options.collisions;

    if (!hasAnswers)
        found.clear();
    hasAnswers = true;
    const auto isSame = [&](const FoundSession& other) { return other.ip == from.ip; };
    if (found.size() < maxFound && std::ranges::none_of(found, isSame))
        found.push_back(session);
}

void AnswerFind(const SessionData& session, Wire& wire, const platform::UdpAddress& from)
{
    const NetPeer& here = *session.here;
    const SessionOptions& options = session.options;
    SizedOutputPacket<replySize> reply;
    reply.Put(uint8_t(here.id >> 8), uint8_t(here.id), FindReply, replyVersion);
    WriteNetAddress(reply, here.address);
    reply.Put(uint8_t(session.CountFreePlaces()), uint8_t(session.CountPlayers()));
    std::array<char, nameSize> name{};
    CopyText(name, here.players[0].name);
    reply.Put(name, uint8_t(session.IsRaceOn()));
    reply.Put(options.aiDifficulty, options.grid, options.scoring, options.laps, options.collisions,
              uint8_t(session.championship));
    wire.Send(from, reply.Bytes());
}

// Asking

void LanQuestion::Begin(const platform::UdpAddress& address)
{
    target = address;
    championship = noAnswer;
    pollsLeft = 240;
}

void LanQuestion::Poll(Wire& wire)
{
    if (!IsRunning())
        return;
    if (pollsLeft % 60 == 0)
        wire.Send(target, MakeSearchMessage(Query));
    --pollsLeft;
    wire.ReceiveAll(Line::Game,
                    [&](auto datagram, const auto& from)
                    {
                        if (from.ip != target.ip || datagram.size() != datagramHeader + 2 ||
                            datagram[datagramHeader] != QueryReply ||
                            datagram[datagramHeader + 1] >= noAnswer)
                            return;
                        championship = datagram[datagramHeader + 1];
                        pollsLeft = 0;
                    });
}

void AnswerQuery(const SessionData& session, Wire& wire, const platform::UdpAddress& from)
{
    const uint8_t reply[] = {uint8_t(session.here->id >> 8), uint8_t(session.here->id), QueryReply,
                             uint8_t(session.championship)};
    wire.Send(from, reply);
}
