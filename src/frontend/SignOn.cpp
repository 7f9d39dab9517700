#include "frontend/SignOn.h"

#include "core/Format.h"
#include "core/Language.h"
#include "files/SaveRecords.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MainMenu.h"
#include "gamedata/TextIds.h"
#include "input/PlayerInput.h"
#include "platform/Window.h"
#include "render/TextureFiles.h"
#include "sound/Sound.h"
#include "ui/MenuScreen.h"
#include "ui/TextPages.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <utility>

using namespace look;

static IntTweakVariable shade{"frontend/signonscreen/fadeout", 100, 0, 255};
static FloatTweakVariable windowGapX{"frontend/signonscreen/windowxgap", 0.04f, 0, 0.5f};
static FloatTweakVariable windowGapY{"frontend/signonscreen/windowygap", 0.01f, 0, 0.375f};
static FloatTweakVariable listX{"frontend/signonscreen/menux", 0.04f, 0, 0.5f};
static FloatTweakVariable listY{"frontend/signonscreen/menuy", 0.021f, 0, 0.375f};
static FloatTweakVariable listSize{"frontend/signonscreen/menufontsize", 13, 10, 20};
static FloatTweakVariable takenIconSize{"frontend/signonscreen/iconsize", 0.7f, 0, 2}; ///< in rows
static FloatTweakVariable takenIconX{"frontend/signonscreen/iconx", 0, -0.5f, 0.5f};

/// Who was signed in before the page asked.
static std::vector<JoiningPlayer> ListSignedIn()
{
    std::vector<JoiningPlayer> players;
    for (const PlayerProfile* const player : ActivePlayers())
        players.push_back({player->pad, player->Folder().empty() ? "" : player->record.name});
    if (players.size() == 1) // who may have changed to another device
        players[0].pad = int(&LastUsedInput() - PlayerInputs.data());
    return players;
}

/// The names of what controls an action on a device: a pad's stick or trigger, or else keys.
static std::string NameControls(const HardwareDevice& device, Action axis, std::initializer_list<Action> keys)
{
    constexpr int japanese = 17; // whose texts are in English here: the game's fonts have no other letters
    const Language& language = GetLanguage().id == japanese ? AllLanguages().front() : GetLanguage();
    const auto name = [&](Action action)
    { return ControlText(platform::KindOf(device.id), device.map[action], language); };
    if (device.map[axis] != NoControl)
    {
        const std::string text = name(axis); // such as "Left stick X"
        return text.ends_with(" X") ? text.substr(0, text.size() - 2) : text;
    }
    std::string names;
    for (const Action key : keys)
        names += (names.empty() ? "" : ", ") + name(key);
    return names;
}

/// What a beginner must know about the device in hand.
static std::string DescribeRiding(int pad)
{
    const HardwareDevice* const device = PlayerInputs[size_t(pad)].FindDeviceInHand();
    return device
               ? FormatText("%(%s%s%s)s", NameControls(*device, Action::AccelerateAxis, {Action::Accelerate}),
                            NameControls(*device, Action::BrakeAxis, {Action::Brake}),
                            NameControls(*device, Action::Steer, {Action::SteerLeft, Action::SteerRight}),
                            LookupText(textHowToRide))
               : "";
}

/// The window of a controller.
struct Panel
{
    bool joined = false, ready = false;
    bool hasFriends = false; ///< who were riding along, and may come back
    int selection = 0;
    float cursor = 0;
    std::vector<MenuItem> items; ///< the profiles, a guest, and a new profile

    void Select(int row)
    {
        selection = row;
        cursor = float(row);
    }
};

class SignOnPage : public Page, public RiderStage
{
public:
    SignOnPage(std::string title, SignInRule rule, std::vector<JoiningPlayer> remembered)
        : Page(std::move(title)), remembered(std::move(remembered))
    {
        hasMore = ListProfiles();
        for (Panel& panel : panels)
            panel.Select(FirstRow());
        for (const JoiningPlayer& player : this->remembered)
        {
            Panel& panel = panels[size_t(player.pad)];
            SelectProfile(panel, player.name);
            if (rule == SignInRule::OnePlayer)
                continue;
            panel.hasFriends = this->remembered.size() > 1;
            if (IsConnected(player.pad))
                Join(panel);
        }
        FollowControllers();
        LockRows();
    }

    void Enter() override
    {
        if (std::exchange(hasMore, false))
            ShowAlert(FormatText("%(%d)s %s", int(SavedProfiles::maxNames), LookupText(textTooManyProfiles),
                                 LookupText(textMakeRoom)));
    }

    void Update() override
    {
        for (Panel& panel : panels)
            StepMenuCursor(panel.selection, panel.items, panel.cursor);
        Preview();
    }

    /// With only one controller, its player sees the rider of the profile that is selected.
    RiderChoice StagedRider() const override
    {
        return ListConnected().size() == 1
                   ? previewed->ChoiceForClass(previewed->record.quickRace.championship)
                   : RiderChoice();
    }

    /// Each controller steers its own window. The result is how many players there are.
    int HandleInput(uint32_t buttons) override
    {
        FollowControllers();
        bool anybody = false, hasLeft = false, isChoosing = false;
        for (const int pad : ListConnected())
        {
            Panel& panel = panels[size_t(pad)];
            const bool wasJoined = panel.joined;
            const uint32_t pressed = ReadMenuInput(pad);
            if (isAlone && pressed & ButtonBack && !panel.ready)
                return Back;
            if (!Steer(pad, panel, pressed))
                return Nothing; // a question is open
            LockRows();
            hasLeft |= wasJoined && !panel.joined;
            anybody |= panel.joined;
            isChoosing |= panel.joined && !panel.ready;
        }
        if (buttons & ButtonBack && !anybody && !hasLeft)
            return Back;
        return anybody && !isChoosing ? int(Players().size()) : int(Nothing);
    }

    /// What was chosen, once all are ready.
    std::vector<JoiningPlayer> Players() const
    {
        std::vector<JoiningPlayer> players;
        for (int pad = 0; pad < InputCount; ++pad)
            if (const Panel& panel = panels[size_t(pad)]; panel.ready)
                players.push_back(
                    {pad, panel.selection < GuestRow() ? names[size_t(panel.selection)] : std::string()});
        return players;
    }
    /// When signing in has failed: everybody may choose again.
    void ChooseAgain()
    {
        for (Panel& panel : panels)
            panel.ready = false;
        ListProfiles();
    }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        const std::vector<int> connected = ListConnected();
        if (connected.size() == 1)
            return DrawList(panels[size_t(connected[0])]);

        DrawRectangle(WholeScreen(), {0, 0, 0, uint8_t(int(shade))});
        const Point2 size{(1 - 2 * margin) / 2 - 1.5f * windowGapX,
                          (bottomBarTop - topBarBottom) / 2 - 1.5f * windowGapY};
        for (size_t i = 0; i < connected.size(); ++i)
        {
            Point2 corner{margin + windowGapX + float(i % 2) * (size.x + windowGapX),
                          topBarBottom + windowGapY + float(i / 2) * (size.y + windowGapY)};
            if (connected.size() == 2)
                corner.y = (topBarBottom + bottomBarTop - size.y) / 2;
            DrawWindow({corner, corner + size}, connected[i]);
        }
    }

    std::vector<Hint> Hints() const override
    {
        const auto isAny = [&](auto is) { return std::any_of(panels.begin(), panels.end(), is); };
        const bool joined = isAny([](const Panel& panel) { return panel.joined; });
        std::vector<Hint> hints;
        if (joined)
            hints.push_back({'u', LookupText(textMove)});
        // Where there is nothing behind the page, back leads out of the game.
        const bool leaves = remembered.empty() && (!joined || ListConnected().size() == 1);
        hints.push_back({'B', LookupText(leaves ? textExit : textBack)});
        hints.push_back({'A', LookupText(textContinue)});
        if (isAny([&](const Panel& panel) { return CanDelete(panel); }))
            hints.push_back({'d', LookupText(textDelete)});
        return hints;
    }

private:
    static bool IsConnected(int pad) { return PlayerInputs[size_t(pad)].IsConnected(); }
    static std::vector<int> ListConnected()
    {
        std::vector<int> connected;
        for (int pad = 0; pad < InputCount; ++pad)
            if (IsConnected(pad))
                connected.push_back(pad);
        return connected;
    }

    /// Reads the profile that the only player has selected. On the other rows, the preview is a new player's.
    void Preview()
    {
        const std::vector<int> connected = ListConnected();
        if (connected.size() != 1)
            return;
        const Panel& panel = panels[size_t(connected[0])];
        const std::string name =
            panel.selection < GuestRow() ? names[size_t(panel.selection)] : std::string();
        if (panel.cursor != float(panel.selection) || name == previewedName)
            return;
        previewedName = name;
        if (name.empty() || !ReadProfile(name, previewed->record))
            previewed->Reset();
    }

    // Rows of every window

    int GuestRow() const { return int(names.size()); }
    int NewRow() const { return GuestRow() + 1; }
    /// The profile that was used last; without any, the row that makes one.
    int FirstRow() const { return names.empty() ? NewRow() : 0; }

    void SelectProfile(Panel& panel, const std::string& name) const
    {
        const auto found = std::find(names.begin(), names.end(), name);
        panel.Select(found == names.end() ? GuestRow() : int(found - names.begin()));
    }

    /// Reads them from the disk; everybody keeps what is selected. True when there are more than can be listed.
    bool ListProfiles()
    {
        const std::vector<std::string> before = std::exchange(names, {});
        const SavedProfiles saved = FindSavedProfiles();
        names = saved.names;
        std::vector<MenuItem> items;
        for (const std::string& name : names)
            items.push_back(
                {IsProfileSaved(name) ? name : FormatText("%s (%s)", name, LookupText(textNotSaved))});
        items.push_back({LookupText(textGuest)});
        items.push_back({.text = LookupText(textNewProfile), .locked = !IsSavingEnabled()});
        for (Panel& panel : panels)
        {
            const int fromEnd = int(before.size()) - panel.selection;
            panel.items = items;
            if (fromEnd > 0)
                SelectProfile(panel, before[size_t(panel.selection)]);
            else
                panel.Select(GuestRow() - fromEnd);
        }
        LockRows();
        return saved.hasMore;
    }

    /// Two players can't have the same profile, and they can't all be guests.
    void LockRows()
    {
        for (Panel& panel : panels)
        {
            const auto isAnyOther = [&](auto is)
            { return std::ranges::any_of(panels, [&](const Panel& p) { return &p != &panel && is(p); }); };
            for (int row = 0; row < GuestRow(); ++row)
            {
                MenuItem& item = panel.items[size_t(row)];
                item.disabled =
                    isAnyOther([=](const Panel& other) { return other.ready && other.selection == row; });
                item.icon = item.disabled ? takenIcon : nullptr;
            }
            panel.items[size_t(GuestRow())].disabled =
                IsSavingEnabled() &&
                !isAnyOther([&](const Panel& other)
                            { return other.joined && !(other.ready && other.selection == GuestRow()); });
            if (panel.items[size_t(GuestRow())].disabled && panel.selection == GuestRow() && !panel.ready)
                panel.Select(NewRow()); // or a guest would end up with a profile of somebody else
        }
    }

    // Input

    /// Controllers come and go. The player with the only one need not join. A second one may be theirs, too: then they
    /// choose one, unless a friend is back.
    void FollowControllers()
    {
        const std::vector<int> connected = ListConnected();
        const bool wasAlone = std::exchange(isAlone, connected.size() == 1);
        for (int pad = 0; pad < InputCount; ++pad)
            if (!IsConnected(pad))
                panels[size_t(pad)].joined = panels[size_t(pad)].ready = false;
        if (isAlone && !panels[size_t(connected[0])].joined)
            Join(panels[size_t(connected[0])]);
        if (wasAlone && !isAlone)
            for (Panel& panel : panels)
                panel.joined = panel.joined && (panel.ready || panel.hasFriends);
    }

    /// False when a question has been opened.
    bool Steer(int pad, Panel& panel, uint32_t pressed)
    {
        const auto changes = [&](bool& what, bool value)
        {
            what = value;
            SoundPress();
        };
        if (!panel.joined)
        {
            if (pressed & (ButtonSelect | ButtonPause)) // a pad's Start
            {
                Join(panel);
                SoundPress();
            }
        }
        else if (panel.ready)
        {
            if (pressed & ButtonBack)
                changes(panel.ready, false);
        }
        else if (pressed & ButtonSelect)
            return Choose(pad, panel);
        else if (pressed & ButtonBack)
            changes(panel.joined, false);
        else if (pressed & (ButtonDelete | ButtonExtra) && CanDelete(panel)) // pads have no key for it
        {
            AskToDelete(names[size_t(panel.selection)]);
            return false;
        }
        else if (pressed & (ButtonUp | ButtonDown) && panel.cursor == float(panel.selection))
        {
            const int before = panel.selection;
            StepMenuSelection(panel.selection, panel.items, pressed & ButtonUp ? -1 : 1);
            if (panel.selection != before)
                PlaySound(Sample::MenuRow);
        }
        return true;
    }

    /// Players find the profile that they were on. But nobody starts on one that another player is on, or they would
    /// ride off with it.
    void Join(Panel& panel)
    {
        const auto isThere = [&](const Panel& other)
        { return other.joined && other.selection == panel.selection; };
        while (panel.selection < GuestRow() && std::ranges::any_of(panels, isThere))
            panel.Select(panel.selection + 1);
        panel.joined = true;
    }

    bool Choose(int pad, Panel& panel)
    {
        if (panel.items[size_t(panel.selection)].IsDimmed())
        {
            PlaySound(Sample::Refused);
            return true;
        }
        if (panel.selection != NewRow())
        {
            panel.ready = true;
            SoundPress();
            return true;
        }
        if (names.size() >= SavedProfiles::maxNames)
            ShowAlert(FormatText("%s %s", LookupText(textNoRoomForProfile), LookupText(textMakeRoom)));
        else
            AskForName(pad);
        return false;
    }

    // New profiles

    void AskForName(int pad)
    {
        AskForText(
            {.title = LookupText(textNewProfile), .text = ProposeProfileName(names), .maxLength = 16},
            [this, pad](const std::string& name)
            {
                if (IsProfileSaved(name))
                    ShowAlert(FormatText("%(%s)s", name, LookupText(textProfileExists)), {},
                              [this, pad](int) { AskForName(pad); });
                else
                    AskWhatToCopy(pad, name);
            },
            pad);
    }

    /// A new profile may begin as a copy of another one.
    void AskWhatToCopy(int pad, const std::string& name)
    {
        if (names.empty())
            return Make(pad, name, {});
        std::vector<MenuItem> items = {{LookupText(textNewGame)}};
        for (const std::string& other : names)
            items.push_back({FormatText("%(%s)s", other, LookupText(textCopyOf))});
        const auto menu = std::make_shared<MenuScreen>(name, std::move(items));
        GoToScreen(
            menu,
            [this, pad, name](int row)
            {
                GoBack();
                if (row >= 0)
                    Make(pad, name, row == 0 ? std::string() : names[size_t(row - 1)]);
            },
            pad);
    }

    void Make(int pad, const std::string& name, const std::string& copyOf)
    {
        if (!CreateProfile(name, copyOf))
            return ShowAlert(FormatText("%(ss)s", name, LookupSaveAdvice(), LookupText(textProfileNotMade)));
        ShowAlert(FormatText("%(%s%s)s", name, DescribeRiding(pad), LookupText(textProfileIsMade)), {},
                  [=, this](int)
                  {
                      ListProfiles();
                      Panel& panel = panels[size_t(pad)];
                      SelectProfile(panel, name);
                      panel.joined = panel.ready = true;
                  });
    }

    // Deleting

    /// Not a profile that somebody is still playing with, and may come back to.
    bool CanDelete(const Panel& panel) const
    {
        return panel.joined && !panel.ready && panel.selection < GuestRow() &&
               std::none_of(remembered.begin(), remembered.end(),
                            [&](const JoiningPlayer& player)
                            { return player.name == names[size_t(panel.selection)]; });
    }

    void AskToDelete(const std::string& name)
    {
        constexpr int deletes = 1;
        ShowAlert(FormatText("%(%s)s", name, LookupText(textDeleteQuestion)),
                  {LookupText(textCancel), LookupText(textDelete)},
                  [this, name](int button)
                  {
                      if (button != deletes)
                          return;
                      // The one below it is selected then.
                      for (Panel& panel : panels)
                          if (panel.selection < GuestRow() && names[size_t(panel.selection)] == name)
                              panel.Select(panel.selection + 1);
                      DeleteProfile(name);
                      ListProfiles();
                  },
                  {.mayGoBack = true});
    }

    // Drawing

    void DrawList(const Panel& panel) const
    {
        constexpr int maxRows = 9;
        constexpr float x = margin + 0.05f;
        ListWidget list{.items = panel.items,
                        .selection = panel.selection,
                        .cursor = panel.cursor,
                        .longest = stageLeft - x};
        if (panel.items.size() > maxRows)
            list.halfWindow = maxRows / 2;
        LayoutListWidget(list);
        list.at = {x, ContentMiddle() - list.height / 2};
        DrawListWidget(list);
        ExplainLock(list, {x, list.at.y + list.height + 0.03f});
    }

    void ExplainLock(const ListWidget& list, const Point2& at) const
    {
        if (list.last >= GuestRow() && list.items[size_t(GuestRow())].disabled)
            DrawLockReason(LookupText(textProfileNeeded), at, list.longest);
    }

    void DrawWindow(const Box2& box, int pad) const
    {
        const Panel& panel = panels[size_t(pad)];
        DrawRectangle(box, Faded(night, 0.85f));
        DrawBoxOutline(box, Faded(steel, panel.joined ? 0.5f : 0.2f), 0.0014f);
        Print(std::to_string(pad + 1), {box.max.x - 0.012f, box.min.y + 0.018f}, text,
              panel.joined ? redLit : steel, Right);
        const Point2 middle{(box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2};
        const float room = box.Width() - 2 * listX;
        if (!panel.joined)
            return Print(LookupText(textJoin), middle, 20, quiet, Middle, box.Width() - 0.03f);
        if (panel.ready)
            return Print(panel.items[size_t(panel.selection)].text, middle, 20, paper, Middle, room);
        ListWidget list{.items = panel.items,
                        .selection = panel.selection,
                        .cursor = panel.cursor,
                        .at = box.min + Point2{listX, listY},
                        .halfWindow = panel.items.size() > 7 ? 3 : 0,
                        .size = listSize,
                        .shortest = room,
                        .longest = room,
                        .iconScale = takenIconSize,
                        .iconX = takenIconX};
        DrawListWidget(list);
        ExplainLock(list, {list.at.x, box.max.y - 0.018f});
    }

    Texture* const takenIcon = OpenTextureFromFile("(noassert)|frontend/lobbyicon_ready.tex");
    const std::vector<JoiningPlayer> remembered;
    std::vector<std::string> names;
    bool isAlone = false; ///< only one controller is there
    bool hasMore = false; ///< profiles than are listed, and the players have not been told yet
    std::array<Panel, InputCount> panels;
    std::string previewedName;
    const std::unique_ptr<PlayerProfile> previewed = std::make_unique<PlayerProfile>(0);
};

static void ShowSignOn(TextId title, SignInRule rule, const std::vector<JoiningPlayer>& remembered,
                       std::function<void()> signedIn, std::function<void()> left)
{
    const auto page = std::make_shared<SignOnPage>(LookupText(title), rule, remembered);
    GoToScreen(page,
               [=, page = page.get()](int result)
               {
                   if (result < 0)
                       return left();
                   const std::vector<JoiningPlayer> players = page->Players();
                   page->ChooseAgain(); // unless they are signed in
                   SignInPlayerProfiles(players, rule,
                                        [=](bool good)
                                        {
                                            if (good)
                                                signedIn();
                                        });
               });
}

void ShowFirstSignOn()
{
    constexpr int quit = 1;
    ShowSignOn(
        textChooseProfile, SignInRule::AnyNumber, {}, [] { ShowMainMenu(); },
        []
        {
            ShowAlert(LookupText(textQuitQuestion), {LookupText(textStay), LookupText(textQuit)},
                      [](int button)
                      {
                          if (button == quit)
                              platform::RequestClose();
                      },
                      {.mayGoBack = true});
        });
}

void QuitToSignOn(SignInRule rule, std::function<void()> signedIn)
{
    constexpr TextId titles[] = {textWhoRides, textOneRiderOnly, textSeveralRiders};
    const std::vector<JoiningPlayer> remembered = ListSignedIn();
    SignOutAllProfiles(
        [=]
        {
            ShowSignOn(titles[int(rule)], rule, remembered, signedIn,
                       [=]
                       {
                           SignInPlayerProfiles(remembered, SignInRule::AsBefore,
                                                [](bool good)
                                                {
                                                    if (good)
                                                        GoBack();
                                                });
                       });
        });
}
