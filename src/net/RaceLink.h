#pragma once
// What a session needs from the race on its machine: to know where the bikes are, and to move those of the others to
// their places. Riders are numbered by their places on the grid.

#include "core/Maths.h"

#include <array>
#include <cstdint>
#include <optional>

/// A bike at one moment.
struct BikeReport
{
    bool crashed = false;
    bool isAway = false; ///< its player has left the controls
    Quaternion orientation;
    Vector3 position, linearMomentum, angularMomentum;
    Vector3 momentumChange; ///< in the last tick
    float steer = 0, rider = 0;
    float throttle = 0, brake = 0, frontBrake = 0, backBrake = 0;
    std::array<float, 2> struts{}; ///< how far they are pressed in, metres
};

/// Values of a bike that change seldom travel one at a time. The number of a value is part of the protocol.
constexpr int watchedValueCount = 49;

class RaceLink
{
public:
    virtual ~RaceLink() = default;

    virtual int Clock() const = 0; ///< ticks; negative before the start signal
    /// None: the host is there, but its countdown has not begun.
    virtual void FollowClock(std::optional<int> hostClock) = 0;
    virtual int Laps() const = 0;
    /// Of the leading player, in hundredths of laps.
    virtual int Progress() const = 0;
    /// Left, of a race against time; -1 in others.
    virtual int SecondsLeft() const = 0;

    enum class Driver
    {
        PlayerHere,
        PlayerElsewhere,
        ComputerHere,
        ComputerElsewhere
    };
    virtual void SetDriver(int rider, Driver driver, bool hasLeft) = 0;
    virtual BikeReport Report(int rider) const = 0;
    /// The report is `age` ticks old; below 0, the sender's clock is ahead. False when no bike can be like that.
    virtual bool Place(int rider, const BikeReport& report, int age) = 0;

    /// None: the race doesn't use it.
    virtual std::optional<uint32_t> Watched(int rider, int value) const = 0;
    virtual void TakeWatched(int rider, int value, uint32_t now) = 0;

    /// As riders are compared at the end; -1: not there yet.
    virtual int32_t Result(int rider) const = 0;
    /// The result as the session knows it.
    virtual void TakeResult(int rider, int32_t result) = 0;
};
