#pragma once
// Points for stunts: wheelies, slides, jumps, clean sections of the lap, overtakes, and knocking others off their
// bikes. A stunt collects points while it lasts; they count once it has been over for a moment. What each is worth is
// in RaceSettings::stunts; usually nothing.

#include <array>
#include <cstddef>

class GPBike;
class RaceBike;
struct Race;

enum class Stunt
{
    None,
    CleanSection,
    Wheelie,
    Endo,
    Powerslide,
    Burnout,
    Overtake,
    Jump,
    Kill,
    Count
};

struct StuntScore
{
    struct Line ///< of one kind of stunt
    {
        bool isActive = false; ///< in this tick
        int hold = 0;          ///< ticks until the points of a stunt that has paused count
        int pending = 0;       ///< points of the one that is under way
    };

    void Reset(const RaceBike& bike);
    /// Once a tick, when places are given.
    void Update(RaceBike& bike);
    /// The bike has touched another one.
    void NoteContact(RaceBike& other);

    Line& operator[](Stunt stunt) { return lines[size_t(stunt)]; }
    const Line& operator[](Stunt stunt) const { return lines[size_t(stunt)]; }

    std::array<Line, size_t(Stunt::Count)> lines;
    int total = 0;
    bool timeIsUp = false; ///< all points are lost, and none count until the next lap
    int cleanValue = 0;    ///< of the section being ridden
    int overtakeValue = 0; ///< of the next one; each is worth more than the one before
    Stunt last{};          ///< that has ended
    int repeats = 0;       ///< how many times in a row it has been repeated

private:
    bool IsBlocked(const RaceBike& bike);
    void FindStunts(const RaceBike& bike);
    void Collect(const RaceBike& bike);
    void Bank(Line& line);
    void CountLap(RaceBike& bike);
    void Finish(const RaceBike& bike);

    bool isInSection = true;
    int previousSection = -1, previousPosition = -1, previousLap = 0;
    int airborneTicks = 0;
    bool isBonusPaid = false, isCleanBonusPaid = false;
    const RaceBike* victim = nullptr;
    int killWindow = 0;    ///< ticks in which the victim's fall counts
    int crashCooldown = 0; ///< ticks until stunts count again after a fall
};

/// Once a tick, for every bike.
void UpdateStuntScores(Race& race);

/// The rear wheel spins while the front brake holds the bike.
bool IsBurnout(const GPBike& bike);
