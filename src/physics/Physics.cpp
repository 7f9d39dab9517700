#include "physics/Physics.h"

#include "core/Log.h"
#include "core/TweakVariables.h"
#include "physics/CollisionMesh.h"
#include "physics/Contacts.h"
#include "physics/PhysicsObject.h"
#include "physics/RaceConditions.h"
#include "physics/Surfaces.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <span>

PhysicsWorld physicsWorld;
RaceConditions raceConditions;

static FloatTweakVariable turboAmount{"cheats/turbo_amount", 1.333f, -5, 5};

/// The track as an object of the world.
static PhysObj trackObject{nullptr};

template <int Capacity>
bool ObjectList<Capacity>::Add(PhysObj& object)
{
    if (count == Capacity)
    {
        LogPrintf("The physics world has no room for more than %d objects of a kind\n", Capacity);
        return false;
    }
    objects[count++] = &object;
    return true;
}
template class ObjectList<maxMovableObjects>;
template class ObjectList<10>;
template class ObjectList<4>;

void InitPhysicsWorld()
{
    physicsWorld = {};
    ResetContacts();
    FillSurfaceTables();
}

void SetTrackCollision(cCollSkinMesh& mesh)
{
    physicsWorld.track = &mesh;
    trackObject.skin = &mesh;
    physicsWorld.staticObjects.Add(trackObject);
}

using Objects = std::span<PhysObj* const>;

/// A number that sorts as the float does, whatever its bits: a broken position must not break the sort.
static uint32_t SortableBits(float value)
{
    const uint32_t bits = std::bit_cast<uint32_t>(value + 0.0f); // never -0
    return bits & 0x80000000 ? ~bits : bits | 0x80000000;
}

/// The objects that others can touch, by the upper end of their boxes along x. Equal ones keep their order.
static Objects SortAlongX(Objects objects, std::span<PhysObj*> sorted)
{
    std::array<uint64_t, maxMovableObjects> keys;
    int count = 0;
    for (size_t i = 0; i < objects.size(); ++i)
        if (objects[i]->IsSimulated() && objects[i]->IsValid())
            keys[count++] = uint64_t(SortableBits(objects[i]->skin->bounds.max.x)) << 32 | i;
    std::sort(keys.begin(), keys.begin() + count);
    for (int i = 0; i < count; ++i)
        sorted[i] = objects[uint32_t(keys[i])];
    return sorted.first(count);
}

static void CollideWithStaticObjects(PhysObj& object)
{
    for (PhysObj* other : physicsWorld.staticObjects)
        if (other->IsSimulated() && other->IsValid())
            CollidePair(*object.skin, *other->skin);
}

/// Looks back along x until everything ends before the object begins; those further on will look back at it.
static void CollideWithEarlier(PhysObj& object, Objects earlier)
{
    const Bounds& bounds = object.skin->bounds;
    for (size_t i = earlier.size(); i-- > 0;)
    {
        PhysObj& other = *earlier[i];
        if (bounds.min.x > other.skin->bounds.max.x)
            return;
        if (bounds.Overlaps(other.skin->bounds) && other.CollidesWithMovables())
            CollidePair(*object.skin, *other.skin);
    }
}

static void FindContacts(Objects objects)
{
    for (PhysObj* object : objects)
        if (object->IsSimulated())
            object->BeginStep();

    std::array<PhysObj*, maxMovableObjects> buffer, awake;
    size_t awakeCount = 0;
    const Objects sorted = SortAlongX(objects, buffer);
    for (size_t i = 0; i < sorted.size(); ++i)
    {
        PhysObj& object = *sorted[i];
        const bool isAwake = object.IsEnabled();
        if (isAwake)
            CollideWithStaticObjects(object);
        // Two that sleep have nothing to tell each other.
        if (!raceConditions.noCollisions && object.CollidesWithMovables())
            CollideWithEarlier(object, isAwake ? sorted.first(i) : Objects(awake).first(awakeCount));
        if (isAwake)
            awake[awakeCount++] = &object;
    }
}

/// One object after the other goes through all three: the second of two that touch then sees what the first
/// has already solved.
static void CollectForces(Objects objects, float h)
{
    for (PhysObj* object : objects)
    {
        if (!object->IsSimulated())
            continue;
        object->ProcessContacts(h);
        object->ApplyForces(h);
        object->ResolveCollisions(h);
    }
}

static void Move(Objects objects, float h)
{
    for (PhysObj* object : objects)
    {
        if (!object->IsSimulated())
            continue;
        object->Integrate(h);
        object->UpdateSkin(h);
        object->EndStep(h);
    }
}

void StepPhysicsWorld(float dt)
{
    const Objects movable{physicsWorld.movableObjects.begin(), physicsWorld.movableObjects.end()};
    const Objects secondary{physicsWorld.secondaryObjects.begin(), physicsWorld.secondaryObjects.end()};
    const float h = dt * 0.5f * (raceConditions.turbo && turboAmount != 0 ? turboAmount : 1.0f);
    for (int subStep = 0; subStep < 2; ++subStep)
    {
        ResetContacts();
        for (PhysObj* object : physicsWorld.staticObjects)
            object->BeginStep();
        FindContacts(movable);
        FindContacts(secondary);
        CollectForces(movable, h);
        CollectForces(secondary, h);
        Move(movable, h);
        Move(secondary, h);
    }
}
