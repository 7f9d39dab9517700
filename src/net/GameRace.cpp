// The race of this program, as its session sees it.

#include "gamedata/RaceSettings.h"
#include "net/NetGame.h"
#include "race/Race.h"
#include "race/track/StartPlacement.h"

#include <algorithm>

enum Watched
{
    BestSplits = 0, ///< 45 of them, where sections are won
    SectorResults = 45,
    BestLap,
    LastLap,
    StuntPoints
};

class GameRace : public RaceLink
{
public:
    int Clock() const override { return race->clock; }
    void FollowClock(std::optional<int> hostClock) override
    {
        race->hostClock = std::max(race->hostClock, hostClock.value_or(INT_MIN));
        race->hostHeardAt = race->ticks;
    }
    int Laps() const override { return raceSettings.numLaps; }
    int Progress() const override;
    int SecondsLeft() const override;
    void SetDriver(int rider, Driver driver, bool hasLeft) override;
    BikeReport Report(int rider) const override;
    bool Place(int rider, const BikeReport& report, int age) override;
    std::optional<uint32_t> Watched(int rider, int value) const override;
    void TakeWatched(int rider, int value, uint32_t now) override;
    int32_t Result(int rider) const override;
    void TakeResult(int rider, int32_t result) override;

    std::array<uint32_t, maxRaceBikes> bestLaps; ///< as reported by their own machines
    int leaderBefore = 0; ///< how far the leading player was when we came, in hundredths of laps
};

static GameRace gameRace;

void JoinRaceToSession()
{
    if (!session)
        return;
    race->isShared = session->kind == Session::Kind::Lan;
    gameRace.bestLaps.fill(LapTimes::none);
    gameRace.leaderBefore = session->progress.progress;
    session->EnterRace(gameRace);
}

int GameRace::Progress() const
{
    int best = 0;
    for (const auto& bike : race->bikes)
        if (bike->entry.IsPerson())
            best =
                std::max(best, bike->HasFinished() ? bike->laps * 100
                                                   : int(int64_t(bike->RaceDistance()) * 100 / 65536) - 100);
    return std::min(best, Laps() * 100);
}

int GameRace::SecondsLeft() const
{
    if (raceSettings.scoring != Scoring::Qualify)
        return -1;
    return std::max(raceSettings.timeLimit - std::max(race->clock, 0) / 60, 0);
}

/// Late joiners take over their bikes from the computer, and begin at the start with them.
static void BeginLate(RaceBike& bike)
{
    const ComputerRider computer = bike.computer; // it keeps its place among the others
    bike.Reset(true);
    bike.computer = computer;
    PlaceBikeOnGrid(bike);
    bike.times.AddMissedTicks(std::max(race->clock, 0));
    // The new machine doesn't know which parts of the track the bike had won: they go to the next best.
    race->track.ClearSplitBests();
    for (const auto& other : race->bikes)
        for (size_t i = 0; i < other->times.bestSplits.size(); ++i)
            race->track.RecordSplitBest(int(i), other->times.bestSplits[i], other->index, true);
}

void GameRace::SetDriver(int rider, Driver driver, bool hasLeft)
{
    RaceBike* const bike = race->FindBike(rider);
    if (!bike)
        return;
    struct Kind
    {
        BikeEntry::Rider rider;
        BikeType type;
    };
    static constexpr Kind kinds[] = {{BikeEntry::Rider::Human, BikeType::Human},
                                     {BikeEntry::Rider::HumanNet, BikeType::HumanNet},
                                     {BikeEntry::Rider::Computer, BikeType::AI},
                                     {BikeEntry::Rider::ComputerNet, BikeType::AINet}};
    const Kind& kind = kinds[int(driver)];
    bike->hasLeft = hasLeft;
    if (bike->entry.rider == kind.rider)
        return;
    if (bike->entry.IsComputer() && driver == Driver::PlayerElsewhere)
        BeginLate(*bike);
    bike->entry.rider = kind.rider;
    bike->data.type.SetValidated(kind.type);
}

// Where bikes are

constexpr float subSteps = 2; ///< of the world in a tick

BikeReport GameRace::Report(int rider) const
{
    const RaceBike* const bike = race->FindBike(rider);
    if (!bike)
        return {};
    const GPBike& body = bike->physics->body;
    if (bike->absent) // it stands still for the others as well
    {
        BikeReport still;
        still.isAway = true;
        still.orientation = body.orientation;
        still.position = body.position;
        return still;
    }
    return {.crashed = body.crashed,
            .isAway = bike->isAway,
            .orientation = body.orientation,
            .position = body.position,
            .linearMomentum = body.linearMomentum,
            .angularMomentum = body.angularMomentum,
            .momentumChange = (body.linearVelocity - body.previousLinearVelocity) * (body.mass * subSteps),
            .steer = body.steerTarget,
            .rider = body.riderTarget,
            .throttle = body.throttleTarget,
            .brake = body.brakeTarget,
            .frontBrake = body.frontBrakeTarget,
            .backBrake = body.backBrakeTarget,
            .struts = {body.wheels[0].travel, body.wheels[1].travel}};
}

static void TakeControls(RaceBike& bike, const BikeReport& report)
{
    GPBike& body = bike.physics->body;
    body.steerTarget = report.steer;
    body.riderTarget = report.rider;
    body.throttleTarget = report.throttle;
    body.brakeTarget = report.brake;
    body.frontBrakeTarget = report.frontBrake;
    body.backBrakeTarget = report.backBrake;

    Input& controls = bike.controls;
    controls.steer = int8_t(report.steer * -127);
    controls.rider = int8_t(report.rider * 127);
    controls.throttle = uint8_t(report.throttle * 255);
    controls.brake = uint8_t(report.brake * 255);
    controls.frontBrake = uint8_t(report.frontBrake * 255);
    controls.backBrake = uint8_t(report.backBrake * 255);
}

static void TakeDirection(GPBike& body)
{
    const bool rollsBack = Dot(body.rotation.row[2], body.linearMomentum) < -0.1f;
    const bool isReversing = body.gearbox.shiftRequest == ShiftRequest::Reverse;
    if (rollsBack && !isReversing)
        body.gearbox.EngageReverse();
    else if (!rollsBack && isReversing)
        body.gearbox.EngageDrive();
}

/// The orientation after a small turn.
static Quaternion TurnedBy(const Quaternion& from, const Vector3& turn)
{
    const Quaternion change = MultiplyQuaternions({turn.x / 2, turn.y / 2, turn.z / 2, 0}, from);
    Quaternion to{from.x + change.x, from.y + change.y, from.z + change.z, from.w + change.w};
    NormaliseQuaternion(to);
    return to;
}

/// A late joiner has not seen the laps of the others, so they are guessed to be about as far as the leading player:
/// other players behind that one, computer riders perhaps in front.
static void GuessLap(RaceBike& bike, int leader)
{
    TrackCursor& cursor = bike.cursor;
    const int place = bike.race.track.FromStart(cursor.place) * 100 / 65536;
    const int ahead = bike.entry.rider == BikeEntry::Rider::HumanNet ? 10 : 50; // the leader's news is old
    cursor.lap = (leader + 100 - place + ahead) / 100;
    cursor.highestLap = std::max(cursor.lap, 1);
}

bool GameRace::Place(int rider, const BikeReport& report, int age)
{
    constexpr int arrival = 120;    ///< ticks, until all copies have moved from the grid to their places
    constexpr int oldest = 120;     ///< ticks; nothing can be predicted beyond that
    constexpr int headStart = 12;   ///< ticks by which a bike may be put back here sooner than there
    constexpr float elsewhere = 32; ///< metres; a bike that leaps this far hits nothing on the way
    RaceBike* const bike = race->FindBike(rider);
    if (!bike)
        return false;
    GPBike& body = bike->physics->body;
    if (report.crashed && !body.crashed && race->ticks - bike->putBackAt <= age + headStart)
        return true; // it has been put back here, and was about to be there
    const Vector3 before = body.position;
    const float ticks = float(std::min(age, oldest));
    const Vector3 momentum = report.linearMomentum + report.momentumChange * (0.5f * ticks);
    if (!body.SetPose(report.position + momentum * (body.inverseMass / 60 * ticks), report.orientation))
        return false;
    for (size_t i = 0; i < body.wheels.size(); ++i)
    {
        body.wheels[i].Reset();
        body.wheels[i].travel = report.struts[i];
    }
    bike->pose.blendCount = std::max(bike->silentTicks, 4);
    bike->silentTicks = 0;
    if (leaderBefore > 0 && race->ticks < arrival)
        GuessLap(*bike, leaderBefore);
    bike->isAway = report.isAway;
    body.SetMomenta(report.linearMomentum + report.momentumChange * (ticks / 60), report.angularMomentum);
    body.SetPose(body.position, TurnedBy(report.orientation, body.angularVelocity * (ticks / 60)));
    if (Vec3Length(body.position - before) > elsewhere)
        bike->physics->skin.Setup(body.position, body.rotation);
    TakeControls(*bike, report);
    if (report.crashed && !body.crashed)
        body.StartCrash(CrashKind::Reported);
    else if (!report.crashed)
    {
        body.crashed = false;
        TakeDirection(body);
    }
    return true;
}

// What changes seldom

std::optional<uint32_t> GameRace::Watched(int rider, int value) const
{
    const RaceBike* const bike = race->FindBike(rider);
    if (!bike)
        return {};
    const LapTimes& times = bike->times;
    const Scoring scoring = raceSettings.scoring;
    if (value < SectorResults)
        return scoring == Scoring::Tag ? std::optional(times.bestSplits[size_t(value)]) : std::nullopt;
    switch (value)
    {
    case SectorResults:
        return uint32_t(times.sectorResults[0] | times.sectorResults[1] << 2 | times.sectorResults[2] << 4);
    case BestLap:
        return times.bestLap;
    case LastLap:
        return times.lastLapShown;
    default:
        return scoring == Scoring::Stunt ? std::optional(uint32_t(bike->stunts.total)) : std::nullopt;
    }
}

void GameRace::TakeWatched(int rider, int value, uint32_t now)
{
    RaceBike& bike = *race->FindBike(rider);
    LapTimes& times = bike.times;
    if (value < SectorResults)
    {
        times.bestSplits[size_t(value)] = now;
        race->track.RecordSplitBest(value, now, rider, true);
    }
    else if (value == SectorResults)
        for (size_t i = 0; i < times.sectorResults.size(); ++i)
        {
            // It shows until it is cleared, here or there.
            const auto result = LapTimes::SectorResult(now >> (2 * i) & 3);
            LapTimes::SectorResult& shown = times.sectorResults[i];
            shown = shown == LapTimes::NoResult || shown == result ? result : LapTimes::NoResult;
        }
    else if (value == BestLap)
        times.bestLap = now;
    else if (value == LastLap)
    {
        times.lastLapShown = now;
        if (now == 0 || now == LapTimes::none)
            return;
        // Our copy has crossed the line a little sooner or later than the bike itself.
        uint32_t& best = bestLaps[size_t(rider)];
        times.bestLapInRace = best = std::min(best, now);
    }
    else
        bike.stunts.total = int(std::min(now, 0x7FFFFFFFu));
}

// Results

int32_t GameRace::Result(int rider) const
{
    const RaceBike* const bike = race->FindBike(rider);
    if (!bike)
        return -1;
    const Scoring scoring = raceSettings.scoring;
    if (scoring == Scoring::Qualify)
        return bike->times.bestLap == LapTimes::none ? -1 : int32_t(bike->times.bestLap & 0x7FFFFFFF);
    if (!bike->HasFinished())
        return -1;
    if (scoring == Scoring::Tag)
    {
        // Whoever takes over a bike whose player has left may have counted less. Only parts of the track can be lost.
        const int own = ScaleTagScore(*race, bike->tagScore);
        return raceSettings.tagMode == TagMode::Ownership ? own : std::max(own, bike->hostResult);
    }
    if (scoring == Scoring::Stunt)
        return bike->stunts.total;
    // Whoever takes over the bike of a player who has left has seen it finish a little sooner or later.
    return int32_t(PackFinish(*bike));
}

void GameRace::TakeResult(int rider, int32_t result)
{
    RaceBike* const bike = race->FindBike(rider);
    if (!bike)
        return;
    bike->hostResult = result;
    // Our copy crosses the line at about the same time, unless we have come too late to see that.
    constexpr int patience = 300;
    if (raceSettings.scoring == Scoring::Championship && result >= 0 && !bike->HasFinished() &&
        race->clock > TicksOf(uint32_t(result)) + patience)
    {
        bike->laps = std::min(bike->laps, raceSettings.numLaps - LapsDownOf(uint32_t(result)));
        bike->cursor.highestLap = bike->laps + 1;
    }
}
