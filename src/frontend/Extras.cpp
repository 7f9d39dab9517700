#include "frontend/Extras.h"

#include "core/Format.h"
#include "core/Heap.h"
#include "core/Texts.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MenuWithRider.h"
#include "input/Input.h"
#include "render/TextureFiles.h"
#include "sound/Sound.h"
#include "ui/MenuScreen.h"
#include "ui/UiTexts.h"

using namespace look;

// The publisher's pages. Only one button turns them, and there is no way back.

class BRQZoneScreen : public Page
{
public:
    static constexpr int lastPage = 2;

    explicit BRQZoneScreen(int number)
        : Page(LookupText(textPublisherPages)),
          number(number),
          picture(OpenTextureFromFile(FormatText("(noassert)|frontend/brq%d_english.tex", number + 1).c_str(),
                                      true))
    {
    }

    int HandleInput(uint32_t buttons) override
    {
        if (!(buttons & ButtonSelect))
            return Nothing;
        if (number < lastPage)
            GoToScreen(std::make_shared<BRQZoneScreen>(number + 1), {}, -1, Way::Sideways);
        else
            GoBack();
        return Nothing;
    }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        DrawRectangle({{WholeScreen().min.x, topBarBottom}, {WholeScreen().max.x, contentBottom}}, redDark);
        DrawSpriteFull(picture, {{margin, topBarBottom}, {1 - margin, contentBottom}});
    }
    std::vector<Hint> Hints() const override { return {{'A', LookupText(textOk)}}; }

private:
    const int number;
    Texture* const picture; ///< goes with the mode
};

// Credits, which roll upwards by themselves and end with their music

class CreditsScreen : public Page
{
public:
    CreditsScreen() : Page(LookupText(textCredits)) {}

    void Enter() override { StartStream(StreamKind::Music, "credits"); }
    void LeaveStarted() override { StartMenuMusic(); }
    void Update() override { ++steps; }

    int HandleInput(uint32_t buttons) override
    {
        const bool isOver = float(steps) * speed > Height();
        return buttons & (ButtonSelect | ButtonBack) || isOver ? int(Back) : int(Nothing);
    }

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        const Box2 room{{margin, topBarBottom + 0.01f}, {1 - margin, contentBottom - 0.01f}};
        float y = room.max.y - float(steps) * speed;
        for (const Entry& entry : entries)
        {
            PrintFading(entry.what ? LookupText(entry.what) : "", y, label, steel, room);
            PrintFading(entry.who, y + 0.026f, entry.what ? text : heading, paper, room);
            y += pitch;
        }
    }

private:
    struct Entry
    {
        TextId what;
        const char* who;
    };
    static constexpr Entry entries[] = {
        {0, "TARVEX"},
        {textCreditPublisher, "BRQ"},
        {textCreditStudio, "Fennic"},
        {textCreditFont, "Saira  ·  Omnibus-Type"},
        {textCreditLibraries, "SDL  ·  libepoxy  ·  Lua  ·  Ogg  ·  Vorbis  ·  Theora"},
        {textCreditThanks, "TARVEX"},
    };
    static constexpr float pitch = 0.095f, speed = 0.0009f;

    static float Height() { return float(std::size(entries)) * pitch + contentBottom - topBarBottom; }

    /// Lines fade in and out at the edges of `room`.
    static void PrintFading(const char* line, float y, float size, const Colour& colour, const Box2& room)
    {
        const float near = std::min(y - room.min.y, room.max.y - y) / 0.06f;
        if (near > 0)
            Print(line, {0.5f, y}, size, Faded(colour, std::min(near, 1.0f)), Middle);
    }

    int steps = 0;
};

// The menu

void ShowExtras()
{
    enum
    {
        Replays,
        Unlockables,
        Credits,
        PublisherPages
    };
    const auto menu = std::make_shared<MenuWithRider>(
        LookupText(textExtras), std::vector<MenuItem>{{LookupText(textReplays)},
                                                      {LookupText(textUnlockables)},
                                                      {LookupText(textCredits)},
                                                      {LookupText(textPublisherPages)}});
    GoToScreen(menu,
               [](int row)
               {
                   if (row == Replays)
                       ShowReplays();
                   else if (row == Unlockables)
                       OpenUnlockablesList();
                   else if (row == Credits)
                       GoToScreen(std::make_shared<CreditsScreen>());
                   else if (row == PublisherPages)
                       GoToScreen(std::make_shared<BRQZoneScreen>(0));
                   else
                       GoBack();
               });
}
