#include "physics/ObjectSkin.h"

void cCollSkinObject::Setup(const Vector3& position, const Matrix3& rotation)
{
    meshFacingSkin.Setup(position, rotation);
    shapeFacingSkin.Setup(position, rotation);
    UniteBounds();
}

void cCollSkinObject::Place(const Vector3& position, const Matrix3& rotation)
{
    meshFacingSkin.Place(position, rotation);
    shapeFacingSkin.Place(position, rotation);
    UniteBounds();
}

void cCollSkinObject::PlaceSwept(const Vector3& position, const Matrix3& rotation)
{
    meshFacingSkin.PlaceSwept(position, rotation);
    shapeFacingSkin.PlaceSwept(position, rotation);
    UniteBounds();
}

void cCollSkinObject::Translate(const Vector3& offset)
{
    meshFacingSkin.Translate(offset);
    shapeFacingSkin.Translate(offset);
    UniteBounds();
}

void cCollSkinObject::UniteBounds()
{
    bounds = meshFacingSkin.bounds;
    bounds.Add(shapeFacingSkin.bounds);
}
