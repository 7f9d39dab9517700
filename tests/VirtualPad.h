#pragma once

#include "IsSdl3.h"

#include <SDL.h>

#include <utility>
#include <vector>

/// A pad that exists only in SDL, plugged in and pulled out by the test. SDL does not know what is where on a wheel,
/// which only has numbered axes and buttons.
class VirtualPad
{
public:
    explicit VirtualPad(SDL_JoystickType type = SDL_JOYSTICK_TYPE_GAMECONTROLLER,
                        std::vector<double> restingAxes = {}, int model = 0)
        : restingAxes(std::move(restingAxes))
    {
        SDL_InitSubSystem(SDL_INIT_JOYSTICK); // which may otherwise end before the pad does
        SDL_VirtualJoystickDesc description{};
        description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
        description.type = Uint16(type);
        description.vendor_id = Uint16(model); // without one, SDL gives all models the same id
        description.product_id = Uint16(model);
        description.naxes = SDL_CONTROLLER_AXIS_MAX;
        description.nbuttons = SDL_CONTROLLER_BUTTON_MAX;
        description.userdata = this;
        description.Rumble = [](void* pad, Uint16 large, Uint16 small)
        {
            static_cast<VirtualPad*>(pad)->motors = {small, large};
            return IsSdl3() ? 1 : 0; // both mean success
        };
        description.Update = [](void* pad) { static_cast<VirtualPad*>(pad)->Rest(); };
        const int index = SDL_JoystickAttachVirtualEx(&description);
        instance = SDL_JoystickGetDeviceInstanceID(index);
        joystick = SDL_JoystickOpen(index);
    }
    ~VirtualPad()
    {
        for (int i = 0; i < SDL_NumJoysticks(); ++i)
            if (SDL_JoystickGetDeviceInstanceID(i) == SDL_JoystickInstanceID(joystick))
                SDL_JoystickDetachVirtual(i);
        SDL_JoystickClose(joystick);
        SDL_QuitSubSystem(SDL_INIT_JOYSTICK);
    }
    void Press(int button, bool down = true) { SDL_JoystickSetVirtualButton(joystick, button, down); }
    /// -1 to 1; triggers rest at -1.
    void Move(int axis, double position)
    {
        SDL_JoystickSetVirtualAxis(joystick, axis, Sint16(position * 32767));
    }

    std::pair<int, int> motors; ///< small and large, up to 65535

private:
    /// The first thing that SDL hears of the axes.
    void Rest()
    {
        SDL_Joystick* const opened = SDL_JoystickFromInstanceID(instance);
        for (size_t axis = 0; opened && axis < restingAxes.size(); ++axis)
            SDL_JoystickSetVirtualAxis(opened, int(axis), Sint16(restingAxes[axis] * 32767));
        if (opened)
            restingAxes.clear();
    }

    std::vector<double> restingAxes;
    SDL_JoystickID instance = -1;
    SDL_Joystick* joystick = nullptr;
};
