#include "UiPictureTest.h"

#include "files/DataFiles.h"
#include "ui/LoadingPicture.h"

class LoadingPictureTest : public UiPictureTest
{
protected:
    LoadingPictureTest()
    {
        LoadMessageFile("", 0);
        LoadLogoOverlayMesh();
    }
};

TEST_F(LoadingPictureTest, CoversEveryScreen)
{
    for (const int width : {640, 1920}) // one or three side by side
    {
        SetScreen(width, 480, false);
        Draw(
            [&]
            {
                platform::Clear({.clearColour = true, .colour = 0xFFFFFFFF});
                DrawLoadingPicture(1, 0, false);
            });
        EXPECT_EQ(Ink(), Box2()) << width;
    }
}

TEST_F(LoadingPictureTest, LogoAndTextTakeTurns)
{
    const struct
    {
        int frame, fade;
        bool withLogo;
        float narrowest, widest; ///< of what is to be seen
    } cases[] = {
        {1, 255, true, 0, 0},          {40, 255, true, 0.45f, 0.6f}, // the logo
        {120, 255, true, 0.05f, 0.2f},                               // the text
        {200, 255, true, 0.45f, 0.6f}, {40, 0, true, 0, 0},          {120, 0, true, 0, 0},
        {40, 255, false, 0, 0},        {120, 255, false, 0, 0},
    };
    for (const bool wide : {false, true})
    {
        SetScreen(640, wide ? 360 : 480, wide);
        for (const auto& test : cases)
        {
            Draw([&] { DrawLoadingPicture(uint32_t(test.frame * 1000 / 60 + 1), test.fade, test.withLogo); });
            const float width = Ink().Width();
            EXPECT_GE(width, test.narrowest) << "frame " << test.frame << ", fade " << test.fade;
            EXPECT_LE(width, test.widest) << "frame " << test.frame << ", fade " << test.fade;
        }
    }
}
