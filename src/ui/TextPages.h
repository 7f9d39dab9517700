#pragma once
// Popups in which a player types: names, a line for the other players, an address.

#include "platform/Udp.h"
#include "ui/Screen.h"
#include "ui/TextEntry.h"

/// A text on the grid of letters. Result 0: `Text()` is what was entered; Back: nothing has changed.
class NameEntryScreen : public Screen
{
public:
    struct Options
    {
        std::string title = {}, text = {};
        int maxLength = 256;     ///< characters, at most 256
        float maxWidth = 0.78f;  ///< of the text, in screen units
        bool clearOnType = true; ///< the first character replaces the text
        bool shade = true;
    };
    explicit NameEntryScreen(const Options& options);

    const std::string& Text() const { return state.text; }

    void Enter() override;
    void LeaveStarted() override { typing.reset(); }
    void Update() override { state.caret = (state.caret + 1) % 15; }
    int HandleInput(uint32_t buttons) override;
    void Draw(float progress, bool hasFocus) override;

protected:
    const Options options;
    TextEntryState state;

private:
    std::unique_ptr<TypingScope> typing;
};
/// `entered` gets the text; nothing happens when the player goes back.
void AskForText(const NameEntryScreen::Options& options, std::function<void(const std::string& text)> entered,
                int pad = -1);
/// The same on a page that looks different.
void AskForText(std::shared_ptr<NameEntryScreen> page, std::function<void(const std::string& text)> entered,
                int pad = -1);

/// A line for the other players of a session. Whoever draws the conversation shows it as it grows.
constexpr size_t longestChatLine = 89; ///< bytes
extern std::string chatLine;
bool IsChatOpen();
/// `isOpen` says whether there is still somebody to talk to; `sent` takes the line.
void ShowChatEntry(std::function<bool()> isOpen, std::function<void(const std::string& line)> sent);

// Addresses of other machines, as "192.168.0.12" or "192.168.0.12:2000". Without a port it is the game's.

constexpr uint32_t noAddress = 0xFFFFFFFF; ///< the IP of a text that is none
std::string WriteAddress(const platform::UdpAddress& address);
platform::UdpAddress ReadAddress(const std::string& text);
void AskForAddress(const std::string& title, const platform::UdpAddress& shown,
                   std::function<void(const platform::UdpAddress&)> entered);
