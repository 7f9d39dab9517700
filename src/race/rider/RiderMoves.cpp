#include "race/rider/RiderMoves.h"

#include "race/Race.h"
#include "race/rider/RiderTweaks.h"

#include <algorithm>

/// From here on a pedal or stick counts as used; a pedal's full travel is 255, a stick's 127.
constexpr int lightTouch = 30;

static bool IsBefore(const Race& race, StartStep step)
{
    return race.start.step < step;
}

/// Metres a tick.
static float Pace(const Rider& rider)
{
    return Vec3Length(rider.bike.pose.frameMove);
}

/// However he brakes, and whoever does it for him.
static int BrakeInput(const Rider& rider)
{
    const Input& controls = rider.bike.controls;
    return std::max(
        {int(controls.brake), int(controls.frontBrake), int(rider.bike.physics->body.brakeTarget * 255)});
}
static int ThrottleInput(const Rider& rider)
{
    return std::max(int(rider.bike.controls.throttle), int(rider.bike.physics->body.throttleTarget * 255));
}

/// How low he lies on the tank: 0 sitting up to 1.
static float TuckAmount(const Rider& rider)
{
    const float lowest = riderTweaks.tiltMin, range = riderTweaks.tiltMax - lowest;
    return range > 0 ? std::clamp((rider.bike.physics->body.riderPosition - lowest) / range, 0.0f, 1.0f)
                     : 0.5f;
}

// From one movement to another

void SetClip(Rider& rider, const RiderClip* clip)
{
    rider.clip = clip;
    rider.clipFrame = rider.blendTicks = 0;
    rider.player.Start(clip && clip->movement ? &*clip->movement : nullptr);
}

/// One of those that answer, chosen by the rider's own random numbers. No rider does what another one has just begun,
/// unless he has no choice.
static const RiderClip* Choose(Rider& rider, const std::vector<RiderClip>& table, uint32_t request, int from,
                               int to)
{
    std::array<const RiderClip*, playedClipCount> answers;
    int count = 0;
    for (const RiderClip& clip : table)
        if (clip.Matches(request, from, to) && !(clip.noRepeat && rider.clip == &clip))
            answers[size_t(count++)] = &clip;
    if (count == 0)
        return nullptr;
    const int choice = Draw(rider, count);
    const RiderClip* const chosen = answers[size_t(choice)];
    return chosen == rider.assets.lastPlayed ? answers[size_t((choice + 1) % count)] : chosen;
}

void ChoosePose(Rider& rider, uint32_t request)
{
    SetClip(rider, Choose(rider, rider.assets.poses, request, CrashAny, CrashAny));
    if (rider.clip)
        rider.clip->handler(rider, false);
}

bool ChooseMovement(Rider& rider, uint32_t request, int from, int to)
{
    const RiderClip* const clip = Choose(rider, rider.assets.played, request, from, to);
    SetClip(rider, clip);
    if (clip)
        rider.assets.lastPlayed = clip;
    return clip != nullptr;
}

static void GoOnRiding(Rider& rider)
{
    rider.riding.brake = 0; // else he would sit up at once
    rider.riding.stuntFrame = 0;
    SetClip(rider, rider.assets.extreme);
    Ride(rider, false);
}

/// How far he follows a frame when he eases into the movement over this many ticks.
static float EaseIn(Rider& rider, int ticks)
{
    if (rider.skipsEasing)
        return 1;
    rider.blendTicks = std::min(rider.blendTicks + 1, ticks);
    return float(rider.blendTicks) / float(ticks);
}

bool PlayFrame(Rider& rider, float weight, int easeTicks, bool mirrored)
{
    const AnimFrame* const frame = rider.player.Step();
    if (!frame)
        return false;
    ++rider.clipFrame;
    const float ease = EaseIn(rider, easeTicks);
    rider.pose.BlendSample(*frame, rider.skipsEasing ? 1 : weight * ease, mirrored);
    return true;
}

static void ShowFrame(Rider& rider, const RiderClip& clip, int frame, float weight, bool mirrored = false)
{
    const AnimClip& frames = *clip.frames;
    rider.pose.BlendSample(frames.Frame(std::clamp(frame, 0, frames.FrameCount() - 1)), weight, mirrored);
}

/// Shows the current movement's frame, which he eases into.
static void ShowClipFrame(Rider& rider, int easeTicks)
{
    ShowFrame(rider, *rider.clip, rider.clipFrame, EaseIn(rider, easeTicks));
}

constexpr int slowly = 22, quickly = 12; ///< ticks to ease into a movement

// What may interrupt a movement. The first that does ends the tick.

static bool CheckCrash(Rider& rider)
{
    if (!rider.bike.physics->body.crashed)
        return false;
    BeginCrash(rider);
    return true;
}

struct NearCrash
{
    float GPBike::*risk;
    uint32_t kind;
    const FloatTweakVariable& threshold;
    int severity;
};

/// He flinches when the bike comes close to throwing him.
static bool CheckNearCrash(Rider& rider)
{
    static const auto& limits = riderTweaks.fakeCrash;
    static const NearCrash table[] = {
        {&GPBike::crashRiskImpact, ClipNearHit, limits.collisionHard, NearHard},
        {&GPBike::crashRiskImpact, ClipNearHit, limits.collisionMedium, NearMedium},
        {&GPBike::crashRiskImpact, ClipNearHit, limits.collisionGentle, NearGentle},
        {&GPBike::crashRiskImpact, ClipNearHit, limits.collisionSoft, NearSoft},
        {&GPBike::crashRiskRoll, ClipNearSteer, limits.steerHard, NearHard},
        {&GPBike::crashRiskRoll, ClipNearSteer, limits.steerGentle, NearGentle},
        {&GPBike::crashRiskSlide, ClipNearSlide, limits.slideHard, NearHard},
        {&GPBike::crashRiskSlide, ClipNearSlide, limits.slideGentle, NearGentle},
        {&GPBike::crashRiskLean, ClipNearLean, limits.leanHard, NearHard},
        {&GPBike::crashRiskLean, ClipNearLean, limits.leanGentle, NearGentle},
    };
    for (const NearCrash& row : table)
        if (rider.bike.physics->body.*row.risk > row.threshold)
            return ChooseMovement(rider, row.kind, CrashAny, row.severity);
    return false;
}

/// The rear wheel spins on the spot, or slides at walking pace: throttle against the front brake. The brake that holds
/// a bike on the grid by itself doesn't make a donut.
static bool IsDonut(const Rider& rider)
{
    constexpr int firmly = 76;
    return rider.bike.physics->body.throttle > 0.3f && rider.bike.controls.frontBrake > firmly;
}
static bool CheckDonut(Rider& rider)
{
    const GPBike& body = rider.bike.physics->body;
    if (Dot(body.linearVelocity, body.linearVelocity) >= riderTweaks.maxDonutSpeedSquared)
        return false;
    if (!body.powersliding && !IsDonut(rider))
        return false;
    SetClip(rider, body.powersliding ? rider.assets.powerslide : rider.assets.donut);
    rider.clip->handler(rider, false);
    return true;
}

static bool CheckReversing(Rider& rider)
{
    const Input& controls = rider.bike.controls;
    const int others = std::max(ThrottleInput(rider), controls.frontBrake + controls.backBrake);
    return rider.bike.physics->body.gearbox.shiftRequest == ShiftRequest::Reverse &&
           BrakeInput(rider) > others + 128 && ChooseMovement(rider, ClipReversing);
}

static bool CheckStop(Rider& rider)
{
    const float pace = Pace(rider), slow = riderTweaks.stopSpeed;
    if (pace >= slow && !(pace < 2 * slow && BrakeInput(rider) > 20))
        return false;
    ChoosePose(rider, ClipStopping | clipAnyFoot);
    return true;
}

// Looks and gestures

static bool IsNear(const Rider& rider, const RaceBike& other)
{
    const Vector3 way = other.pose.position - rider.bike.pose.position;
    return Dot(way, way) < riderTweaks.lookBackDistanceSquared;
}
static bool IsToTheLeft(const Rider& rider, const RaceBike& other)
{
    return Dot(other.pose.position - rider.bike.pose.position, rider.bike.Side()) > 0;
}

/// Whoever follows in the race, if anybody does.
static const RaceBike* FindFollower(const RaceBike& bike)
{
    const std::vector<RaceBike*>& order = bike.race.order;
    const auto place = std::find(order.begin(), order.end(), &bike);
    if (place == order.end() || place + 1 == order.end() || place[1]->absent)
        return nullptr;
    return place[1];
}

/// He can spare a hand for a moment.
static bool HasTime(const Rider& rider)
{
    return std::abs(rider.bike.controls.steer) < lightTouch && BrakeInput(rider) < 64 &&
           rider.riding.brake <= 0;
}

/// Now and then he looks to see who is behind him.
static bool WantsToLook(Rider& rider)
{
    auto& look = rider.look;
    look.timer -= look.timer > 0;
    look.wait -= look.wait > 0;
    if (look.timer > 0 || look.holdsButton)
        return true;
    const RaceBike* const other = look.wait == 0 && HasTime(rider) ? FindFollower(rider.bike) : nullptr;
    if (!other || other == look.seen || !IsNear(rider, *other))
        return false;
    look.wait = Draw(rider, riderTweaks.lookBackInterval);
    look.timer = Draw(rider, riderTweaks.lookBackTime);
    look.toLeft = IsToTheLeft(rider, *other);
    look.seen = other;
    return look.timer > 0;
}

static uint32_t LookVariant(const Rider& rider)
{
    return TuckAmount(rider) < 0.4f ? ClipHigh : ClipLow;
}

static bool CheckLook(Rider& rider)
{
    const bool wants = WantsToLook(rider);
    const uint32_t kind = rider.clip->Kind();
    const bool looks = kind == ClipLookStart || kind == ClipLook;
    if (wants && !looks)
        return ChooseMovement(rider, ClipLookStart | LookVariant(rider));
    if (wants)
        return false;
    rider.look.timer = -1;
    if (kind != ClipLook)
        return false;
    rider.mirrored = rider.look.toLeft;
    return ChooseMovement(rider, ClipLookFinish | rider.clip->Variants());
}

/// Somebody has bumped into him, and gets to see what he thinks of it.
static bool CheckFistShake(Rider& rider)
{
    if (rider.hitTicks <= 0 || !rider.hitBy || !HasTime(rider) || Draw(rider, 10) != 0)
        return false;
    const RaceBike& other = *rider.hitBy;
    rider.hitBy = nullptr;
    if (other.absent || !IsNear(rider, other) ||
        Dot(rider.bike.pose.position - other.pose.position, rider.bike.pose.heading) < 0)
        return false;
    const bool toLeft = IsToTheLeft(rider, other);
    const bool shakes = ChooseMovement(rider, ClipFistShake);
    rider.mirrored = toLeft;
    return shakes;
}

// Riding

/// One frame a tick towards the one at this share of a clip.
static void Approach(int& frame, const RiderClip& clip, float share, bool atOnce)
{
    const int target = int(share * float(clip.frames->FrameCount() - 1) + 0.5f);
    frame = atOnce ? target : frame + std::clamp(target - frame, -1, 1);
}

/// Those who steer gently stay with the bike; racers hang off it.
static bool IsRacing(Rider& rider)
{
    auto& riding = rider.riding;
    const int steer = rider.bike.controls.steer, change = std::abs(steer - rider.bike.previousControls.steer);
    if (change > 50)
        riding.swervingTicks = 0;
    if (change < 3 && std::abs(steer) > 1 && std::abs(steer - riding.heldSteer) > 3)
        riding.steadyTicks = 0;
    if (riding.swervingTicks < 15)
        riding.heldSteer = steer;
    const bool isRacing =
        riding.swervingTicks < riding.steadyTicks || rider.bike.pose.speed > riderTweaks.maxGentleSpeed;
    ++riding.swervingTicks;
    ++riding.steadyTicks;
    return isRacing;
}

static void Lean(Rider& rider)
{
    auto& riding = rider.riding;
    const float lean = rider.bike.physics->body.leanAngle, steer = float(rider.bike.controls.steer) / 128;
    const float target = IsRacing(rider) ? lean * -0.033f + steer * 0.01f : lean * -0.01f + steer * 0.7f;
    riding.lean = std::clamp(riding.fromRest ? target : riding.lean * 0.8f + target * 0.2f, -1.0f, 1.0f);
    if (std::fabs(riding.lean) < 0.001f)
        riding.lean = 0;
    rider.mirrored = riding.lean < 0;
    const float amount = std::fabs(riding.lean);
    Approach(riding.leanFrame, *rider.assets.extreme, amount, riding.fromRest);
    ShowFrame(rider, *rider.assets.extreme, riding.leanFrame, rider.skipsEasing ? 1 : amount * 0.1f,
              rider.mirrored);
}

static void Tuck(Rider& rider, float weight)
{
    Approach(rider.riding.tuckFrame, *rider.assets.highLow, TuckAmount(rider), rider.riding.fromRest);
    ShowFrame(rider, *rider.assets.highLow, rider.riding.tuckFrame, weight);
}

/// A dab at the brake makes him sit up for about as long as it lasted.
static void Brake(Rider& rider)
{
    auto& riding = rider.riding;
    constexpr float fast = 8.0f / 27; ///< metres a tick
    constexpr int longDab = 31;
    const int input = BrakeInput(rider);
    float target = Pace(rider) > fast ? float(input) / 256 : 0;
    if (input > 32)
        ++riding.brakeHold;
    else if (riding.brakeHold >= longDab)
        riding.brakeHold = 0;
    else if (riding.brakeHold > 0)
    {
        target = riding.brake;
        --riding.brakeHold;
    }
    if (target > 0.5f && target > riding.brake)
        riding.brake += 0.03f;
    else if (target < riding.brake && riding.brakeHold == 0)
        riding.brake -= 0.05f;
    riding.brake = std::clamp(riding.brake, 0.0f, 1.0f);
    if (riding.brake <= 0)
        return;
    const int last = rider.assets.brake->frames->FrameCount() - 1;
    ShowFrame(rider, *rider.assets.brake, int(riding.brake * float(last)),
              riding.brake * riding.brake * riding.brake);
}

/// On one wheel.
static void BalanceStunt(Rider& rider)
{
    auto& riding = rider.riding;
    const BikePose& pose = rider.bike.pose;
    if (!pose.wheelie && !pose.stoppie)
    {
        riding.stuntFrame -= riding.stuntFrame > 0;
        return;
    }
    const RiderClip& clip = pose.wheelie ? *rider.assets.wheelie : *rider.assets.endo;
    riding.stuntFrame = std::min(riding.stuntFrame + 1, clip.frames->FrameCount() - 2);
    // The further he is into it, the more firmly he holds it.
    const float firmness = (riding.fromRest ? 0.3f : 0.6f) * std::min(float(riding.stuntFrame) / 12, 1.0f);
    ShowFrame(rider, clip, riding.stuntFrame, firmness);
}

static void ChangeGear(Rider& rider)
{
    auto& riding = rider.riding;
    const int gear = rider.bike.physics->body.gearbox.currentGear;
    if (gear != riding.gear)
    {
        riding.shiftedUp = gear > riding.gear;
        riding.footAngle = riding.shiftedUp ? riderTweaks.gearChange.end : riderTweaks.gearChange.start;
        riding.gear = gear;
    }
}

/// The bike trembles after a knock.
static bool CheckWobble(Rider& rider)
{
    if (std::fabs(rider.bike.physics->body.jitter) <= 0.5f || !rider.player.HasEnded())
        return false;
    const float tuck = TuckAmount(rider);
    return ChooseMovement(rider, ClipWobble | (tuck < 0.4f ? ClipHigh : tuck < 0.7f ? ClipNormal : ClipLow));
}

void Ride(Rider& rider, bool mayChange)
{
    if (mayChange && (CheckCrash(rider) || CheckNearCrash(rider) || CheckDonut(rider) || CheckLook(rider) ||
                      CheckFistShake(rider) || CheckStop(rider)))
        return;
    if (rider.outcome != Outcome::None)
    {
        if (rider.finishDelay > 0)
            --rider.finishDelay;
        else if (mayChange && std::abs(rider.bike.controls.steer) < lightTouch && Draw(rider, 50) == 0)
            return StartFinish(rider, rider.outcome);
    }
    Lean(rider);
    if (!rider.bike.pose.wheelie && !rider.bike.pose.stoppie)
    {
        Tuck(rider, 0.035f);
        Brake(rider);
    }
    BalanceStunt(rider);
    ChangeGear(rider);
    rider.riding.fromRest = false;
    if (mayChange)
        CheckWobble(rider);
}

// Standing, setting off and stopping

static bool Stands(const Rider& rider)
{
    const float pace = Pace(rider);
    return pace == 0 || (ThrottleInput(rider) <= lightTouch && pace <= riderTweaks.startSpeed);
}

/// Before the start signal he plays with the throttle, looks about or sits up.
static bool PassTime(Rider& rider)
{
    const Race& race = rider.bike.race;
    const uint32_t feet = rider.clip->Variants();
    if (race.start.step == StartStep::Lights && race.clock < 0)
    {
        if (!rider.bike.entry.IsComputer())
        {
            ChoosePose(rider, ClipLateStarting | feet);
            return true;
        }
        if (Draw(rider, 500) == 0)
            return ChooseMovement(rider, ClipStartLook | feet);
    }
    if (!Stands(rider) || rider.clipFrame > 0)
        return false;
    if (Draw(rider, 50) == 0)
        return ChooseMovement(rider, ClipRevving | feet);
    return IsBefore(race, StartStep::Lights) && Draw(rider, 50) == 0 &&
           ChooseMovement(rider, ClipStopToNeutral | feet);
}

void SetOff(Rider& rider, bool mayChange)
{
    rider.riding.fromRest = true;
    if (mayChange && (CheckCrash(rider) || CheckReversing(rider) || CheckDonut(rider) || PassTime(rider)))
        return;
    if (rider.clipFrame >= rider.clip->frames->FrameCount() - 1)
        return GoOnRiding(rider);
    const bool stands = Stands(rider);
    if (rider.clipFrame > 0 &&
        (stands || BrakeInput(rider) > lightTouch || Pace(rider) < riderTweaks.stopSpeed))
        --rider.clipFrame;
    else if (!stands)
        ++rider.clipFrame;
    ShowClipFrame(rider, slowly);
}

void Stop(Rider& rider, bool mayChange)
{
    rider.riding.fromRest = true;
    if (mayChange && (CheckCrash(rider) || CheckReversing(rider) || CheckDonut(rider)))
        return;
    if (rider.clipFrame >= rider.clip->frames->FrameCount() - 2)
    {
        SetClip(rider, rider.clip->following);
        return SetOff(rider, false);
    }
    ShowClipFrame(rider, slowly);
    ++rider.clipFrame;
}

void WaitForSignal(Rider& rider, bool mayChange)
{
    if (mayChange && CheckCrash(rider))
        return;
    if (mayChange && rider.bike.race.clock > 0)
        return ChoosePose(rider, ClipStarting | rider.clip->Variants());
    // The further he opens the throttle, the lower he crouches.
    const int last = rider.clip->frames->FrameCount() - 1, wanted = ThrottleInput(rider) * last / 255;
    rider.clipFrame += std::clamp(wanted - rider.clipFrame, -1, 1);
    ShowClipFrame(rider, slowly);
}

void Rev(Rider& rider, bool mayChange)
{
    if (mayChange && (CheckCrash(rider) || CheckReversing(rider)))
        return;
    const bool moves = Pace(rider) > riderTweaks.startSpeed ||
                       (ThrottleInput(rider) > lightTouch && rider.bike.race.clock > 0);
    if (moves || (!PlayFrame(rider, 1, quickly) && Draw(rider, 10) == 0))
        ChoosePose(rider, ClipStarting | rider.clip->Variants());
}

void WaitOnGrid(Rider& rider, bool mayChange)
{
    if (mayChange && CheckCrash(rider))
        return;
    const Race& race = rider.bike.race;
    const bool isGrid = rider.clip->Kind() == ClipGrid, isReady = rider.clip->Kind() == ClipNeutralStart;
    if (isGrid && race.clock > 0 && ThrottleInput(rider) > lightTouch)
        ChooseMovement(rider, ClipNeutralStart | clipAnyFoot);
    if (PlayFrame(rider, 1, slowly))
        return;
    if (isReady)
        return ChoosePose(rider, ClipStarting | rider.clip->Variants());
    ChooseMovement(rider,
                   IsBefore(race, StartStep::Lights) ? uint32_t(ClipGrid) : ClipNeutralStart | clipAnyFoot);
    PlayFrame(rider, 1, slowly);
}

void Reverse(Rider& rider, bool mayChange)
{
    if (mayChange && CheckCrash(rider))
        return;
    if (rider.bike.physics->body.gearbox.shiftRequest != ShiftRequest::Reverse)
        return ChoosePose(rider, ClipStarting | clipAnyFoot);
    if (rider.player.HasEnded())
        rider.player.Start(&*rider.clip->movement);
    PlayFrame(rider, 0.2f, quickly);
}

// Movements that play by themselves

void LookAround(Rider& rider, bool mayChange)
{
    if (mayChange && (CheckCrash(rider) || CheckDonut(rider) || CheckStop(rider) || CheckLook(rider)))
        return;
    if (rider.player.HasEnded())
        ChooseMovement(rider, ClipLook | rider.clip->Variants());
    rider.mirrored = rider.look.toLeft;
    PlayFrame(rider, 1, quickly, rider.mirrored);
}

void PlayOnce(Rider& rider, bool mayChange)
{
    if (mayChange && (CheckCrash(rider) || CheckDonut(rider)))
        return;
    if (PlayFrame(rider, 1, quickly, rider.mirrored))
        return;
    if (!rider.clip->following)
        return GoOnRiding(rider);
    SetClip(rider, rider.clip->following);
    rider.clip->handler(rider, false);
}

void Donut(Rider& rider, bool mayChange)
{
    if (mayChange && (CheckCrash(rider) || CheckReversing(rider)))
        return;
    const GPBike& body = rider.bike.physics->body;
    if (!IsDonut(rider) && std::fabs(body.leanAngle) / 55 <= 0.3f)
        return GoOnRiding(rider);
    rider.riding.fromRest = true;
    ShowClipFrame(rider, slowly);
    rider.clipFrame = (rider.clipFrame + 1) % rider.clip->frames->FrameCount();
}

void Powerslide(Rider& rider, bool mayChange)
{
    if (mayChange && (CheckCrash(rider) || CheckReversing(rider)))
        return;
    if (!rider.bike.physics->body.powersliding)
    {
        rider.riding.brake = 0;
        SetClip(rider, rider.assets.donut);
        return Donut(rider, false);
    }
    ShowClipFrame(rider, slowly);
    rider.clipFrame = std::min(rider.clipFrame + 1, rider.clip->frames->FrameCount() - 1);
}

// After the finish

void StartFinish(Rider& rider, Outcome outcome)
{
    rider.outcome = outcome;
    ChooseMovement(rider, ClipToNeutral | (TuckAmount(rider) < 0.2f ? ClipHigh : ClipLow));
    rider.finishDelay = 120 + Draw(rider, 600);
}

static uint32_t KindForOutcome(Outcome outcome)
{
    return outcome == Outcome::Won ? ClipCelebrate : outcome == Outcome::TopTen ? ClipLose : ClipIdle;
}

void SitUp(Rider& rider, bool mayChange)
{
    if (mayChange && (CheckCrash(rider) || CheckDonut(rider)))
        return;
    if (!PlayFrame(rider, 1, slowly) && ChooseMovement(rider, KindForOutcome(rider.outcome)))
        PlayFrame(rider, 1, slowly);
}

static bool IsOnStraight(const RaceBike& bike)
{
    const Track& track = bike.race.track;
    if (track.bends.empty() || bike.cursor.point < 0)
        return true;
    const auto bendAt = [&](int ahead)
    { return track.bends[size_t(track.PointAt(bike.cursor.point + ahead))]; };
    return std::max(bendAt(0), bendAt(riderTweaks.endRaceLookAhead)) <= riderTweaks.endRaceMaxCurvature;
}

void Idle(Rider& rider, bool mayChange)
{
    if (mayChange && (CheckCrash(rider) || CheckDonut(rider) || CheckStop(rider)))
        return;
    if (PlayFrame(rider, 1, slowly))
        return;
    const int draw = Draw(rider, 10);
    if (!IsOnStraight(rider.bike) || draw > 7)
        ChooseMovement(rider, ClipFromNeutral | ClipHigh | ClipLow);
    else
        ChooseMovement(rider, draw == 0 ? KindForOutcome(rider.outcome) : uint32_t(ClipIdle));
    PlayFrame(rider, 1, slowly);
}
