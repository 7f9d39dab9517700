#include "net/Session.h"

#include "core/Format.h"
#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "net/Messages.h"
#include "net/NetTexts.h"

#include <algorithm>
#include <utility>

/// What this machine can send, in kilobits a second. It shares it between the others.
static IntTweakVariable ownBandwidth{"net/bandwidth", 64, 1, 65535};

constexpr Colour noticeColour{153, 153, 153};
constexpr size_t mostDeparted = 10, mostLines = 30;

Session::Session(Kind kind, SessionOptions& options, Wire& wire, uint32_t seed)
    : kind(kind), options(options), wire(wire), random(seed)
{
}

Session::~Session()
{
    Leave();
}

// Beginning and end

void Session::Reset(bool asHost, std::vector<LocalPlayer> players)
{
    active = true;
    hosting = asHost;
    localPlayers = std::move(players);
    here = AddPeer();
    here->bandwidth = ownBandwidth;
    here->playerCount = int(std::min(localPlayers.size(), size_t(mostPeerPlayers)));
    if (kind == Kind::Lan)
        here->address.ip = here->address.alternate = PickPublicAddress(wire.OwnAddresses());
}

void Session::Host(int newChampionship, std::vector<LocalPlayer> players)
{
    championship = newChampionship;
    Reset(true, std::move(players));
    host = here;
    here->state = PeerState::Menus;
    SetPeerId(*here, NewPeerId());
    UpdateLocalPeer(PeerState::Menus);
    AssignColours(*here);
}

void Session::Join(const platform::UdpAddress& address, int newChampionship, std::vector<LocalPlayer> players)
{
    championship = newChampionship;
    Reset(false, std::move(players));
    host = AddPeer();
    host->address = {address};
}

void Session::Leave()
{
    if (active && hosting)
    {
        for (const auto& peer : peers)
            if (peer.get() != here && peer->state != PeerState::Gone)
                Goodbye(*peer, HostLeaves);
    }
    else if (active && host->state != PeerState::Gone)
        Goodbye(*host, GoAway);
    active = hosting = false;
    peers.clear();
    here = host = nullptr;
    race = nullptr;
}

// Peers

NetPeer* Session::AddPeer()
{
    if (peers.size() >= mostPeers)
        return nullptr;
    peers.push_back(std::make_unique<NetPeer>());
    NetPeer& peer = *peers.back();
    peer.address.port = gamePort;
    peer.confirmedLine = chatCount;
    return &peer;
}

void Session::DropPeer(NetPeer& peer)
{
    for (int i = 0; i < peer.playerCount; ++i)
    {
        const NetPlayer& player = peer.players[size_t(i)];
        std::erase_if(departed, [&](const NetPlayer& other) { return other.key == player.key; });
        if (player.name.empty())
            continue;
        departed.push_front(player);
        departed.front().announced = !player.announced; // nobody was told of a player who never really came
        if (departed.size() > mostDeparted)
            departed.pop_back();
    }
    std::erase_if(peers, [&](const auto& other) { return other.get() == &peer; });
}

NetPeer* Session::FindPeer(uint16_t id) const
{
    const auto found = std::ranges::find_if(peers, [&](const auto& peer) { return peer->id == id; });
    return id == 0 || found == peers.end() ? nullptr : found->get();
}

NetPlayer* Session::FindPlayer(uint16_t player) const
{
    NetPeer* const peer = PeerOfPlayer(player);
    const int place = player & 3;
    return peer && place < peer->playerCount ? &peer->players[size_t(place)] : nullptr;
}

uint16_t Session::NewPeerId()
{
    constexpr int backslash = 0x5C; ///< so would a question about the game begin
    constexpr int searcher = 0x100; ///< so does the call for games
    for (;;)
    {
        const auto id = uint16_t(NextRandom(random) & 0xFFFC);
        if (id != 0 && id >> 8 != backslash && id != searcher && !FindPeer(id))
            return id;
    }
}

void Session::SetPeerId(NetPeer& peer, uint16_t id)
{
    peer.id = id;
    for (size_t i = 0; i < peer.players.size(); ++i)
        peer.players[i].id = uint16_t((id & ~3) + i);
    std::ranges::sort(peers, {}, [](const auto& other) { return other->id; });
}

void Session::UpdateLocalPeer(PeerState state)
{
    if (here->IsThere())
        here->state = state;
    if (!IsRacing(state))
        here->lobbyMark = selectedPeer != 0 && selectedPeer == here->id ? 3 : here->spectates;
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

void Session::Goodbye(NetPeer& peer, int reason)
{
    constexpr int copies = 6; // nobody answers
    const uint8_t datagram[] = {uint8_t(here->id >> 8), uint8_t(here->id), uint8_t(reason)};
    for (int i = 0; i < copies; ++i)
        SendTo(peer.address, datagram);
    peer.state = PeerState::Gone;
    if (hosting && selectedPeer == peer.id)
        selectedPeer = 0;
}

void Session::Disconnect(uint16_t id)
{
    if (NetPeer* const peer = FindPeer(id); peer && peer != here)
        peer->disconnect = true;
}

void Session::Select(uint16_t id)
{
    selectedPeer = id;
}

// Players

int Session::CountPlayers() const
{
    int count = 0;
    for (const auto& peer : peers)
        if (peer->state != PeerState::Gone)
            count += peer->playerCount;
    return count;
}

static int CountPlaces(int championship)
{
    const int places = std::min(int(raceSettings.maxBikes), mostRiders);
    return championship == 0 ? places : std::min(places, 10);
}

int Session::CountFreePlaces() const
{
    return std::max(0, CountPlaces(championship) - CountPlayers());
}

std::vector<Session::RosterEntry> Session::CollectRoster(int flags) const
{
    std::vector<RosterEntry> roster;
    for (const auto& peer : peers)
        if (peer->IsThere() && (flags & WithOwn || peer.get() != here))
            for (int i = 0; i < peer->playerCount && roster.size() < mostRiders; ++i)
                if (const NetPlayer& player = peer->players[size_t(i)];
                    flags & WithSpectators || !player.notRacing)
                    roster.push_back({peer.get(), &player});
    return roster;
}

void Session::ResetScores()
{
    for (const auto& peer : peers)
        for (NetPlayer& player : peer->players)
            player.points = 0;
    scoresFrozen = true;
}

// What players read

void Session::AddLine(const SessionLine& line)
{
    lines.push_back(line);
    lines.back().poll = polls;
    ++lineCount;
    if (lines.size() > mostLines)
        lines.pop_front();
}

void Session::Notice(const std::string& text)
{
    AddLine({.sender = {}, .colour = noticeColour, .text = text});
}
void Session::Notice(TextId text, const std::string& name)
{
    Notice(FormatText("%(%s)s", name, LookupText(text)));
}

/// One in a poll.
void Session::PostNotices()
{
    constexpr int settling = 600; ///< who joins finds the others there, which is no news
    const bool isNews = hosting || polls >= settling;
    for (NetPlayer& player : departed)
        if (!player.announced)
        {
            player.announced = true;
            if (isNews)
                return Notice(textHasLeft, player.DisplayName());
        }
    for (const auto& peer : peers)
        for (int i = 0; i < peer->playerCount && peer.get() != here && peer->IsThere(); ++i)
            if (NetPlayer& player = peer->players[size_t(i)]; !player.announced && !player.name.empty())
            {
                player.announced = true;
                if (isNews && peer.get() != host)
                    return Notice(textHasJoined, player.DisplayName());
            }
    const uint16_t before = std::exchange(lastSelected, selectedPeer);
    if (hosting || race || selectedPeer == before)
        return;
    if (const NetPeer* const peer = FindPeer(selectedPeer))
        Notice(textIsCommentator, peer->players[0].DisplayName());
    else if (isNews && FindPeer(before))
        Notice(textNoCommentator);
}

// A poll

/// The same share of what a machine can send for each bike that it tells each other machine of.
static int SendInterval(int bandwidth, size_t riderCount, size_t peerCount)
{
    constexpr int shortest = 2, longest = 30;
    if (riderCount == 0 || peerCount < 2)
        return shortest;
    if (bandwidth <= 0)
        return longest;
    const float bytesASecond = float(bandwidth) * 128;
    const float bytesAMessage = float(riderCount) * 64 / float(peerCount);
    const float messagesASecond = bytesASecond / bytesAMessage / float(peerCount - 1);
    return int(std::clamp(60 / messagesASecond, float(shortest), float(longest)));
}

void Session::ComputeSendIntervals()
{
    for (const auto& peer : peers)
        peer->sendInterval = race ? SendInterval(peer->bandwidth, riders.size(), peers.size()) : 2;
    sendInterval = here->sendInterval;
}

void Session::Poll(PeerState state)
{
    if (!active)
        return;
    ++polls;
    ComputeSendIntervals();
    if (kind == Kind::Lan)
        ReceiveAll();
    if (failure != NoText)
        return Leave();
    PostNotices();
    UpdateLocalPeer(state);
    if (race)
        UpdateOwnResults();

    ++sinceRiderStates;
    for (const auto& peer : peers)
    {
        ++peer->sinceMessage;
        ++peer->sinceStatus;
    }
    sinceStateChange = here->state == lastState ? sinceStateChange + 1 : 0;
    lastState = here->state;

    if (hosting)
        UpdateHost();
    else if (!UpdateClient())
        return Leave();
    CheckForRace();
    if (race)
        SendRiderStates();
    for (size_t i = 0; i < peers.size(); ++i)
        if (peers[i].get() != here)
            SendChat(*peers[i]);
    for (const auto& peer : peers)
        if (!peer->outgoing.IsEmpty())
            Flush(*peer);
    if (!IsRacing(host->state) || IsRacing(here->state))
        declined = false;
}
