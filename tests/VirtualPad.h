#pragma once

#include <SDL.h>

#include <utility>

/// A pad that exists only in SDL, plugged in and out by the test.
class VirtualPad
{
public:
    VirtualPad()
    {
        SDL_VirtualJoystickDesc description{};
        description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
        description.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
        description.naxes = SDL_CONTROLLER_AXIS_MAX;
        description.nbuttons = SDL_CONTROLLER_BUTTON_MAX;
        description.userdata = this;
        description.Rumble = [](void* pad, Uint16 large, Uint16 small)
        {
            static_cast<VirtualPad*>(pad)->motors = {small, large};
            return 0;
        };
        joystick = SDL_JoystickOpen(SDL_JoystickAttachVirtualEx(&description));
    }
    ~VirtualPad()
    {
        for (int i = 0; i < SDL_NumJoysticks(); ++i)
            if (SDL_JoystickGetDeviceInstanceID(i) == SDL_JoystickInstanceID(joystick))
                SDL_JoystickDetachVirtual(i);
        SDL_JoystickClose(joystick);
    }
    void Press(SDL_GameControllerButton button, bool down = true)
    {
        SDL_JoystickSetVirtualButton(joystick, button, down);
    }
    /// -1 to 1; triggers rest at -1.
    void Move(SDL_GameControllerAxis axis, double position)
    {
        SDL_JoystickSetVirtualAxis(joystick, axis, Sint16(position * 32767));
    }

    std::pair<int, int> motors; ///< small and large, up to 65535

private:
    SDL_Joystick* joystick;
};
