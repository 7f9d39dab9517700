#pragma once
// A hosted session can be listed by a master server, which hears of it by heartbeats and asks back. Whoever looks for a
// game then asks us. Without a master in the settings only the questions of others are answered.

#include "net/Session.h"

#include <string>

class Reporter
{
public:
    /// How starting went; the numbers belong to the protocol.
    enum class Result
    {
        Good = 0,
        NoAddress = 3 ///< the master's name is unknown
    };
    explicit Reporter(Wire& wire) : wire(wire) {}

    Result Start(const Session& session, uint32_t seed);
    /// With a last word to the master.
    void Stop();
    bool IsRunning() const { return session != nullptr; }
    /// Once a step.
    void Poll(uint32_t milliseconds);
    void Answer(std::span<const uint8_t> question, const platform::UdpAddress& from);

    /// Something that the host should read. Whoever shows it clears it.
    std::string problem;

private:
    enum Change
    {
        Periodic = 0,
        Changed = 1,
        ShutsDown = 2,
        Retry = 3
    };
    void SendHeartbeat(Change change);
    void Send(const platform::UdpAddress& to, const std::string& bytes) const;
    std::string MakeHeader(uint8_t type) const;
    std::string Describe() const;

    enum class List
    {
        Server,
        Players,
        Teams
    };
    std::vector<int> KeysOf(List list) const;
    std::string ValueOf(List list, int key, size_t player) const;
    void WriteValues(std::string& reply, List list, std::span<const uint8_t> keys, bool all) const;
    std::string AnswerInText() const;
    bool AnswerStatus(std::string& reply, std::span<const uint8_t> lists) const;

    Wire& wire;
    const Session* session = nullptr;
    platform::UdpAddress master;                            ///< without an address nobody is told
    std::string instance;                                   ///< four bytes that tell this start from others
    std::string described;                                  ///< as the last heartbeat said
    uint32_t now = 0, lastHeartbeat = 0, lastKeepAlive = 0; ///< milliseconds
    bool hasReported = false;
    int attempts = 1; ///< to be asked back; 0 once that has happened, -1 when the master refuses us
};

/// Questions begin as no session's datagram does.
bool IsQuestion(std::span<const uint8_t> datagram);
/// A challenge enciphered with the game's key, in letters.
std::string AnswerChallenge(std::string_view challenge, std::string_view key);
