#pragma once
// How each kind of engine sounds: settings out of its ".engine" file. Bikes name their kind; the first race with one of
// them reads the file.

#include "core/TweakVariables.h"
#include "gamedata/BikeModels.h"
#include "gamedata/SettingsBlock.h"
#include "sound/Samples.h"

#include <array>

/// The recordings from which an engine's sound is mixed.
enum EnginePart : int
{
    IdlePart,
    AccPart, ///< with the throttle open
    DecPart, ///< and closed
    HighPart,
    TopPart, ///< fast, with the throttle open
    enginePartCount
};

/// One of them when all five play together. Curves run over the revs, from standstill to the end of the dial.
struct EnginePartMix
{
    FloatTweakList<8> volume, pitch;
    // How restless it is: the largest change in a step, and how far it strays in all
    FloatTweakVariable pitchFlutterSpeed, pitchFlutter, volumeFlutterSpeed, volumeFlutter;
};

/// Times are steps. Two ways of mixing: four-stroke engines blend all parts, others have only acc and dec.
class EngineSound : private SettingsBlock
{
public:
    explicit EngineSound(const std::string& name);

    Sample SampleOf(EnginePart part) const { return Sample::Engine + sampleNumbers[size_t(part)]; }

    // For all ways of mixing

    std::array<IntTweakVariable, enginePartCount> sampleNumbers;
    std::array<FloatTweakVariable, enginePartCount> partVolumes;
    FloatTweakVariable computerVolume; ///< of computer riders
    IntTweakVariable attackTime{Key("basic/engine_attack_time"), 0, 0, 120};
    IntTweakVariable decayTime{Key("basic/engine_decay_time"), 0, 0, 120};
    IntTweakVariable quietTimeDown{Key("basic/engine_gear_change_down_quiet_time"), 0, 0, 120};
    IntTweakVariable quietTimeUp{Key("basic/engine_gear_change_up_quiet_time"), 0, 0, 120};
    FloatTweakVariable gearChangeVolume{Key("basic/engine_gear_change_level"), 0.0f, 0.0f, 1.0f};

    // Two parts

    FloatTweakVariable accBasePitch{Key("basic/acc_base_pitch"), 0.0f, 0.01f, 1.0f};
    FloatTweakVariable accPitchRange{Key("basic/acc_pitch_range"), 0.0f, 0.01f, 5.0f};
    FloatTweakVariable decBasePitch{Key("basic/dec_base_pitch"), 0.0f, 0.01f, 1.0f};
    FloatTweakVariable decPitchRange{Key("basic/dec_pitch_range"), 0.0f, 0.01f, 5.0f};
    FloatTweakVariable pitchPerGear{Key("basic/pitch_per_gear"), 0.0f, 0.0f, 1.0f};
    FloatTweakVariable gearPitchDamp{Key("basic/gear_pitch_damp"), 0.0f, 0.0f, 1.0f};
    FloatTweakVariable accWhenClosed{Key("basic/acc_when_dec_multiplier"), 0.0f, 0.0f, 2.0f};
    // These count only where the filter is not bypassed.
    FloatTweakVariable pitchScale{Key("basic/pscale"), 0.0f, 0.0f, 2.0f};
    FloatTweakVariable pitchOffset{Key("basic/poff"), 0.0f, -1.0f, 1.0f};
    FloatTweakVariable volume{Key("basic/vol"), 0.0f, 0.0f, 4.0f};
    BoolTweakVariable bypassFilter{Key("filter/bypass_filter_and_eq"), false};

    // All parts

    FloatTweakVariable openingLag{Key("4sample/acc_attack_hysteresis"), 0.85f, 0.0f, 1.0f};
    FloatTweakVariable closingLag{Key("4sample/acc_release_hysteresis"), 0.85f, 0.0f, 1.0f};
    /// How far an open throttle moves the curves up, over the revs.
    FloatTweakList<6> throttleShift{Key("4sample/acc_contribution"), 0, 1, {0.85f, 0.35f, 0.2f, 0.05f, 0, 0}};
    std::array<EnginePartMix, enginePartCount> parts;
    std::array<FloatTweakVariable, 10> gearVolumes, gearPitches;

    // Backfires

    IntTweakVariable backfireSample{Key("backfiring/backfire_sample"), 0, 0, 1};
    FloatTweakVariable backfireBraking{Key("backfiring/backfire_level"), 0.0f, 0.0f,
                                       0.3f}; ///< m/s lost in a step
    FloatTweakVariable backfireSpeed{Key("backfiring/backfire_min_vel"), 0.0f, 0.0f, 100.0f}; ///< m/s
    FloatTweakVariable backfireChance{Key("backfiring/backfire_prob"), 0.0f, 0.0f, 2.0f};
    FloatTweakVariable backfirePitch{Key("backfiring/backfire_pitch"), 0.0f, 0.0f, 2.0f};
    FloatTweakVariable backfirePitchSpread{Key("backfiring/backfire_pitch_rand"), 0.0f, 0.0f, 1.0f};
    FloatTweakVariable backfireVolume{Key("backfiring/backfire_volume"), 0.0f, 0.0f, 2.0f};
    FloatTweakVariable backfireVolumeSpread{Key("backfiring/backfire_volume_rand"), 0.0f, 0.0f, 1.0f};
    IntTweakVariable backfireDelay{Key("backfiring/backfire_start_delay"), 0, 0, 120};
    IntTweakVariable backfireLength{Key("backfiring/backfire_length"), 0, 0, 120};
    IntTweakVariable backfireGap{Key("backfiring/backfire_pop_gap"), 0, 0, 60};
    BoolTweakVariable backfireTwice{Key("backfiring/backfire_double"), false};
    FloatTweakVariable secondPitch{Key("backfiring/backfire_double_pitch_offset"), 0.0f, -1.0f, 1.0f};
    FloatTweakVariable secondVolume{Key("backfiring/backfire_double_volume_offset"), 0.0f, -1.0f, 1.0f};

    // Files may set these without effect: a filter and a distortion that the mixer lacks, and a pause after backfires

    IntTweakVariable backfireRestart{Key("backfiring/backfire_restart_delay"), 0, 0, 120};
    FloatTweakVariable unusedFrequencies[5] = {
        {Key("filter/min_revs_filter_cutoff"), 0.0f, 0.0f, 44100.0f},
        {Key("filter/max_revs_filter_cutoff"), 0.0f, 0.0f, 44100.0f},
        {Key("filter/eq_freq"), 0.0f, 0.0f, 44100.0f},
        {Key("backfiring/backfire_filter_cutoff"), 0.0f, 0.0f, 44100.0f},
        {Key("backfiring/backfire_eq_freq"), 0.0f, 0.0f, 44100.0f}};
    FloatTweakVariable unusedStrengths[9] = {{Key("filter/min_revs_filter_res"), 0.0f, 0.0f, 24.0f},
                                             {Key("filter/max_revs_filter_res"), 0.0f, 0.0f, 24.0f},
                                             {Key("filter/eq_gain"), 0.0f, -24.0f, 24.0f},
                                             {Key("filter/eq_q"), 0.0f, 0.0f, 7.0f},
                                             {Key("backfiring/backfire_filter_res"), 0.0f, 0.0f, 24.0f},
                                             {Key("backfiring/backfire_eq_gain"), 0.0f, -24.0f, 24.0f},
                                             {Key("backfiring/backfire_eq_q"), 0.0f, 0.0f, 7.0f},
                                             {Key("distortion/distortion_gain"), 0.0f, 0.0f, 50.0f},
                                             {Key("4sample/distortion_gain"), 0.0f, 0.0f, 50.0f}};
    IntTweakVariable unusedRevs[3] = {{Key("distortion/dist_min_revs"), 0, 0, 14000},
                                      {Key("distortion/dist_max_revs"), 0, 0, 14000},
                                      {Key("distortion/dist_min_gear"), 0, -5, 5}};
};

/// The sound of a model's kind of engine. Without its file it is silent; each file is read once per run.
const EngineSound& LoadEngineSound(const BikeModelData& model);
