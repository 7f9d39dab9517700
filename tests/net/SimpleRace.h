#pragma once
// A race without physics: bikes ride round a circle, each at its own pace. Its own machine moves a bike exactly; the
// others only know what they are told, and predict the rest.

#include "Party.h"

#include <cmath>
#include <map>

constexpr float circle = 400; ///< metres
constexpr float bikeMass = 200;
constexpr int raceLength = 3600;

struct SimpleRace : RaceLink
{
    struct Bike
    {
        float angle = 0, speed = 0;
        Vector3 position, velocity, change;
        Driver driver = Driver::ComputerElsewhere;
        int32_t result = -1, told = -1;
        bool hasLeft = false;
        std::map<int, Vector3> way; ///< by clock, where this machine drove it
    };
    explicit SimpleRace(size_t count) : bikes(count) {}

    static Vector3 PlaceAt(float angle) { return {circle * std::cos(angle), 0, circle * std::sin(angle)}; }
    static bool IsLocal(const Bike& bike)
    {
        return bike.driver == Driver::PlayerHere || bike.driver == Driver::ComputerHere;
    }
    void Advance()
    {
        ++clock;
        if (hostClock > clock + 2)
            ++clock;
        for (size_t i = 0; i < bikes.size(); ++i)
        {
            Bike& bike = bikes[i];
            const Vector3 before = bike.velocity;
            if (IsLocal(bike) && clock > 0)
            {
                // Faster and slower in turn, as between corners.
                bike.speed = 50 + float(i) + 15 * std::sin(float(clock) / 100 + float(i));
                bike.angle = std::atan2(bike.position.z, bike.position.x) + bike.speed / circle / 60;
                bike.position = PlaceAt(bike.angle);
                bike.velocity = Vector3{-std::sin(bike.angle), 0, std::cos(bike.angle)} * bike.speed;
                bike.change = bike.velocity - before;
                bike.way[clock] = bike.position;
                if (clock >= raceLength + int(i) * 7 && bike.result < 0)
                    bike.result = clock;
            }
            else if (!IsLocal(bike))
            {
                bike.velocity = bike.velocity + bike.change;
                bike.position = bike.position + bike.velocity * (1.0f / 60);
            }
        }
    }

    int Clock() const override { return clock; }
    void FollowClock(std::optional<int> host) override
    {
        hostClock = std::max(hostClock, host.value_or(INT_MIN));
    }
    int Laps() const override { return 3; }
    int Progress() const override { return std::max(clock, 0) / 10; }
    int SecondsLeft() const override { return -1; }
    void SetDriver(int rider, Driver driver, bool hasLeft) override
    {
        bikes[size_t(rider)].driver = driver;
        bikes[size_t(rider)].hasLeft = hasLeft;
    }
    BikeReport Report(int rider) const override
    {
        const Bike& bike = bikes[size_t(rider)];
        BikeReport report;
        report.position = bike.position;
        report.linearMomentum = bike.velocity * bikeMass;
        report.momentumChange = bike.change * bikeMass;
        return report;
    }
    bool Place(int rider, const BikeReport& report, int age) override
    {
        Bike& bike = bikes[size_t(rider)];
        const float ticks = float(std::min(age, 120));
        bike.change = report.momentumChange * (1 / bikeMass);
        bike.velocity = report.linearMomentum * (1 / bikeMass);
        bike.position = report.position + (bike.velocity + bike.change * (0.5f * ticks)) * (ticks / 60);
        bike.velocity = bike.velocity + bike.change * ticks;
        ++placed;
        return true;
    }
    std::optional<uint32_t> Watched(int rider, int value) const override
    {
        return value == 46 ? std::optional(values[size_t(rider)]) : std::nullopt;
    }
    void TakeWatched(int rider, int, uint32_t now) override { values[size_t(rider)] = now; }
    int32_t Result(int rider) const override { return bikes[size_t(rider)].result; }
    void TakeResult(int rider, int32_t result) override { bikes[size_t(rider)].told = result; }

    std::vector<Bike> bikes;
    std::array<uint32_t, maxRiders> values{};
    int clock = -120, hostClock = INT32_MIN;
    int placed = 0;
};

/// Everybody who is there rides the session's next race.
struct RaceParty : Party
{
    using Party::Party;

    /// All join, and the first race starts.
    bool Begin()
    {
        JoinAll();
        Run(400);
        return Start();
    }
    /// False when somebody doesn't hear of it.
    bool Start()
    {
        Call();
        Run(300);
        races.clear();
        for (const auto& machine : machines)
        {
            Session& session = machine->session;
            races.push_back(std::make_unique<SimpleRace>(session.riders.size()));
            if (!session.active || session.call != Session::Call::Start || session.riders.empty())
                return false;
            for (size_t i = 0; i < session.riders.size(); ++i)
                races.back()->bikes[i].position = SimpleRace::PlaceAt(float(i) / 100);
            session.EnterRace(*races.back());
            machine->state = PeerState::BeforeStart;
        }
        Run(120); // all see each other on the grid
        for (const auto& machine : machines)
            machine->state = PeerState::Rides;
        return true;
    }
    void Ride(int polls)
    {
        for (int i = 0; i < polls; ++i)
        {
            for (const auto& race : races)
                race->Advance();
            Run(1);
            Measure();
        }
    }
    /// How long each copy has been a metre off without a break.
    void Measure()
    {
        offTicks.resize(races.size() * maxRiders);
        for (size_t m = 0; m < races.size(); ++m)
            for (size_t i = 0; i < races[m]->bikes.size(); ++i)
            {
                const SimpleRace::Bike& copy = races[m]->bikes[i];
                int& off = offTicks[m * maxRiders + i];
                if (SimpleRace::IsLocal(copy) || races[m]->clock < 60 || !machines[m]->session.active)
                    continue;
                for (const auto& other : races)
                    if (const auto& way = other->bikes[i].way; way.contains(races[m]->clock))
                        off = Vec3Length(way.at(races[m]->clock) - copy.position) > 1 ? off + 1 : 0;
                longestOff = std::max(longestOff, off);
            }
    }

    std::vector<std::unique_ptr<SimpleRace>> races;
    std::vector<int> offTicks;
    int longestOff = 0; ///< ticks
};
