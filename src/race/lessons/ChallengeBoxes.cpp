// The conditions of a challenge's boxes, and the files that hold them.

#include "files/Channels.h"
#include "physics/Body.h"
#include "physics/Surfaces.h"
#include "race/Race.h"
#include "race/lessons/Challenges.h"

#include <cstdlib>
#include <map>

constexpr TextId textNoSlide = 18, textNoKerb = 19, textTooSlow = 20, textTooFarBehind = 21,
                 textWheelDown = 998, textNoEndo = 999, textBurnoutEnded = 1088, textNotStopped = 1089;

static FloatTweakVariable slideTicks{"challenge/boxes/powerslide/trigger_seconds", 1, 0,
                                     5}; ///< ticks, whatever the key says

static bool StandsOnBothWheels(const RaceBike& bike)
{
    return bike.physics->body.wheels[0].onGround && bike.physics->body.wheels[1].onGround;
}

using Parameters = std::map<std::string, std::string>;

namespace
{
struct EnterBox : ChallengeBox
{
    bool Test(Challenge&, const RaceBike& bike) override { return shape.Contains(bike.pose.position); }
};

struct DirectionBox : ChallengeBox
{
    bool Test(Challenge&, const RaceBike& bike) override
    {
        return shape.Contains(bike.pose.position) && Dot(bike.pose.heading, shape.axis) > 0;
    }
};

/// Something must be done between entering and leaving.
struct StuntBox : ChallengeBox
{
    void Reset(Challenge&) override { hasEntered = false; }
    bool Test(Challenge& challenge, const RaceBike& bike) override
    {
        if (shape.Contains(bike.pose.position))
        {
            hasEntered = true;
            return Inside(challenge, bike);
        }
        return hasEntered && Behind(challenge, bike);
    }
    virtual bool Inside(Challenge& challenge, const RaceBike& bike) = 0;
    virtual bool Behind(Challenge& challenge, const RaceBike& bike) = 0;

    bool hasEntered = false;
};

struct BrakingBox : StuntBox
{
    bool Inside(Challenge&, const RaceBike& bike) override
    {
        const Vector3& velocity = bike.physics->body.linearVelocity;
        return Dot(velocity, velocity) < 0.001f;
    }
    bool Behind(Challenge& challenge, const RaceBike&) override
    {
        challenge.Fail(textNotStopped);
        return false;
    }
};

struct BurnoutBox : StuntBox
{
    bool Inside(Challenge& challenge, const RaceBike& bike) override
    {
        if (!IsBurnout(bike.physics->body))
            challenge.Fail(textBurnoutEnded);
        return false;
    }
    bool Behind(Challenge&, const RaceBike&) override { return true; }
};

struct RumbleStripBox : StuntBox
{
    bool Inside(Challenge&, const RaceBike& bike) override
    {
        const auto touches = [](const GPBikeWheel& wheel)
        { return wheel.onGround && wheel.materialId == SurfaceKerb; };
        return touches(bike.physics->body.wheels[0]) || touches(bike.physics->body.wheels[1]);
    }
    bool Behind(Challenge& challenge, const RaceBike&) override
    {
        challenge.Fail(textNoKerb);
        return false;
    }
};

struct WheelieBox : StuntBox
{
    void Reset(Challenge& challenge) override
    {
        StuntBox::Reset(challenge);
        isAnnounced = false;
    }
    bool Inside(Challenge& challenge, const RaceBike& bike) override
    {
        if (!bike.pose.wheelie)
            challenge.Fail(textWheelDown);
        return false;
    }
    /// Well done, and passed once the wheel has come down.
    bool Behind(Challenge& challenge, const RaceBike& bike) override
    {
        if (!isAnnounced)
            challenge.race.cues.push_back(Cue::StepDone);
        isAnnounced = true;
        return StandsOnBothWheels(bike);
    }
    bool isAnnounced = false;
};

struct EndoBox : StuntBox
{
    void Reset(Challenge& challenge) override
    {
        StuntBox::Reset(challenge);
        ticks = 0;
        isDone = false;
    }
    bool Test(Challenge& challenge, const RaceBike& bike) override
    {
        return (isDone && StandsOnBothWheels(bike)) || StuntBox::Test(challenge, bike);
    }
    bool Inside(Challenge& challenge, const RaceBike& bike) override
    {
        constexpr int enough = 20;
        ticks = bike.pose.stoppie ? ticks + 1 : 0;
        if (ticks == enough && !isDone)
        {
            isDone = true;
            challenge.race.cues.push_back(Cue::StepDone);
        }
        return false;
    }
    bool Behind(Challenge& challenge, const RaceBike&) override
    {
        if (!isDone)
            challenge.Fail(textNoEndo);
        return false;
    }
    int ticks = 0;
    bool isDone = false;
};

/// The slide comes before the box.
struct PowerslideBox : ChallengeBox
{
    void Reset(Challenge&) override
    {
        ticks = 0;
        hasSlid = false;
    }
    bool Test(Challenge& challenge, const RaceBike& bike) override
    {
        if (shape.Contains(bike.pose.position))
        {
            if (!hasSlid)
                challenge.Fail(textNoSlide);
            return hasSlid;
        }
        ticks = bike.SlideValue() != 0 ? ticks + 1 : 0;
        hasSlid |= float(ticks) > slideTicks;
        return false;
    }
    int ticks = 0;
    bool hasSlid = false;
};

struct SpeedBox : ChallengeBox
{
    explicit SpeedBox(float least) : least(least) {}
    bool Test(Challenge& challenge, const RaceBike& bike) override
    {
        if (!shape.Contains(bike.pose.position))
            return false;
        if (bike.pose.speed < least)
            challenge.Fail(textTooSlow);
        return bike.pose.speed >= least;
    }
    const float least; ///< mph
};

struct StartTimerBox : ChallengeBox
{
    explicit StartTimerBox(bool entering) : entering(entering) {}
    bool Test(Challenge& challenge, const RaceBike& bike) override
    {
        if (shape.Contains(bike.pose.position) != entering)
            return false;
        challenge.timer.running = true;
        return true;
    }
    const bool entering; ///< else it starts outside the box
};

struct AnyBikeEnterBox : ChallengeBox
{
    bool Test(Challenge& challenge, const RaceBike&) override
    {
        for (const auto& bike : challenge.race.bikes)
            if (shape.Contains(bike->pose.position))
                return true;
        return false;
    }
};

/// The clock starts when the first bike has come here; then the player must follow.
struct TimeAfterLeaderBox : ChallengeBox
{
    TimeAfterLeaderBox(float delay, int distance) : delay(delay), distance(distance) {}
    void Reset(Challenge& challenge) override
    {
        hasStarted = isWatching = false;
        challenge.timer.endsChallenge = false;
    }
    bool Test(Challenge& challenge, const RaceBike& player) override
    {
        if (!isWatching)
            start = player.RaceDistance();
        isWatching = true;
        const auto hasArrived = [&](const RaceBike& bike)
        { return shape.Contains(bike.pose.position) && bike.RaceDistance() - start > distance; };
        ChallengeTimer& timer = challenge.timer;
        if (!hasStarted)
        {
            for (const auto& bike : challenge.race.bikes)
                hasStarted |= hasArrived(*bike);
            if (hasStarted)
            {
                timer.limit = delay;
                timer.failureText = textTooFarBehind;
                timer.Reset();
                timer.running = true;
            }
            timer.endsChallenge = hasStarted;
        }
        return hasArrived(player);
    }
    const float delay;  ///< seconds
    const int distance; ///< from where the player was at first, in 65536ths of a lap
    int start = 0;
    bool isWatching = false, hasStarted = false;
};

/// Waits for ever.
struct SilentBox : ChallengeBox
{
    bool Test(Challenge&, const RaceBike&) override { return false; }
};
}

// Files

static float GetNumber(const Parameters& parameters, const char* name)
{
    const auto found = parameters.find(name);
    return found == parameters.end() ? 0 : float(std::atof(found->second.c_str()));
}

template <class Box>
static std::unique_ptr<ChallengeBox> Make(const Parameters&)
{
    return std::make_unique<Box>();
}

static constexpr struct
{
    const char* word;
    std::unique_ptr<ChallengeBox> (*make)(const Parameters&);
} boxWords[] = {
    {"enter", Make<EnterBox>},
    {"direction", Make<DirectionBox>},
    {"brake", Make<BrakingBox>},
    {"burnout", Make<BurnoutBox>},
    {"endo", Make<EndoBox>},
    {"wheelie", Make<WheelieBox>},
    {"powerslide", Make<PowerslideBox>},
    {"rumblestrip", Make<RumbleStripBox>},
    {"speed",
     [](const Parameters& parameters) -> std::unique_ptr<ChallengeBox>
     { return std::make_unique<SpeedBox>(GetNumber(parameters, "speed")); }},
    {"start_timer",
     [](const Parameters& parameters) -> std::unique_ptr<ChallengeBox>
     {
         const auto when = parameters.find("when");
         return std::make_unique<StartTimerBox>(when != parameters.end() && when->second == "entering");
     }},
    {"any_bike_enter", Make<AnyBikeEnterBox>},
    {"follow",
     [](const Parameters& parameters) -> std::unique_ptr<ChallengeBox>
     {
         return std::make_unique<TimeAfterLeaderBox>(GetNumber(parameters, "delay"),
                                                     int(GetNumber(parameters, "min_distance")));
     }},
    {"jump", Make<SilentBox>},
    {"beam", Make<SilentBox>},
};

std::vector<ChallengeArrow> ReadChallengeArrows(Loader& loader)
{
    std::vector<ChallengeArrow> arrows;
    for (uint32_t left = loader.ReadU32(); left > 0 && loader.Error() == ChannelError::None; --left)
    {
        ChallengeArrow& arrow = arrows.emplace_back();
        loader.Read(&arrow.position, sizeof arrow.position);
        const std::string picture = ReadText(loader);
        for (size_t i = 0; i < std::size(ChallengeArrow::pictures); ++i)
            if (picture == ChallengeArrow::pictures[i])
                arrow.picture = int(i);
        arrow.number = int(loader.ReadU32());
        if (!IsSane(arrow.position))
            loader.Fail();
    }
    return loader.Error() == ChannelError::None ? std::move(arrows) : std::vector<ChallengeArrow>{};
}

static const ChallengeArrow* FindArrow(const Parameters& parameters,
                                       const std::vector<ChallengeArrow>& arrows)
{
    for (const char* name : {"arrow", "arrownum"})
        if (const auto found = parameters.find(name); found != parameters.end() && !found->second.empty())
            for (const ChallengeArrow& arrow : arrows)
                if (arrow.number == std::atoi(found->second.c_str()))
                    return &arrow;
    return nullptr;
}

static std::unique_ptr<ChallengeBox> ReadBox(Loader& loader, const std::vector<ChallengeArrow>& arrows)
{
    constexpr uint32_t maxParameters = 16;
    const std::string word = ReadText(loader);
    const uint32_t count = loader.ReadU32();
    if (count > maxParameters)
        return nullptr;
    Parameters parameters;
    for (uint32_t i = 0; i < count; ++i)
    {
        std::string name = ReadText(loader);
        parameters.emplace(std::move(name), ReadText(loader));
    }
    struct Place
    {
        Vector3 centre, halfExtents, axis;
        uint32_t spare;
    } place;
    loader.Read(&place, sizeof place);
    if (!IsSane(place.centre) || !IsSane(place.halfExtents) || !IsSane(place.axis))
        return nullptr;

    for (const auto& kind : boxWords)
        if (word == kind.word)
        {
            std::unique_ptr<ChallengeBox> box = kind.make(parameters);
            box->shape = {place.centre, place.axis, place.halfExtents};
            box->arrow = FindArrow(parameters, arrows);
            return box;
        }
    return nullptr;
}

std::vector<std::unique_ptr<ChallengeBox>> ReadChallengeBoxes(Loader& loader,
                                                              const std::vector<ChallengeArrow>& arrows)
{
    std::vector<std::unique_ptr<ChallengeBox>> boxes;
    loader.ReadU32();
    loader.ReadU32();
    for (uint32_t left = loader.ReadU32(); left > 0; --left)
    {
        boxes.push_back(ReadBox(loader, arrows));
        if (!boxes.back())
            loader.Fail();
        if (loader.Error() != ChannelError::None)
            return {};
    }
    return boxes;
}
