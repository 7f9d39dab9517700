// Which shapes meet, and how.

#include "physics/CollisionMesh.h"
#include "physics/ConvexSkin.h"
#include "physics/ObjectSkin.h"
#include "physics/RiderSkin.h"
#include "physics/SkinTests.h"
#include "physics/bike/CollSkinGPBike.h"

#include <array>

using PairHandler = int (*)(cCollSkin&, cCollSkin&);

/// A test of two kinds of shape as a handler, and the same for the pair in the other order.
template <auto test>
struct Pair;
template <class A, class B, int (*test)(A&, B&)>
struct Pair<test>
{
    static int Handler(cCollSkin& a, cCollSkin& b) { return test(static_cast<A&>(a), static_cast<B&>(b)); }
    static int Swapped(cCollSkin& a, cCollSkin& b) { return Handler(b, a); }
};

// The wrapped shapes of a loose object are looked up again.

static int CollideObject(cCollSkinObject& object, cCollSkin& other)
{
    const bool isMesh = other.type == SkinType::Track || other.type == SkinType::ObjectMesh;
    return CollidePair(isMesh ? object.meshFacingSkin : object.shapeFacingSkin, other);
}
static int CollideObjects(cCollSkinObject& a, cCollSkinObject& b)
{
    return CollidePair(a.shapeFacingSkin, b.shapeFacingSkin);
}

static int CollideConvexWithMesh(const cCollSkinConvex& convex, const cCollSkinMesh& mesh)
{
    return CollideSpheresWithMesh(convex.spheres, mesh);
}
static int CollideConvex(const cCollSkinConvex& a, const cCollSkinConvex& b)
{
    return CollideSpheresWithConvex(b.spheres, a);
}

/// [first][second]. Of two movable shapes either may come first, so both orders are listed; the track and
/// other static objects always come second. Shapes without an entry pass through each other.
static constexpr auto pairTable = []
{
    std::array<std::array<PairHandler, skinTypeCount>, skinTypeCount> table{};
    const auto set = [&](SkinType a, SkinType b, PairHandler handler) { table[int(a)][int(b)] = handler; };
    using enum SkinType;

    set(Spheres, Spheres, Pair<CollideSpheres>::Handler);
    set(Spheres, Track, Pair<CollideSpheresWithMesh>::Handler);
    set(Spheres, ObjectMesh, Pair<CollideSpheresWithMesh>::Handler);
    set(ObjectMesh, Spheres, Pair<CollideSpheresWithMesh>::Swapped);
    set(Spheres, Convex, Pair<CollideSpheresWithConvex>::Handler);
    set(Convex, Spheres, Pair<CollideSpheresWithConvex>::Swapped);

    set(Bike, Bike, Pair<CollideBikes>::Handler);
    set(Bike, Track, Pair<CollideBikeWithMesh>::Handler);
    set(Bike, ObjectMesh, Pair<CollideBikeWithMesh>::Handler);
    set(ObjectMesh, Bike, Pair<CollideBikeWithMesh>::Swapped);
    set(Bike, Spheres, Pair<CollideBikeWithSpheres>::Handler);
    set(Spheres, Bike, Pair<CollideBikeWithSpheres>::Swapped);
    set(Bike, Convex, Pair<CollideBikeWithConvex>::Handler);
    set(Convex, Bike, Pair<CollideBikeWithConvex>::Swapped);

    set(Convex, Convex, Pair<CollideConvex>::Handler);
    set(Convex, ObjectMesh, Pair<CollideConvexWithMesh>::Handler);
    set(ObjectMesh, Convex, Pair<CollideConvexWithMesh>::Swapped);

    set(Object, Track, Pair<CollideObject>::Handler);
    set(Object, ObjectMesh, Pair<CollideObject>::Handler);
    set(Object, Spheres, Pair<CollideObject>::Handler);
    set(Object, Bike, Pair<CollideObject>::Handler);
    set(Bike, Object, Pair<CollideObject>::Swapped);
    set(Convex, Object, Pair<CollideObject>::Swapped);
    set(Object, Object, Pair<CollideObjects>::Handler);

    set(Rider, Track, Pair<CollideRiderWithTrack>::Handler);
    return table;
}();

int CollidePair(cCollSkin& a, cCollSkin& b)
{
    const PairHandler handler = pairTable[int(a.type)][int(b.type)];
    return handler ? handler(a, b) : 0;
}
