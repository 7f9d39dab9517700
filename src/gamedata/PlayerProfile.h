#pragma once
// A player: the profile with all that is kept between two evenings, and what belongs to the player only while
// signed in. There is a place for each pad. Profiles.h signs players in and keeps their files.

#include "gamedata/BikeGameData.h"
#include "gamedata/Career.h"
#include "gamedata/KeptRecord.h"
#include "gamedata/RiderChoices.h"
#include "gamedata/Tracks.h"
#include "gamedata/Unlockables.h"

/// A player's best lap on a track.
struct BestTime
{
    uint8_t flag = 0;
    uint8_t isNew = 0; ///< not announced yet
    uint8_t spare[2] = {};
    int32_t time = -1; ///< in ticks; negative: none
    int32_t second = -1;
    uint32_t check = 0; ///< made of the bike that was ridden
};
static_assert(sizeof(BestTime) == 16);

/// A bike set-up under a name. The first has none: it is the standard one.
struct SetupSlot
{
    uint8_t inUse = 0;
    char name[123] = {};
    PackedBikeSetup setup = PackBikeSetup(BikeSetup());
};
static_assert(sizeof(SetupSlot) == 160);

/// The race that a player chose last: the Grand Prix and the extreme races have a track each.
struct RaceChoices
{
    int32_t trackGP = -1, flagsGP = 0; ///< flags: 1 mirrored, 2 ridden backwards
    int32_t weatherGP = 0;
    int32_t trackExtreme = -1, flagsExtreme = 0;
    int32_t championship = 0;

    const RaceClass& Class() const { return raceClasses[championship]; }
    int32_t& Track() { return Class().type == GameType::GP ? trackGP : trackExtreme; }
    int32_t& Flags() { return Class().type == GameType::GP ? flagsGP : flagsExtreme; }
    Weather GetWeather() const { return Class().hasWeather ? Weather(weatherGP) : Weather::Sunny; }
};

/// What the file holds, in this layout.
struct ProfileRecord
{
    static constexpr int setupSlotCount = 49;
    /// The last one: not in use, but with a name, it holds what was ridden last, saved by the player or not.
    static constexpr size_t keptSetupSlot = setupSlotCount - 1;
    static constexpr int appearanceCount = 16;

    char name[120] = {};
    uint8_t moreTimeTrialOptions = 0;
    uint8_t spare1[3] = {};
    int32_t reserved1[6] = {};
    std::array<std::array<BestTime, trackCount>, 3> bestTimes; ///< the game uses the first table
    int32_t reserved2[2] = {2, 4};
    int32_t nameDisplay = 2; ///< 0 no names over riders, 1 human riders', 2 all
    int32_t playerAssist = 1;
    int32_t reserved3 = 100;
    int32_t rumble = 2; ///< 0 to 10
    int32_t reserved4 = 1;
    int32_t camera = 0;
    RaceChoices quickRace;
    int32_t quickRaceDifficulty = 0; ///< 0 easy to 3 legend
    int32_t quickRaceLaps = 2;       ///< choice of GetRaceLapCount
    RaceChoices timeTrial;
    enum TimeTrialGhost : int32_t
    {
        NoGhost,
        OwnBestLap,
        BestLapOfRace
    };
    int32_t timeTrialOption = OwnBestLap;
    int32_t tutorial = 0; ///< the most advanced lesson reached
    CareerArea career;
    std::array<int32_t, championshipCount> chosenLivery{noRider, noRider, noRider, noRider}; ///< rider keys
    int32_t manualGears = 0;
    int32_t powerslideSensitivity = 4; ///< 0 to 10
    /// The actions of a pad's inputs, in the order of PlayerGameData::PadInput.
    std::array<int32_t, PlayerGameData::bindingCount> bindings = defaultBindings;
    int32_t bindingSet = 0; ///< there is only one
    int32_t reserved5 = 1;
    int32_t showKilometres = 1; ///< otherwise miles
    std::array<SetupSlot, setupSlotCount> setups;
    UnlockBits unlockBits{};
    int32_t reserved6[2] = {1, 2};
    std::array<RiderAppearance, appearanceCount> appearances; ///< saved looks of the career's rider
    int32_t appearance = 0;                                   ///< the one that the rider wears

    static constexpr std::array<int32_t, PlayerGameData::bindingCount> defaultBindings{
        5, 6, 0, 9, 2, 1, 7, 4, 8, 3, 2, 1, 12, 11, 13, 14, 15, 16};

    ProfileRecord() { setups[0].inUse = 1; }

    /// Puts every value that came from a file into its range.
    void Check();
};
static_assert(sizeof(ProfileRecord) == 160368 && std::is_trivially_copyable_v<ProfileRecord>);

class PlayerProfile
{
public:
    static constexpr int16_t fileVersion = 41;

    explicit PlayerProfile(int pad);
    /// Back to a new profile without a player.
    void Reset();

    const int pad; ///< 0 to 3, which is also the profile's slot
    ProfileRecord record;
    KeptRecord file{fileVersion, std::as_writable_bytes(std::span(&record, 1))};
    /// The profile's folder as a channel path; empty when nothing is kept, as for a guest.
    std::string Folder() const { return file.Path().substr(0, file.Path().rfind('/')); }
    bool signedIn = false;

    /// The career's rider, a view of the record.
    CustomRiderData rider{record.career.identity, record.career.rider};

    // The bike that the player rides next

    /// For a race of a class: the choice, or the one made last for that class, or the class's first rider.
    /// Without riders there is none.
    RiderChoice ChoiceForClass(int championship);
    void SelectBike(const RiderChoice& choice);
    void SelectGarageBike(int slot);
    /// The bike of the current career, without a livery when the garage is empty.
    RiderChoice CurrentCareerBike();
    /// The place of the choice made last for a class; -1 when the list lacks it. `any` takes the first that
    /// is not locked instead.
    int FindSelectedLivery(int championship, std::span<const RiderChoice> list, bool any = false) const;
    /// For ListSelectableRiders.
    RiderChoiceSource ChoiceSource();

    // The set-up of the bike

    BikeSetup setup;
    int setupSlot = 0;
    /// Whether the set-up differs from what its slot holds.
    bool IsSetupChanged() const;
    void LoadSetupSlot(int slot);
    /// Keeps the set-up for the next sign-in, which begins with it.
    void KeepSetup();
    void LoadKeptSetup();
    /// Stores the set-up in its slot under a name, and saves the profile.
    void StoreSetupSlot(std::string_view name);

    // Racing

    struct LastRace
    {
        GameMode mode = GameMode::None;
        int position = -1; ///< at the end, from 0; -1 not finished
        int track = 0;
        AIDifficulty difficulty{};
    } lastRace;
    /// Puts the player on a bike of the next race, with all preferences.
    void EnterRace(BikeGameData& entry, bool keepCamera = false);
    /// Keeps what the race says about its player: the camera, and a lap that is better than the best
    /// one. `position` is -1 when the player has not finished; laps that were ridden with help don't count.
    void RecordBestTimes(const BikeGameData& entry, int position, bool lapsAreValid = true);

private:
    RiderChoice FindChoice(RiderKey key);
    RiderChoice GarageChoice(int championship, int slot);

    struct
    {
        RiderKey rider = noRider;
        int livery = -1; ///< of a bike from the garage
    } selection;
};

/// By the number of the pad.
PlayerProfile& GetPlayerProfile(int slot);

/// The players who are signed in, in the order of their pads.
std::vector<PlayerProfile*> ActivePlayers();

// What any of them has earned counts for all

/// Whether somebody has earned the hardest difficulty.
bool AnyPlayerHasProfileFlag();
bool IsVideoAvailable(int video);
