#include "physics/SphereSkin.h"

#include "files/Channels.h"

#include <cmath>

void cCollSkinSphere::SetSpheres(std::span<const Sphere> spheres)
{
    localSpheres.assign(spheres.begin(), spheres.end());
    currentSpheres = previousSpheres = localSpheres;
}

/// Puts the spheres of a body's frame into the world, and returns their box there.
static Bounds MoveSpheres(std::span<const Sphere> local, const Vector3& position, const Matrix3& rotation,
                          std::span<Sphere> moved)
{
    Bounds box;
    for (size_t i = 0; i < local.size(); ++i)
    {
        moved[i] = {local[i].centre * rotation + position, local[i].radius};
        box.Add(moved[i].centre, moved[i].radius);
    }
    return box;
}

void cCollSkinSphere::Setup(const Vector3& position, const Matrix3& rotation)
{
    currentBox = MoveSpheres(localSpheres, position, rotation, currentSpheres);
    pose = {position, position, rotation, rotation};
    previousSpheres = currentSpheres;
    bounds = previousBox = currentBox;
}

void cCollSkinSphere::Place(const Vector3& position, const Matrix3& rotation)
{
    pose.previousPosition = pose.currentPosition;
    pose.previousRotation = pose.currentRotation;
    previousSpheres.swap(currentSpheres);
    previousBox = currentBox;
    PlaceSwept(position, rotation);
}

void cCollSkinSphere::PlaceSwept(const Vector3& position, const Matrix3& rotation)
{
    pose.currentPosition = position;
    pose.currentRotation = rotation;
    currentBox = MoveSpheres(localSpheres, position, rotation, currentSpheres);
    bounds = previousBox;
    bounds.Add(currentBox);
}

void cCollSkinSphere::SweepFrom(const Vector3& position, const Matrix3& rotation)
{
    pose.previousPosition = position;
    pose.previousRotation = rotation;
    previousBox = MoveSpheres(localSpheres, position, rotation, previousSpheres);
    bounds = previousBox;
    bounds.Add(currentBox);
}

void cCollSkinSphere::Translate(const Vector3& offset)
{
    for (Sphere& sphere : currentSpheres)
        sphere.centre += offset;
    currentBox.Translate(offset);
    bounds = previousBox;
    bounds.Add(currentBox);
}

size_t ReadSphereCount(Loader& loader, size_t recordSize)
{
    const uint32_t count = loader.ReadU32();
    if (size_t(std::max(loader.BytesLeft(), 0)) / recordSize >= count)
        return count;
    loader.Fail();
    return 0;
}

Sphere ReadSphere(Loader& loader)
{
    Sphere sphere;
    loader.Read(&sphere, sizeof sphere);
    constexpr float limit = 100; // metres; no shape that follows a body is larger
    const auto& [centre, radius] = sphere;
    if (!(std::fabs(centre.x) < limit && std::fabs(centre.y) < limit && std::fabs(centre.z) < limit &&
          radius >= 0 && radius < limit))
        loader.Fail();
    return sphere;
}

std::vector<Sphere> LoadSpheres(std::string_view path)
{
    Loader loader(path);
    std::vector<Sphere> spheres(ReadSphereCount(loader, sizeof(Sphere)));
    for (Sphere& sphere : spheres)
        sphere = ReadSphere(loader);
    if (loader.Error() != ChannelError::None)
        spheres.clear();
    return spheres;
}
