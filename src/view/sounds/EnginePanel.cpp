#include "view/sounds/EnginePanel.h"

#include "race/bike/RaceBike.h"
#include "ui/Draw2D.h"
#include "ui/Shapes.h"
#include "view/cameras/Camera.h"
#include "view/sounds/Engines.h"

#include <algorithm>

static BoolTweakVariable drawPanel{"sound/bike/debug/draw", false};

/// A row at the foot of the screen. Heights run from -1 at the top to 1.
static void DrawBar(float top, float value, const Colour& colour)
{
    constexpr float left = 0.05f, width = 0.35f, height = 0.01f;
    const auto toScreen = [](float y) { return (y + 1) / 2 * ScreenBottom; };
    const auto draw = [&](float length, const Colour& filled) {
        DrawRectangle({{left, toScreen(top)}, {left + length, toScreen(top + height)}}, filled);
    };
    draw(width, {128, 128, 128, 255});
    draw(width * value, colour);
}

void DrawEnginePanel()
{
    const RaceBike* const watched = cameras.empty() ? nullptr : cameras.front().target;
    if (!drawPanel || !watched)
        return;
    const auto heard = std::find_if(heardBikes.begin(), heardBikes.end(),
                                    [&](const HeardBike& bike) { return bike.Bike() == watched; });
    if (heard == heardBikes.end())
        return;
    SetUiProjection();
    DrawBar(0.8f, heard->Revs(), {255, 0, 0, 255});
    DrawBar(0.815f, float(watched->input.throttle) / 255, {255, 128, 0, 255});
    DrawBar(0.83f, heard->OpenThrottle(), {255, 64, 0, 255});
    DrawBar(0.845f, heard->CurvePlace(), {255, 128, 128, 255});
    constexpr Colour partColours[] = {
        {0, 255, 0, 255}, {255, 0, 0, 255}, {0, 0, 255, 255}, {255, 255, 0, 255}, {255, 255, 255, 255}};
    for (int part = 0; part < enginePartCount; ++part)
        DrawBar(0.88f + 0.015f * float(part), heard->PartVolume(EnginePart(part)), partColours[part]);
    End2D();
}
