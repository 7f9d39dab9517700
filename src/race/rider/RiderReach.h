#pragma once
// The last step of a rider's pose: hands on the bars of his own bike, knees and elbows above the road.
//
//     const RiderReach reach(skeleton, leftGrip);    // once for each bike; the grip from the rider's origin
//     pose.BuildSkinMatrices([&](std::span<Transform> bones) { reach.Adjust(bones, road); }); // while he is on it
//
// All riders share the clips, which are made for low bars. Where a clip's hand is near the grip, this puts it there, on
// higher and wider bars as well; the back straightens for them, and head and gestures go along. It also takes back what
// blending does to hands in a full lean, where the sliders then skim the road instead of sinking into it.

#include "race/rider/Animation.h"

/// Where the clips' left grip is ("place grip" in assets/figures/rider/poses.txt).
constexpr Vector3 clipGrip{0.262f, 0.832f, 0.384f};

class RiderReach
{
public:
    RiderReach(const Skeleton& skeleton, const Vector3& leftGrip);

    /// Moves the bones' frames (AnimPose::WorldMatrices). The road is the plane below the bike, in the rider's space,
    /// its normal up.
    void Adjust(std::span<Transform> bones, const Plane& road) const;

private:
    /// Where a wrist ends up, whether its hand holds on or does something else.
    Vector3 WristAt(const Transform& hand, int side, const Vector3& carried) const;
    void PlaceArm(std::span<Transform> bones, int side, const Vector3& shoulder, const Vector3& wrist) const;

    Vector3 leftGrip;
    float rise = 0;             ///< how much the back straightens; radians for one who lies on the tank
    float upper = 0, lower = 0; ///< lengths of the arm
};
