#pragma once
// Computer riders don't all ride at one pace. They form up to six groups by where they want to finish; each group
// aims at a place on the road behind the one before it, and all of them keep an eye on the people in the race.

#include "race/track/Track.h"

#include <array>

struct Race;
class RaceBike;

struct PaceGroup
{
    float speed = 1;             ///< share of what the road allows
    float gainBehind = 0;        ///< added 50 metres behind the group's place
    float gainAhead = 0;         ///< taken off 50 metres ahead of it
    float acceleration = 1;      ///< how fast the throttle opens
    float slowDownWhenAhead = 0; ///< of the people
    float pullWhenBehind = 0;    ///< towards the full pace
};

struct PaceGroups
{
    static constexpr int maxGroups = 6;

    /// At every start of the race: who rides in which group, and how soon each rider reacts to the signal.
    void SetUp(Race& race);
    /// Once a tick: everybody's pace, by how the race stands.
    void Update(Race& race) const;
    /// The share of the speed that the road allows, for a rider with this pace.
    float ShareOfSafeSpeed(float speedFactor) const;

    std::array<PaceGroup, maxGroups> groups{}; ///< the fastest first
    int count = 1;

private:
    void Form(Race& race, int wanted);
    void SetPaces();
    static std::array<int, maxGroups> FindMiddles(const Race& race, int spacing);

    /// How a group rides in this tick.
    struct Plan
    {
        LapPlace target = 0;
        const RaceBike* person = nullptr; ///< whom it rides against
        float acceleration = 1;
    };
    std::array<Plan, maxGroups> MakePlans(const Race& race) const;
    void Follow(const Plan& plan, RaceBike& bike, const Race& race) const;
};
