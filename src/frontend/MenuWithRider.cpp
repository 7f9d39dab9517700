#include "frontend/MenuWithRider.h"

#include "core/GameState.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSetup.h"
#include "net/NetGame.h"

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
    if (session)
        return player.ChoiceForClass(session->championship);
    const bool isTimeTrial = frontendGameType == FrontendGameType::TimeTrial;
    return player.ChoiceForClass((isTimeTrial ? record.timeTrial : record.quickRace).championship);
}

void DrawLockReason(const std::string& why, const Point2& at, float room)
{
    constexpr float icon = 0.018f;
    DrawSpriteFull(startUpIcons.padlock, {{at.x, at.y - icon / 2}, {at.x + icon, at.y + icon / 2}},
                   {110, 110, 110, 200});
    Print(why, {at.x + icon + 0.008f, at.y}, label, steel, Left, room - icon);
}

void MenuWithRider::DrawContent(bool /*hasFocus*/)
{
    const float end = DrawItemsTo(GetGameStateFlags() & InFrontend ? stageLeft : 0);
    if (!lockReason.empty() && std::ranges::any_of(items, &MenuItem::IsDimmed))
        DrawLockReason(lockReason, {x, end + 0.03f}, stageLeft - x);
}
