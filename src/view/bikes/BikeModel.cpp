#include "view/bikes/BikeModel.h"

#include "core/Heap.h"
#include "files/Channels.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "render/BikeSettings.h"
#include "render/LightSetup.h"
#include "render/Mesh.h"
#include "render/Shaders.h"
#include "render/Transforms.h"

#include <map>

struct BikeModels
{
    std::map<std::string, std::unique_ptr<Mesh>> meshes;
    std::unique_ptr<Texture> parts, windscreen;
};
static BikeModels* models;

static std::unique_ptr<Texture> LoadTexture(const std::string& path)
{
    Loader loader(path);
    return std::make_unique<Texture>(loader, false);
}

void LoadBikeModels()
{
    models = NewInScope<BikeModels>();
    models->parts = LoadTexture("rudoz_2004/generic_gp.tex");
    models->windscreen = LoadTexture("rudoz_2004/windscreen.tex");
    for (const auto& bike : race->bikes)
    {
        auto& mesh = models->meshes[std::string(bike->data.meshName)];
        if (mesh)
            continue;
        static constexpr int codes[] = {SHADER_BIKE, SHADER_BIKE, SHADER_BIKE,   SHADER_BIKE,  SHADER_BIKE,
                                        SHADER_BIKE, SHADER_BIKE, SHADER_BIKE_2, SHADER_BIKE_2};
        mesh =
            std::make_unique<Mesh>("rudoz_2004/bikes/" + std::string(bike->data.meshName) + ".mesh", codes);
        mesh->BindExternal(0, models->parts.get());
        mesh->BindExternal(2, models->windscreen.get());
    }
}

void DrawBikes(const Camera& /*camera*/)
{
    const int weather = int(Weather(raceSettings.weather));
    for (const auto& bike : race->bikes)
    {
        const BikePose& pose = bike->pose;
        SetWorldFromFrame({{{Cross(pose.up, pose.heading), pose.up, pose.heading}}, pose.position});
        const Mesh& mesh = *models->meshes[std::string(bike->data.meshName)];
        LightSetup::Instance().SetupBikeLighting({.position = pose.position,
                                                  .shine = shineView[weather].bike,
                                                  .surroundings = 1,
                                                  .reflection = 1});
        for (const int group : {0, 7, 8, 2, 3, 5, 4, 6})
            if (group < mesh.GroupCount())
                mesh.Draw(group, FullMipFilter | AlphaAtLeast(1) | 2u << 21, 2);
    }
    BindHook = nullptr;
    SetWorldMatrix({});
}
