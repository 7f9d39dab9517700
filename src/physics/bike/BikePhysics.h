#pragma once
// A race bike's physics from its making to its place on the road: parameter files, the rider's input, and the
// pose that is drawn.
//
//     auto physics = CreateBikePhysObj(bike);   // bike derives from BikeOwner; now it is in the world
//     TeleportBikeBody(*physics);               // to bike.pose
//     ...
//     StepPhysicsWorld(1.0f / 60);
//     BlendBikeTowardsPose(*physics);           // bike.pose follows
//     UpdateBikeInputs(*physics);               // bike.input acts in the next step

#include "physics/PhysicsObject.h"
#include "physics/bike/BikeOwner.h"
#include "physics/bike/CollSkinGPBike.h"
#include "physics/bike/GPBike.h"

#include <memory>
#include <string>
#include <string_view>

class BikePhysObj : public BodyPhysObj
{
public:
    using BodyPhysObj::BodyPhysObj;

    bool CollidesWithMovables() const override { return IsValid() && collidesWithBikes; }
    bool IsSimulated() const override { return simulated && !frozen; }

    bool collidesWithBikes = true; ///< and with every other movable object
    bool frozen = false;           ///< stays where it is, as while a lesson speaks
};

struct BikePhysics
{
    /// A bike outside the world, made from the settings in force.
    explicit BikePhysics(BikeOwner& owner);

    BikeOwner& owner;
    GPBike body;
    CollSkinGPBike skin;
    BikePhysObj physObj;

    int tractionLimit = 255;            ///< the most throttle that traction control lets through
    float pitch = 0, yaw = 0, roll = 0; ///< how the drawn bike is turned from its body, radians
    bool respawning = false;            ///< a placement has sent the bike back to the track
};

/// Reads the bike's parameter files, makes it and adds it to the world, where it stays until
/// InitPhysicsWorld.
std::unique_ptr<BikePhysics> CreateBikePhysObj(BikeOwner& owner);
/// Applies the parameter files of the owner's bike to the settings,
/// each path after `prefix` ("cache|", or nothing).
void LoadGenericBikeParams(std::string_view prefix, const BikeOwner& owner);
/// Makes the owner's skills count in the parameter files that are read next.
void ApplyRiderAttributes(const BikeOwner& owner);
/// Applies the owner's choice of automatic or manual gears.
void RefreshGearMode(BikePhysics& bike);

/// Once a tick: turns the rider's input into what the controls follow.
void UpdateBikeInputs(BikePhysics& bike);

/// Puts the body, at rest, where the pose is.
void TeleportBikeBody(BikePhysics& bike);
/// Moves the body out of walls and down to the ground under it. Where there is none the owner respawns.
void PlaceBikeOnGround(BikePhysics& bike);
/// Once a tick, after the world's step: the pose and the instruments follow the body.
void BlendBikeTowardsPose(BikePhysics& bike);
