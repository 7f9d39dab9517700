#pragma once
// The person on a bike: how he sits, leans, looks about, falls and celebrates.
//
//     RiderClips    the movements, and which may follow which
//     RiderMoves    what he does in a tick while one of them is current
//     RiderFalls    off the bike, and up again
//     Animation     skeleton, clips, poses
//     RiderReach    hands on the bars of his own bike
//
// Riders act on nothing but themselves: a race is the same without them.

#include "physics/PhysicsObject.h"
#include "physics/RiderSkin.h"
#include "race/Standings.h"
#include "race/rider/Animation.h"
#include "race/rider/RiderClips.h"
#include "race/rider/RiderReach.h"

class AlignedStream;
class RaceBike;
struct Race;

/// Metres from the rider's origin forward to the front axle, below which the bike's own origin is.
constexpr float halfWheelbase = 0.71f;

/// Where a fallen rider hits the ground hardest.
struct RiderTouch
{
    bool touches = false;
    int surface = 0;
    Vector3 point, normal{0, 1, 0};
    float strength = 0;
};

/// His place in the physics world. He answers his contacts himself, once a tick.
class PhysRider : public PhysObj
{
public:
    using PhysObj::PhysObj;

    bool CollidesWithMovables() const override { return false; }
    void BeginStep() override { static_cast<CollSkinGPRider*>(skin)->contacts.clear(); }
};

struct Rider
{
    Rider(RaceBike& bike, RiderAssets& assets);

    /// On the bike, as before the start.
    void Reset();
    /// Resets what a keyframe doesn't hold.
    void Forget();
    /// Brings the bones' matrices up to date. On a bike only a picture needs them.
    void PoseBones();
    /// In the world.
    Vector3 Hips() const;

    RaceBike& bike;
    RiderAssets& assets;
    AnimPose pose;      ///< its SkinMatrices() go into Mesh::DrawSkinned, after PoseBones()
    Transform frame;    ///< in the world: rows are left, up, forward; on the ground below the bike's middle
    Vector3 position;   ///< of his hips, smooth: a few ticks behind, which is metres at full speed
    Vector3 move;       ///< of the last tick: with his bike, or sliding along the ground
    Vector3 road;       ///< smooth, its normal in the world
    RiderTouch contact; ///< the hardest of this tick: dust, sparks

    // The movement

    const RiderClip* clip = nullptr; ///< none: he waits for his bike
    AnimPlayer player;
    int clipFrame = 0;       ///< since it was chosen; of poses that the program picks, the frame
    int blendTicks = 0;      ///< since another movement has taken over: he glides into it
    bool mirrored = false;   ///< to his left
    uint64_t random = 0;     ///< his own stream
    bool skipsEasing = true; ///< the next pose at once, without easing into it
    int seenJumps = 0;       ///< of his bike

    /// How he rides: each follows the bike at a person's pace.
    struct
    {
        float lean = 0; ///< -1 left to 1 right
        int leanFrame = 0, tuckFrame = 0, stuntFrame = 0;
        float brake = 0;
        int brakeHold = 0; ///< ticks that the pose outlasts a dab
        int steadyTicks = 0, swervingTicks = 0;
        int heldSteer = 0;
        bool fromRest = true; ///< takes the whole lean at once
        float footAngle = 0;  ///< of the foot that has changed gear; falls to 0
        bool shiftedUp = false;
        int gear = 0;
    } riding;

    /// Looks at others.
    struct
    {
        int timer = -1; ///< ticks until the look ends
        int wait = 600; ///< before the next
        const RaceBike* seen = nullptr;
        bool holdsButton = false;
        bool toLeft = false;
    } look;

    const RaceBike* hitBy = nullptr; ///< who has bumped into him, while `hitTicks` run
    int hitTicks = 0;

    bool hasFinished = false;
    Outcome outcome = Outcome::None;
    int finishDelay = 0;

    // Off the bike

    int ownBikeTicks = 0; ///< in which he can't touch his own bike
    int reboundWait = 0;

    bool IsOnBike() const { return clip && clip->root == RootMode::OnBike; }

    RiderReach reach;
    bool isPosed = false;             ///< PoseBones() has nothing to do
    std::span<const Transform> bones; ///< for the skin, which reads them at each placement
    CollSkinGPRider skin;
    PhysRider physObj;
};

/// Reads what all riders share and puts one on each bike.
void SeatRiders(Race& race);
/// As before the start, with everything that was loaded.
void ResetRiders(Race& race);
/// Once a tick, after the bikes.
void UpdateRider(Rider& rider);
/// Another bike has pushed this one.
void NoteRiderHit(Rider& rider, const RaceBike& from, const Vector3& impulse);

void WriteRider(AlignedStream& stream, const Rider& rider);
/// False when the recording is damaged. `isContinuous`: he came here tick by tick, and keeps the movement that he is
/// in.
bool ReadRider(AlignedStream& stream, Rider& rider, bool isContinuous = false);
