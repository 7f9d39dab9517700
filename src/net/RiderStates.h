#pragma once
// Every machine simulates all bikes, and each bike is driven by one of them, which tells the others several times a
// second where it is. They put their copy there, moved on by the time that the message took.

#include "net/Traffic.h"

/// Which of a bike's values is due.
struct BikeWatch
{
    struct Value
    {
        uint32_t last = 0;
        int owed = 0;    ///< sends: a change is sent five times
        int sentAt = -1; ///< on the count of sends; -1 never
    };
    std::array<Value, watchedValueCount> values;
    int sends = 0;
};

class RiderStates
{
public:
    /// Of a race: nothing was sent or heard yet.
    void Begin(const SessionData& session);
    /// The states of the bikes that this machine drives, to all who ride, when they are due.
    void Send(const SessionData& session, Traffic& traffic);
    static void Receive(const SessionData& session, NetPeer& from, InputPacket message);

private:
    std::vector<BikeWatch> watches; ///< by rider
};
