#include "race/StuntScore.h"

#include "core/Cheats.h"
#include "gamedata/RaceSettings.h"
#include "physics/Surfaces.h"
#include "race/Race.h"
#include "race/StuntSettings.h"

#include <algorithm>

static const RaceSettings::StuntScores& StuntValues()
{
    return raceSettings.stunts;
}

/// For one tick of it.
static int PointsOf(Stunt stunt)
{
    switch (stunt)
    {
    case Stunt::Wheelie:
        return StuntValues().wheelie;
    case Stunt::Endo:
        return StuntValues().endo;
    case Stunt::Powerslide:
        return StuntValues().powerslide;
    case Stunt::Burnout:
        return StuntValues().burnout;
    case Stunt::Jump:
        return StuntValues().jump;
    case Stunt::Kill:
        return StuntValues().kill;
    default:
        return 0;
    }
}

void StuntScore::Reset(const RaceBike& bike)
{
    *this = {};
    cleanValue = StuntValues().cleanSection;
    overtakeValue = StuntValues().overtake;
    previousSection = bike.times.split;
}

void StuntScore::NoteContact(RaceBike& other)
{
    if (other.physics->body.crashed)
        return;
    victim = &other;
    killWindow = 120;
}

// What happens in this tick

static bool IsOnTrack(const cWheel& wheel)
{
    return IsTrackSurface(wheel.materialId);
}

static bool HasRunOutOfTime(const RaceBike& bike)
{
    return raceSettings.scoring == Scoring::Stunt && bike.race.clock >= bike.times.timeLimit &&
           !bike.HasFinished();
}

bool StuntScore::IsBlocked(const RaceBike& bike)
{
    const GPBike& body = bike.physics->body;
    crashCooldown = body.crashed ? 60 : std::max(crashCooldown - 1, 0);
    return crashCooldown > 0 || !IsOnTrack(body.wheels[0]) || !IsOnTrack(body.wheels[1]) ||
           HasRunOutOfTime(bike) || bike.recovery > 0 || bike.wantsRecovery || bike.physics->respawning;
}

bool IsBurnout(const GPBike& body)
{
    return body.wheels[1].spinning && body.frontBrake > 0 && body.gearbox.currentGear == 1 &&
           !body.powersliding;
}

void StuntScore::FindStunts(const RaceBike& bike)
{
    const GPBike& body = bike.physics->body;
    airborneTicks = body.wheels[0].onGround || body.wheels[1].onGround ? 0 : airborneTicks + 1;
    const bool kills = victim && killWindow > 0 && victim->physics->body.crashed;
    if (kills)
        killWindow = 0;

    const std::pair<Stunt, bool> tricks[] = {
        {Stunt::Wheelie, bike.pose.wheelie},
        {Stunt::Endo, bike.pose.stoppie},
        {Stunt::Burnout, IsBurnout(body)},
        {Stunt::Powerslide, body.powersliding && body.groundVelocity.x != 0},
        {Stunt::Jump, airborneTicks >= 3},
        {Stunt::Kill, kills}};
    for (const auto& [stunt, isActive] : tricks)
    {
        Line& line = (*this)[stunt];
        if (isActive && !line.isActive)
            repeats = last == stunt ? repeats + 1 : 0;
        else if (!isActive && line.isActive)
            last = stunt;
        line.isActive = isActive;
    }

    const bool entersSection = bike.times.split != previousSection;
    (*this)[Stunt::CleanSection].isActive = entersSection && isInSection && !bike.HasFinished();
    isInSection |= entersSection;
    (*this)[Stunt::Overtake].isActive = previousPosition >= 0 && bike.position < previousPosition;
}

// Points

void StuntScore::Bank(Line& line)
{
    if (!timeIsUp)
        total += line.pending;
    line.pending = line.hold = 0;
}

void StuntScore::Collect(const RaceBike& bike)
{
    const bool counts = bike.race.start.step < StartStep::PlayersFinished && !bike.HasFinished();
    for (size_t i = 0; i < lines.size(); ++i)
    {
        Line& line = lines[i];
        const Stunt stunt = Stunt(i);
        if (line.isActive)
        {
            line.hold = stuntSettings.timeBetweenBonus;
            if (!counts)
                continue;
            line.pending += stunt == Stunt::CleanSection ? cleanValue
                            : stunt == Stunt::Overtake   ? overtakeValue
                                                         : PointsOf(stunt);
            if (stunt == Stunt::Overtake)
                overtakeValue += StuntValues().overtake;
        }
        else if (line.hold > 0)
            --line.hold;
        else if (line.pending > 0)
        {
            Bank(line);
            if (stunt == Stunt::CleanSection)
                cleanValue += StuntValues().cleanSectionAccumulate;
        }
    }
}

// Laps and the end

/// A new lap brings more time.
void StuntScore::CountLap(RaceBike& bike)
{
    Race& race = bike.race;
    const int lap = bike.cursor.highestLap;
    if (lap == previousLap || lap <= 1 || race.announcedLap > bike.laps)
        return;
    if (bike.entry.IsPerson())
    {
        race.announcedLap = lap;
        if (race.start.step < StartStep::PlayersFinished)
            race.cues.push_back(Cue::Lap);
    }
    if (raceSettings.scoring != Scoring::Stunt || bike.HasFinished())
        return;
    int ticks = stuntSettings.lapSeconds[race.track.data.index] * StuntValues().timeLimitScale / 100 * 60;
    if (renderCheats[Cheat::Turbo])
        ticks /= 2;
    bike.times.timeLimit = (timeIsUp ? race.clock : bike.times.timeLimit) + ticks;
    timeIsUp = false;
}

void StuntScore::Finish(const RaceBike& bike)
{
    if (!isBonusPaid && !timeIsUp && size_t(bike.result) < std::size(stuntSettings.finishBonus))
        total += stuntSettings.finishBonus[bike.result] * StuntValues().finishPosition / 100;
    isBonusPaid = true;
    const bool isCleanSectionOver = (*this)[Stunt::CleanSection].hold == 0;
    for (Line& line : lines)
        Bank(line);
    if (!isCleanBonusPaid && isCleanSectionOver && !timeIsUp)
    {
        total += cleanValue;
        isCleanBonusPaid = true;
    }
}

void StuntScore::Update(RaceBike& bike)
{
    killWindow = std::max(killWindow - 1, 0);
    const bool isBlocked = IsBlocked(bike);
    if (!timeIsUp && HasRunOutOfTime(bike))
    {
        timeIsUp = true;
        total = 0;
    }
    if (isBlocked || !bike.physics->physObj.simulated) // a bike that nobody moves may hang in the air
    {
        for (Line& line : lines)
        {
            line.isActive = false;
            line.pending = line.hold = 0; // whoever falls or leaves the road has not finished the stunt
        }
        overtakeValue = StuntValues().overtake;
        isInSection &= stuntSettings.alwaysClean;
    }
    else
    {
        FindStunts(bike);
        Collect(bike);
    }
    if (!isInSection)
        cleanValue = StuntValues().cleanSection;

    CountLap(bike);
    if (bike.HasFinished())
        Finish(bike);
    previousSection = bike.times.split;
    previousPosition = bike.position;
    previousLap = bike.cursor.highestLap;
}

void UpdateStuntScores(Race& race)
{
    for (const auto& bike : race.bikes)
    {
        const int total = bike->stunts.total;
        bike->stunts.Update(*bike);
        if (bike->entry.IsRemote())
            bike->stunts.total = total; // its own machine reports it; the copy here may fly
    }
}
