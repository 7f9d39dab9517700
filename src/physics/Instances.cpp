#include "physics/Instances.h"

#include "core/Log.h"
#include "files/Channels.h"
#include "files/DataFiles.h"
#include "physics/CollisionMesh.h"
#include "physics/InstanceTweaks.h"
#include "physics/Physics.h"

#include <algorithm>
#include <cctype>

constexpr size_t maxHitListeners = 10;
constexpr const char* noInstances = "(no instances thanks very much)";

static constexpr const char* typeNames[] = {"plop",   "body",    "bike",       "cone", "barrel",
                                            "aboard", "cmarker", "checkpoint", "jump", "invalid"};
const EnumNames objectTypeNames = typeNames;
InstanceTweaks instanceTweaks;

static std::vector<InstanceType> instanceTypes;
static std::vector<std::unique_ptr<WorldInstance>> instances;
static std::vector<HitListener> hitListeners;

std::span<const InstanceType> InstanceTypes()
{
    return instanceTypes;
}

std::span<const std::unique_ptr<WorldInstance>> WorldInstances()
{
    return instances;
}

void AddHitListener(const HitListener& listener)
{
    if (hitListeners.size() < maxHitListeners)
        hitListeners.push_back(listener);
    else
        LogPrintf("No more than %d listeners hear of hits on loose objects\n", maxHitListeners);
}

void GPInstance::ApplyImpulse(const Vector3& impulse, const Vector3& offset, const Contact* contact)
{
    if (inverseMass == 0)
        return;
    cBody::ApplyImpulse(impulse, offset, contact);
    for (const HitListener& listener : hitListeners)
        listener.hit(listener.context, contact);
    SetMomenta(linearMomentum, angularMomentum * instanceTweaks.spinDamping);

    const cBody* other = contact ? contact->body == this ? contact->otherBody : contact->body : nullptr;
    const float strength = Vec3Length(impulse);
    if (!other || IsPlacedObject(other->GetType()) || strength == 0)
        return;
    const float kick = std::min<float>(strength * instanceTweaks.upForce, instanceTweaks.upForceClamp);
    force += impulse + Vector3{0, kick, 0};
}

static void PutBack(WorldInstance& instance)
{
    instance.body.Teleport(instance.placedPosition, instance.placedOrientation);
    instance.skin.Setup(instance.placedPosition, instance.placedOrientation);
    instance.body.restState = RestState::Asleep;
}

void ResetWorldInstances()
{
    for (const auto& instance : instances)
    {
        PutBack(*instance);
        instance->wasAwake = true;
    }
}

// Loading

namespace
{
/// What all objects of a type have in common while they are made.
struct TypeDesc
{
    BodyDesc body;
    std::vector<Sphere> worldSpheres, notworldSpheres;
    float lowest = 0; ///< of the spheres that meet the ground, below the object's origin
};

struct InstanceRecord
{
    Vector3 position, zAxis, yAxis;
};
}

/// Reads the type's parameter file into the settings and its sphere files.
static TypeDesc LoadTypeDesc(const std::string& name)
{
    InstanceTweaks& tweaks = instanceTweaks;
    for (FloatTweakVariable* size : {&tweaks.cuboidX, &tweaks.cuboidY, &tweaks.cuboidZ})
        size->SetClamped(1);
    tweaks.renderState.SetClamped(0);
    LoadTweakFile("instances/" + name + ".params");

    TypeDesc desc;
    desc.body.mass = tweaks.mass;
    desc.body.inertia = BoxInertia(tweaks.mass, {tweaks.cuboidX, tweaks.cuboidY, tweaks.cuboidZ});
    desc.body.contactFriction = 10;
    desc.body.contactRestitution = 0.1f;
    desc.body.contactMergeDistance = 0.1f;
    desc.worldSpheres = LoadSpheres("instances/" + name + ".world");
    desc.notworldSpheres = LoadSpheres("instances/" + name + ".notworld");
    for (const Sphere& sphere : desc.worldSpheres)
        desc.lowest = std::min(desc.lowest, sphere.centre.y - sphere.radius);
    return desc;
}

/// False when the world has no room for it.
static bool CreateWorldInstance(const TypeDesc& desc, const InstanceRecord& record)
{
    if (instances.size() == maxInstances)
        return false;
    // Whatever touches a bike asks who rides it.
    const ObjectType type =
        instanceTweaks.type == ObjectType::Bike ? ObjectType::Invalid : instanceTweaks.type;
    auto instance = std::make_unique<WorldInstance>(int(instanceTypes.size()) - 1, type);
    instance->body.SetMassProperties(desc.body);
    instance->skin.meshFacingSkin.SetSpheres(desc.worldSpheres);
    instance->skin.shapeFacingSkin.SetSpheres(desc.notworldSpheres);
    instance->placedPosition = DropPointToGround(record.position) + Vector3{0, 0.02f - desc.lowest, 0};
    instance->placedOrientation = {{Cross(record.yAxis, record.zAxis), record.yAxis, record.zAxis}};
    PutBack(*instance);

    PhysObj& object = instance->physObj;
    const bool added =
        desc.body.mass > 0 ? physicsWorld.movableObjects.Add(object) : physicsWorld.staticObjects.Add(object);
    if (added)
        instances.push_back(std::move(instance));
    return added;
}

/// Names become paths, so they hold only what a plain file name does.
static bool ReadTypeName(Loader& loader, std::string& name)
{
    constexpr size_t maxLength = 1023;
    for (char c; (c = char(loader.ReadU8())) != 0; name += c)
        if (name.size() == maxLength || !(std::isalnum(uint8_t(c)) || c == '_' || c == '-'))
            return false;
    return !name.empty();
}

static bool IsSane(const InstanceRecord& record)
{
    return IsSane(record.position) && IsSane(record.zAxis) && IsSane(record.yAxis);
}

bool LoadInstanceType(Loader& loader)
{
    std::string name;
    if (!ReadTypeName(loader, name))
    {
        loader.Fail();
        return false;
    }
    const TypeDesc desc = LoadTypeDesc(name);
    instanceTypes.push_back({name, instanceTweaks.renderState});

    int refused = 0;
    const uint32_t count = loader.ReadU32();
    for (uint32_t i = 0; i < count; ++i)
    {
        InstanceRecord record;
        if (loader.Read(&record, sizeof record) != sizeof record || !IsSane(record))
        {
            loader.Fail();
            return false;
        }
        refused += !CreateWorldInstance(desc, record);
    }
    if (refused)
        LogPrintf("The track has no room for %d objects of the type %s\n", refused, name);
    return true;
}

bool LoadTrackInstances(const char* trackName)
{
    instances.clear();
    instanceTypes.clear();
    hitListeners.clear();
    std::string file = instanceTweaks.fileName.Text();
    if (file == noInstances)
        return true;
    if (file.empty())
        file = FormatText("tracks/%s/%s.instances", trackName, trackName);

    Loader loader(file);
    for (uint32_t types = loader.ReadU32(); types > 0 && LoadInstanceType(loader); --types)
        ;
    return loader.Error() == ChannelError::None;
}

// Replays

static void Restore(WorldInstance& instance, const BodyState& body, const Vector3& skinPosition,
                    const Matrix3& skinRotation)
{
    if (!IsSane(skinPosition) || !instance.body.LoadState(body))
        return;
    instance.skin.PlaceSwept(skinPosition, skinRotation);
    instance.skin.Place(instance.body.position, instance.body.rotation);
}

/// Brings an object into the state that reading its recorded one gives.
static void Settle(WorldInstance& instance)
{
    BodyState body = instance.body.SaveState();
    if (instance.body.IsAsleep())
    {
        body.linearMomentum = body.angularMomentum = body.previousLinearVelocity = {};
        body.restTimer = body.unsupportedTime = 0;
    }
    const SphereSkinState skin = instance.skin.meshFacingSkin.SaveState();
    Restore(instance, body, skin.currentPosition, skin.currentRotation);
}

void SettleWorldInstances()
{
    for (const auto& instance : instances)
    {
        const bool isAwake = !instance->body.IsAsleep();
        if (isAwake || instance->wasAwake)
            Settle(*instance);
        instance->wasAwake = isAwake;
    }
}

void WriteInstanceState(AlignedStream& stream, WorldInstance& instance)
{
    Settle(instance);
    const BodyState body = instance.body.SaveState();
    stream.Write(body.restState);
    stream.Write(body.position);
    stream.Write(body.orientation);
    if (!instance.body.IsAsleep())
    {
        stream.Write(body.linearMomentum);
        stream.Write(body.angularMomentum);
        stream.Write(body.restTimer);
        stream.Write(body.unsupportedTime);
        stream.Write(body.previousLinearVelocity);
    }
    const SphereSkinState skin = instance.skin.meshFacingSkin.SaveState();
    stream.Write(skin.currentPosition);
    stream.Write(skin.currentRotation);
}

void ReadInstanceState(AlignedStream& stream, WorldInstance& instance)
{
    BodyState body;
    body.restState = stream.Read<RestState>();
    body.position = stream.Read<Vector3>();
    body.orientation = stream.Read<Quaternion>();
    if (body.restState != RestState::Asleep)
    {
        body.linearMomentum = stream.Read<Vector3>();
        body.angularMomentum = stream.Read<Vector3>();
        body.restTimer = stream.Read<float>();
        body.unsupportedTime = stream.Read<float>();
        body.previousLinearVelocity = stream.Read<Vector3>();
    }
    const auto skinPosition = stream.Read<Vector3>();
    const auto skinRotation = stream.Read<Matrix3>();
    if (!stream.Overflowed())
        Restore(instance, body, skinPosition, skinRotation);
}
