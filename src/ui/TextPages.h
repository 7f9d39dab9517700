#pragma once
// Popups in which a player types: names, a line for the other players, an address.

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
/// `entered` learns the text; nothing happens when the player goes back.
void AskForText(const NameEntryScreen::Options& options, std::function<void(const std::string& text)> entered,
                int pad = -1);

/// A line for the other players of a session. Whoever draws the conversation shows it as it grows.
constexpr size_t longestChatLine = 89; ///< bytes
extern std::string chatLine;
/// `isOpen` says whether there is still somebody to talk to; `sent` takes the line.
void ShowChatEntry(std::function<bool()> isOpen, std::function<void(const std::string& line)> sent);

struct NetworkAddress
{
    uint32_t address = 0; ///< IPv4 in network order; 0: none, all ones: what was typed is none
    uint16_t port = 0;    ///< 0: the usual one
};
constexpr uint16_t usualPort = 41455;
std::string WriteAddress(const NetworkAddress& address, bool withPort);
NetworkAddress ReadAddress(const std::string& text);
/// Typed as "192.168.0.12" or, `withPort`, "192.168.0.12:2000".
void AskForAddress(const std::string& title, const NetworkAddress& shown, bool withPort,
                   std::function<void(const NetworkAddress&)> entered);
