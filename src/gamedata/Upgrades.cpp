#include "gamedata/Upgrades.h"

#include "gamedata/Liveries.h"
#include "gamedata/SettingsBlock.h"
#include "gamedata/TextIds.h"

/// How much the three levels of one category weigh in one rating.
struct PartWeights : private SettingsBlock
{
    PartWeights(const std::string& category, const std::string& rating, float weight)
        : SettingsBlock("bike_upgrades/" + category),
          levels{{Key("1/" + rating), weight, 0.0f, 2.0f},
                 {Key("2/" + rating), weight, 0.0f, 2.0f},
                 {Key("3/" + rating), weight, 0.0f, 2.0f}}
    {
    }
    float Sum(int level) const
    {
        float sum = 0;
        for (int i = 0; i < level && i < maxUpgradeLevel; ++i)
            sum += levels[i];
        return sum;
    }
    FloatTweakVariable levels[maxUpgradeLevel];
};

struct RatingUpgrades
{
    RatingUpgrades(const char* baseKey, float base, const char* rating, float weight)
        : base(baseKey, base, 0.0f, 1.0f),
          categories{{"engine", rating, weight},
                     {"weight", rating, weight},
                     {"braking", rating, weight},
                     {"traction", rating, weight},
                     {"bhp", rating, weight}}
    {
    }

    /// The rating of a bike with these parts: a share of the rider's own that grows with what is fitted.
    int Apply(const GarageEntry& entry, int rating) const
    {
        float sum = 0;
        int counted = 0;
        for (int i = 0; i < upgradeCategoryCount; ++i)
        {
            const float total = categories[i].Sum(maxUpgradeLevel);
            if (total <= 0)
                continue;
            sum += categories[i].Sum(entry.levels[i]) / total;
            ++counted;
        }
        const float fraction = counted ? sum / float(counted) : 0.0f;
        return int(float(rating) * base + (1.0f - base) * float(rating) * fraction);
    }

    FloatTweakVariable base; ///< the share of a bike with nothing fitted
    PartWeights categories[upgradeCategoryCount];
};

static const RatingUpgrades corneringUpgrades{"bike_upgrades/base/cornering", 1.0f, "cornering", 0.0f};
static const RatingUpgrades brakingUpgrades{"bike_upgrades/base/braking", 0.5f, "braking", 0.1f};
static const RatingUpgrades topSpeedUpgrades{"bike_upgrades/base/top_speed", 0.5f, "top_speed", 0.1f};
static const RatingUpgrades accelerationUpgrades{"bike_upgrades/base/acceleration", 0.5f, "acceleration",
                                                 0.1f};

struct PartPrices
{
    IntTweakVariable base, increase; ///< of level 1, and for each level above
};
/// For the three extreme championships; Grand Prix bikes are not upgraded.
static const PartPrices prices[] = {{{"bike_upgrades/prices/extreme600_part_buy_cost_base", 100, 0, 1000},
                                     {"bike_upgrades/prices/extreme600_part_buy_cost_inc", 100, 0, 1000}},
                                    {{"bike_upgrades/prices/extreme1000_part_buy_cost_base", 200, 0, 1000},
                                     {"bike_upgrades/prices/extreme1000_part_buy_cost_inc", 150, 0, 1000}},
                                    {{"bike_upgrades/prices/extreme1200_part_buy_cost_base", 300, 0, 1000},
                                     {"bike_upgrades/prices/extreme1200_part_buy_cost_inc", 200, 0, 1000}}};
static_assert(std::size(prices) == championshipCount - 1);
static const FloatTweakVariable sellMultiplier{"bike_upgrades/prices/part_sell_mult", 0.75f, 0.0f, 1000.0f};

const char* UpgradeCategoryName(int category)
{
    return LookupText(textFirstUpgradeCategory + category);
}

const char* UpgradeLevelName(int level, int category)
{
    if (level == 0)
        return "placeholder no upgrade";
    return LookupText(textFirstUpgradeLevel + category * maxUpgradeLevel + level - 1);
}

int UpgradeCost(const GarageEntry& entry, int level)
{
    const BikeModelData* model = GetLiveryModel(entry.livery);
    if (!model || model->Class().type == GameType::GP || level <= 0)
        return 0;
    const PartPrices& price = prices[int(model->championship) - 1];
    return price.base + (level - 1) * price.increase;
}

int UpgradesTotalValue(const GarageEntry& entry)
{
    int value = 0;
    for (int fitted : entry.levels)
        for (int level = 1; level <= fitted; ++level)
            value += int(float(UpgradeCost(entry, level)) * sellMultiplier);
    return value;
}

Experience ApplyUpgradesToRatings(const GarageEntry& entry, const Experience& ratings)
{
    const BikeModelData* model = GetLiveryModel(entry.livery);
    if (!model || model->Class().type == GameType::GP)
        return ratings;
    return {corneringUpgrades.Apply(entry, ratings.cornering), brakingUpgrades.Apply(entry, ratings.braking),
            topSpeedUpgrades.Apply(entry, ratings.topSpeed),
            accelerationUpgrades.Apply(entry, ratings.acceleration)};
}
