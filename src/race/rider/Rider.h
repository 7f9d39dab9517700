#pragma once
// The person on a bike: how he sits, leans, looks about, falls and celebrates.

#include "race/rider/Animation.h"

class AlignedStream;
class RaceBike;

/// Where a rider touches something after a fall.
struct RiderContact
{
    bool touches = false;
    int surface = 0;
    Vector3 point, normal{0, 1, 0};
    float strength = 0;
};

struct Rider
{
    Rider(RaceBike& bike, const Skeleton& skeleton) : bike(bike), pose(skeleton) {}

    RaceBike& bike;
    AnimPose pose;        ///< its SkinMatrices() go into Mesh::DrawSkinned
    Transform frame;      ///< in the world: rows are left, up, forward
    Vector3 position;     ///< smooth, for cameras
    Vector3 move;         ///< of the last tick
    RiderContact contact; ///< the hardest of this tick: dust, sparks
};

/// Reads what all riders share and puts one on each bike. `onlyReset` seats those that are there.
void LoadRiders(bool onlyReset);
/// Once a tick, behind the bikes.
void UpdateRider(Rider& rider);
void WriteRider(AlignedStream& stream, const Rider& rider);
/// False when the recording is damaged.
bool ReadRider(AlignedStream& stream, Rider& rider);
