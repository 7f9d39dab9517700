#pragma once
// What somebody beside the road would tell about a race: lap times, falls, fights for a place, and whether it was worth
// watching.

#include "race/Race.h"

#include <algorithm>
#include <vector>

class Spectator
{
public:
    explicit Spectator(const Race& race) : race(race), bikes(race.bikes.size())
    {
        for (const auto& bike : race.bikes)
            order.push_back(bike.get());
    }

    /// Once a tick, after it.
    void Watch()
    {
        for (const auto& bike : race.bikes)
            Watch(*bike, bikes[Number(*bike)]);
        if (race.ticks % 60 == 0)
            WatchOrder();
    }

    bool IsOver() const
    {
        return std::all_of(race.bikes.begin(), race.bikes.end(),
                           [](const auto& bike) { return bike->HasFinished(); });
    }

    struct Bike
    {
        std::vector<float> laps; ///< seconds, flying and without a fall
        int falls = 0;
        int knocks = 0;       ///< by another bike, one a second at most
        int hardKnocks = 0;   ///< those that push a bike off its way
        float leaning = 0;    ///< the longest time in touch with other bikes, seconds
        float riding = 0;     ///< seconds on the bike, from the tenth of the race on
        float company = 0;    ///< those of them with another one within 30 metres
        float offRoad = 0;    ///< seconds where it costs time, beyond the kerbs
        float crawling = 0;   ///< seconds nearly standing, though nothing had happened
        float finish = 0;     ///< seconds since the start; 0 while riding
        float topSpeed = 0;   ///< km/h
        float nearest = 1000; ///< metres to the bike ahead on the same piece of road, at speed

        float Best() const { return laps.empty() ? 0 : *std::min_element(laps.begin(), laps.end()); }

    private:
        friend Spectator;
        int lap = 0, lapStart = 0, lastKnock = 0;
        int touchStart = 0, lastTouch = -60;
        bool fellInLap = true; // the first lap begins from rest
    };

    const Race& race;
    std::vector<Bike> bikes;
    const Bike& Of(const RaceBike& bike) const { return bikes[Number(bike)]; }
    int overtakes = 0; ///< between bikes that both ride on
    int leaders = 0;   ///< changes at the front

    template <class T>
    T Sum(T Bike::*figure) const
    {
        T sum = 0;
        for (const Bike& bike : bikes)
            sum += bike.*figure;
        return sum;
    }
    /// The best lap of each bike, the fastest first.
    std::vector<float> BestLaps() const
    {
        std::vector<float> laps;
        for (const Bike& bike : bikes)
            if (!bike.laps.empty())
                laps.push_back(bike.Best());
        std::sort(laps.begin(), laps.end());
        return laps;
    }
    /// All that was said to count, in the same order.
    std::vector<float> AllLaps() const
    {
        std::vector<float> laps;
        for (const Bike& bike : bikes)
            laps.insert(laps.end(), bike.laps.begin(), bike.laps.end());
        std::sort(laps.begin(), laps.end());
        return laps;
    }
    /// Seconds between the first and the last at the finish.
    float Spread() const
    {
        float first = 1e9f, last = 0;
        for (const Bike& bike : bikes)
            if (bike.finish > 0)
            {
                first = std::min(first, bike.finish);
                last = std::max(last, bike.finish);
            }
        return std::max(last - first, 0.0f);
    }

private:
    size_t Number(const RaceBike& bike) const
    {
        return size_t(std::find_if(race.bikes.begin(), race.bikes.end(),
                                   [&](const auto& other) { return other.get() == &bike; }) -
                      race.bikes.begin());
    }
    static float Progress(const RaceBike& bike)
    {
        return float(bike.cursor.lap) + float(bike.race.track.FromStart(bike.cursor.place)) / 65536;
    }

    void Watch(const RaceBike& bike, Bike& seen)
    {
        const GPBike& body = bike.physics->body;
        constexpr float tick = 1.0f / 60;
        if (bike.cursor.lap > seen.lap)
        {
            if (!seen.fellInLap && seen.lap > 0)
                seen.laps.push_back(float(race.clock - seen.lapStart) * tick);
            seen.fellInLap = seen.lap == 0;
            seen.lap = bike.cursor.lap;
            seen.lapStart = race.clock;
        }
        if (bike.HasFinished())
        {
            if (seen.finish == 0)
                seen.finish = float(race.clock) * tick;
            return;
        }
        seen.falls += bike.pose.crashStarted;
        seen.fellInLap |= body.crashed || bike.isRecovering;
        if (body.hardestHit > 0 && body.hardestHitOtherType == ObjectType::Bike &&
            race.clock - seen.lastKnock > 60)
        {
            ++seen.knocks;
            seen.hardKnocks += body.hardestHit > 4;
            seen.lastKnock = race.clock;
        }
        WatchTouch(body, seen);
        const float speed = Vec3Length(body.linearVelocity);
        seen.topSpeed = std::max(seen.topSpeed, speed * 3.6f);
        if (body.crashed || race.clock < 600)
            return;
        seen.riding += tick;
        seen.offRoad += bike.isPenalised ? tick : 0;
        seen.crawling += speed < 4 ? tick : 0;
        const auto isNear = [&](const auto& other)
        {
            const Vector3 way = other->pose.position - bike.pose.position;
            return other.get() != &bike && Dot(way, way) < 30 * 30;
        };
        seen.company += std::ranges::any_of(race.bikes, isNear) ? tick : 0;
        if (speed > 20)
            for (const auto& other : race.bikes)
                if (const Vector3 way = other->pose.position - bike.pose.position;
                    other.get() != &bike && Dot(way, way) < 100 && std::fabs(Dot(way, bike.Side())) < 0.8f &&
                    Dot(way, bike.pose.heading) > 0)
                    seen.nearest = std::min(seen.nearest, Dot(way, bike.pose.heading));
    }

    /// Bikes that lean on each other part for moments.
    void WatchTouch(const GPBike& body, Bike& seen)
    {
        if (body.hardestHit <= 0 || body.hardestHitOtherType != ObjectType::Bike)
            return;
        if (race.clock - seen.lastTouch > 40)
            seen.touchStart = race.clock;
        seen.lastTouch = race.clock;
        seen.leaning = std::max(seen.leaning, float(race.clock - seen.touchStart) / 60);
    }

    void WatchOrder()
    {
        const auto rides = [](const RaceBike& bike)
        { return !bike.physics->body.crashed && !bike.isRecovering && !bike.HasFinished(); };
        std::vector<const RaceBike*> now = order;
        std::stable_sort(now.begin(), now.end(),
                         [](const RaceBike* a, const RaceBike* b) { return Progress(*a) > Progress(*b); });
        if (race.clock > 600)
        {
            std::vector<size_t> before(bikes.size());
            for (size_t i = 0; i < order.size(); ++i)
                before[Number(*order[i])] = i;
            for (size_t i = 0; i < now.size(); ++i)
                for (size_t j = i + 1; j < now.size(); ++j)
                    overtakes +=
                        before[Number(*now[i])] > before[Number(*now[j])] && rides(*now[i]) && rides(*now[j]);
            leaders += now[0] != order[0];
        }
        order = now;
    }

    std::vector<const RaceBike*> order; ///< the leader first
};
