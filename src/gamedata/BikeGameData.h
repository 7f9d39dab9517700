#pragma once
// The entries of the next race: twenty blocks of settings that say who rides each bike, which bike it is and
// how it is set up, and four blocks with the preferences of the players at this machine. The frontend and the
// network session fill them; the race builds its bikes from them. Every field is a setting of its own, such
// as "gamedata/bike/0/type".

#include "gamedata/BikeSetup.h"
#include "gamedata/Enumerations.h"
#include "gamedata/RiderAppearance.h"
#include "gamedata/SettingsBlock.h"

#include <array>
#include <string_view>

/// Who rides an entry. "Net" riders are steered by another machine.
enum class BikeType
{
    Off,
    Human,
    HumanNet,
    AI,
    AINet,
    Ghost ///< rides a recording
};
extern const EnumNames bikeTypeNames;

class RiderData;
class PlayerProfile;
struct ProfileRecord;

class BikeGameData : private SettingsBlock
{
public:
    static constexpr int maxPowerslide = 10;

    explicit BikeGameData(int index);

    EnumTweakVariable<BikeType> type{Key("type"), BikeType::Off, bikeTypeNames};
    BoolTweakVariable manualGears{Key("manual_gears"), false};
    StringTweakVariable<40> meshName{Key("mesh_name"), "none"};
    BoolTweakVariable customBike{Key("custom_bike"), false}; ///< the mesh takes a player's livery
    StringTweakVariable<40> bikeModel{Key("bike_model"), ""};
    IntTweakVariable playerNumber{Key("player_number"), -1, -1, 4};
    StringTweakVariable<40> riderTexture{Key("rider_texture"), "none"};
    StringTweakVariable<119> fullName{Key("full_name"), "Unnamed Rider"};

    // The rider's ratings, 0 to 100

    IntTweakVariable cornering{Key("exp/cornering"), 50, 0, 100};
    IntTweakVariable braking{Key("exp/braking"), 50, 0, 100};
    IntTweakVariable throttle{Key("exp/throttle"), 50, 0, 100};
    IntTweakVariable transmission{Key("exp/transmission"), 50, 0, 100};

    IntTweakVariable position;             ///< on the grid, 0 to 19
    IntTweakVariable wantedFinishPosition; ///< of a computer rider; -1 none

    FloatTweakVariable simOffroad{Key("sim/offroad"), 0.0f, 0.0f, 1.0f};
    FloatTweakVariable simHandling{Key("sim/handling"), 0.0f, 0.0f, 1.0f};
    FloatTweakVariable simCollision{Key("sim/collision"), 0.0f, 0.0f, 1.0f};
    BoolTweakVariable ghosted{Key("ghosted"), false}; ///< other bikes ride through it
    BoolTweakVariable wetWeather{Key("wet_weather"), false};

    // The machine's set-up; ClampSetup turns a player's choices into these

    FloatTweakVariable tyresFront{Key("setup/tyres_front"), -1.0f, -1.0f, 1.0f};
    FloatTweakVariable tyresRear{Key("setup/tyres_rear"), -1.0f, -1.0f, 1.0f};
    FloatTweakVariable suspensionFront{Key("setup/suspension_front"), 0.0f, -1.0f, 1.0f};
    FloatTweakVariable suspensionRear{Key("setup/suspension_rear"), 0.0f, -1.0f, 1.0f};
    FloatTweakVariable rakeTrail{Key("setup/raketrail"), 0.0f, -1.0f, 1.0f};
    FloatTweakVariable gearRatios[7] = {{Key("setup/gearratio_0"), -1.0f, -1.0f, BikeSetup::maxRatio},
                                        {Key("setup/gearratio_1"), -1.0f, -1.0f, BikeSetup::maxRatio},
                                        {Key("setup/gearratio_2"), -1.0f, -1.0f, BikeSetup::maxRatio},
                                        {Key("setup/gearratio_3"), -1.0f, -1.0f, BikeSetup::maxRatio},
                                        {Key("setup/gearratio_4"), -1.0f, -1.0f, BikeSetup::maxRatio},
                                        {Key("setup/gearratio_5"), -1.0f, -1.0f, BikeSetup::maxRatio},
                                        {Key("setup/gearratio_6"), -1.0f, -1.0f, BikeSetup::maxRatio}};
    FloatTweakVariable gearRatioMultiplier{Key("setup/gearratio_multiplier"), -1.0f, -1.0f,
                                           BikeSetup::maxRatioMultiplier};

    IntTweakVariable powerslideSensitivity{Key("powerslide_sensitivity"), 4, 0, maxPowerslide};
    BoolTweakVariable backBrakePowerslide{Key("back_brake_powerslide"), false};
    IntTweakVariable bikeNumber{Key("bike_number"), 23, 0, 100};

    const RiderData* rider = nullptr; ///< who rides; not known for riders from a recording
    RiderAppearance appearance;       ///< of a player's own rider and bike
    /// The number of the bike model. The race goes by it; `bikeModel` only names one in settings files.
    int bikeModelIndex = 0;

    /// The player at this machine who rides the bike, 0 to 3; -1 none.
    int LocalPlayer() const { return playerNumber <= 3 ? int(playerNumber) : -1; }

    // The mesh's name may come from a recording or another player. It opens a file only if the game's own tables have
    // it.

    /// The bike's files without their ending, such as "rudoz_2004/bikes/NAME".
    std::string FindModel() const;
    /// What a custom bike wears, in bikeLiveries.
    int FindLivery() const;

    /// Sets the full name. `whole` shows it in full even where others have their short names: for a player's own rider.
    void SetRiderName(std::string_view name, bool whole = false);
    /// The last name, for places with little room.
    const char* ShortName() const;

    void ClampSetup(const BikeSetup& setup);
    BikeSetup GetSetup() const;
    /// Enters a player of this machine, whose preferences go into the player's own block below. `keepCamera`
    /// leaves camera and best lap there as they are.
    void ApplyPlayerSetup(const PlayerProfile& player, bool keepCamera = false);
    /// The first model when there is none of that number.
    void SetModel(int index);
    /// Looks the model's number up; once the bike models are loaded.
    void ResolveBikeModel();
    /// Clears the fields that PackedBike lacks.
    void ResetTransientFields();
    /// Copies everything but who rides (type, player number) and whether the bike is ghosted.
    void CopyFrom(const BikeGameData& other);

private:
    bool showsFullName = false;
};

/// The preferences of one player at this machine.
class PlayerGameData : private SettingsBlock
{
public:
    static constexpr int bindingCount = 18, maxRumble = 10;
    /// The inputs of a pad that `bindings` follows.
    enum PadInput
    {
        LeftX,
        LeftY,
        RightX,
        RightY,
        LeftPress,
        RightPress,
        A,
        B,
        X,
        Y,
        White,
        Black,
        LeftTrigger,
        RightTrigger,
        PadLeft,
        PadRight,
        PadUp,
        PadDown
    };

    explicit PlayerGameData(int index);
    /// Takes over what the player has chosen in the options.
    void TakeOptions(const ProfileRecord& record);

    IntTweakVariable rumble{Key("rumble"), 2, 0, maxRumble};
    /// The action bound to each input, by number.
    EnumTweakVariable<int> bindings[bindingCount] = {
        {Key("left_x"), 5, controlNames},     {Key("left_y"), 6, controlNames},
        {Key("right_x"), 0, controlNames},    {Key("right_y"), 9, controlNames},
        {Key("left_press"), 2, controlNames}, {Key("right_press"), 1, controlNames},
        {Key("a"), 7, controlNames},          {Key("b"), 4, controlNames},
        {Key("x"), 8, controlNames},          {Key("y"), 3, controlNames},
        {Key("white"), 2, controlNames},      {Key("black"), 1, controlNames},
        {Key("left_trig"), 12, controlNames}, {Key("right_trig"), 11, controlNames},
        {Key("dl"), 13, controlNames},        {Key("dr"), 14, controlNames},
        {Key("du"), 15, controlNames},        {Key("dd"), 16, controlNames}};
    BoolTweakVariable playerAssist{Key("playerassist"), true};
    BoolTweakVariable displayHumanNames{Key("displaynames_humans"), true};
    BoolTweakVariable displayAINames{Key("displaynames_ai"), false};
    IntTweakVariable cameraType{Key("cameratype"), 0};
    IntTweakVariable bestLap{Key("best_lap"), 18000}; ///< in ticks of 1/60 s
};

constexpr int maxRaceBikes = 20;
constexpr int maxLocalPlayers = 4;
extern std::array<BikeGameData, maxRaceBikes> bikeGameData;
extern std::array<PlayerGameData, maxLocalPlayers> playerGameData;
