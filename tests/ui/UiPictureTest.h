#pragma once
// Pictures of the interface: a screen of 640 x 480, or wide.

#include "PictureTest.h"

#include "files/DataFiles.h"
#include "ui/Draw2D.h"
#include "ui/Font.h"
#include "ui/Sprites.h"

#include <algorithm>

class UiPictureTest : public PictureTest
{
protected:
    UiPictureTest()
    {
        SetScreen(640, 480, false);
        [[maybe_unused]] static const bool loaded = []
        {
            LoadFont("fonts/eurostile_bold_26pt");
            LoadButtonIcons();
            LoadMessageFile("", 0);
            return true;
        }();
    }
    ~UiPictureTest() override
    {
        vmode.widescreen = false;
        vmode.width = Size;
        vmode.height = Size;
    }

    void SetScreen(int newWidth, int newHeight, bool wide)
    {
        vmode.width = screenWidth = newWidth;
        vmode.height = screenHeight = newHeight;
        vmode.widescreen = wide;
        ASSERT_TRUE(SetVideoMode());
    }

    void DrawUi(const std::function<void()>& page)
    {
        Draw(
            [&]
            {
                SetUiProjection();
                page();
                FlushSpriteQueue();
                ForgetSpriteQueue();
                End2D();
            });
    }

    /// Where anything brighter than black was drawn, in screen units; all zero when nothing was.
    Box2 Ink() const
    {
        int left = screenWidth, right = -1, top = screenHeight, bottom = -1;
        for (int y = 0; y < screenHeight; ++y)
            for (int x = 0; x < screenWidth; ++x)
                if ((Pixel(x, y) & 0x808080) != 0)
                {
                    left = std::min(left, x), right = std::max(right, x);
                    top = std::min(top, y), bottom = std::max(bottom, y);
                }
        if (right < 0)
            return {};
        const float unitX = (ScreenRight() - ScreenLeft()) / float(screenWidth),
                    unitY = ScreenBottom / float(screenHeight);
        return {{ScreenLeft() + float(left) * unitX, float(top) * unitY},
                {ScreenLeft() + float(right + 1) * unitX, float(bottom + 1) * unitY}};
    }

    int screenWidth = 640, screenHeight = 480;
};
