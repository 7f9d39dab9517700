#include "render/Transforms.h"

#include "render/Device.h"
#include "render/DisplaySettings.h"
#include "render/RenderState.h"
#include "render/Shaders.h"

#include <algorithm>
#include <cmath>

static TransformState state;

const TransformState& GetTransforms()
{
    return state;
}

static void UpdateWorldViewProjection()
{
    Matrix4 scaled = state.world;
    for (int row = 0; row < 3; ++row)
        for (float& value : scaled.m[row])
            value *= state.worldScale;
    state.worldViewProjection = MultiplyMatrix4(scaled, state.viewProjection);
    InvalidateConstants(CONSTANTS_MATRIX | CONSTANTS_FOG);
}

static void UpdateViewProjection()
{
    state.viewProjection = MultiplyMatrix4(state.view, state.projection);
    // Where left and right are swapped, corners run the other way round.
    stateOverride.flip = state.projection.m[0][0] < 0 ? uint32_t(CullClockwise) : 0u;
    UpdateWorldViewProjection();
}

// Projection

void SetProjectionMatrix(const Matrix4& projection)
{
    state.projection = projection;
    UpdateViewProjection();
}

void SetPerspectiveProjection(float fieldOfView, float xFactor, bool mirror, float near, float far)
{
    const float c = std::cos(fieldOfView / 2) / std::sin(fieldOfView / 2);
    const float q = far / (far - near);
    SetProjectionMatrix(
        {{{mirror ? -c * xFactor : c * xFactor, 0, 0, 0}, {0, c, 0, 0}, {0, 0, q, 1}, {0, 0, -q * near, 0}}});
}

float SideMargin()
{
    if (!currentMode.widescreen)
        return 0;
    constexpr float margin = 0.125f, usual = 16.0f / 9;
    const float aspect = PictureAspect() * vmode.triplehead;
    return (1 + 2 * margin) / 2 * std::max(aspect / usual, 1.0f) - 0.5f;
}

void SetOrthographicProjection(float left, float right, float top, float bottom, float near, float far,
                               bool adjustForDisplay)
{
    if (adjustForDisplay)
    {
        const float more = (right - left) * SideMargin();
        left -= more;
        right += more;
    }
    if (adjustForDisplay && vmode.triplehead != 1.0f)
    {
        const float width = right - left;
        left -= width;
        right += width * 1.003f;
    }
    const float w = right - left, h = top - bottom, d = far - near;
    state.projection = {{{2 / w, 0, 0, 0},
                         {0, 2 / h, 0, 0},
                         {0, 0, 1 / d, 0},
                         {-(left + right) / w, -(bottom + top) / h, -near / d, 1}}};
    state.view = {};
    state.world = {};
    state.worldScale = 1;
    UpdateViewProjection();
    InvalidateConstants(CONSTANTS_OF_WORLD | CONSTANTS_OF_CAMERA);
}

// Camera

void SetViewMatrix(const Matrix4& view)
{
    state.view = view;
    UpdateViewProjection();
    InvalidateConstants(CONSTANTS_OF_CAMERA);
}

Matrix4 BuildLookAt(const Vector3& eye, const Vector3& target, const Vector3& up)
{
    const Vector3 z = Vec3Normalise(target - eye);
    const Vector3 x = Vec3Normalise(Cross(z, Vec3Normalise(up)));
    const Vector3 y = Cross(x, z);
    return {{{x.x, y.x, z.x, 0},
             {x.y, y.y, z.y, 0},
             {x.z, y.z, z.z, 0},
             {-Dot(x, eye), -Dot(y, eye), -Dot(z, eye), 1}}};
}

void SetCameraView(const Vector3& eye, const Vector3& target, const Vector3& up)
{
    state.cameraPosition = eye;
    SetViewMatrix(BuildLookAt(eye, target, up));
}

void StoreAuxiliaryViewProjection(const Vector3& eye, const Vector3& target, const Vector3& up)
{
    state.auxiliaryViewProjection = MultiplyMatrix4(BuildLookAt(eye, target, up), state.projection);
}

Matrix4 MakeViewFromFrame(const Transform& frame)
{
    const Matrix3 inverse = Transpose(frame.rotation);
    return Matrix4FromTransform({inverse, -frame.translation * inverse});
}

// World

void SetWorldMatrix(const Matrix4& world, float scale)
{
    state.world = world;
    state.worldScale = scale;
    UpdateWorldViewProjection();
    InvalidateConstants(CONSTANTS_OF_WORLD);
}

void SetWorldFromFrame(const Transform& frame, float scale)
{
    SetWorldMatrix(Matrix4FromTransform(frame), scale);
}
