// Whole races of real bikes over a poor line: where each machine shows the others' bikes, and what all say in the end.

#include "core/SettingsLines.h"
#include "files/Mount.h"
#include "gamedata/Database.h"

#include "RealRace.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <deque>
#include <filesystem>
#include <map>
#include <numeric>

class RealParty
{
public:
    explicit RealParty(int count, uint64_t seed = 1) : network(seed)
    {
        for (int i = 0; i < count; ++i)
        {
            int ends[2];
            if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0)
                throw std::runtime_error("no pipe");
            const pid_t process = fork();
            if (process == 0)
            {
                close(ends[0]);
                Play(i, Pipe(ends[1]));
            }
            close(ends[1]);
            machines.push_back({process, Pipe(ends[0])});
        }
        accounts.resize(machines.size());
    }
    ~RealParty()
    {
        for (const Machine& machine : machines)
        {
            kill(machine.process, SIGKILL);
            waitpid(machine.process, nullptr, 0);
        }
    }

    void Step(Order toHost = Order::Go, Order toAll = Order::Go)
    {
        network.Advance();
        for (size_t i = 0; i < machines.size(); ++i)
        {
            std::vector<Letter> letters;
            uint8_t buffer[2048];
            platform::UdpAddress from;
            while (const auto size = network.Take({IpOf(int(i)), gamePort}, buffer, from))
                letters.push_back({from, {}, {buffer, buffer + *size}});
            Pipe& pipe = machines[i].pipe;
            pipe.Put(i == 0 && toHost != Order::Go ? toHost : toAll);
            pipe.PutLetters(letters);
            pipe.Flush();
        }
        for (size_t i = 0; i < machines.size(); ++i)
        {
            Pipe& pipe = machines[i].pipe;
            for (const Letter& letter : pipe.GetLetters())
            {
                sent[i] += letter.bytes.size();
                network.Carry(letter.from, letter.to, letter.bytes);
            }
            accounts[i] = pipe.Get<Account>();
        }
    }
    void Steps(int count)
    {
        for (; count > 0; --count)
            Step();
    }
    bool All(auto predicate) const { return std::ranges::all_of(accounts, predicate); }

    MemoryNetwork network;
    std::vector<Account> accounts;
    std::map<size_t, size_t> sent; ///< bytes, by machine

private:
    [[noreturn]] static void Play(int number, Pipe pipe)
    {
        auto* const machine = new RealMachine(number);
        for (;;)
        {
            const auto order = pipe.Get<Order>();
            machine->wire.waiting = pipe.GetLetters();
            machine->wire.next = 0;
            if (pipe.isBroken)
                _exit(0);
            machine->wire.sent.clear();
            machine->Step(order);
            pipe.PutLetters(machine->wire.sent);
            pipe.Put(machine->Tell());
            pipe.Flush();
        }
    }

    struct Machine
    {
        pid_t process;
        Pipe pipe;
    };
    std::vector<Machine> machines;
};

class RealRaces : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        MountChannels(std::filesystem::absolute(std::getenv("BUILD_DIR")) / "game/");
        LoadDatabase();
        ApplyRaceSettings();
    }
};

/// Compares what each machine shows of the others' bikes with where their own machines had them.
class Comparison
{
public:
    void Look(const std::vector<Account>& accounts)
    {
        for (size_t machine = 0; machine < accounts.size(); ++machine)
        {
            const Account& account = accounts[machine];
            for (int bike = 0; bike < account.riders && account.clock >= begin; ++bike)
            {
                const Sight& sight = account.bikes[size_t(bike)];
                if (sight.finished)
                    continue; // they stop behind the line, and others run into them
                if (sight.isDrivenHere)
                    truth[bike][account.clock] = sight.shown;
                else
                    copies[{machine, bike}].Add(account.clock, sight);
            }
        }
        for (auto& [who, copy] : copies)
            copy.Compare(truth[who.second], accounts[0].clock - 60); // all clocks have come that far
    }

    int LongestOff() const { return Most(&Copy::longestOff); }
    int Leaps() const
    {
        return std::accumulate(copies.begin(), copies.end(), 0,
                               [](int sum, const auto& copy) { return sum + copy.second.leaps; });
    }

private:
    static constexpr int begin = 60; ///< ticks; all have heard of each other

    struct Copy
    {
        void Add(int clock, const Sight& sight)
        {
            constexpr float leap = 0.75f; // metres more or less than in the tick before
            if (last.size() == 2 && last[0].jumps == sight.jumps && !last[0].crashed && !sight.crashed)
            {
                const Vector3 before = last[1].shown - last[0].shown, now = sight.shown - last[1].shown;
                leaps += Vec3Length(now - before) > leap;
            }
            last.push_back(sight);
            if (last.size() > 2)
                last.pop_front();
            seen.emplace_back(clock, sight.shown);
        }
        void Compare(const std::map<int, Vector3>& way, int until)
        {
            for (; !seen.empty() && seen.front().first < until; seen.pop_front())
                if (const auto place = way.find(seen.front().first); place != way.end())
                {
                    off = Vec3Length(place->second - seen.front().second) > 1 ? off + 1 : 0;
                    longestOff = std::max(longestOff, off);
                }
        }

        std::deque<Sight> last;
        std::deque<std::pair<int, Vector3>> seen;
        int off = 0, longestOff = 0; ///< ticks, by more than a metre
        int leaps = 0;
    };
    int Most(int Copy::*value) const
    {
        int most = 0;
        for (const auto& [who, copy] : copies)
            most = std::max(most, copy.*value);
        return most;
    }

    std::map<int, std::map<int, Vector3>> truth; ///< by bike and clock
    std::map<std::pair<size_t, int>, Copy> copies;
};

TEST_F(RealRaces, EightMachinesSeeOneRaceOverAPoorConnection)
{
    ExecuteConfigLine("net/bandwidth=1024"); // as the game is shipped
    sessionOptions.laps = 0;
    sessionOptions.raceCount = 1;
    sessionOptions.SetCurrentRace({.track = openTracks[0]});
    RealParty party(8);
    party.network.faults = {.delay = 6, .jitter = 2, .lossPercent = 5, .repeatPercent = 2};
    party.Steps(1200);
    party.Step(Order::StartRace);

    Comparison comparison;
    const auto hasFinished = [](const Account& account) { return account.finished; };
    int ticks = 0;
    for (constexpr int longest = 60 * 300; ticks < longest && !party.All(hasFinished); ++ticks)
    {
        const bool hostStandsStill = ticks >= 4000 && ticks < 4150;
        party.Step(hostStandsStill ? Order::StandStill : Order::Go);
        comparison.Look(party.accounts);
        if (ticks >= 4000)
            continue;
        ASSERT_LE(comparison.LongestOff(), 18) << "0.3 s";
        ASSERT_EQ(comparison.Leaps(), 0);
    }
    ASSERT_TRUE(party.All(hasFinished));
    RecordProperty("longestOff", comparison.LongestOff());
    EXPECT_LE(comparison.LongestOff(), 60) << "the race comes together again after the host's standstill";
    EXPECT_LT(party.sent[0] * 8 * 60 / size_t(ticks), 1'000'000u);
    EXPECT_LT(party.accounts[0].seconds, 0.02 * ticks / 60) << "two hundredths of a core";

    party.Steps(300); // the last results are on their way
    for (const Account& account : party.accounts)
    {
        EXPECT_EQ(account.bestLaps, party.accounts[0].bestLaps);
        EXPECT_EQ(account.lastLaps, party.accounts[0].lastLaps);
    }
    party.Step(Order::LeaveRace, Order::LeaveRace);
    party.Steps(300);
    for (const Account& account : party.accounts)
    {
        EXPECT_TRUE(account.active);
        EXPECT_EQ(account.riders, 16);
        EXPECT_EQ(account.results, party.accounts[0].results);
        EXPECT_EQ(account.points, party.accounts[0].points);
        EXPECT_EQ(std::ranges::count(account.results, -1), 0);
    }
    EXPECT_GT(std::ranges::max(party.accounts[0].points), 0u);
}

/// Riders of equal strength come through the parts of the track in nearly equal times.
TEST_F(RealRaces, AGameOfTagHasOneWinner)
{
    ExecuteConfigLine("net/bandwidth=1024");
    sessionOptions.laps = 0;
    sessionOptions.raceCount = 1;
    sessionOptions.scoring = uint8_t(Scoring::Tag);
    sessionOptions.tagMode = uint8_t(TagMode::KingOfTheHill);
    sessionOptions.SetCurrentRace({.track = openTracks[1], .reversed = true});
    RealParty party(4);
    party.network.faults = {.delay = 6, .jitter = 2, .lossPercent = 5, .repeatPercent = 2};
    party.Steps(1200);
    party.Step(Order::StartRace);
    party.Steps(4000);
    for (const Account& account : party.accounts)
        EXPECT_EQ(account.places, party.accounts[0].places) << "on the way";
    const auto hasFinished = [](const Account& account) { return account.finished; };
    for (int ticks = 0; ticks < 60 * 300 && !party.All(hasFinished); ++ticks)
        party.Step();
    ASSERT_TRUE(party.All(hasFinished));
    party.Steps(300);
    for (const Account& account : party.accounts)
    {
        EXPECT_EQ(account.places, party.accounts[0].places);
        EXPECT_EQ(account.pointsInRace, party.accounts[0].pointsInRace);
        EXPECT_EQ(account.bestSplits, party.accounts[0].bestSplits) << "who won which part of the track";
    }
    EXPECT_GT(std::ranges::max(party.accounts[0].pointsInRace), 0);
    sessionOptions = {};
}
