// How a player's controller works: gears by hand, sliding, and how strongly it shakes.

#include "core/GameState.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MenuWithRider.h"
#include "frontend/OptionPages.h"
#include "gamedata/Profiles.h"
#include "input/PlayerInput.h"
#include "ui/MenuScreen.h"
#include "ui/MenuValues.h"
#include "view/bikes/RumbleSettings.h"

class PCControlStyleScreen : public MenuWithRider
{
public:
    explicit PCControlStyleScreen(int player)
        : MenuWithRider(LookupText(textControls), {}), record(GetPlayerProfile(player).record)
    {
        whose = &GetPlayerProfile(player);
        if (ActivePlayers().size() > 1)
            subtitle = record.name;
        extra = LookupText(textReset);
        powerslide.description = LookupText(textPowerslideHelp);
        items = {{.value = &gears}, {.value = &powerslide}, {.value = &rumble}};
        rumble.changed = [player](int strength)
        {
            PCJoystickInput& device = ActivePads.size() > 1 ? PlayerInputs[size_t(player)] : LastUsedInput();
            if (rumbleSettings.on)
                device.SetForceFeedback(float(strength) * 0.1f, 0);
        };
    }

    int HandleInput(uint32_t buttons) override
    {
        const int result = MenuScreen::HandleInput(buttons);
        if (result != Extra)
            return result;
        ShowAlert(LookupText(textResetControls), {},
                  [&record = record](int answer)
                  {
                      const ProfileRecord usual;
                      if (answer != 0)
                          return;
                      record.manualGears = usual.manualGears;
                      record.powerslideSensitivity = usual.powerslideSensitivity;
                      record.rumble = usual.rumble;
                  },
                  {.mayGoBack = true, .pad = GetScreenInputOwner(*this)});
        return Nothing;
    }

private:
    ProfileRecord& record;
    EnumValue gears{LookupText(textGears),
                    record.manualGears,
                    {LookupText(textAutomaticGears), LookupText(textManualGears)}};
    IntValue powerslide{LookupText(textPowerslide), record.powerslideSensitivity, 0, 10};
    IntValue rumble{LookupText(textRumble), record.rumble, 0, 10};
};

void ShowControlStyle(int player)
{
    GoToScreen(std::make_shared<PCControlStyleScreen>(player), {},
               GetGameStateFlags() & InFrontend ? -1 : player);
}
