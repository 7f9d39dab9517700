// The title cards, skipped by keys and buttons that go through the real event queue.

#include "PictureTest.h"
#include "VirtualPad.h"

#include "core/Format.h"
#include "core/Heap.h"
#include "core/SettingsLines.h"
#include "frontend/Splash.h"
#include "gamedata/RaceSetup.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "platform/Keys.h"
#include "ui/Font.h"

class SplashTest : public PictureTest
{
protected:
    SplashTest()
    {
        LoadFont("fonts/eurostile_bold_26pt");
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
        OpenInput();
        BeginHeapScope(GetGlobalHeap());
        EnterLoadingState = [](const MainMode&) { ended = true; };
        ended = false;
        EnterSplashSequence();
    }
    ~SplashTest() override
    {
        EndHeapScope(GetGlobalHeap());
        CurrentUpdate = CurrentDraw = nullptr;
        ExecuteConfigText("PCcontrol/1/count = 0");
        platform::CloseDevices();
    }

    using Button = std::function<void(bool down)>;

    static void PressEnter(bool down)
    {
        SDL_Event event{};
        event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.keysym.scancode = SDL_SCANCODE_RETURN;
        SDL_PushEvent(&event);
    }
    /// Gives a pad to the second player.
    static void GivePad()
    {
        const platform::DeviceId id = platform::AttachedDevices().back().id;
        for (int n = 0; n < 4; ++n)
            ExecuteConfigLine(FormatText("PCcontrol/1/controller0/portion%d = %d", n, id[size_t(n)]).c_str());
        ExecuteConfigLine("PCcontrol/1/count = 1");
        OpenInput();
    }

    static void ReadInput()
    {
        for (platform::Event event; platform::PollEvent(event);)
            HandleInputEvent(event);
        PollInput();
    }

    /// Steps and draws until a card has come and gone, and returns the steps. A player may press a button when
    /// the card is fully lit.
    int StepsOfCard(const Button& press = {})
    {
        bool seen = false;
        for (int steps = 1; steps < 2000; ++steps)
        {
            if (press && (steps == 40 || steps == 45))
                press(steps == 40);
            ReadInput();
            CurrentUpdate();
            LastUpdatedDraw = CurrentDraw;
            BeginRenderFrame(true);
            Keep(platform::BackBuffer());
            const bool light = IsLight();
            seen |= light;
            if (ended || (seen && !light))
                return steps;
        }
        return -1;
    }

    bool IsLight() const
    {
        for (int i = 0; i < Size * Size; ++i)
            if ((Pixel(i % Size, i / Size) & 0xF0F0F0) != 0)
                return true;
        return false;
    }

    static inline bool ended = false;
};

TEST_F(SplashTest, CardsEndByThemselvesOrByAButton)
{
    VirtualPad pad;
    ReadInput();
    GivePad();
    const auto pressPad = [&](bool down) { pad.Press(SDL_CONTROLLER_BUTTON_A, down); };

    EXPECT_GT(StepsOfCard(PressEnter), 180) << "nobody skips the legal notice";
    EXPECT_LT(StepsOfCard(PressEnter), 80);
    EXPECT_LT(StepsOfCard(pressPad), 80) << "any player may skip a card";
    EXPECT_FALSE(ended);
    const int before = CountDemoRaces();
    EXPECT_GT(StepsOfCard(), 600);
    for (int i = 0; i < 10 && !ended; ++i)
        CurrentUpdate(), CurrentDraw();
    EXPECT_TRUE(ended);
    EXPECT_EQ(CountDemoRaces(), before + 1) << "computer riders show what the game is like";
}

TEST_F(SplashTest, StartOnAPadLeadsOnFromTheTitle)
{
    VirtualPad pad;
    ReadInput();
    GivePad();
    ReturnToTitle();
    EXPECT_LT(StepsOfCard([&](bool down) { pad.Press(SDL_CONTROLLER_BUTTON_START, down); }), 80);
}

/// It takes 32 steps to its full light; from then on nothing moves.
TEST_F(SplashTest, AStillCardIsDrawnNowAndThen)
{
    int drawn = 0;
    for (int step = 0; step < 100; ++step)
    {
        DeviceFlags &= ~PictureUnchanged;
        CurrentUpdate();
        LastUpdatedDraw = CurrentDraw;
        const int32_t before = FrameCounter;
        BeginRenderFrame(false);
        drawn += FrameCounter != before;
    }
    EXPECT_GE(drawn, 32);
    EXPECT_LE(drawn, 40);
}
