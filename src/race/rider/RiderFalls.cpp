#include "core/SettingsLines.h"
#include "physics/CollisionMesh.h"
#include "physics/Surfaces.h"
#include "race/bike/RaceBike.h"
#include "race/rider/RiderMoves.h"
#include "race/rider/RiderTweaks.h"

#include <algorithm>

constexpr size_t hips = 0, chest = 3; ///< bones

/// Metres a tick.
static float Speed(const Rider& rider)
{
    return Vec3Length(rider.move);
}

/// Bridges and tunnels have several grounds: it looks farther up and down until it finds one.
static std::optional<SegmentHit> FindGroundBelow(const Vector3& point)
{
    for (float reach = 2; reach < 30; reach += 4)
        if (const auto hit = SegmentHitsWorld(point + Vector3{0, reach, 0}, point - Vector3{0, 2 * reach, 0}))
            return hit;
    return {};
}

// Down

void BeginCrash(Rider& rider)
{
    const GPBike& body = rider.bike.physics->body;
    const BikePose& pose = rider.bike.pose;
    if (riderTweaks.pauseOnCrash)
        ExecuteConfigLine("run/go = false");
    rider.ownBikeTicks = riderTweaks.ownBikeCollideTime;
    rider.mirrored = body.leanAngle > 0;

    // Over the front or the back when the bike stands on one wheel, else to the side.
    const float rise = Dot(pose.heading, body.groundFrame.row[1]);
    uint32_t request;
    if (rise > 0.35f)
        request = ClipWheelie | (Speed(rider) < riderTweaks.slowWheelieThreshold ? ClipSlow : ClipFast);
    else if (rise < -0.35f)
        request = ClipEndo | (Speed(rider) < riderTweaks.slowEndoThreshold ? ClipSlow : ClipFast);
    else
        request =
            std::fabs(body.groundVelocity.x) > riderTweaks.highsideThreshold ? ClipHighside : ClipLowside;
    ChooseMovement(rider, ClipCrashBegin | request);
}

/// How the body lies, and on which side.
static int ClassifyGroundPose(Rider& rider)
{
    const Matrix3 turned = rider.pose.WorldMatrices()[chest].rotation * rider.frame.rotation;
    const Vector3 &up = turned.row[1], &face = turned.row[2];
    const auto height = [&](size_t bone)
    { return Vec3TransformByMatrix(rider.pose.WorldMatrices()[bone].translation, rider.frame).y; };
    constexpr float steep = 0.7f;
    const bool lies = std::fabs(up.y) < steep;
    if (lies)
        rider.mirrored = turned.row[0].y < 0;
    if (face.y > steep)
        return CrashOnBack;
    if (face.y < -steep)
        return CrashOnFront;
    if (lies)
        return CrashOnSide;
    return up.y > 0 || height(hips) < height(chest) ? CrashSitting : CrashOnHead;
}

/// What a body does when its movement ends: it slides or rolls on, or comes to rest and gets up.
static void GoOnFalling(Rider& rider)
{
    const RiderClip& ended = *rider.clip;
    if (ended.following)
        return SetClip(rider, ended.following);
    if (ended.Kind() == ClipRecover)
        return SetClip(rider, nullptr);

    const float speed = Speed(rider);
    int from = ended.to, to = CrashAny;
    uint32_t request = ClipCrashMiddle | ClipOnce;
    if (speed > riderTweaks.tumbleSpeed)
        request |= ClipTumbling;
    if (ended.Kind() == ClipCrashBegin)
    {
        const Vector3 middle = rider.Hips();
        const auto ground = FindGroundBelow(middle);
        const bool isNear = ground && middle.y - ground->point.y < 1;
        from = isNear ? CrashNearGround : CrashClear;
        if (isNear)
            to = ClassifyGroundPose(rider);
    }
    else if (speed < riderTweaks.recoverSpeed && from >= CrashOnBack && from <= CrashCurled)
        request = ClipRecover;
    if (!ChooseMovement(rider, request, from, to))
        ChooseMovement(rider, ClipCrashMiddle | ClipOnce | ClipTumbling, from);
}

/// Moves the rider's frame so that his hips are there.
static void MoveHips(Rider& rider, const Vector3& place)
{
    rider.frame.translation = place - rider.pose.RootPosition() * rider.frame.rotation;
}

/// Turns the rider's frame about his hips, to make up for how differently a movement's first frame has them turned.
static void TurnWithBody(Rider& rider, const AnimFrame& frame)
{
    const Vector3 middle = rider.Hips();
    rider.frame.rotation = rider.pose.TurnRoot(frame, rider.mirrored) * rider.frame.rotation;
    MoveHips(rider, middle);
}

/// A bike that turns over would press him into the ground. If it pitches over a wheel, his head gets there first.
static bool IsUnderBike(const Rider& rider)
{
    if (!rider.IsOnBike())
        return false;
    const bool pitchesOver = rider.clip->flags & (ClipEndo | ClipWheelie);
    return rider.bike.pose.up.y < (pitchesOver ? -0.2f : -0.5f);
}

void Fall(Rider& rider, bool mayChange)
{
    if (mayChange && !rider.bike.physics->body.crashed)
        return ChoosePose(rider, ClipStarting | clipAnyFoot);
    if (rider.player.HasEnded() || IsUnderBike(rider))
    {
        GoOnFalling(rider);
        if (!rider.clip)
            return;
    }
    const AnimFrame* const frame = rider.player.Step();
    if (!frame)
        return;
    // A new movement begins with the body turned as it is, whatever its own first frame says.
    if (rider.clipFrame++ == 0 && rider.clip->root != RootMode::OnBike)
        TurnWithBody(rider, *frame);
    constexpr int easeTicks = 14;
    rider.blendTicks = std::min(rider.blendTicks + 1, easeTicks);
    const float weight = 0.7f * float(rider.blendTicks) / easeTicks;
    rider.pose.BlendSample(*frame, rider.skipsEasing ? 1 : weight, rider.mirrored);
}

// Where he is

/// Turns his up axis towards the ground's normal, a share each tick. He keeps his direction.
static void TurnUpright(Matrix3& axes, const Vector3& normal, float share)
{
    const Vector3 up = Vec3Normalise(axes.row[1] * (1 - share) + normal * share);
    Vector3 side = Cross(up, axes.row[2]);
    if (Dot(side, side) < 0.01f)
        side = axes.row[0];
    side = Vec3Normalise(side - up * Dot(side, up));
    axes = {{side, up, Cross(side, up)}};
}

static void FollowBike(Rider& rider)
{
    const BikePose& bike = rider.bike.pose;
    const Vector3 place = bike.position - bike.heading * halfWheelbase;
    // How far a bike leaps says nothing about its speed.
    rider.move = rider.skipsEasing ? rider.bike.physics->body.linearVelocity * (1.0f / 60)
                                   : place - rider.frame.translation;
    rider.frame = {{{rider.bike.Side(), bike.up, bike.heading}}, place};
}

/// His hips slide along the ground, and come down to the height that the movement gives them.
static void FollowGround(Rider& rider)
{
    const bool slides = rider.clip->root == RootMode::OnGround;
    rider.move = slides ? Vector3{rider.move.x, 0, rider.move.z} * (1 - riderTweaks.acceleration) : Vector3{};
    Vector3 middle = rider.Hips();
    const auto before = FindGroundBelow(middle), ground = FindGroundBelow(middle + rider.move);
    const float height = rider.pose.RootPosition().y;
    const float above = before ? middle.y - before->point.y - height : 0;
    middle += rider.move;
    if (ground)
        middle.y = ground->point.y + height + 0.8f * above;
    TurnUpright(rider.frame.rotation, ground ? ground->plane.normal : Vector3{0, 1, 0}, slides ? 0.1f : 0.2f);
    MoveHips(rider, middle);
}

void PlaceRoot(Rider& rider)
{
    if (rider.clip)
        rider.IsOnBike() ? FollowBike(rider) : FollowGround(rider);
}

// Walls

static bool IsWall(int material)
{
    return material == SurfaceNone || material >= SurfaceTyreWall;
}

/// Both corners of a wall push; what points the same way counts once.
static void AddPush(Vector3& push, const Vector3& more)
{
    for (int i = 0; i < 3; ++i)
        if (push[i] > 0 && more[i] > 0)
            push[i] = std::max(push[i], more[i]);
        else if (push[i] < 0 && more[i] < 0)
            push[i] = std::min(push[i], more[i]);
        else
            push[i] += more[i];
}

/// Of two walls that face each other he can only have met the nearer one.
static void DropOpposed(std::vector<RiderContact>& contacts)
{
    constexpr float opposed = -0.087155744f; ///< cosine of 95 degrees
    for (size_t i = 0; i < contacts.size(); ++i)
        for (size_t j = contacts.size(); --j > i;)
            if (IsWall(contacts[i].material) && IsWall(contacts[j].material) &&
                Dot(contacts[i].normal, contacts[j].normal) < opposed)
            {
                if (contacts[j].depth < contacts[i].depth)
                    contacts[i] = contacts[j];
                contacts.erase(contacts.begin() + std::ptrdiff_t(j));
            }
}

static void Rebound(Rider& rider)
{
    const uint32_t kind = Speed(rider) < riderTweaks.slowReboundSpeed ? ClipSlowRebound : ClipRebound;
    rider.reboundWait = riderTweaks.maxCollisionRepeat;
    ChooseMovement(rider, kind, ClassifyGroundPose(rider));
}

void ResolveContacts(Rider& rider)
{
    if (!rider.clip || rider.clip->contacts == ContactMode::Ignored)
        return;
    std::vector<RiderContact>& contacts = rider.skin.contacts;
    DropOpposed(contacts);
    constexpr uint32_t raisesDust = ClipOnce | ClipTumbling | ClipHighside | ClipLowside;
    Vector3 push;
    int walls = 0;
    for (const RiderContact& contact : contacts)
    {
        RiderTouch& hardest = rider.contact;
        if ((rider.clip->flags & raisesDust) && contact.depth > hardest.strength * hardest.strength)
            hardest = {true, contact.material, contact.point, contact.normal, std::sqrt(contact.depth)};
        if (!IsWall(contact.material))
            continue;
        AddPush(push, contact.normal * contact.depth);
        ++walls;
    }
    contacts.clear();
    if (walls == 0)
        return;

    const bool rebounds = rider.clip->Kind() == ClipRebound || rider.clip->Kind() == ClipSlowRebound;
    if (rider.clip->contacts == ContactMode::Rebounding && !rebounds && rider.reboundWait == 0)
        Rebound(rider); // by his speed before the wall slows him

    // What goes into the wall bounces back weakly; he scrapes along it.
    const Vector3 wall = Vec3Normalise(push);
    const float into = std::min(Dot(rider.move, wall), 0.0f);
    rider.move = (rider.move - wall * (into * 1.2f)) * 0.9f;
    rider.frame.translation += push;
    rider.skin.Translate(push); // his next move begins on this side of the wall
}
