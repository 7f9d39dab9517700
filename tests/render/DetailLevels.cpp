#include "render/DetailLevels.h"

#include "core/GameState.h"
#include "render/SceneSettings.h"
#include "render/Transforms.h"

#include <gtest/gtest.h>

/// A camera at the origin that looks along +z, and bikes in front of it.
struct DetailLevels : testing::Test
{
    DetailLevels()
    {
        SetPerspectiveProjection(1.5f, 1, false, 0.1f, 1000);
        SetCameraView({}, {0, 0, 1}, {0, 1, 0});
        camera.forward = {0, 0, 1};
        camera.up = {0, 1, 0};
        camera.fieldOfView = 1.5f;
    }
    ~DetailLevels() override
    {
        viewCount = 1;
        SetGameStateFlags(0);
    }

    void AddBike(const Vector3& place)
    {
        DetailBike bike;
        bike.body = bike.rider = {{-0.5f, 0, -1}, {0.5f, 1, 1}, {{}, place}};
        bike.wheels = {{{0, 0, 0.7f}, {0, 0, -0.7f}}};
        bikes.push_back(bike);
    }
    void Update()
    {
        race.bikes = bikes;
        UpdateBikeShadows(camera, race);
    }
    static std::vector<int> Levels(const std::vector<DetailRecord>& list,
                                   int DetailRecord::*level = &DetailRecord::level)
    {
        std::vector<int> levels;
        for (const DetailRecord& record : list)
            levels.push_back(record.*level);
        return levels;
    }

    DetailCamera camera;
    std::vector<DetailBike> bikes;
    DetailRace race;
};
using Numbers = std::vector<int>;

TEST_F(DetailLevels, PointsInTheView)
{
    const Matrix4 plain; // the view is a box: -1 to 1 across and up, 0 to 1 in depth
    const Vector3 up{0, 3, 0};
    const struct
    {
        std::vector<Vector3> points;
        InView view, volume;
    } cases[] = {
        {{{0, 0, 0.5f}, {0.9f, -0.9f, 1}}, InView::Inside, InView::Crossing},
        {{{0, 0, 0.5f}, {2, 0, 0.5f}}, InView::Crossing, InView::Crossing},
        {{{-2, 0, 0.5f}, {2, 0, 0.5f}}, InView::Crossing, InView::Crossing}, // each beyond another plane
        {{{0, 0, -1}, {0, 5, -2}}, InView::Outside, InView::Outside},
        {{{0, -3, 0.5f}, {0, -2, 0.5f}}, InView::Outside, InView::Crossing}, // only the shadow is seen
    };
    for (const auto& c : cases)
    {
        const FrustumPlace place = ClassifyPointsInFrustum(c.points, plain, &up);
        EXPECT_EQ(place.view, c.view);
        EXPECT_EQ(place.volume, c.volume);
    }
}

TEST_F(DetailLevels, DistancesAndQuotas)
{
    // 30, 60 and 200 are the distances, 5, 10 and 20 the quotas of a bike's levels.
    for (const float distance : {5.0f, 40.0f, 100.0f, 190.0f, 250.0f})
        AddBike({0, 0, distance});
    AddBike({0, 0, -20});
    Update();
    EXPECT_EQ(Levels(detailLists.bikes), (Numbers{2, 1, 0, 0, -1}));
    EXPECT_EQ(Levels(detailLists.riders), (Numbers{2, 1, 0, 0, -1})); // 20, 40 and 200; 3, 10 and 20
    race.timeTrial = true;
    Update();
    EXPECT_EQ(Levels(detailLists.bikes), (Numbers{2, 2, 2, 2, 2}));
    race.timeTrial = false;
    bikes[0].hidden = true;
    Update();
    EXPECT_EQ(Levels(detailLists.bikes), (Numbers{1, 0, 0, -1}));

    bikes.clear();
    for (int i = 12; i > 0; --i)
        AddBike({0, 0, float(i)});
    Update();
    EXPECT_EQ(Levels(detailLists.bikes), (Numbers{2, 2, 2, 2, 2, 1, 1, 1, 1, 1, 0, 0}));
    EXPECT_EQ(detailLists.bikes[0].bike, 11) << "the nearest comes first";
    EXPECT_EQ(Levels(detailLists.riders), (Numbers{2, 2, 2, 1, 1, 1, 1, 1, 1, 1, 0, 0}));

    viewCount = 3; // no bias is left: 10 x 50 / 150 and 5 x 25 / 125
    Update();
    EXPECT_EQ(Levels(detailLists.bikes), (Numbers{2, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(ScaleForViewCount(100, 1), 1);
    viewCount = 2;
    EXPECT_EQ(ScaleForViewCount(100, 0), 50);
}

TEST_F(DetailLevels, RidersCloseToATelevisionCameraAreDetailed)
{
    camera.fieldOfView = 0.1f;
    camera.distanceScale = 12;
    SetPerspectiveProjection(0.1f, 0.5625f, false, 0.1f, 1000);
    AddBike({0.7f, 0, 2});
    AddBike({0, 0, 60});
    Update();
    EXPECT_EQ(Levels(detailLists.bikes), (Numbers{2, 2}));

    // Others in the middle of the picture leave him his place.
    camera.fieldOfView = 0.3f;
    camera.distanceScale = 4;
    SetPerspectiveProjection(0.3f, 0.5625f, false, 0.1f, 1000);
    bikes.clear();
    for (int i = 0; i < 5; ++i)
        AddBike({0, 0, 20.0f + float(i)});
    AddBike({1.5f, 0, 6});
    Update();
    EXPECT_EQ(detailLists.bikes[0].bike, 5);
}

TEST_F(DetailLevels, TheFollowedBikeComesFirstAndHasTheFineShadow)
{
    AddBike({0, 0, 4});
    AddBike({0, 0, 8});
    camera.target = 1;
    camera.fromTarget = true;
    Update();
    EXPECT_EQ(detailLists.bikes[0].bike, 1);
    EXPECT_FLOAT_EQ(detailLists.bikes[0].priority, 0.1f);
    EXPECT_EQ(Levels(detailLists.bikes, &DetailRecord::shadowLevel), (Numbers{2, 1}));
    EXPECT_EQ(detailLists.bikes[0].shadowStencil, 0x20);
    EXPECT_EQ(detailLists.riders[0].shadowStencil, 0x80);
    EXPECT_EQ(detailLists.bikes[1].shadowStencil, DetailRecord::NoStencil);

    camera.inTarget = true;
    Update();
    ASSERT_EQ(detailLists.bikes.size(), 1u);
    EXPECT_EQ(detailLists.bikes[0].bike, 0);
}

TEST_F(DetailLevels, RanksGrowBetweenTheNeighbours)
{
    for (const float distance : {2.0f, 6.0f, 7.0f})
        AddBike({0, 0, distance});
    Update();
    const auto& list = detailLists.bikes;
    EXPECT_NEAR(list[0].rank, 2.0f / 6, 1e-5f);     // from 0 to 6
    EXPECT_NEAR(list[1].rank, 1 + 4.0f / 5, 1e-5f); // from 2 to 7
    EXPECT_NEAR(list[2].rank, 2, 1e-5f);            // nothing behind it
}

TEST_F(DetailLevels, ShadowsFade)
{
    DetailRecord record;
    const struct
    {
        float priority, rank, fade;
    } cases[] = {{7.5f, 0, 1}, {10, 0, 0.5f}, {12.5f, 0, 0}, {2, 2.75f, 0.25f}, {10, 2.5f, 0.25f}, {2, 4, 0}};
    for (const auto& c : cases)
    {
        record.priority = c.priority;
        record.rank = c.rank;
        EXPECT_FLOAT_EQ(GetShadowFade(record, 10, 3), c.fade) << c.priority << ", " << c.rank;
    }
}

TEST_F(DetailLevels, WindscreensAndWheels)
{
    // Wheels have 15, 25 and 50 for their distances; one that hides behind the bike counts
    // as up to 15 farther.
    AddBike({0, 0, 12});
    Update();
    EXPECT_EQ(detailLists.bikes[0].windscreenLevel, 2);
    EXPECT_EQ(detailLists.bikes[0].wheelLevels, (std::array<int, 2>{0, 2}));

    // There are too many bikes for the last one to show detail; but one still sees through its windscreen.
    for (int i = 0; i < 15; ++i)
        AddBike({0, 0, 3});
    Update();
    EXPECT_EQ(detailLists.bikes.back().level, 0);
    EXPECT_EQ(detailLists.bikes.back().windscreenLevel, 1);
}
