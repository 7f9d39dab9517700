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
    }
    UpdateBounds();
}

void CollSkinGPBike::Place(const Vector3& position, const Matrix3& rotation)
{
    previous = current;
    current = PoseAt(position, rotation);
    bodySpheres.Place(position, rotation);
    UpdateBounds();
}

void CollSkinGPBike::PlaceSwept(const Vector3& position, const Matrix3& rotation)
{
    current = PoseAt(position, rotation);
    bodySpheres.PlaceSwept(position, rotation);
    UpdateBounds();
}

void CollSkinGPBike::Translate(const Vector3& offset)
{
    bodySpheres.Translate(offset);
    for (Vector3& centre : current.wheelCentres)
        centre += offset;
    bounds.Translate(offset);
    wheelBox.Translate(offset);
}

const std::array<cCollSkinSphere, 2>& CollSkinGPBike::WheelSpheres() const
{
    for (int i = 0; i < 2; ++i)
    {
        wheelSpheres[i].Setup(previous.wheelCentres[i], previous.rotation);
        wheelSpheres[i].Place(current.wheelCentres[i], current.rotation);
    }
    return wheelSpheres;
}

CollSkinGPBikeState CollSkinGPBike::SaveState()
{
    const Quaternion turn = MatrixToQuaternion(previous.rotation);
    previous.rotation = QuaternionToMatrix3(turn);
    bodySpheres.SweepFrom(previous.position, previous.rotation);
    UpdateBounds();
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
    bodySpheres.PlaceSwept(current.position, current.rotation);
    bodySpheres.SweepFrom(previous.position, previous.rotation);
    UpdateBounds();
    return true;
}

int CollideBikes(const CollSkinGPBike& a, const CollSkinGPBike& b)
{
    const auto &wheelsOfA = a.WheelSpheres(), &wheelsOfB = b.WheelSpheres();
    int made = CollideSpheres(a.bodySpheres, b.bodySpheres);
    for (int i = 0; i < 2; ++i)
    {
        made += CollideSpheres(wheelsOfA[i], b.bodySpheres);
        made += CollideSpheres(wheelsOfB[i], a.bodySpheres);
        made += CollideSpheres(wheelsOfA[i], wheelsOfB[i]);
        made += CollideSpheres(wheelsOfA[i], wheelsOfB[1 - i]);
    }
    return made;
}

int CollideBikeWithSpheres(const CollSkinGPBike& bike, const cCollSkinSphere& spheres)
{
    const auto& [front, rear] = bike.WheelSpheres();
    return CollideSpheres(bike.bodySpheres, spheres) + CollideSpheres(front, spheres) +
           CollideSpheres(rear, spheres);
}

int CollideBikeWithConvex(const CollSkinGPBike& bike, const cCollSkinConvex& convex)
{
    const auto& [front, rear] = bike.WheelSpheres();
    return CollideSpheresWithConvex(rear, convex) + CollideSpheresWithConvex(front, convex) +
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
    mesh.VisitSurroundings(bike.bounds, bike.bike.linearVelocity, bike.groundAround,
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
