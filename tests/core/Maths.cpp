#include "core/Maths.h"
#include "core/Random.h"

#include <gtest/gtest.h>

#include <numbers>

static constexpr float Pi = std::numbers::pi_v<float>;

static void ExpectNear(const Vector3& a, const Vector3& b, const char* what = "")
{
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(a[i], b[i], 1e-5f) << what << " " << i;
}
static void ExpectNear(const Matrix3& a, const Matrix3& b, const char* what = "")
{
    for (int i = 0; i < 3; ++i)
        ExpectNear(a.row[i], b.row[i], what);
}

static const Vector3 axis = Vec3Normalise({1, -2, 0.5f});
static const Matrix3 turn = RotationFromAxisAngle(axis, 0.7f);

TEST(Maths, RotationsAgree)
{
    // A quarter turn about each axis takes the next axis to the one after it.
    ExpectNear(Vector3{0, 1, 0} * RotationFromAxisAngle({1, 0, 0}, Pi / 2), {0, 0, 1});
    ExpectNear(Vector3{0, 0, 1} * RotationFromAxisAngle({0, 1, 0}, Pi / 2), {1, 0, 0});
    ExpectNear(Vector3{1, 0, 0} * RotationFromAxisAngle({0, 0, 1}, Pi / 2), {0, 1, 0});

    ExpectNear(RotationAboutZ(0.3f), RotationFromAxisAngle({0, 0, 1}, 0.3f));
    ExpectNear(RotationFromTwoAngles(0.3f, -0.8f),
               RotationFromAxisAngle({1, 0, 0}, 0.3f) * RotationFromAxisAngle({0, 1, 0}, -0.8f));
    ExpectNear(axis * turn, axis);
    ExpectNear(turn * Transpose(turn), {});
}

TEST(Maths, ProductsApplyTheLeftFactorFirst)
{
    const Transform a{turn, {1, 2, 3}}, b{RotationAboutZ(0.4f), {-4, 0, 5}};
    const Vector3 p{0.5f, -1, 2};
    const Vector3 both = Vec3TransformByMatrix(Vec3TransformByMatrix(p, a), b);
    ExpectNear(Vec3TransformByMatrix(p, MultiplyTransform(a, b)), both);

    const Matrix4 product = MultiplyMatrix4(Matrix4FromTransform(a), Matrix4FromTransform(b));
    EXPECT_EQ(product, MultiplyMatrix4ByTransform(Matrix4FromTransform(a), b));
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(p.x * product.m[0][i] + p.y * product.m[1][i] + p.z * product.m[2][i] + product.m[3][i],
                    both[i], 1e-5f);

    const Transform turned = MultiplyRotation(a, b.rotation);
    ExpectNear(Vec3RotateByMatrix(p, turned), p * b.rotation * a.rotation);
    EXPECT_EQ(turned.translation, a.translation);
}

TEST(Maths, Inverse)
{
    // The first pivot is zero.
    const Matrix3 m{{{0, 2, 1}, {4, 1, 0}, {1, 0, 3}}};
    ExpectNear(m * InvertMatrix3(m), {});
    EXPECT_EQ(InvertMatrix3({{{1, 2, 3}, {0, 0, 0}, {4, 5, 6}}}), Matrix3());
}

TEST(Maths, Quaternions)
{
    // Every branch: a small turn, and half turns about each axis and between two.
    const struct
    {
        Vector3 axis;
        float angle;
        const char* name;
    } cases[] = {{axis, 0.7f, "small"},
                 {{1, 0, 0}, Pi, "half turn about x"},
                 {{0, 1, 0}, Pi, "half turn about y"},
                 {{0, 0, 1}, Pi, "half turn about z"},
                 {Vec3Normalise({0, 1, 1}), 3, "between y and z"},
                 {Vec3Normalise({0, 1, 0.001f}), Pi, "nearly about y"}};
    for (const auto& c : cases)
    {
        const Matrix3 m = RotationFromAxisAngle(c.axis, c.angle);
        const Quaternion q = MatrixToQuaternion(m);
        ExpectNear(QuaternionToMatrix3(q), m, c.name);
        ExpectNear({q.x, q.y, q.z}, c.axis * std::sin(c.angle / 2), c.name);
        EXPECT_NEAR(q.w, std::cos(c.angle / 2), 1e-5f) << c.name;
    }
    const Matrix3 other = RotationAboutZ(1);
    Quaternion both = MultiplyQuaternions(MatrixToQuaternion(turn), MatrixToQuaternion(other));
    ExpectNear(QuaternionToMatrix3(both), other * turn, "the Hamilton product turns by the second first");
    both = {both.x * 3, both.y * 3, both.z * 3, both.w * 3};
    NormaliseQuaternion(both);
    ExpectNear(QuaternionToMatrix3(both), other * turn);
}

TEST(Maths, LengthsAndPlanes)
{
    EXPECT_EQ(Vec3Normalise({1e-6f, 0, 0}), Vector3());
    Vector3 v{1e-6f, 0, 0};
    NormaliseVector3(v);
    ExpectNear(v, {1, 0, 0});
    Vec3SetLength(v, 4);
    EXPECT_FLOAT_EQ(Vec3Length(v), 4);

    const Vector3 a{1, 1, 0}, b{2, 5, 0}, c{-3, 1, 0};
    const Plane plane = PlaneFromPoints(a + Vector3{0, 0, 2}, b + Vector3{0, 0, 2}, c + Vector3{0, 0, 2});
    ExpectNear(plane.normal, {0, 0, -1});
    EXPECT_FLOAT_EQ(plane.distance, 2);
    EXPECT_EQ(PlaneFromPoints(a, a * 2, a * 3), Plane());
}

TEST(Random, TheStreamThatReplaysRelyOn)
{
    uint64_t state = 0;
    EXPECT_EQ(NextRandom(state), 0);
    EXPECT_EQ(state, 1u);
    NextRandom(state);
    EXPECT_EQ(state, 6364136223846793006u);

    // The next state has all 16 bits of a unit draw set, then none.
    const auto before = [](uint64_t next)
    {
        uint64_t inverse = 1; // of the multiplier
        for (int i = 0; i < 6; ++i)
            inverse *= 2 - 6364136223846793005u * inverse;
        return (next - 1) * inverse;
    };
    const uint64_t saved = globalRandomState;
    globalRandomState = before(uint64_t(0xFFFF) << 21);
    EXPECT_EQ(RandomUnit(), 1.0f);
    globalRandomState = before(uint64_t(0xFFFF) << 21);
    EXPECT_EQ(RandomSigned(3), 3.0f);
    globalRandomState = before(uint64_t(0xFFFF) << 37);
    EXPECT_EQ(RandomSigned(3), -3.0f);
    globalRandomState = before(uint64_t(0x8000) << 21);
    EXPECT_FLOAT_EQ(RandomScaled(65535), 32768);
    globalRandomState = saved;
}
