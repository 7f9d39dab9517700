#pragma once
// The shape of a loose object beside the road: one set of spheres for the ground, so that it lies well, and
// another for bikes and other objects, so that it is hit well.

#include "physics/SphereSkin.h"

class cCollSkinObject : public cCollSkin
{
public:
    explicit cCollSkinObject(cBody* body)
        : cCollSkin(SkinType::Object), meshFacingSkin(body), shapeFacingSkin(body)
    {
    }

    void Setup(const Vector3& position, const Matrix3& rotation) override;
    void Place(const Vector3& position, const Matrix3& rotation) override;
    void PlaceSwept(const Vector3& position, const Matrix3& rotation) override;
    void Translate(const Vector3& offset) override;

    cCollSkinSphere meshFacingSkin;  ///< from the type's ".world" file
    cCollSkinSphere shapeFacingSkin; ///< from its ".notworld" file

private:
    void UniteBounds();
};
