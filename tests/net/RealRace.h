#pragma once
// Races of several machines with all that a race has: roads, physics and computer riders who hold the players' controls.
// A program has one race, so each machine is a process, forked from the test. They go in step, and their datagrams pass
// through a network in the test's memory: the same seed gives the same race.

#include "film/ComputerHands.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "net/NetGame.h"
#include "race/Race.h"

#include "MemoryNetwork.h"
#include "Party.h"

#include <csignal>
#include <ctime>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

// What the test and a machine tell each other in every step

enum class Order : uint8_t
{
    Go,
    StartRace,
    LeaveRace,
    StandStill
};

/// A bike as the players of a machine see it.
struct Sight
{
    Vector3 shown;
    int jumps = 0; ///< leaps that cameras are told of
    bool isDrivenHere = false, crashed = false, finished = false;
};

struct Account
{
    bool active = false, finished = false;
    int clock = INT_MIN;
    int riders = 0;
    double seconds = 0; ///< of processor time that the session has taken
    std::array<Sight, maxRiders> bikes{};
    std::array<int32_t, maxRiders> results{};
    std::array<uint32_t, maxRiders> bestLaps{}, lastLaps{};
    std::array<uint32_t, maxRiders> points{};
    std::array<int, maxRiders> places{}, pointsInRace{}; ///< as its players read them
    uint32_t bestSplits = 0;                             ///< of all riders, added up
};

struct Letter
{
    platform::UdpAddress from, to;
    std::vector<uint8_t> bytes;
};

/// Both ends of the line between the test and a machine.
class Pipe
{
public:
    explicit Pipe(int file) : file(file) {}

    template <class T>
    void Put(const T& value)
    {
        PutBytes(&value, sizeof value);
    }
    template <class T>
    T Get()
    {
        T value;
        GetBytes(&value, sizeof value);
        return value;
    }
    void PutLetters(const std::vector<Letter>& letters)
    {
        Put(letters.size());
        for (const Letter& letter : letters)
        {
            Put(letter.from);
            Put(letter.to);
            Put(letter.bytes.size());
            PutBytes(letter.bytes.data(), letter.bytes.size());
        }
    }
    std::vector<Letter> GetLetters()
    {
        std::vector<Letter> letters(Get<size_t>());
        for (Letter& letter : letters)
        {
            letter.from = Get<platform::UdpAddress>();
            letter.to = Get<platform::UdpAddress>();
            letter.bytes.resize(Get<size_t>());
            GetBytes(letter.bytes.data(), letter.bytes.size());
        }
        return letters;
    }
    void Flush()
    {
        for (size_t at = 0; at < out.size();)
            at += size_t(std::max(write(file, out.data() + at, out.size() - at), ssize_t(0)));
        out.clear();
    }
    bool isBroken = false; ///< the other end is gone

private:
    void PutBytes(const void* bytes, size_t size)
    {
        const auto* const first = static_cast<const char*>(bytes);
        out.insert(out.end(), first, first + size);
    }
    void GetBytes(void* bytes, size_t size)
    {
        auto* to = static_cast<char*>(bytes);
        while (size > 0 && !isBroken)
        {
            const ssize_t got = read(file, to, size);
            isBroken = got <= 0;
            to += std::max(got, ssize_t(0));
            size -= size_t(std::max(got, ssize_t(0)));
        }
        if (isBroken)
            std::memset(to, 0, size);
    }

    const int file;
    std::vector<char> out;
};

// A machine

class PipeWire : public Wire
{
public:
    explicit PipeWire(uint32_t ip) : ip(ip) {}

    bool Send(const platform::UdpAddress& to, std::span<const uint8_t> datagram) override
    {
        sent.push_back({{ip, gamePort}, to, {datagram.begin(), datagram.end()}});
        return true;
    }
    void Broadcast(std::span<const uint8_t> /*datagram*/) override {}
    std::optional<size_t> Receive(Line /*line*/, std::span<uint8_t> buffer,
                                  platform::UdpAddress& from) override
    {
        if (next == waiting.size())
            return {};
        const Letter& letter = waiting[next++];
        std::ranges::copy(letter.bytes, buffer.begin());
        from = letter.from;
        return letter.bytes.size();
    }
    std::vector<uint32_t> OwnAddresses() override { return {ip}; }

    std::vector<Letter> sent, waiting;
    size_t next = 0;

private:
    const uint32_t ip;
};

/// The game without pages and pictures.
class RealMachine
{
public:
    explicit RealMachine(int number)
        : wire(IpOf(number)),
          own(Session::Kind::Lan, sessionOptions, wire, uint32_t(number) * 100),
          loadSteps(number * 13),
          lingers(number == 0 ? 200 : 0)
    {
        session = &own;
        PlayerProfile& player = GetPlayerProfile(0);
        player.signedIn = true;
        const std::vector<LocalPlayer> players = {{.name = "Player " + std::to_string(number),
                                                   .key = uint32_t(number + 1),
                                                   .choice = BuildRiderChoice(player, 0)}};
        if (number == 0)
            own.Host(0, players);
        else
            own.Join({IpOf(0), gamePort}, 0, players);
    }

    void Step(Order order)
    {
        if (order == Order::StandStill)
            return void(++lostSteps);
        CountLostSteps(std::exchange(lostSteps, 0));
        if (order == Order::StartRace)
            own.StartRace();
        if (order == Order::LeaveRace)
        {
            own.LeaveRace();
            race.reset();
        }
        if (own.call == Session::Call::Start && !race && loadSteps-- <= 0)
            BeginRace();
        if (race)
            Ride();
        const std::clock_t before = std::clock();
        own.Poll(Where());
        seconds += double(std::clock() - before) / CLOCKS_PER_SEC;
    }

    Account Tell() const
    {
        Account account{.active = own.active, .riders = int(own.riders.size()), .seconds = seconds};
        for (size_t i = 0; i < own.riders.size(); ++i)
        {
            account.results[i] = own.riders[i].result;
            if (const NetPlayer* const player = own.FindPlayer(own.riders[i].player))
                account.points[i] = player->points;
        }
        if (!race)
            return account;
        account.clock = race->clock;
        account.finished = race->start.step == StartStep::AllFinished;
        for (const TrackSplit& split : race->track.splits)
            account.bestSplits += split.bestTime;
        for (const auto& bike : race->bikes)
        {
            account.bestLaps[size_t(bike->index)] = bike->times.bestLapInRace;
            account.lastLaps[size_t(bike->index)] = bike->times.lastLapShown;
            account.places[size_t(bike->index)] = PlaceInRace(*bike);
            account.pointsInRace[size_t(bike->index)] = PointsInRace(*bike);
            const GPBike& body = bike->physics->body;
            account.bikes[size_t(bike->index)] = {.shown = bike->pose.position,
                                                  .jumps = bike->jumps,
                                                  .isDrivenHere = !bike->entry.IsRemote(),
                                                  .crashed = body.crashed,
                                                  .finished = bike->HasFinished()};
        }
        return account;
    }

    PipeWire wire;

private:
    PeerState Where() const
    {
        if (!race)
            return own.call == Session::Call::Start ? PeerState::EntersRace : PeerState::Lobby;
        return race->start.step < StartStep::Lights             ? PeerState::BeforeStart
               : race->start.step >= StartStep::PlayersFinished ? PeerState::Finished
                                                                : PeerState::Rides;
    }
    void BeginRace()
    {
        SetUpSessionRace();
        raceSettings.phases.umbrellaGirls = false;
        raceSettings.phases.spinCamera = false;
        race = std::make_unique<Race>(tracks[size_t(raceSetup.track)]);
        JoinRaceToSession();
    }
    void Ride()
    {
        if (race->start.step == StartStep::Grid && own.FindMissingRiders().empty() && lingers-- <= 0)
            AdvanceStart(*race);
        HoldAsComputer(*race, 0);
        race->Advance();
        race->FinishTick();
    }

    Session own;
    std::unique_ptr<Race> race;
    int loadSteps; ///< some need longer
    int lostSteps = 0;
    int lingers; ///< on the grid: the host's lights are the last to begin
    double seconds = 0;
};
