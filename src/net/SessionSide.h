#pragma once
// What a host does differently from its guests: Host.cpp, Guest.cpp.

#include "net/Grid.h"
#include "net/SharedSettings.h"

/// What both work with.
struct SessionParts
{
    SessionData& session;
    Traffic& traffic;
    SharedSettings& settings;
    Grid& grid;
};

class SessionSide : protected SessionParts
{
public:
    explicit SessionSide(const SessionParts& parts) : SessionParts(parts) {}
    virtual ~SessionSide() = default;

    /// In each poll, after everybody was heard. False when the session has ended.
    virtual bool Update() = 0;
    /// `peer` is null for strangers. False when the sender has no business here.
    virtual bool Take(NetPeer* peer, const platform::UdpAddress& from, int type,
                      std::span<const uint8_t> bytes) = 0;
};

/// `seed` makes the peers' numbers differ from those of the previous session.
std::unique_ptr<SessionSide> MakeHost(const SessionParts& parts, uint32_t seed);
std::unique_ptr<SessionSide> MakeGuest(const SessionParts& parts);
