// Datagrams in and out, and what is said between all machines.

#include "core/Strings.h"
#include "net/Lan.h"
#include "net/Messages.h"
#include "net/Reporting.h"
#include "net/Session.h"

#include <algorithm>

constexpr size_t receiveSize = 2048;
constexpr size_t longestChatLine = 89;
constexpr uint32_t keptChatLines = 8;
constexpr int shortAnswer = 2, longAnswer = 15; ///< polls between two to those who are in no session

// Out

void Session::SendTo(const NetAddress& to, std::span<const uint8_t> datagram)
{
    // Who seems to have our own public address stands beside us, behind the same one.
    const bool isNeighbour = publicAddress != 0 && to.ip == publicAddress && to.alternate != 0;
    const platform::UdpAddress beside{to.alternate, gamePort};
    wire.Send(isNeighbour ? beside : to, datagram);
}

void Session::Queue(NetPeer& peer, const OutputPacket& message)
{
    if (peer.outgoing.IsFullFor(message.size))
        Flush(peer);
    peer.outgoing.Add(message.Bytes());
}

void Session::Flush(NetPeer& peer)
{
    SendTo(peer.address, peer.outgoing.Finish(here->id));
    peer.outgoing.Clear();
}

bool Session::MaySend(const NetPeer& peer) const
{
    return !peer.outgoing.IsEmpty() || sinceRiderStates > sendInterval ||
           (peer.sinceMessage > 7 && IsRacing(peer.state));
}

void Session::WriteDescription(OutputPacket& packet, const NetPeer& peer) const
{
    packet.Put(peer.id);
    packet.Put(uint8_t(peer.playerCount));
    WriteNetAddress(packet, peer.address);
    packet.Put(uint16_t(peer.bandwidth));
    for (int i = 0; i < peer.playerCount; ++i)
        peer.players[size_t(i)].WriteRecord(packet);
}

/// `isSender`: where the peer is reached is known better than it says.
bool Session::ReadDescription(InputPacket& message, NetPeer& peer, bool isSender)
{
    const auto id = message.Get<uint16_t>();
    const int count = message.Get<uint8_t>();
    const NetAddress address = ReadNetAddress(message);
    const int bandwidth = message.Get<uint16_t>();
    if (id == 0 || id & 3 || count < 1 || count > mostPeerPlayers)
        return false;
    std::array<NetPlayer, mostPeerPlayers> players = peer.players;
    for (int i = 0; i < count; ++i)
        players[size_t(i)].ReadRecord(message);
    if (message.IsShort() || (hosting && (id != peer.id || count != peer.playerCount)))
        return false;

    if (hosting) // who gives the colours, and from whose lists nobody hides
        for (size_t i = 0; i < players.size(); ++i)
        {
            players[i].colour = peer.players[i].colour;
            players[i].notRacing = peer.players[i].notRacing;
        }
    peer.players = players;
    peer.playerCount = count;
    peer.bandwidth = bandwidth;
    peer.address.alternate = address.alternate;
    if (!isSender)
        peer.address = address;
    for (int i = 0; i < count; ++i)
        std::erase_if(departed, [&](const NetPlayer& other) { return other.key == players[size_t(i)].key; });
    SetPeerId(peer, id);
    return true;
}

// In

void Session::ReceiveAll()
{
    constexpr int most = 1000; // whoever sends more than that in a poll doesn't stop the game
    uint8_t buffer[receiveSize];
    platform::UdpAddress from;
    for (int i = 0; i < most; ++i)
    {
        const std::optional<size_t> size = wire.Receive(Line::Game, buffer, from);
        if (!size)
            return;
        Receive({buffer, *size}, from);
    }
}

void Session::Receive(std::span<const uint8_t> datagram, const platform::UdpAddress& from)
{
    if (datagram.size() <= datagramHeader)
        return;
    if (IsQuestion(datagram))
    {
        if (answerQuestion && MayAnswer(longAnswer))
            answerQuestion(datagram, from);
        return;
    }
    const int type = datagram[datagramHeader];
    if (hosting && (type == Find || type == Query))
    {
        if (!MayAnswer(shortAnswer))
            return;
        return type == Find ? AnswerFind(from) : AnswerQuery(from);
    }

    NetPeer* const peer = FindSender(ReadSender(datagram), from);
    if (peer)
    {
        peer->sinceHeard = 0;
        peer->address.ip = from.ip;
        peer->address.port = from.port;
    }
    const auto visit = [&](int messageType, std::span<const uint8_t> message)
    { return Dispatch(peer, from, messageType, message); };
    if (!ForEachMessage(datagram, visit) && type != GoAway)
        SayAlone(wire, from, GoAway);
}

/// Whoever asks may have written another's address on it, who then gets answers that are longer than the questions. So
/// there are some at once, and after them one in `pause` polls.
bool Session::MayAnswer(int pause)
{
    constexpr int saved = 60; ///< polls
    const int next = std::max(nextAnswer, polls - saved) + pause;
    if (next > polls)
        return false;
    nextAnswer = next;
    return true;
}

/// The number in a datagram names its sender, but anybody may write it: only the machine that has it is believed.
NetPeer* Session::FindSender(uint16_t id, const platform::UdpAddress& from)
{
    if (NetPeer* const peer = FindPeer(id))
        return peer != here && (from.ip == peer->address.ip || from.ip == peer->address.alternate) ? peer
                                                                                                   : nullptr;
    const auto found = std::ranges::find_if(peers, [&](const auto& peer)
                                            { return peer.get() != here && peer->address == from; });
    return found == peers.end() ? nullptr : found->get();
}

/// False when the sender has no business here.
bool Session::Dispatch(NetPeer* peer, const platform::UdpAddress& from, int type,
                       std::span<const uint8_t> bytes)
{
    InputPacket message(bytes.subspan(1));
    if (type == EndOfMessages)
        return false;
    if (type == RiderStates || type == Chat)
    {
        if (peer)
            type == Chat ? ReceiveChat(*peer, message) : ReceiveRiderStates(*peer, message);
        return peer != nullptr;
    }
    if (!hosting)
    {
        if (peer && peer == host)
            HandleClientMessage(type, bytes);
        return true;
    }
    if (!peer && type == JoinRequest)
    {
        peer = AddPeer();
        if (peer)
            peer->address = {from};
    }
    return peer && HandleHostMessage(*peer, type, message);
}

// Chat

void Session::Say(const std::string& line)
{
    const std::string said = CleanText(line, longestChatLine);
    chat.push_back(said);
    if (chat.size() > keptChatLines)
        chat.pop_front();
    ++chatCount;
    const NetPlayer& player = here->players[0];
    AddLine({player.DisplayName(), GetChatColour(player.colour), said});
}

void Session::SendChat(NetPeer& peer)
{
    const auto talks = [](const NetPeer& one) {
        return one.state == PeerState::Lobby || one.state == PeerState::Menus ||
               one.state == PeerState::Loading;
    };
    if (!talks(peer) || !talks(*here))
    {
        peer.confirmedLine = chatCount;
        return;
    }
    // Each in turn, twice a second.
    const int turn = std::max(1, 30 / int(peers.size()));
    const auto place = std::ranges::find_if(peers, [&](const auto& one) { return one.get() == &peer; });
    if (polls % (turn * int(peers.size())) != turn * int(place - peers.begin()))
        return;
    SizedOutputPacket<longestDatagram> message;
    message.Put(Chat);
    message.Put(peer.receivedLine);
    const uint32_t oldest = chatCount - uint32_t(chat.size()) + 1;
    for (uint32_t line = std::max(peer.confirmedLine + 1, oldest); line <= chatCount; ++line)
    {
        const std::string& text = chat[line - oldest];
        message.Put(line);
        message.Write({reinterpret_cast<const uint8_t*>(text.c_str()), text.size() + 1});
    }
    Queue(peer, message);
}

void Session::ReceiveChat(NetPeer& peer, InputPacket message)
{
    const auto confirmed = message.Get<uint32_t>();
    if (message.IsShort())
        return;
    peer.confirmedLine = std::max(peer.confirmedLine, std::min(confirmed, chatCount));
    while (message.Left() > sizeof(uint32_t))
    {
        const auto number = message.Get<uint32_t>();
        std::string text;
        while (const char c = message.Get<char>())
            text += c;
        if (message.IsShort())
            return;
        if (number <= peer.receivedLine)
            continue; // it is sent until we have confirmed it
        peer.receivedLine = number;
        const NetPlayer& player = peer.players[0];
        if (!text.empty())
            AddLine({player.DisplayName(), GetChatColour(player.colour), CleanText(text, longestChatLine)});
    }
}
