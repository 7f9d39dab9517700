#pragma once
// Hold a bike's controls as people do: they see a fifth of a second late, steer for where the road is in a second or two
// and around the walls on the way, misjudge bends and dare only a share of what the bike can do. Whether they get
// around without falls, and against whom they win, says how hard the game is.

#include "race/Race.h"

#include <cmath>
#include <deque>
#include <random>

class HumanHands
{
public:
    struct Controls
    {
        float steer = 0; ///< -1 to the left to 1 to the right
        float throttle = 0, brake = 0;

        void Hold(Input& input) const
        {
            input.steer = int8_t(127 * steer);
            input.throttle = uint8_t(255 * throttle);
            input.brake = uint8_t(255 * brake);
        }
    };

    bool hasPad = false; ///< otherwise keys, which are down or up
    float pace = 0.65f;  ///< share of the speed that the bends allow
    bool isLost = false; ///< turns around, and rides the wrong way

    explicit HumanHands(unsigned seed = 1) : chance(seed) {}

    /// Once a step. Before the start nobody has looked at the road.
    Controls Ride(const RaceBike& bike)
    {
        if (bike.cursor.point < 0 || bike.race.clock < 1)
            return {};
        constexpr size_t delay = 12; // steps
        wishes.push_back(Choose(bike));
        if (wishes.size() > delay)
        {
            Move(wishes.front(), bike.physics->body);
            wishes.pop_front();
        }
        return held;
    }

private:
    /// Between the middle of the road and the racing line.
    static Vector3 Way(const Track& track, int point)
    {
        const TrackSplinePoint& at = track.points[size_t(track.PointAt(point))];
        return (at.position + at.linePosition) * 0.5f;
    }
    static float Course(const Vector3& way) { return std::atan2(way.z, way.x); }
    static float Turn(float from, float to) { return std::remainder(to - from, 2 * pi); }

    /// The bend of an arc that starts on a course and passes through a place `way` from here: 1 / metres, to the right.
    static float ArcCurvature(float course, const Vector3& way)
    {
        const float aside = std::sin(std::clamp(Turn(course, Course(way)), -pi / 2, pi / 2));
        return 2 * aside / std::max(Vec3Length(way), 5.0f);
    }

    /// The arc to where the road is after `way` metres, or `passing` to the right of that. It stays on road and kerbs.
    float FindArcCurvature(const RaceBike& bike, const Vector3& from, float course, float way,
                           float passing) const
    {
        const Track& track = bike.race.track;
        constexpr float kerb = 1; // metres
        float left = -1, right = 1;
        int point = bike.cursor.point;
        for (; way > 0; point = track.PointAt(point + (isLost ? -1 : 1)))
        {
            const TrackSplinePoint& at = track.points[size_t(point)];
            way -= track.gaps[size_t(point)];
            const Vector3 middle = at.position - from, aside{-at.direction.z, 0, at.direction.x};
            if (isLost || std::fabs(Turn(course, Course(middle))) > pi / 3)
                continue;
            right = std::clamp(ArcCurvature(course, middle + aside * (at.rightEdge + kerb)), left, right);
            left = std::clamp(ArcCurvature(course, middle + aside * (at.leftEdge - kerb)), left, right);
        }
        const Vector3 aside{-std::sin(course), 0, std::cos(course)};
        return std::clamp(ArcCurvature(course, Way(track, point) + aside * passing - from), left, right);
    }

    /// The speed at which he can still brake for every bend in sight.
    float SafeSpeed(const RaceBike& bike, float speed, float grip) const
    {
        const Track& track = bike.race.track;
        constexpr float sight = 300, braking = 14;
        float safe = 200;
        int point = bike.cursor.point;
        for (float way = -speed / 4; way < sight; point = track.PointAt(point + 1))
        {
            constexpr int span = 4;
            const Vector3 before = Way(track, point) - Way(track, point - span),
                          behind = Way(track, point + span) - Way(track, point);
            const float bend = std::fabs(Turn(Course(before), Course(behind))) * 2 /
                               (Vec3Length(before) + Vec3Length(behind));
            const float there = pace * pace * (1 + error) * grip / std::max(bend, 0.0005f);
            safe = std::min(safe, std::sqrt(there + 2 * braking * pace * std::max(way, 0.0f)));
            way += track.gaps[size_t(point)];
        }
        const bool isOnGrass = std::fabs(bike.cursor.across) > 1.15f;
        return isLost ? 20 : isOnGrass ? std::min(safe, 25.0f) : safe;
    }

    /// Who is close ahead: how fast one can ride behind him, and how far aside one must go to get past.
    struct RiderAhead
    {
        float maxSpeed = 200;
        float passing = 0; ///< metres, to the right
    };
    static RiderAhead FindRiderAhead(const RaceBike& bike, const Vector3& heading, float speed)
    {
        RiderAhead leader;
        for (const auto& other : bike.race.bikes)
        {
            const Vector3 way = other->pose.position - bike.pose.position;
            const float ahead = Dot(way, heading), aside = way.z * heading.x - way.x * heading.z;
            if (ahead < 1 || ahead > speed || std::fabs(aside) > 1.5f)
                continue;
            leader.passing = aside > 0 ? -2 : 2;
            if (std::fabs(aside) < 0.8f)
                leader.maxSpeed =
                    std::min(leader.maxSpeed, Vec3Length(other->physics->body.linearVelocity) + ahead - 3);
        }
        return leader;
    }

    Controls Choose(const RaceBike& bike)
    {
        const GPBike& body = bike.physics->body;
        const float speed = Vec3Length(body.linearVelocity);
        const float now = Course(speed > 3 ? body.linearVelocity : bike.pose.heading);
        turning += 0.2f * (Turn(std::exchange(course, now), now) * 60 - turning);
        if (const int bend = bike.cursor.point / 25; std::exchange(lastBend, bend) != bend)
            error = 0.14f * normal(chance);
        tremble = 0.97f * tremble + 0.012f * normal(chance);

        // He steers from where he will be when the bike responds.
        constexpr float answer = 0.5f, sight = 1.05f; // seconds
        const float halfway = now + turning * answer / 2, then = now + turning * answer;
        const Vector3 from =
            bike.pose.position + Vector3{std::cos(halfway), 0, std::sin(halfway)} * (speed * answer);
        const Vector3 heading{std::cos(now), 0, std::sin(now)};
        const RiderAhead leader = FindRiderAhead(bike, heading, speed);
        const float way = std::max(speed, 10.0f) * (answer + sight);
        const float grip = 1.2f * body.handling.turnForceMax;
        const float steer = speed * speed * FindArcCurvature(bike, from, then, way, leader.passing) / grip;
        const float missing = std::min(SafeSpeed(bike, speed, grip), leader.maxSpeed) - speed;
        const float tight = std::max(std::fabs(steer) - 0.8f, 0.0f);
        if (speed < 12)
            return {steer, 1, 0};
        return {std::clamp(steer * (1 + tremble), -1.0f, 1.0f),
                std::clamp(0.4f + missing * 0.25f - 2 * tight, 0.0f, 1.0f),
                std::clamp(-missing * 0.2f + tight / 2, 0.0f, 1.0f)};
    }

    void Move(const Controls& wish, const GPBike& body)
    {
        if (hasPad)
        {
            const auto follow = [](float& finger, float wanted)
            { finger += std::clamp(wanted - finger, -0.12f, 0.12f); };
            // He knows that the stick does little near its middle.
            follow(held.steer, std::copysign(std::pow(std::fabs(wish.steer), 0.6f), wish.steer));
            follow(held.throttle, wish.throttle);
            follow(held.brake, wish.brake);
            return;
        }
        // Steering and brakes follow a key little by little: he taps it to hold them where he wants them, and leans a bit
        // too far each time, as a bike comes up faster than it goes down. (The bike's own steering counts to the left.)
        const float present = std::copysign(body.steer, -body.steer * wish.steer),
                    wanted = std::fabs(wish.steer);
        const bool wantsMore = wanted > 0.1f && present < wanted + 0.15f;
        held = {.steer = steer.Press(wantsMore ? std::copysign(1.0f, wish.steer) : 0),
                .throttle = throttle.Press(wish.throttle > 0.4f),
                .brake = brake.Press(wish.brake > std::max(body.brake - 0.1f, 0.1f))};
    }

    /// It stays where it is for a moment.
    struct Finger
    {
        float key = 0;
        int steps = 0;

        float Press(float wanted)
        {
            if (++steps >= 4 && wanted != key)
            {
                key = wanted;
                steps = 0;
            }
            return key;
        }
    };

    static constexpr float pi = 3.14159265f;
    std::mt19937 chance;
    std::normal_distribution<float> normal;
    std::deque<Controls> wishes; ///< that no finger has followed yet
    Controls held;
    Finger steer, throttle, brake;
    float course = 0, turning = 0; ///< of the last step, radians; radians a second
    int lastBend = -1;
    float error = 0, tremble = 0; ///< shares of what he means to do
};
