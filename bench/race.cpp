// Links: race

#include "../tests/race/Spectator.h"
#include "RaceTable.h"

#include <ctime>
#include <numeric>
#include <span>

// What races are like: a line of figures for each

static void PrintHeader()
{
    std::puts(
        "track         weather difficulty seed |  best   10th   last  median | falls knocks hard pass lead "
        "off-s crawl  near | spread  km/h");
}

static const char* Name(EnumNames names, int value)
{
    return names[size_t(value)];
}

static void RideRace(const RaceChoice& choice)
{
    const auto race = MakeRace(choice);
    Spectator spectator(*race);
    const int longest = 60 * 300 * choice.laps;
    while (!spectator.IsOver() && race->ticks < longest)
    {
        Tick(*race);
        spectator.Watch();
    }
    const std::vector<float> best = spectator.BestLaps(), all = spectator.AllLaps();
    const auto lap = [](const std::vector<float>& laps, size_t place)
    { return laps.empty() ? 0 : laps[std::min(place, laps.size() - 1)]; };
    float nearest = 1000, topSpeed = 0;
    for (const Spectator::Bike& bike : spectator.bikes)
    {
        nearest = std::min(nearest, bike.nearest);
        topSpeed = std::max(topSpeed, bike.topSpeed);
    }
    std::printf(
        "%-13s %-7s %-10s %4d | %6.2f %6.2f %6.2f %6.2f | %5d %6d %4d %4d %4d %5.1f %5.1f %5.1f | %6.1f "
        "%5.0f%s\n",
        choice.track, Name(weatherNames, int(choice.weather)),
        Name(aiDifficultyNames, int(choice.difficulty)), int(choice.seed), lap(best, 0), lap(best, 9),
        lap(best, 99), lap(all, all.size() / 2), spectator.Sum(&Spectator::Bike::falls),
        spectator.Sum(&Spectator::Bike::knocks), spectator.Sum(&Spectator::Bike::hardKnocks),
        spectator.overtakes, spectator.leaders, spectator.Sum(&Spectator::Bike::offRoad),
        spectator.Sum(&Spectator::Bike::crawling), nearest, spectator.Spread(), topSpeed,
        spectator.IsOver() ? "" : "  NOT FINISHED");
}

/// "table track=tokyoex_2004 weather=2 difficulty=4 laps=10 seeds=3 processes=4 ai/speed/fudge=0.8"
static void RunTable(int argc, char** argv)
{
    RaceTable table;
    table.Read(argc - 2, argv + 2);
    std::vector<RaceChoice> choices;
    for (const char* const track : table.tracks)
        for (const Weather weather : table.weathers)
            for (const AIDifficulty difficulty : table.difficulties)
                for (int i = 0; i < table.seeds; ++i)
                    choices.push_back(
                        {track, weather, difficulty, table.laps, 20, uint64_t(table.firstSeed + i)});
    PrintHeader();
    table.Print(choices.size(), [&](size_t i) { RideRace(choices[i]); });
}

// A race as fast as the machine can

static uint64_t HashOfResult(const Race& race)
{
    uint64_t hash = 14695981039346656037u;
    const auto add = [&](const auto& value)
    {
        for (const std::byte byte : std::as_bytes(std::span(&value, 1)))
            hash = (hash ^ uint64_t(byte)) * 1099511628211u;
    };
    for (const RaceBike* const bike : race.order)
    {
        add(bike->index);
        add(bike->times.race);
        add(bike->physics->body.position);
    }
    return hash;
}

/// Rides the same race several times, to the results. Other programs use the machine too, so for each second of the
/// race the least processor time counts.
static void MeasureRace(int rounds)
{
    std::vector<std::clock_t> seconds;
    uint64_t hash = 0;
    int ticks = 0;
    size_t bikes = 0;
    for (int round = 0; round < rounds; ++round)
    {
        const auto race = MakeRace({.laps = 3});
        const auto isOver = [&]
        { return race->start.step == StartStep::AllFinished || race->clock >= 60 * 600; };
        for (size_t second = 0; !isOver(); ++second)
        {
            const std::clock_t begin = std::clock();
            for (int i = 0; i < 60 && !isOver(); ++i)
                Tick(*race);
            const std::clock_t time = std::clock() - begin;
            if (second == seconds.size())
                seconds.push_back(time);
            seconds[second] = std::min(seconds[second], time);
        }
        if (round > 0 && hash != HashOfResult(*race))
            std::puts("DIFFERENT: the same riders rode another race");
        hash = HashOfResult(*race);
        ticks = race->ticks;
        bikes = race->bikes.size();
    }
    const double time =
        double(std::accumulate(seconds.begin(), seconds.end(), std::clock_t())) / CLOCKS_PER_SEC;
    std::printf(
        "a tick of %zu bikes: %.1f us (aim: 60)   %.0f s of race a second (aim: 275)   hash %016llx\n", bikes,
        time / ticks * 1e6, ticks / 60.0 / time, (unsigned long long)hash);
}

/// How long 19 riders think in a tick, in the middle of a race.
static void MeasureDecisions()
{
    const auto race = MakeRace({.laps = 9});
    while (race->clock < 60 * 30)
        Tick(*race);
    constexpr int rounds = 20000, riders = 19;
    const std::clock_t begin = std::clock();
    for (int round = 0; round < rounds; ++round)
        for (int i = 0; i < riders; ++i)
        {
            RaceBike& bike = *race->bikes[size_t(i)];
            ComputerRider rider = bike.computer; // copies: each round decides the same
            Input controls = bike.controls;
            rider.Ride(bike, controls);
        }
    const double seconds = double(std::clock() - begin) / CLOCKS_PER_SEC;
    std::printf("the decisions of %d riders: %.1f us (aim: 15)\n", riders, seconds / rounds * 1e6);
}

/// How long it takes to move all riders in a tick, without and with the bones that a picture needs.
static void MeasureRiders()
{
    const auto race = MakeRace({});
    while (race->clock < 60 * 30)
        Tick(*race);
    constexpr int rounds = 5000;
    for (const bool areSeen : {false, true})
    {
        const std::clock_t begin = std::clock();
        for (int round = 0; round < rounds; ++round)
            for (const auto& bike : race->bikes)
            {
                UpdateRider(*bike->rider);
                if (areSeen)
                    bike->rider->PoseBones();
            }
        const double seconds = double(std::clock() - begin) / CLOCKS_PER_SEC;
        std::printf("%zu riders%s: %.1f us a tick (aim: 40)\n", race->bikes.size(),
                    areSeen ? " in the picture" : "", seconds / rounds * 1e6);
    }
}

int main(int argc, char** argv)
{
    LoadGame("build");
    if (argc > 1 && std::strcmp(argv[1], "table") == 0)
        RunTable(argc, argv);
    else if (argc > 1) // the race alone, that many times
        MeasureRace(std::atoi(argv[1]));
    else
    {
        MeasureRace(5);
        MeasureDecisions();
        MeasureRiders();
    }
}
