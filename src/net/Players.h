#pragma once
// The players of a session, and what the other machines must know of each before a race.

#include "gamedata/BikeSetup.h"
#include "gamedata/RiderAppearance.h"
#include "net/Packets.h"

#include <string>

class PlayerProfile;

/// Rider, bike and set-up for the next race.
struct NetRiderChoice
{
    static constexpr int8_t ownRider = -1;

    int8_t rider =
        0; ///< number of a built-in one, or `ownRider`: then all up to the appearance belongs to that
    int8_t livery = -1; ///< of the bike
    std::array<int8_t, 5> upgrades{};
    int8_t number = 0, country = 0, bikeModel = 0, championship = 0;
    RiderAppearance appearance;
    PackedBikeSetup setup = PackBikeSetup(BikeSetup());

    void Write(OutputPacket& packet) const;
    /// With every number put into its range.
    void Read(InputPacket& message);
};
/// What the player has chosen for a class. The texts on a rider of the player's own are not sent.
NetRiderChoice BuildRiderChoice(PlayerProfile& profile, int championship);

constexpr int maxPeerPlayers = 4;

/// A player of this machine.
struct LocalPlayer
{
    std::string name;
    uint32_t key = 0; ///< the same in every session
    float rating = -1;
    NetRiderChoice choice{};
};

/// A player of any machine.
struct NetPlayer
{
    std::string name;
    int number =
        -1; ///< in the name that is shown, for players who have none of their own; -1: it is left out
    std::array<uint32_t, 2> key{};
    uint16_t id = 0;        ///< of the peer, and the player's place in it in the low two bits
    bool notRacing = false; ///< left out of most lists
    bool flag = false;
    float rating = -1; ///< -1: not known
    int colour = 0;    ///< 0 to 19
    uint32_t points = 0;
    NetRiderChoice choice;
    uint32_t choiceVersion = 0; ///< on the host: received; on a guest: of this machine's own
    bool sendChoice = false;
    bool announced = false;

    std::string DisplayName() const;
    /// Name, number, key and the like, as written in every description of a peer.
    void WriteRecord(OutputPacket& packet) const;
    void ReadRecord(InputPacket& message);
};

/// -1 for what can't be a player's rating.
float CheckRating(float rating);
/// The colour of what a player says, by the number that the host has given out.
Colour GetChatColour(int colour);
constexpr int chatColourCount = 20;

/// Text out of a packet: its end is found, and control characters and key icons become blanks.
std::string CleanText(std::string_view text, size_t maxBytes);
