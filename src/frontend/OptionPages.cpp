#include "frontend/OptionPages.h"

#include "core/Format.h"
#include "core/GameState.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MenuWithRider.h"
#include "gamedata/Profiles.h"
#include "gamedata/Settings.h"
#include "input/PlayerInput.h"
#include "sound/Sound.h"
#include "ui/MenuScreen.h"
#include "ui/MenuValues.h"
#include "ui/TextPages.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <array>
#include <utility>

void RunIfPadActive(const std::function<void(int player)>& run, TextId refusal)
{
    if (defaultInputOwner >= 0)
        return run(defaultInputOwner);
    for (const int pad : ActivePads)
        if (ActivePads.size() == 1 ||
            PlayerInputs[size_t(pad)].pressed & (ButtonSelect | ButtonExtra | ButtonStart))
            return run(pad);
    if (refusal == NoText)
        PlaySound(Sample::Refused);
    else
        ShowAlert(LookupText(refusal));
}

/// Whose options these are matters only when there are several players.
static std::string PlayerSubtitle(int player)
{
    return player >= 0 && ActivePlayers().size() > 1 ? GetPlayerProfile(player).record.name : "";
}

/// In a race others must not change a player's options. In the menus a page that nobody steers would be a dead end.
static int OwnerFor(int player)
{
    return GetGameStateFlags() & InFrontend ? -1 : player;
}

// The player

class PlayerOptionsScreen : public MenuWithRider
{
public:
    explicit PlayerOptionsScreen(int player)
        : MenuWithRider(LookupText(textPlayerOptionsTitle), {}),
          player(player),
          profile(player >= 0 ? GetPlayerProfile(player) : *ActivePlayers().front())
    {
        subtitle = PlayerSubtitle(player);
        whose = &profile;
        lockReason = LookupText(textFirstPlayerInMenus);
        const bool isNobody = player < 0;
        const bool isFirst = isNobody || &profile == ActivePlayers().front();
        items = {{LookupText(textSoundOptions)},
                 {.text = LookupText(textControls), .disabled = isNobody},
                 {.disabled = isNobody, .value = &names},
                 {.disabled = isNobody, .value = &units},
                 {.disabled = !isFirst || !(GetGameStateFlags() & InFrontend), .value = &split}};
    }

    int HandleInput(uint32_t buttons) override
    {
        enum
        {
            Sound,
            Controls
        };
        const int row = MenuScreen::HandleInput(buttons);
        if (row == Sound)
            ShowSoundOptions();
        else if (row == Controls)
            ShowControlStyle(player);
        return row >= 0 ? int(Nothing) : row;
    }

private:
    const int player;
    PlayerProfile& profile;
    EnumValue names{LookupText(textNames),
                    profile.record.nameDisplay,
                    {LookupText(textNamesOff), LookupText(textNamesOfPlayers), LookupText(textNamesOfAll)}};
    EnumValue units{LookupText(textSpeeds),
                    profile.record.showKilometres,
                    {LookupText(textMilesAnHour), LookupText(textKilometresAnHour)}};
    EnumValue split{LookupText(textSplitScreen),
                    settings.splitSideBySide,
                    {LookupText(textAboveEachOther), LookupText(textSideBySide)}};
};

void ShowPlayerOptions(int player)
{
    GoToScreen(std::make_shared<PlayerOptionsScreen>(player), {}, OwnerFor(player));
}

// The gearbox

class GearboxSetupScreen : public MenuWithRider
{
public:
    explicit GearboxSetupScreen(int player)
        : MenuWithRider(LookupText(textGearbox), {}), profile(GetPlayerProfile(player))
    {
        whose = &profile;
        subtitle = PlayerSubtitle(player);
        const BikeSetup& setup = profile.setup;
        isCustom = setup.gearRatios[1] > 0;
        if (isCustom)
        {
            finalDrive = int(setup.gearRatioMultiplier + 0.5f);
            for (size_t i = 0; i < gears.size(); ++i)
                gears[i] = int(setup.gearRatios[i + 1] * 100 + 0.5f);
        }
        finalValue.description = LookupText(textGearHelp);
        items = {{.value = &custom}, {.value = &finalValue}};
        for (size_t i = 0; i < gears.size(); ++i)
        {
            gearValues.push_back(std::make_unique<IntValue>(
                FormatText("%(%d)s", int(i) + 1, LookupText(textGear)), gears[i], 25, 500, 5));
            gearValues.back()->format = [](int value)
            { return FormatText("%d.%02d", value / 100, value % 100); };
            gearValues.back()->description = LookupText(textGearHelp);
            items.push_back({.value = gearValues.back().get()});
        }
        LockRows();
    }

    void Update() override
    {
        LockRows();
        MenuScreen::Update();
    }

    /// The bike gets these gears when the player leaves the page.
    void LeaveStarted() override
    {
        BikeSetup& setup = profile.setup;
        setup.gearRatioMultiplier = isCustom ? float(finalDrive) : -1;
        for (size_t i = 0; i < gears.size(); ++i)
            setup.gearRatios[i + 1] = isCustom ? float(gears[i]) * 0.01f : -1;
        profile.KeepSetup(); // a player who is called to a race skips the previous page, which would do it
    }

private:
    void LockRows()
    {
        for (size_t i = 1; i < items.size(); ++i)
            items[i].disabled = !isCustom;
    }

    PlayerProfile& profile;
    bool isCustom = false;
    int finalDrive = 25;
    std::array<int, 6> gears{180, 230, 265, 300, 340, 390};
    EnumValue custom{LookupText(textOwnGearbox), isCustom, {LookupText(textOff), LookupText(textOn)}};
    IntValue finalValue{LookupText(textFinalDrive), finalDrive, 1, 50};
    std::vector<std::unique_ptr<IntValue>> gearValues;
};

// The bike

class BikeSetupScreen : public MenuWithRider
{
public:
    explicit BikeSetupScreen(int player)
        : MenuWithRider(LookupText(textBikeSetupTitle), {}), player(player), profile(GetPlayerProfile(player))
    {
        subtitle = PlayerSubtitle(player);
        whose = &profile;
        frontTyre.description = rearTyre.description = LookupText(textTyreHelp);
        frontSuspension.description = rearSuspension.description = LookupText(textSuspensionHelp);
        rake.description = LookupText(textRakeHelp);
        items = {{LookupText(textLoadSetup)},
                 {.value = &frontTyre},
                 {.value = &rearTyre},
                 {LookupText(textGearbox)},
                 {.value = &frontSuspension},
                 {.value = &rearSuspension},
                 {.value = &rake},
                 {LookupText(textSaveSetup)}};
    }

    int HandleInput(uint32_t buttons) override
    {
        enum
        {
            Load = 0,
            Gearbox = 3,
            Save = 7
        };
        const int row = MenuScreen::HandleInput(buttons);
        if (row == Load)
            ChooseSlot(LookupText(textLoadSetup), false, [this](int slot) { LoadFrom(slot); });
        else if (row == Gearbox)
            GoToScreen(std::make_shared<GearboxSetupScreen>(player), {}, OwnerFor(player));
        else if (row == Save)
            ChooseSlot(LookupText(textSaveSetup), true, [this](int slot) { SaveTo(slot); });
        return row >= 0 ? int(Nothing) : row;
    }

    /// The bike is still set up this way the next time somebody plays.
    void LeaveStarted() override { profile.KeepSetup(); }

private:
    static std::vector<EnumChoice> Tyres()
    {
        return {LookupText(textSoft), LookupText(textMedium), LookupText(textHard)};
    }
    /// A level of the set-up, from -5 to 5 with the bike's own in the middle.
    static std::string LevelText(int level)
    {
        const int difference = level - BikeSetup::middleLevel;
        return difference > 0 ? "+" + std::to_string(difference) : std::to_string(difference);
    }
    struct Level : IntValue
    {
        Level(TextId label, int& level) : IntValue(LookupText(label), level, 0, 10) { format = LevelText; }
    };
    struct Tyre : EnumValue
    {
        Tyre(TextId label, int& tyre)
            : EnumValue(
                  LookupText(label), [&tyre] { return std::min(tyre, 2); },
                  [&tyre](int value) { tyre = value; }, Tyres())
        {
        }
    };

    // Slots

    void ChooseSlot(const std::string& title, bool forSaving, std::function<void(int slot)> chosen)
    {
        std::vector<MenuItem> slots;
        for (const SetupSlot& slot : profile.record.setups)
        {
            if (!slot.inUse)
                break;
            slots.push_back({*slot.name ? slot.name : LookupText(textStandard)});
        }
        if (forSaving && slots.size() < ProfileRecord::keptSetupSlot)
            slots.push_back({LookupText(textNewSetup)});
        const auto menu = std::make_shared<MenuWithRider>(title, std::move(slots));
        menu->subtitle = subtitle;
        menu->whose = &profile;
        menu->Select(profile.setupSlot);
        GoToScreen(
            menu,
            [chosen = std::move(chosen)](int slot)
            {
                GoBack();
                if (slot >= 0)
                    chosen(slot);
            },
            OwnerFor(player));
    }

    /// What was changed and not saved would be lost.
    void LoadFrom(int slot)
    {
        if (!profile.IsSetupChanged())
            return profile.LoadSetupSlot(slot);
        constexpr int loads = 1;
        ShowAlert(LookupText(textLoseSetup), {LookupText(textCancel), LookupText(textLoadSetup)},
                  [this, slot](int button)
                  {
                      if (button == loads)
                          profile.LoadSetupSlot(slot);
                  },
                  {.mayGoBack = true, .pad = OwnerFor(player)});
    }

    /// What replaces the standard set-up needs a name of its own.
    void SaveTo(int slot)
    {
        const SetupSlot& before = profile.record.setups[size_t(slot)];
        const auto store = [this, slot](const std::string& name)
        {
            profile.setupSlot = slot;
            profile.StoreSetupSlot(name);
        };
        const auto askForName = [=, this]
        {
            AskForText({.title = LookupText(textNameSetup),
                        .text = LookupText(textBikeSetupTitle),
                        .maxLength = 32,
                        .maxWidth = 0.26f},
                       store, OwnerFor(player));
        };
        if (!before.inUse)
            return askForName();
        ShowAlert(LookupText(textOverwriteSetup), {},
                  [=, name = std::string(before.name)](int answer)
                  {
                      if (answer == 0)
                          name.empty() ? askForName() : store(name);
                  },
                  {.mayGoBack = true, .pad = OwnerFor(player)});
    }

    const int player;
    PlayerProfile& profile;
    Tyre frontTyre{textFrontTyre, profile.setup.frontTyre};
    Tyre rearTyre{textRearTyre, profile.setup.rearTyre};
    Level frontSuspension{textFrontSuspension, profile.setup.frontSuspension};
    Level rearSuspension{textRearSuspension, profile.setup.rearSuspension};
    Level rake{textRake, profile.setup.rakeTrail};
};

void ShowBikeSetup(ScreenResult closed)
{
    RunIfPadActive(
        [&](int player)
        {
            GoToScreen(
                std::make_shared<BikeSetupScreen>(player),
                [closed = std::move(closed)](int result)
                {
                    GoBack();
                    if (closed)
                        closed(result);
                },
                OwnerFor(player));
        },
        textPressFirst);
}
