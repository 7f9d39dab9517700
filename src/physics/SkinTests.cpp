#include "physics/SkinTests.h"

#include "physics/Body.h"
#include "physics/CollisionMesh.h"
#include "physics/ConvexSkin.h"
#include "physics/RiderSkin.h"
#include "physics/SphereSkin.h"
#include "physics/Surfaces.h"

#include <cmath>

static Vector3 Horizontal(const Vector3& v)
{
    return {v.x, 0, v.z};
}

namespace
{
/// Where two spheres touch. Offsets lie at the height of the bodies' centres:
/// hits turn them, but never tip them over.
struct SphereTouch
{
    Vector3 offset, otherOffset; ///< from the bodies' positions
    Vector3 normal;              ///< from the second towards the first
    float depth, depthAtStart;
};

/// One sphere's path through the sub-step.
struct Sweep
{
    Vector3 previous, current;
    float radius;
    Vector3 bodyPosition;
};
}

static bool TouchSpheres(const Sweep& a, const Sweep& b, SphereTouch& touch)
{
    const Vector3 before = b.previous - a.previous;
    const Vector3 now = b.current - a.current;
    const Vector3 movement = now - before;
    const float reach = a.radius + b.radius;
    const float squareReach = reach * reach;
    const float squareBefore = Dot(before, before);
    const float squareMovement = Dot(movement, movement);
    const Vector3 offsetA = a.current - a.bodyPosition, offsetB = b.current - b.bodyPosition;

    if (squareBefore >= squareReach)
    {
        // They were apart: the first moment at which they touch, if it is in this sub-step.
        if (squareMovement < 0.000001f)
            return false;
        const float half = Dot(movement, before);
        const float discriminant = half * half - squareMovement * (squareBefore - squareReach);
        if (discriminant < 0)
            return false;
        const float time = (-half - std::sqrt(discriminant)) / squareMovement;
        if (time < 0 || time > 1)
            return false;
        const Vector3 apart = before + movement * time;
        touch.offset = Horizontal(offsetA + apart * (a.radius / reach));
        touch.otherOffset = Horizontal(offsetB - apart * (b.radius / reach));
        touch.normal = Vec3Normalise(touch.otherOffset);
        const float approach = Dot(touch.normal, movement);
        touch.depth = approach * (1 - time);
        touch.depthAtStart = -approach * time;
        return true;
    }

    const float squareNow = Dot(now, now);
    if (squareNow <= 0.000001f || squareNow >= squareReach)
        return false;
    const float distance = std::sqrt(squareNow);
    const Vector3 direction = now * (1 / distance);
    touch.offset = Horizontal(offsetA + direction * a.radius);
    touch.otherOffset = Horizontal(offsetB - direction * b.radius);
    touch.normal = -direction;
    touch.depth = reach - distance;
    touch.depthAtStart = reach - std::sqrt(squareBefore);
    return true;
}

static Sweep SweepOf(const cCollSkinSphere& skin, size_t i)
{
    return {skin.PreviousSpheres()[i].centre, skin.CurrentSpheres()[i].centre,
            skin.CurrentSpheres()[i].radius, skin.body->position};
}

int CollideSpheres(const cCollSkinSphere& a, const cCollSkinSphere& b)
{
    if (!a.bounds.Overlaps(b.bounds))
        return 0;
    int made = 0;
    for (size_t i = 0; i < a.CurrentSpheres().size(); ++i)
        for (size_t j = 0; j < b.CurrentSpheres().size(); ++j)
        {
            SphereTouch touch;
            if (!TouchSpheres(SweepOf(a, i), SweepOf(b, j), touch))
                continue;
            Contact* contact = AllocateContact(*a.body, b.body);
            if (!contact)
                return made;
            contact->offset = touch.offset;
            contact->otherOffset = touch.otherOffset;
            contact->normal = touch.normal;
            contact->depth = touch.depth;
            contact->depthAtStart = touch.depthAtStart;
            contact->friction = a.body->contactFriction * b.body->contactFriction;
            contact->restitution = a.body->contactRestitution * b.body->contactRestitution;
            LinkContact(*contact);
            ++made;
        }
    return made;
}

Contact* MakeGroundContact(const cCollSkinSphere& skin, const Sphere& sphere, const MeshTriangle& triangle,
                           const SphereHit& hit)
{
    cBody& body = *skin.body;
    Contact* contact = AllocateContact(body);
    if (!contact)
        return nullptr;
    const SurfaceMaterial& material = materialTable[triangle.material];
    const Vector3 point = sphere.centre - hit.plane.normal * sphere.radius;
    contact->offset = point - body.position;
    contact->normal = hit.plane.normal;
    contact->depth = hit.depth;
    contact->gap = std::max(Dot(hit.plane.normal, point) + hit.plane.distance, 0.0f);
    contact->depthAtStart = hit.depthAtStart;
    contact->material = triangle.material;
    contact->friction = material.friction * body.contactFriction;
    contact->restitution = material.hardness * body.contactRestitution;
    return contact;
}

/// Calls touch(sphere, triangle, hit) for every triangle that a sphere of the skin meets on its way.
template <class Touch>
static void SweepSpheres(const cCollSkinSphere& skin, const cCollSkinMesh& mesh, Touch&& touch)
{
    const auto current = skin.CurrentSpheres(), previous = skin.PreviousSpheres();
    mesh.VisitLeaves(skin.bounds,
                     [&](const MeshTriangle& triangle)
                     {
                         if (!skin.bounds.Overlaps(triangle.box))
                             return;
                         SphereHit hit;
                         for (size_t i = 0; i < current.size(); ++i)
                             if (SweptSphereTriangle(triangle, previous[i].centre, current[i].centre,
                                                     current[i].radius, hit))
                                 touch(current[i], triangle, hit);
                     });
}

int CollideSpheresWithMesh(const cCollSkinSphere& skin, const cCollSkinMesh& mesh)
{
    int made = 0;
    SweepSpheres(skin, mesh,
                 [&](const Sphere& sphere, const MeshTriangle& triangle, const SphereHit& hit)
                 {
                     if (Contact* contact = MakeGroundContact(skin, sphere, triangle, hit))
                     {
                         LinkContact(*contact);
                         ++made;
                     }
                 });
    return made;
}

int CollideRiderWithTrack(CollSkinGPRider& rider, const cCollSkinMesh& track)
{
    if (rider.body->HasCrashed())
        SweepSpheres(rider, track,
                     [&](const Sphere& sphere, const MeshTriangle& triangle, const SphereHit& hit)
                     {
                         const Vector3& normal = hit.plane.normal;
                         rider.AddContact(
                             {triangle.material, hit.depth, normal, sphere.centre - normal * sphere.radius});
                     });
    return 0;
}

int CollideSpheresWithConvex(const cCollSkinSphere& skin, const cCollSkinConvex& convex)
{
    cBody &body = *skin.body, &other = *convex.spheres.body;
    int made = 0;
    for (const Sphere& sphere : skin.CurrentSpheres())
    {
        // The sphere leaves by the plane that it is nearest to.
        const Plane* nearest = nullptr;
        float distance = -9e30f;
        for (const Plane& plane : convex.CurrentPlanes())
            if (const float d = Dot(plane.normal, sphere.centre) + plane.distance; d > distance)
            {
                distance = d;
                nearest = &plane;
            }
        if (!nearest || distance > sphere.radius)
            continue;
        Contact* contact = AllocateContact(body, &other);
        if (!contact)
            break;
        const Vector3 point = sphere.centre - nearest->normal * sphere.radius;
        contact->offset = point - body.position;
        contact->otherOffset = point - other.position;
        contact->normal = nearest->normal;
        contact->depth = contact->depthAtStart = sphere.radius - distance;
        contact->restitution = std::max(body.contactRestitution, other.contactRestitution);
        LinkContact(*contact);
        ++made;
    }
    return made;
}
