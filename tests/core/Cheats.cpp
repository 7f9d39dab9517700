#include "core/Cheats.h"

#include "core/GameState.h"
#include "core/SettingsLines.h"

#include <gtest/gtest.h>

TEST(Cheats, GoFromTheChoiceIntoTheRace)
{
    EXPECT_TRUE(ExecuteConfigLine("cheats/turbo = on"));
    EXPECT_TRUE(ExecuteConfigLine("cheats/kalidescope = on"));
    EXPECT_FALSE(initCheats[Cheat::Turbo]);
    ResetInitCheats();
    ResetRenderCheats();
    EXPECT_TRUE(initCheats[Cheat::Turbo]);
    EXPECT_TRUE(renderCheats.SpoilLapTimes());

    ResetRenderEffectCheats();
    EXPECT_TRUE(renderCheats[Cheat::Kaleidoscope]) << "only a running race loses its effects";
    SetGameStateFlags(InRace);
    ResetRenderEffectCheats();
    EXPECT_FALSE(renderCheats[Cheat::Kaleidoscope]);
    EXPECT_TRUE(renderCheats[Cheat::Turbo]);
    SetGameStateFlags(0);

    ResetCheatFlags();
    EXPECT_FALSE(initCheats[Cheat::Turbo] || renderCheats[Cheat::Turbo]);
    EXPECT_TRUE(chosenCheats[Cheat::Turbo]);
    chosenCheats[Cheat::Turbo] = false;
    chosenCheats[Cheat::Kaleidoscope] = false;
}
