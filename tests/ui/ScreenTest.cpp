// Pages operated by two players: layers, fades, history, and who is heard.

#include "core/GameState.h"
#include "core/Heap.h"
#include "gamedata/Profiles.h"
#include "input/PlayerInput.h"
#include "ui/MenuScreen.h"

#include <algorithm>

#include <gtest/gtest.h>

struct TestPage : Screen
{
    TestPage(std::string name, std::string& log, int layer = PageLayer, int fade = 0)
        : name(std::move(name)), log(log)
    {
        this->layer = layer;
        fadeIn = fadeOut = fade;
    }
    void Note(const char* what) { log += name + what + " "; }
    void Enter() override { Note("+"); }
    void Shown() override { Note("!"); }
    void LeaveStarted() override { Note("-"); }
    void Removed() override { Note("x"); }
    int HandleInput(uint32_t buttons) override
    {
        if (buttons)
            Note("?");
        return answers                  ? answers(buttons)
               : buttons & ButtonBack   ? Back
               : buttons & ButtonSelect ? 0
                                        : Nothing;
    }
    bool AllowReplace(const Screen& /*next*/) override { return replaceable; }

    std::string name;
    std::string& log;
    bool replaceable = true;
    std::function<int(uint32_t)> answers;
};

class ScreenTest : public testing::Test
{
protected:
    ScreenTest()
    {
        BeginHeapScope(GetGlobalHeap());
        InitScreens();
        SignIn({0, 1});
    }
    ~ScreenTest() override
    {
        EndHeapScope(GetGlobalHeap());
        SignIn({});
        for (Input& input : PlayerInputs)
            input.Clear();
    }
    static void SignIn(const std::vector<int>& pads)
    {
        for (int i = 0; i < InputCount; ++i)
            GetPlayerProfile(i).signedIn = std::find(pads.begin(), pads.end(), i) != pads.end();
    }
    /// A step in which the players hold these buttons.
    static void Step(uint32_t first = 0, uint32_t second = 0)
    {
        PlayerInputs[0].buttons = first;
        PlayerInputs[1].buttons = second;
        for (PCJoystickInput& input : PlayerInputs)
            input.UpdateEdges(false);
        UpdateScreens();
    }
    static void Press(uint32_t first, uint32_t second = 0)
    {
        Step(first, second);
        Step();
    }
    std::shared_ptr<TestPage> Make(const char* name, int layer = PageLayer, int fade = 0)
    {
        return std::make_shared<TestPage>(name, log, layer, fade);
    }
    std::string TakeLog() { return std::exchange(log, {}); }

    std::string log;
};

TEST_F(ScreenTest, PagesFadeAndTakeInputOnlyOnceOpen)
{
    GoToScreen(Make("a", PageLayer, 8));
    for (int i = 0; i < 7; ++i)
        Step(i % 2 ? uint32_t(ButtonSelect) : 0);
    EXPECT_EQ(TakeLog(), "a+ ");
    Step();
    EXPECT_EQ(TakeLog(), "a! ");
    Press(ButtonSelect);
    EXPECT_EQ(TakeLog(), "a? ");

    // A page that is replaced while it fades in was open for a moment.
    GoToScreen(Make("b", PageLayer, 8));
    GoToScreen(Make("c"));
    EXPECT_EQ(TakeLog(), "a- b+ ax b! b- c+ c! ");

    // A page that refuses to be replaced goes at once.
    const auto stubborn = Make("d", PopupLayer, 8);
    stubborn->replaceable = false;
    GoToScreen(stubborn);
    TakeLog();
    GoToScreen(Make("e", PopupLayer, 8));
    EXPECT_EQ(TakeLog(), "d! d- dx e+ e! ");
}

TEST_F(ScreenTest, OnlyTheTopmostLayerHearsThePlayers)
{
    GoToScreen(Make("page"));
    GoToScreen(Make("over", OverlayLayer));
    TakeLog();
    Press(ButtonSelect);
    EXPECT_EQ(TakeLog(), "page? ");
    GoToScreen(Make("popup", PopupLayer));
    TakeLog();
    Press(ButtonSelect);
    EXPECT_EQ(TakeLog(), "popup? ");
    GoToScreen(Make("cover", CoveringLayer));
    EXPECT_EQ(TakeLog(), "popup- popupx cover+ cover! ");
    CloseLayer(CoveringLayer);
    TakeLog();
    Press(ButtonSelect);
    EXPECT_EQ(TakeLog(), "page? ");
}

TEST_F(ScreenTest, BackLeadsToThePageBeforeAsItWasLeft)
{
    auto menu = std::make_shared<MenuScreen>("", std::vector<MenuItem>{{"a"}, {"b"}, {"c"}});
    int chosen = -1;
    menu->fadeIn = menu->fadeOut = 0;
    GoToScreen(menu,
               [&](int row)
               {
                   chosen = row;
                   if (row >= 0)
                       GoToScreen(Make("sub"));
               });
    Press(ButtonDown);
    for (int i = 0; i < 5; ++i)
        Step();
    Press(ButtonSelect);
    EXPECT_EQ(chosen, 1);
    EXPECT_EQ(TakeLog(), "sub+ sub! ");
    Press(ButtonBack); // nobody asked for the result: it goes back by itself
    EXPECT_EQ(CurrentScreen(PageLayer), menu.get());
    EXPECT_EQ(menu->selection, 1);

    // The history holds sixteen; then the layer closes, and stays closed.
    for (int i = 0; i < 17; ++i)
        GoToScreen(Make(std::to_string(i).c_str()));
    for (int i = 15; i >= 0; --i)
    {
        GoBack();
        ASSERT_TRUE(CurrentScreen(PageLayer));
        EXPECT_EQ(static_cast<TestPage*>(CurrentScreen(PageLayer))->name, std::to_string(i));
    }
    for (int i = 0; i < 3; ++i)
    {
        GoBack();
        EXPECT_FALSE(CurrentScreen(PageLayer));
    }
}

TEST_F(ScreenTest, TwoPlayersAtOdds)
{
    std::vector<uint32_t> heard;
    const auto page = Make("a");
    page->answers = [&](uint32_t buttons)
    {
        if (buttons)
            heard.push_back(buttons);
        return int(Screen::Nothing);
    };
    GoToScreen(page);
    Press(ButtonSelect | ButtonBack | ButtonUp); // one thing at a time
    Press(ButtonDown, ButtonBack);               // the first player goes first
    Press(0, ButtonLeft);
    Press(ButtonStart);
    EXPECT_EQ(heard,
              (std::vector<uint32_t>{ButtonSelect, ButtonDown, ButtonLeft, ButtonStart | ButtonSelect}));

    // A page that belongs to the second player is deaf to the first.
    heard.clear();
    GoToScreen(page, {}, 1);
    Press(ButtonSelect);
    Press(0, ButtonBack);
    EXPECT_EQ(heard, std::vector<uint32_t>{ButtonBack});

    // A held direction repeats: at once, after 32 steps, and then every 6.
    heard.clear();
    for (int i = 0; i < 45; ++i)
        Step(0, ButtonDown);
    EXPECT_EQ(heard.size(), 4u);
}

TEST_F(ScreenTest, OthersGetPastThePageOfAPlayerWhoLostTheController)
{
    PlayerInputs[1].AddDevice({1, 2, 3, 4}); // which is not there
    const auto page = Make("a");
    GoToScreen(page, {}, 1);
    Press(ButtonSelect);
    EXPECT_EQ(TakeLog(), "a+ a! ") << "they choose nothing for him";
    Press(ButtonBack);
    EXPECT_FALSE(IsScreenShown(*page));
    PlayerInputs[1] = {};
}

TEST_F(ScreenTest, PausingWhileBrakingStaysOnTheFirstRow)
{
    const auto hold = [](int steps)
    {
        for (int i = 0; i < steps; ++i)
            Step(ButtonDown);
    };
    hold(60);
    const auto menu = std::make_shared<MenuScreen>("", std::vector<MenuItem>{{"a"}, {"b"}, {"c"}});
    GoToScreen(menu);
    hold(100);
    EXPECT_EQ(menu->selection, 0);
    Step();
    hold(1);
    EXPECT_EQ(menu->selection, 1);
}

TEST_F(ScreenTest, ScreensMayReplaceThemselvesAndTheModeWhileTheyAreAsked)
{
    const auto page = Make("a");
    page->answers = [&](uint32_t buttons) -> int
    {
        if (!buttons)
            return Screen::Nothing;
        GoToScreen(Make("b"));
        return Screen::Close; // which is not b
    };
    int result = 0;
    GoToScreen(page, [&](int answer) { result = answer; });
    Press(ButtonSelect);
    EXPECT_EQ(result, Screen::Close);
    ASSERT_TRUE(CurrentScreen(PageLayer));
    EXPECT_EQ(static_cast<TestPage*>(CurrentScreen(PageLayer))->name, "b");

    GoToScreen(Make("below"));
    GoToScreen(Make("top", PopupLayer), [](int) { InitScreens(); });
    TakeLog();
    Press(ButtonSelect);
    EXPECT_EQ(TakeLog(), "top? ");
    EXPECT_FALSE(CurrentScreen(PageLayer) || CurrentScreen(PopupLayer));
}

TEST_F(ScreenTest, AlertsAnswer)
{
    struct
    {
        std::vector<std::string> buttons;
        AlertOptions options;
        std::vector<uint32_t> presses;
        int answer;
    } const cases[] = {
        {{"a", "b", "c"}, {.selection = 2}, {ButtonSelect}, 2},
        {{"a", "b", "c"}, {}, {ButtonLeft, ButtonRight, ButtonSelect}, 1},
        {{"a", "b"}, {.mayGoBack = true}, {ButtonBack}, 2},
        {{"a"}, {.mayGoBack = true}, {ButtonBack}, 1},
        {{"a", "b"}, {}, {ButtonBack}, -1},
        {{"a", "b"}, {.isOver = [] { return true; }}, {}, 2},
        {{}, {}, {ButtonBack}, -1},
        {{}, {.mayGoBack = true}, {ButtonBack}, 1},
        {{}, {}, {ButtonSelect}, 0},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        int answer = -1;
        ShowAlert(
            "?", c.buttons, [&](int button) { answer = button; }, c.options);
        for (int i = 0; i < 20; ++i)
            Step();
        for (const uint32_t press : c.presses)
        {
            Press(press);
            for (int i = 0; i < 6; ++i)
                Step();
        }
        EXPECT_EQ(answer, c.answer);
        EXPECT_EQ(CurrentScreen(PopupLayer) == nullptr, answer >= 0);
        InitScreens();
    }
}

TEST_F(ScreenTest, QuestionsWaitForEachOtherAndOutliveTheirMode)
{
    std::string answers;
    for (const char* name : {"a", "b"})
        QueueAlert(name, {"no", "yes"},
                   [&answers, name](int button) { answers += name + std::to_string(button); });
    const auto answer = []
    {
        for (int i = 0; i < 20; ++i)
            Step();
        Press(ButtonSelect);
    };
    Step();
    InitScreens(); // the question was on the screen
    answer();
    EXPECT_EQ(answers, "a0");
    answer();
    EXPECT_EQ(answers, "a0b0");
    answer();
    EXPECT_FALSE(CurrentScreen(PopupLayer));
}

TEST(MenuListTest, TheSelectionStepsOverDisabledRows)
{
    const auto make = [](const std::string& rows) // x: disabled
    {
        std::vector<MenuItem> items;
        for (const char c : rows)
            items.push_back({.text = "row", .disabled = c == 'x'});
        return items;
    };
    const struct
    {
        const char* rows;
        int from, step, to;
    } cases[] = {{"oxo", 0, 1, 2},  {"oxo", 2, -1, 0}, {"oox", 1, 1, 1}, {"xoo", 1, -1, 1}, {"ooo", 2, 1, 2},
                 {"ooo", 0, -1, 0}, {"", 0, 1, 0},     {"xx", 0, 1, 0},  {"xx", 1, -1, 1}};
    for (const auto& c : cases)
    {
        int selection = c.from;
        StepMenuSelection(selection, make(c.rows), c.step);
        EXPECT_EQ(selection, c.to) << c.rows << " from " << c.from << " by " << c.step;
    }

    // A row that stays out of the way takes no time, and the cursor ends where the selection is.
    for (const char* rows : {"oo", "oxxo"})
    {
        const auto items = make(rows);
        int selection = int(items.size()) - 1, steps = 0;
        for (float cursor = 0; cursor != float(selection); ++steps)
            StepMenuCursor(selection, items, cursor);
        EXPECT_EQ(steps, 5) << rows;
    }
    int selection = 7;
    float cursor = 0;
    StepMenuCursor(selection, {}, cursor);
    EXPECT_EQ(selection, 0);
}

TEST(MenuListTest, AScrollingListShowsTheRowsAroundTheSelection)
{
    const std::vector<MenuItem> items(20);
    for (const auto& [selection, first] : {std::pair{0, 0}, {10, 6}, {19, 11}})
    {
        ListWidget list{.items = items, .selection = selection, .halfWindow = 4};
        FindListWindow(list);
        EXPECT_EQ(list.first, first);
        EXPECT_EQ(list.last, first + 8);
    }
}
