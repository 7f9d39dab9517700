#pragma once
// Pieces of the career's garage. The career itself is closed.

#include "frontend/BikeViewer.h"
#include "ui/MenuScreen.h"

class PlayerProfile;

/// The career's menu beside the bike that the player rides there.
class WorkshopScreen : public MenuScreen
{
public:
    WorkshopScreen(PlayerProfile& player, std::string title, std::vector<MenuItem> items);

    void Enter() override;
    void Update() override;

protected:
    void DrawContent(bool hasFocus) override;

private:
    PlayerProfile& player;
    BikeViewer viewer;
};

/// The least money with which a player can take part in a championship.
int CheapestBikePriceOfClass(int championship);
