#pragma once
// What the files of a bike's shape hold: tools/bikes writes them, and whoever shows or rides a bike reads them.

struct BikeFiles
{
    /// The groups of "NAME.mesh"; each of them moves by itself.
    enum Group
    {
        Body,
        Windscreen,
        Handlebars,
        Forks,
        FrontWheel,
        Swingarm,
        RearWheel,
        Headlight,
        RearLight,
        GroupCount
    };
    /// Textures that the mesh leaves open, for Mesh::BindExternal.
    enum Slot
    {
        PartsSlot = 0,    ///< the sheet of parts that all bikes of a class share
        LeathersSlot = 1, ///< of the rider, whose sleeves are part of the cockpit
        WindscreenSlot = 2,
        LiverySlot = 3 ///< what a player has painted
    };
    /// Places on the bike, from its position: "NAME.pivots". Older files lack those after the foot rest.
    enum Point
    {
        FrontAxle,
        RearAxle,
        SteeringTop,
        SteeringBottom,
        SwingarmPivot,
        Seat,
        FootRest, ///< the left one, as with the grip
        Grip,
        Lamp,
        Exhaust,      ///< its end
        OtherExhaust, ///< the same place on bikes with a single one
        PointCount
    };
};
