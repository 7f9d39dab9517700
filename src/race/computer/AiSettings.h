#pragma once
// The numbers by which computer riders ride. A track retunes them in its "tracks/NAME/NAME.aiparams".
// Across the road 1 is half its width; speeds are metres a second where nothing else is said.

#include "core/TweakVariables.h"

struct Track;

/// A stretch that is ridden at a given speed, whatever its bends allow.
struct SpeedOverride
{
    explicit SpeedOverride(const char* key);
    void Clear();

    IntTweakVariable point;       ///< of the road; -1 none
    IntTweakVariable range;       ///< points on either side of it
    FloatTweakVariable speed;     ///< mph
    BoolTweakVariable isReversed; ///< counts on the reversed track instead
};

struct AiSettings
{
    /// The controls' defaults suit riders who skip this many ticks between two decisions.
    IntTweakVariable numFramesToSkip{"ai/num_frames_to_skip", 0, 0, 60};
    /// A rider always heads for this place across the road, when it is above 0.01 in size.
    FloatTweakVariable forceOffset{"ai/force_offset", 0, -2, 2};

    struct Speed
    {
        FloatTweakList<30> byBend{"ai/speed/curvature_to_speed", 0, 250}; ///< mph
        FloatTweakVariable tightestBend{"ai/speed/curvature_to_speed_max_curve", 0.4f, 0,
                                        1};                ///< the tightest one, at the list's end
        BoolTweakVariable update{"ai/speed/update", true}; ///< the values above have changed
        IntTweakVariable lookAheadStart{"ai/speed/LookAheadStart", 5, 0, 10}; ///< points
        IntTweakVariable lookAheadEnd{"ai/speed/LookAheadEnd", 50, 0, 100};
        FloatTweakVariable slowest{"ai/speed/clamp", 20, 0, 100}; ///< whatever the bends
        FloatTweakVariable fast{"ai/speed/ApproxMaxVel", 70, 0,
                                100}; ///< where looking ahead and steering stop growing
        FloatTweakVariable braking{"ai/speed/brakingaccel", -17.5f, -25, 0}; ///< metres per second squared
        FloatTweakVariable brakingDistanceFactor{"ai/speed/dist_multiplier", 1.6f, 0, 5}; ///< factor on that
        FloatTweakVariable fudge{"ai/speed/fudge", 0.9f, 0, 2};                           ///< safety factor
        /// How much of a rider's pace counts, by difficulty: with less than all of it everybody rides closer to the
        /// best.
        FloatTweakVariable paceShares[4] = {{"ai/speed/pace_share/easy", 1, 0, 1},
                                            {"ai/speed/pace_share/normal", 1, 0, 1},
                                            {"ai/speed/pace_share/hard", 1, 0, 1},
                                            {"ai/speed/pace_share/legend", 1, 0, 1}};
        /// Slow riders are slow in bends: the closer a straight comes to allowing this speed, the less they lag behind.
        FloatTweakVariable equalAt{"ai/speed/equal_at", 110, 1, 250}; ///< metres a second
        FloatTweakVariable deadBand{"ai/speed/TooFastAmount", 1, -1000000,
                                    1000000}; ///< over the wanted speed
        FloatTweakVariable throttle{"ai/speed/accelmult", 0.9f, -1000000,
                                    1000000}; ///< for each missing metre a second
        FloatTweakVariable brake{"ai/speed/brakemult", 0.8f, -1000000, 1000000}; ///< for each one too many

        struct OffLine ///< what leaving one's line costs
        {
            FloatTweakVariable tolerance{"ai/speed/off_spline/tolerance", 0.3f, 0, 1};
            FloatTweakVariable loss{"ai/speed/off_spline/loss", 0.6f, 0, 10};
            FloatTweakVariable least{"ai/speed/off_spline/min", 0.1f, 0, 1};
        } offLine;

        SpeedOverride overrides[8] = {
            SpeedOverride("ai/speed/override/0"), SpeedOverride("ai/speed/override/1"),
            SpeedOverride("ai/speed/override/2"), SpeedOverride("ai/speed/override/3"),
            SpeedOverride("ai/speed/override/4"), SpeedOverride("ai/speed/override/5"),
            SpeedOverride("ai/speed/override/6"), SpeedOverride("ai/speed/override/7")};
    } speed;

    struct Turning
    {
        FloatTweakVariable lookAheadSlow{"ai/turning/lookahead_start_min", 5, 1,
                                         200}; ///< metres, when standing
        FloatTweakVariable lookAheadFast{"ai/turning/lookahead_start_max", 50, 1, 200}; ///< at `Speed::fast`
        FloatTweakVariable strengthInside{"ai/turning/strength_inside_spline", 1.5f, 0.1f, 5};
        FloatTweakVariable strengthOnLine{"ai/turning/strength_on_spline", 1.85f, 0.1f, 5};
        FloatTweakVariable strengthOutside{"ai/turning/strength_outside_spline", 2.2f, 0.1f, 5};
        FloatTweakVariable fullyAside{"ai/turning/strength_sens", 2.3f, 0,
                                      5}; ///< where the outer two count in full
        FloatTweakVariable correction{"ai/turning/SplineCorrection", -0.7f, -1,
                                      1}; ///< for each metre off the line
        FloatTweakVariable damping{"ai/turning/SplineCorrectionDifferential", 0, -2,
                                   2}; ///< for each metre a second
        FloatTweakVariable gain{"ai/turning/TurnSpeedMultBase", 1, 0, 5};
        FloatTweakVariable gainBySpeed{"ai/turning/TurnSpeedMultScale", 5, 0, 10}; ///< added at `Speed::fast`
        FloatTweakVariable farPointLoss{"ai/turning/AngleMultStep", 0.8f, 0,
                                        2}; ///< how much less the second point counts
        FloatTweakVariable hardTurnSpeed{"ai/high_turn_slowdown", 0.7121f, 0,
                                         1}; ///< lowest share of the speed there
        /// While the bike still leans to the other side.
        FloatTweakVariable accelerationBoost{"ai/accelboost", 2, 1, 2}, turnBoost{"ai/turnboost", 2, 1, 2};
        FloatTweakVariable swerve{"ai/turning/swerve", 0.05f, 0, 1}; ///< share of a change of lane in a tick
        FloatTweakVariable avoidWidth{"ai/turning/avoid_amount", 0.7f, 0,
                                      2}; ///< blocked on either side of a bike
    } turning;

    struct Controls ///< the share of its remaining way that a control covers in a tick
    {
        explicit Controls(int skippedFrames);
        FloatTweakVariable throttle, brake, steer, weight;
    } controls{numFramesToSkip};

    struct Others ///< the bikes around
    {
        FloatTweakVariable lookBehind{"ai/lookbehind", -2, -5, 5}; ///< metres; farther back they don't count
        FloatTweakVariable width{"ai/obst/CrossExtent", 0.15f, 0, 2}; ///< near enough to be in the way
        FloatTweakVariable minClosingSpeed{"ai/obst/RelVelMin", 1, -10, 100};
        FloatTweakVariable followWidth{"ai/follow/avoid_amount", 0.1f, 0,
                                       2}; ///< near enough to slow down behind
        FloatTweakVariable followDistance{"ai/follow/target_dist", 4, 0, 10}; ///< metres
        FloatTweakVariable aggression{"ai/follow/aggression", 0.1f, 0, 2};    ///< towards people
    } others;

    struct Weave ///< drifting slowly from side to side
    {
        FloatTweakVariable amount{"ai/random_offset_amount", 0, 0, 1};
        FloatTweakVariable period{"ai/random_offset_wavelength", 20, 10, 30}; ///< seconds
        FloatTweakVariable spread{"ai/random_offset_randomness", 1, 0, 1}; ///< of the period over the riders
        FloatTweakVariable limit{"ai/random_offset_clamp", 0.95f, 0, 1};
    } weave;

    struct Wheelie
    {
        BoolTweakVariable always{"ai/wheelie/do", false};
        FloatTweakVariable safety{"ai/wheelie/safety", 0.4f, 0,
                                  0.99f}; ///< how upright the bike is where it ends
    } wheelie;

    struct CatchUp ///< pace by how the race stands; places in 65536ths of a lap
    {
        FloatTweakVariable forceSpeed{"ai/catchup/forcespeedmult", 0, 0, 1};    ///< above 0.1: for everybody
        FloatTweakVariable speedLead{"ai/catchup/speedmaxdist", 2048, 0, 8192}; ///< that costs nothing yet
        FloatTweakVariable speedRange{"ai/catchup/speedrange", 2048, 0, 8192};
        FloatTweakVariable accelerationLead{"ai/catchup/accelmaxdist", 2048, 0, 8192}; ///< that halves it
        FloatTweakVariable careerExtra{"ai/catchup/difficulty/gpmode_increment", 0, 0, 1};
        FloatTweakVariable forceDifficulty{"ai/catchup/difficulty/force", -1, -1, 3}; ///< above -0.5
        FloatTweakVariable groupSpacing{"ai/catchup/dist", 150, 0, 1000};             ///< metres
        FloatTweakVariable fastest{"ai/catchup/maxspeed", 0.95f, 0, 1};
        FloatTweakVariable slowest{"ai/catchup/minspeed", 0.45f, 0, 1}; ///< when waiting; nobody crawls
        FloatTweakVariable inRain{"ai/catchup/rainspeed", 0.9f, 0, 1};  ///< share of the pace in the dry
        /// Everybody is eager at first, so that nobody runs into the field before the first corner.
        FloatTweakVariable eagerFor{"ai/catchup/eager_start", 15, 0, 60}; ///< seconds
        IntTweakVariable reactionTime{"ai/max_start_time", 15, 0, 60};    ///< the slowest; ticks
    } catchUp;
};
extern AiSettings aiSettings;

/// Undoes what the last track changed about speeds, then applies the track's own file.
void LoadAiParams(const Track& track);
