#include <gtest/gtest.h>

#include "RaceDay.h"
#include "core/SettingsLines.h"
#include "gamedata/GhostFiles.h"
#include "input/PlayerInput.h"
#include "physics/Surfaces.h"
#include "race/Ghosts.h"
#include "race/lessons/Challenges.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <utility>

/// The lessons and the challenge of the game's own data, ridden well by the computer, or not at all.
class LessonTest : public RaceDay
{
protected:
    static void SetUpTestSuite()
    {
        RaceDay::SetUpTestSuite();
        LoadEventBoxMessages();
        LoadTutorials();
        LoadChallenges();
    }
    ~LessonTest() override
    {
        PlayerInputs[0].Clear();
        raceSettings.tutorial = 0;
        ExecuteConfigLine("tutorial/override/racing_line = true");
    }

    Race& Start(GameMode mode)
    {
        race.reset();
        raceSettings.mode = mode;
        raceSettings.phases.umbrellaGirls = false;
        raceSettings.phases.spinCamera = false;
        raceSetup.track = 2;
        ClearGrid();
        PlayerInputs[0].Clear();
        AddAIRacers(1, 0);
        bikeGameData[0].type = BikeType::Human;
        bikeGameData[0].playerNumber = 0;
        if (mode == GameMode::Tutorial)
            AddGhostRacers(nullptr);
        race = std::make_unique<Race>(tracks[2]);
        return *race;
    }
    void Ride(int seconds, bool rides)
    {
        ComputerRider rider;
        for (int tick = 0; tick < seconds * 60; ++tick)
        {
            if (rides)
                rider.Ride(*race->bikes[0], PlayerInputs[0]);
            race->Advance();
            race->FinishTick();
        }
    }
};

/// Brakes for the next box in which a lesson wants the rider to stop.
static void StopInBoxes(const RaceBike& bike, std::vector<const EventBox*>& boxes)
{
    constexpr float braking = 6, standing = 0.5f;
    if (boxes.empty())
        return;
    const BoxShape& box = boxes.front()->shape;
    const float left = std::max(Dot(box.centre - bike.pose.position, box.axis), 0.0f),
                speed = bike.physics->body.speed;
    PCJoystickInput& thumbs = PlayerInputs[0];
    if (speed > std::sqrt(2 * braking * left) || left < 1)
    {
        thumbs.throttle = 0;
        thumbs.brake = thumbs.frontBrake = thumbs.backBrake = 255;
    }
    if (box.Contains(bike.pose.position) && speed < standing)
        boxes.erase(boxes.begin());
}

/// Closes and opens the throttle twice while the bike leans.
static void Slide(const RaceBike& bike, int& ticks)
{
    constexpr float leant = 40;
    if (std::fabs(bike.physics->body.leanAngle) > leant && ticks < 60)
        PlayerInputs[0].throttle = ticks < 24 && ticks % 12 < 4 ? 0 : 255, ++ticks;
}

TEST_F(LessonTest, EveryLessonCanBePassed)
{
    ExecuteConfigLine("tutorial/override/racing_line = false"); // as the game is shipped
    const int32_t& opened = GetPlayerProfile(0).record.tutorial;
    GetPlayerProfile(0).record.tutorial = 0;
    for (int number = 0; number < maxTutorials; ++number)
    {
        raceSettings.tutorial = number;
        Start(GameMode::Tutorial);
        ASSERT_TRUE(race->school && race->school->lesson) << number;
        const Tutorial& lesson = *race->school->lesson;
        std::vector<const EventBox*> stops;
        for (const EventBox& box : race->school->world.boxes)
            if (box.kind == EventBox::Kind::Brake)
                stops.push_back(&box);
        const bool slides = lesson.data.tutorialName.Text() == std::string_view("powerslide");
        RaceBike& bike = *race->bikes[0];
        int slideTicks = 0;
        while (lesson.result == Tutorial::Result::None)
        {
            ComputerRider(bike.computer).Ride(bike, PlayerInputs[0]);
            StopInBoxes(bike, stops);
            if (slides)
                Slide(bike, slideTicks);
            race->Advance();
            race->FinishTick();
        }
        EXPECT_EQ(lesson.result, Tutorial::Result::Passed)
            << lesson.data.tutorialName.Text() << " after " << lesson.timer.elapsed << " s";
        EXPECT_EQ(opened, number + 1);
    }
}

TEST_F(LessonTest, ALessonIsPassedByRidingAndFailedByWaiting)
{
    const int32_t& opened = GetPlayerProfile(0).record.tutorial = maxTutorials;
    for (const bool rides : {true, false})
    {
        Start(GameMode::Tutorial);
        ASSERT_TRUE(race->school && race->school->lesson);
        const Tutorial& lesson = *race->school->lesson;
        EXPECT_EQ(lesson.result, Tutorial::Result::None);
        Ride(lesson.data.timeLimit + 8, rides);
        EXPECT_EQ(lesson.result, rides ? Tutorial::Result::Passed : Tutorial::Result::Failed);
        EXPECT_EQ(lesson.state, Tutorial::State::ResultPending);
        race->Reset();
        EXPECT_EQ(lesson.result, Tutorial::Result::None);
    }
    EXPECT_EQ(opened, maxTutorials) << "practising an early one closes none";
    raceSettings.tutorial = 1; // braking: whoever rides straight through the boxes fails
    Start(GameMode::Tutorial);
    const BoxShape& stop =
        std::ranges::find(race->school->world.boxes, EventBox::Kind::Brake, &EventBox::kind)->shape;
    EXPECT_TRUE(stop.Contains(stop.centre - stop.axis * 10));
    EXPECT_FALSE(stop.Contains(stop.centre - stop.axis * 25)) << "it is 30 metres long";
    const std::string_view message = FindEventBoxMessage("brake_now");
    EXPECT_TRUE(!message.empty() && message != "brake_now") << "a text, not its name";
    Ride(20, true);
    EXPECT_EQ(race->school->lesson->result, Tutorial::Result::Failed);
    RaceBike& bike = *race->bikes[0];
    bike.wantsRecovery = true; // beyond the gravel
    Ride(2, false);
    EXPECT_LT(Vec3Length(bike.pose.position - race->school->world.startPoints[0].position), 1);
}

/// Somebody rides straight on in the hairpin, and somebody else too gently to slide.
TEST_F(LessonTest, LessonsWantToSeeWhatTheyAreAbout)
{
    constexpr int hairpin = 3, powerslide = 6;
    constexpr TextId textOffLine = 1157, textNoSlide = 1158;
    ExecuteConfigLine("tutorial/override/racing_line = false"); // as the game is shipped
    for (const auto& [number, reason] : {std::pair(hairpin, textOffLine), {powerslide, textNoSlide}})
    {
        raceSettings.tutorial = number;
        const Tutorial& lesson = *Start(GameMode::Tutorial).school->lesson;
        PCJoystickInput& thumbs = PlayerInputs[0];
        while (lesson.result == Tutorial::Result::None)
        {
            ComputerRider(race->bikes[0]->computer).Ride(*race->bikes[0], thumbs);
            if (number == hairpin)
                thumbs.steer = 0;
            thumbs.throttle = std::min<uint8_t>(thumbs.throttle, 128);
            race->Advance();
            race->FinishTick();
        }
        EXPECT_EQ(lesson.resultText, reason);
    }
}

TEST_F(LessonTest, LeavingTheLineForAWhileIsOneMistake)
{
    ExecuteConfigLine("tutorial/override/racing_line = false"); // as the game is shipped
    raceSettings.tutorial = 2;
    Tutorial& lesson = *Start(GameMode::Tutorial).school->lesson;
    Ride(5, true);
    Vector3& line = race->bikes[0]->cursor.linePosition;
    for (int mistakes = 0; mistakes <= lesson.data.offlineLimit; ++mistakes)
    {
        EXPECT_EQ(lesson.result, Tutorial::Result::None) << mistakes;
        lesson.Tick();
        line.y += 100; // as if he had left it
        for (int tick = 0; tick < 60; ++tick)
            lesson.Tick();
        line.y -= 100;
    }
    EXPECT_EQ(lesson.result, Tutorial::Result::Failed);
}

/// From the explanation to the guide, whom the computer plays without a recorded lap, and on to the player.
TEST_F(LessonTest, TheGuideShowsItFirst)
{
    for (int number = 0; number < maxTutorials; ++number)
    {
        raceSettings.tutorial = number;
        raceSettings.tutorialMode = 1;
        Start(GameMode::Tutorial);
        raceSettings.tutorialMode = 0;
        Tutorial& lesson = *race->school->lesson;
        EXPECT_EQ(lesson.phase, Tutorial::Phase::Preview);
        lesson.StepPhase();
        race->Reset();
        EXPECT_EQ(lesson.phase, Tutorial::Phase::Demonstration);
        const Vector3 start = lesson.GetRider().pose.position;
        const RaceBike& guide = lesson.GetGuide();
        std::set<const EventBox*> stops;
        while (!race->Ends())
        {
            race->Advance();
            race->FinishTick();
            for (const EventBox& box : race->school->world.boxes)
                if (box.kind == EventBox::Kind::Brake && box.Contains(guide.pose.position) &&
                    guide.physics->body.speed < 0.5f)
                    stops.insert(&box);
        }
        EXPECT_TRUE(race->school->world.boxes.back().Contains(guide.pose.position)) << number;
        EXPECT_EQ(int(stops.size()), lesson.data.brakeBoxLimit);
        EXPECT_LT(Vec3Length(lesson.GetRider().pose.position - start), 1);
        race->Reset();
        EXPECT_EQ(lesson.phase, Tutorial::Phase::Lesson);
        EXPECT_FALSE(guide.isGuide);
    }
}

/// "tutorial/ghost/record": what a rider shows in a lesson becomes its guide's lap.
TEST_F(LessonTest, AGuideRidesARecordedLap)
{
    recordLessonGhosts.SetValidated(true);
    raceSettings.ghostBike.SetValidated(true);
    raceSettings.storeReplay.SetValidated(false);
    Start(GameMode::Tutorial);
    Ride(40, true);
    ASSERT_EQ(race->school->lesson->result, Tutorial::Result::Passed);
    const RecordedStream recorded = race->replay.ghosts.BestLap();
    ASSERT_GT(recorded.lapTime, 0);
    CopyStream(recorded, loadedGhost);

    recordLessonGhosts.SetValidated(false);
    raceSettings.tutorialMode = 1;
    Start(GameMode::Tutorial);
    raceSettings.tutorialMode = 0;
    raceSettings.ghostBike.SetValidated(true);
    raceSettings.storeReplay.SetValidated(false);
    Tutorial& lesson = *race->school->lesson;
    lesson.StepPhase();
    race->Reset();
    ASSERT_EQ(lesson.phase, Tutorial::Phase::Demonstration);
    EXPECT_FALSE(lesson.GetGuide().isGuide);
    const EventBox& finish = race->school->world.boxes.back();
    bool arrives = false;
    for (int tick = 0; tick < 60 * 60 && !race->Ends(); ++tick)
    {
        race->replay.PrepareTick(*race);
        race->Advance();
        race->FinishTick();
        arrives |= finish.Contains(lesson.GetGuide().pose.position);
    }
    race->End(); // too late
    EXPECT_EQ(race->afterRace, AfterRace::SameRace);
    EXPECT_TRUE(arrives);
}

TEST_F(LessonTest, AChallengeEndsForGood)
{
    Start(GameMode::Training);
    ASSERT_TRUE(race->challenge);
    Challenge& challenge = *race->challenge;
    Ride(1, false);
    EXPECT_FALSE(challenge.timer.running) << "its clock waits for the line";
    Ride(30, true);
    EXPECT_EQ(challenge.state, Challenge::State::Succeeded);
    challenge.Fail(22);
    EXPECT_EQ(challenge.state, Challenge::State::Succeeded);
    race->Reset();
    EXPECT_EQ(challenge.state, Challenge::State::Running);
    EXPECT_EQ(challenge.NextBox(), challenge.boxes[0].get());
    ComputerRider rider;
    while (challenge.state == Challenge::State::Running && race->clock < 60 * 120)
    {
        rider.Ride(*race->bikes[0], PlayerInputs[0]);
        if (race->bikes[0]->pose.speed > 50)
            PlayerInputs[0].throttle = 0;
        race->Advance();
        race->FinishTick();
    }
    EXPECT_EQ(challenge.failureText, 20) << "too slow for its last box";

    raceSettings.challenge = 99; // one that isn't there is not won at once
    EXPECT_FALSE(Start(GameMode::Training).challenge);
    raceSettings.challenge = 0;
}

TEST_F(LessonTest, AChallengesClockRunsFasterBesideTheRoad)
{
    Challenge& challenge = *Start(GameMode::Training).challenge;
    Ride(10, true);
    ASSERT_TRUE(challenge.timer.running);
    const auto tickOn = [&](int surface)
    {
        race->bikes[0]->physics->body.wheels[0].materialId = surface;
        challenge.Update();
        const float before = challenge.timer.elapsed;
        challenge.Update();
        return challenge.timer.elapsed - before;
    };
    EXPECT_GT(tickOn(SurfaceGrass), 1.5f * tickOn(SurfaceTrack));
}

TEST(EventBoxes, AreOpenAtTheirFacesAndHaveNoHeight)
{
    const BoxShape box{.centre = {10, 0, 20}, .axis = {1, 0, 0}, .halfExtents = {2, 1, 5}};
    const struct
    {
        Vector3 point;
        bool isInside;
    } cases[] = {{{10, 0, 20}, true},  {{10, 500, 20}, true}, {{14.9f, 0, 21.9f}, true},
                 {{15, 0, 20}, false}, {{5, 0, 20}, false},   {{10, 0, 22}, false},
                 {{10, 0, 18}, false}, {{16, 0, 20}, false},  {{10, 0, 22.5f}, false}};
    for (const auto& [point, isInside] : cases)
        EXPECT_EQ(box.Contains(point), isInside) << point.x << ' ' << point.z;

    // An arrow disappears while the rider is in its box, a message appears.
    EventBox arrow, message;
    arrow.kind = EventBox::Kind::Arrow;
    message.kind = EventBox::Kind::Message;
    arrow.shape = message.shape = box;
    for (const bool isInside : {true, false, true})
    {
        for (int tick = 0; tick < 40; ++tick)
            for (EventBox* const each : {&arrow, &message})
                each->Update(isInside ? box.centre : Vector3{});
        EXPECT_EQ(std::pair(arrow.alpha, message.alpha), isInside ? std::pair(0, 255) : std::pair(255, 0));
    }
}
