#pragma once
// The kinds of messages, whose numbers are the protocol, and parts that several have.

#include "net/Packets.h"

struct NetPeer;

enum MessageType : uint8_t
{
    // 0 to 6 are the shared settings with these numbers
    RiderSettings = 7, ///< of one rider
    VersionReport = 9,
    PlayerChoice = 10,
    JoinRequest = 11,
    JoinAccept = 12,
    JoinAnswer = 13,
    HostWelcome = 14,
    PeerRecord = 15,
    SessionState = 16,
    PeerStatus = 17,

    // Ends

    GoAway = 18, ///< the sender leaves, or doesn't know the receiver
    SessionFull = 19,
    Disconnected = 20,
    DisconnectedForGood = 21,
    HostLeaves = 22,
    EndOfMessages = 23,

    // Between all machines

    RiderPoses = 24,
    Find = 25,
    FindReply = 26,
    Query = 27,
    QueryReply = 28,
    ChatLines = 29
};

constexpr uint16_t protocolVersion = 209;

/// What a peer does, whether it watches, and its players' flags.
uint16_t PackStatus(const NetPeer& peer);
void TakeStatus(NetPeer& peer, uint16_t status);

/// A number of up to 6 bits and its value, in as few bytes as it needs.
struct WatchedValue
{
    int index = 0;
    uint32_t value = 0;
};
void WriteWatched(OutputPacket& packet, int index, uint32_t value);
WatchedValue ReadWatched(InputPacket& message);
/// Results are sent this way too. Their index is the rider's number, plus this step times the race's number modulo 3.
constexpr uint32_t resultIndexStep = 20;
