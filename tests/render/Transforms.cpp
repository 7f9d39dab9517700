#include "PictureTest.h"

static Vector4 Project(const Vector3& p)
{
    const auto& m = GetTransforms().worldViewProjection.m;
    const auto column = [&](int i) { return p.x * m[0][i] + p.y * m[1][i] + p.z * m[2][i] + m[3][i]; };
    return {column(0), column(1), column(2), column(3)};
}

TEST(Transforms, PerspectiveMapsDepthFromZeroToOne)
{
    SetWorldMatrix({});
    for (bool mirror : {false, true})
    {
        SetPerspectiveProjection(1.5707964f, 0.75f, mirror, 2, 10);
        SetViewMatrix({});
        const Vector4 near = Project({0, 0, 2}), far = Project({4, 5, 10});
        EXPECT_NEAR(near.z / near.w, 0, 1e-5f);
        EXPECT_NEAR(far.z / far.w, 1, 1e-5f);
        EXPECT_NEAR(far.x / far.w, mirror ? -0.3f : 0.3f, 1e-5f);
        EXPECT_NEAR(far.y / far.w, 0.5f, 1e-5f);
    }
}

TEST(Transforms, LookingAlongZHasXOnTheLeft)
{
    SetWorldMatrix({});
    SetPerspectiveProjection(1, 1, false, 1, 100);
    SetCameraView({5, 1, 0}, {5, 1, 10}, {0, 1, 0});
    EXPECT_LT(Project({6, 1, 10}).x, 0);
    EXPECT_GT(Project({5, 2, 10}).y, 0);
    EXPECT_NEAR(Project({5, 1, 10}).w, 10, 1e-5f);
}

TEST(Transforms, FlatPicturesGrowOnWideScreens)
{
    const auto edge = [](float x) { return Project({x, 0.25f, 0}).x; };
    SetOrthographicProjection(0, 1, 0, 1, 0, 1, true);
    EXPECT_FLOAT_EQ(edge(0), -1);
    EXPECT_FLOAT_EQ(Project({0, 0, 0}).y, 1) << "y = 0 is the top row";
    const int width = currentMode.width, height = currentMode.height;
    currentMode.widescreen = true;
    SetOrthographicProjection(0, 1, 0, 1, 0, 1, true);
    EXPECT_FLOAT_EQ(edge(-0.125f), -1);
    EXPECT_FLOAT_EQ(edge(1.125f), 1);
    SetOrthographicProjection(0, 1, 0, 1, 0, 1);
    EXPECT_FLOAT_EQ(edge(0), -1);
    for (const float aspect : {16.0f / 9, 21.0f / 9}) // a flat square has one shape on both
    {
        currentMode.width = int(900 * aspect);
        currentMode.height = 900;
        SetOrthographicProjection(0, 1, 0, 0.75f, 0, 1, true);
        EXPECT_NEAR((edge(1) - edge(0)) * aspect, 1.6f * 16 / 9, 0.005f) << aspect;
    }
    currentMode.width = width;
    currentMode.height = height;
    currentMode.widescreen = false;

    vmode.triplehead = 0.5f;
    SetOrthographicProjection(0, 1, 0, 1, 0, 1, true);
    EXPECT_FLOAT_EQ(edge(-1), -1);
    EXPECT_FLOAT_EQ(edge(2.003f), 1);
    vmode.triplehead = 1;
}

TEST(Transforms, ScaleEnlargesAboutTheObjectsOrigin)
{
    SetOrthographicProjection(-10, 10, 10, -10, 0, 1);
    SetWorldFromFrame({{}, {4, 0, 0}}, 2);
    EXPECT_FLOAT_EQ(Project({1, 0, 0}).x, 0.6f);
}

TEST(Transforms, TheViewOfAFrameUndoesIt)
{
    const Transform frame{RotationFromTwoAngles(0.3f, 1.1f), {3, 4, 5}};
    const Matrix4 both = MultiplyMatrix4(Matrix4FromTransform(frame), MakeViewFromFrame(frame));
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            EXPECT_NEAR(both.m[i][j], i == j, 1e-5f) << i << j;
}
