#pragma once
// A race without a race: bikes on a piece of ground, made from the game's own parameter files and ridden by a
// script. Runs in the project's folder.

#include "files/FolderChannel.h"
#include "files/WrappingChannels.h"
#include "physics/CollisionFile.h"
#include "physics/Physics.h"
#include "physics/RaceConditions.h"
#include "physics/Surfaces.h"
#include "physics/bike/BikePhysics.h"

#include <functional>
#include <memory>
#include <vector>

/// A square of ground around the origin, made of square cells of two triangles each.
struct Ground
{
    float size = 4000, cell = 40;
    std::function<float(float x, float z)> height = [](float, float) { return 0.0f; };
    std::function<int(float x, float z)> material = [](float, float) { return SurfaceTrack; };
    int bump = 0;
    std::vector<SurfaceTriangle> more = {}; ///< walls and the like

    std::unique_ptr<cCollSkinMesh> Build() const
    {
        std::vector<SurfaceTriangle> triangles = more;
        const int cells = int(size / cell);
        const auto corner = [&](int i, int j)
        {
            const float x = float(i) * cell - size / 2, z = float(j) * cell - size / 2;
            return Vector3{x, height(x, z), z};
        };
        for (int i = 0; i < cells; ++i)
            for (int j = 0; j < cells; ++j)
            {
                const Vector3 a = corner(i, j), b = corner(i + 1, j), c = corner(i + 1, j + 1),
                              d = corner(i, j + 1);
                const int surface = material((a.x + c.x) / 2, (a.z + c.z) / 2);
                triangles.push_back({{a, c, b}, surface, bump});
                triangles.push_back({{a, d, c}, surface, bump});
            }
        return ParseCollisionFile(BuildCollisionFile(triangles));
    }
};

class BikeStand
{
public:
    explicit BikeStand(const Ground& ground = {}, const std::string& folder = "rudoz_2004/")
        : track(ground.Build()), folder(folder)
    {
        RegisterChannel(std::make_unique<FolderFactory>("", "assets/handling/pcdata", 1024));
        RegisterChannel(std::make_unique<MemLoaderFactory>("cache"));
        InitPhysicsWorld();
        SetTrackCollision(*track);
        raceConditions = {};
    }
    ~BikeStand()
    {
        InitPhysicsWorld();
        raceConditions = {};
    }

    /// Adds a bike that stands on its suspension.
    BikePhysics& Add(const char* params, const Vector3& position = {}, const Vector3& heading = {0, 0, 1},
                     BikeEntry entry = {})
    {
        entry.params = params;
        BikeOwner& owner = NewOwner(entry);
        return Place(CreateBikePhysObj(owner), position, heading);
    }
    /// The same with the settings in force, whatever they are.
    BikePhysics& AddFromSettings(const Vector3& position = {}, const BikeEntry& entry = {})
    {
        auto bike = std::make_unique<BikePhysics>(NewOwner(entry));
        physicsWorld.movableObjects.Add(bike->physObj);
        return Place(std::move(bike), position, {0, 0, 1});
    }

    /// One tick of a race, in its order.
    void Tick()
    {
        for (auto& bike : bikes)
            bike->body.ClearTickRecords();
        StepPhysicsWorld(1.0f / 60);
        for (auto& bike : bikes)
        {
            BlendBikeTowardsPose(*bike);
            UpdateBikeInputs(*bike);
            bike->owner.previousInput = bike->owner.input;
        }
        ++raceConditions.clock;
    }

    std::unique_ptr<cCollSkinMesh> track;
    std::vector<std::unique_ptr<BikeOwner>> owners;
    std::vector<std::unique_ptr<BikePhysics>> bikes;

private:
    const std::string folder; ///< of the class's parameters

    BikeOwner& NewOwner(const BikeEntry& entry)
    {
        owners.push_back(std::make_unique<BikeOwner>());
        owners.back()->index = int(bikes.size());
        owners.back()->entry = entry;
        owners.back()->entry.folder = folder;
        return *owners.back();
    }
    BikePhysics& Place(std::unique_ptr<BikePhysics> bike, const Vector3& position, const Vector3& heading)
    {
        bike->owner.pose.position = position;
        bike->owner.pose.heading = heading;
        TeleportBikeBody(*bike);
        bikes.push_back(std::move(bike));
        return *bikes.back();
    }
};

/// What a rider does to pass a point some way ahead at a given speed, in km/h.
inline void RideTowards(BikePhysics& bike, const Vector3& target, float kmh)
{
    const GPBike& body = bike.body;
    const Vector3 way = target - body.position;
    const float left = Dot(way, body.groundFrame.row[0]);
    const float speed = body.ForwardSpeed();

    // The arc that leads there takes a part of what the bike can do in a corner.
    const float pull = 2 * left / (way.x * way.x + way.z * way.z) * speed * speed;
    const float part = std::min(std::fabs(pull) / 15, 1.0f);
    const float missing = kmh - speed * 3.6f;
    const auto lever = [](float x) { return uint8_t(std::clamp(x, 0.0f, 1.0f) * 255); };
    bike.owner.input = {.steer = int8_t(std::copysign(std::pow(part, 0.6f) * 127, -pull)),
                        .throttle = lever(0.3f + missing * 0.1f),
                        .brake = lever(-0.3f - missing * 0.1f)};
}
