#pragma once
// Rigid bodies that fall, touch and slide, and the motorcycle that is built on them.
//
// The race makes a new world for every track, lets each game object join it as a `PhysObj`, and steps it
// once a tick. Every tick is two equal sub-steps, and each of them first finds all contacts, then collects
// the forces on every body, then moves them all.
//
//     cBody        what moves: mass, momentum, rest       Body.h
//     cCollSkin    its shape                              CollisionSkin.h, SphereSkin.h, CollisionMesh.h
//     Contact      where two shapes touch                 Contacts.h
//     PhysObj      a game object's place in the world     PhysicsObject.h
//     cVehicle     a body with an engine and a gearbox    Vehicle.h, Gearbox.h, Wheel.h
//     GPBike       the motorcycle                         BikePhysics.h first
//
// Rules of the house:
// - Same inputs, same bits: replays and ghosts hold only what the riders did. So no clock, no address and no
//   hash decides anything here, lists keep the order in which objects joined, and every sum has one order.
// - Nothing is allocated during a step.
// - Metres, seconds, radians; a body's rotation has its side, up and forward axes as rows.
// - Which shapes meet, and how, is listed in one table: PairTable.cpp.
// - The physics knows no race. What it must know about one is in RaceConditions.h, and what the race must
//   hear goes through listeners.

#include "core/Maths.h"

#include <array>

class PhysObj;
class cCollSkinMesh;

constexpr Vector3 gravity{0, -25, 0}; ///< metres per second squared

/// Objects in the order in which they joined. A full list refuses, and says so in the log.
template <int Capacity>
class ObjectList
{
public:
    bool Add(PhysObj& object);
    void Clear() { count = 0; }
    int Count() const { return count; }
    PhysObj* const* begin() const { return objects.data(); }
    PhysObj* const* end() const { return objects.data() + count; }

private:
    std::array<PhysObj*, Capacity> objects{};
    int count = 0;
};

/// 200 loose objects, 20 bikes and 20 riders.
constexpr int maxMovableObjects = 240;

struct PhysicsWorld
{
    ObjectList<maxMovableObjects> movableObjects; ///< meet each other and the static objects
    ObjectList<4> secondaryObjects; ///< ghosts: they meet only each other and the static objects
    ObjectList<10> staticObjects;   ///< the track first, then what stands on it for good
    cCollSkinMesh* track = nullptr; ///< what ground queries ask; set by SetTrackCollision
};
extern PhysicsWorld physicsWorld;

/// Empties the world and copies the surface values that the settings hold now. It owns no object: the
/// race keeps them alive until the next call.
void InitPhysicsWorld();
/// Makes the mesh the ground of the world: its first static object. To be called before others are added.
void SetTrackCollision(cCollSkinMesh& mesh);
/// Advances the world by one tick of dt seconds, in two sub-steps.
void StepPhysicsWorld(float dt);
