// The saved replays, eight at a time, to watch and to delete.

#include "core/Format.h"
#include "frontend/Extras.h"
#include "frontend/Frontend.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MenuWithRider.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/ReplayFiles.h"
#include "input/Input.h"
#include "race/Replay.h"
#include "ui/MenuScreen.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <utility>

using namespace look;

static FloatTweakVariable scanGapX{"ui/replay/scanning/xgap", 0.0355f, 0, 0.3f};
static FloatTweakVariable scanGapY{"ui/replay/scanning/safeygap", 0.0391f, 0, 0.1f};
static FloatTweakVariable scanTextGapX{"ui/replay/scanning/textxgap", 0.01f, 0, 0.3f};
static FloatTweakVariable scanTextGapY{"ui/replay/scanning/textygap", 0.0112f, 0, 0.3f};
static FloatTweakVariable scanTextSize{"ui/replay/scanning/textfontsize", 16.8f, 10, 25};

constexpr size_t pageSize = 8;

/// The page that was shown last, where the next visit begins.
static struct
{
    ReplayPage page;
    SavedReplay from; ///< the page begins after this one, or ends before it; without a name: the first page
    bool backward = false;
    int row = 0; ///< to select on the next page; -1: none
} browser;

static void ListPage()
{
    browser.page = ListReplays(pageSize, browser.backward, browser.from);
    if (browser.backward && browser.page.replays.size() < pageSize)
    {
        browser.from = {};
        browser.backward = false;
        browser.page = ListReplays(pageSize);
    }
}

/// Says that the disk is being read, for as long as a player needs to read that.
class UpdateEntriesScreen : public Screen
{
public:
    explicit UpdateEntriesScreen(std::function<void()> listed) : listed(std::move(listed))
    {
        layer = PopupLayer;
        fadeIn = fadeOut = FadeSteps(8);
    }

    int HandleInput(uint32_t /*buttons*/) override
    {
        constexpr int shownFor = 60; // steps
        if (!hasListed)
        {
            hasListed = true;
            ListPage();
            listed();
        }
        else if (++steps > shownFor)
            GoBack(layer);
        return Nothing;
    }

    void Draw(float /*progress*/, bool /*hasFocus*/) override
    {
        const Point2 gap{0.14f + scanGapX, 0.14f + scanGapY}; // one line needs no more of the page
        const Box2 box{{margin + gap.x, topBarBottom + gap.y}, {1 - margin - gap.x, contentBottom - gap.y}};
        const Point2 inset{scanTextGapX, scanTextGapY};
        DrawPopupWindow(box, {});
        PrintText(LookupText(textScanning), TextStyle(scanTextSize, paper),
                  {box.min + inset, box.max - inset}, TextWrap | AlignCentre);
    }

private:
    const std::function<void()> listed;
    bool hasListed = false;
    int steps = 0;
};

class ViewReplayScreen : public MenuWithRider
{
public:
    ViewReplayScreen() : MenuWithRider(LookupText(textReplays), {})
    {
        subtitle = ActivePlayers().front()->record.name;
        extra = LookupText(textDelete);
    }

    void Enter() override { Refresh(); }

    int HandleInput(uint32_t buttons) override
    {
        const std::vector<SavedReplay>& replays = browser.page.replays;
        if (isClosed)
            return Back;
        if (replays.empty())
        {
            ShowAlert(LookupText(textNoReplays), {}, [this](int) { isClosed = true; });
            return Nothing;
        }
        if (const int row = std::exchange(browser.row, -1); row >= 0)
            Select(std::min(row, int(replays.size()) - 1));
        if (buttons & ButtonUp && selection == 0 && browser.page.moreBefore)
            return Turn(true, replays.front());
        if (buttons & ButtonDown && selection == int(replays.size()) - 1 && browser.page.moreAfter)
            return Turn(false, replays.back());
        const int result = MenuScreen::HandleInput(buttons);
        if (result == Extra)
            AskToDelete(replays[size_t(selection)]);
        else if (result >= 0)
            browser.row = result;
        return result == Extra ? int(Nothing) : result;
    }

protected:
    /// A short page begins where a full one does.
    void DrawContent(bool /*hasFocus*/) override
    {
        ListWidget list{.items = items, .selection = selection, .cursor = cursor, .longest = stageLeft - x};
        LayoutListWidget(list);
        const float half = (float(pageSize) * list.rowHeight + list.rowGrowth) / 2, arrow = 0.012f;
        list.at = {x, ContentMiddle() - half};
        DrawListWidget(list);
        if (browser.page.moreBefore)
            DrawScrollArrow({x + arrow, ContentMiddle() - half - arrow}, {0, -1});
        if (browser.page.moreAfter)
            DrawScrollArrow({x + arrow, ContentMiddle() + half + arrow}, {0, 1});
    }

private:
    void Refresh()
    {
        items.clear();
        GoToScreen(std::make_shared<UpdateEntriesScreen>(
            [this]
            {
                for (const SavedReplay& replay : browser.page.replays)
                    items.push_back({replay.name});
            }));
    }

    int Turn(bool backward, const SavedReplay& from)
    {
        browser.from = SavedReplay(from);
        browser.backward = backward;
        browser.row = backward ? int(pageSize) - 1 : 0;
        Refresh();
        return Nothing;
    }

    void AskToDelete(const SavedReplay& replay)
    {
        constexpr int deletes = 1;
        ShowAlert(FormatText("%(%s)s", replay.name, LookupText(textDeleteQuestion)),
                  {LookupText(textCancel), LookupText(textDelete)},
                  [this, replay](int button)
                  {
                      if (button != deletes)
                          return;
                      DeleteReplay(replay.name);
                      browser.row = selection;
                      if (browser.page.replays.size() == 1) // the previous page
                      {
                          browser.from = replay;
                          browser.backward = true;
                          browser.row = int(pageSize) - 1;
                      }
                      Refresh();
                  },
                  {.mayGoBack = true});
    }

    bool isClosed = false; ///< there was nothing to show
};

/// When it can't be read, the player has already been told why.
static void Watch(const std::string& name)
{
    LoadReplay(name, recordedRace,
               [](bool loaded)
               {
                   if (!loaded)
                       return;
                   frontendGameType = FrontendGameType::Extras;
                   EnterRace();
               });
}

void ShowReplays()
{
    GoToScreen(std::make_shared<ViewReplayScreen>(),
               [](int row)
               {
                   if (row >= 0)
                       Watch(browser.page.replays[size_t(row)].name);
                   else
                       GoBack();
               });
}
