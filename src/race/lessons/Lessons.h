#pragma once
// The riding school. A lesson is a race of one player and a guide, who first shows how it's done: on a recorded lap, or
// ridden by the computer. Then the player rides, and the lesson checks what the rider does until it is passed or
// failed.
//
//     GamelogicData      the boxes along the road                                LessonFiles.h
//     TutorialData       what a lesson asks for, from the script "tutorials"
//     Tutorial           the lesson under way; each kind has its own rule        LessonKinds.cpp
//     TutorialManager    owns both, and fails the lesson in boxes that must be avoided
//
// Pages and displays look at the lesson: they print its warning, and when its state is ResultPending they show the page
// that follows and say so with ResultShown().

#include "core/StringPool.h"
#include "core/Texts.h"
#include "race/lessons/LessonFiles.h"

#include <memory>

class GPBike;
struct Race;
class RaceBike;

struct TutorialData
{
    int position = 0;       ///< among the lessons, from 0
    Spaghetto tutorialName; ///< chooses the rule
    Spaghetto trackName, riderName;
    struct Aids
    {
        bool brake = false, throttle = false, tilt = false, gear = false;
        bool ghostSpeedLimit = false, scriptSpeedLimit = false;
        bool ghost = false, notes = false, racingLine = false;
    } aids;
    int difficulty = 0, simHandling = 0, attempts = 0, weather = 0;
    int ghostDistance = 0;
    int racingLineDistance = 0; ///< metres that the rider may be away from the line
    int speedLimit = 0;
    int timeLimit = 0;     ///< seconds
    int offlineLimit = 0;  ///< how often the rider may leave the line
    int brakeBoxLimit = 0; ///< boxes to stop in
    Spaghetto name, task, notes;
};
/// Reads the script "tutorials"; once, at start-up.
void LoadTutorials();
/// By its place among the lessons; null when there is none.
const TutorialData* GetTutorial(int number);

struct GamelogicTimer
{
    bool running = false;
    float elapsed = 0, limit = 0; ///< seconds
};

class Tutorial
{
public:
    enum class Phase
    {
        Watching = -1, ///< neither ticks nor judges
        Preview,
        Handover,
        Demonstration, ///< the guide rides
        Lesson,        ///< the player does
    };
    enum class State
    {
        Demonstrating,
        Checking,
        WaitingForStart,
        Finished,
        ResultPending, ///< a page must announce it
    };
    enum class Result
    {
        None = -1,
        Passed,
        Failed
    };
    enum class Warning
    {
        MoreThrottle,
        LessThrottle,
        StayOnLine,
        Brake,
        StopInBox,
        GoodStop,
        GoodSlide
    };

    Tutorial(Race& race, const GamelogicData& world, const TutorialData& data, int mode);
    virtual ~Tutorial() = default;

    /// Back to the start, with both bikes.
    void Restart();
    /// The page between two phases has been left.
    void StepPhase();
    /// The race has started over: on from the preview to the guide's ride, and from there to the player's.
    void Continue();
    /// Once a tick.
    void Tick();
    void ResultShown() { state = State::Finished; }
    /// The player has seen enough and wants to ride.
    void EndDemonstration();

    void Fail(TextId reason);

    RaceBike& GetRider() const { return rider; }
    RaceBike& GetGuide() const { return guide; }
    /// What the warning says.
    TextId GetWarningText() const;

    const TutorialData& data;
    Phase phase = Phase::Watching;
    State state = State::WaitingForStart;
    Result result = Result::None;
    TextId resultText = NoText;
    GamelogicTimer timer;
    int warningAlpha = 0;     ///< 0 to 255
    bool isExplained = false; ///< a page has said what it is about

protected:
    /// What the computer doesn't do by itself while it rides as the guide.
    virtual void Demonstrate() {}
    /// The rule of the lesson's kind, in each tick without a result.
    virtual void Judge() = 0;
    /// Forgets what the rule has seen.
    virtual void ForgetRide() {}

    void Pass();
    void Warn(Warning kind);
    bool IsOnLine();
    bool IsAtFinish(const RaceBike& bike) const;

    Race& race;
    const GamelogicData& world;
    RaceBike &rider, &guide;

private:
    void UpdateGuides();
    void CheckGhostEnd();
    void Evaluate();
    void UpdateWarning();

    Warning warning{};
    int warningHold = 0; ///< ticks until it fades
    bool warningRaised = false;
};

/// Of the kind that the data names; null when there is none.
std::unique_ptr<Tutorial> MakeTutorial(Race& race, const GamelogicData& world, const TutorialData& data,
                                       int mode);
/// Throttle closed, brakes on.
void HoldBike(GPBike& bike);

class TutorialManager
{
public:
    /// Makes the lesson `data` on the race's track. If its kind is unknown, or it lacks places or bikes that it needs,
    /// there is no lesson and nothing happens.
    TutorialManager(Race& race, const TutorialData& data, int mode);

    /// The next part of the lesson, or the last one once again.
    void Continue();
    /// Once a tick, after the cameras.
    void Update();

    GamelogicData world;
    std::unique_ptr<Tutorial> lesson;
};
