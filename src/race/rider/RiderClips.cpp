#include "race/rider/RiderClips.h"

#include "race/rider/RiderMoves.h"

#include <cstring>

using enum RootMode;
using enum ContactMode;

// The falls, by how the body lies before and after them

/// Leaves the bike; the figure still goes along with it.
static constexpr ClipRecord Begin(const char* name, uint32_t variants, int8_t to, const char* next = nullptr)
{
    return {name, ClipCrashBegin | variants, Fall, next, OnBike, Rebounding, CrashOnBike, to};
}
/// Off the bike at once.
static constexpr ClipRecord Thrown(const char* name, uint32_t variants, int8_t to)
{
    return {name, ClipCrashBegin | variants, Fall, nullptr, OnGround, Rebounding, CrashOnBike, to};
}
static constexpr ClipRecord Middle(const char* name, uint32_t variants, int8_t from, int8_t to)
{
    return {name, ClipCrashMiddle | variants, Fall, nullptr, OnGround, Rebounding, from, to};
}
static constexpr ClipRecord Once(ClipRecord record)
{
    record.noRepeat = true;
    return record;
}
static constexpr ClipRecord Bounce(const char* name, uint32_t kind, int8_t from, int8_t to)
{
    return {name, kind, Fall, nullptr, OnGround, Resolved, from, to};
}
static constexpr ClipRecord GettingUp(const char* name, int8_t from)
{
    return {name, ClipRecover, Fall, nullptr, Settling, Resolved, from, CrashUp};
}
/// A fright; `to` is how big it was.
static constexpr ClipRecord Nearly(const char* name, uint32_t kind, int8_t to)
{
    return {name, kind, PlayOnce, nullptr, OnBike, Ignored, CrashOnBike, to};
}

// Recordings hold places in these tables.

constexpr std::array<ClipRecord, poseClipCount> poseClipRecords{{
    {"Brake", ClipRiding, Ride},
    {"extreme", ClipRiding, Ride},
    {"gentle_lean", ClipRiding, Ride},
    {"high_low", ClipRiding, Ride},
    {"endo1", ClipRiding, Ride},
    {"wheelie1", ClipRiding, Ride},
    {"starting_1", ClipStarting | ClipBothFeet, SetOff, "stopboth"},
    {"starting_2", ClipStarting | ClipOneFoot, SetOff, "stopone"},
    {"stopboth", ClipStopping | ClipBothFeet, Stop, "starting_1"},
    {"stopone", ClipStopping | ClipOneFoot, Stop, "starting_2"},
    {"donut", ClipRiding, Donut},
    {"donut_alternative", ClipRiding, Powerslide},
    {"starting_4throttle", ClipLateStarting | ClipOneFoot, WaitForSignal},
    {"starting_3throttle", ClipLateStarting | ClipBothFeet, WaitForSignal},
}};

constexpr std::array<ClipRecord, playedClipCount> playedClipRecords{{
    {"starting_1throttle", ClipRevving | ClipBothFeet, Rev},
    {"starting_2throttle", ClipRevving | ClipOneFoot, Rev},
    {"starting_look_r", ClipStartLook | ClipBothFeet, PlayOnce, "starting_1"},
    {"starting_look_r2", ClipStartLook | ClipOneFoot, PlayOnce, "starting_2"},
    {"reversing", ClipReversing, Reverse},
    {"lose_bang", ClipRiding, Ride},
    {"lose_stop", ClipRiding, Ride},
    {"lose_shake", ClipRiding, Ride},
    {"neutral_starting1", ClipNeutralStart | ClipBothFeet, WaitOnGrid},
    {"neutral_starting2", ClipNeutralStart | ClipOneFoot, WaitOnGrid},
    {"stopone_neutral", ClipStopToNeutral | ClipOneFoot, WaitOnGrid},
    {"stopboth_neutral", ClipStopToNeutral | ClipBothFeet, WaitOnGrid},
    {"start_grid_a", ClipGrid, WaitOnGrid},
    {"start_grid_b", ClipGrid, WaitOnGrid},
    {"start_grid_c", ClipGrid, WaitOnGrid},
    {"neutral1", ClipIdle, Idle},
    {"neutral2", ClipIdle, Idle},
    {"neutral3", ClipIdle, Idle},
    {"neutral4", ClipIdle, Idle},
    {"high_neutral", ClipToNeutral | ClipHigh, SitUp},
    {"low_neutral", ClipToNeutral | ClipLow, SitUp},
    {"neutral_high", ClipFromNeutral | ClipHigh, PlayOnce},
    {"neutral_low", ClipFromNeutral | ClipLow, PlayOnce},
    {"neutral_celebrate", ClipCelebrate, Idle},
    {"neutral_cele4", ClipCelebrate, Idle},
    {"neutral_cele3", ClipCelebrate, Idle},
    {"neutral_cele2", ClipCelebrate, Idle},
    {"neutral_bow", ClipCelebrate, Idle},
    {"neutral_ape", ClipCelebrate, Idle},
    {"neutral_1legwheelie", ClipCelebrate, Idle},
    {"neutral_wiggle", ClipCelebrate, Idle},
    {"neutral_wheelie", ClipCelebrate, Idle},
    {"neutral_punchstand", ClipCelebrate, Idle},
    {"neutral_losehead", ClipLose, Idle},
    {"neutral_losebang", ClipLose, Idle},
    {"neutral_loseshake", ClipLose, Idle},
    {"neutral_losepunchsit", ClipLose, Idle},
    {"fistshake", ClipFistShake, PlayOnce},
    {"fistshakeshort", ClipFistShake, PlayOnce},
    {"fistshake_side", ClipFistShake, PlayOnce},
    {"fistshake_behind", ClipFistShake | ClipBeside, PlayOnce},
    {"fistshakeshort_behind", ClipFistShake | ClipBeside, PlayOnce},
    {"fistshakeshort_side", ClipFistShake | ClipBeside, PlayOnce},
    Nearly("fakecrash_endo_hard", ClipNearEndo, NearHard),
    Nearly("fakecrash_endo_gentle", ClipNearEndo, NearHard),
    Nearly("fakecrash_collide_soft", ClipNearHit, NearSoft),
    Nearly("fakecrash_collide_softB", ClipNearHit, NearSoft),
    Nearly("fakecrash_collide_softC", ClipNearHit, NearSoft),
    Nearly("fakecrash_collide_softD", ClipNearHit, NearSoft),
    Nearly("fakecrash_collide_gentle", ClipNearHit, NearGentle),
    Nearly("fakecrash_collide_gentleB", ClipNearHit, NearGentle),
    Nearly("fakecrash_collide_gentleC", ClipNearHit, NearGentle),
    Nearly("fakecrash_collide_gentleD", ClipNearHit, NearGentle),
    Nearly("fakecrash_collide_medium", ClipNearHit, NearMedium),
    Nearly("fakecrash_collide_mediumB", ClipNearHit, NearMedium),
    Nearly("fakecrash_collide_mediumC", ClipNearHit, NearMedium),
    Nearly("fakecrash_collide_mediumD", ClipNearHit, NearMedium),
    Nearly("fakecrash_collide_hard", ClipNearHit, NearHard),
    Nearly("fakecrash_collide_hardB", ClipNearHit, NearHard),
    Nearly("fakecrash_collide_hardC", ClipNearHit, NearHard),
    Nearly("fakecrash_collide_hardD", ClipNearHit, NearHard),
    Nearly("fakecrash_steer_gentle", ClipNearSteer, NearGentle),
    Nearly("fakecrash_steer_hard", ClipNearSteer, NearHard),
    Nearly("fakecrash_slide_hard", ClipNearSlide, NearHard),
    Nearly("fakecrash_slide_gentle", ClipNearSlide, NearGentle),
    Nearly("fakecrash_lean_hard", ClipNearLean, NearHard),
    Nearly("fakecrash_lean_gentle", ClipNearLean, NearGentle),
    {"fakecrash_wheelie", ClipNearWheelie, PlayOnce},
    {"lowlook_start", ClipLookStart | ClipLow | ClipNormal, LookAround},
    {"lowlook_look", ClipLook | ClipLow | ClipNormal, LookAround},
    {"highlook_start", ClipLookStart | ClipHigh, LookAround},
    {"highlook_look", ClipLook | ClipHigh, LookAround},
    {"lowlook_finish", ClipLookFinish | ClipLow | ClipNormal, PlayOnce},
    {"highlook_finish", ClipLookFinish | ClipHigh, PlayOnce},
    {"lowlookextra_1", ClipLookMore | ClipLow, PlayOnce},
    {"lowlookextra_2", ClipLookMore | ClipLow, PlayOnce},
    {"lowlookextra_3", ClipLookMore | ClipLow, PlayOnce},
    {"lowlookextra_4", ClipLookMore | ClipLow, PlayOnce},
    {"highlookextra_4", ClipLookMore | ClipHigh, PlayOnce},
    {"highlookextra_3", ClipLookMore | ClipHigh, PlayOnce},
    {"highlookextra_2", ClipLookMore | ClipHigh, PlayOnce},
    {"highlookextra_1", ClipLookMore | ClipHigh, PlayOnce},
    {"wobble_low", ClipWobble | ClipLow, PlayOnce},
    {"wobble_high", ClipWobble | ClipHigh, PlayOnce},
    {"wobble_normal", ClipWobble | ClipNormal, PlayOnce},
    Begin("failwheelie_1", ClipWheelie | ClipSlow, 3, "fwfinish_1"),
    Begin("failwheelie_2", ClipWheelie | ClipFast, 3, "fwfinish_2"),
    Begin("failendo_1", ClipEndo | ClipSlow, 3, "fefinish_1"),
    Begin("failendo_2", ClipEndo | ClipFast, 3, "fefinish_2"),
    Middle("fwfinish_1", ClipOnce, 3, 5),
    Middle("fefinish_2", ClipOnce, 3, 5),
    Middle("fwfinish_2", ClipOnce, 3, 4),
    Middle("fefinish_1", ClipOnce, 3, 4),
    Begin("lowside_beg", ClipLowside, 1),
    Middle("beg_pos1", ClipOnce, 1, 4),
    Middle("beg_pos2", ClipOnce, 1, 5),
    Middle("beg_pos3", ClipOnce, 1, 6),
    Middle("beg_pos4", ClipOnce, 1, 7),
    Middle("beg_pos5", ClipOnce, 1, 8),
    Middle("beg_pos6", ClipOnce, 1, 9),
    Middle("six_three", ClipOnce, 9, 6),
    Middle("four_three", ClipOnce, 7, 6),
    Once(Middle("extend1_1", ClipOnce, 4, 4)),
    Middle("extend2_4", ClipOnce, 5, 7),
    Middle("extend3_1", ClipOnce, 6, 4),
    Middle("extend3_4", ClipOnce, 6, 7),
    Middle("extend5_6", ClipOnce, 8, 9),
    Middle("extend6_5", ClipOnce, 9, 8),
    Middle("extend4_5", ClipOnce, 7, 8),
    Middle("extend3_6", ClipOnce, 6, 9),
    Middle("B_extend1_6", ClipOnce, 4, 9),
    Middle("B_extend1_3", ClipOnce, 4, 6),
    GettingUp("recover1d", 4),
    GettingUp("recover1b", 4),
    GettingUp("recover1", 4),
    GettingUp("recover2", 5),
    GettingUp("recover3", 6),
    GettingUp("recover3b", 6),
    GettingUp("recover3c", 6),
    GettingUp("recover3d", 6),
    GettingUp("recover4", 7),
    GettingUp("recover5", 8),
    GettingUp("recover6", 9),
    Bounce("rebound_1_2", ClipRebound, 4, 5),
    Bounce("rebound_2_1", ClipRebound, 5, 4),
    Bounce("rebound_3_5", ClipRebound, 6, 8),
    Bounce("rebound_4_1", ClipRebound, 7, 4),
    Bounce("rebound_5_5", ClipRebound, 8, 8),
    Bounce("rebound_6_2", ClipRebound, 9, 5),
    Bounce("slowbound1_1", ClipSlowRebound, 4, 4),
    Bounce("slowbound2_4", ClipSlowRebound, 5, 7),
    Bounce("slowbound3_2", ClipSlowRebound, 6, 5),
    Bounce("slowbound4_4", ClipSlowRebound, 7, 7),
    Bounce("slowbound5_5", ClipSlowRebound, 8, 8),
    Bounce("slowbound6_5", ClipSlowRebound, 9, 8),
    Once(Middle("tumble1", ClipTumbling, 4, 4)),
    Middle("one_two_tr", ClipTumbling, 4, 5),
    Middle("five_three_tr", ClipTumbling, 8, 6),
    Middle("six_four_tr", ClipTumbling, 9, 7),
    Middle("three_four_tr", ClipTumbling, 6, 7),
    Middle("extend2_6", ClipTumbling, 5, 9),
    Middle("extend5_1", ClipTumbling, 8, 4),
    Middle("s_tumble_26", ClipTumbling, 5, 9),
    Middle("s_tumble_33", ClipTumbling, 6, 6),
    Middle("s_tumble_44", ClipTumbling, 7, 7),
    Middle("s_tumble_55", ClipTumbling, 8, 8),
    Middle("s_tumble_66", ClipTumbling, 9, 9),
    Middle("longtumble_1_2", ClipTumbling, 4, 5),
    Middle("longtumble_2_1", ClipTumbling, 5, 4),
    Middle("longtumble_3_5", ClipTumbling, 6, 8),
    Middle("longtumble_4_4", ClipTumbling, 7, 7),
    Middle("longtumble_5_6", ClipTumbling, 8, 9),
    Middle("longtumble_5_4", ClipTumbling, 8, 7),
    Middle("longtumble_6_5", ClipTumbling, 9, 8),
    Thrown("highside_beg", ClipHighside, 2),
    Middle("highside_fly1", ClipOnce, 2, 10),
    Middle("highside_fly2", ClipOnce, 2, 11),
    Middle("highsidefly_3", ClipOnce, 2, 12),
    Middle("highside_fly4", ClipOnce, 2, 13),
    Middle("highside_fly5", ClipOnce, 2, 14),
    Middle("highside_fly6", ClipOnce, 2, 15),
    Middle("fly6intopos_1", ClipOnce, 15, 4),
    Middle("fly6intopos_2", ClipOnce, 15, 5),
    Middle("fly5intopos_6", ClipOnce, 14, 9),
    Middle("fly5intopos_3", ClipOnce, 14, 6),
    Middle("fly4intopos_2", ClipOnce, 13, 5),
    Middle("fly4intopos_1", ClipOnce, 13, 4),
    Middle("fly3intopos_4", ClipOnce, 12, 7),
    Middle("hilandtopos_4then5", ClipTumbling, 12, 8),
    Middle("hilandtopos_2", ClipOnce, 11, 5),
    Middle("hilandtopos_2then1", ClipTumbling, 11, 4),
    Middle("hilandtopos_1", ClipOnce, 10, 4),
    Middle("hilandtopos_1then2", ClipTumbling, 10, 5),
    Middle("hilandtopos_1then2b", ClipTumbling, 10, 5),
}};

/// The record that a name means; of two, the played one.
static const RiderClip* FindClip(const RiderAssets& assets, const char* name)
{
    for (const auto* const table : {&assets.played, &assets.poses})
        for (const RiderClip& clip : *table)
            if (std::strcmp(clip.name, name) == 0)
                return &clip;
    return nullptr;
}

RiderAssets::RiderAssets()
{
    for (const ClipRecord& record : poseClipRecords)
        poses.emplace_back(record).frames.emplace(
            "riders/animations/" + std::string(record.name) + ".animclip", skeleton);
    for (const ClipRecord& record : playedClipRecords)
        played.emplace_back(record).movement.emplace(
            "riders/animations/" + std::string(record.name) + ".animclipz", skeleton);
    for (auto* const table : {&poses, &played})
        for (RiderClip& clip : *table)
            if (clip.next)
                clip.following = FindClip(*this, clip.next);
    brake = FindClip(*this, "Brake");
    extreme = FindClip(*this, "extreme");
    highLow = FindClip(*this, "high_low");
    endo = FindClip(*this, "endo1");
    wheelie = FindClip(*this, "wheelie1");
    donut = FindClip(*this, "donut");
    powerslide = FindClip(*this, "donut_alternative");
}
