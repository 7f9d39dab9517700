#include "net/Traffic.h"

void Traffic::Send(const NetAddress& to, std::span<const uint8_t> datagram)
{
    // A machine that seems to have our own public address is in our network, behind the same router.
    const bool isNeighbour = publicAddress != 0 && to.ip == publicAddress && to.alternate != 0;
    const platform::UdpAddress beside{to.alternate, gamePort};
    wire.Send(isNeighbour ? beside : to, datagram);
}

void Traffic::Queue(NetPeer& peer, const OutputPacket& message)
{
    if (peer.outgoing.IsFullFor(message.size))
        Flush(peer);
    peer.outgoing.Add(message.Bytes());
}

void Traffic::Flush(NetPeer& peer)
{
    Send(peer.address, peer.outgoing.Finish(session.here->id));
    peer.outgoing.Clear();
}

bool Traffic::MaySend(const NetPeer& peer) const
{
    return !peer.outgoing.IsEmpty() || sinceRiderStates > session.here->sendInterval ||
           (peer.sinceMessage > 7 && IsRacing(peer.state));
}

void Traffic::Goodbye(NetPeer& peer, int reason)
{
    constexpr int copies = 6; // nobody confirms it
    const uint8_t datagram[] = {uint8_t(session.here->id >> 8), uint8_t(session.here->id), uint8_t(reason)};
    for (int i = 0; i < copies; ++i)
        Send(peer.address, datagram);
    peer.state = PeerState::Gone;
    if (session.hosting && session.selectedPeer == peer.id)
        session.selectedPeer = 0;
}
