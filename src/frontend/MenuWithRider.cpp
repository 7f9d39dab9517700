#include "frontend/MenuWithRider.h"

#include "core/GameState.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSetup.h"

#include <algorithm>

using namespace look;

RiderChoice MenuWithRider::StagedRider() const
{
    const std::vector<PlayerProfile*> players = ActivePlayers();
    if (players.empty())
        return {};
    PlayerProfile& player = whose ? *whose : *players.front();
    const ProfileRecord& record = player.record;
    if (championship >= 0)
        return player.ChoiceForClass(championship);
    const bool isTimeTrial = frontendGameType == FrontendGameType::TimeTrial;
    return player.ChoiceForClass((isTimeTrial ? record.timeTrial : record.quickRace).championship);
}

void MenuWithRider::DrawContent(bool /*hasFocus*/)
{
    constexpr float icon = 0.018f;
    const float end = DrawItemsTo(GetGameStateFlags() & InFrontend ? stageLeft : 0);
    if (whyLocked.empty() || std::ranges::none_of(items, &MenuItem::IsDimmed))
        return;
    const float y = end + 0.03f;
    DrawSpriteFull(startUpIcons.padlock, {{x, y - icon / 2}, {x + icon, y + icon / 2}}, {110, 110, 110, 200});
    Print(whyLocked, {x + icon + 0.008f, y}, label, steel, Left, stageLeft - x - icon);
}
