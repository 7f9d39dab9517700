#pragma once
// A rider on his bike, turning in a page of the menus.
//
//     BikeViewer viewer;
//     viewer.Show(choice);                    // or ShowOwn(rider, livery), as often as a player changes it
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
    void ShowOwn(const CustomRiderData& rider, int livery);

    bool hasRider = true; ///< else the bike stands alone

    /// He stretches and rests. Two riders don't move in step: each begins somewhere in it.
    void StartAnywhere();
    void Update();

    /// In a part of the page, in screen units. `zoom` is 0 near to 0.25 far (ui/ViewerSpin.h). Without
    /// light there is a shadow left of him.
    void Draw(const Box2& area, float angle, float zoom, float light = 1);
    /// The logos of the rider's own look, flat, on a square sheet of so many screen units. The chosen one has an outline.
    void DrawLogos(LogoBank bank, int chosen, const Point2& corner, float size);

private:
    struct State;
    std::unique_ptr<State> state;
};
