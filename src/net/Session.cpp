#include "net/Session.h"

#include "core/Format.h"
#include "gamedata/RaceClasses.h"
#include "gamedata/RaceSettings.h"
#include "net/Lan.h"
#include "net/Messages.h"
#include "net/NetTexts.h"
#include "net/Reporting.h"

#include <algorithm>
#include <utility>

/// What this machine can send to all others together, in kilobits a second.
static IntTweakVariable ownBandwidth{"net/bandwidth", 64, 1, 65535};

constexpr int shortAnswerInterval = 2,
              longAnswerInterval = 15; ///< polls between two answers to those who are in no session

// Beginning and end

void Session::Begin(int newChampionship, std::vector<LocalPlayer> players)
{
    championship = newChampionship;
    localPlayers = std::move(players);
    here = AddPeer();
    here->bandwidth = ownBandwidth;
    here->playerCount = int(std::min(localPlayers.size(), size_t(maxPeerPlayers)));
    if (kind == Kind::Lan)
        here->address.ip = here->address.alternate = PickPublicAddress(traffic.wire.OwnAddresses());
    active = true;
}

void Session::Host(int newChampionship, std::vector<LocalPlayer> players)
{
    Begin(newChampionship, std::move(players));
    hosting = true;
    host = here;
    side = MakeHost({*this, traffic, settings, grid}, seed);
    here->state = PeerState::Menus;
    UpdateLocalPeer(PeerState::Menus);
}

void Session::Join(const platform::UdpAddress& address, int newChampionship, std::vector<LocalPlayer> players)
{
    Begin(newChampionship, std::move(players));
    host = AddPeer();
    host->address = {address};
    side = MakeGuest({*this, traffic, settings, grid});
}

void Session::Leave()
{
    for (const auto& peer : peers)
        if (peer.get() != here && peer->state != PeerState::Gone && (hosting || peer.get() == host))
            traffic.Goodbye(*peer, hosting ? HostLeaves : GoAway);
    active = hosting = false;
    side.reset();
    peers.clear();
    here = host = nullptr;
    race = nullptr;
}

// Peers

void Session::UpdateLocalPeer(PeerState state)
{
    if (IsRacing(here->state) && !IsRacing(state) && !mustLeaveRace)
        declinedRace = raceId;
    if (here->IsThere())
        here->state = state;
    if (!IsRacing(state))
        here->lobbyMark = selectedPeer != 0 && selectedPeer == here->id ? 3 : HasDeclined();
    for (int i = 0; i < here->playerCount; ++i)
    {
        NetPlayer& player = here->players[size_t(i)];
        const LocalPlayer& local = localPlayers[size_t(i)];
        player.name = local.name;
        player.key = {local.key, 0};
        if (player.rating < 0)
            player.rating = local.rating;
        if (hosting)
            player.choice = local.choice;
    }
}

void Session::Disconnect(uint16_t id)
{
    if (NetPeer* const peer = FindPeer(id); peer && peer != here)
        peer->disconnect = true;
}

// Races

void Session::StartRace()
{
    if (!active || !hosting)
        return;
    grid.Fill();
    ++raceId;
    settings.BeginRace();
}

void Session::CheckForRace()
{
    mustLeaveRace = race && settings.NewestRace() > raceId; // our players are still in the last one
    if (!race && here->state != PeerState::EntersRace)      // the one that loads has its own grid and track
        settings.TakeNewRace();
    const bool mayCome = hosting || IsRaceOn(); // else the options may be those of the next one
    if (!mayCome)
        call = Call::None;
    if (race || !mayCome || raceId <= offeredRace)
        return;
    offeredRace = raceId;
    const bool takesPart = selectedRider == here->id || Rides(*here) ||
                           std::ranges::find(spectators, here->id) != spectators.end();
    call = takesPart ? Call::Start : Call::Ask;
}

void Session::Answer(bool comes)
{
    call = comes ? Call::Start : Call::None;
    hasAnswered = comes;
    declinedRace = comes ? std::nullopt : std::optional(raceId);
}

void Session::EnterRace(RaceLink& link)
{
    call = Call::None;
    hasAnswered = false;
    race = &link;
    states.Begin(*this);
}

void Session::AdvanceSeries()
{
    if (!hosting)
        return;
    const bool hasLegs =
        options.grid == SessionOptions::Qualified && options.scoring != uint8_t(Scoring::Qualify);
    if (hasLegs && std::exchange(options.qualifyingLeg, !options.qualifyingLeg))
        return; // its race comes next
    if (++options.raceNumber >= options.raceCount)
        options.Prepare(raceClasses[championship].type);
}

// What players read

void Session::AddLine(const std::string& text, const NetPlayer* sender)
{
    constexpr Colour noticeColour{153, 153, 153};
    constexpr size_t maxLines = 30;
    lines.push_back({sender ? sender->DisplayName() : "",
                     sender ? GetChatColour(sender->colour) : noticeColour, text, polls});
    ++lineCount;
    if (lines.size() > maxLines)
        lines.pop_front();
}

void Session::Notice(TextId text, const std::string& name)
{
    Notice(FormatText("%(%s)s", name, LookupText(text)));
}

/// One per poll.
void Session::PostNotices()
{
    constexpr int settling = 600; ///< whoever joins finds the others there, which is no news
    const bool isNews = hosting || polls >= settling;
    for (NetPlayer& player : departed)
        if (!std::exchange(player.announced, true) && isNews)
            return Notice(textHasLeft, player.DisplayName());
    for (const auto& peer : peers)
        if (peer.get() != here && peer->IsThere())
            for (NetPlayer& player : peer->Players())
                if (!player.name.empty() && !std::exchange(player.announced, true) && isNews &&
                    peer.get() != host)
                    return Notice(textHasJoined, player.DisplayName());
    if (hosting || race || selectedPeer == lastSelected) // whoever rides reads it afterwards
        return;
    const uint16_t before = std::exchange(lastSelected, selectedPeer);
    if (const NetPeer* const peer = FindPeer(selectedPeer))
        Notice(textIsCommentator, peer->players[0].DisplayName());
    else if (isNews && FindPeer(before))
        Notice(textNoCommentator);
}

// What the others say

void Session::Receive(std::span<const uint8_t> datagram, const platform::UdpAddress& from)
{
    if (datagram.size() <= datagramHeader)
        return;
    if (IsQuestion(datagram))
    {
        if (answerQuestion && MayAnswer(longAnswerInterval))
            answerQuestion(datagram, from);
        return;
    }
    const int type = datagram[datagramHeader];
    if (hosting && (type == Find || type == Query))
    {
        if (!MayAnswer(shortAnswerInterval))
            return;
        return type == Find ? AnswerFind(*this, traffic.wire, from) : AnswerQuery(*this, traffic.wire, from);
    }

    NetPeer* const peer = FindSender(ReadSender(datagram), from);
    if (peer)
    {
        peer->sinceHeard = 0;
        peer->address.ip = from.ip;
        peer->address.port = from.port;
    }
    const auto visit = [&](int messageType, auto message) { return Take(peer, from, messageType, message); };
    if (!ForEachMessage(datagram, visit) && type != GoAway)
        SendBareMessage(traffic.wire, from, GoAway);
}

/// Questions may have a forged sender, who then gets answers that are longer than the questions. So a few may be sent
/// at once, and after them one every `pause` polls.
bool Session::MayAnswer(int pause)
{
    constexpr int saved = 60; ///< polls
    const int next = std::max(nextAnswer, polls - saved) + pause;
    if (next > polls)
        return false;
    nextAnswer = next;
    return true;
}

/// The number in a datagram names its sender, but anybody may write it: it counts only from that sender's address.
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
bool Session::Take(NetPeer* peer, const platform::UdpAddress& from, int type, std::span<const uint8_t> bytes)
{
    if (type == EndOfMessages)
        return false;
    if (type != RiderPoses && type != ChatLines)
        return side->Take(peer, from, type, bytes);
    if (hosting && peer && !peer->IsThere())
        return true; // it has only asked to come in
    const InputPacket message(bytes.subspan(1));
    if (peer && type == ChatLines)
        for (const std::string& line : chat.Read(message, peer->chat))
            AddLine(line, &peer->players[0]);
    else if (peer)
        RiderStates::Receive(*this, *peer, message);
    return peer != nullptr;
}

// Chat

void Session::SendChat()
{
    const auto talks = [](const NetPeer& one) {
        return one.state == PeerState::Lobby || one.state == PeerState::Menus ||
               one.state == PeerState::Loading;
    };
    const int count = int(peers.size()), turn = std::max(1, 30 / count);
    for (int place = 0; place < count; ++place)
        if (NetPeer& peer = *peers[size_t(place)]; !talks(peer) || !talks(*here))
            chat.Skip(peer.chat);
        else if (&peer != here && polls % (turn * count) == turn * place) // each in turn, twice a second
        {
            SizedOutputPacket<longestDatagram> message;
            message.Put(ChatLines);
            chat.Write(message, peer.chat);
            traffic.Queue(peer, message);
        }
}

// A poll

/// A machine's bandwidth is shared equally among the bikes that it drives and the machines that it tells about them.
void Session::ComputeSendIntervals()
{
    constexpr float shortest = 2, longest = 30; ///< polls
    const float bytesPerMessage = float(riders.size()) * 64 / float(peers.size());
    for (const auto& peer : peers)
    {
        const float bytesPerSecond = std::max(float(peer->bandwidth), 0.1f) * 128;
        const float messagesPerSecond = bytesPerSecond / bytesPerMessage / float(peers.size() - 1);
        peer->sendInterval = int(race ? std::clamp(60 / messagesPerSecond, shortest, longest) : shortest);
    }
}

void Session::Poll(PeerState state)
{
    if (!active)
        return;
    ++polls;
    ComputeSendIntervals();
    if (kind == Kind::Lan)
        traffic.wire.ReceiveAll(Line::Game,
                                [&](auto datagram, const auto& from) { Receive(datagram, from); });
    if (failure != NoText)
        return Leave();
    PostNotices();
    UpdateLocalPeer(state);
    if (race)
        grid.Update();

    ++traffic.sinceRiderStates;
    for (const auto& peer : peers)
    {
        ++peer->sinceMessage;
        ++peer->sinceStatus;
    }
    traffic.sinceStateChange = here->state == lastState ? traffic.sinceStateChange + 1 : 0;
    lastState = here->state;

    if (!side->Update())
        return Leave();
    CheckForRace();
    if (race)
        states.Send(*this, traffic);
    SendChat();
    for (const auto& peer : peers)
        if (!peer->outgoing.IsEmpty())
            traffic.Flush(*peer);
}
