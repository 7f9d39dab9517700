#pragma once
// Games on the local network: calling for them, asking one address, and what a host answers. Both searches run without
// a session and are polled 60 times a second.

#include "net/Wire.h"

#include <string>

struct SessionData;

struct FoundSession
{
    uint32_t ip = 0;
    int freePlaces = 0, players = 0;
    std::string host{}; ///< its player's name
    bool isRacing = false;
    /// As in SessionOptions.
    uint8_t aiDifficulty = 0, grid = 0, scoring = 0, laps = 0, collisions = 0;
    int championship = 0;
};

class LanSearch
{
public:
    static constexpr size_t maxFound = 25;

    /// Searches for one second. What was found before stays until the first answer, or until the end if there is none.
    void Begin();
    void Poll(Wire& wire);
    bool IsRunning() const { return pollsLeft > 0; }

    std::vector<FoundSession> found;

private:
    static constexpr int polls = 60;

    void Read(std::span<const uint8_t> datagram, const platform::UdpAddress& from);

    int pollsLeft = 0;
    bool hasAnswers = false;
};

/// What is ridden at an address.
class LanQuestion
{
public:
    static constexpr int noAnswer = 4;

    void Begin(const platform::UdpAddress& address);
    void Poll(Wire& wire);
    bool IsRunning() const { return pollsLeft > 0; }

    platform::UdpAddress target;
    int championship = noAnswer;

private:
    int pollsLeft = 0;
};

/// What the host of `session` says to whoever looks for games, or asks this one.
void AnswerFind(const SessionData& session, Wire& wire, const platform::UdpAddress& from);
void AnswerQuery(const SessionData& session, Wire& wire, const platform::UdpAddress& from);
/// Sends a message of one byte that belongs to no session.
void SendBareMessage(Wire& wire, const platform::UdpAddress& to, uint8_t type);
/// A machine without a session says so to whoever thinks that it has one.
void RefuseAll(Wire& wire);
