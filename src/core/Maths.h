#pragma once
// Vectors, matrices and quaternions, in single precision. Vectors are rows: a point p becomes p x M, and "A
// then B" is the product A x B. Matrices are stored row after row.

#include <cmath>

struct Vector3
{
    float x = 0, y = 0, z = 0;

    constexpr Vector3 operator+(const Vector3& v) const { return {x + v.x, y + v.y, z + v.z}; }
    constexpr Vector3 operator-(const Vector3& v) const { return {x - v.x, y - v.y, z - v.z}; }
    constexpr Vector3 operator*(float s) const { return {x * s, y * s, z * s}; }
    constexpr Vector3 operator-() const { return {-x, -y, -z}; }
    constexpr Vector3& operator+=(const Vector3& v) { return *this = *this + v; }
    constexpr Vector3& operator-=(const Vector3& v) { return *this = *this - v; }
    constexpr Vector3& operator*=(float s) { return *this = *this * s; }
    constexpr bool operator==(const Vector3&) const = default;

    constexpr float& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    constexpr float operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
};

constexpr Vector3 operator*(float s, const Vector3& v)
{
    return v * s;
}
constexpr float Dot(const Vector3& a, const Vector3& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
constexpr Vector3 Cross(const Vector3& a, const Vector3& b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

struct Vector4
{
    float x = 0, y = 0, z = 0, w = 0;
    constexpr bool operator==(const Vector4&) const = default;
};

/// A rotation or any other linear map; `row[0]` is the image of the x axis.
struct Matrix3
{
    Vector3 row[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    constexpr bool operator==(const Matrix3&) const = default;
};

/// A rotation followed by a translation: p' = p x rotation + translation.
struct Transform
{
    Matrix3 rotation;
    Vector3 translation;
    constexpr bool operator==(const Transform&) const = default;
};

struct Matrix4
{
    float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    constexpr bool operator==(const Matrix4&) const = default;
};

struct Quaternion
{
    float x = 0, y = 0, z = 0, w = 1;
    constexpr bool operator==(const Quaternion&) const = default;
};

/// The points p with Dot(normal, p) + distance = 0.
struct Plane
{
    Vector3 normal;
    float distance = 0;
    constexpr bool operator==(const Plane&) const = default;
};

// Vectors

inline float Vec3Length(const Vector3& v)
{
    return std::sqrt(Dot(v, v));
}
/// The unit vector of v; a vector shorter than 1e-5 gives zero.
inline Vector3 Vec3Normalise(const Vector3& v)
{
    const float length = Vec3Length(v);
    return length < 1e-5f ? Vector3{} : v * (1.0f / length);
}
/// Scales v to unit length without a guard: the caller knows that it is not zero.
void NormaliseVector3(Vector3& v);
void Vec3SetLength(Vector3& v, float length);
inline Vector3 Vec3DivScalar(const Vector3& v, float s)
{
    return v * (1.0f / s);
}
constexpr Vector4 Vec4FromVec3(const Vector3& v, float w)
{
    return {v.x, v.y, v.z, w};
}

constexpr Vector3 operator*(const Vector3& v, const Matrix3& m)
{
    return {v.x * m.row[0].x + v.y * m.row[1].x + v.z * m.row[2].x,
            v.x * m.row[0].y + v.y * m.row[1].y + v.z * m.row[2].y,
            v.x * m.row[0].z + v.y * m.row[1].z + v.z * m.row[2].z};
}
/// Turns a direction.
constexpr Vector3 Vec3RotateByMatrix(const Vector3& v, const Transform& t)
{
    return v * t.rotation;
}
/// Moves a point.
constexpr Vector3 Vec3TransformByMatrix(const Vector3& v, const Transform& t)
{
    return v * t.rotation + t.translation;
}

// Matrices

/// "a, then b".
constexpr Matrix3 operator*(const Matrix3& a, const Matrix3& b)
{
    return {{a.row[0] * b, a.row[1] * b, a.row[2] * b}};
}
constexpr Matrix3 Transpose(const Matrix3& m)
{
    return {{{m.row[0].x, m.row[1].x, m.row[2].x},
             {m.row[0].y, m.row[1].y, m.row[2].y},
             {m.row[0].z, m.row[1].z, m.row[2].z}}};
}
Matrix4 MultiplyMatrix4(const Matrix4& a, const Matrix4& b);
/// "a, then b".
Transform MultiplyTransform(const Transform& a, const Transform& b);
/// a x b, with b taken as a 4x4 matrix whose last column is (0, 0, 0, 1).
Matrix4 MultiplyMatrix4ByTransform(const Matrix4& a, const Transform& b);
Matrix4 Matrix4FromTransform(const Transform& t);
/// Turns a by b in a's own frame; a keeps its place.
Transform MultiplyRotation(const Transform& a, const Matrix3& b);
/// The inverse, by elimination with partial pivoting; a singular matrix gives the identity.
Matrix3 InvertMatrix3(const Matrix3& m);

/// A turn about a unit axis.
Matrix3 RotationFromAxisAngle(const Vector3& axis, float angle);
/// A turn by `a` about x, then by `b` about y.
Matrix3 RotationFromTwoAngles(float a, float b);
Matrix3 RotationAboutZ(float angle);

/// The plane through three points; all zero when they lie on a line.
Plane PlaneFromPoints(const Vector3& p0, const Vector3& p1, const Vector3& p2);

// Quaternions

Quaternion MatrixToQuaternion(const Matrix3& m);
inline Matrix3 QuaternionToMatrix3(const Quaternion& q)
{
    const auto [x, y, z, w] = q;
    return {{{1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y)},
             {2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x)},
             {2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y)}}};
}
inline void NormaliseQuaternion(Quaternion& q)
{
    const float scale = 1.0f / std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);
    q = {q.x * scale, q.y * scale, q.z * scale, q.w * scale};
}
inline Quaternion MultiplyQuaternions(const Quaternion& a, const Quaternion& b)
{
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
