#include "frontend/Multiplayer.h"

#include "core/Format.h"
#include "core/GameState.h"
#include "frontend/BusyPage.h"
#include "frontend/Frontend.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MainMenu.h"
#include "frontend/MenuWithRider.h"
#include "frontend/RiderSelect.h"
#include "frontend/SignOn.h"
#include "gamedata/Profiles.h"
#include "input/PlayerInput.h"
#include "net/NetGame.h"
#include "race/Race.h"
#include "ui/TextPages.h"

#include <algorithm>
#include <utility>

// Joining

/// Players who share a screen should be able to tell their bikes apart: whoever has the same rider as an earlier player
/// is offered one in other colours.
static void OfferAnotherRider(PlayerProfile& player, std::span<PlayerProfile* const> before, int championship)
{
    const auto isAny = [&](auto matches)
    {
        return std::ranges::any_of(before, [&](PlayerProfile* other)
                                   { return matches(other->ChoiceForClass(championship)); });
    };
    const auto teamOf = [](const RiderChoice& choice)
    {
        const char* const name = choice.rider ? choice.rider->GetTeamName() : nullptr;
        return std::string(name ? name : "");
    };
    const RiderChoice own = player.ChoiceForClass(championship);
    if (!isAny([&](const RiderChoice& other) { return other.rider == own.rider; }))
        return;
    for (const RiderChoice& choice :
         ListSelectableRiders(player.ChoiceSource(), championship, NoGarage | AllRidersUnlocked))
        if (!isAny([&](const RiderChoice& other) { return teamOf(other) == teamOf(choice); }))
            return player.SelectBike(choice);
}

void ChooseRiders(int championship, std::function<void()> chosen)
{
    // One after the other; whoever goes back hands the page to the previous player.
    const auto ask = [=](auto& again, size_t place) -> void
    {
        const std::vector<PlayerProfile*> players = ActivePlayers();
        if (place >= players.size())
            return chosen();
        OfferAnotherRider(*players[place], std::span(players).first(place), championship);
        const auto page = std::make_shared<RiderSelectScreen>(*players[place], championship,
                                                              uint32_t(NoGarage) | AllRidersUnlocked);
        GoToScreen(
            page, [=](int result) { result < 0 ? GoBack() : again(again, place + 1); }, players[place]->pad);
    };
    ask(ask, 0);
}

void JoinGame(uint32_t ip, uint16_t port, int championship)
{
    ChooseRiders(championship,
                 [=]
                 {
                     JoinSession({ip, port}, championship);
                     ShowBusy(
                         LookupText(textJoining),
                         [] { return session && session->active && !session->here->IsThere(); },
                         []
                         {
                             if (session && session->active)
                                 ShowLobby();
                         },
                         LeaveSession);
                 });
}

/// Asks the host at an address which class is ridden there.
static void JoinAt(const platform::UdpAddress& address)
{
    if (address.ip == 0 || address.ip == noAddress)
        return ShowAlert(LookupText(textNobodyAnswers));
    if (!OpenNetwork())
        return ShowAlert(LookupText(textPortsTaken));
    lanQuestion.Begin(address);
    ShowBusy(
        LookupText(textSearching), [] { return lanQuestion.IsRunning(); },
        [=]
        {
            if (lanQuestion.championship == LanQuestion::noAnswer)
                ShowAlert(LookupText(textNobodyAnswers));
            else
                JoinGame(address.ip, address.port, lanQuestion.championship);
        });
}

static void AskWhereToJoin()
{
    static platform::UdpAddress last;
    AskForAddress(LookupText(textAddressTitle), last,
                  [](const platform::UdpAddress& address)
                  {
                      if (address.ip != noAddress) // the text was one
                          last = address;
                      JoinAt(address);
                  });
}

// Opening

/// Its rider changes bikes with the row.
class ClassPage : public MenuWithRider
{
public:
    ClassPage(std::vector<MenuItem> items, int first)
        : MenuWithRider(LookupText(textClass), std::move(items)), first(first)
    {
    }
    void Update() override
    {
        MenuWithRider::Update();
        championship = first + selection;
    }

private:
    const int first;
};

void ChooseClass(Session::Kind kind, int first, bool asksForTrack, Way way)
{
    std::vector<MenuItem> items;
    for (int championship = first; championship < championshipCount; ++championship)
        items.push_back({LookupText(raceClasses[championship].name)});
    GoToScreen(
        std::make_shared<ClassPage>(std::move(items), first),
        [=](int row) { row >= 0 ? ShowHostFlow(kind, row + first, asksForTrack) : GoBack(); }, -1, way);
}

/// Nobody can choose a rider for a friend who has gone home with their pad.
static bool IsFriendGone()
{
    const std::vector<PlayerProfile*> players = ActivePlayers();
    const auto isThere = [](const PlayerProfile* player)
    { return PlayerInputs[size_t(player->pad)].IsConnected(); };
    return players.size() > 1 && !std::ranges::all_of(players, isThere);
}

static void ShareScreen()
{
    if (ActivePlayers().size() > 1 && !IsFriendGone())
        return ChooseClass(Session::Kind::SplitScreen);
    QuitToSignOn(SignInRule::SeveralPlayers,
                 [] { ChooseClass(Session::Kind::SplitScreen, 0, false, Way::Sideways); });
}

// The menu

void ShowMultiplayerMenu(Way way)
{
    enum
    {
        ByAddress,
        FindGame,
        HostGrandPrix,
        HostExtreme,
        SplitScreen
    };
    const auto isAlone = []
    { return std::ranges::count_if(PlayerInputs, &PCJoystickInput::IsConnected) < 2; };
    const auto menu = std::make_shared<FirstMenu>(
        LookupText(textMultiplayer), std::vector<MenuItem>{{LookupText(textJoinByAddress)},
                                                           {LookupText(textFindGame)},
                                                           {LookupText(textHostGrandPrix)},
                                                           {LookupText(textHostExtreme)},
                                                           {LookupText(textSplitScreen), isAlone()}});
    menu->lockReason = LookupText(textNeedsController);
    menu->updated = [=, &row = menu->items[SplitScreen]] { row.disabled = isAlone(); };
    menu->Select(isAlone() ? FindGame : SplitScreen);
    GoToScreen(
        menu,
        [](int row)
        {
            LeaveSession();
            if (row == SplitScreen)
                ShareScreen();
            else if (row >= 0 && IsFriendGone())
                QuitToSignOn(SignInRule::AnyNumber, [] { GoBack(); });
            else if (row == FindGame)
                FindGames();
            else if (row == HostGrandPrix)
                ShowHostFlow(Session::Kind::Lan, 0);
            else if (row == HostExtreme)
                ChooseClass(Session::Kind::Lan, 1);
            else if (row == ByAddress)
                AskWhereToJoin();
            else
                GoBack();
        },
        -1, way);
}

// The session goes its own way

static void EnterSessionRace()
{
    session->linesRead = session->lineCount; // news from now on is shown in the race
    CloseLayer(PopupLayer);
    LeaveMenus(
        []
        {
            CloseLayer(PageLayer, true);      // some pages keep what was chosen when they are left
            if (!session || !session->active) // the host may have left meanwhile
                return EnterLoadingState(frontendMode);
            SetUpSessionRace();
            EnterLoadingState(raceMode);
        });
}

static void AskToJoinRace()
{
    enum
    {
        Join,
        Stay
    };
    const bool rides = std::exchange(session->call, Session::Call::None) == Session::Call::Start;
    const std::string progress = DescribeProgress();
    std::string question = progress.empty() ? LookupText(textRaceIsOn)
                                            : FormatText("%(%s)s", progress, LookupText(textRaceIsOnAt));
    if (!rides)
        question += FormatText(" %s", LookupText(textOnlyToWatch));
    ShowAlert(question, {LookupText(textJoinAnswer), LookupText(textStayAnswer)},
              [](int button)
              {
                  if (session)
                      session->Answer(button == Join);
              },
              {.mayGoBack = true, .isOver = [] { return session && !session->IsRaceOn(); }});
}

/// Players are told why as soon as no other question is open.
static void LeaveEndedSession()
{
    const TextId reason = session->failure == NoText ? textGameHasEnded : session->failure;
    LeaveSession();
    QueueAlert(LookupText(reason), {}, {});
}

static void EndSession()
{
    LeaveEndedSession();
    CloseLayer(PopupLayer); // what is chosen or asked there belongs to the session that has ended
    PopMenuHistoryTo<FirstMenu>();
    GoBack();
}

static void EndRace()
{
    race->End();
    for (const int layer : {PageLayer, PopupLayer})
        CloseLayer(layer); // the picture fades with it
}

StartOrder startOrder;

static void FollowStartOrder()
{
    const StartOrder order = std::exchange(startOrder, {});
    if (order.host)
        return ChooseClass(Session::Kind::Lan, 0, true);
    JoinAt(ReadAddress(order.connect));
}

void UpdateSessionPages()
{
    if ((startOrder.host || !startOrder.connect.empty()) && GetGameStateFlags() & InFrontend &&
        dynamic_cast<const FirstMenu*>(CurrentScreen(PageLayer)) &&
        !CurrentScreen(PopupLayer)) // new best laps have been read
        return FollowStartOrder();
    if (!session || CurrentScreen(BlackLayer))
        return;
    if (GetGameStateFlags() & InRace)
    {
        if (!session->active || session->mustLeaveRace)
            EndRace(); // the menus go on from there
        return;
    }
    if (!session->active)
        return EndSession();
    const bool comes = session->call == Session::Call::Start;
    if (comes && (session->hosting || session->hasAnswered || IsLobbyShown()))
        EnterSessionRace();
    else if (session->call != Session::Call::None &&
             !CurrentScreen(PopupLayer)) // nobody is torn away from a page
        AskToJoinRace();
}

void ReturnToLobby()
{
    session->AdvanceSeries();
    ShowMainMenu(MainMenuRow::Multiplayer);
    ShowMultiplayerMenu(Way::AtOnce);
    if (session->active)
        ShowLobby(Way::AtOnce);
    else
        LeaveEndedSession();
}
