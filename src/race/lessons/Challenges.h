#pragma once
// A challenge: a row of boxes to ride through, each with its own condition, under rules that hold all the while.
// Settings below "challenge/" choose it and its rules; its boxes and arrows are in "challenges/NAME/".

#include "core/StringPool.h"
#include "core/Texts.h"
#include "race/lessons/EventBoxes.h"

#include <memory>
#include <vector>

class Challenge;
class RaceBike;
struct Contact;
struct Race;

/// A challenge as the script "challenges" names it.
struct ChallengeInfo
{
    Spaghetto name, description;
    Spaghetto filename; ///< its folder
    int difficulty = 0;
};
/// Once, at start-up.
void LoadChallenges();

struct ChallengeTimer
{
    void Reset();

    float limit = -1, left = 0, elapsed = 0; ///< seconds
    bool running = false;
    bool endsChallenge = false; ///< when the time is up
    float rate = 1;             ///< time may run faster off the road
    TextId failureText = NoText;
};

/// An arrow over the road.
struct ChallengeArrow
{
    static constexpr const char* pictures[] = {"uturn", "down", "360"};

    Vector3 position; ///< of its foot
    int picture = -1; ///< of the list above; -1 none
    int number = 0;
};

class ChallengeBox
{
public:
    virtual ~ChallengeBox() = default;
    virtual void Reset(Challenge& /*challenge*/) {}
    /// Once a tick while it is the next one: whether the bike has passed it. It may also fail the challenge.
    virtual bool Test(Challenge& challenge, const RaceBike& bike) = 0;

    BoxShape shape;
    const ChallengeArrow* arrow = nullptr;
};

/// What a challenge is made of. A broken file gives none of it.
std::vector<ChallengeArrow> ReadChallengeArrows(Loader& loader);
std::vector<std::unique_ptr<ChallengeBox>> ReadChallengeBoxes(Loader& loader,
                                                              const std::vector<ChallengeArrow>& arrows);

/// The one that the settings name; null, and a line in the log, when there is none.
std::unique_ptr<Challenge> MakeChallenge(Race& race);

class Challenge
{
public:
    enum class State
    {
        Running,
        Succeeded,
        Failed
    };

    /// It must not move in memory: loose objects report to it.
    Challenge(Race& race, const ChallengeInfo* info);
    Challenge(const Challenge&) = delete;

    /// At each start of the race.
    void Reset();
    /// Once a tick, after the cameras.
    void Update();
    /// The end is final until the next start.
    void Fail(TextId reason);

    const ChallengeBox* NextBox() const { return next < boxes.size() ? boxes[next].get() : nullptr; }

    Race& race;
    std::vector<ChallengeArrow> arrows;
    std::vector<std::unique_ptr<ChallengeBox>> boxes;
    size_t next = 0; ///< of the boxes
    ChallengeTimer timer;
    State state = State::Running;
    TextId failureText = NoText;

private:
    void Succeed();
    void UpdateTimer();
    void UpdateBoxes();
    void UpdatePenalty();
    void UpdateRules();
    void NoteHit(const Contact* contact);

    const RaceBike& bike;
    int penalty = 0; ///< seconds that the clock still has to lose
    int ticksSinceHit = 0;
    float slowFor = 0, offRoadFor = 0; ///< seconds
};
