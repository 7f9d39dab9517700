#pragma once
// The places that a track has for its cameras, from the files ".trackcams", ".tolmcams", ".helicams", ".orvelcams" and
// ".skidcams". The first two are chains: a camera films the bikes from its entry to its exit and hands them on.

#include "race/track/Track.h"

#include <span>
#include <vector>

/// A camera beside the track, as its file holds it.
struct CameraNode
{
    enum Flag : uint32_t
    {
        Follows = 0x1,        ///< turns with the bike
        KeepsFraming = 0x2,   ///< zooms so that the bike stays the same size
        UsesUp = 0x4,         ///< stands askew
        KeepsSuccessor = 0x8, ///< the file says where it hands over
        ZoomsAtRandom = 0x10,
        ZoomsAtExit = 0x20,
        Shakes = 0x40, ///< when bikes rush past
        ShowsHaze = 0x80,
        RunsOnRail = 0x200, ///< towards the next camera
        NeverChosen = 0x400,
        ForcesMode = 0x10000 ///< see the table in Director.cpp
    };

    uint32_t reserved = 0;
    uint32_t flags = 0;
    Vector3 position, direction, up;
    float fov = 0;
    float focusDistance = 0;        ///< along the direction
    Vector3 entry, successor, exit; ///< where bikes are when it takes them, hands them over, and leaves
    int32_t zoomSize = 0;
    int32_t fovRate = 0; ///< thousandths of the way to the wanted view, each tick
    uint32_t focusPlace = 0, entryPlace = 0, successorPlace = 0,
             exitPlace = 0; ///< LapPlaces, worked out when it is read

    bool Has(Flag flag) const { return flags & flag; }
};
static_assert(sizeof(CameraNode) == 112);

/// A point of the helicopter's flight.
struct FlightPoint
{
    uint32_t lookPlace = 0; ///< LapPlace of what it looks at, worked out when it is read
    uint32_t flags = 0;     ///< CameraNode::ForcesMode: shows the sixth mounted camera instead
    Vector3 position, direction;
    float viewAngle = 0;
    float lookDistance = 0;
    float offTrackNarrowing = 0; ///< how much closer it looks at bikes beside the road, 0 to 1
};
static_assert(sizeof(FlightPoint) == 44);

/// One of the four cameras around a skid pan.
struct SkidCamera
{
    uint32_t reserved[2];
    Vector3 position, direction;
    float viewAngle, lookDistance, spare;
};
static_assert(sizeof(SkidCamera) == 44);

/// A view that doesn't move.
struct FixedShot
{
    Vector3 position, direction, up;
    float fov = 0;
};
static_assert(sizeof(FixedShot) == 40);

struct CameraSets
{
    std::vector<CameraNode> trackside, tolm;
    std::vector<FlightPoint> flight;
    std::vector<FixedShot> shots;
    std::vector<SkidCamera> skid; ///< four or none
};
extern CameraSets* cameraSets; ///< of the race's track; null outside one

/// With the race. A set that the track lacks is empty.
void LoadCameraSets(const Track& track);
/// Works out where cameras hand over, and where on the lap all their points are.
void LinkCameras(std::span<CameraNode> nodes, const Track& track, bool reversed);
