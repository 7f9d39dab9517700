// Cameras for developers. Keys A and Z move them, with Shift, Ctrl and Alt faster and slower; the right mouse
// button turns, the middle one shifts, and the left one drops the first bike where the free camera is.

#include "view/cameras/Camera.h"

#include "input/KeyRing.h"
#include "race/Race.h"
#include "view/cameras/CameraMaths.h"
#include "view/cameras/CameraSettings.h"
#include "view/cameras/FilmedBike.h"

enum MouseButton
{
    LeftButton = 1,
    RightButton = 2,
    MiddleButton = 4
};

FreeCamera freeCamera;

/// While a button turns or shifts the view, the cursor stays in the middle of the window.
static void FollowMouse()
{
    const bool follows = mouseState.buttons & (RightButton | MiddleButton);
    if (follows && (mouseState.dx != 0 || mouseState.dy != 0))
        CentreMouseCursor();
    mouseState.captured = follows;
}

/// How much faster the modifier keys make something.
static float PaceOfKeys(float shift, float control, float alt)
{
    return (IsKeyDown(CodeShift) ? shift : 1) * (IsKeyDown(CodeCtrl) ? control : 1) *
           (IsKeyDown(CodeAlt) ? alt : 1);
}

/// Puts a bike down somewhere, at rest.
static void DropBike(RaceBike& bike, const Vector3& position, const Vector3& forward)
{
    bike.pose.position = position;
    bike.pose.heading = Vec3Normalise({forward.x, 0, forward.z});
    bike.pose.up = worldUp;
    bike.StopLoopingSounds();
    bike.cursor.Locate(bike.race.track, position, false);
    TeleportBikeBody(*bike.physics);
}

Camera Camera::WithFreeEye(bool follows) const
{
    Camera camera = *this;
    if (follows && cameraSettings.debug.isFree)
    {
        camera.position = freeCamera.position;
        camera.forward = freeCamera.forward;
        camera.up = freeCamera.up;
    }
    return camera;
}

/// Keys and mouse move and turn it. False when nothing did.
static bool MoveFreeCamera()
{
    const DebugCameraSettings& settings = cameraSettings.debug;
    auto& [position, forward, up] = freeCamera;
    const float dx = float(mouseState.dx), dy = float(mouseState.dy);
    const Vector3 side = Cross(forward, up);
    bool moved = false;
    Vector3 move;
    if (IsKeyDown('A') || IsKeyDown('Z'))
    {
        const float speed = 0.2f * PaceOfKeys(6, 6, 0.25f);
        move = forward * (speed * float(IsKeyDown('A') - IsKeyDown('Z')));
        moved = true;
    }
    if (mouseState.captured && mouseState.buttons & MiddleButton && (dx != 0 || dy != 0))
    {
        move += side * (dx / 128) - up * (dy / 128);
        moved = true;
    }
    position += move * settings.moveSpeed;
    if (mouseState.captured && mouseState.buttons & RightButton)
    {
        forward = forward * RotationFromAxisAngle(up, -settings.turnSpeed * dx / 256);
        const Matrix3 nod =
            RotationFromAxisAngle(Vec3Normalise(Cross(forward, up)), settings.turnSpeed * dy / 256);
        forward = forward * nod;
        up = up * nod;
        moved = true;
    }
    return moved;
}

/// The horizon comes back to level, unless the view goes steeply up or down.
static void LevelFreeCamera()
{
    auto& [position, forward, up] = freeCamera;
    constexpr float steep = 0.9f;
    if (const float climb = std::fabs(forward.y); climb < steep)
        up = Blend(up, {0, up.y < 0 ? -1.0f : 1.0f, 0}, (1 - climb / steep) / 2);
    forward = Vec3Normalise(forward);
    up = SquareTo(up, forward);
}

void Camera::SolveFreeDebug()
{
    DebugCameraSettings& settings = cameraSettings.debug;
    if (cut)
        freeCamera = {position, forward, up};
    if (!settings.isFree)
    {
        mouseState.captured = false;
        return;
    }
    bool moved = MoveFreeCamera();
    if (settings.roll != 0)
    {
        freeCamera.up = freeCamera.up * RotationFromAxisAngle(freeCamera.forward, settings.roll);
        settings.roll.SetClamped(0);
        moved = true;
    }
    if (moved)
        LevelFreeCamera();
    if (mouseState.buttons & LeftButton && !race->bikes.empty())
        DropBike(*race->bikes[0], freeCamera.position, freeCamera.forward);
    FollowMouse();
    fov = settings.fov;
}

void Camera::SolveOrbitDebug(const FilmedBike& bike)
{
    auto& orbit = cameraSettings.debug.orbit;
    const float dx = float(mouseState.dx) / 256, dy = float(mouseState.dy) / 256;
    if (mouseState.captured && mouseState.buttons & RightButton)
    {
        orbit.rotate.SetClamped(orbit.rotate + dx);
        orbit.angle.SetClamped(orbit.angle + dy);
    }
    if (mouseState.captured && mouseState.buttons & MiddleButton)
    {
        orbit.offset.x += std::cos(orbit.rotate) * dx;
        orbit.offset.y -= dy;
        orbit.offset.z -= std::sin(orbit.rotate) * dx;
    }
    const float pace = std::pow(1.05f, PaceOfKeys(2, 2, 0.5f));
    if (IsKeyDown('A'))
        orbit.distance.SetClamped(orbit.distance / pace);
    if (IsKeyDown('Z'))
        orbit.distance.SetClamped(orbit.distance * pace);
    FollowMouse();

    const Vector3 ahead = Vec3Normalise(bike.heading);
    const Vector3 side = Vec3Normalise(Cross(orbit.followsLean ? bike.up : worldUp, ahead));
    const Vector3 above = orbit.followsLean ? Vec3Normalise(Cross(ahead, side)) : worldUp;
    const auto toWorld = [&](const Vector3& v) { return side * v.x + above * v.y + ahead * v.z; };
    const float flat = std::cos(orbit.angle);
    const Vector3 away =
        toWorld({std::sin(orbit.rotate) * flat, -std::sin(orbit.angle), std::cos(orbit.rotate) * flat}) *
        orbit.distance;
    position = bike.position + toWorld({orbit.offset.x, orbit.offset.y, orbit.offset.z}) + away;
    forward = Vec3Normalise(-away);
    up = SquareTo(worldUp, forward);
    fov = cameraSettings.debug.fov;
    freeCamera = {position, forward, up};
}
