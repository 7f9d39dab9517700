#pragma once
// What goes to the other machines of a session: several messages in one datagram.

#include "net/SessionData.h"

class Traffic
{
public:
    Traffic(SessionData& session, Wire& wire) : wire(wire), session(session) {}

    /// Whether there is room for what can wait.
    bool MaySend(const NetPeer& peer) const;
    void Queue(NetPeer& peer, const OutputPacket& message);
    void Flush(NetPeer& peer);
    void Goodbye(NetPeer& peer, int reason);

    Wire& wire;
    uint32_t publicAddress = 0; ///< by which others reach this machine, when it is not its own
    int sinceRiderStates = longAgo;
    int sinceStateChange = longAgo; ///< of this machine; the others should know soon

private:
    void Send(const NetAddress& to, std::span<const uint8_t> datagram);

    SessionData& session;
};
