#include "physics/bike/CollSkinGPBike.h"

#include "physics/CollisionMesh.h"
#include "physics/SkinTests.h"
#include "physics/Surfaces.h"
#include "physics/bike/GPBike.h"

#include <cmath>

CollSkinGPBike::CollSkinGPBike(GPBike& bike)
    : cCollSkin(SkinType::Bike),
      bike(bike),
      bodySpheres(&bike),
      wheelSpheres{cCollSkinSphere(&bike), cCollSkinSphere(&bike)}
{
}

CollSkinGPBike::Pose CollSkinGPBike::PoseAt(const Vector3& position, const Matrix3& rotation) const
{
    const auto centre = [&](const GPBikeWheel& wheel)
    { return position + wheel.mount + wheel.worldAxis * wheel.travel; };
    return {position, rotation, {centre(bike.wheels[0]), centre(bike.wheels[1])}};
}

void CollSkinGPBike::UpdateBounds()
{
    wheelBox = {};
    for (int i = 0; i < 2; ++i)
        wheelBox.Add(current.wheelCentres[i], bike.wheels[i].radius);
    bounds = bodySpheres.bounds;
    bounds.Add(wheelBox);
}

void CollSkinGPBike::Setup(const Vector3& position, const Matrix3& rotation)
{
    current = previous = PoseAt(position, rotation);
    bodySpheres.Setup(position, rotation);
    for (int i = 0; i < 2; ++i)
    {
        const Sphere tyre{{}, bike.wheels[i].radius};
        wheelSpheres[i].SetSpheres({&tyre, 1});
        wheelSpheres[i].Setup(current.wheelCentres[i], rotation);
    }
    UpdateBounds();
}

void CollSkinGPBike::Place(const Vector3& position, const Matrix3& rotation)
{
    previous = current;
    current = PoseAt(position, rotation);
    bodySpheres.Place(position, rotation);
    for (int i = 0; i < 2; ++i)
        wheelSpheres[i].Place(current.wheelCentres[i], rotation);
    UpdateBounds();
}

void CollSkinGPBike::PlaceSwept(const Vector3& position, const Matrix3& rotation)
{
    current = PoseAt(position, rotation);
    bodySpheres.PlaceSwept(position, rotation);
    for (int i = 0; i < 2; ++i)
        wheelSpheres[i].PlaceSwept(current.wheelCentres[i], rotation);
    UpdateBounds();
}

void CollSkinGPBike::Translate(const Vector3& offset)
{
    bodySpheres.Translate(offset);
    for (int i = 0; i < 2; ++i)
    {
        current.wheelCentres[i] += offset;
        wheelSpheres[i].Translate(offset);
    }
    bounds.Translate(offset);
    wheelBox.Translate(offset);
}

void CollSkinGPBike::Sweep()
{
    const auto sweep = [this](cCollSkinSphere& spheres, const Vector3& from, const Vector3& to)
    {
        spheres.PlaceSwept(from, previous.rotation);
        spheres.Place(to, current.rotation);
    };
    sweep(bodySpheres, previous.position, current.position);
    for (int i = 0; i < 2; ++i)
        sweep(wheelSpheres[i], previous.wheelCentres[i], current.wheelCentres[i]);
    UpdateBounds();
}

CollSkinGPBikeState CollSkinGPBike::SaveState()
{
    const Quaternion turn = MatrixToQuaternion(previous.rotation);
    previous.rotation = QuaternionToMatrix3(turn);
    Sweep();
    return {previous.wheelCentres, turn, bounds, previous.position};
}

bool CollSkinGPBike::LoadState(const CollSkinGPBikeState& state)
{
    const auto& [centres, turn, box, position] = state;
    const Vector3 sum = centres[0] + centres[1] + position;
    const float length = turn.x * turn.x + turn.y * turn.y + turn.z * turn.z + turn.w * turn.w;
    if (!std::isfinite(sum.x + sum.y + sum.z) || !(length > 0.5f && length < 2))
        return false;
    current = PoseAt(bike.position, bike.rotation);
    previous = {position, QuaternionToMatrix3(turn), centres};
    Sweep();
    return true;
}

int CollideBikes(const CollSkinGPBike& a, const CollSkinGPBike& b)
{
    int made = CollideSpheres(a.bodySpheres, b.bodySpheres);
    for (int i = 0; i < 2; ++i)
    {
        made += CollideSpheres(a.wheelSpheres[i], b.bodySpheres);
        made += CollideSpheres(b.wheelSpheres[i], a.bodySpheres);
        made += CollideSpheres(a.wheelSpheres[i], b.wheelSpheres[i]);
        made += CollideSpheres(a.wheelSpheres[i], b.wheelSpheres[1 - i]);
    }
    return made;
}

int CollideBikeWithSpheres(const CollSkinGPBike& bike, const cCollSkinSphere& spheres)
{
    return CollideSpheres(bike.bodySpheres, spheres) + CollideSpheres(bike.wheelSpheres[0], spheres) +
           CollideSpheres(bike.wheelSpheres[1], spheres);
}

int CollideBikeWithConvex(const CollSkinGPBike& bike, const cCollSkinConvex& convex)
{
    return CollideSpheresWithConvex(bike.wheelSpheres[1], convex) +
           CollideSpheresWithConvex(bike.wheelSpheres[0], convex) +
           CollideSpheresWithConvex(bike.bodySpheres, convex);
}

static int CollideWheels(const CollSkinGPBike& skin, const MeshTriangle& triangle)
{
    int made = 0;
    for (int i = 0; i < 2; ++i)
    {
        GPBikeWheel& wheel = skin.bike.wheels[i];
        const Vector3& hub = skin.current.wheelCentres[i];
        const float halfWidth = wheel.width * 0.5f;
        SphereHit hit;
        Vector3 touching;
        if (!SweptDiscTriangle(triangle, skin.previous.wheelCentres[i], hub, skin.current.rotation.row[0],
                               wheel.radius - halfWidth, halfWidth, hit, touching))
            continue;
        SkinContact* contact = AllocateSkinContact(wheel, skin.bike);
        if (!contact)
            continue;
        contact->offset = hub + touching - skin.bike.position;
        contact->plane = hit.plane;
        contact->onEdge = hit.plane.normal != triangle.Normal(0);
        contact->depth = hit.depth;
        contact->depthAtStart = hit.depthAtStart;
        contact->material = triangle.material;
        contact->bump = triangle.bump;
        contact->friction = materialTable[triangle.material].friction;
        LinkSkinContact(*contact);
        ++made;
    }
    return made;
}

static int CollideBody(const CollSkinGPBike& skin, const MeshTriangle& triangle)
{
    const auto current = skin.bodySpheres.CurrentSpheres(), previous = skin.bodySpheres.PreviousSpheres();
    int made = 0;
    for (size_t i = 0; i < current.size(); ++i)
    {
        SphereHit hit;
        if (!SweptSphereTriangle(triangle, previous[i].centre, current[i].centre, current[i].radius, hit))
            continue;
        Contact* contact = MakeGroundContact(skin.bodySpheres, current[i], triangle, hit);
        if (!contact)
            continue;
        // A rider who scrapes the ground in a corner is not stopped by it.
        if (!skin.bike.crashed && std::fabs(hit.plane.normal.y) >= 0.5f)
            contact->friction = 0;
        LinkContact(*contact);
        ++made;
    }
    return made;
}

int CollideBikeWithMesh(const CollSkinGPBike& bike, const cCollSkinMesh& mesh)
{
    int made = 0;
    mesh.VisitLeaves(bike.bounds, bike.groundAround,
                     [&](const MeshTriangle& triangle)
                     {
                         if (triangle.box.Overlaps(bike.wheelBox))
                             made += CollideWheels(bike, triangle);
                         if (triangle.box.Overlaps(bike.bodySpheres.bounds) &&
                             !triangle.IsClearOf(bike.bodySpheres.bounds))
                             made += CollideBody(bike, triangle);
                     });
    return made;
}
