#pragma once
// Paints what players have made of their bikes and leathers: a design in their colours, the race number, and their
// logos.
//
//     LiveryPainter painter;
//     bike.mesh.BindExternal(BikeShape::LiverySlot, painter.PaintBike(livery, number, appearance).get());
//
// A race paints each once and keeps the texture. Menus ask for previews, half as large, as often as something changes;
// a change of logos alone is quick.

#include "gamedata/RiderAppearance.h"
#include "render/Texture.h"

#include <memory>

class LiveryPainter
{
public:
    LiveryPainter();
    ~LiveryPainter();

    /// `livery` is an index into bikeLiveries. Whatever does not exist is replaced by the first of its kind.
    std::unique_ptr<Texture> PaintBike(int livery, int raceNumber, const RiderAppearance& look);
    std::unique_ptr<Texture> PaintRider(const RiderAppearance& look);

    // The same for menus; the textures stay the painter's and change with the next preview.

    Texture& PreviewBike(int livery, int raceNumber, const RiderAppearance& look);
    Texture& PreviewRider(const RiderAppearance& look);
    /// A lost device took what was previewed last.
    bool HasLostPreviews() const;
    /// The logos of a bank on the paint below them, upright, as they were last previewed. They fill the square from 0
    /// to 1 of the current projection, and the edges of the chosen one pulse.
    void DrawLogoSheet(LogoBank bank, int chosen, int livery, const RiderAppearance& look);

private:
    struct State;
    std::unique_ptr<State> state;
};
