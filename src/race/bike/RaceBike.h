#pragma once
// One entrant of a race: who rides, the machine, where on the road it is, its times and what has happened to it.

#include "gamedata/BikeGameData.h"
#include "input/Input.h"
#include "physics/bike/BikePhysics.h"
#include "race/StuntScore.h"
#include "race/bike/BikeCameras.h"
#include "race/bike/LapTimes.h"
#include "race/computer/ComputerRider.h"
#include "race/track/TrackCursor.h"

#include <climits>
#include <memory>
#include <optional>
#include <vector>

struct Race;
struct Rider;

class RaceBike : public BikeOwner
{
public:
    RaceBike(Race& race, BikeGameData& data, int index);
    ~RaceBike() override;

    /// As before the start. `whole` also forgets the best times.
    void Reset(bool whole);
    /// Once a tick, after the world's step.
    void Update();
    /// Applies what has changed in `data`: gears, tyres, suspension.
    void ApplySetup();
    /// Its instruments show speeds in its player's unit, or else in that of the first player, who may look at them.
    void ChooseSpeedUnit();
    /// Whether it takes part in this tick. If not, its body rests.
    bool UpdatePresence();

    /// To the middle of the road, at once.
    void Respawn() override;
    /// Upright beside the place of a fall, or at the edge of the road when the bike can't stay there.
    void RecoverToTrack();
    void StopLoopingSounds() override;
    /// Its rider remembers who it was, and scores if a fall follows.
    void NoteContact(BikeOwner& from, const Vector3& impulse) override;

    /// Ridden by a player of this machine.
    bool IsLocalPlayer() const { return entry.rider == BikeEntry::Rider::Human; }
    /// Neither a ghost nor absent.
    bool TakesPart() const { return !absent && !entry.IsGhost(); }
    bool HasFinished() const { return cursor.highestLap > laps; }
    bool IsReversing() const { return physics->body.gearbox.shiftRequest == ShiftRequest::Reverse; }
    /// The brake is held to ride backwards rather than to stop.
    bool IsBrakeDominant() const;
    /// How far it is in the race, in 65536ths of a lap: 65536 at the first crossing of the start line.
    int RaceDistance() const;
    /// How far the rear tyre slides, 0 unless it does.
    float SlideValue() const { return physics->body.wheels[1].spinning ? physics->body.wheels[1].spin : 0; }
    Vector3 Side() const { return Cross(pose.up, pose.heading); } ///< to the left

    Race& race;
    BikeGameData& data;
    std::unique_ptr<BikePhysics> physics;
    BikeCameras cameras;
    std::unique_ptr<Rider> rider;
    Input controls, previousControls; ///< of this tick, whoever rides
    ComputerRider computer;           ///< thinks for every bike, ready to take over

    TrackCursor cursor;
    LapTimes times;
    int laps = 3;             ///< to ride
    int position = 0;         ///< on the road, from 0; PlaceInRace is what players read
    int result = -1;          ///< the same, but by best laps or tag where they count; else kept once finished
    int hostResult = -1;      ///< the session's; it overrides this machine's
    bool crossedLine = false; ///< in this tick, into a new lap
    /// A lap that ends in this tick can't be a best one. Earlier mistakes have already cost time.
    bool lapInvalid = false;
    bool lapExcluded = false; ///< no record at all
    bool splitInvalid = false, lastSplitInvalid = false;
    std::vector<int> pointClocks; ///< for each point of the road, when the bike was last there

    bool absent = false;       ///< neither moves nor is shown
    bool hasRecording = false; ///< a recorded entrant has a recording to follow
    bool isGuide = false; ///< a recorded entrant without a recording: the computer rides it to show a lesson
    bool held = false;    ///< a lesson keeps the body still
    bool skipped = false; ///< a lesson leaves it out of the race

    // Falls and what they leave

    int restTicks = 0;                   ///< since the fallen bike came to rest
    bool wantsRecovery = false;          ///< it must be put back on the road
    bool isRecovering = false;           ///< its picture fades to black: a wipe hides the cut
    int recovery = 0;                    ///< 0 to 255, black: it is put back
    int putBackAt = INT_MIN / 2;         ///< the last time, in the race's ticks
    std::optional<Vector3> restartPoint; ///< where a lesson wants it then
    int jumps = 0;                       ///< rises when the bike jumps elsewhere: cameras cut, skid marks end
    float damageTarget = 0, damage = 0;  ///< 0 to 1; the second follows the first
    float grass = 0, gravel = 0;         ///< on its paint, 0 to 1
    int offRoadTicks = 0;                ///< with a wheel where it costs time
    bool isPenalised = false;            ///< in this tick
    bool ridesBackwards = false;         ///< for seconds already; `wrongWay` only where rules forbid it

    // Points for stunts and tag

    StuntScore stunts;
    int tagScore = 0;
    float farthest = 0; ///< LapPlaces ridden, from the start line of the first lap

    // A race over the network

    int networkId = 0;
    bool hasLeft = false; ///< its player is no longer in the session
    bool isAway = false;  ///< the player has left the controls
    int awayTicks = 0;
    float awayFade = 0;  ///< 0 to 255: how see-through it is
    int silentTicks = 0; ///< since the other machine last told where it is

    /// What a replay's camera director finds worth watching. Cleared when it has looked.
    struct Events
    {
        bool finish = false, crash = false, overtake = false, collision = false, wheelie = false,
             position = true, victory = false;
    } events;

    bool hasNewSetup = false; ///< since the last tick: recordings need a keyframe

    float startRating = -1; ///< in a career, before the race; -1: none

private:
    void UpdateAway();
    void FollowRoad();
    void UpdateSurfaces();
    void UpdateWrongWay();
    void UpdateTagScore();
    void SpinAtStart();
    void NoteEvents();

    // Recovery.cpp
    void UpdateFall();
    void PutBack(const Vector3& position, const Vector3& heading, const Vector3& up);
    void UpdateWear();

    void InvalidateTimes() { lapInvalid = splitInvalid = true; }

    struct
    {
        float phase = 0;                              ///< of the next sample
        std::array<std::optional<float>, 4> progress; ///< in laps, the newest first
    } wrongWayCheck;
};

/// A tag score as the standings compare it.
int ScaleTagScore(const Race& race, int score);
