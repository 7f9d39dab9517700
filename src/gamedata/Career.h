#pragma once
// A player's careers. Each championship is a season of sixteen events, one for each track of its class, with
// a qualifying and a race; beside them are the garage and the ratings of the riders met there. All of it is
// part of the player's profile and stored in this layout. No page opens a career yet: until one does, only tests play
// them.
//
// An event number outside of the season reads as an event at which nothing has happened.

#include "gamedata/RaceResults.h"
#include "gamedata/Upgrades.h"

class PlayerProfile;

constexpr int careerEventCount = 16;
constexpr int garageSize = 12;

/// The track of an event, and the event of a track: -1 when it has none.
int EventToTrack(int championship, int event);
int TrackToEvent(int track);

/// The career in one championship.
struct CareerRecord
{
    /// What the player does next at an event. Each step copies the next state and event to the current ones.
    enum State : int32_t
    {
        WeekendStart,
        Qualifying,
        Race,
        LaterRace ///< is recorded like a race
    };
    /// The stages of an event that have their own weather.
    static constexpr int stageCount = 3;

    int32_t nextState = WeekendStart, nextEvent = 0; ///< event 16: the season is over
    int32_t state = WeekendStart, event = 0;
    uint8_t stepAnyway = 0; ///< the next step needs no result
    uint8_t spare1[3] = {};
    int32_t difficulty = -1; ///< 0 easy to 3 legend; -1 not chosen yet
    std::array<uint8_t, difficultyCount> wonAtDifficulty{};
    uint8_t seasonComplete = 0;
    uint8_t spare2[3] = {};
    int32_t season = 0;         ///< 0 to 999
    uint16_t recordedRaces = 0; ///< a bit for each event
    uint16_t spare3 = 0;
    std::array<std::array<int32_t, stageCount>, careerEventCount> weather{};
    std::array<ResultTable, careerEventCount> qualifying;
    std::array<ResultTable, careerEventCount> races;
    std::array<ResultTable, careerEventCount> standings; ///< the points after each event
    ResultTable ratings;                                 ///< of the riders met, in whole numbers
    std::array<GarageEntry, garageSize> garage;
    int32_t garageSlot = -1; ///< of the bike that the player rides; -1 none

    // Season

    /// Begins the next season. Garage, weather and what was won stay.
    void Restart();
    void RollCareerWeather(int championship);
    /// Fills an event's qualifying with the times of the computer riders, once.
    void SeedQualifying(int event, int championship);
    /// Records the race that has just been left. True when it was the event's race, ridden to the end.
    bool RecordStageResult(const RiderData& rider);
    /// Adds the points of an event's race to the standings of the event before.
    void AddRacePoints(int event, int championship);
    /// Goes on to the next part of the season, when the career's rider has done this one.
    void AdvanceAfterRace(const RiderData& rider);
    /// Begins the event again, its qualifying empty.
    void ClearStandings();

    /// In the results; -1 when the rider isn't there, and 19 for every place from there on.
    int QualifyingPosition(int event, const RiderData& rider) const;
    /// -1 while the event's race is not ridden.
    int StandingsPosition(int event, const RiderData& rider) const;
    int StandingsPoints(int event, const RiderData& rider) const;
    bool IsRaceRecorded(int event) const;

    // Garage

    /// Empties it and puts in the bikes that a career begins with.
    void StockGarage(int championship);
    /// Returns the bike's place; -1 when there is no room.
    int AddBikeToGarage(int livery);
    void RemoveBikeFromGarage(int slot);
    int CountGarageBikes() const;
};
static_assert(sizeof(CareerRecord) == 34680);

struct CareerArea
{
    uint8_t fresh = 1; ///< no career has been started yet
    uint8_t spare1[3] = {};
    int32_t reserved1[2] = {2, 10};
    RiderSaveData identity; ///< the numbers of the career's rider
    CustomRiderRecord rider;
    uint8_t riderMade = 0; ///< the player has made the rider, who may ride from now on
    uint8_t spare2[3] = {};
    int32_t championship = 0;
    std::array<CareerRecord, championshipCount> records;
    int32_t reserved2 = 0;
    float rating = 0, bestRating = 0; ///< of the player
    int32_t currency = 0;
    int32_t reserved3 = 0;

    /// A new career: money, rating, and a rider from anywhere.
    void Reset();
    CareerRecord& Current() { return records[championship]; }
    const CareerRecord& Current() const { return records[championship]; }
    /// Names rider and team after the player, and resets the looks.
    void SetNames(const char* name);
};
static_assert(sizeof(CareerArea) == 139724);

// What concerns the player as well

/// Begins a career in place of the previous one, of which nothing is kept.
void StartNewCareer(PlayerProfile& profile);
/// The player's own rating, or that of another rider; one never met before has a rating by the difficulty.
float GetRiderRating(const PlayerProfile& profile, const RiderData& rider);
void SetRiderRating(PlayerProfile& profile, const RiderData& rider, float rating);
/// Rates everybody who took part in the last race.
void UpdateRatingsAfterRace(PlayerProfile& profile);
/// Scores the current event's race, once: points for all, and money for the player, which is returned.
int ScoreCareerRace(PlayerProfile& profile);
/// Before a championship race is ridden: its qualifying gets the computer riders, and the profile is saved.
void RecordChampionshipRaceAndSave(PlayerProfile& profile, int track);
