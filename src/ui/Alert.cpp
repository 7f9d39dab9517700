#include "ui/Alert.h"

#include "input/Input.h"
#include "platform/Clock.h"
#include "sound/Sound.h"
#include "ui/Look.h"
#include "ui/MenuList.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <deque>
#include <utility>

using namespace look;

static struct
{
    FloatTweakVariable gapX{"ui/alert_screen/xgap", 0.17f, 0, 0.5f};
    FloatTweakVariable gapY{"ui/alert_screen/safeygap", 0.1425f, 0, 0.375f};
    FloatTweakVariable textGapX{"ui/alert_screen/textxgap", 0.03f, 0, 0.5f};
    FloatTweakVariable textGapY{"ui/alert_screen/textygap", 0.0112f, 0, 0.375f};
    FloatTweakVariable textSize{"ui/alert_screen/textfontsize", 16.8f, 0, 100};
    FloatTweakVariable buttonsY{"ui/alert_screen/menuy", 0.088f, 0, 0.375f};
    FloatTweakVariable buttonsSize{"ui/alert_screen/menufontsize", 18, 0, 100};
} standard;

static FloatTweakVariable saveGapX{"ui/savewarning/xgap", 0.17f, 0, 0.5f};
static FloatTweakVariable saveGapY{"ui/savewarning/safeygap", 0.18f, 0, 0.375f};
static FloatTweakVariable saveTextGapX{"ui/savewarning/textxgap", 0.03f, 0, 0.5f};
static FloatTweakVariable saveTextGapY{"ui/savewarning/textygap", 0.0112f, 0, 0.375f};
static FloatTweakVariable saveTextSize{"ui/savewarning/textfontsize", 16.8f, 0, 100};

AlertMeasures StandardMeasures()
{
    return {standard.gapX,     standard.gapY,     standard.textGapX,   standard.textGapY,
            standard.textSize, standard.buttonsY, standard.buttonsSize};
}

class AlertScreen : public Screen
{
public:
    AlertScreen(const std::string& text, const std::vector<std::string>& buttons, AlertOptions options)
        : text(text),
          options(std::move(options)),
          selection(this->options.selection),
          cursor(float(this->options.selection))
    {
        layer = this->options.layer;
        kind = PausesRace | (this->options.isNarrated ? KeepsMusic : 0u);
        fadeIn = fadeOut = FadeSteps(8);
        for (const std::string& button : buttons)
            this->buttons.push_back({button});
    }

    void Update() override
    {
        if (!buttons.empty())
            StepMenuCursor(selection, buttons, cursor);
    }

    int HandleInput(uint32_t pressed) override
    {
        if (pressed & (ButtonLeft | ButtonRight) && !buttons.empty() && cursor == float(selection))
        {
            const int before = selection;
            StepMenuSelection(selection, buttons, pressed & ButtonLeft ? -1 : 1);
            if (selection != before)
                PlaySound(Sample::MenuChoice);
        }
        int answer = Nothing;
        if ((pressed & ButtonBack && options.mayGoBack) || (options.isOver && options.isOver()))
            answer = std::max(int(buttons.size()), 1);
        else if (pressed & ButtonSelect)
            answer = selection;
        if (answer != Nothing)
            GoBack(layer); // for example to a text entry that had a question
        return answer;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        const auto [gapX, gapY, textGapX, textGapY, textSize, buttonsY, buttonsSize] = options.measures;
        constexpr float inset = 0.05f;
        ListWidget list{.items = buttons,
                        .selection = selection,
                        .cursor = cursor,
                        .horizontal = true,
                        .size = buttonsSize,
                        .growth = 0};
        const float gap = std::clamp((1 - MeasureChoices(list)) / 2 - inset - margin, 0.0f, gapX);
        Box2 box{{margin + gap, topBarBottom + gapY}, {1 - margin - gap, contentBottom - gapY}};
        const float below = buttons.empty() ? popupBar : buttonsY,
                    above = options.title.empty() ? 0 : popupBar;
        const TextStyle style(textSize, paper);
        const TextState lines = WrapTextLines(text.c_str(), style, box.Width() - 2 * textGapX, 0);
        // A long text makes the window higher, as long buttons make it wider.
        const float needed = float(lines.lines.size()) * GetFontTextureHeight(style) + 2 * textGapY + 0.02f;
        const float missing = std::max(needed + below + above - box.Height(), 0.0f) / 2;
        box.min.y -= missing, box.max.y += missing;

        PopupStyle window{.title = options.title};
        if (hasFocus)
            window.hints = Hints();
        DrawPopupWindow(box, window);
        PrintText(text.c_str(), style,
                  {{box.min.x + textGapX, box.min.y + above + textGapY},
                   {box.max.x - textGapX, box.max.y - below - textGapY}},
                  TextWrap | AlignCentre);
        if (buttons.empty())
            return;
        list.at = {box.min.x + inset, box.max.y - buttonsY};
        list.longest = box.Width() - 2 * inset;
        DrawListWidget(list);
    }

private:
    std::vector<Hint> Hints() const
    {
        std::vector<Hint> hints;
        if (buttons.size() > 1)
            hints.push_back({'l', LookupText(textMove)});
        if (options.mayGoBack)
            hints.push_back({'B', LookupText(textCancel)});
        hints.push_back({'A', LookupText(buttons.empty() ? textOk : textSelect)});
        return hints;
    }

    const std::string text;
    const AlertOptions options;
    std::vector<MenuItem> buttons;
    int selection;
    float cursor;
};

void ShowAlert(const std::string& text, const std::vector<std::string>& buttons, ScreenResult answered,
               const AlertOptions& options)
{
    GoToScreen(std::make_shared<AlertScreen>(text, buttons, options), std::move(answered), options.pad);
}

// Questions that wait

struct WaitingAlert
{
    std::string text;
    std::vector<std::string> buttons;
    ScreenResult answered;
    AlertOptions options;
    std::weak_ptr<Screen> screen = {}; ///< while it is asked
};
static std::deque<WaitingAlert> waitingAlerts;

void QueueAlert(const std::string& text, const std::vector<std::string>& buttons, ScreenResult answered,
                const AlertOptions& options)
{
    waitingAlerts.push_back({text, buttons, std::move(answered), options});
}

void ShowWaitingAlert()
{
    if (waitingAlerts.empty())
        return;
    WaitingAlert& alert = waitingAlerts.front();
    if (!alert.screen.expired() || CurrentScreen(alert.options.layer))
        return;
    const auto screen = std::make_shared<AlertScreen>(alert.text, alert.buttons, alert.options);
    alert.screen = screen;
    GoToScreen(
        screen,
        [](int answer)
        {
            const WaitingAlert answered = std::move(waitingAlerts.front());
            waitingAlerts.pop_front();
            if (answered.answered)
                answered.answered(answer);
        },
        alert.options.pad);
}

// Saving

class SaveWarningScreen : public Screen
{
public:
    SaveWarningScreen(const std::string& text, std::function<void()> save) : text(text), save(std::move(save))
    {
        layer = PopupLayer;
        kind = PausesRace;
        fadeIn = fadeOut = FadeSteps(8);
    }

    int HandleInput(uint32_t /*buttons*/) override
    {
        if (picturesDrawn < 5)
            return Nothing;
        if (save)
        {
            savedAt = platform::Milliseconds();
            std::exchange(save, nullptr)();
        }
        else if (platform::Milliseconds() - savedAt > 3000)
            GoBack(layer);
        return Nothing;
    }

    void Draw(float /*progress*/, bool /*hasFocus*/) override
    {
        const Box2 box{{margin + saveGapX, topBarBottom + saveGapY},
                       {1 - margin - saveGapX, contentBottom - saveGapY}};
        const Point2 inset{saveTextGapX, saveTextGapY};
        DrawPopupWindow(box, {});
        PrintText(text.c_str(), TextStyle(saveTextSize, paper), {box.min + inset, box.max - inset},
                  TextWrap | AlignCentre);
        ++picturesDrawn;
    }

private:
    const std::string text;
    std::function<void()> save;
    int picturesDrawn = 0;
    uint32_t savedAt = 0;
};

void ShowSaveWarning(const std::string& text, std::function<void()> save)
{
    GoToScreen(std::make_shared<SaveWarningScreen>(text, std::move(save)));
}
