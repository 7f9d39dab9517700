#include "frontend/BusyPage.h"

#include "core/Texts.h"
#include "input/Input.h"
#include "ui/Look.h"
#include "ui/Screen.h"
#include "ui/UiTexts.h"

#include <array>
#include <cmath>
#include <numbers>

using namespace look;

static FloatTweakVariable iconSize{"ui/netbusy/iconsize", 0.059f, 0, 0.3f};
static IntTweakVariable signalCount{"ui/netbusy/num_signals", 3, 1, 10};
static FloatTweakVariable signalSpeed{"ui/netbusy/signal_speed", 0.02f, 0, 0.2f};
static FloatTweakVariable signalPause{"ui/netbusy/signal_offtime", 0.5497f, 0, 10};
static FloatTweakVariable signalY{"ui/netbusy/signal_y", -0.034f, -0.05f, 0.05f};
static FloatTweakVariable signalDistance{"ui/netbusy/signal_mindist", 0.0158f, 0.001f, 0.1f};
static FloatTweakVariable signalDistanceGrowth{"ui/netbusy/signal_distgrow", 0.0434f, 0.001f, 0.1f};
static FloatTweakVariable signalDelay{"ui/netbusy/signal_delay", 0.33333f, 0, 1};
static FloatTweakVariable signalSize{"ui/netbusy/signal_misize", 0.0117f, 0.001f, 0.1f};
static FloatTweakVariable signalGrowth{"ui/netbusy/signal_sizegrow", 0.0165f, 0.001f, 0.1f};
static FloatTweakVariable messageGap{"ui/netbusy/message_y_offset", 0.01f, 0.001f, 0.1f};
static FloatTweakVariable messageSize{"ui/netbusy/message_size", 16, 10, 30};
static FloatTweakVariable boxWidth{"ui/netbusy/box_width", 0.1f, 0.01f, 0.4f};
static FloatTweakVariable boxHeight{"ui/netbusy/box_height", 0.0759f, 0.01f, 0.4f};

class NetBusyScreen : public Screen
{
public:
    NetBusyScreen(std::string message, std::function<bool()> isBusy, std::function<void()> cancel)
        : message(std::move(message)), isBusy(std::move(isBusy)), cancel(std::move(cancel))
    {
        layer = CoveringLayer;
        for (size_t i = 0; i < phases.size(); ++i)
            phases[i] = float(i) * signalDelay;
    }

    void Update() override
    {
        ++steps;
        for (float& phase : phases)
            if ((phase += signalSpeed) > signalPause + 1)
                phase = 0;
    }

    int HandleInput(uint32_t buttons) override
    {
        constexpr int readable = 10; // steps
        if (buttons & ButtonBack && cancel)
            cancel();
        return steps > readable && !isBusy() ? Close : Nothing;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        const float middle = ContentMiddle();
        const float width = std::max(float(boxWidth), Width(message, messageSize) / 2 + 0.02f);
        const float below = message.empty() ? 0 : 0.035f;
        std::vector<Hint> hints;
        if (cancel && hasFocus)
            hints = {{'B', LookupText(textCancel)}};
        DrawPopupWindow({{0.5f - width, middle - boxHeight},
                         {0.5f + width, middle + boxHeight + below + (hints.empty() ? 0 : popupBar)}},
                        {.hints = hints});
        const auto draw = [](Texture* picture, const Point2& at, float size, float strength, uint32_t flags)
        {
            const Colour colour{paper.red, paper.green, paper.blue, uint8_t(255 * strength)};
            const Point2 half{size / 2, size};
            if (picture)
                DrawSpriteFull(picture, {at - half, at + half}, colour, flags);
        };
        draw(startUpIcons.transmitter, {0.5f, middle}, iconSize, 1, 0);
        for (int i = 0; i < signalCount; ++i)
        {
            const float t = phases[size_t(i)];
            if (t > 1)
                continue;
            const float strength = std::sin(std::numbers::pi_v<float> * t);
            const float size = signalSize + t * signalGrowth, way = signalDistance + t * signalDistanceGrowth;
            draw(startUpIcons.signal, {0.5f - way, middle + signalY}, size, strength, SpriteMirrored);
            draw(startUpIcons.signal, {0.5f + way, middle + signalY}, size, strength, 0);
        }
        Print(message, {0.5f, middle + iconSize + messageGap + 0.01f}, messageSize, paper, Middle);
    }

private:
    const std::string message;
    const std::function<bool()> isBusy;
    const std::function<void()> cancel;
    std::array<float, 10> phases;
    int steps = 0;
};

void ShowBusy(const std::string& message, std::function<bool()> isBusy, std::function<void()> finished,
              std::function<void()> cancel)
{
    GoToScreen(std::make_shared<NetBusyScreen>(message, std::move(isBusy), std::move(cancel)),
               [finished = std::move(finished)](int) { finished(); });
}
