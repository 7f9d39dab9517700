#pragma once
// The loose objects beside the road: cones, barrels, boards. A track's ".instances" file names their types
// and places; each type brings its own mesh, parameters and spheres. They sleep until something hits them.

#include "files/AlignedStream.h"
#include "physics/ObjectSkin.h"
#include "physics/PhysicsObject.h"

#include <memory>
#include <span>
#include <string>

class Loader;

constexpr size_t maxInstances = 200;

class GPInstance : public cBody
{
public:
    explicit GPInstance(ObjectType type) : objectType(type) {}

    ObjectType GetType() const override { return objectType; }
    /// Tells the hit listeners, and kicks the object upwards when something other than its like has hit it.
    void ApplyImpulse(const Vector3& impulse, const Vector3& offset, const Contact* contact) override;

private:
    const ObjectType objectType;
};

struct InstanceType
{
    std::string name;    ///< its mesh is "instances/NAME.mesh"
    int renderState = 0; ///< extra bits for drawing it
};

struct WorldInstance
{
    WorldInstance(int type, ObjectType objectType)
        : type(type), body(objectType), skin(&body), physObj(&skin, body)
    {
    }

    int type; ///< index into InstanceTypes()
    GPInstance body;
    cCollSkinObject skin;
    BodyPhysObj physObj;
    Vector3 placedPosition;
    Matrix3 placedOrientation;
    bool wasAwake = true; ///< when SettleWorldInstances looked last
};

/// Makes the objects of the current track: those of the file that "instances/filename" names, or, when it is
/// empty, of "tracks/TRACK/TRACK.instances". The world must be new and have its track.
/// False for a broken file.
bool LoadTrackInstances(const char* trackName);
/// Reads one type with its objects, and adds them to the world. False when the file is broken.
bool LoadInstanceType(Loader& loader);
/// Puts every object back in its place, asleep.
void ResetWorldInstances();
/// At the end of a tick: all are as if a keyframe had just been written, so that writing one changes nothing.
void SettleWorldInstances();

std::span<const InstanceType> InstanceTypes();
std::span<const std::unique_ptr<WorldInstance>> WorldInstances();

/// One object's part of a replay keyframe. Writing also brings the live object into the state
/// that reading gives.
void WriteInstanceState(AlignedStream& stream, WorldInstance& instance);
void ReadInstanceState(AlignedStream& stream, WorldInstance& instance);

/// Hears of every hit on a loose object until the next track's objects are loaded. `contact` may be null.
struct HitListener
{
    void (*hit)(void* context, const Contact* contact);
    void* context;
};
void AddHitListener(const HitListener& listener);
