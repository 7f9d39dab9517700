#include "race/computer/PaceGroups.h"

#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "race/Race.h"
#include "race/computer/AiSettings.h"

#include <algorithm>
#include <cmath>
#include <vector>

// Groups

/// Few ride at the front and at the back, many in the middle.
static int ChooseGroup(float rank, int groups)
{
    const auto curve = [](float t)
    {
        const float x = 2 * t - 0.95f;
        return x * x * x + 1.5f * t;
    };
    const float share = (curve(rank) - curve(0)) / (curve(1) - curve(0));
    return std::min(int(float(groups) * std::clamp(share, 0.0f, 1.0f)), groups - 1);
}

void PaceGroups::Form(Race& race, int wanted)
{
    const int bikes = int(race.bikes.size());
    count = std::min(wanted, std::max(1, bikes / 3));
    for (const auto& bike : race.bikes)
        bike->computer.group = -1;
    for (int place = 0; place < bikes; ++place)
    {
        const auto bike = std::find_if(race.bikes.begin(), race.bikes.end(),
                                       [&](const auto& candidate)
                                       { return candidate->data.wantedFinishPosition == place; });
        if (bike != race.bikes.end())
            (*bike)->computer.group = ChooseGroup(float(place) / float(bikes), count);
    }
    for (const auto& bike : race.bikes)
        if (bike->computer.group < 0)
            bike->computer.group = count - 1;
}

/// What the first and the last group are like.
struct DifficultyRow
{
    float speed[2], gainBehind[2], gainAhead[2], acceleration[2], slowDownWhenAhead[2], pullWhenBehind;
};
constexpr DifficultyRow difficultyRows[] = {
    {{0.65f, 0.45f}, {0.05f, 0.025f}, {0.025f, 0.05f}, {0.2f, 0.2f}, {0.6f, 0.87f}, 0.0f}, // easy
    {{0.73f, 0.55f}, {0.05f, 0.025f}, {0.025f, 0.05f}, {0.4f, 0.4f}, {0.5f, 0.75f}, 0.2f}, // normal
    {{0.85f, 0.80f}, {0.05f, 0.100f}, {0.050f, 0.10f}, {0.9f, 0.9f}, {0.2f, 0.20f}, 0.4f}, // hard
    {{0.95f, 0.85f}, {0.05f, 0.100f}, {0.050f, 0.10f}, {1.0f, 1.0f}, {0.0f, 0.00f}, 1.0f}, // legend
};

/// A row of the table above.
static int ChosenRow()
{
    const AIDifficulty chosen = raceSettings.aiDifficulty;
    return chosen == AIDifficulty::Off ? 2 : int(chosen) - int(AIDifficulty::Easy);
}

/// Numbers between two rows blend them.
static float FindDifficulty()
{
    const auto& settings = aiSettings.catchUp;
    if (settings.forceDifficulty > -0.5f)
        return std::clamp<float>(settings.forceDifficulty, 0, 3);
    float difficulty = float(ChosenRow());
    if (raceSettings.mode == GameMode::GPRace || raceSettings.mode == GameMode::ExtremeRace)
        difficulty += settings.careerExtra;
    return std::clamp(difficulty, 0.0f, 3.0f);
}

void PaceGroups::SetPaces()
{
    const float difficulty = FindDifficulty();
    const int row = std::min(int(difficulty), 2);
    const float f = difficulty - float(row);
    const DifficultyRow &low = difficultyRows[row], &high = difficultyRows[row + 1];
    const auto between = [f](float a, float b) { return a * (1 - f) + b * f; };
    const float wet = raceSettings.weather == Weather::Rainy ? float(aiSettings.catchUp.inRain) : 1;
    const int steps = std::max(count - 1, 1);

    for (int i = 0; i < count; ++i)
    {
        const auto ofGroup = [&](const float(DifficultyRow::*ends)[2])
        {
            const float first = between((low.*ends)[0], (high.*ends)[0]),
                        last = between((low.*ends)[1], (high.*ends)[1]);
            return first + float(i) * (last - first) / float(steps);
        };
        PaceGroup& group = groups[size_t(i)];
        const float fastest = between(low.speed[0], high.speed[0]),
                    slowest = between(low.speed[1], high.speed[1]);
        group.speed = fastest * std::pow(slowest / fastest, float(i) / float(steps)) * wet;
        group.gainBehind = ofGroup(&DifficultyRow::gainBehind);
        group.gainAhead = ofGroup(&DifficultyRow::gainAhead);
        group.acceleration = ofGroup(&DifficultyRow::acceleration);
        group.slowDownWhenAhead = ofGroup(&DifficultyRow::slowDownWhenAhead);
        group.pullWhenBehind = between(low.pullWhenBehind, high.pullWhenBehind);
    }
}

void PaceGroups::SetUp(Race& race)
{
    uint64_t random = raceSetup.seed;
    Form(race, 3 + NextRandom(random) % 4);
    SetPaces();

    const int slowest = aiSettings.catchUp.reactionTime * (raceSettings.weather == Weather::Rainy ? 2 : 1);
    for (const auto& bike : race.bikes)
    {
        const int reaction = NextRandom(random) % std::max(slowest, 1) + 1;
        bike->computer.startTick = raceSettings.aiDifficulty == AIDifficulty::Legend ? 1 : reaction;
        if (NextRandom(random) % 100 < 15)
            bike->computer.startTick = -60; // anticipates the lights
    }
}

// Pace

/// Where the middle computer rider of each group is. A group without any keeps `spacing` from its neighbour.
std::array<int, PaceGroups::maxGroups> PaceGroups::FindMiddles(const Race& race, int spacing)
{
    std::array<int, maxGroups> middles{};
    int firstRidden = -1;
    for (int group = 0; group < maxGroups; ++group)
    {
        std::array<const RaceBike*, maxRaceBikes> riders;
        size_t found = 0;
        for (const RaceBike* bike : race.order)
            if (bike->entry.IsComputer() && bike->computer.group == group)
                riders[found++] = bike;
        if (found > 0)
            middles[size_t(group)] = riders[(found - 1) / 2]->RaceDistance();
        else if (group > 0)
            middles[size_t(group)] = middles[size_t(group - 1)] - spacing;
        if (found > 0 && firstRidden < 0)
            firstRidden = group;
    }
    // Late joiners may have taken over all bikes in front.
    for (int group = firstRidden - 1; group >= 0; --group)
        middles[size_t(group)] = middles[size_t(group + 1)] + spacing;
    return middles;
}

/// The people in the race, the first one first.
static std::vector<const RaceBike*> FindPeople(const Race& race)
{
    std::vector<const RaceBike*> people;
    for (const RaceBike* bike : race.order)
        if (bike->entry.IsPerson())
            people.push_back(bike);
    return people;
}

/// At the lower difficulties riders wait for people.
static bool IsGentle()
{
    return raceSettings.aiDifficulty < AIDifficulty::Hard;
}

/// A circuit lifts the paces of each difficulty towards the best (`paceShares`). Easy riders stay as far behind the
/// fastest of them as they were, so that a beginner has somebody to beat.
float PaceGroups::ShareOfSafeSpeed(float speedFactor) const
{
    const float paceShare = aiSettings.speed.paceShares[ChosenRow()];
    const auto lift = [=](float pace) { return 1 - (1 - pace) * paceShare; };
    const float fastest = groups[0].speed;
    const float share = raceSettings.aiDifficulty == AIDifficulty::Easy && speedFactor < fastest
                            ? lift(fastest) * speedFactor / fastest
                            : lift(speedFactor);
    return std::max<float>(share, aiSettings.catchUp.slowest);
}

std::array<PaceGroups::Plan, PaceGroups::maxGroups> PaceGroups::MakePlans(const Race& race) const
{
    const auto& settings = aiSettings.catchUp;
    const std::vector<const RaceBike*> people = FindPeople(race);
    const int spacing = int(settings.groupSpacing / race.track.length * 65536);
    const std::array<int, maxGroups> middles = FindMiddles(race, spacing);
    std::array<Plan, maxGroups> plans;
    for (int i = 0; i < count; ++i)
    {
        Plan& plan = plans[size_t(i)];
        plan.target = LapPlace(i == 0 ? middles[1] + spacing : middles[size_t(i - 1)] - spacing);
        plan.acceleration = groups[size_t(i)].acceleration;
        if (people.empty())
            continue;
        const float share = count > 1 ? float(i) / float(count - 1) : 0;
        plan.person = people[size_t(share * float(people.size() - 1) + 0.5f)];
        const int lead = middles[size_t(i)] - plan.person->RaceDistance();
        if (IsGentle() && lead > 0)
            plan.acceleration *=
                1 - 0.5f * (lead < settings.accelerationLead ? float(lead) / settings.accelerationLead : 1);
    }
    return plans;
}

/// They take turns at being strong for a quarter of a minute.
static bool IsStrongNow(const RaceBike& bike, const Race& race)
{
    const int bikes = int(race.bikes.size());
    return ((bikes - bike.index) * 600 + race.clock) % (bikes * 600) < 900;
}

void PaceGroups::Follow(const Plan& plan, RaceBike& bike, const Race& race) const
{
    const auto& settings = aiSettings.catchUp;
    const PaceGroup& group = groups[size_t(bike.computer.group)];
    const float behind = bike.cursor.LapsTo(race.track, plan.target) * race.track.length;
    const float lead = plan.person ? float(bike.RaceDistance() - plan.person->RaceDistance()) : 0;

    float speed = group.speed, acceleration = plan.acceleration;
    if (behind >= 5)
        speed += std::min(behind, 50.0f) * 0.02f * group.gainBehind;
    else if (behind <= -5)
        speed += std::max(behind, -50.0f) * 0.02f * group.gainAhead;
    if (const float excess = lead - settings.speedLead; IsGentle() && excess > 0)
        speed *=
            1 - (excess < settings.speedRange ? excess / settings.speedRange : 1) * group.slowDownWhenAhead;
    if (lead < 0)
    {
        speed += (1 - speed) * group.pullWhenBehind;
        acceleration += (1 - acceleration) * group.pullWhenBehind;
    }
    if (IsStrongNow(bike, race))
        speed *= 1.1f;
    bike.computer.speedFactor = std::min<float>(speed, settings.fastest);
    bike.computer.accelerationFactor = acceleration;
}

void PaceGroups::Update(Race& race) const
{
    if (raceSettings.aiCatchUp)
    {
        const std::array<Plan, maxGroups> plans = MakePlans(race);
        for (RaceBike* const bike : race.order)
            if (bike->entry.IsComputer())
                Follow(plans[size_t(bike->computer.group)], *bike, race);
        return;
    }
    for (const auto& bike : race.bikes)
    {
        const PaceGroup& group = groups[size_t(bike->computer.group)];
        bike->computer.speedFactor = group.speed;
        bike->computer.accelerationFactor = group.acceleration;
    }
}
