#include "ui/TextPages.h"

#include "core/Format.h"
#include "core/Strings.h"
#include "gamedata/SessionOptions.h"
#include "input/HardwareDevice.h"
#include "input/Input.h"
#include "input/KeyRing.h"
#include "ui/Look.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

using namespace look;

static FloatTweakVariable addressWidth{"ui/ipentry/xsize", 0.5f, 0, 1};
static FloatTweakVariable addressHeight{"ui/ipentry/ysize", 0.17f, 0, 0.75f};
static FloatTweakVariable addressTitleSize{"ui/ipentry/title_size", 18, 0, 100};
static FloatTweakVariable addressTitleGap{"ui/ipentry/title_gap", 0.03f, 0, 0.75f};
static FloatTweakVariable addressFieldWidth{"ui/ipentry/text_w", 0.36f, 0, 1};
static FloatTweakVariable addressFieldHeight{"ui/ipentry/text_h", 0.036f, 0, 0.75f};
static FloatTweakVariable addressFieldY{"ui/ipentry/text_y", 0.065f, 0, 0.75f};
static FloatTweakVariable addressTextSize{"ui/ipentry/text_size", 18, 0, 100};
static FloatTweakVariable caretGapX{"ui/ipentry/cursor_xgap", 0.002f, 0, 0.1f};
static FloatTweakVariable caretGapY{"ui/ipentry/cursor_ygap", 0.006f, 0, 0.1f};

// Names

constexpr int maxCharacters = 256;

/// The next typed character or editing key. Other devices answer with their buttons.
static int32_t ReadTyped(uint32_t& buttons)
{
    if (const int32_t code = ReadKeyChar())
        return code;
    const uint32_t pressed = std::exchange(buttons, 0);
    if (lastUsedDevice == platform::DeviceKind::Keyboard)
        return 0;
    return pressed & ButtonSelect ? CodeReturn : pressed & ButtonBack ? CodeEscape : 0;
}

NameEntryScreen::NameEntryScreen(const Options& options) : options(options)
{
    layer = PopupLayer;
    kind = PausesRace;
    fadeIn = fadeOut = FadeSteps(8);
    state.text = options.text;
    state.clearOnType = options.clearOnType && !options.text.empty();
}

void NameEntryScreen::Enter()
{
    typing = std::make_unique<TypingScope>();
    const std::string text = state.text.substr(0, size_t(Utf8ByteOffset(maxCharacters, state.text.c_str())));
    const bool clearOnType = state.clearOnType;
    InitTextEntry(state);
    state.text = text;
    state.clearOnType = clearOnType;
    state.maxLength = std::min(options.maxLength, maxCharacters);
    state.maxWidth = options.maxWidth;
    if (!text.empty())
        SelectDone(state); // most players like what is proposed
}

int NameEntryScreen::HandleInput(uint32_t buttons)
{
    const TextEntryResult result = HandleTextEntryInput(state, buttons);
    return result == TextEntryResult::Done        ? 0
           : result == TextEntryResult::Cancelled ? int(Back)
                                                  : int(Nothing);
}

void NameEntryScreen::Draw(float /*progress*/, bool hasFocus)
{
    DrawTextEntryPopup(state, {.title = options.title, .shade = options.shade, .hasFocus = hasFocus});
}

void AskForText(const NameEntryScreen::Options& options, std::function<void(const std::string&)> entered,
                int pad)
{
    AskForText(std::make_shared<NameEntryScreen>(options), std::move(entered), pad);
}

void AskForText(std::shared_ptr<NameEntryScreen> page, std::function<void(const std::string&)> entered,
                int pad)
{
    GoToScreen(
        page,
        [page = std::weak_ptr(page), entered = std::move(entered)](int result)
        {
            const std::shared_ptr<NameEntryScreen> entry = page.lock();
            GoBack(PopupLayer);
            if (result == 0 && entry)
                entered(entry->Text());
        },
        pad);
}

// A line for the others

std::string chatLine;

class ChatScreen : public Screen
{
public:
    ChatScreen(std::function<bool()> isOpen, std::function<void(const std::string&)> sent)
        : isOpen(std::move(isOpen)), sent(std::move(sent))
    {
        layer = ChatLayer;
    }

    void Enter() override
    {
        chatLine.clear();
        ResetKeyBuffer();
        typing = std::make_unique<TypingScope>();
        TextEntryTyping = true;
    }
    void LeaveStarted() override { typing.reset(); }

    int HandleInput(uint32_t buttons) override
    {
        if (!isOpen())
            return CloseSilently;
        while (const int32_t code = ReadTyped(buttons))
        {
            if (code == CodeReturn && !chatLine.empty())
                sent(chatLine);
            if (code == CodeReturn || code == CodeEscape)
                return CloseSilently;
            if (code == CodeBackspace)
                RemoveLastCharacter(chatLine);
            else if (IsNameCharacter(code, true) &&
                     chatLine.size() + size_t(Utf8EncodedLength(code)) <= longestChatLine)
            {
                char bytes[8];
                chatLine.append(bytes, size_t(Utf8Encode(code, bytes)));
            }
        }
        return Nothing;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        if (hasFocus)
            DrawHints({{'B', LookupText(textCancel)}, {'A', LookupText(textSend)}});
    }

private:
    const std::function<bool()> isOpen;
    const std::function<void(const std::string&)> sent;
    std::unique_ptr<TypingScope> typing;
};

bool IsChatOpen()
{
    return dynamic_cast<const ChatScreen*>(CurrentScreen(ChatLayer)) != nullptr;
}

void ShowChatEntry(std::function<bool()> isOpen, std::function<void(const std::string&)> sent)
{
    GoToScreen(std::make_shared<ChatScreen>(std::move(isOpen), std::move(sent)));
}

// Addresses

std::string WriteAddress(const platform::UdpAddress& address)
{
    if (address.ip == 0)
        return "";
    uint8_t parts[4];
    std::memcpy(parts, &address.ip, sizeof parts);
    std::string text = FormatText("%d.%d.%d.%d", parts[0], parts[1], parts[2], parts[3]);
    if (address.port != 0 && address.port != gamePort)
        text += ":" + std::to_string(address.port);
    return text;
}

/// Four numbers up to 255 with full stops between them.
static bool ReadParts(const std::string& text, uint8_t (&parts)[4])
{
    const char* next = text.c_str();
    for (int i = 0; i < 4; ++i)
    {
        if (i > 0 && *next++ != '.')
            return false;
        char* end = nullptr;
        const unsigned long part = *next >= '0' && *next <= '9' ? std::strtoul(next, &end, 10) : 256;
        if (part > 255)
            return false;
        parts[i] = uint8_t(part);
        next = end;
    }
    return *next == 0;
}

platform::UdpAddress ReadAddress(const std::string& text)
{
    platform::UdpAddress read{.ip = noAddress, .port = gamePort};
    const size_t colon = std::min(text.find(':'), text.size());
    uint8_t parts[4];
    if (ReadParts(text.substr(0, colon), parts))
        std::memcpy(&read.ip, parts, sizeof parts);
    if (colon < text.size())
        if (const auto port = uint16_t(std::strtoul(text.c_str() + colon + 1, nullptr, 10)))
            read.port = port;
    return read;
}

class IPEntryScreen : public Screen
{
public:
    IPEntryScreen(std::string title, const platform::UdpAddress& shown)
        : text(WriteAddress(shown)), title(std::move(title))
    {
        layer = PopupLayer;
        kind = PausesRace;
        fadeIn = fadeOut = FadeSteps(8);
    }

    void Enter() override
    {
        ResetKeyBuffer();
        typing = std::make_unique<TypingScope>();
        isFresh = true;
    }
    void LeaveStarted() override { typing.reset(); }
    void Update() override { caret = (caret + 1) % 15; }

    int HandleInput(uint32_t buttons) override
    {
        constexpr size_t longest = 31;
        while (const int32_t code = ReadTyped(buttons))
        {
            if (code == CodeReturn)
                return 0;
            if (code == CodeEscape)
                return Back;
            if (code == CodeBackspace)
            {
                isFresh = false;
                RemoveLastCharacter(text);
            }
            else if ((code >= '0' && code <= '9') || code == '.' || code == ',' || code == ':')
            {
                if (std::exchange(isFresh, false))
                    text.clear();
                if (text.size() < longest)
                    text += code == ',' ? '.' : char(code); // a German keypad has no full stop
            }
        }
        return Nothing;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        const Point2 centre{0.5f, ContentMiddle()}, half{addressWidth / 2, addressHeight / 2};
        const Box2 box{centre - half, centre + half};
        PopupStyle window;
        if (hasFocus)
            window.hints = {{'B', LookupText(textBack)}, {'A', LookupText(textSelect)}};
        DrawPopupWindow(box, window);
        Print(title, {centre.x, box.min.y + addressTitleGap}, addressTitleSize, paper, Middle,
              box.Width() - 0.04f);
        const float y = box.min.y + addressFieldY;
        const Box2 field{{centre.x - addressFieldWidth / 2, y},
                         {centre.x + addressFieldWidth / 2, y + addressFieldHeight}};
        DrawRectangle(field, {0, 0, 0, 200});
        const float middle = (field.min.y + field.max.y) / 2, x = field.min.x + 0.01f;
        // What the first digit replaces is marked.
        if (isFresh && !text.empty())
            DrawRectangle({{x - 0.004f, field.min.y + caretGapY},
                           {x + Width(text, addressTextSize) + 0.004f, field.max.y - caretGapY}},
                          redDark);
        Print(text, {x, middle}, addressTextSize, paper, Left, field.Width() - 0.02f);
        const float end = x + std::min(Width(text, addressTextSize), field.Width() - 0.02f) + caretGapX;
        if (caret < 10)
            DrawRectangle({{end, field.min.y + caretGapY}, {end + 0.002f, field.max.y - caretGapY}}, paper);
    }

    std::string text;

private:
    const std::string title;
    bool isFresh = true;
    int caret = 0;
    std::unique_ptr<TypingScope> typing;
};

void AskForAddress(const std::string& title, const platform::UdpAddress& shown,
                   std::function<void(const platform::UdpAddress&)> entered)
{
    const auto screen = std::make_shared<IPEntryScreen>(title, shown);
    GoToScreen(screen,
               [page = std::weak_ptr(screen), entered = std::move(entered)](int result)
               {
                   const std::shared_ptr<IPEntryScreen> entry = page.lock();
                   GoBack(PopupLayer);
                   if (result == 0 && entry)
                       entered(ReadAddress(entry->text));
               });
}
