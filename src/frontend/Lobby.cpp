// Where the players of a session meet between races.

#include "core/Format.h"
#include "frontend/FrontendTexts.h"
#include "frontend/LobbyIcons.h"
#include "frontend/MainMenu.h"
#include "frontend/Multiplayer.h"
#include "frontend/SessionOptionsPage.h"
#include "input/Input.h"
#include "net/NetGame.h"
#include "ui/MenuScreen.h"
#include "ui/MenuValues.h"
#include "ui/TextPages.h"

#include <algorithm>
#include <sstream>

using namespace look;

static FloatTweakVariable firstRow{"ui/lobbyscreen/menuy", 0.006f, 0, 1};
static FloatTweakVariable rowPitch{"ui/lobbyscreen/menugap", 0.0265f, 0, 0.1f};
static FloatTweakVariable firstRowShift{"ui/lobbyscreen/menuyadjust", 0.0075f, 0, 0.1f};
static FloatTweakVariable rowPitchGrowth{"ui/lobbyscreen/menugapadjust", 0.0015f, 0, 0.1f};
static IntTweakVariable maxMissing{"ui/lobbyscreen/menumaxadjust", 8, 0, 16};
static FloatTweakVariable scoreSize{"ui/lobbyscreen/playerscorefontsize", 14, 10, 20};
static FloatTweakVariable nameSize{"ui/lobbyscreen/playernamefontsize", 15, 10, 20};
static FloatTweakVariable scoreX{"ui/lobbyscreen/playerscorex", 0.4443f, 0, 1}; ///< its right end
static FloatTweakVariable statusX{"ui/lobbyscreen/playerstatusx", 0.5232f, 0, 1};
static FloatTweakVariable iconSize{"ui/lobbyscreen/iconsize", 0.013f, 0, 0.1f};
static FloatTweakVariable addressSize{"melsk/ip_font_size", 14};
static BoolTweakVariable showsAddress{"ui/nobarsmode", true};
static FloatTweakVariable chatSize{"ui/chat/size", 10.6f, 1, 20}; ///< 10.6: as large as labels

/// Sorted by the last race's times where they make up the grid, otherwise by points.
static std::vector<Session::RosterEntry> ListPlayers()
{
    constexpr int32_t slowest = 151200;
    std::vector<Session::RosterEntry> players =
        session->CollectRoster(Session::WithOwn | Session::WithSpectators);
    const SessionOptions& o = session->options;
    const bool byTime = o.grid == SessionOptions::Qualified && !o.qualifyingLeg && !session->IsQualifying();
    const auto order = [&](const Session::RosterEntry& entry) -> int64_t
    {
        if (!byTime)
            return -int64_t(entry.player->points);
        const auto rider = std::ranges::find(session->riders, entry.player->id, &NetRider::player);
        return rider == session->riders.end() || rider->result <= 0 ? slowest : rider->result;
    };
    std::ranges::stable_sort(players, {}, order);
    return players;
}

std::string DescribeProgress()
{
    const Session::Progress& now = session->progress;
    if (!IsRacing(session->host->state)) // the last report may date from before its end
        return {};
    if (now.progress >= 0)
        return FormatText("%(%d%02d%d)s", now.progress / 100, now.progress % 100, now.laps,
                          LookupText(textLeaderAt));
    if (now.seconds > 0)
        return FormatText("%(%d%02d)s", now.seconds / 60, now.seconds % 60, LookupText(textTimeLeft));
    return {};
}

static std::string DescribeTrack(const SessionRace& race)
{
    std::string track = tracks[size_t(std::max(race.track, 0))].locationName.Text();
    if (race.mirrored)
        track += std::string(" ") + LookupText(textMirrored);
    if (race.reversed)
        track += std::string(" ") + LookupText(textReversed);
    return track;
}

// What is said

constexpr float chatWidth = 0.55f;

static float ChatText()
{
    return label * chatSize / 10.6f;
}

static std::vector<std::string> Wrap(const std::string& text, float width)
{
    std::vector<std::string> lines(1);
    std::istringstream words(text);
    for (std::string word; words >> word;)
    {
        std::string& line = lines.back();
        const std::string longer = line.empty() ? word : line + " " + word;
        if (!line.empty() && Width(longer, ChatText()) > width)
            lines.push_back(word);
        else
            line = longer;
    }
    return lines;
}

/// A player's colour, lightened: letters must not be as dark as the page.
static Colour Readable(Colour colour)
{
    for (uint8_t* part : {&colour.red, &colour.green, &colour.blue})
        *part = uint8_t(*part + (255 - *part) * 2 / 5);
    return colour;
}

/// The newest line at the bottom, and as many others as there is room for.
static void DrawLines(size_t maxLines, float top, float y)
{
    const float pitch = 0.024f * ChatText() / label;
    const std::deque<SessionLine>& lines = session->lines;
    for (size_t i = 0; i < std::min(maxLines, lines.size()); ++i)
    {
        const SessionLine& line = lines[lines.size() - 1 - i];
        const std::string sender = line.sender.empty() ? "" : "<" + line.sender + "> ";
        const std::vector<std::string> parts = Wrap(sender + line.text, chatWidth);
        for (auto part = parts.rbegin(); part != parts.rend() && y - pitch > top; ++part)
            Print(*part, {margin, y -= pitch}, ChatText(), Readable(line.colour), Left, chatWidth);
    }
}

void DrawSessionNews()
{
    constexpr int shownFor = 360, fade = 30; // polls
    if (!session || session->kind != Session::Kind::Lan || IsLobbyShown() || session->LineAge() >= shownFor)
        return;
    const float alpha = UiAlpha;
    UiAlpha *= std::min(float(shownFor - session->LineAge()) / fade, 1.0f);
    DrawLines(1, ContentMiddle(), contentBottom + 0.01f);
    UiAlpha = alpha;
}

class NetworkLobbyScreen : public Page
{
public:
    enum Result
    {
        Start,
        Talk
    };

    NetworkLobbyScreen() : Page(LookupText(textMultiplayer))
    {
        skin = Skin(raceClasses[session->championship].light);
    }

    void Update() override { ++steps; }
    int HandleInput(uint32_t buttons) override
    {
        if (!session)
            return Nothing;
        if (buttons & ButtonSelect && (session->hosting || session->HasDeclined()))
            return Start;
        if (buttons & ButtonCopy && IsShared())
            return Talk;
        return buttons & ButtonBack ? Back : buttons & ButtonExtra ? Extra : Nothing;
    }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        if (!session || !session->active)
            return;
        const float bottom = DrawPlayers();
        DrawRace();
        if (IsShared())
            DrawConversation(bottom);
    }

    std::vector<Hint> Hints() const override
    {
        std::vector<Hint> hints = {{'B', LookupText(textLeaveLobby)}, {'Y', LookupText(textOptions)}};
        if (session && IsShared())
            hints.push_back({'c', LookupText(textTalk)});
        if (session && (session->hosting || session->HasDeclined()))
            hints.push_back({'A', LookupText(session->hosting ? textStartRace : textJoinRace)});
        return hints;
    }

private:
    static bool IsShared() { return session->kind == Session::Kind::Lan; }

    /// Returns where the conversation may begin.
    float DrawPlayers() const
    {
        constexpr float nameX = margin + 0.02f;
        const std::vector<Session::RosterEntry> players = ListPlayers();
        const float missing = float(std::clamp(maxRiders - int(players.size()), 0, int(maxMissing)));
        const float pitch = rowPitch + missing * rowPitchGrowth;
        float y = topBarBottom + firstRow + missing * firstRowShift + pitch / 2;
        for (const auto& [peer, player] : players)
        {
            const Colour colour = GetChatColour(player->colour);
            const float right = margin + statusX;
            DrawBar({{margin, y - 0.45f * pitch}, {right + 0.03f, y + 0.45f * pitch}}, Faded(night, 0.6f));
            DrawRectangle({{margin, y - 0.45f * pitch}, {margin + 0.006f, y + 0.45f * pitch}}, colour);
            const std::string points = std::to_string(player->points);
            Print(points, {margin + scoreX, y}, scoreSize, steel, Right);
            const bool isHost = IsShared() && peer == session->host && !player->notRacing;
            Print(player->DisplayName(), {nameX, y}, nameSize, isHost ? paper : quiet, Left,
                  margin + scoreX - Width(points, scoreSize) - 0.01f - nameX);
            if (IsShared())
                icons.Draw(*peer, {right, y}, iconSize,
                           LerpColor(NeutralTint, ScaleColour(colour, 0.5f), 0.7f));
            y += pitch;
        }
        if (IsShared() && players.size() == 1)
            Print(LookupText(textNobodyElse), {nameX, y}, label, steel);
        return y;
    }

    /// What comes next, on the right.
    static void DrawRace()
    {
        constexpr float left = 0.65f, pitch = 0.031f;
        const SessionOptions& o = session->options;
        const SessionRace race = o.CurrentRace();
        std::vector<std::string> lines;
        if (const std::string progress = DescribeProgress(); IsShared() && !progress.empty())
            lines.push_back(progress);
        const bool qualifiesNow = session->IsQualifying() && o.scoring != uint8_t(Scoring::Qualify);
        if (qualifiesNow) // otherwise it is listed below
            lines.push_back(FormatText("%(%d)s", int(o.qualifyingMinutes), LookupText(textQualifyingFor)));
        lines.push_back(DescribeTrack(race));
        if (o.raceCount > 1)
            lines.push_back(LabelValue(LookupText(textRaces),
                                       std::to_string(o.raceNumber + 1) + "/" + std::to_string(o.raceCount)));
        if (raceClasses[session->championship].hasWeather || race.weather != Weather::Sunny)
            lines.push_back(LookupText(textFirstWeather + TextId(race.weather)));
        const std::vector<std::string> options =
            Describe({.scoring = o.scoring,
                      .grid = o.grid,
                      .laps = o.laps,
                      .aiDifficulty = o.aiDifficulty,
                      .collisions = o.collisions,
                      .qualifyingMinutes = uint8_t(qualifiesNow ? 0 : o.qualifyingMinutes),
                      .tagMode = o.tagMode});
        lines.insert(lines.end(), options.begin(), options.end());
        const float height = float(lines.size()) * pitch + 0.02f;
        float y = ContentMiddle() - height / 2;
        if (IsShared() && showsAddress)
            if (const uint32_t ip = session->here->address.alternate)
                Print(LabelValue(LookupText(textYourAddress), WriteAddress({ip, 0})),
                      {1 - margin, topBarBottom + 0.02f}, addressSize, steel, Right);
        if (!session->KnowsOptions())
            return;
        DrawPanel({{left, y}, {1, y + height}}, 0.7f, true);
        for (size_t i = 0; i < lines.size(); ++i)
            Print(lines[i], {left + 0.02f, y += pitch}, i == 0 ? text : label, i == 0 ? paper : quiet, Left,
                  1 - margin - left - 0.02f);
    }

    void DrawConversation(float top) const
    {
        constexpr size_t shown = 7;
        const float y = contentBottom - 0.015f;
        if (IsChatOpen())
            Print("> " + chatLine + (steps % 60 < 30 ? "_" : ""), {margin, y}, ChatText(), paper, Left,
                  chatWidth);
        DrawLines(shown, top, y);
    }

    const LobbyIcons icons;
    int steps = 0;
};

// What follows

static void LeaveLobby()
{
    const bool hosts = session->hosting;
    ShowAlert(LookupText(hosts ? textCloseGameQuestion : textLeaveGameQuestion), {},
              [hosts](int answer)
              {
                  if (answer != 0)
                      return;
                  LeaveSession();
                  if (hosts)
                      PopMenuHistoryTo<FirstMenu>();
                  else
                      PopMenuHistoryTo<MenuScreen>(); // the list of games, if this one was found there
                  GoBack();
              },
              {.mayGoBack = true});
}

/// The host should know who would miss the start.
static TextId FindStartQuestion()
{
    const auto isAny = [](std::initializer_list<PeerState> states)
    {
        return std::ranges::any_of(session->peers,
                                   [&](const auto& peer) {
                                       return peer.get() != session->here &&
                                              std::ranges::find(states, peer->state) != states.end();
                                   });
    };
    using enum PeerState;
    return isAny({EntersRace, BeforeStart, Rides}) ? textOthersRace
           : isAny({Menus, PageInRace})            ? textOthersChoose
           : isAny({Monitor, Finished, Loading})   ? textOthersReturn
                                                   : textStartQuestion;
}

static void StartNextRace()
{
    if (!session->hosting)
        return session->Answer(true);
    ShowAlert(LookupText(FindStartQuestion()), {},
              [](int answer)
              {
                  if (answer == 0 && session)
                      session->StartRace();
              },
              {.mayGoBack = true});
}

void ShowLobby(Way way)
{
    GoToScreen(
        std::make_shared<NetworkLobbyScreen>(),
        [](int result)
        {
            if (!session)
                return;
            if (result == NetworkLobbyScreen::Start)
                StartNextRace();
            else if (result == NetworkLobbyScreen::Talk)
                ShowChatEntry([] { return session && session->active; },
                              [](const std::string& line) { session->Say(line); });
            else if (result == Screen::Back)
                LeaveLobby();
            else if (result == Screen::Extra)
                ShowLobbyOptions();
        },
        -1, way);
}

bool IsLobbyShown()
{
    return dynamic_cast<const NetworkLobbyScreen*>(CurrentScreen(PageLayer)) != nullptr;
}
