#pragma once
// The page on which a player picks a rider and a bike, with both of them turning beside it.

#include "frontend/BikeViewer.h"
#include "ui/MenuScreen.h"
#include "ui/ViewerSpin.h"

class PlayerProfile;

/// The result is the place in the list; the profile has taken the choice by then.
class RiderSelectScreen : public Page
{
public:
    /// The riders of a championship, or with 4 those of all. `flags`: RiderListFlag.
    RiderSelectScreen(PlayerProfile& player, int championship, uint32_t flags);

    void Enter() override;
    void Update() override;
    int HandleInput(uint32_t buttons) override;

protected:
    void DrawContent(bool hasFocus) override;
    std::vector<look::Hint> Hints() const override;

private:
    const RiderChoice* Selected() const;
    void ShowRider();
    Experience RatingsOf(const RiderChoice& choice) const;
    void DrawDetails(const RiderChoice& choice) const;

    PlayerProfile& player;
    const std::vector<RiderChoice> choices;
    int selection = 0;
    BikeViewer viewer;
    ViewerSpin spin;
    std::unique_ptr<Texture> face, flag;
};

/// Where the rider turns, on this page and in the editor, and what is below: the name on a bar in the rider's colours.
Box2 RiderStage(float left, float right);
Box2 DrawRiderBanner(const RiderData& rider, float left, float right);
/// The flag of a country.
std::unique_ptr<Texture> LoadFlag(Country country);
