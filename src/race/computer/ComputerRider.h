#pragma once
// Rides a bike: those of computer riders, and a player's after the finish. Every bike has one, so that it knows what
// to do the moment it must take over.
//
//     AiSettings     the numbers of all of this
//     RoadAhead      how fast the road can be ridden
//     Obstacles      the other bikes
//     ComputerRider  from there to the controls
//     PaceGroups     who rides how fast in this race

#include "race/computer/PaceGroups.h"
#include "race/computer/RoadAhead.h"

#include <cstdint>

class AlignedStream;
class Input;
class RaceBike;
struct Race;

struct ComputerRider
{
    enum Manoeuvre : int
    {
        Riding,
        LeavingGrid, ///< from the place on the grid to the racing line, while the timer runs down
        Wheelie,     ///< this and the next three: the race is over
        TurningLeft,
        TurningRight,
        Burnout,
        Returning, ///< put back on the road
    };

    void Reset() { *this = {}; }
    /// Once a tick: fills the controls.
    void Ride(RaceBike& bike, Input& controls);

    float throttle = 0, brake = 0, turn = 0, weight = 0; ///< smooth; 0 to 1, the last two -1 to 1
    float lateralTarget = 0;                             ///< across the road, from the racing line
    int manoeuvre = LeavingGrid;
    float timer = 1;
    int group = -1; ///< the others it keeps pace with
    float speedFactor = 0.85f, accelerationFactor = 0.85f;
    int startTick = 0; ///< on the race's clock: it reacts to the start signal

    void WriteReplay(AlignedStream& stream) const;
    /// False when the recording is damaged.
    bool ReadReplay(AlignedStream& stream);

private:
    void UpdateRiderManoeuvre(const RaceBike& bike, float targetSpeed);
};

/// What the computer riders of a race share.
struct ComputerRiders
{
    RoadAhead road;
    PaceGroups groups;

    /// A rider who is near the wanted speed leaves these where the previous rider had them. A replay's
    /// keyframe has room for only 32 bits of this, so all riders share them.
    struct Pedals
    {
        uint16_t throttle = 0, brake = 0;
    } pedals;
};

/// Groups and reaction times, at every start of the race.
void SetUpComputerRiders(Race& race);
/// Once a tick: lets riders who are ahead of their plan fall back, and the others catch up.
void UpdateCatchUp(Race& race);
