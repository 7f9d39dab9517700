#pragma once
// A motorcycle's wheel: finds the ground under it, carries the bike on its spring, and pushes it off walls.

#include "physics/bike/Wheel.h"

class GPBike;

/// What replays and save states keep of a bike's wheel.
struct GPBikeWheelState
{
    WheelState wheel;
    float airTime = 0;
};
static_assert(sizeof(GPBikeWheelState) == 40);

class GPBikeWheel : public cWheel
{
public:
    explicit GPBikeWheel(GPBike& bike);

    void Reset() override;
    void ProcessContacts(float h) override;
    void ResolveCollisions(float h) override;
    void Update(float h) override;

    GPBikeWheelState SaveState();
    void LoadState(const GPBikeWheelState& state);

    float airTime = 0;         ///< seconds since the tyre last touched
    float suspensionForce = 0; ///< on the strut in this sub-step
    float penetration = 0;     ///< how much the ground has pressed the strut in, in this sub-step

private:
    void DropOpposingContacts();
    void DropCoveredEdges();
    void PushOffWall(const SkinContact& contact, float alignment);
    void FollowBumps();
    Vector3 SupportDirection() const;
    void UpdateSpeed(float h);

    GPBike& bike;
};
