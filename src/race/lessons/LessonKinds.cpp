// What each kind of lesson asks of its rider.

#include "race/Race.h"
#include "race/lessons/Lessons.h"

#include <string_view>

constexpr TextId textOffLine = 1157, textNoSlide = 1158, textNotStopped = 1159;

namespace
{
struct TutorialThrottle : Tutorial
{
    using Tutorial::Tutorial;
    void Judge() override
    {
        if (IsAtFinish(rider))
            Pass();
    }
};

struct TutorialSinglelap : Tutorial
{
    using Tutorial::Tutorial;
    void Judge() override
    {
        if (rider.cursor.lap > 1)
            Pass();
    }
};

/// Chicane, hairpin and racing line: never off the line.
struct TutorialRacingline : Tutorial
{
    using Tutorial::Tutorial;
    void Judge() override
    {
        if (!IsOnLine())
            Fail(textOffLine);
        else if (IsAtFinish(rider))
            Pass();
    }
};

/// The rider may leave the line a few times.
struct TutorialCornering : Tutorial
{
    using Tutorial::Tutorial;
    void ForgetRide() override
    {
        timesOffLine = 0;
        wasOnLine = true;
    }
    void Judge() override
    {
        const bool isOnLine = IsOnLine();
        if (isOnLine && IsAtFinish(rider))
            JudgeFinish();
        else if (!isOnLine && wasOnLine)
        {
            if (timesOffLine >= data.offlineLimit)
                Fail(textOffLine);
            else
                race.cues.push_back(Cue::Mistake);
            ++timesOffLine;
        }
        wasOnLine = isOnLine;
    }
    virtual void JudgeFinish() { Pass(); }

    int timesOffLine = 0;
    bool wasOnLine = true;
};

struct TutorialPowerslides : TutorialCornering
{
    using TutorialCornering::TutorialCornering;
    void ForgetRide() override
    {
        TutorialCornering::ForgetRide();
        hasSlid = isSliding = false;
    }
    void Judge() override
    {
        // At the start the wheel spins under an upright bike.
        const GPBike& body = rider.physics->body;
        const bool slides = rider.SlideValue() != 0 && !body.crashed &&
                            std::fabs(body.leanAngle) > body.handling.powerslideMinLean;
        if (slides && !isSliding)
        {
            race.cues.push_back(Cue::StepDone);
            Warn(Warning::GoodSlide);
        }
        hasSlid |= slides;
        isSliding = slides;
        TutorialCornering::Judge();
    }
    void JudgeFinish() override
    {
        if (hasSlid)
            Pass();
        else
            Fail(textNoSlide);
    }

    bool hasSlid = false, isSliding = false;
};

/// To a standstill, in one box after the other.
struct TutorialBraking : Tutorial
{
    using Tutorial::Tutorial;
    void ForgetRide() override
    {
        stops = 0;
        isCrossing = false;
        box = Find([](const EventBox& candidate) { return candidate.before == 0; });
    }
    void Demonstrate() override
    {
        constexpr float braking = 6; // metres a second, each second
        if (!box)
            return;
        GPBike& body = guide.physics->body;
        const float left = Dot(box->shape.centre - guide.pose.position, box->shape.axis);
        if (body.speed < standing && box->Contains(guide.pose.position))
            box = FindNext();
        else if (body.speed * body.speed > 2 * braking * left)
            HoldBike(body);
    }
    void Judge() override
    {
        if (!box)
            return;
        if (!box->Contains(rider.pose.position))
        {
            if (isCrossing)
                Fail(textNotStopped);
            return;
        }
        isCrossing = rider.physics->body.speed >= standing;
        if (isCrossing)
            Warn(Warning::StopInBox);
        else if (stops < data.brakeBoxLimit)
        {
            ++stops;
            race.cues.push_back(Cue::StepDone);
            Warn(Warning::GoodStop);
            box = FindNext();
            if (stops == data.brakeBoxLimit || !box)
                Pass();
        }
    }

    template <class Condition>
    const EventBox* Find(Condition isWanted) const
    {
        for (const EventBox& candidate : world.boxes)
            if (candidate.kind == EventBox::Kind::Brake && isWanted(candidate))
                return &candidate;
        return nullptr;
    }
    const EventBox* FindNext() const
    {
        return Find([this](const EventBox& candidate) { return candidate.id == box->next; });
    }

    static constexpr float standing = 0.5f; ///< metres a second
    int stops = 0;
    bool isCrossing = false;
    const EventBox* box = nullptr; ///< the next one
};
}

template <class Kind>
static std::unique_ptr<Tutorial> Make(Race& race, const GamelogicData& world, const TutorialData& data,
                                      int mode)
{
    return std::make_unique<Kind>(race, world, data, mode);
}

static constexpr struct
{
    const char* name;
    decltype(&Make<TutorialThrottle>) make;
} kinds[] = {
    {"throttle", Make<TutorialThrottle>},      {"braking", Make<TutorialBraking>},
    {"cornering", Make<TutorialCornering>},    {"hairpin", Make<TutorialRacingline>},
    {"chicane", Make<TutorialRacingline>},     {"racingline", Make<TutorialRacingline>},
    {"powerslide", Make<TutorialPowerslides>}, {"singlelap", Make<TutorialSinglelap>},
};

std::unique_ptr<Tutorial> MakeTutorial(Race& race, const GamelogicData& world, const TutorialData& data,
                                       int mode)
{
    for (const auto& kind : kinds)
        if (std::string_view(kind.name) == data.tutorialName.Text())
            return kind.make(race, world, data, mode);
    return nullptr;
}
