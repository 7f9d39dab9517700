#pragma once
// The race's side of a bike, as far as the physics knows it. The race derives its bikes from BikeOwner and
// keeps the rider's input and the race's flags up to date; the physics moves the pose.
// Tests fill one in by hand.

#include "core/Maths.h"

#include <array>
#include <cstdint>
#include <string>

/// Who rides a bike and how it is set up.
struct BikeEntry
{
    enum class Rider : int
    {
        None,
        Human,
        HumanNet, ///< on another machine; that machine decides when the bike crashes
        Computer,
        ComputerNet,
        Ghost, ///< a recorded bike, which meets nobody
    };

    Rider rider = Rider::Human;
    bool manualGears = false;
    bool ghosted = false; ///< passes through the others
    bool wetWeather = false;

    std::string folder = "rudoz_2004/"; ///< of its class's parameter files
    std::string params;                 ///< name of the model's parameter file
    bool extremeModel = false;          ///< else a Grand Prix bike

    /// The rider's skills, in percent.
    int cornering = 50, braking = 50, throttle = 50, transmission = 50;
    /// How true to life bikes behave off the road, in corners and when they touch, each in [0, 1].
    float offroad = 0, handling = 0, collision = 0;

    // The machine, each from -1 to 1 with 0 as the standard.

    float tyresFront = -1, tyresRear = -1; ///< soft, which is also the usual choice, to hard
    float suspensionFront = 0, suspensionRear = 0;
    float rakeTrail = 0;
    /// Of gears 0 to 6; 0 or less leaves a gear as the model has it.
    std::array<float, 7> gearRatios{-1, -1, -1, -1, -1, -1, -1};
    float gearRatioMultiplier = -1; ///< 1 to 50; 0 or less as the model has it
    int powerslideSensitivity = 4;  ///< 0 to 10

    bool operator==(const BikeEntry&) const = default;
    bool IsPerson() const { return rider == Rider::Human || rider == Rider::HumanNet; }
    bool IsComputer() const { return rider == Rider::Computer || rider == Rider::ComputerNet; }
    bool IsRemote() const { return rider == Rider::HumanNet || rider == Rider::ComputerNet; }
    bool IsGhost() const { return rider == Rider::Ghost; }
};

/// What a rider does in one tick.
struct BikeInput
{
    int8_t steer = 0; ///< -127 full left to 127 full right
    int8_t rider = 0; ///< the rider's weight, -127 back to 127 forward
    uint8_t throttle = 0, brake = 0, frontBrake = 0, backBrake = 0;
    bool shiftUp = false, shiftDown = false; ///< pressed in this tick, not held
};

/// The bike that is drawn, filmed, timed and heard. It follows the body, and catches up gently after a jump.
struct BikePose
{
    Vector3 position; ///< on the ground under the front wheel
    Quaternion orientation;
    Vector3 heading{0, 0, 1}, up{0, 1, 0};
    int blendCount = 0; ///< ticks in which it catches up with the body

    Vector3 lastPosition, lastHeading, lastUp; ///< of its centre of mass, a tick ago
    Vector3 frameMove;                         ///< in the last tick
    float headingChange = 0;                   ///< in the last tick, 1 minus a cosine
    std::array<Vector3, 2> wheelPoints;        ///< centres of the wheels, from the position
    std::array<float, 2> wheelAngles{};

    // The instruments.

    float speed = 0;        ///< mph
    float displaySpeed = 0; ///< in the player's units
    int displayGear = 0;
    float displayRevs = 0;

    float lastLean = 0;
    float leanRate = 0; ///< degrees a tick

    int crashTimer = 0;                            ///< ticks since the fall; 0 while riding
    bool crashStarted = false, crashEnded = false; ///< in this tick
    bool frontSlides = false, backSlides = false;
    bool wheelie = false, stoppie = false;
    int wheelieTicks = 0, stoppieTicks = 0;

    // Set here, cleared by whoever looks for them.

    bool crashSeen = false, wheelieSeen = false;
};

class BikeOwner
{
public:
    virtual ~BikeOwner() = default;

    /// There is no ground under the bike: put it back on the track.
    virtual void Respawn() {}
    /// The bike has jumped elsewhere; sounds that follow it must stop.
    virtual void StopLoopingSounds() {}
    /// Another bike has hit this one. `impulse` is what the other felt.
    virtual void NoteContact(BikeOwner& /*from*/, const Vector3& /*impulse*/) {}

    int index = 0; ///< place in the race's list
    BikeEntry entry;
    BikeInput input, previousInput;

    // Set by the race.

    bool inPitLane = false;
    bool wrongWay = false;
    bool finished = false;
    bool goodShift = false; ///< rewards the last change of gear with more drive
    int slowdownSpeed = -1; ///< km/h; -1 for none, 0 for the usual limit
    bool showsKmh = false;  ///< the player's unit of speed

    BikePose pose;
};
