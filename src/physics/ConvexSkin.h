#pragma once
// A convex solid between planes, for box-like objects.

#include "physics/SphereSkin.h"

/// Planes against spheres, and spheres of its own against triangles.
class cCollSkinConvex : public cCollSkin
{
public:
    explicit cCollSkinConvex(cBody* body) : cCollSkin(SkinType::Convex), spheres(body) {}

    /// In the body's frame, normals outwards. Setup must follow.
    void SetPlanes(std::span<const Plane> planes);
    std::span<const Plane> CurrentPlanes() const { return currentPlanes; }

    void Setup(const Vector3& position, const Matrix3& rotation) override;
    void Place(const Vector3& position, const Matrix3& rotation) override;
    void PlaceSwept(const Vector3& position, const Matrix3& rotation) override;
    void Translate(const Vector3& offset) override;

    cCollSkinSphere spheres; ///< fill the solid; the bounds are theirs

private:
    void MovePlanes(const Vector3& position, const Matrix3& rotation);

    std::vector<Plane> localPlanes, currentPlanes;
};
