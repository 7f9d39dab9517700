#include "ui/LoadingPicture.h"

#include "core/Texts.h"
#include "ui/Shapes.h"
#include "ui/Text.h"

#include <algorithm>
#include <cmath>

constexpr TextId loadingText = 64;
constexpr int quietFrames = 40;    ///< before the text comes
constexpr int framesOfATurn = 160; ///< the logo turns in the first half of them

void DrawLoadingPicture(uint32_t milliseconds, int fade, bool withLogo)
{
    SetUiProjection();
    DrawRectangle({{ScreenLeft(), 0}, {ScreenRight(), ScreenBottom}}, {0, 0, 0, 255});

    const uint32_t frames = uint32_t(uint64_t(milliseconds) * 60 / 1000);
    const float phase = float(frames % framesOfATurn) * 2 / framesOfATurn;
    const float pulse = phase <= 1 ? 1 - 2 * std::fabs(0.5f - phase) : 0;
    if (withLogo && frames > quietFrames)
    {
        const uint8_t grey = uint8_t(float(fade) * (1 - pulse) * (1 - pulse));
        PrintText(LookupText(loadingText), TextStyle(18, {grey, grey, grey, 255}),
                  {{0, 0}, {1, ScreenBottom}}, AlignCentre);
    }
    End2D();
}
