// The way from a bike's pose to its body, when it is put somewhere, and from the body to the pose,
// in every tick.

#include "physics/CollisionMesh.h"
#include "physics/Physics.h"
#include "physics/RaceConditions.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikePhysics.h"
#include "physics/bike/BikeTweaks.h"
#include "physics/bike/HandlingTweaks.h"

#include <numbers>

/// From the pose's position, which is on the ground when the bike stands on its springs.
static Vector3 CentreOfMass(const BikeHandling& handling, const Vector3& up, const Vector3& heading)
{
    return up * (handling.centreY - handling.sag) + heading * handling.centreZ;
}

void TeleportBikeBody(BikePhysics& bike)
{
    BikePose& pose = bike.owner.pose;
    const Vector3 side = Vec3Normalise(Cross(pose.up, pose.heading));
    pose.up = Cross(pose.heading, side);
    const Matrix3 frame{{side, pose.up, pose.heading}};
    pose.orientation = MatrixToQuaternion(frame);

    bike.body.Teleport(pose.position + CentreOfMass(bike.body.handling, pose.up, pose.heading), frame);
    bike.skin.Setup(bike.body.position, bike.body.rotation);
    pose.displayRevs = bike.body.minRevs;
    bike.pitch = bike.yaw = bike.roll = 0;
}

// Placing

/// Whether a vertical line down hits ground that a bike can stand on. A line that slips between two triangles
/// is tried again beside them.
static bool GroundSegmentTest(const Vector3& from, const Vector3& to, float& fraction)
{
    for (const Vector3& offset : {Vector3{}, Vector3{0.01f, 0, 0}, Vector3{0.01f, 0, 0.01f}})
    {
        const auto hit = SegmentHitsWorld(from + offset, to + offset);
        if (hit && hit->plane.normal.y > 0.1f)
        {
            fraction = hit->fraction;
            return true;
        }
    }
    return false;
}

/// Moves the point to the nearest ground above or below it.
static bool FindGroundBelow(Vector3& point)
{
    for (const float reach : {1.0f, 2.0f, 10.0f, 100.0f})
    {
        const Vector3 up{0, reach, 0};
        float fraction;
        if (GroundSegmentTest(point + up, point - up, fraction))
        {
            point.y += reach - fraction * 2 * reach;
            return true;
        }
    }
    return false;
}

/// Moves the point until a sphere around it touches no wall, and a small one not even the ground.
static Vector3 FindFreeSpot(BikePhysics& bike)
{
    GPBike& body = bike.body;
    Vector3 point = body.position;
    if (!physicsWorld.track)
        return point;
    cCollSkinSphere probe(&body);
    const float length = std::min(body.handling.length, 10.0f);
    float radius = 0;
    do
    {
        radius += 0.2f;
        const Sphere sphere{{}, radius};
        probe.SetSpheres({&sphere, 1});
        bool moved = true;
        for (int pass = 0; moved && pass < 100; ++pass)
        {
            ResetContacts();
            body.BeginStep();
            probe.Setup(point, body.rotation);
            CollidePair(probe, *physicsWorld.track);
            moved = false;
            for (const Contact& contact : body.contacts)
                if (contact.normal.y <= 0.5f || radius <= 0.5f)
                {
                    point += contact.normal * (contact.depth + 0.1f);
                    moved = true;
                }
        }
    } while (radius < length);
    body.BeginStep();
    return point;
}

void PlaceBikeOnGround(BikePhysics& bike)
{
    GPBike& body = bike.body;
    BikePose& pose = bike.owner.pose;
    const Vector3 point = FindFreeSpot(bike);
    Vector3 front = point + pose.heading * 0.9f, back = point - pose.heading * 0.9f;
    const bool grounded = FindGroundBelow(front) && FindGroundBelow(back);
    if (!grounded && !bike.respawning)
    {
        // The owner chooses another place, and places the bike there; if that has no ground either, it stays.
        bike.respawning = true;
        bike.owner.Respawn();
        bike.respawning = false;
        return;
    }

    pose.heading = Vec3Normalise(front - back);
    const Vector3 side = Vec3Normalise(Cross({0, 1, 0}, pose.heading));
    const Vector3 centre =
        (front + back) * 0.5f + body.rotation.row[1] * (body.handling.centreY - body.handling.sag);
    pose.up = Cross(pose.heading, side);
    pose.position = centre - CentreOfMass(body.handling, pose.up, pose.heading);
    const Matrix3 frame{{side, pose.up, pose.heading}};
    pose.orientation = MatrixToQuaternion(frame);
    body.Teleport(centre, frame);
    bike.skin.Setup(body.position, body.rotation);
}

// Following

static void SetFrame(BikePose& pose, const Matrix3& rotation)
{
    pose.up = rotation.row[1];
    pose.heading = rotation.row[2];
}

/// Moves the pose on as the body moves, and closes the gap between them in equal steps, unless the bike is
/// somewhere else altogether.
static void CatchUp(BikePhysics& bike)
{
    constexpr float elsewhere = 32; // metres
    const GPBike& body = bike.body;
    BikePose& pose = bike.owner.pose;
    const Vector3 expected = pose.lastPosition + body.linearVelocity * (1.0f / 60);
    const Vector3 missing = body.position - expected;
    const float distance = Vec3Length(missing);
    if (distance > elsewhere)
        pose.blendCount = 1;
    if (distance > 2)
        bike.owner.StopLoopingSounds();
    const float share = 1 / float(pose.blendCount--);
    float step = share;
    if (bike.owner.entry.IsRemote() && distance <= elsewhere)
    {
        // Another machine keeps correcting it: more than this at once would look like a leap.
        constexpr float maxStep = 0.2f, maxShare = 0.167f; // metres; large gaps close faster
        step = std::min(share, std::max(maxStep / distance, maxShare));
    }
    pose.position = expected + missing * step;

    const Vector3 turn = body.angularVelocity * (1.0f / 120);
    Quaternion& q = pose.orientation;
    const auto add = [&q](const Quaternion& d, float s)
    {
        q = {q.x + d.x * s, q.y + d.y * s, q.z + d.z * s, q.w + d.w * s};
        NormaliseQuaternion(q);
    };
    add(MultiplyQuaternions({turn.x, turn.y, turn.z, 0}, q), 1);
    const Quaternion& to = body.orientation;
    const float sign =
        q.x * to.x + q.y * to.y + q.z * to.z + q.w * to.w < 0 ? -1.0f : 1.0f; // the shorter way
    add({sign * to.x - q.x, sign * to.y - q.y, sign * to.z - q.z, sign * to.w - q.w}, share);
    SetFrame(pose, QuaternionToMatrix3(q));
}

static void FollowBody(BikePhysics& bike)
{
    const GPBike& body = bike.body;
    BikePose& pose = bike.owner.pose;
    if (bike.owner.entry.IsRemote()) // whatever its body meets here, another machine knows where it is
        pose.blendCount = std::max(pose.blendCount, 2);
    if (pose.blendCount > 1)
        CatchUp(bike);
    else
    {
        pose.position = body.position;
        pose.orientation = body.orientation;
        SetFrame(pose, body.rotation);
    }
    pose.lastPosition = pose.position;
    pose.lastHeading = pose.heading;
    pose.lastUp = pose.up;
    pose.leanRate = pose.lastLean - body.leanAngle;
    pose.lastLean = body.leanAngle;
}

/// Braking dips the nose of the drawn bike and accelerating lifts it, while its wheels stay on the road.
static void Pitch(BikePhysics& bike)
{
    const GPBike& body = bike.body;
    const BikeEntry& entry = bike.owner.entry;
    BikePose& pose = bike.owner.pose;
    if (!body.crashed)
    {
        const float stiffness = std::max(entry.suspensionFront + entry.suspensionRear, 0.0f);
        const float push = Dot(body.linearVelocity - body.previousLinearVelocity, pose.heading);
        const float target = push * (1 - 0.5f * stiffness) * bikeTweaks.pose.pitch;
        bike.pitch = Lerp(target, bike.pitch, bikeTweaks.pose.pitchDamping);
        // The speedometer sees this turn, and speed limiters read the speedometer: replays must repeat it.
        const Matrix3 turn = RotationAbout(body.rotation.row[0], bike.pitch);
        pose.heading = pose.heading * turn;
        pose.up = pose.up * turn;
    }

    const Matrix3 back = RotationFromAxisAngle({1, 0, 0}, body.crashed ? 0 : -bike.pitch);
    const Vector3 centre = CentreOfMass(body.handling, {0, 1, 0}, {0, 0, 1});
    for (int i = 0; i < 2; ++i)
    {
        const GPBikeWheel& wheel = body.wheels[i];
        pose.wheelPoints[i] = (wheel.offset + wheel.axis * wheel.travel) * back + centre;
        pose.wheelAngles[i] = wheel.angle;
    }
}

static void UpdateSpeed(BikeOwner& owner, const Vector3& from)
{
    BikePose& pose = owner.pose;
    const auto& dials = bikeTweaks.instruments;
    pose.frameMove = pose.position - from;
    float speed = Vec3Length(pose.frameMove) * dials.scale;
    if (!dials.exact)
        speed *= 0.6098f + speed * (0.0054f - speed * 1e-5f);
    pose.speed = speed * 1.15f; // speedometers flatter
    pose.displaySpeed = owner.showsKmh ? pose.speed * float(kmPerMile) : pose.speed;
}

/// How far the drawn bike points out of its line: in a drift and under hard braking.
static float WantedYaw(const BikePhysics& bike)
{
    const GPBike& body = bike.body;
    const HandlingTweaks& t = handlingTweaks;
    float yaw = 0;
    if (bike.owner.pose.speed > 5)
    {
        float drift = -ArcSine(Dot(Vec3Normalise(body.linearVelocity), body.rotation.row[0]));
        if (t.outOfLineLeanAngleMult.Count())
            drift *=
                t.outOfLineLeanAngleMult.Sample(Ratio(std::fabs(body.leanAngle), body.handling.leanAngleMax));
        yaw = drift * std::exp(-t.outOfLineRange * drift * drift) * t.outOfLineMag;
    }
    if (std::fabs(body.brakeWobble) > 0.001f)
    {
        const float seconds = float(raceConditions.clock) / 60;
        const float wobble =
            std::sin(seconds * bikeTweaks.pose.wobbleFrequency * 2 * std::numbers::pi_v<float>) *
            bikeTweaks.pose.wobble;
        yaw += (wobble + Limit(body.steer * t.backingItInAmount, t.backingItInMax)) * body.brakeWobble;
    }
    return yaw;
}

/// A bike that was hit trembles, in yaw and in roll a quarter of a turn apart.
static void Tremble(float jitter, float& yaw, float& roll)
{
    if (std::fabs(jitter) <= 0.001f)
        return;
    constexpr float pi = std::numbers::pi_v<float>;
    const auto& scale = bikeTweaks.jitter;
    const float phase = std::fabs(scale.frequency * jitter);
    const float wave = 1 - 2 * std::sin((phase - std::floor(phase)) * pi / 2);
    const float cube = jitter * jitter * jitter;
    yaw += scale.yaw * cube * (std::sin(pi * phase) > 0 ? wave : -wave);
    roll = scale.roll * cube * (std::cos(pi * phase) > 0 ? wave : -wave);
}

static void YawAndRoll(BikePhysics& bike)
{
    const GPBike& body = bike.body;
    BikePose& pose = bike.owner.pose;
    float yaw = 0, roll = 0;
    if (!body.crashed)
    {
        yaw = WantedYaw(bike);
        Tremble(body.jitter, yaw, roll);
    }
    bike.yaw = Lerp(yaw, bike.yaw, bikeTweaks.pose.yawDamping);
    bike.roll = Lerp(roll, bike.roll, bikeTweaks.pose.rollDamping);
    const Matrix3 turn = RotationFromAxisAngle(body.groundFrame.row[1], bike.yaw) *
                         RotationFromAxisAngle(body.groundFrame.row[2], bike.roll);
    pose.heading = pose.heading * turn;
    pose.up = pose.up * turn;
}

/// The rev counter lags, and shows the rider playing with the throttle where the clutch hides the engine.
static void UpdateRevs(BikePhysics& bike)
{
    const GPBike& body = bike.body;
    BikePose& pose = bike.owner.pose;
    const float idle = bikeTweaks.instruments.idleRevs, blip = bikeTweaks.instruments.blipRevs;
    const float pace = Ratio(body.wheelRevs, body.minRevs, 1);
    pose.displayGear = body.gearbox.currentGear;
    float revs = body.engineRpm;
    if (pace < 1 && pose.displayGear <= 1)
        revs = idle + body.throttle * (blip - (blip - body.minRevs) * pace * pace - idle);
    if (body.crashed)
        revs = idle;
    pose.displayRevs += (revs - pose.displayRevs) * 0.1f;
}

/// Crashes, slides, wheelies and stoppies, for whoever shows or counts them.
static void UpdateEvents(BikePhysics& bike)
{
    const GPBike& body = bike.body;
    const auto& [frontWheel, rearWheel] = body.wheels;
    BikePose& pose = bike.owner.pose;

    pose.crashStarted = body.crashed && pose.crashTimer == 0;
    pose.crashEnded = !body.crashed && pose.crashTimer != 0;
    pose.crashSeen |= pose.crashStarted;
    pose.crashTimer = body.crashed ? pose.crashTimer + 1 : 0;

    pose.frontSlides = frontWheel.spin > 0.01f || frontWheel.lock > 0.01f;
    pose.backSlides = rearWheel.spin > 0.01f || rearWheel.lock > 0.01f || std::fabs(body.jitter) > 0.001f;

    const float rise = Dot(body.rotation.row[2], body.groundFrame.row[1]);
    const int weight = bike.owner.input.rider;
    if (pose.wheelie)
    {
        pose.wheelie = pose.crashTimer == 0 && rise >= 0.1f;
        pose.wheelieTicks += pose.wheelie;
    }
    else if (rise > 0.1f && weight < 0 && !body.crashed)
    {
        pose.wheelie = pose.wheelieSeen = true;
        pose.wheelieTicks = 0;
    }
    const bool stoppie = rise < -0.1f && weight > 0 && !body.crashed;
    if (stoppie)
        pose.stoppieTicks = pose.stoppie ? pose.stoppieTicks + 1 : 1;
    pose.stoppie = stoppie;
}

void BlendBikeTowardsPose(BikePhysics& bike)
{
    BikePose& pose = bike.owner.pose;
    const Vector3 from = pose.position, headingBefore = pose.heading;
    FollowBody(bike);
    Pitch(bike);
    pose.position -= CentreOfMass(bike.body.handling, pose.up, pose.heading);
    if (raceConditions.hover)
        pose.position +=
            pose.up * (1 + std::sin(float(raceConditions.clock) * 0.05f + float(bike.owner.index)));
    UpdateSpeed(bike.owner, from);
    YawAndRoll(bike);
    pose.headingChange = 1 - Dot(headingBefore, pose.heading);
    UpdateRevs(bike);
    UpdateEvents(bike);
}
