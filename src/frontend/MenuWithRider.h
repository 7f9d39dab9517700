#pragma once
// Pages beside which a rider stands with a bike, so that players see whom their choices concern.

#include "gamedata/RiderChoices.h"
#include "ui/MenuScreen.h"

class PlayerProfile;

/// The backdrop (Backdrop.h) looks for such a page.
class RiderStage
{
public:
    virtual ~RiderStage() = default;
    /// Whom it shows; without a rider nobody is seen.
    virtual RiderChoice StagedRider() const = 0;

protected:
    static constexpr float stageLeft = 0.49f; ///< where rows end
};

/// A padlock like that of the rows above it, and why they are locked.
void DrawLockReason(const std::string& why, const Point2& at, float room);

/// A menu whose rows leave room for the rider.
class MenuWithRider : public MenuScreen, public RiderStage
{
public:
    using MenuScreen::MenuScreen;

    PlayerProfile* whose = nullptr; ///< null: the first player
    int championship = -1;          ///< of the rider's bike; -1: of the session, else of the race chosen last
    std::string lockReason;         ///< shown below the rows when one of them has a padlock

    RiderChoice StagedRider() const override;

protected:
    void DrawContent(bool hasFocus) override;
};
