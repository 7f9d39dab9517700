#include "frontend/Garage.h"

#include "gamedata/Liveries.h"
#include "gamedata/PlayerProfile.h"

#include <algorithm>

using namespace look;

WorkshopScreen::WorkshopScreen(PlayerProfile& player, std::string title, std::vector<MenuItem> items)
    : MenuScreen(std::move(title), std::move(items)), player(player)
{
    subtitle = player.record.name;
    viewer.hasRider = false;
}

/// The player may have bought another bike since.
void WorkshopScreen::Enter()
{
    viewer.Show(player.CurrentCareerBike());
    viewer.StartAtRandomFrame();
}

void WorkshopScreen::Update()
{
    viewer.Update();
    MenuScreen::Update();
}

void WorkshopScreen::DrawContent(bool /*hasFocus*/)
{
    constexpr float left = 0.45f, angle = 1.57f, zoom = 0.1f;
    DrawItemsTo(left);
    viewer.Draw({{left, topBarBottom}, {ScreenRight(), contentBottom}}, angle, zoom);
}

int CheapestBikePriceOfClass(int championship)
{
    int lowest = 1'000'000'000; // nobody has that much
    for (int i = 0; i < bikeLiveryCount; ++i)
        if (const BikeModelData* const model = GetLiveryModel(i);
            model && bikeLiveries[size_t(i)].key.IsSet() && int(model->championship) == championship)
            lowest = std::min(lowest, bikeLiveries[size_t(i)].buyingCost);
    return lowest;
}
