#pragma once
// Where things are drawn: world, view and projection. Points are rows: p x world x view x projection.

#include "core/Maths.h"

// Projection

void SetProjectionMatrix(const Matrix4& projection);
/// `fieldOfView` is vertical, in radians; `xFactor` the height of the picture over its width. `mirror` swaps
/// left and right.
void SetPerspectiveProjection(float fieldOfView, float xFactor, bool mirror, float near, float far);
/// How much more than the usual picture a wide one shows on each side, as a share of its width. Beyond 16:9 it grows,
/// so that flat things keep their proportions.
float SideMargin();
/// For flat pictures. The four numbers are what lies at the picture's edges; camera and world are reset as
/// well. `adjustForDisplay` shows more on both sides on wide and triple screens.
void SetOrthographicProjection(float left, float right, float top, float bottom, float near, float far,
                               bool adjustForDisplay = false);

// Camera

void SetViewMatrix(const Matrix4& view);
/// World +x lies on the left when looking along +z.
Matrix4 BuildLookAt(const Vector3& eye, const Vector3& target, const Vector3& up);
void SetCameraView(const Vector3& eye, const Vector3& target, const Vector3& up);
/// Kept for whoever wants to know what another camera would see; nothing is drawn with it.
void StoreAuxiliaryViewProjection(const Vector3& eye, const Vector3& target, const Vector3& up);
/// The view of a camera that stands in a frame.
Matrix4 MakeViewFromFrame(const Transform& frame);

// World

/// `scale` enlarges the object about its origin.
void SetWorldMatrix(const Matrix4& world, float scale = 1);
void SetWorldFromFrame(const Transform& frame, float scale = 1);

struct TransformState
{
    Matrix4 projection, view, viewProjection;
    Matrix4 world;               ///< without the scale
    Matrix4 worldViewProjection; ///< with it
    Matrix4 auxiliaryViewProjection;
    Vector3 cameraPosition;
    float worldScale = 1;
};
const TransformState& GetTransforms();

/// Where a matrix such as `viewProjection` puts a point: on the picture at x / w and y / w, from -1 to 1 to the right
/// and up, and behind the viewer with a w below 0.
constexpr Vector4 ToClipSpace(const Vector3& p, const Matrix4& matrix)
{
    const auto& m = matrix.m;
    const auto part = [&](int i) { return p.x * m[0][i] + p.y * m[1][i] + p.z * m[2][i] + m[3][i]; };
    return {part(0), part(1), part(2), part(3)};
}

/// Projection and view, to put back after a flat picture.
struct KeepCamera
{
    KeepCamera() : projection(GetTransforms().projection), view(GetTransforms().view) {}
    ~KeepCamera()
    {
        SetProjectionMatrix(projection);
        SetViewMatrix(view);
    }
    KeepCamera(const KeepCamera&) = delete;
    KeepCamera& operator=(const KeepCamera&) = delete;

private:
    const Matrix4 projection, view;
};
