#pragma once
// The cheats. A player chooses them; a race copies the choice when it is set up and, for the way it looks and runs,
// again when it begins. They are kept here because everything reads them, the graphics engine included.

#include "core/TweakVariables.h"

#include <utility>

enum class Cheat
{
    None,
    MirrorTrack,
    ReverseTrack,
    Toon,
    Wireframe,
    GrowColour,
    Sketch,
    Brringadingding,
    Emboss,
    KillColour,
    Turbo,
    PopVideo,
    Mosaic,
    Edged,
    Kaleidoscope
};
constexpr int cheatCount = int(Cheat::Kaleidoscope) + 1;

/// One switch for each cheat.
class CheatSwitches
{
public:
    struct Keys;
    explicit CheatSwitches(const Keys& keys);

    BoolTweakVariable& operator[](Cheat cheat) { return switches[int(cheat)]; }
    const BoolTweakVariable& operator[](Cheat cheat) const { return switches[int(cheat)]; }
    /// Whether lap times can't be compared with those of other races. Best times don't count then.
    bool SpoilLapTimes() const;

private:
    template <size_t... I>
    CheatSwitches(const Keys& keys, std::index_sequence<I...>);

    BoolTweakVariable switches[cheatCount];
};

extern CheatSwitches chosenCheats; ///< "cheats/...": the player's choice
extern CheatSwitches initCheats;   ///< "cheats/init/...": the choice when the race was set up
extern CheatSwitches renderCheats; ///< "cheats/render/...": in force while the race runs

/// Outside a race nothing is in force.
void ResetCheatFlags();
/// The race that is being set up takes the player's choice.
void ResetInitCheats();
/// The race that begins takes the player's choice.
void ResetRenderCheats();
/// Takes the picture effects away from a running race, for cameras and lessons that need a plain view.
void ResetRenderEffectCheats();
