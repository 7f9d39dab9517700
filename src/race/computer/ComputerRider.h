#pragma once
// Rides a bike: those of computer riders, and a player's when his race is over. Every bike has one, so that it knows what
// to do the moment it must take over.

class AlignedStream;
class Input;
class RaceBike;

struct ComputerRider
{
    void Reset() { *this = {}; }
    /// Once a tick: fills the controls.
    void Ride(RaceBike& bike, Input& controls);

    float throttle = 0, brake = 0, turn = 0, weight = 0; ///< smooth; 0 to 1, the last two -1 to 1
    float lateralTarget = 0;                             ///< across the road, from the fastest way
    int manoeuvre = 1;
    float timer = 1;
    int group = -1; ///< the others it keeps pace with
    float speedFactor = 0.85f, accelerationFactor = 0.85f;
    int startTick = 0; ///< on the race's clock: it reacts to the start signal

    void WriteReplay(AlignedStream& stream) const;
    /// False when the recording is damaged.
    bool ReadReplay(AlignedStream& stream);
};

/// Groups and reaction times, at every start of the race.
void SetUpComputerRiders();
/// Once a tick: lets those fall back who are ahead of their plan, and the others come near.
void UpdateCatchUp();
