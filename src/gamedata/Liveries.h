#pragma once
// What players paint their riders and bikes with, from the "liveries" script: bike liveries, leathers,
// helmets, brands and logos. Profiles, replays and packets hold their numbers.
// view/bikes/LiveryPainter.h composes the pictures.

#include "core/StringPool.h"
#include "gamedata/BikeModels.h"

#include <array>
#include <span>

class ScriptState;

/// Where a race number is drawn on a bike's livery picture.
struct OverlayLayout
{
    bool present = false;
    int x = 0, y = 0; ///< middle of the number, in texels of the full picture
    int rot = 0;      ///< quarter turns
    int flip = 0;     ///< mirrored, when not 0
};

struct BikeLiveryData
{
    Spaghetto key; ///< not set while the slot is empty
    Spaghetto bikeMesh;
    Spaghetto shortDesc, infoTopSpeed, infoEngine, infoMaxRevs;
    GameType type{};
    int logoLeftRot = 0, logoRightRot = 0; ///< quarter turns of the logos on the two sides
    bool logoLeftFlip = false, logoRightFlip = false;
    BikeModel model{};
    int buyingCost = 0, sellingCost = 0;
    int cornering = 0, topSpeed = 0, acceleration = 0, braking = 0; ///< as the garage shows them
    Spaghetto topSpeedGraph, brakingGraph, torqueGraph;
    bool ownedAtStartup = false; ///< is in every new garage
    std::array<Spaghetto, 9> designs;
    std::array<OverlayLayout, 3> overlayLayout;
};

struct RiderLiveryData
{
    Spaghetto key;
    Spaghetto texture, name, brand;
    bool customizable = false; ///< takes the player's colours
};

struct HelmetData
{
    Spaghetto key;
    Spaghetto texture, name;
};

struct BrandData
{
    Spaghetto key;
    Spaghetto texture, name;
};

struct PixelLogoData
{
    Spaghetto key;
    Spaghetto texture, name;
    Spaghetto group;     ///< in the logo picker
    Spaghetto platform;  ///< may leave the logo out of the game
    bool mirror = false; ///< reads the right way round on a mirrored side
};

constexpr int bikeLiveryCount = 24; ///< 0 to 8 Grand Prix, 9 to 23 extreme
extern const std::array<const char*, bikeLiveryCount> bikeLiveryKeys;

/// By number. A slot that the script lacks has no key.
extern std::array<BikeLiveryData, bikeLiveryCount> bikeLiveries;

/// Fills the tables of bike and rider liveries, helmets and brands. Bike models come first.
void LoadLiveryTables(ScriptState& script);
/// Fills the logos from the same script.
void LoadPixelLogoTable(ScriptState& script);

std::span<const RiderLiveryData* const> RiderLiveries(); ///< sorted by name
std::span<const HelmetData* const> Helmets();            ///< in the order of the script's list
std::span<const BrandData* const> Brands();              ///< sorted by name
std::span<const PixelLogoData* const> PixelLogos();      ///< sorted by group and name
std::span<const Spaghetto> PixelLogoGroups();

/// The model of a livery's bike; null for a number without a livery, and while the model is missing.
const BikeModelData* GetLiveryModel(int livery);
