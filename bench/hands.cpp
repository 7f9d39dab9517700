// Links: race

#include "../tests/race/Spectator.h"
#include "../tools/film/ComputerHands.h"
#include "../tools/film/HumanHands.h"
#include "RaceTable.h"

// How hard the game is: the players for whom each difficulty is meant ride against it.

struct Hands
{
    enum Kind
    {
        Keys,
        Pad,
        Computer ///< on a bike like the others'
    };
    const char* name;
    Kind kind;
    float pace;
    AIDifficulty difficulty;
};
constexpr Hands allHands[] = {
    {"beginner, keys", Hands::Keys, 0.65f, AIDifficulty::Easy},
    {"beginner, pad", Hands::Pad, 0.65f, AIDifficulty::Easy},
    {"good, keys", Hands::Keys, 0.85f, AIDifficulty::Normal},
    {"good, pad", Hands::Pad, 0.85f, AIDifficulty::Normal},
    {"very good, keys", Hands::Keys, 0.95f, AIDifficulty::Hard},
    {"very good, pad", Hands::Pad, 0.95f, AIDifficulty::Hard},
    {"best, keys", Hands::Keys, 1, AIDifficulty::Legend},
    {"best, pad", Hands::Pad, 1, AIDifficulty::Legend},
    {"the computer's", Hands::Computer, 1, AIDifficulty::Legend},
};

static std::unique_ptr<Race> EnterRace(const Hands& hands, RaceChoice choice)
{
    const int place = int(choice.seed * 7 % uint64_t(choice.bikes));
    if (hands.kind != Hands::Computer)
    {
        choice.player = place;
        return MakeRace(choice);
    }
    auto race = MakeRace(choice);
    RaceBike& bike = *race->bikes[size_t(place)];
    bike.entry.rider = BikeEntry::Rider::Human;
    bike.data.type = BikeType::Human;
    bike.data.playerNumber = 0;
    return race;
}

static void Hold(const Hands& hands, HumanHands& human, RaceBike& bike)
{
    if (hands.kind == Hands::Computer)
    {
        bike.computer.speedFactor = bike.computer.accelerationFactor = 1;
        HoldAsComputer(bike.race, 0);
        return;
    }
    human.Ride(bike).Hold(PlayerInputs[0]);
}

/// What became of the player.
static Spectator::Bike RideRace(const Hands& hands, const RaceChoice& choice, int& place)
{
    const auto race = EnterRace(hands, choice);
    RaceBike& player = *race->FindPlayer(0);
    Spectator spectator(*race);
    HumanHands human{unsigned(choice.seed)};
    human.hasPad = hands.kind == Hands::Pad;
    human.pace = hands.pace;
    while (!player.HasFinished() && race->clock < 60 * 300 * choice.laps)
    {
        Hold(hands, human, player);
        Tick(*race);
        spectator.Watch();
    }
    place = player.position + 1;
    return spectator.Of(player);
}

static void PrintRow(const Hands& hands, RaceChoice choice, int races)
{
    std::string places;
    int falls = 0, knocks = 0, sum = 0, cleanRaces = 0; ///< the last: with a lap that counts
    float lap = 0, leaning = 0, company = 0, riding = 0;
    for (int i = 0; i < races; ++i, ++choice.seed)
    {
        int place = 0;
        const Spectator::Bike seen = RideRace(hands, choice, place);
        places += " " + std::to_string(place);
        sum += place;
        falls += seen.falls;
        knocks += seen.knocks;
        lap += seen.Best();
        cleanRaces += !seen.laps.empty();
        leaning = std::max(leaning, seen.leaning);
        company += seen.company;
        riding += seen.riding;
    }
    const auto mean = [&](auto value) { return double(value) / races; };
    std::printf("%-13s %-6s %-6s %-7s %-15s | %5.1f %5.1f %7.1f %5.1f %6.0f%% | %4.1f of %2d:%s\n",
                choice.track, raceClasses[choice.championship].key, weatherNames[size_t(choice.weather)],
                aiDifficultyNames[size_t(choice.difficulty)], hands.name,
                double(lap) / std::max(cleanRaces, 1), mean(falls), mean(knocks), double(leaning),
                double(100 * company / riding), mean(sum), choice.bikes, places.c_str());
}

int main(int argc, char** argv)
{
    LoadGame("build");
    RaceTable table{.weathers = {Weather::Sunny, Weather::Rainy}, .seeds = 8};
    table.Read(argc - 1, argv + 1);

    std::vector<std::pair<Hands, RaceChoice>> rows;
    for (const char* const track : table.tracks)
        for (int championship = 0; championship < championshipCount; ++championship)
        {
            const RaceClass& raceClass = raceClasses[championship];
            if (raceClass.type != tracks[size_t(FindTrackByName(track))].type)
                continue;
            for (const Weather weather : table.weathers)
                for (const Hands& hands : allHands)
                    if ((raceClass.hasWeather || weather == Weather::Sunny) &&
                        std::ranges::count(table.difficulties, hands.difficulty))
                        rows.push_back({hands,
                                        {.track = track,
                                         .weather = weather,
                                         .difficulty = hands.difficulty,
                                         .laps = table.laps,
                                         .bikes = raceClass.maxRiders,
                                         .seed = uint64_t(table.firstSeed),
                                         .championship = championship}});
        }
    std::puts(
        "track         class  weather against hands          |   lap falls touches leant company | place");
    table.Print(rows.size(), [&](size_t i) { PrintRow(rows[i].first, rows[i].second, table.seeds); });
}
