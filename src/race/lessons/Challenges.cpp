#include "race/lessons/Challenges.h"

#include "core/Log.h"
#include "core/Records.h"
#include "files/Channels.h"
#include "files/DataFiles.h"
#include "gamedata/RaceSettings.h"
#include "physics/Instances.h"
#include "physics/Surfaces.h"
#include "race/Race.h"

#include <algorithm>

constexpr TextId textTimeUp = 22, textCrashed = 23, textTooLongSlow = 24, textTooLongOff = 25;

static struct
{
    BoolTweakVariable boxes{"challenge/boxes", true}; ///< else only the rules below are left
    BoolTweakVariable timed{"challenge/timed", false};
    FloatTweakVariable timeLimit{"challenge/time_limit", -1}; ///< seconds
    FloatTweakVariable hitPenalty{"challenge/instance_penalty", 0};
    FloatTweakVariable hitGrace{"challenge/requirements/instance/grace", 2, 0,
                                10}; ///< seconds to the next penalty

    struct ///< no dawdling
    {
        BoolTweakVariable isOn{"challenge/varco/active", false};
        FloatTweakVariable leastSpeed{"challenge/varco/min_speed_mph", 50, 0, 200};
        FloatTweakVariable warmUp{"challenge/varco/warm_up_seconds", 10, 0, 60};
        FloatTweakVariable grace{"challenge/varco/grace_seconds", 0.5f, 0, 10};
    } hurry;

    BoolTweakVariable stayOnTrack{"challenge/stay_on_track", false};
    FloatTweakVariable offRoadGrace{"challenge/on_track/grace_time", 1, 0, 5};
} settings;

// The challenges of the script

static std::vector<ChallengeInfo> challenges;

void LoadChallenges()
{
    static const ConceptList<ChallengeInfo> fields = ConceptList<ChallengeInfo>()
                                                         .Add("name", &ChallengeInfo::name)
                                                         .Add("description", &ChallengeInfo::description)
                                                         .Add("filename", &ChallengeInfo::filename)
                                                         .Add("difficulty", &ChallengeInfo::difficulty);
    challenges.clear();
    const auto script = OpenScript("challenges");
    script->PushKey("challenges");
    for (int number = 1; script->HasKey(number); ++number)
        fields.ReadAll(script->GetKey(number), challenges.emplace_back());
    script->Pop();
}

// The challenge under way

void ChallengeTimer::Reset()
{
    left = limit;
    elapsed = 0;
    running = false;
    rate = 1;
}

std::unique_ptr<Challenge> MakeChallenge(Race& race)
{
    if (!settings.boxes)
        return std::make_unique<Challenge>(race, nullptr);
    const int number = raceSettings.challenge;
    if (number >= 0 && number < int(challenges.size()))
        return std::make_unique<Challenge>(race, &challenges[size_t(number)]);
    LogPrintf("There is no challenge %d\n", number);
    return nullptr;
}

Challenge::Challenge(Race& race, const ChallengeInfo* info) : race(race), bike(*race.bikes.front())
{
    if (info)
    {
        const std::string folder = "challenges/" + std::string(info->filename) + '/';
        Loader arrowFile(folder + "arrows");
        arrows = ReadChallengeArrows(arrowFile);
        for (ChallengeArrow& arrow : arrows)
            arrow.position = race.track.Ground(arrow.position);
        Loader boxFile(folder + "boxes");
        boxes = ReadChallengeBoxes(boxFile, arrows);
    }
    AddHitListener({[](void* challenge, const Contact* contact)
                    { static_cast<Challenge*>(challenge)->NoteHit(contact); },
                    this});
    Reset();
}

void Challenge::Reset()
{
    state = State::Running;
    failureText = NoText;
    timer = {.limit = settings.timeLimit, .endsChallenge = settings.timed, .failureText = textTimeUp};
    timer.Reset();
    for (const auto& box : boxes)
        box->Reset(*this);
    next = 0;
    penalty = 0;
    ticksSinceHit = int(settings.hitGrace * 60);
    slowFor = offRoadFor = 0;
}

void Challenge::Succeed()
{
    if (state != State::Running)
        return;
    state = State::Succeeded;
    race.cues.push_back(Cue::Success);
}

void Challenge::Fail(TextId reason)
{
    if (state != State::Running)
        return;
    state = State::Failed;
    failureText = reason;
    race.cues.push_back(Cue::Failure);
}

void Challenge::Update()
{
    if (state != State::Running)
        return;
    UpdateTimer();
    if (settings.boxes)
        UpdateBoxes();
    UpdatePenalty();
    UpdateRules();
}

void Challenge::UpdateTimer()
{
    if (!timer.running)
        return;
    timer.left -= timer.rate / 60;
    timer.elapsed += timer.rate / 60;
    if (timer.left < 0 && timer.endsChallenge)
        Fail(timer.failureText);
}

void Challenge::UpdateBoxes()
{
    if (next < boxes.size() && boxes[next]->Test(*this, bike))
    {
        const ChallengeArrow* const arrow = boxes[next]->arrow;
        ++next;
        if (arrow && next < boxes.size() && boxes[next]->arrow != arrow)
            race.cues.push_back(Cue::StepDone);
    }
    if (next == boxes.size())
        Succeed();
}

/// Two objects have met; one of them may be the player's bike.
void Challenge::NoteHit(const Contact* contact)
{
    const cBody* const body = &bike.physics->body;
    if (!contact || (contact->body != body && contact->otherBody != body))
        return;
    if (float(ticksSinceHit) >= settings.hitGrace * 60)
        penalty = int(std::clamp(float(penalty) + settings.hitPenalty, 0.0f, 1e6f));
    ticksSinceHit = 0;
}

void Challenge::UpdatePenalty()
{
    if (penalty > 0 && timer.running)
    {
        race.cues.push_back(Cue::Mistake);
        timer.left -= float(penalty);
    }
    penalty = 0;
    ++ticksSinceHit;
}

static bool IsOffTrack(const GPBike& bike)
{
    return !IsTrackSurface(bike.wheels[0].materialId) || !IsTrackSurface(bike.wheels[1].materialId);
}

/// Counts how long something has lasted.
static bool LastsTooLong(bool condition, float& seconds, float grace)
{
    seconds = condition ? seconds + 1.0f / 60 : 0;
    return seconds > grace;
}

void Challenge::UpdateRules()
{
    const GPBike& body = bike.physics->body;
    if (body.crashed)
        Fail(textCrashed);
    if (settings.hurry.isOn && timer.elapsed >= settings.hurry.warmUp &&
        LastsTooLong(bike.pose.speed < settings.hurry.leastSpeed, slowFor, settings.hurry.grace))
        Fail(textTooLongSlow);
    const bool isOff = IsOffTrack(body);
    if (settings.stayOnTrack && LastsTooLong(isOff, offRoadFor, settings.offRoadGrace))
        Fail(textTooLongOff);
    timer.rate = isOff ? 2 : 1;
}
