#include "race/Replay.h"

#include "core/GameState.h"
#include "files/AlignedStream.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "race/Race.h"
#include "race/ReplaySettings.h"

#include <algorithm>
#include <utility>

static std::vector<std::byte> memory(replayStreamSize);
RecordedStream recordedRace{.buffer = memory};

// Recording

/// Keyframes take up nearly all of the stream, so they are spaced far enough apart for the race to fit.
static int FindInterval(Race& race)
{
    AlignedStream counter;
    WriteRaceState(counter, race);
    const auto keyframe = int64_t(counter.Position());
    constexpr int64_t slowLap = 20;              // metres a second: the slowest riders fall now and then
    constexpr int64_t inputBytesPerSecond = 120; // of each person: two bytes a tick
    const int64_t seconds = raceSettings.numLaps * int64_t(race.track.length) / slowLap;
    const auto people = std::count_if(race.bikes.begin(), race.bikes.end(),
                                      [](const auto& bike) { return !bike->entry.IsComputer(); });
    const int64_t room = int64_t(replayStreamSize) - 2 * keyframe - people * seconds * inputBytesPerSecond;
    return room <= 0 ? 3600 : int(keyframe * seconds / room + 1) * 60;
}

void Replay::Reset(Race& race)
{
    asked.clear();
    isPlaying = isRecording = hasEnded = false;
    buffer.StopPlaying();
    if (!raceSetup.isReplay)
        recordedRace = {.buffer = recordedRace.buffer}; // a new seed would change its riders' paces
    target = -1;
    ghosts.Reset(race);
}

/// How much a bike is worth watching, by the most exciting thing that has happened to it since the last look.
static float Interest(const RaceBike& bike)
{
    const auto& weights = replaySettings.action;
    const RaceBike::Events& events = bike.events;
    float action = 0;
    for (const auto& [hasHappened, weight] :
         {std::pair(events.finish, float(weights.finish)), std::pair(events.crash, float(weights.crash)),
          std::pair(events.overtake, float(weights.overtake)),
          std::pair(events.collision, float(weights.collision)),
          std::pair(events.wheelie, float(weights.wheelie)),
          std::pair(events.position, float(weights.position)),
          std::pair(events.victory, float(weights.victory))})
        if (hasHappened)
            action = std::max(action, weight);
    return action * replaySettings.raceOrder[bike.position];
}

void Replay::ChooseTarget(Race& race)
{
    const RaceBike* best = race.bikes.empty() ? nullptr : race.bikes[0].get();
    float interest = 0;
    for (const auto& bike : race.bikes)
    {
        if (const float own = Interest(*bike); own > interest)
        {
            interest = own;
            best = bike.get();
        }
        bike->events = {};
    }
    if (best && (replaySettings.frameLag & race.clock) == 0)
        target = best->index;
}

void Replay::Record(Race& race)
{
    if (isPlaying || race.start.step < StartStep::Racing || race.bikes.empty())
        return;
    if (!raceSettings.storeReplay)
    {
        if (raceSettings.ghostBike)
            ghosts.Record(race);
        return;
    }
    if (!isRecording)
    {
        isRecording = true;
        interval = FindInterval(race);
        for (const auto& bike : race.bikes)
            bike->rider->Forget(); // so that they move in the replay as they do now
        ChooseTarget(race);
        buffer.StartRecording(race);
        return;
    }
    bool withKeyframe = race.clock % interval == 0;
    for (const auto& bike : race.bikes)
        withKeyframe |= std::exchange(bike->hasNewSetup, false);
    if (withKeyframe)
        ChooseTarget(race);
    buffer.RecordTick(race, nullptr, withKeyframe);
}

// Watching

bool Replay::Watch(Race& race, std::function<void()> left)
{
    if (buffer.IsEmpty())
        return false;
    present.resize(replayStreamSize);
    AlignedStream stream(present);
    stream.Write(race.clock);
    stream.Write(race.lastClock);
    stream.Write(race.start);
    stream.Write(race.computerRiders.pedals);
    WriteRaceState(stream, race);
    if (stream.Overflowed())
        return false;
    hasLeft = std::move(left);
    asked = {ReplayRequest::Rewind};
    pace = ReplayRequest::Pause;
    hasEnded = false;
    wipeTicks = 0;
    isPlaying = true;
    return true;
}

/// Cameras cut, and the road is clean again.
void Replay::NoteJump(const Race& race)
{
    ++jumps;
    for (const auto& bike : race.bikes)
        ++bike->jumps;
}

void Replay::Leave(Race& race)
{
    AlignedStream stream(present);
    race.clock = stream.Read<int>();
    race.lastClock = stream.Read<int>();
    race.start = stream.Read<StartSequence>();
    race.computerRiders.pedals = stream.Read<ComputerRiders::Pedals>();
    ReadRaceState(stream, race);
    NoteJump(race);
    buffer.StopPlaying();
    isPlaying = false;
    race.isPaused = true; // the page that showed the replay is back
    if (hasLeft)
        std::exchange(hasLeft, nullptr)();
}

void Replay::Ask(ReplayRequest request)
{
    constexpr size_t maxAsked = 4;
    if (request != ReplayRequest::None && asked.size() < maxAsked)
        asked.push_back(request);
}

/// To another keyframe. False when the request is about something else.
bool Replay::Move(ReplayRequest request)
{
    switch (request)
    {
    case ReplayRequest::Rewind:
        buffer.GoToStart();
        return true;
    case ReplayRequest::Back:
        if (!buffer.GoToPrevious())
            buffer.GoToStart();
        return true;
    case ReplayRequest::Forward:
        return buffer.GoToNext();
    case ReplayRequest::End:
        return buffer.GoToEnd();
    default:
        return false;
    }
}

void Replay::PlayTick(Race& race)
{
    if (buffer.PlayTick(race))
        return;
    if (pace == ReplayRequest::Loop)
    {
        race.wipe.Start();
        wipeTicks = std::max(LogoWipe::TicksToCut(), 1); // until then everybody rides on
        return;
    }
    hasEnded = true;
    pace = ReplayRequest::Pause;
    race.isPaused = true;
}

void Replay::PrepareTick(Race& race)
{
    if (!isPlaying)
    {
        if (!race.isPaused && raceSettings.ghostBike && !raceSettings.storeReplay)
            ghosts.Ride(race);
        return;
    }
    const ReplayRequest request = asked.empty() ? ReplayRequest::None : asked.front();
    if (!asked.empty())
        asked.pop_front();
    if (request == ReplayRequest::Leave)
        return Leave(race);

    const bool plays = request >= ReplayRequest::SlowMotion && request <= ReplayRequest::Fast;
    // After the end it starts over.
    const bool jumps = Move(plays && hasEnded ? ReplayRequest::Rewind : request);
    if (jumps)
    {
        hasEnded = false;
        wipeTicks = 0;
        NoteJump(race);
    }
    if (request == ReplayRequest::Step)
        pace = ReplayRequest::Pause;
    else if (plays || request == ReplayRequest::Pause)
        pace = request;

    const bool isSlow = pace == ReplayRequest::SlowMotion && StepCounter % 4 != 0;
    race.isPaused = !jumps && request != ReplayRequest::Step && (pace == ReplayRequest::Pause || isSlow);
    if (race.isPaused)
        return;
    if (wipeTicks > 0 && --wipeTicks == 0)
    {
        buffer.GoToStart();
        NoteJump(race);
    }
    if (wipeTicks == 0)
        PlayTick(race);
}
