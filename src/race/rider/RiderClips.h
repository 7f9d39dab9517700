#pragma once
// The movements that riders know, in two tables. In the first, the program picks frames: by how far the rider leans, or
// how far up his feet are. Those of the second play from their first frame to their last.

#include "race/rider/Animation.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>

struct Rider;

/// What a movement is for, in the low byte, and variants of it. A record with variants answers only to requests that
/// name one of them.
enum ClipFlag : uint32_t
{
    ClipRiding = 1, ///< never asked for: made current by name
    ClipStarting,
    ClipStopping,
    ClipRevving,
    ClipCrashBegin,
    ClipCrashMiddle,
    ClipRecover,
    ClipRebound,
    ClipSlowRebound,
    ClipNearHit, ///< nearly down, for six reasons
    ClipNearSlide,
    ClipNearSteer,
    ClipNearLean,
    ClipNearEndo,
    ClipNearWheelie,
    ClipWobble,
    ClipLookStart,
    ClipLook,
    ClipLookFinish,
    ClipLookMore,
    ClipFistShake,
    ClipToNeutral, ///< sits up after the finish
    ClipFromNeutral,
    ClipCelebrate,
    ClipLose,
    ClipIdle = 0x20,
    ClipNeutralStart,
    ClipStopToNeutral,
    ClipGrid,
    ClipLateStarting,
    ClipStartLook,
    ClipReversing,

    ClipOnce = 0x100, ///< crash middles: a slide or one roll
    ClipTumbling = 0x200,
    ClipHigh = 0x400,
    ClipNormal = 0x800,
    ClipLow = 0x1000,
    ClipEndo = 0x2000,
    ClipWheelie = 0x4000,
    ClipHighside = 0x8000,
    ClipLowside = 0x10000,
    ClipFast = 0x20000, ///< of a failed stunt
    ClipSlow = 0x40000,
    ClipOneFoot = 0x80000, ///< on the ground
    ClipBothFeet = 0x100000,
    ClipBeside = 0x200000,
};
constexpr uint32_t clipKindMask = 0xFF;
constexpr uint32_t clipAnyFoot = ClipOneFoot | ClipBothFeet;

/// How a body lies or flies between two movements of a fall.
enum CrashPose : int8_t
{
    CrashAny = -1,
    CrashOnBike,
    CrashNearGround, ///< after the first movement
    CrashClear,
    CrashFailedStunt,
    CrashOnBack, ///< six poses on the ground
    CrashOnFront,
    CrashOnSide,
    CrashSitting,
    CrashOnHead,
    CrashCurled,
    CrashFlying1, ///< six in the air
    CrashFlying6 = 15,
    CrashUp = 17,
    NearSoft, ///< how hard it was to stay on
    NearGentle,
    NearMedium,
    NearHard,
};

enum class RootMode : uint8_t
{
    OnBike,
    OnGround, ///< it slides along
    Settling
};
enum class ContactMode : uint8_t
{
    Ignored,
    Resolved,
    Rebounding ///< a wall also starts a movement
};

/// Runs each tick while its record is current. `mayChange`: a check may start something else.
using ClipHandler = void (*)(Rider& rider, bool mayChange);

struct ClipRecord
{
    const char* name; ///< of the file
    uint32_t flags;
    ClipHandler handler;
    const char* next = nullptr; ///< what follows by itself
    RootMode root = RootMode::OnBike;
    ContactMode contacts = ContactMode::Ignored;
    int8_t from = 0, to = 0; ///< a CrashPose
    bool noRepeat = false;   ///< never twice in a row

    uint32_t Kind() const { return flags & clipKindMask; }
    uint32_t Variants() const { return flags & ~clipKindMask; }
    bool Matches(uint32_t request, int wantedFrom = CrashAny, int wantedTo = CrashAny) const
    {
        return Kind() == (request & clipKindMask) &&
               (Variants() == 0 || (Variants() & request & ~clipKindMask) != 0) &&
               (wantedFrom == CrashAny || wantedFrom == from) && (wantedTo == CrashAny || wantedTo == to);
    }
};

struct RiderClip : ClipRecord
{
    std::optional<AnimClip> frames; ///< of the first table
    std::optional<PackedAnimClip> movement;
    const RiderClip* following = nullptr;
};

constexpr int poseClipCount = 14, playedClipCount = 174;
extern const std::array<ClipRecord, poseClipCount> poseClipRecords;
extern const std::array<ClipRecord, playedClipCount> playedClipRecords;

/// What all riders of a race share.
struct RiderAssets
{
    RiderAssets();

    Skeleton skeleton{"riders/mesh/rider.skeleton"};
    std::vector<RiderClip> poses, played;
    const RiderClip* lastPlayed = nullptr; ///< by any of them

    // Poses that handlers name

    const RiderClip *brake, *extreme, *highLow, *endo, *wheelie, *donut, *powerslide;
};
