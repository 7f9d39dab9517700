#pragma once
// What players must do to earn something. Goals are added to the list at start-up; the game's own data has
// none yet, and everything that can be earned stays as it is.

#include "gamedata/Enumerations.h"

#include <string>
#include <vector>

class PlayerProfile;

struct UnlockableGoalData
{
    /// What is earned; the parameter is its number.
    enum Reward
    {
        NoReward,
        Track, ///< in one group of game modes; the next three are the other groups
        TrackInGroup1,
        TrackInGroup2,
        TrackInGroup3,
        Rider,
        Extra,      ///< an item that UnlockableKindName names
        SingleItem, ///< there is only one
        Difficulty, ///< only the hardest has to be earned
        Video,
        Livery
    };
    /// What for; the parameter is the mark to reach.
    enum Requirement
    {
        NoRequirement,
        RacePosition, ///< from 0, like all positions
        LapTime,      ///< in ticks
        ChampionshipPosition,
        ChampionshipPoints,
        Seed ///< of the player's rating
    };
    /// The position that every rider in a championship reaches.
    static constexpr int anyPosition = 19;

    Reward reward = NoReward;
    int rewardParameter = -1;
    Requirement requirement = NoRequirement;
    int requirementParameter = -1;

    // Where it counts

    int track = -1;            ///< -1 everywhere
    AIDifficulty difficulty{}; ///< or harder; Off always
    GameMode mode{};           ///< None: in every mode
    bool flag = false;         ///< must equal that of the race

    /// The requirement and the reward, for a player who wonders.
    std::string Describe(bool withDetails) const;
    /// The name of the reward alone; for a rider, only what riders of the class are called.
    std::string DescribeShort() const;
    /// The news that a player has earned it; empty without a reward.
    std::string DescribeUnlock(const PlayerProfile& player) const;

    /// Whether the reward is unlocked. A rider counts as unlocked while everything does, or when nobody can choose that
    /// one.
    bool IsMet(const PlayerProfile& player) const;
    bool IsAchieved(const PlayerProfile& player) const;
    /// Whether a race on a track could bring it to a player.
    bool IsApplicable(const PlayerProfile& player, int onTrack, GameMode inMode, AIDifficulty atDifficulty,
                      bool withFlag) const;
    void Grant(PlayerProfile& player) const;

    // The number of a reward of one kind; -1 for any other

    int GetTrack() const;
    int GetVideo() const { return reward == Video ? rewardParameter : -1; }
    int GetKind7Parameter() const { return reward == SingleItem ? rewardParameter : -1; }

private:
    std::string RewardName() const;
};

extern std::vector<UnlockableGoalData> unlockableGoals;
