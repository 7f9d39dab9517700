#pragma once
// Players who operate pages through the real event queue: the first one at the keyboard, the second one with a pad.

#include "VirtualPad.h"

#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "platform/Devices.h"
#include "platform/Window.h"
#include "ui/Screen.h"

#include <array>
#include <initializer_list>
#include <optional>
#include <utility>

/// Who presses. Both: what the first player presses is right, and the second one contradicts at the same moment.
enum class Hand
{
    Keyboard,
    Pad,
    Both
};
inline const char* NameOf(Hand hand)
{
    const std::array names = {"Keyboard", "Pad", "Both"};
    return names[size_t(hand)];
}

class Hands
{
public:
    enum Button
    {
        A,
        B,
        Up,
        Down,
        Left,
        Right,
        Pause,
        Extra
    };

    Hands()
    {
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
        OpenInput();
        PlugPadIn();
    }
    ~Hands()
    {
        platform::CloseDevices();
        PlayerInputs = {};
    }
    Hands(const Hands&) = delete;

    void UnplugPad() { pad.reset(); }
    void PlugPadIn()
    {
        if (!pad)
            pad.emplace();
        Step(60); // once a second a new pad finds a player who has none
    }

    static void Poll()
    {
        for (platform::Event event; platform::PollEvent(event);)
            HandleInputEvent(event);
        PollInput();
    }
    static void Step(int count = 1)
    {
        for (; count > 0; --count)
        {
            Poll();
            UpdateScreens();
        }
    }

    static void SendKey(SDL_Scancode key, bool down)
    {
        SDL_Event event{};
        event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.keysym.scancode = key;
        SDL_PushEvent(&event);
    }

    void Send(Hand hand, Button button, bool down)
    {
        constexpr SDL_Scancode keys[] = {SDL_SCANCODE_RETURN, SDL_SCANCODE_ESCAPE, SDL_SCANCODE_UP,
                                         SDL_SCANCODE_DOWN,   SDL_SCANCODE_LEFT,   SDL_SCANCODE_RIGHT,
                                         SDL_SCANCODE_ESCAPE, SDL_SCANCODE_TAB};
        constexpr SDL_GameControllerButton buttons[] = {
            SDL_CONTROLLER_BUTTON_A,         SDL_CONTROLLER_BUTTON_B,
            SDL_CONTROLLER_BUTTON_DPAD_UP,   SDL_CONTROLLER_BUTTON_DPAD_DOWN,
            SDL_CONTROLLER_BUTTON_DPAD_LEFT, SDL_CONTROLLER_BUTTON_DPAD_RIGHT,
            SDL_CONTROLLER_BUTTON_START,     SDL_CONTROLLER_BUTTON_X};
        constexpr Button opposites[] = {B, A, Down, Up, Right, Left, A, B};
        if (hand != Hand::Pad)
            SendKey(keys[button], down);
        if (hand != Hand::Keyboard)
            pad->Press(buttons[hand == Hand::Both ? opposites[button] : button], down);
    }

    /// Of the pad's left stick, -1 to 1.
    void Tilt(double right, double down)
    {
        pad->Move(SDL_CONTROLLER_AXIS_LEFTX, right);
        pad->Move(SDL_CONTROLLER_AXIS_LEFTY, down);
    }

    /// Waits until pages have faded and highlights have arrived.
    void Press(Hand hand, std::initializer_list<Button> pressed)
    {
        for (const Button button : pressed)
        {
            Step(25);
            Send(hand, button, true);
            Step();
            Send(hand, button, false);
            Step();
        }
        Step(25);
    }

private:
    std::optional<VirtualPad> pad{std::in_place};
};
