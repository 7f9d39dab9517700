#include "race/lessons/Lessons.h"

#include "core/Cheats.h"
#include "core/Log.h"
#include "core/Records.h"
#include "files/DataFiles.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "race/Ghosts.h"
#include "race/Race.h"

#include <algorithm>

struct LessonSettings
{
    struct ///< for trying a lesson out
    {
        BoolTweakVariable time{"tutorial/override/time", false};
        BoolTweakVariable racingLine{"tutorial/override/racing_line", true};
        BoolTweakVariable preview{"tutorial/override/preview_race", false};
        BoolTweakVariable goesOn{"tutorial/override/dont_finish_race", false};
    } ignore;
    IntTweakVariable fade{"tutorial/message/message_alpha_fade_speed", 6, 0, 255};
    IntTweakVariable hold{"tutorial/message/message_hold_time", 60, 0, 600}; ///< ticks
};
static LessonSettings lessonSettings;

constexpr TextId textTimeUp = 1156, textPassed = 1160;
constexpr TextId textOfWarning[] = {1149, 1150, 1151, 1152, 1153, 1148, 1154};

// The lessons of the script

static std::vector<TutorialData> tutorials;

void LoadTutorials()
{
    using Aids = TutorialData::Aids;
    static const ConceptList<TutorialData> fields =
        ConceptList<TutorialData>()
            .Add("position", &TutorialData::position)
            .Add("tutorial_name", &TutorialData::tutorialName)
            .Add("track_name", &TutorialData::trackName)
            .Add("rider_name", &TutorialData::riderName)
            .Add("difficulty", &TutorialData::difficulty)
            .Add("sim_handling", &TutorialData::simHandling)
            .Add("attempts", &TutorialData::attempts)
            .Add("weather", &TutorialData::weather)
            .Add("ghost_distance", &TutorialData::ghostDistance)
            .Add("racing_line_distance", &TutorialData::racingLineDistance)
            .Add("speed_limit", &TutorialData::speedLimit)
            .Add("time_limit", &TutorialData::timeLimit)
            .Add("offline_limit", &TutorialData::offlineLimit)
            .Add("brake_box_limit", &TutorialData::brakeBoxLimit)
            .Add("name", &TutorialData::name)
            .Add("desc", &TutorialData::task)
            .Add("notes", &TutorialData::notes);
    static const ConceptList<Aids> aids = ConceptList<Aids>()
                                              .Add("brake", &Aids::brake)
                                              .Add("throttle", &Aids::throttle)
                                              .Add("tilt", &Aids::tilt)
                                              .Add("gear", &Aids::gear)
                                              .Add("ghost_speed_limit", &Aids::ghostSpeedLimit)
                                              .Add("script_speed_limit", &Aids::scriptSpeedLimit)
                                              .Add("ghost", &Aids::ghost)
                                              .Add("notes", &Aids::notes)
                                              .Add("racingline", &Aids::racingLine);
    tutorials.clear();
    tutorials.reserve(maxTutorials); // settings may share the records' storage
    const auto script = OpenScript("tutorials");
    script->PushKey("tutorials");
    script->NextEntry(
        [](const Scripting::LuaObject& key, const Scripting::LuaObject& value)
        {
            if (tutorials.size() == maxTutorials)
                return 0;
            TutorialData& tutorial = tutorials.emplace_back();
            fields.ReadAll(value, tutorial, ("tutorials/" + key.GetString()).c_str());
            aids.ReadAll(value.GetField("driving_aids"), tutorial.aids);
            --tutorial.position; // the script counts from 1
            return 0;
        });
    script->Pop();
}

const TutorialData* GetTutorial(int number)
{
    std::vector<const TutorialData*> order;
    for (const TutorialData& tutorial : tutorials)
        order.push_back(&tutorial);
    std::stable_sort(order.begin(), order.end(), [](auto a, auto b) { return a->position < b->position; });
    return number >= 0 && number < int(order.size()) ? order[size_t(number)] : nullptr;
}

// What all lessons have in common

static RaceBike* FindBike(const Race& race, BikeEntry::Rider kind)
{
    for (const auto& bike : race.bikes)
        if (bike->entry.rider == kind)
            return bike.get();
    return nullptr;
}

Tutorial::Tutorial(Race& race, const GamelogicData& world, const TutorialData& data, int mode)
    : data(data),
      phase(mode == 0   ? Phase::Lesson
            : mode == 1 ? Phase::Preview
                        : Phase::Watching),
      race(race),
      world(world),
      rider(*FindBike(race, BikeEntry::Rider::Human)),
      guide(*FindBike(race, BikeEntry::Rider::Ghost))
{
}

void Tutorial::Restart()
{
    state = State::WaitingForStart;
    result = Result::None;
    resultText = NoText;
    timer = {};
    warningAlpha = warningHold = 0;
    warningRaised = false;
    ForgetRide();
    UpdateGuides();
}

/// Both bikes stand at the start; one with nothing to do in this phase stays there.
void Tutorial::UpdateGuides()
{
    for (RaceBike* const bike : {&rider, &guide})
    {
        PlaceBike(*bike, world.startPoints[0]);
        bike->StopLoopingSounds();
        bike->restartPoint = world.startPoints[0].position;
        bike->held = bike->skipped = false;
    }
    guide.isGuide = phase == Phase::Demonstration && loadedGhost.lapTime < 0;
    if (phase == Phase::Handover)
        guide.held = true;
    else if (phase == Phase::Demonstration)
    {
        rider.held = rider.skipped = true;
        guide.held = guide.skipped = lessonSettings.ignore.preview;
    }
}

void Tutorial::StepPhase()
{
    switch (phase)
    {
    case Phase::Watching:
        break;
    case Phase::Preview:
        race.End(AfterRace::SameRace);
        break;
    case Phase::Handover:
        phase = Phase::Demonstration;
        break;
    case Phase::Demonstration:
        phase = Phase::Preview;
        race.End();
        break;
    case Phase::Lesson:
        race.start.request = StartStep::Lights;
        SkipToLights(race);
        break;
    }
}

void Tutorial::Continue()
{
    if (phase == Phase::Preview)
        phase = Phase::Demonstration;
    else if (phase == Phase::Demonstration)
        phase = Phase::Lesson;
    Restart();
}

void Tutorial::Tick()
{
    if (phase < Phase::Handover)
        return;
    if (timer.running)
        timer.elapsed += 1.0f / 60;
    if (state == State::Demonstrating)
    {
        if (guide.isGuide)
            Demonstrate();
        CheckGhostEnd();
    }
    else if (state == State::Checking)
        Evaluate();
    else if (state == State::WaitingForStart && race.start.step == StartStep::Racing)
    {
        state = phase == Phase::Lesson ? State::Checking : State::Demonstrating;
        timer = {.running = true, .limit = float(data.timeLimit)};
    }
}

void Tutorial::EndDemonstration()
{
    if (phase == Phase::Demonstration)
        race.End(AfterRace::SameRace);
}

/// The player's turn comes as soon as the guide has nothing more to show.
void Tutorial::CheckGhostEnd()
{
    if (guide.isGuide ? IsAtFinish(guide) || timer.elapsed > timer.limit : !guide.hasRecording)
        EndDemonstration();
}

void Tutorial::Evaluate()
{
    UpdateWarning();
    if (result == Result::None && timer.elapsed > timer.limit && !lessonSettings.ignore.time)
        Fail(textTimeUp);
    if (result == Result::None)
        Judge();
    if (result != Result::None)
        state = State::ResultPending;
}

void Tutorial::UpdateWarning()
{
    warningHold = warningRaised ? int(lessonSettings.hold) : std::max(warningHold - 1, 0);
    warningRaised = false;
    if (result != Result::None)
        warningHold = warningAlpha = 0;
    else
        warningAlpha = std::clamp(
            warningAlpha + (warningHold > 0 ? +lessonSettings.fade : -lessonSettings.fade), 0, 255);
}

void Tutorial::Warn(Warning kind)
{
    warning = kind;
    warningRaised = true;
}

TextId Tutorial::GetWarningText() const
{
    return textOfWarning[int(warning)];
}

void Tutorial::Fail(TextId reason)
{
    result = Result::Failed;
    resultText = reason;
    race.cues.push_back(Cue::Failure);
}

void Tutorial::Pass()
{
    if (lessonSettings.ignore.goesOn)
        return;
    result = Result::Passed;
    resultText = textPassed;
    race.cues.push_back(Cue::Success);
    int32_t& reached = GetPlayerProfile(std::max(rider.data.LocalPlayer(), 0)).record.tutorial;
    reached = std::max(reached, raceSettings.tutorial + 1);
    rider.crossedLine |= recordLessonGhosts; // a guide's lap ends here
}

/// Warns a rider who is about to leave the line.
bool Tutorial::IsOnLine()
{
    if (lessonSettings.ignore.racingLine)
        return true;
    const float limit = float(data.racingLineDistance);
    const float distance = Vec3Length(rider.pose.position - rider.cursor.linePosition);
    if (distance > limit / 2 && distance < limit)
        Warn(Warning::StayOnLine);
    return distance <= limit;
}

/// Inside the last box, riding the way the road goes.
bool Tutorial::IsAtFinish(const RaceBike& bike) const
{
    const EventBox& finish = world.boxes.back();
    const bool isForward = Dot(bike.pose.heading, finish.shape.axis) > 0;
    return finish.Contains(bike.pose.position) && isForward != initCheats[Cheat::ReverseTrack];
}

void HoldBike(GPBike& bike)
{
    bike.throttleTarget = bike.throttle = 0;
    bike.brakeTarget = bike.brake = 1;
    bike.frontBrakeTarget = bike.frontBrake = 0.6f;
    bike.backBrakeTarget = bike.backBrake = 1;
}

// The manager

TutorialManager::TutorialManager(Race& race, const TutorialData& data, int mode)
    : world(race.track, "/tutorial/" + std::string(data.tutorialName))
{
    if (world.startPoints.empty() || world.boxes.empty() || !FindBike(race, BikeEntry::Rider::Human) ||
        !FindBike(race, BikeEntry::Rider::Ghost))
    {
        LogPrintf("The lesson %s lacks a start, a box, its rider or its guide\n", data.tutorialName);
        return;
    }
    lesson = MakeTutorial(race, world, data, mode);
    if (lesson)
        lesson->Restart();
}

void TutorialManager::Continue()
{
    if (!lesson)
        return;
    lesson->Continue();
    for (EventBox& box : world.boxes)
        box.Reset();
}

void TutorialManager::Update()
{
    if (!lesson)
        return;
    const Vector3& rider = lesson->GetRider().pose.position;
    if (lesson->phase == Tutorial::Phase::Lesson && lesson->result == Tutorial::Result::None)
        for (const EventBox& box : world.boxes)
            if (box.kind == EventBox::Kind::Fail && box.Contains(rider))
                lesson->result = Tutorial::Result::Failed; // without a word
    if (lesson->result == Tutorial::Result::None)
        for (EventBox& box : world.boxes)
            box.Update(rider);
    else
        HoldBike(lesson->GetRider().physics->body);
    lesson->Tick();
}
