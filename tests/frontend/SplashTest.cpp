#include "PictureTest.h"

#include "core/Heap.h"
#include "frontend/Splash.h"
#include "input/PlayerInput.h"
#include "ui/Font.h"

class SplashTest : public PictureTest
{
protected:
    SplashTest()
    {
        LoadFont("fonts/eurostile_bold_26pt", true);
        BeginHeapScope(GetGlobalHeap());
        EnterLoadingState = [](const MainMode&) { ended = true; };
        ended = false;
        EnterSplashSequence(true);
    }
    ~SplashTest() override
    {
        EndHeapScope(GetGlobalHeap());
        CurrentUpdate = CurrentDraw = nullptr;
    }

    /// Steps and draws until the picture is dark again after a card has been seen; returns the steps.
    int StepsOfCard()
    {
        bool seen = false;
        for (int steps = 1; steps < 2000; ++steps)
        {
            CurrentUpdate();
            LastUpdatedDraw = CurrentDraw;
            BeginRenderFrame(true);
            PlayerInputs[0].pressed = 0;
            Keep(platform::BackBuffer());
            const bool light =
                (Pixel(Size / 2, Size / 2) & 0xFFFFFF) != 0 || (Pixel(Size / 4, Size / 2) & 0xFFFFFF) != 0;
            seen |= light;
            if (ended || (seen && !light))
                return steps;
        }
        return -1;
    }

    static inline bool ended = false;
};

TEST_F(SplashTest, CardsEndByThemselvesOrByAButton)
{
    PlayerInputs[0].pressed = ButtonSelect;
    const int legal = StepsOfCard();
    EXPECT_GT(legal, 180) << "nobody skips the legal notice";
    const int publisher = StepsOfCard();
    EXPECT_GT(publisher, 180);
    PlayerInputs[3].pressed = ButtonSelect;
    EXPECT_LT(StepsOfCard(), 60) << "any player may skip the studio's card";
    PlayerInputs[3].pressed = 0;
    EXPECT_GT(StepsOfCard(), 600);
    for (int i = 0; i < 10 && !ended; ++i)
        StepsOfCard();
    EXPECT_TRUE(ended);
}
