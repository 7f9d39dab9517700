// Links: physics

#include "../tests/physics/BikeStand.h"

#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>

/// Hills and valleys of 20,000 triangles, 4 km wide.
static const Ground ground{.size = 4000, .cell = 40, .height = [](float x, float z) {
                               return 4 * std::sin(x / 150) * std::cos(z / 190);
                           }};

/// All bikes ride in formation: full throttle for a while, a few bends, hard braking, and again.
static void Ride(BikePhysics& bike, int tick)
{
    BikeInput& input = bike.owner.input;
    const int phase = tick % 1200;
    input = {};
    input.throttle = phase < 900 ? (phase < 300 ? 255 : 150) : 0;
    input.brake = phase >= 1000 ? 200 : 0;
    if (phase >= 300 && phase < 1000)
        input.steer = int8_t(110 * std::sin(float(phase) / 40));
}

static uint64_t Hash(uint64_t hash, const void* data, size_t size)
{
    for (size_t i = 0; i < size; ++i)
        hash = (hash ^ static_cast<const unsigned char*>(data)[i]) * 1099511628211u;
    return hash;
}

struct Result
{
    double microseconds; ///< of one tick: the median
    uint64_t hash;       ///< of all bikes at the end
};

/// Rides for a minute. `table` prints a line for every tenth of a second of the first bike.
static Result Run(int bikeCount, bool table)
{
    BikeStand stand(ground);
    for (int i = 0; i < bikeCount; ++i)
    {
        const float x = float(i % 4) * 4 - 8, z = float(i / 4) * -12 - 1200;
        stand.Add("hayatori_h5r", {x, ground.height(x, z) + 0.1f, z});
    }

    std::vector<double> times;
    for (int tick = 0; tick < 60 * 60; ++tick)
    {
        for (auto& bike : stand.bikes)
            Ride(*bike, tick);
        const auto start = std::chrono::steady_clock::now();
        stand.Tick();
        const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
        times.push_back(time.count());

        const GPBike& body = stand.bikes[0]->body;
        if (table && tick % 6 == 0)
            std::printf("%.1f %.1f %.1f %.2f %.2f %d\n", tick / 60.0, body.ForwardSpeed() * 3.6,
                        body.leanAngle, body.groundVelocity.x, body.wheels[1].spin, body.gearbox.currentGear);
    }
    uint64_t hash = 14695981039346656037u;
    int fallen = 0;
    for (auto& bike : stand.bikes)
    {
        const GPBikeState state = bike->body.SaveState();
        hash = Hash(hash, &state, sizeof state);
        fallen += bike->body.crashed;
    }
    std::sort(times.begin(), times.end());
    if (!table)
        std::printf("%2d bikes  %7.1f us a tick   slowest %7.1f   hash %016llx   %d fell\n", bikeCount,
                    times[times.size() / 2], times.back(), (unsigned long long)hash, fallen);
    return {times[times.size() / 2], hash};
}

/// Two hundred things asleep in a row beside a straight, which must cost next to nothing.
static void MeasureSleepers()
{
    struct Sleeper
    {
        cBody body;
        cCollSkinSphere skin{&body};
        BodyPhysObj object{&skin, body};
    };
    BikeStand stand;
    std::vector<std::unique_ptr<Sleeper>> row;
    for (int i = 0; i < 200; ++i)
    {
        Sleeper& sleeper = *row.emplace_back(std::make_unique<Sleeper>());
        const Sphere sphere{{}, 0.3f};
        sleeper.skin.SetSpheres({&sphere, 1});
        sleeper.body.Teleport({0, 0.3f, float(i) * 2}, {});
        sleeper.skin.Setup(sleeper.body.position, sleeper.body.rotation);
        physicsWorld.movableObjects.Add(sleeper.object);
    }
    std::vector<double> times;
    for (int tick = 0; tick < 600; ++tick)
    {
        const auto start = std::chrono::steady_clock::now();
        stand.Tick();
        const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
        if (tick >= 300)
            times.push_back(time.count());
    }
    std::sort(times.begin(), times.end());
    const auto asleep = std::ranges::count_if(row, [](auto& s) { return s->body.IsAsleep(); });
    std::printf("%d things asleep in a row: %.1f us a tick (aim: 11)\n", int(asleep),
                times[times.size() / 2]);
}

int main(int argc, char** argv)
{
    if (argc > 1 && std::strcmp(argv[1], "table") == 0)
    {
        std::puts("# seconds km/h lean slide spin gear");
        Run(1, true);
        return 0;
    }
    const Result one = Run(1, false), five = Run(5, false), twenty = Run(20, false);
    if (Run(5, false).hash != five.hash)
        std::puts("DIFFERENT: the same bikes rode another way after other work");
    std::printf(
        "a bike among 5 costs %.2f and among 20 %.2f of one alone (aim: 1); 20 bikes: %.1f us (aim: 75)\n",
        five.microseconds / 5 / one.microseconds, twenty.microseconds / 20 / one.microseconds,
        twenty.microseconds);
    MeasureSleepers();
}
