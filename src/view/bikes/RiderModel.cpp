#include "view/bikes/RiderModel.h"

#include "core/GameState.h"
#include "core/Heap.h"
#include "gamedata/Liveries.h"
#include "gamedata/Riders.h"
#include "race/Race.h"
#include "render/BikeSettings.h"
#include "render/DetailLevels.h"
#include "render/LightSetup.h"
#include "render/Mesh.h"
#include "render/Shaders.h"
#include "render/Transforms.h"
#include "view/LoadTexture.h"
#include "view/bikes/BikeModel.h"
#include "view/bikes/LiveryPainter.h"
#include "view/bikes/Shadows.h"

#include <map>

static constexpr int skinned[] = {SHADER_SKINNED};

struct RiderClothes
{
    Texture *leathers = nullptr, *helmet = nullptr;
};

struct RiderModels
{
    Texture* Load(const std::string& name)
    {
        auto& texture = textures[name];
        if (!texture)
            texture = LoadTexture("riders/" + name + ".tex");
        return texture.get();
    }

    Mesh levels[3] = {{"riders/mesh/rider_low.animmesh", skinned},
                      {"riders/mesh/rider_mid.animmesh", skinned},
                      {"riders/mesh/rider_high.animmesh", skinned}};
    std::map<std::string, std::unique_ptr<Texture>> textures;
    Texture* const folds = Load("textures/nm_gp2004_rider"); ///< that all leathers share
    std::vector<std::unique_ptr<Texture>> painted;           ///< leathers that players made
    std::vector<RiderClothes> clothes;                       ///< of each bike's rider
};
static RiderModels* models;

/// Names out of recordings and packets open files only when a rider of this game has them.
static std::string FindLeathers(const BikeGameData& data)
{
    const std::string wanted(data.riderTexture);
    std::string first;
    for (int i = 0; i < builtInRiderCount; ++i)
        if (const BuiltInRiderData* const rider = GetBuiltInRider(i))
        {
            const std::string name(rider->riderTexture);
            if (name == wanted)
                return name;
            if (first.empty())
                first = name;
        }
    return first;
}

/// What a player made, and a helmet off the shelf.
static RiderClothes MakeClothes(const RiderAppearance& look, LiveryPainter& painter)
{
    models->painted.push_back(painter.PaintRider(look));
    const auto helmets = Helmets();
    const HelmetData& helmet = *helmets[look.helmet < helmets.size() ? look.helmet : 0];
    return {models->painted.back().get(), models->Load("custom/" + std::string(helmet.texture))};
}

void LoadRiderModels()
{
    models = NewInScope<RiderModels>();
    OnScopeEnd([](void*) { models = nullptr; }, nullptr);
    LiveryPainter painter;
    for (const auto& bike : race->bikes)
    {
        if (bike->data.customBike)
        {
            models->clothes.push_back(MakeClothes(bike->data.appearance, painter));
            continue;
        }
        const std::string name = FindLeathers(bike->data);
        models->clothes.push_back(
            {models->Load("textures/" + name), models->Load("textures/" + name + "_helmet")});
    }
}

Texture* LeathersOf(const RaceBike& bike)
{
    return models->clothes[size_t(bike.index)].leathers;
}

static void DrawRider(const DetailRecord& record, uint32_t word)
{
    const RaceBike& bike = *race->bikes[size_t(record.bike)];
    Rider& rider = *bike.rider;
    const RiderClothes& clothes = models->clothes[size_t(record.bike)];
    Mesh& mesh = models->levels[record.level];
    mesh.BindExternal(0, clothes.leathers);
    mesh.BindExternal(1, clothes.helmet);
    mesh.BindExternal(2, models->folds);

    word |= MarkShadowStencil(record);
    SetWorldFromFrame(rider.frame);
    const auto share = [&](float distance, int count)
    { return GetShadowFade(record, distance, float(count)); };
    LightSetup& lights = LightSetup::Instance();
    const StageFunction leather = lights.SetupRiderLighting(
        {.position = rider.position,
         .shine = shineView[WeatherNumber()].rider * share(riderView.shinyDistance, riderView.maxShiny),
         .surroundings = 1,
         .reflection = share(riderView.reflectiveDistance, riderView.maxReflective),
         .alpha = GetOpacity(bike)});
    rider.PoseBones();
    mesh.DrawSkinned(rider.pose.SkinMatrices(), 0, {word, leather});
    if (mesh.GroupCount() == 1)
        return; // from afar the visor is painted on
    const StageFunction visor = lights.SetupVisorLighting(
        {.position = rider.position, .reflection = 0.9f, .alpha = GetOpacity(bike) * 0.9f});
    mesh.DrawSkinned(rider.pose.SkinMatrices(), 1, {word | NoAlphaWrite, visor});
}

void DrawRiders(BikeGroup group)
{
    const bool seeThrough = group == SeeThroughBikes;
    if (!riderView.draw)
        return;
    const uint32_t usual = FullMipFilter | AlphaAtLeast(1) | riderView.aniso.GetStateBits();
    for (const DetailRecord& record : detailLists.riders)
    {
        if (record.level < 0 || IsSeeThrough(*race->bikes[size_t(record.bike)]) != seeThrough)
            continue;
        if (seeThrough)
            DrawRider(record, usual | NoColourWrite | NoAlphaWrite);
        DrawRider(record, seeThrough ? usual | DepthTestOnly | Blended(BLEND_XLU) : usual);
    }
    SetWorldMatrix({});
}

void DrawReflectedRiders(const std::function<bool(const RaceBike&)>& place)
{
    constexpr int maxRiders = 10; // the nearest
    int count = 0;
    for (const DetailRecord& record : detailLists.riders)
    {
        const RaceBike& bike = *race->bikes[size_t(record.bike)];
        if (!riderView.draw || record.level < 0 || IsSeeThrough(bike) || count == maxRiders || !place(bike))
            continue;
        DetailRecord coarse = record;
        coarse.level = 0;
        coarse.shadowStencil = DetailRecord::NoStencil;
        DrawRider(coarse, AlphaAtLeast(1));
        ++count;
    }
    SetWorldMatrix({});
}
