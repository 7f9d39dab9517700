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

    /// Steps and draws until a card has come and gone, and returns the steps. A player may press a button when
    /// the card is fully lit.
    int StepsOfCard(int pressingPlayer = -1)
    {
        bool seen = false;
        for (int steps = 1; steps < 2000; ++steps)
        {
            if (pressingPlayer >= 0)
                PlayerInputs[size_t(pressingPlayer)].pressed = steps == 40 ? uint32_t(ButtonSelect) : 0;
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
    EXPECT_GT(StepsOfCard(0), 180) << "nobody skips the legal notice";
    EXPECT_GT(StepsOfCard(), 180);
    EXPECT_LT(StepsOfCard(3), 80) << "any player may skip the studio's card";
    EXPECT_FALSE(ended);
    EXPECT_GT(StepsOfCard(), 600);
    for (int i = 0; i < 10 && !ended; ++i)
        CurrentUpdate(), CurrentDraw();
    EXPECT_TRUE(ended);
}
