#include "net/Messages.h"

#include "net/SessionData.h"

uint16_t PackStatus(const NetPeer& peer)
{
    int status = int(peer.state) | int(peer.spectates) << 4 | peer.lobbyMark << 8;
    for (size_t i = 0; i < peer.players.size(); ++i)
        status |= int(peer.players[i].flag) << (12 + i);
    return uint16_t(status);
}

void TakeStatus(NetPeer& peer, uint16_t status)
{
    const int state = status & 15;
    if (state >= int(PeerState::Lobby) && state <= int(PeerState::Gone))
        peer.state = PeerState(state);
    peer.spectates = status >> 4 & 15;
    peer.lobbyMark = status >> 8 & 3;
    for (size_t i = 0; i < peer.players.size(); ++i)
        peer.players[i].flag = status >> (12 + i) & 1;
}

void WriteWatched(OutputPacket& packet, int index, uint32_t value)
{
    const int count = value < 0x100 ? 1 : value < 0x10000 ? 2 : value < 0x1000000 ? 3 : 4;
    packet.Put(uint8_t(index | (count - 1) << 6));
    for (int i = 0; i < count; ++i)
        packet.Put(uint8_t(value >> (8 * i)));
}

WatchedValue ReadWatched(InputPacket& message)
{
    const auto head = message.Get<uint8_t>();
    WatchedValue watched{.index = head & 63};
    for (int i = 0; i <= head >> 6; ++i)
        watched.value |= uint32_t(message.Get<uint8_t>()) << (8 * i);
    return watched;
}
