// What a fall does to a bike, and how it comes back to the road.

#include "physics/Surfaces.h"
#include "race/Race.h"
#include "race/bike/RaceBikeTweaks.h"

#include <algorithm>

/// Upright on the ground, at rest. Whatever follows the bike must cut.
void RaceBike::PutBack(const Vector3& position, const Vector3& heading, const Vector3& up)
{
    pose.crashTimer = 0;
    pose.crashStarted = pose.crashEnded = pose.crashSeen = false;
    pose.position = position;
    pose.heading = heading;
    pose.up = up;
    restTicks = 0;
    putBackAt = race.ticks;
    ++jumps;
    wrongWayCheck = {};
    TeleportBikeBody(*physics);
    PlaceBikeOnGround(*physics);
    BlendBikeTowardsPose(*physics);
    InvalidateTimes();
}

void RaceBike::Respawn()
{
    PutBack(cursor.position, cursor.direction, {0, 1, 0});
    BlendBikeTowardsPose(*physics); // it has not moved
    inPitLane = false;
    slowdownSpeed = -1;
}

/// Which way a bike faces when it is put back: along the road, or towards it.
static Vector3 RecoveryHeading(const RaceBike& bike, const Vector3& position)
{
    const TrackCursor& cursor = bike.cursor;
    if (bike.inPitLane || std::fabs(cursor.across) <= 1)
        return cursor.direction;
    const Vector3 edge = cursor.NearerEdge() + cursor.direction * 10;
    return Vec3Normalise(edge - position);
}

void RaceBike::RecoverToTrack()
{
    Vector3 position = pose.position + pose.up * 0.5f - pose.heading * 0.7f;
    if (wantsRecovery)
        position = restartPoint.value_or(cursor.NearerEdge());
    Vector3 heading = RecoveryHeading(*this, position), up{0, 1, 0};
    if (const auto hit = SegmentHitsWorld(position + up * 0.5f, position - up * 0.5f))
    {
        up = hit->plane.normal;
        heading = Vec3Normalise(heading - up * Dot(heading, up));
    }
    PutBack(position, heading, up);
    computer.manoeuvre = ComputerRider::Returning;
    computer.timer = 1;
}

/// Once a tick: a fallen bike is left where it is until it has rested for a while, then the picture fades.
void RaceBike::UpdateFall()
{
    const int timer = pose.crashTimer;
    const int patience = entry.IsComputer() ? 2 : 1;
    isRecovering = wantsRecovery;
    if (!wantsRecovery && timer)
    {
        InvalidateTimes();
        const bool rests =
            timer > (entry.IsComputer() ? 300 : 120) || Dot(pose.frameMove, pose.frameMove) < 0.0005f;
        if (timer < 60)
            restTicks = 0;
        else if (restTicks || rests)
            ++restTicks;
        isRecovering = restTicks > 90 * patience;
    }
    if (!isRecovering)
    {
        recovery = std::max(recovery - 24, 0);
        return;
    }
    const int fadeTicks = std::max(int(0.5f / std::max(float(logoWipeSpeed), 0.001f)), 1);
    recovery = std::min(recovery + std::max(255 / fadeTicks, 1), 255);
    if (recovery < 255)
        return;
    RecoverToTrack();
    wantsRecovery = false;
}

/// Damage from a fall shows little by little; dirt comes and goes as the rear wheel turns.
void RaceBike::UpdateWear()
{
    const auto& t = raceBikeTweaks.damage;
    const GPBike& body = physics->body;
    if (body.crashed && (body.hardestHit > t.impulse || Vec3Length(pose.frameMove) * pose.speed > t.speed))
        damageTarget = 1;
    damage = std::min(damage + 0.01f, damageTarget);

    const GPBikeWheel& wheel = body.wheels[1];
    if (!wheel.onGround)
        return;
    const float gain = std::min(std::fabs(wheel.angularSpeed), float(t.maxWheelSpin)) * t.dirtSpeed;
    const auto addDirt = [&](float& layer, int material)
    {
        const float change = wheel.materialId == material ? gain : -gain * t.dirtFadeout;
        layer = std::clamp(layer + change, 0.0f, 1.0f);
    };
    addDirt(grass, SurfaceGrass);
    addDirt(gravel, SurfaceGravel);
}
