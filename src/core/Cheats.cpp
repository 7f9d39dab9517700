#include "core/Cheats.h"

#include "core/GameState.h"

#include <array>
#include <string_view>

struct CheatSwitches::Keys
{
    consteval Keys(std::string_view prefix)
    {
        // As written in settings files, spelling included.
        constexpr std::string_view names[cheatCount] = {
            "none",       "mirror_track", "reverse_track",   "toon",   "wireframe",
            "grow_color", "sketch",       "brringadingding", "emboss", "kill_color",
            "turbo",      "pop_video",    "mosaic",          "edged",  "kalidescope"};
        for (int i = 0; i < cheatCount; ++i)
        {
            char* end = text[i].data();
            for (char c : prefix)
                *end++ = c;
            for (char c : names[i])
                *end++ = c;
        }
    }
    std::array<std::array<char, 32>, cheatCount> text{};
};

static constexpr CheatSwitches::Keys chosenKeys("cheats/"), initKeys("cheats/init/"),
    renderKeys("cheats/render/");

template <size_t... I>
CheatSwitches::CheatSwitches(const Keys& keys, std::index_sequence<I...>)
    : switches{BoolTweakVariable(keys.text[I].data(), false)...}
{
}
CheatSwitches::CheatSwitches(const Keys& keys) : CheatSwitches(keys, std::make_index_sequence<cheatCount>())
{
}

CheatSwitches chosenCheats(chosenKeys), initCheats(initKeys), renderCheats(renderKeys);

bool CheatSwitches::SpoilLapTimes() const
{
    return (*this)[Cheat::MirrorTrack] || (*this)[Cheat::ReverseTrack] || (*this)[Cheat::Turbo];
}

static void CopyChosenCheats(CheatSwitches& into)
{
    for (int i = 0; i < cheatCount; ++i)
        into[Cheat(i)].SetValidated(chosenCheats[Cheat(i)]);
}

void ResetCheatFlags()
{
    for (int i = 0; i < cheatCount; ++i)
    {
        initCheats[Cheat(i)].SetValidated(false);
        renderCheats[Cheat(i)].SetValidated(false);
    }
}

void ResetInitCheats()
{
    CopyChosenCheats(initCheats);
}

void ResetRenderCheats()
{
    CopyChosenCheats(renderCheats);
}

void ResetRenderEffectCheats()
{
    if (!(GetGameStateFlags() & InRace))
        return;
    for (Cheat cheat :
         {Cheat::Wireframe, Cheat::PopVideo, Cheat::Edged, Cheat::Emboss, Cheat::Sketch, Cheat::KillColour,
          Cheat::GrowColour, Cheat::Mosaic, Cheat::Kaleidoscope, Cheat::Toon})
        renderCheats[cheat].SetValidated(false);
}
