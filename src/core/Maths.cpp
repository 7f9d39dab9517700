#include "core/Maths.h"

#include <utility>

void NormaliseVector3(Vector3& v)
{
    const double square = double(v.x) * v.x + double(v.y) * v.y + double(v.z) * v.z;
    v *= float(1.0 / std::sqrt(square));
}

void Vec3SetLength(Vector3& v, float length)
{
    v *= length / Vec3Length(v);
}

Matrix4 MultiplyMatrix4(const Matrix4& a, const Matrix4& b)
{
    Matrix4 out;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            out.m[i][j] =
                a.m[i][0] * b.m[0][j] + a.m[i][1] * b.m[1][j] + a.m[i][2] * b.m[2][j] + a.m[i][3] * b.m[3][j];
    return out;
}

Transform MultiplyTransform(const Transform& a, const Transform& b)
{
    return {a.rotation * b.rotation, a.translation * b.rotation + b.translation};
}

Matrix4 Matrix4FromTransform(const Transform& t)
{
    Matrix4 out;
    for (int i = 0; i < 3; ++i)
    {
        out.m[i][0] = t.rotation.row[i].x;
        out.m[i][1] = t.rotation.row[i].y;
        out.m[i][2] = t.rotation.row[i].z;
    }
    out.m[3][0] = t.translation.x;
    out.m[3][1] = t.translation.y;
    out.m[3][2] = t.translation.z;
    return out;
}

Matrix4 MultiplyMatrix4ByTransform(const Matrix4& a, const Transform& b)
{
    return MultiplyMatrix4(a, Matrix4FromTransform(b));
}

Transform MultiplyRotation(const Transform& a, const Matrix3& b)
{
    return {b * a.rotation, a.translation};
}

Matrix3 InvertMatrix3(const Matrix3& m)
{
    Matrix3 left = m, right;
    for (int column = 0; column < 3; ++column)
    {
        int pivot = column;
        for (int i = column + 1; i < 3; ++i)
            if (std::fabs(left.row[i][column]) > std::fabs(left.row[pivot][column]))
                pivot = i;
        if (left.row[pivot][column] == 0)
            return {};
        std::swap(left.row[column], left.row[pivot]);
        std::swap(right.row[column], right.row[pivot]);

        const float scale = 1.0f / left.row[column][column];
        left.row[column] *= scale;
        right.row[column] *= scale;
        for (int i = 0; i < 3; ++i)
        {
            if (i == column)
                continue;
            const float factor = left.row[i][column];
            left.row[i] -= left.row[column] * factor;
            right.row[i] -= right.row[column] * factor;
        }
    }
    return right;
}

Matrix3 RotationFromAxisAngle(const Vector3& axis, float angle)
{
    const float c = std::cos(angle), s = std::sin(angle), u = 1 - c;
    const auto [x, y, z] = axis;
    return {{{x * x * u + c, x * y * u + z * s, x * z * u - y * s},
             {x * y * u - z * s, y * y * u + c, y * z * u + x * s},
             {x * z * u + y * s, y * z * u - x * s, z * z * u + c}}};
}

Matrix3 RotationFromTwoAngles(float a, float b)
{
    const float ca = a == 0 ? 1 : std::cos(a), sa = a == 0 ? 0 : std::sin(a);
    const float cb = b == 0 ? 1 : std::cos(b), sb = b == 0 ? 0 : std::sin(b);
    return {{{cb, 0, -sb}, {sa * sb, ca, sa * cb}, {ca * sb, -sa, ca * cb}}};
}

Matrix3 RotationAboutZ(float angle)
{
    const float c = std::cos(angle), s = std::sin(angle);
    return {{{c, s, 0}, {-s, c, 0}, {0, 0, 1}}};
}

Plane PlaneFromPoints(const Vector3& p0, const Vector3& p1, const Vector3& p2)
{
    const Vector3 normal = Cross(p0 - p2, p0 - p1);
    const float length = Vec3Length(normal);
    if (length < 1e-6f)
        return {};
    const Vector3 unit = normal * (1.0f / length);
    return {unit, -Dot(unit, p0)};
}

Quaternion MatrixToQuaternion(const Matrix3& m)
{
    float q[4];
    const float trace = m.row[0].x + m.row[1].y + m.row[2].z;
    if (trace > 0)
    {
        const float s = std::sqrt(trace + 1), f = 0.5f / s;
        return {(m.row[1].z - m.row[2].y) * f, (m.row[2].x - m.row[0].z) * f, (m.row[0].y - m.row[1].x) * f,
                s * 0.5f};
    }
    int i = 0;
    if (m.row[1].y > m.row[0].x)
        i = 1;
    if (m.row[2].z > m.row[i][i])
        i = 2;
    const int j = (i + 1) % 3, k = (j + 1) % 3;
    float s = std::sqrt(m.row[i][i] - (m.row[j][j] + m.row[k][k]) + 1);
    q[i] = s * 0.5f;
    if (s != 0)
        s = 0.5f / s;
    q[3] = (m.row[j][k] - m.row[k][j]) * s;
    q[j] = (m.row[i][j] + m.row[j][i]) * s;
    q[k] = (m.row[i][k] + m.row[k][i]) * s;
    return {q[0], q[1], q[2], q[3]};
}
