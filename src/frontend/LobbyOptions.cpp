// What players change between two races of a session, and whom the host lets take part.

#include "core/Format.h"
#include "core/GameState.h"
#include "frontend/FrontendTexts.h"
#include "frontend/LobbyIcons.h"
#include "frontend/MenuWithRider.h"
#include "frontend/Multiplayer.h"
#include "frontend/OptionPages.h"
#include "frontend/RiderEditor.h"
#include "frontend/RiderSelect.h"
#include "frontend/SessionOptionsPage.h"
#include "gamedata/Profiles.h"
#include "net/NetGame.h"

#include <algorithm>

/// A different kind of series needs different races.
static void ChooseGameType()
{
    ShowSessionOptions(session->championship,
                       [order = sessionOptions.trackOrder, weather = sessionOptions.weather]
                       {
                           GoBack();
                           if (!session ||
                               (sessionOptions.trackOrder == order && sessionOptions.weather == weather))
                               return;
                           const int number = sessionOptions.raceNumber;
                           sessionOptions.Prepare(raceClasses[session->championship].type);
                           if (sessionOptions.raceCount > 0)
                               sessionOptions.raceNumber = uint8_t(number % sessionOptions.raceCount);
                       });
}

static void AskToResetScores()
{
    ShowAlert(LookupText(textResetScoresQuestion), {},
              [](int answer)
              {
                  if (answer != 0 || !session)
                      return;
                  session->ResetScores();
                  GoBack();
              },
              {.mayGoBack = true});
}

static void ChooseRider(int pad)
{
    GoToScreen(
        std::make_shared<RiderSelectScreen>(GetPlayerProfile(pad), session->championship,
                                            uint32_t(NoGarage) | AllRidersUnlocked),
        [](int) { GoBack(); }, pad);
}

static void EditOwnRider(int pad)
{
    PlayerProfile& player = GetPlayerProfile(pad);
    const int livery = player.ChoiceForClass(session->championship).livery;
    GoToScreen(std::make_shared<RiderEditor>(player, livery, false), {}, pad);
}

struct LobbyOption
{
    TextId text;
    std::function<void()> follow; ///< without it the row is locked
};

/// Only the host has those that concern everybody.
static std::vector<LobbyOption> ListOptions(int pad)
{
    PlayerProfile& player = GetPlayerProfile(pad);
    const bool hosts = session->hosting;
    const bool isOwnRider = player.ChoiceForClass(session->championship).rider == &player.rider;
    std::vector<LobbyOption> options;
    const auto add = [&](bool isThere, TextId text, std::function<void()> follow)
    {
        if (isThere)
            options.push_back({text, std::move(follow)});
    };
    add(hosts && session->kind == Session::Kind::Lan, textPlayers, ShowSessionPlayers);
    add(hosts, textNextTrack, [] { ChooseNextTrack(session->championship); });
    add(true, textLobbyRider, [pad] { ChooseRider(pad); });
    add(true, textBikeSetup, [] { ShowBikeSetup(); });
    add(isOwnRider, textSkillPoints, {}); // they are spent between the races of a career
    add(isOwnRider, textEditRider, [pad] { EditOwnRider(pad); });
    add(hosts, textLobbyGameType, ChooseGameType);
    add(hosts, textResetScores, AskToResetScores);
    add(true, textPlayerOptions, [pad] { ShowPlayerOptions(pad); });
    return options;
}

void ShowLobbyOptions()
{
    RunIfPadActive(
        [](int pad)
        {
            const std::vector<LobbyOption> options = ListOptions(pad);
            std::vector<MenuItem> items;
            for (const LobbyOption& option : options)
                items.push_back({.text = LookupText(option.text), .disabled = !option.follow});
            const auto page = std::make_shared<MenuWithRider>(LookupText(textLobbyOptions), std::move(items));
            page->whose = &GetPlayerProfile(pad);
            if (ActivePlayers().size() > 1)
                page->subtitle = GetPlayerProfile(pad).record.name;
            GoToScreen(
                page,
                [options](int row)
                {
                    if (row < 0 || !session)
                        return GoBack();
                    options[size_t(row)].follow();
                },
                pad);
        });
}

// The other players

static struct
{
    FloatTweakVariable rowWidth{"ui/friendsscreen/highlightwidth", 0.5162f, 0.1f, 1};
    FloatTweakVariable nameWidth{"ui/friendsscreen/friendnamewidth", 0.32f, 0.1f, 0.5f};
    FloatTweakVariable iconGap{"ui/friendsscreen/icongap", 0, -0.1f, 0.1f};       ///< behind the name
    FloatTweakVariable iconScale{"ui/friendsscreen/iconscale", 0.7112f, 0.1f, 2}; ///< of a row's height

    // The window when nobody is there

    FloatTweakVariable gapX{"ui/friendsscreen/xgap", 0.1799f, 0, 0.3f};
    FloatTweakVariable gapY{"ui/friendsscreen/safeygap", 0.094f, 0, 0.1f};
    FloatTweakVariable textSize{"ui/friendsscreen/textfontsize", 16.8f, 10, 25};
} measures;

static bool MayCommentate(const NetPeer& peer)
{
    return peer.playerCount == 1 && !peer.players[0].flag;
}

/// Who somebody is, on the right of the page.
static void DrawPlayerStatus(uint16_t id)
{
    const NetPlayer* const player = session ? session->FindPlayer(id) : nullptr;
    if (!player)
        return;
    constexpr float left = 0.63f, high = 0.2f;
    const float top = look::ContentMiddle() - high / 2, width = 1 - look::margin - left - 0.02f;
    look::DrawPanel({{left, top}, {1, top + high}}, 0.7f, true);
    look::Print(player->DisplayName(), {left + 0.02f, top + 0.035f}, look::text, look::paper, look::Left,
                width);
    look::Print(LabelValue(LookupText(textPoints), std::to_string(player->points)),
                {left + 0.02f, top + 0.07f}, look::label, look::quiet, look::Left, width);
    const NetPeer& peer = *session->PeerOfPlayer(id);
    const bool inMenus = GetGameStateFlags() & InFrontend;
    if (inMenus ? session->selectedPeer == peer.id : peer.lobbyMark == 3)
        PrintText(LookupText(textCommentates), TextStyle(look::label, look::quiet),
                  {{left + 0.02f, top + 0.09f}, {left + 0.02f + width, top + high}}, TextWrap);
}

/// What the host may do with a player. The page closes when the player leaves.
class EditFriendScreen : public MenuScreen
{
public:
    EditFriendScreen(const NetPlayer& player, std::vector<MenuItem> items)
        : MenuScreen(player.DisplayName(), std::move(items)), id(player.id)
    {
    }
    int HandleInput(uint32_t buttons) override
    {
        return session && session->FindPlayer(id) ? MenuScreen::HandleInput(buttons) : int(Back);
    }

protected:
    void DrawContent(bool hasFocus) override
    {
        MenuScreen::DrawContent(hasFocus);
        DrawPlayerStatus(id);
    }

private:
    const uint16_t id;
};

static void AskToDisconnect(const std::string& name, uint16_t peer)
{
    ShowAlert(FormatText("%(%s)s", name, LookupText(textDisconnectQuestion)), {},
              [peer](int answer)
              {
                  if (answer != 0 || !session)
                      return;
                  session->Disconnect(peer);
                  GoBack();
              },
              {.mayGoBack = true});
}

static void ShowPlayerActions(uint16_t id)
{
    const NetPlayer* const player = session->FindPlayer(id);
    if (!player || !session->hosting)
        return;
    const NetPeer& peer = *session->PeerOfPlayer(id);
    const bool isSelected = session->selectedPeer == peer.id;
    const bool inMenus = GetGameStateFlags() & InFrontend;
    std::vector<MenuItem> items = {{LookupText(textDisconnect)}};
    if (inMenus && (isSelected || MayCommentate(peer)))
        items.push_back({LookupText(isSelected ? textBackOnBike : textMakeCommentator)});
    GoToScreen(std::make_shared<EditFriendScreen>(*player, std::move(items)),
               [name = player->DisplayName(), isSelected, peer = peer.id](int row)
               {
                   if (row == 0)
                       return AskToDisconnect(name, peer);
                   if (row == 1 && session)
                       session->Select(isSelected ? 0 : peer);
                   GoBack();
               });
}

static void SayNobodyIsHere()
{
    AlertMeasures window = StandardMeasures();
    window.gapX = measures.gapX;
    window.gapY = measures.gapY;
    window.textSize = measures.textSize;
    ShowAlert(LookupText(textNobodyElse), {}, {},
              {.title = LookupText(textPlayersTitle), .measures = window});
}

/// Keeps up with players who come and go.
class FriendsScreen : public MenuScreen
{
public:
    FriendsScreen() : MenuScreen(LookupText(textPlayersTitle), {}) { FillRows(); }

    void Update() override
    {
        FillRows();
        MenuScreen::Update();
    }
    int HandleInput(uint32_t buttons) override
    {
        if (items.empty())
        {
            SayNobodyIsHere();
            return Back;
        }
        const int row = MenuScreen::HandleInput(buttons);
        return row >= 0 ? ids[size_t(row)] : row;
    }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        const float width = measures.rowWidth - 0.02f; // the highlight reaches out
        ListWidget list{.items = items,
                        .selection = selection,
                        .cursor = cursor,
                        .halfWindow = items.size() > 9 ? 4 : 0,
                        .shortest = width,
                        .longest = width};
        LayoutListWidget(list);
        list.at = {x, look::ContentMiddle() - list.height / 2};
        DrawListWidget(list);
        if (size_t(selection) < ids.size())
            DrawPlayerStatus(ids[size_t(selection)]);
    }

private:
    void DrawPlayer(uint16_t id, const Box2& row, float weight) const
    {
        const NetPlayer* const player = session ? session->FindPlayer(id) : nullptr;
        if (!player)
            return;
        const float middle = (row.min.y + row.max.y) / 2, half = measures.iconScale * row.Height() / 2;
        look::Print(player->DisplayName(), {row.min.x, middle}, (1 + 0.3f * weight) * size,
                    GetMenuItemColor({}, weight), look::Left, measures.nameWidth);
        icons.Draw(*session->PeerOfPlayer(id),
                   {row.min.x + measures.nameWidth + measures.iconGap + half, middle}, half);
    }

    /// The selection stays on its player.
    void FillRows()
    {
        const uint16_t selected = size_t(selection) < ids.size() ? ids[size_t(selection)] : 0;
        items.clear();
        ids.clear();
        if (session && session->active)
            for (const auto& [peer, player] : session->CollectRoster(0))
            {
                items.push_back({.draw = [this, id = player->id](const Box2& row, float weight)
                                 { DrawPlayer(id, row, weight); }});
                ids.push_back(player->id);
            }
        const auto place = std::ranges::find(ids, selected);
        if (place != ids.end() && place - ids.begin() != selection)
            Select(int(place - ids.begin()));
    }

    std::vector<uint16_t> ids;
    const LobbyIcons icons;
};

void ShowSessionPlayers()
{
    const auto page = std::make_shared<FriendsScreen>();
    if (page->items.empty())
        return SayNobodyIsHere();
    GoToScreen(page, [](int id) { id > 0 && session ? ShowPlayerActions(uint16_t(id)) : GoBack(); });
}
