#pragma once
// What a rider does in a tick while a movement is current: each record of the tables names one of these.

#include "core/Random.h"
#include "race/rider/Rider.h"

// On the bike (RiderMoves.cpp)

void Ride(Rider& rider, bool mayChange);
void SetOff(Rider& rider, bool mayChange);        ///< feet up as the bike moves off, and down again
void Stop(Rider& rider, bool mayChange);          ///< feet down
void WaitForSignal(Rider& rider, bool mayChange); ///< hand on the throttle
void Rev(Rider& rider, bool mayChange);
void WaitOnGrid(Rider& rider, bool mayChange);
void Reverse(Rider& rider, bool mayChange);
void LookAround(Rider& rider, bool mayChange);
void PlayOnce(Rider& rider, bool mayChange);
void SitUp(Rider& rider, bool mayChange); ///< after the finish
void Idle(Rider& rider, bool mayChange);  ///< cheers, mourns or rests
void Donut(Rider& rider, bool mayChange);
void Powerslide(Rider& rider, bool mayChange);

// Off it (RiderFalls.cpp)

void Fall(Rider& rider, bool mayChange);
void BeginCrash(Rider& rider);
/// Answers the walls that a fallen rider has slid into.
void ResolveContacts(Rider& rider);
void PlaceRoot(Rider& rider);

// From one movement to another

void SetClip(Rider& rider, const RiderClip* clip);
/// Picks one of the first table that answers a request, if any does, and runs it at once.
void ChoosePose(Rider& rider, uint32_t request);
/// Picks one of the second table; false, and no movement, when none answers.
bool ChooseMovement(Rider& rider, uint32_t request, int from = CrashAny, int to = CrashAny);
/// Plays the current movement's next frame. False at its end.
bool PlayFrame(Rider& rider, float weight, int easeTicks, bool mirrored = false);
void StartFinish(Rider& rider, Outcome outcome);

inline int Draw(Rider& rider, int count)
{
    return count > 0 ? NextRandom(rider.random) % count : 0;
}
