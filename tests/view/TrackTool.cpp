// The models of the data folder's tracks, by what the engine reads of them in each weather.

#include "PictureTest.h"
#include "core/TweakVariables.h"
#include "files/Channels.h"
#include "files/DataFiles.h"
#include "render/LightSetup.h"
#include "render/Mesh.h"
#include "view/TrackSettings.h"
#include "view/track/DetailBlur.h"

#include <algorithm>

struct TrackTool : PictureTest
{
};

TEST_F(TrackTool, ModelsAreWholeInEachWeather)
{
    constexpr const char* weathers[] = {"sunny", "cloudy", "rainy"};
    int tracks = 0;
    for (const auto& folder : std::filesystem::directory_iterator(Folder() / "pcdata/tracks"))
    {
        const std::string name = folder.path().filename(), base = "tracks/" + name + "/" + name + ".";
        if (!std::filesystem::exists(folder.path() / (name + ".track")))
            continue;
        ++tracks;
        for (int weather = 0; weather < 3; ++weather)
        {
            SCOPED_TRACE(base + weathers[weather]);
            Loader pack(base + weathers[weather] + "_textures");
            const uint32_t count = pack.ReadU32();
            ASSERT_LE(count, 256u);
            std::vector<std::unique_ptr<Texture>> textures;
            for (uint32_t i = 0; i < count; ++i)
                textures.push_back(std::make_unique<Texture>(pack, false));
            EXPECT_EQ(pack.Error(), ChannelError::None);
            EXPECT_EQ(pack.BytesLeft(), 0);

            const int code = SHADER_GOURAUD;
            Loader file(base + "track");
            Mesh track(file, {&code, 1}, weather);
            EXPECT_EQ(file.Error(), ChannelError::None);
            ASSERT_EQ(track.GroupCount(), 14);
            for (size_t i = 0; i < textures.size(); ++i)
                track.BindExternal(int(i), textures[i].get());
            EXPECT_EQ(std::count(track.textures.begin(), track.textures.end(), nullptr), 0);

            LoadTweakFile(base + weathers[weather] + ".tweaks");
            EXPECT_GT(trackView.clip.far, 1000) << "the settings of the weather were not understood";
            trackView.clip.far = 1000;
            EXPECT_TRUE(weather == 0 || trackView.fog.end <= 1) << "one sees where the scene ends";
            EXPECT_EQ(trackView.sun.on, weather == 0 && name != "tokyoex_2004") << "the moon dazzles nobody";

            LightSetup::Instance().LoadRadiosityMap(base + "radiosity-" + weathers[weather]);
            LightSetup::Instance().LoadRadiosityBounds(base + "radiosity_size", {});
            Loader spline(base + "spline");
            spline.ReadFloat();
            const Vector3 start{spline.ReadFloat(), spline.ReadFloat(), spline.ReadFloat()};
            const LightColour light = LightSetup::Instance().SampleRadiosity(start);
            EXPECT_TRUE(light.green > 20 && light.green < 250) << light.green;
            LightSetup::Instance().Reset();

            // The dry road's grain blurs at speed; under water there is none to be seen.
            std::vector<Texture*> shown(textures.size());
            std::transform(textures.begin(), textures.end(), shown.begin(),
                           [](const auto& texture) { return texture.get(); });
            DetailBlur blur;
            blur.LoadDetailTextures(base.substr(0, base.size() - 1), shown);
            EXPECT_EQ(blur.Target() != nullptr, weather != 2);
        }
    }
    EXPECT_GE(tracks, 1);
}
