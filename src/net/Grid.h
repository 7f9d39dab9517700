#pragma once
// Who starts in a race of a session, whose machine drives each bike, and who has won what.

#include "net/SessionData.h"

class Grid
{
public:
    explicit Grid(SessionData& session) : session(session) {}

    /// Tells the race who drives, and takes the results of this machine's bikes.
    void Update();

    // On the host

    /// Of the next race: everybody who is there.
    void Fill();
    /// `forced`: for a new race. Else for the bikes of those who have left.
    void AssignDrivers(bool forced);
    /// As reported by the machine that drives the bike.
    void TakeResult(NetRider& rider, int32_t result);
    void ForgetResults();

private:
    void OrderRiders(const std::vector<NetRider>& last);
    void AwardPoints();

    SessionData& session;
    bool driversPending = false;
    bool isQualifying = false; ///< the last race; the options may be those of the next one
    bool isTimed = true;       ///< the last race: the lowest result wins
};
