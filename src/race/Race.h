#pragma once
// A race: the road, who rides on it, and how far it has come. It needs neither a window nor sound: the code that
// shows it and makes it heard reads it from above (view/, hud/).
//
//     auto* race = NewInScope<Race>(tracks[raceSetup.track]); // from the grid in gamedata/BikeGameData.h
//     race->Advance();                                        // a tick, up to the riders
//     race->FinishTick();                                     // the rest of it, after the cameras
//
// Where to look:
//
//     track/             the road; TrackCursor says where somebody is on it and counts laps
//     bike/RaceBike      an entrant, tick by tick: who rides, falls, the wrong way, penalties for leaving the road
//     bike/LapTimes      how long its race, laps and sectors took
//     computer/          how the computer rides
//     rider/             the person on the bike, who is only there to be seen
//     StartSequence      from the grid to the signal, and the clock
//     Standings          who is ahead, who has finished, and what the race leaves in profiles
//     StuntScore         points, in races that are about them
//     Replay, Ghosts     what was ridden is ridden again
//     lessons/           riding school and challenges
//
// Rules of the house:
// - The same inputs give the same race, bit for bit: replays hold only what people did. So random numbers come from
//   streams that a keyframe holds, and nothing here asks for the time, a picture or a sound.
// - What the next tick depends on is part of a replay's keyframe (Replay.h).
// - Times are ticks of 1/60 s, lengths metres, places along the lap LapPlaces.
// - `bikes` has no gaps. An entry's number in gamedata is `RaceBike::index`; packets and recordings use it.

#include "race/LogoWipe.h"
#include "race/Replay.h"
#include "race/Standings.h"
#include "race/StartSequence.h"
#include "race/bike/RaceBike.h"
#include "race/lessons/Challenges.h"
#include "race/lessons/Lessons.h"
#include "race/rider/Rider.h"
#include "race/track/StartPlacement.h"
#include "race/track/Track.h"

#include <climits>
#include <memory>
#include <vector>

/// What players are told without words; view/sounds plays it.
enum class Cue
{
    Lap,
    Success,
    Failure,
    StepDone,
    Mistake
};

/// What comes after a race that ends.
enum class AfterRace
{
    None, ///< it goes on
    Menus,
    SameRace, ///< from its start
    NextRace,
    TitleCards
};

struct Race
{
    explicit Race(const TrackData& data);
    ~Race();

    /// Back to the grid, with everything that was loaded.
    void Reset();
    /// A tick, up to the riders. Whatever looks at the race runs after this,
    void Advance();
    /// and then the rest of the tick: clock, start sequence, recorder.
    void FinishTick();

    /// The picture fades to black, and then app/ goes on to what follows. Whoever asks first decides.
    void End(AfterRace next = AfterRace::Menus);
    bool Ends() const { return afterRace != AfterRace::None; }
    /// Whether its riders are riding right now.
    bool IsUnderWay() const { return !isPaused && !replay.isPlaying && !Ends(); }

    /// Works out who is ahead, with no consequences for the race.
    void FindOrder();
    /// By the number of its entry; null for an empty one.
    RaceBike* FindBike(int index) const;
    /// The bike of a player at this machine, 0 to 3; null for nobody.
    RaceBike* FindPlayer(int player) const;

    Track track;
    std::vector<std::unique_ptr<RaceBike>> bikes; ///< by entry, without gaps
    std::vector<RaceBike*> order;                 ///< the leader first

    StartSequence start;
    int clock = INT_MIN;                                 ///< ticks; negative before the start signal
    int lastClock = INT_MIN;                             ///< as it was when places were last given
    bool isShared = false;                               ///< with the players of a session
    int hostClock = INT_MIN;                             ///< the session's; `clock` catches up
    int hostHeardAt = INT_MIN / 2;                       ///< in `ticks`; long ago means never
    int ticks = 0;                                       ///< simulated so far; never jumps
    std::array<std::pair<int, uint32_t>, 4> bestSectors; ///< the fastest bike and its ticks

    std::vector<Cue> cues; ///< of this tick
    int announcedLap = 1;  ///< the highest that players were told of
    Replay replay;         ///< takes requests, names the bike to watch
    LogoWipe wipe;         ///< hides a cut
    AfterRace afterRace{}; ///< see End
    bool isPaused = false; ///< no ticks pass: a page is open, or the replay stands still
    bool handsOff = false; ///< a page has the players' attention
    ComputerRiders computerRiders;
    std::unique_ptr<TutorialManager> school; ///< of a riding lesson
    std::unique_ptr<Challenge> challenge;
};

extern Race* race; ///< null outside one. For code that shows it; code below is passed what it needs
