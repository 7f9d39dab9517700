#include "gamedata/Enumerations.h"

#include "core/Texts.h"
#include "gamedata/RaceClasses.h"
#include "gamedata/TextIds.h"

#include <algorithm>

// The tables are constants, so that settings of any folder may refer to them before main().

static constexpr const char* gameModes[] = {
    "none",     "quick_race", "gp_qualify", "gp_race",     "ex_qualify", "ex_race", "practice", "preview",
    "training", "tutorial",   "timetrial",  "splitscreen", "lan",        "live",    "demo",     "replay"};
static_assert(std::size(gameModes) == size_t(GameMode::Replay) + 1);
constinit const EnumNames gameModeNames = gameModes;

static constexpr const char* weathers[] = {"sunny", "cloudy", "rainy", "real", "random", "max"};
static_assert(std::size(weathers) == size_t(Weather::Max) + 1);
constinit const EnumNames weatherNames = weathers;
constinit const EnumNames realWeatherNames{weathers, 3};

static constexpr const char* aiDifficulties[] = {"off", "easy", "normal", "hard", "legend"};
static_assert(std::size(aiDifficulties) == size_t(AIDifficulty::Legend) + 1);
constinit const EnumNames aiDifficultyNames = aiDifficulties;

static constexpr const char* scorings[] = {"championship", "tag", "stunt", "qualify", "none"};
static_assert(std::size(scorings) == size_t(Scoring::None) + 1);
constinit const EnumNames scoringNames = scorings;

static constexpr const char* tagModes[] = {"ownership", "kingofthehill", "monopoly"};
static_assert(std::size(tagModes) == size_t(TagMode::Monopoly) + 1);
constinit const EnumNames tagModeNames = tagModes;

static constexpr const char* raceEnds[] = {"lapcount", "distance", "timelimit", "event", "never"};
static_assert(std::size(raceEnds) == size_t(RaceEndCondition::Never) + 1);
constinit const EnumNames raceEndNames = raceEnds;

static constexpr const char* overlayMessages[] = {"never", "always", "humans", "local", "remote", "airemote"};
static_assert(std::size(overlayMessages) == size_t(OverlayMessageOption::AIRemote) + 1);
constinit const EnumNames overlayMessageNames = overlayMessages;

static constexpr const char* controls[] = {
    "none",        "clutch",     "gear_up",   "gear_down",  "change_view",   "rear_view",
    "turn",        "rider",      "digiaccel", "digibrake",  "accel_brake",   "accel_rear_brake",
    "front_brake", "rear_brake", "turn_left", "turn_right", "rider_forward", "rider_backward"};
static_assert(std::size(controls) == 18);
constinit const EnumNames controlNames = controls;

static constexpr const char* gameTypes[] = {"gp", "extreme"};
static_assert(std::size(gameTypes) == size_t(GameType::Extreme) + 1);
constinit const EnumNames gameTypeNames = gameTypes;

static constexpr const char* qualifyTypes[] = {"gp",         "drag", "stunt",   "timed",
                                               "checkPoint", "jump", "bulldog", "lap"};
static_assert(std::size(qualifyTypes) == size_t(QualifyType::Lap) + 1);
constinit const EnumNames qualifyTypeNames = qualifyTypes;

static constexpr auto championships = []
{
    std::array<const char*, championshipCount> keys{};
    std::ranges::transform(raceClasses, keys.begin(), &RaceClass::key);
    return keys;
}();
constinit const EnumNames championshipNames = championships;

static constexpr const char* countries[] = {
    "AFG", "AUS", "AUT", "BEL", "BRA", "CAN", "CHN", "CUB", "CZE", "DNK", "EST", "FIN", "FRA", "GER", "GBR",
    "GRC", "HUN", "ISL", "IND", "IDN", "IRL", "ITA", "JAM", "JPN", "LTU", "MYS", "MEX", "MNG", "NED", "NZL",
    "NOR", "PAK", "POL", "PRT", "QAT", "ROM", "RUS", "SGP", "SLK", "RSA", "SPA", "SWE", "USA"};
static_assert(std::size(countries) == countryCount);
constinit const EnumNames countryCodes = countries;

const char* CountryName(int country)
{
    return country >= 0 && country < countryCount ? LookupText(textFirstCountry + country) : "";
}

const char* GetOptionValueLabel(int value, int mode)
{
    if (value < 0 || value >= int(std::size(textOptionValues)))
        return nullptr;
    const bool noMode = mode > int(GameMode::Replay);
    return LookupText(value == 1 && noMode ? textOptionValueNoMode : textOptionValues[value]);
}
