#pragma once
// Rides the first player's bike as a beginner does with four keys: he sees a sixth of a second late, steers for where
// the road is in a second, and lets go of the throttle when the bike doesn't turn as far as he wants. Whether he gets
// around without falls, and against whom he wins, says how hard the game is.

#include "race/Race.h"

#include <cmath>
#include <deque>

class KeyRider
{
public:
    using Press = void (*)(std::string key, bool down);
    bool isLost = false; ///< turns around, and rides the wrong way

    explicit KeyRider(Press press) : press(press) {}

    /// Once a step. Before the start nobody has looked at the road.
    void Ride(const RaceBike& bike)
    {
        if (bike.cursor.point < 0 || bike.race.clock < 1)
            return;
        chosen.push_back(Choose(bike));
        if (chosen.size() <= 10)
            return;
        const Keys wanted = chosen.front();
        chosen.pop_front();
        Hold("Left", wanted.left, held.left);
        Hold("Right", wanted.right, held.right);
        Hold("Up", wanted.up, held.up);
        Hold("Down", wanted.down, held.down);
    }

private:
    struct Keys
    {
        bool left = false, right = false, up = false, down = false;
    };

    /// The point of the fastest way where the bike is in a second.
    Vector3 LookAhead(const RaceBike& bike, float speed) const
    {
        const Track& track = bike.race.track;
        int point = bike.cursor.point;
        for (float way = std::max(speed, 12.0f); way > 0; point = track.PointAt(point + (isLost ? -1 : 1)))
            way -= track.gaps[size_t(point)];
        return track.points[size_t(point)].linePosition;
    }

    Keys Choose(const RaceBike& bike)
    {
        const Vector3 velocity = bike.physics->body.linearVelocity;
        const float speed = Vec3Length(velocity);
        const Vector3 ahead = LookAhead(bike, speed) - bike.pose.position;
        const Vector3 heading = speed > 3 ? velocity : bike.pose.heading;
        const float newCourse = std::atan2(heading.z, heading.x);
        const float turning = std::remainder(newCourse - std::exchange(course, newCourse), 2 * pi) * 60;
        // To the right, radians: how far the aim lies aside, less what the bike turns on the way there.
        const float missing = std::remainder(std::atan2(ahead.z, ahead.x) - newCourse, 2 * pi) - turning / 2;

        const float safe = isLost ? 20 : 0.95f * bike.race.computerRiders.road.SafeSpeed(bike.cursor.point);
        const bool isSlow = speed < 15;
        return {.left = -missing > 0.05f,
                .right = missing > 0.05f,
                .up = isSlow || (speed < safe && std::fabs(missing) < 0.25f),
                .down = !isSlow && (speed > 1.05f * safe || std::fabs(missing) > 0.6f)};
    }

    void Hold(const char* key, bool wanted, bool& isHeld)
    {
        if (std::exchange(isHeld, wanted) != wanted)
            press(key, wanted);
    }

    static constexpr float pi = 3.14159265f;
    Press press;
    std::deque<Keys> chosen; ///< and not pressed yet
    Keys held;
    float course = 0; ///< of the last step, radians
};
