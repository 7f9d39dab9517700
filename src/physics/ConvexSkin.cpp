#include "physics/ConvexSkin.h"

void cCollSkinConvex::SetPlanes(std::span<const Plane> planes)
{
    localPlanes.assign(planes.begin(), planes.end());
    currentPlanes = localPlanes;
}

void cCollSkinConvex::MovePlanes(const Vector3& position, const Matrix3& rotation)
{
    for (size_t i = 0; i < localPlanes.size(); ++i)
    {
        const Vector3 normal = localPlanes[i].normal * rotation;
        currentPlanes[i] = {normal, localPlanes[i].distance - Dot(normal, position)};
    }
    bounds = spheres.bounds;
}

void cCollSkinConvex::Setup(const Vector3& position, const Matrix3& rotation)
{
    spheres.Setup(position, rotation);
    MovePlanes(position, rotation);
}

void cCollSkinConvex::Place(const Vector3& position, const Matrix3& rotation)
{
    spheres.Place(position, rotation);
    MovePlanes(position, rotation);
}

void cCollSkinConvex::PlaceSwept(const Vector3& position, const Matrix3& rotation)
{
    spheres.PlaceSwept(position, rotation);
    MovePlanes(position, rotation);
}

void cCollSkinConvex::Translate(const Vector3& offset)
{
    spheres.Translate(offset);
    for (Plane& plane : currentPlanes)
        plane.distance -= Dot(plane.normal, offset);
    bounds = spheres.bounds;
}
