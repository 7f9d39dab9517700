#pragma once
// A rider on a bike, turning on a page of the menus.
//
//     BikeViewer viewer;
//     viewer.Show(choice);                    // or ShowCustomRider(rider, livery), as often as a player changes it
//     viewer.Update();                        // once a step
//     viewer.Draw(area, spin.angle, spin.zoom);

#include "gamedata/RiderChoices.h"
#include "ui/Draw2D.h"

#include <memory>

class BikeViewer
{
public:
    BikeViewer();
    ~BikeViewer();

    /// A choice's rider on its bike.
    void Show(const RiderChoice& choice);
    /// A rider that a player makes, on a bike of a livery (bikeLiveries).
    void ShowCustomRider(const CustomRiderData& rider, int livery);

    bool hasRider = true; ///< else the bike stands alone

    /// The rider stretches and rests, and begins at a random point, so that two riders don't move in step.
    void StartAtRandomFrame();
    void Update();

    /// In a part of the page, in screen units. `zoom` is 0 near to 0.25 far (ui/ViewerSpin.h). Without light only a
    /// silhouette is left.
    void Draw(const Box2& area, float angle, float zoom, float light = 1);
    /// The logos of the rider's own look, flat, on a square sheet `size` screen units wide. The chosen one is outlined.
    void DrawLogos(LogoBank bank, int chosen, const Point2& corner, float size);

private:
    struct State;
    std::unique_ptr<State> state;
};
