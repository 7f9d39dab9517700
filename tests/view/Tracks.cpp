// The circuits as a race draws them: how the road shines, how much detail is spent, and their outlines.

#include "gamedata/Tracks.h"
#include "PictureTest.h"
#include "core/Cheats.h"
#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "render/SceneSettings.h"
#include "view/TrackSettings.h"
#include "view/track/BoundsTree.h"
#include "view/track/TrackDrawing.h"
#include "view/track/TrackMap.h"

#include <algorithm>
#include <cmath>
#include <vector>

class DrawnTracks : public PictureTest
{
protected:
    DrawnTracks()
    {
        data.filename = InternText("lemans_2004");
        ApplyTrackWeatherTweaks(data);
        road = std::make_unique<Track>(data);
    }
    ~DrawnTracks() override
    {
        viewCount = 1;
        raceSettings.weather = Weather::Sunny;
    }

    /// From a rider's eyes at a point of the road.
    Camera At(int point) const
    {
        const TrackSplinePoint& place = road->points[size_t(road->PointAt(point))];
        Camera camera;
        camera.position = place.position + Vector3{0, 1.2f, 0};
        camera.forward = place.direction;
        SetPerspectiveProjection(1.15f, 0.75f, false, 0.2f, 2900);
        SetCameraView(camera.position, camera.position + camera.forward * 10, {0, 1, 0});
        return camera;
    }

    TrackData data;
    std::unique_ptr<Track> road;
};

TEST_F(DrawnTracks, RoadShinesAsTheMachineAndTheWeatherAllow)
{
    const struct
    {
        Weather weather;
        int views;
        int code;
    } cases[] = {{Weather::Sunny, 1, SHADER_SUNNY},
                 {Weather::Cloudy, 2, SHADER_SUNNY},
                 {Weather::Rainy, 2, SHADER_WET},
                 {Weather::Rainy, 3, SHADER_GOURAUD}};
    for (const auto& [weather, views, code] : cases)
    {
        viewCount = views;
        EXPECT_EQ(TrackModel(*road, weather).roadCode, code) << int(weather) << ", " << views << " views";
    }
}

TEST_F(DrawnTracks, GrainBlursOnlyWhereTheTrackSaysSo)
{
    for (const bool blurs : {false, true})
    {
        data.hasDetailBlur = blurs;
        EXPECT_EQ(TrackModel(*road, Weather::Sunny).grain.Target() != nullptr, blurs);
    }
}

/// A mirror that is laid over the whole road would show their outlines, as a lake does.
TEST_F(DrawnTracks, SurroundingsAreMirroredWhereTheRoadLooksThemUp)
{
    for (const int layers : {4, 2})
    {
        textureSettings.layers = layers;
        TrackModel track(*road, Weather::Rainy);
        textureSettings.layers = 4;
        const auto levels = [&]
        {
            std::vector<int> all;
            for (const MeshSector& sector : track.model->sectors)
                all.push_back(sector.level);
            return all;
        };
        Draw(
            [&]
            {
                const Camera camera = At(0);
                CullTrackSectors(track, camera);
                const std::vector<int> before = levels();
                DrawTrackReflectedInRoad(track, camera, 0);
                EXPECT_EQ(levels(), before) << "the road itself is drawn next";
            });
        int drawn = 0;
        for (int i = 0; i < Size; ++i)
            drawn += (Pixel(i, i) & 0xFFFFFF) != 0;
        EXPECT_EQ(drawn > 0, layers == 4) << layers << " layers";
    }
}

TEST_F(DrawnTracks, OnlyLessonsShowTheRacingLine)
{
    TrackModel track(*road, Weather::Sunny);
    for (const GameMode mode : {GameMode::Tutorial, GameMode::QuickRace})
    {
        raceSettings.mode = mode;
        Draw(
            [&]
            {
                const Camera camera = At(0);
                CullTrackSectors(track, camera);
                DrawTrackOpaque(track, camera);
            });
        const bool isShown = std::ranges::any_of(Pixels(0, Size * 3 / 4, Size, Size),
                                                 [](uint32_t pixel) { return pixel & 0xFFFFFF; });
        EXPECT_EQ(isShown, mode == GameMode::Tutorial);
    }
}

/// With medium details it is laid over the whole road, and riders must be seen below their own wheels.
TEST_F(DrawnTracks, TheRoadTurnsItsMirrorOver)
{
    textureSettings.layers = 2;
    TrackModel track(*road, Weather::Rainy);
    textureSettings.layers = 4;
    Texture mirror(MakePicture(1, {0xFFFF0000, 0xFF0000FF}));
    Draw(
        [&]
        {
            const Camera camera = At(0);
            CullTrackSectors(track, camera);
            DrawTrackRoad(track, camera, &mirror);
        });
    const uint32_t near = Pixel(Size / 2, Size - 2);
    EXPECT_GT(near >> 16 & 0xFF, (near & 0xFF) + 40) << "the upper half belongs to the road right ahead";
}

TEST_F(DrawnTracks, TheSkyIsOvercastWithAnyDetails)
{
    for (const int layers : {1, 4})
        for (const bool rains : {false, true})
        {
            textureSettings.layers = layers;
            const TrackModel track(*road, rains ? Weather::Rainy : Weather::Sunny);
            textureSettings.layers = 4;
            Draw(
                [&]
                {
                    Camera camera;
                    SetPerspectiveProjection(1, 1, false, 0.2f, 2900);
                    SetCameraView({}, {0, 10, 0}, {0, 0, 1});
                    DrawSky(track, camera);
                });
            const uint32_t zenith = Pixel(Size / 2, Size / 2);
            const int red = int(zenith >> 16 & 0xFF), blue = int(zenith & 0xFF);
            EXPECT_EQ(blue > red + 40, !rains) << layers << " layers";
            EXPECT_GT(blue, 100);
        }
}

/// Even where nothing is mirrored in it: for those who share a screen, and with the lowest details.
TEST_F(DrawnTracks, TheSeaIsBlueAndAsBrightAsTheDay)
{
    for (const int layers : {1, 4})
    {
        int blue[2];
        for (const bool rains : {false, true})
        {
            textureSettings.layers = layers;
            const TrackModel track(*road, rains ? Weather::Rainy : Weather::Sunny);
            textureSettings.layers = 4;
            Draw(
                [&]
                {
                    Camera camera;
                    camera.position = {3500, 50, 3500};
                    ApplyFogState(1000, 2000);
                    SetPerspectiveProjection(1, 1, false, 0.2f, 2900);
                    SetCameraView(camera.position, camera.position - Vector3{0, 10, 0}, {0, 0, 1});
                    DrawTrackSecondLayers(track, camera);
                });
            const uint32_t sea = Pixel(Size / 2, Size / 2);
            blue[rains] = int(sea & 0xFF);
            EXPECT_GT(blue[rains], int(sea >> 16 & 0xFF) * 3 / 2) << layers << " layers";
        }
        EXPECT_GT(blue[false], 50);
        EXPECT_LT(blue[true], blue[false] * 3 / 4);
    }
}

TEST_F(DrawnTracks, NearSectorsAreFineAndNoneIsMissing)
{
    TrackModel track(*road, Weather::Sunny);
    for (const int views : {1, 2, 4})
    {
        viewCount = views;
        const int finest = views == 1 ? 7 : views == 2 ? 5 : 3; // of the 7 that the track's settings name
        for (int point = 0; point < int(road->points.size()); point += 40)
        {
            SCOPED_TRACE(std::to_string(views) + " views at point " + std::to_string(point));
            const Camera camera = At(point);
            CullTrackSectors(track, camera);
            const std::vector<MeshSector>& sectors = track.model->sectors;
            EXPECT_LE(std::count_if(sectors.begin(), sectors.end(),
                                    [](const MeshSector& s) { return s.level == 2; }),
                      finest);
            for (size_t i = 0; i < sectors.size(); ++i)
            {
                const auto& [low, high, level] = sectors[i];
                const Vector3& eye = camera.position;
                if (low.x < eye.x && eye.x < high.x && low.z < eye.z && eye.z < high.z && low.y < eye.y &&
                    eye.y < high.y && high.x - low.x < 400)
                {
                    EXPECT_GE(level, views == 1 ? 2 : 1) << "the viewer stands in sector " << i;
                }
            }
            std::vector<int> ranks = track.ranks;
            std::sort(ranks.begin(), ranks.end());
            for (size_t i = 0; i < ranks.size(); ++i)
                ASSERT_EQ(ranks[i], int(i)) << "each rank is given once";
        }
    }
}

TEST_F(DrawnTracks, OutlinesFillTheirSquare)
{
    const TrackMap menu = BuildTrackMapMenu("lemans_2004"), inRace = BuildTrackMapRace(*road);
    EXPECT_TRUE(BuildTrackMapMenu("nowhere_2004").points.empty());
    EXPECT_EQ(inRace.points.size(), (road->points.size() + 3) / 4);
    EXPECT_LT(menu.points.size(), inRace.points.size());
    for (const TrackMap* map : {&menu, &inRace})
    {
        float reach = 0;
        for (const Point2& point : map->Line())
            reach = std::max({reach, std::fabs(point.x), std::fabs(point.y)});
        EXPECT_NEAR(reach, 1, 0.02f);
        for (const Point2& normal : map->normals)
            EXPECT_NEAR(std::hypot(normal.x, normal.y), 1, 1e-4f);
    }
    Draw(
        [&]
        {
            SetUiProjection();
            DrawTrackMap(menu, {.centre = {0.5f, 0.375f},
                                .size = 0.7f,
                                .edge = {255, 255, 255, 255},
                                .line = {255, 255, 255, 255}});
            End2D();
        });
    const std::vector<uint32_t> outline = Pixels(0, 0, Size, Size);
    EXPECT_GT(std::ranges::count_if(outline, [](uint32_t pixel) { return pixel & 0xFFFFFF; }), 100);
}

TEST(BoundsTree, FindsWhatAskingEachBoxFinds)
{
    uint64_t state = 1;
    const auto number = [&](uint64_t limit) { return float(NextRandom(state) % limit); };
    std::vector<Bounds> boxes(3, {{4, 4, 4}, {6, 6, 6}}); // at one place, where no plane parts them
    while (boxes.size() < 100)
    {
        const Vector3 low{number(20), number(5), number(20)};
        boxes.push_back({low, low + Vector3{number(6), number(6), number(6)}});
    }
    const BoundsTree tree(boxes);
    for (int i = 0; i < 500; ++i)
    {
        const Vector3 point{number(26), number(10), number(26)};
        std::vector<int> expected, found = tree.Find(point);
        for (int box = 0; box < 100; ++box)
        {
            const auto& [min, max] = boxes[size_t(box)];
            if (min.x <= point.x && point.x <= max.x && min.y <= point.y && point.y <= max.y &&
                min.z <= point.z && point.z <= max.z)
                expected.push_back(box);
        }
        std::sort(found.begin(), found.end());
        ASSERT_EQ(found, expected);
    }
    EXPECT_TRUE(BoundsTree().Find({}).empty());
}
