#pragma once
// What the host tells all others is kept in numbered slots. Each is rewritten in every poll; if its bytes have changed,
// its version rises and everybody needs it again. Guests take newer versions only and report what they have.
//
//     0, 3   nothing yet          4   whose machines drive the bikes
//     1      the options          5   results
//     2      who is there         6   points of all players
//     7 up   one rider of the next race each

#include "net/Traffic.h"

#include <numeric>

class SharedSettings
{
public:
    SharedSettings(SessionData& session, Traffic& traffic) : session(session), traffic(traffic) {}

    uint32_t VersionSum() const { return std::accumulate(versions.begin(), versions.end(), 0u); }

    // On the host

    /// The next race is ridden with the options as they are now.
    void BeginRace() { raceOptions = versions[OptionsSlot]; }
    void Write();
    void SendMissing(NetPeer& peer, bool maySend);
    void TakeReport(NetPeer& peer, InputPacket& message) const;

    // On the others

    void Read(int type, std::span<const uint8_t> bytes);
    void SendReport(bool maySend);
    bool KnowsOptions() const { return versions[OptionsSlot] > 0; }
    /// The one that comes next, once all of it is known.
    void TakeNewRace();
    uint32_t NewestRace() const { return news[0].race; }
    bool isOutdated = false; ///< the host has newer versions

private:
    void WriteSlot(int slot);
    void WriteContent(int slot, OutputPacket& packet) const;
    void WriteRider(size_t place, OutputPacket& packet) const;
    bool ReadContent(int slot, InputPacket& message);
    bool ReadRoster(InputPacket& message);
    bool ReadRider(size_t place, InputPacket& message);
    /// Whether everybody who is there has been described.
    bool KnowsRoster() const;

    SessionData& session;
    Traffic& traffic;
    std::array<SizedOutputPacket<768>, sharedSlotCount> slots; ///< as they were sent last
    std::array<uint32_t, sharedSlotCount> versions{};
    uint32_t raceOptions = 0;     ///< their version
    std::vector<uint16_t> roster; ///< the numbers of all machines, as the host last sent them
    std::vector<uint16_t> unknownPeers;

    /// What a guest has heard about the next race.
    struct RiderNews
    {
        uint32_t race = 0, options = 0;
        uint16_t spectator = 0, selected = 0;
        std::optional<NetRider> rider{};
    };
    std::array<RiderNews, maxRiders> news;
};
