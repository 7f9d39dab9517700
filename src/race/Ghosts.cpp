#include "race/Ghosts.h"

#include "core/Cheats.h"
#include "gamedata/GhostFiles.h"
#include "race/Race.h"

#include <utility>

static RecordedStream EmptyGhost(std::vector<std::byte>& memory)
{
    memory.resize(ghostStreamSize);
    return {.buffer = memory};
}
static std::vector<std::byte> loadedMemory, newMemory;
RecordedStream loadedGhost = EmptyGhost(loadedMemory);
static RecordedStream newGhost = EmptyGhost(newMemory);

Ghosts::Ghosts() : buffers{ReplayBuffer(loadedGhost), ReplayBuffer(newGhost)} {}

void Ghosts::Reset(Race& race)
{
    playing->StopPlaying();
    isRecording = starts = false; // not isWorthSaving: the best lap may still be saved
    for (const auto& bike : race.bikes)
        bike->hasRecording = false;
}

void Ghosts::Ride(Race& race)
{
    RaceBike* const bike = race.FindBike(ridden);
    if (!bike || bike->data.type != BikeType::Ghost)
        return;
    if (std::exchange(starts, false))
        playing->GoToStart();
    bike->hasRecording = playing->PlayTick(race, bike);
    bike->UpdatePresence(); // its first controls are for this tick
    if (!bike->hasRecording)
        playing->StopPlaying();
}

// Laps

/// The bike that was ridden in the lap becomes the ghost's.
static void CopySetup(const RaceBike& from, RaceBike& to)
{
    if (to.data.type != BikeType::Ghost)
        return;
    to.data.CopyFrom(from.data);
    to.ApplySetup();
}

void Ghosts::KeepLap(Race& race)
{
    constexpr int ownGhost = 2;
    std::swap(playing, recording);
    if (RaceBike* const before = race.FindBike(ridden))
        before->hasRecording = false;
    ridden = ownGhost;
    if (RaceBike* const ghost = race.FindBike(ownGhost))
        CopySetup(*race.bikes[0], *ghost);
    isWorthSaving = !renderCheats.SpoilLapTimes();
}

void Ghosts::FinishLap(Race& race)
{
    const LapTimes& times = race.bikes[0]->times;
    RecordedStream& lap = recording->stream;
    // A lesson guide's lap is its whole ride through the lesson.
    lap.lapTime = int(recordLessonGhosts ? times.race : times.lastLapShown);
    lap.lapInvalid = times.lastLap == LapTimes::none;
    const bool isBetter =
        isRecording && (recordLessonGhosts || (!times.lastLapExcluded && IsBetterLap(lap, playing->stream)));
    if (isBetter)
        KeepLap(race);
    race.cues.push_back(isBetter ? Cue::Success : Cue::Lap);
    race.bikes[0]->lapExcluded = false;
}

void Ghosts::Record(Race& race)
{
    constexpr int keyframeInterval = 150;
    RaceBike& player = *race.bikes[0];
    const bool beginsLap = player.times.running && (!isRecording || player.crossedLine);
    const bool hasNewSetup = std::exchange(player.hasNewSetup, false);
    if (isRecording)
        recording->RecordTick(race, &player,
                              hasNewSetup || player.crossedLine || race.clock % keyframeInterval == 0);
    if (player.crossedLine)
        FinishLap(race);
    if (!beginsLap)
        return;
    recording->StartRecording(race, &player);
    isRecording = starts = true;
}
