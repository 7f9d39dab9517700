#include "net/Reporting.h"

#include "core/Format.h"
#include "core/Random.h"
#include "net/NetTexts.h"

#include <algorithm>
#include <array>
#include <numeric>

static StringTweakVariable<80> masterName{"net/master/address", ""}; ///< empty: sessions are not listed
static StringTweakVariable<63> secretKey{"net/master/key", "Rk4wPz"};

constexpr uint16_t masterPort = 27900;
constexpr const char* gameName = "tarvex3d";
constexpr size_t longestReply = 2048;

enum QuestionType : uint8_t
{
    StatusQuestion,
    Challenge,
    Echo,
    Heartbeat,
    Refusal,
    EchoReply,
    ClientMessage,
    ClientMessageReply,
    KeepAlive
};

enum Key
{
    HostName = 1,
    GameName,
    GameVersion,
    HostPort,
    MapName,
    PlayerCount = 8,
    MaxPlayers = 10,
    PlayerName = 21,
    PlayerScore
};

static const char* NameOf(int key)
{
    static constexpr const char* names[] = {"",           "hostname",  "gamename",      "gamever",
                                            "hostport",   "mapname",   "gametype",      "gamevariant",
                                            "numplayers", "numteams",  "maxplayers",    "gamemode",
                                            "teamplay",   "fraglimit", "teamfraglimit", "timeelapsed",
                                            "timelimit",  "roundtime", "roundelapsed",  "password",
                                            "groupid",    "player_",   "score_",        "skill_",
                                            "ping_",      "team_",     "deaths_",       "pid_",
                                            "team_t",     "score_t"};
    return size_t(key) < std::size(names) ? names[key] : "unknown";
}

bool IsQuestion(std::span<const uint8_t> datagram)
{
    return !datagram.empty() &&
           (datagram[0] == '\\' || (datagram.size() > 1 && datagram[0] == 0xFE && datagram[1] == 0xFD));
}

std::string AnswerChallenge(std::string_view challenge, std::string_view key)
{
    constexpr size_t longest = 65;
    if (challenge.empty() || challenge.size() > longest || key.empty())
        return {};
    // RC4
    std::array<uint8_t, 256> state;
    std::iota(state.begin(), state.end(), uint8_t(0));
    for (size_t i = 0, j = 0; i < state.size(); ++i)
    {
        j = (j + state[i] + uint8_t(key[i % key.size()])) & 255;
        std::swap(state[i], state[j]);
    }
    std::string secret;
    uint8_t i = 0, j = 0;
    for (const char c : challenge)
    {
        j = uint8_t(j + state[++i]);
        std::swap(state[i], state[j]);
        secret += char(uint8_t(c) ^ state[uint8_t(state[i] + state[j])]);
    }
    // Base64 without its padding
    constexpr char letters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string text;
    uint32_t bits = 0;
    int count = 0;
    for (const char c : secret)
    {
        bits = bits << 8 | uint8_t(c);
        for (count += 8; count >= 6; count -= 6)
            text += letters[bits >> (count - 6) & 63];
    }
    if (count > 0)
        text += letters[bits << (6 - count) & 63];
    return text;
}

// Beginning and end

Reporter::Result Reporter::Start(const Session& hosted, uint32_t seed)
{
    session = &hosted;
    uint64_t random = seed;
    instance.clear();
    for (int i = 0; i < 4; ++i)
        instance += char(NextRandom(random) % 255);
    attempts = 1;
    hasReported = false;
    described = Describe();
    master = {};
    if (!*masterName)
        return Result::Good;
    const std::vector<uint32_t> found = platform::FindHost(masterName.Text());
    if (found.empty())
        return Result::NoAddress;
    master = {found.front(), masterPort};
    return Result::Good;
}

void Reporter::Stop()
{
    if (IsRunning() && master.ip != 0)
        SendHeartbeat(ShutsDown);
    session = nullptr;
}

// To the master

void Reporter::Send(const platform::UdpAddress& to, const std::string& bytes) const
{
    wire.Send(to, {reinterpret_cast<const uint8_t*>(bytes.data()), std::min(bytes.size(), longestReply)});
}

std::string Reporter::MakeHeader(uint8_t type) const
{
    return char(type) + instance;
}

static void AddValue(std::string& reply, const std::string& value)
{
    reply += value;
    reply += '\0';
}

static std::string WriteIp(uint32_t ip)
{
    return FormatText("%d.%d.%d.%d", ip & 255, ip >> 8 & 255, ip >> 16 & 255, ip >> 24);
}

void Reporter::SendHeartbeat(Change change)
{
    std::string beat = MakeHeader(Heartbeat);
    const auto add = [&](const std::string& name, const std::string& value)
    {
        AddValue(beat, name);
        AddValue(beat, value);
    };
    const std::vector<uint32_t> own = wire.OwnAddresses();
    for (size_t i = 0; i < std::min(own.size(), size_t(5)); ++i)
        add("localip" + std::to_string(i), WriteIp(own[i]));
    add("localport", std::to_string(gamePort));
    add("natneg", "0");
    if (change != Periodic)
        add("statechanged", std::to_string(change));
    add("gamename", gameName);
    if (change != ShutsDown)
        for (const List list : {List::Server, List::Players, List::Teams})
            WriteValues(beat, list, {}, true);
    Send(master, beat);
    lastHeartbeat = lastKeepAlive = now;
    hasReported = true;
}

void Reporter::Poll(uint32_t milliseconds)
{
    now = milliseconds;
    if (!IsRunning() || master.ip == 0)
        return;
    constexpr uint32_t shortest = 10000, usual = 60000, silence = 20000;
    const uint32_t since = now - lastHeartbeat;
    if (const std::string state = Describe(); state != described)
    {
        described = state;
        if (since >= shortest)
            SendHeartbeat(Changed);
    }
    if (attempts < 1 || since <= shortest || !hasReported)
    {
        if (!hasReported || since > usual)
            SendHeartbeat(Periodic);
    }
    else if (attempts < 4)
    {
        ++attempts;
        SendHeartbeat(Retry);
    }
    else
    {
        attempts = 0;
        problem = "No challenge value was received from the master server.";
    }
    if (now - lastKeepAlive > silence)
    {
        Send(master, MakeHeader(KeepAlive));
        lastKeepAlive = now;
    }
}

// What the session says about itself

std::string Reporter::Describe() const
{
    std::string all(reinterpret_cast<const char*>(&session->options), sharedSessionOptionsSize);
    return all + char(session->CountPlayers()) + char(session->CountFreePlaces());
}

std::vector<int> Reporter::KeysOf(List list) const
{
    if (list == List::Server)
        return {HostName, GameVersion, HostPort, MapName, GameName, PlayerCount, MaxPlayers};
    return list == List::Players ? std::vector<int>{PlayerName, PlayerScore} : std::vector<int>();
}

static std::string DescribeRules(const SessionOptions& options)
{
    switch (Scoring(options.scoring))
    {
    case Scoring::Tag:
        return LookupText(textFirstTagRule + options.tagMode);
    case Scoring::Qualify:
        return FormatText("%(%d)s", int(options.qualifyingMinutes), LookupText(textQualifyingFor));
    case Scoring::None:
        return {};
    default:
        return LookupText(textFirstScoring + options.scoring);
    }
}

std::string Reporter::ValueOf(List list, int key, size_t index) const
{
    const std::vector<Session::RosterEntry> players = session->CollectRoster(Session::WithOwn);
    if (list == List::Players)
    {
        if (index >= players.size())
            return {};
        const NetPlayer& player = *players[index].player;
        return key == PlayerName    ? player.name
               : key == PlayerScore ? std::to_string(player.points)
                                    : std::string();
    }
    switch (list == List::Server ? key : 0)
    {
    case HostName:
        return session->here->players[0].name;
    case GameName:
        return DescribeRules(session->options);
    case GameVersion:
        return "1";
    case HostPort:
        return std::to_string(gamePort);
    case MapName:
        return tracks[size_t(std::max(session->options.CurrentRace().track, 0))].name.Text();
    case PlayerCount:
        return std::to_string(session->CountPlayers());
    case MaxPlayers:
        return std::to_string(session->CountPlayers() + session->CountFreePlaces());
    default:
        return {};
    }
}

/// `all`: with the names of the keys.
void Reporter::WriteValues(std::string& reply, List list, std::span<const uint8_t> wanted, bool all) const
{
    const size_t players = session->CollectRoster(Session::WithOwn).size();
    const size_t count = list == List::Server ? 1 : list == List::Players ? players : 0;
    if (list != List::Server)
    {
        reply += char(count >> 8);
        reply += char(count);
    }
    std::vector<int> keys(wanted.begin(), wanted.end());
    if (all)
    {
        keys = KeysOf(list);
        for (const int key : keys)
            AddValue(reply, NameOf(key));
        reply += '\0';
    }
    for (size_t i = 0; i < count; ++i)
        for (const int key : keys)
            if (reply.size() < longestReply)
                AddValue(reply, ValueOf(list, key, i));
}

// Questions

std::string Reporter::AnswerInText() const
{
    std::string reply = "\\";
    for (const int key : KeysOf(List::Server))
        reply += std::string(NameOf(key)) + "\\" + ValueOf(List::Server, key, 0) + "\\";
    for (size_t i = 0; i < session->CollectRoster(Session::WithOwn).size(); ++i)
        for (const int key : KeysOf(List::Players))
            reply += NameOf(key) + std::to_string(i) + "\\" + ValueOf(List::Players, key, i) + "\\";
    return reply + "final\\\\queryid\\1.1";
}

/// False when a list is longer than the question.
bool Reporter::AnswerStatus(std::string& reply, std::span<const uint8_t> lists) const
{
    constexpr uint8_t everything = 255;
    for (const List list : {List::Server, List::Players, List::Teams})
    {
        if (lists.empty())
            return false;
        const uint8_t count = lists[0];
        const size_t keys = count == everything ? 0 : count;
        if (lists.size() - 1 < keys)
            return false;
        if (count != 0)
            WriteValues(reply, list, lists.subspan(1, keys), count == everything);
        lists = lists.subspan(1 + keys);
    }
    return true;
}

void Reporter::Answer(std::span<const uint8_t> question, const platform::UdpAddress& from)
{
    constexpr size_t head = 7, longestEcho = 32;
    if (!IsRunning())
        return;
    if (question[0] == '\\')
        return Send(from, AnswerInText());
    if (question.size() < head)
        return;
    attempts = std::min(attempts, 0);
    const std::string key(question.begin() + 3, question.begin() + head);
    const std::span<const uint8_t> rest = question.subspan(head);
    const std::string text(rest.begin(), rest.end());
    switch (question[2])
    {
    case StatusQuestion:
        if (std::string reply = char(StatusQuestion) + key; AnswerStatus(reply, rest))
            Send(from, reply);
        return;
    case Challenge:
        return Send(from, char(Challenge) + key +
                              AnswerChallenge(text.substr(0, text.find('\0')), secretKey.Text()) + '\0');
    case Echo:
        return Send(from, char(EchoReply) + key + text.substr(0, longestEcho));
    case Refusal:
        if (attempts < 0 || key != instance || from.ip != master.ip)
            return;
        attempts = -1;
        problem = CleanText(text, 90);
        return;
    case ClientMessage: // there is nothing that one could ask for, but each is confirmed
        if (key == instance && rest.size() >= 4)
            Send(from, char(ClientMessageReply) + key + text.substr(0, 4));
        return;
    default:
        return;
    }
}
