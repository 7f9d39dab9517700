#include "CameraPlaces.h"

#include <algorithm>
#include <cmath>

enum CameraFlag : uint32_t
{
    Follows = 0x1,        ///< turns with the bike
    KeepsFraming = 0x2,   ///< zooms so that the bike stays the same size
    KeepsSuccessor = 0x8, ///< the file says where it hands over
    Shakes = 0x40,
    ShowsHaze = 0x80,
};

void Put(ByteWriter& file, const Vector3& place)
{
    for (int axis = 0; axis < 3; ++axis)
        file.Float(place[axis]);
}

bool CameraPlaces::Sees(const Vector3& from, const Vector3& to) const
{
    const Vector3 way = to - from;
    const float length = Vec3Length(way);
    return length < 1 || rays.LightFrom(from, way * (1 / length), length - 0.5f) > 0.6f;
}

/// Light goes through the wire of fences, but a picture through it is spoilt.
bool CameraPlaces::IsFenced(const Vector3& from, const Vector3& to) const
{
    constexpr float high = 3.4f;
    constexpr int steps = 12;
    for (int i = 1; i < steps; ++i)
    {
        const Vector3 place = from + (to - from) * (float(i) / steps);
        const Course::Nearest road = course.Find(place);
        const Side side = road.right < 0 ? Side::Left : Side::Right;
        if (road.distance > land.roadside.BarrierFromCentre(road.along, side) + 0.3 &&
            place.y < course.At(road.along).place.y + high)
            return true;
    }
    return false;
}

/// Rays go through the ground, as it throws no shadows; but a road that leans into its corner hides wheels behind its edge.
bool CameraPlaces::IsBehindGround(const Vector3& from, const Vector3& to) const
{
    constexpr int steps = 12;
    for (int i = 1; i < steps; ++i)
    {
        const Vector3 place = from + (to - from) * (float(i) / steps);
        const Course::Nearest road = course.Find(place);
        if (land.Ground(road.along, road.right).y > place.y)
            return true;
    }
    return false;
}

double CameraPlaces::Overlooks(const Vector3& place, double from, double to) const
{
    constexpr float rider = 1;
    int seen = 0, all = 0;
    for (double along = from; along <= to; along += 6, ++all)
        seen += Sees(place, course.Place(along, 0) + Vector3{0, rider, 0});
    return double(seen) / all;
}

// Beside the road. A lap is cut into shots of a few seconds; for each of them many places are tried, and the best one gets a
// camera: it sees the riders all the way, from the front for most of it, and neither so close that they only flash by nor
// from where they look like ants. They pass it before the cut, which is heard: their engines fall in pitch.

/// A stretch of the lap, from its first metre to its last.
struct CameraPlaces::Stretch
{
    double from = 0, to = 0;
    double At(double part) const { return from + (to - from) * part; }
};

std::vector<CameraPlaces::Stretch> CameraPlaces::CutLap(double seconds) const
{
    constexpr double longest = 280; // beyond, riders are dots in the haze
    std::vector<double> cuts{0};
    double time = 0;
    for (double along = 0; along < course.Length(); along += 1)
    {
        time += 1 / line.At(along).speed;
        if (time > seconds || along - cuts.back() > longest)
        {
            cuts.push_back(along);
            time = 0;
        }
    }
    if (cuts.size() > 2 && course.Length() - cuts.back() < (cuts.back() - cuts[cuts.size() - 2]) / 2)
        cuts.pop_back();
    cuts.push_back(course.Length());
    std::vector<Stretch> stretches;
    for (size_t i = 0; i + 1 < cuts.size(); ++i)
        stretches.push_back({cuts[i], cuts[i + 1]});
    return stretches;
}

/// A rider on the racing line.
struct CameraPlaces::Passing
{
    Vector3 place, ahead;
    double speed = 0;
};

std::vector<CameraPlaces::Passing> CameraPlaces::RidersOn(const Stretch& stretch) const
{
    constexpr int count = 16;
    std::vector<Passing> riders;
    for (int i = 0; i <= count; ++i)
    {
        const double along = stretch.At(double(i) / count);
        const LinePoint ridden = line.At(along);
        riders.push_back(
            {course.Place(along, ridden.right) + Vector3{0, 0.9f, 0}, course.At(along).ahead, ridden.speed});
    }
    return riders;
}

/// How good a place is for the riders that pass; a point for each whom it sees well.
double CameraPlaces::Judge(const Vector3& place, const std::vector<Passing>& riders) const
{
    double sum = 0;
    for (const Passing& rider : riders)
    {
        const Vector3 way = place - rider.place;
        const double distance = Vec3Length(way), front = Dot(way, rider.ahead) / distance;
        const double turn = rider.speed * std::sqrt(std::max(1 - front * front, 0.0)) / distance;
        if (!Sees(place, rider.place) || IsFenced(place, rider.place))
        {
            sum -= 2; // a shot in which something hides the rider is spoilt
            continue;
        }
        const Vector3 wheels = rider.place - Vector3{0, 0.8f, 0};
        const double shown = Sees(place, wheels) && !IsBehindGround(place, wheels) ? 1 : 0.5;
        sum += shown + 0.25 * front - 0.4 * std::max(turn - 0.9, 0.0) - 0.004 * std::max(distance - 60, 0.0);
    }
    return sum / double(riders.size());
}

/// Whether a cut to this place shows whoever rides there then, on whatever line.
bool CameraPlaces::ShowsArrivals(const Vector3& place, const Stretch& stretch) const
{
    for (const double ahead : {0, 4, 8})
        for (const double aside : {-2, 0, 2})
        {
            const double along = stretch.from + ahead;
            const Vector3 rider = course.Place(along, line.At(along).right + aside) + Vector3{0, 0.9f, 0};
            if (!Sees(place, rider) || IsFenced(place, rider))
                return false;
        }
    return true;
}

struct CameraPlaces::Post
{
    Vector3 place;
    Side side = Side::Left;
    double height = 0;
};

CameraPlaces::Post CameraPlaces::FindPost(const Stretch& stretch, const std::vector<Passing>& riders,
                                          std::span<const double> heights, const Post& last) const
{
    Post best;
    double bestValue = -1e9;
    for (const Side side : {Side::Left, Side::Right})
        for (const double part : {0.45, 0.6, 0.7, 0.8, 0.9})
            for (const double before : {1.6, 0.2}) // the barrier, and the fence behind it
                for (const double height : heights)
                {
                    const double along = stretch.At(part);
                    // A man needs room in front of the barrier; otherwise the camera hangs on an arm over the fence.
                    constexpr double room = 4, arm = 4;
                    if (before > 1 ? land.roadside.At(along, side).barrier < room : height < arm)
                        continue;
                    const double out = land.roadside.BarrierFromCentre(along, side) - before;
                    const Post post{land.Ground(along, int(side) * out) + Vector3{0, float(height), 0}, side,
                                    height};
                    // Riders go on in the same direction across the picture, and no two shots look alike.
                    const double value = Judge(post.place, riders) + (side == last.side ? 0.08 : 0) +
                                         (height != last.height ? 0.06 : 0) -
                                         (ShowsArrivals(post.place, stretch) ? 0 : 0.3);
                    if (value > bestValue)
                    {
                        bestValue = value;
                        best = post;
                    }
                }
    return best;
}

ByteWriter CameraPlaces::MakeChain(FirstCamera first, double seconds, std::span<const double> heights,
                                   double halfHeight) const
{
    const std::vector<Stretch> stretches = CutLap(seconds);
    const bool hasStartShot = first == FirstCamera::FilmsStart;
    ByteWriter file;
    for (const size_t word : {stretches.size() + hasStartShot, size_t(0), size_t(0)})
        file.U32(uint32_t(word));
    const auto put = [&](const Post& post, const Stretch& stretch, double entry, uint32_t flags)
    {
        const std::vector<Passing> riders = RidersOn(stretch);
        const Vector3 look = riders[riders.size() / 2].place - post.place;
        const float distance = Vec3Length(look);
        file.U32(0);
        file.U32(flags | Follows | KeepsFraming | Shakes | (distance > 60 ? uint32_t(ShowsHaze) : 0));
        Put(file, post.place);
        Put(file, look * (1 / distance));
        Put(file, {0, 1, 0});
        file.Float(2 * std::atan(float(halfHeight) / distance));
        file.Float(distance);
        Put(file, course.Place(entry, 0));
        Put(file, course.Place(stretch.to, 0));
        Put(file, course.Place(stretch.to, 0));
        file.U32(0);
        file.U32(60); // thousandths of the way to the wanted view, each tick
        for (int index = 0; index < 4; ++index)
            file.U32(0);
    };
    Post post;
    for (const Stretch& stretch : stretches)
    {
        post = FindPost(stretch, RidersOn(stretch), heights, post);
        if (hasStartShot && &stretch == &stretches.front())
            put(post, stretch, StartLine(circuit, course) - gridFirst - gridGap * gridPlaces, KeepsSuccessor);
        put(post, stretch, stretch.from, 0);
    }
    return file;
}

// In the air

/// Behind the bikes and above them, with a free look at the road and up to the sky.
CameraPlaces::View CameraPlaces::ChooseAbove(double along, Side wanted) const
{
    View best;
    for (const double aside : {14.0, 7.0, 0.0, -14.0, -24.0})
        for (const double behind : {46.0, 30.0, 18.0})
            for (const double high : {15.0, 22.0, 32.0, 44.0})
            {
                const Vector3 place =
                    course.Place(along - behind, int(wanted) * aside) + Vector3{0, float(high), 0};
                const double score = 10 * Overlooks(place, along - 25, along + 45) +
                                     3 * Sees(place, place + Vector3{0, 300, 0}) -
                                     std::fabs(aside - 14) / 24 - std::fabs(behind - 46) / 30 -
                                     (high - 15) / 20;
                if (score > best.score)
                    best = {place, score};
            }
    return best;
}

/// Between houses it keeps to the streets; its points lie close together there, since it flies curves through them.
ByteWriter CameraPlaces::MakeFlight() const
{
    const int count = std::max(int(course.Length() / (circuit.city ? 30 : 160)), 4);
    ByteWriter file;
    for (const int word : {0, count, 0})
        file.U32(uint32_t(word));
    for (int i = 0; i < count; ++i)
    {
        const double along = course.Length() * i / count;
        const Vector3 look = course.Place(along, 0);
        const Vector3 place = circuit.city ? course.Place(along - 26, 0) + Vector3{0, 20, 0}
                                           : ChooseAbove(along, i % 2 ? Side::Left : Side::Right).place;
        file.U32(0);
        file.U32(0);
        Put(file, place);
        Put(file, Vec3Normalise(look - place));
        file.Float(std::atan(14 / Vec3Length(look - place)));
        file.Float(Vec3Length(look - place));
        file.Float(0.4f);
    }
    return file;
}

/// How free the picture is of things right in front of the camera, from 0 to 1.
double CameraPlaces::Openness(const Vector3& place, const Vector3& target) const
{
    constexpr float near = 30;
    const Vector3 ahead = Vec3Normalise(target - place), right = Vec3Normalise(Cross(ahead, {0, 1, 0}));
    int free = 0, all = 0;
    for (const float aside : {-0.5f, -0.25f, 0.0f, 0.25f, 0.5f})
        for (const float high : {-0.2f, 0.0f, 0.2f})
        {
            free += Sees(place, place + (ahead + right * aside + Vector3{0, high, 0}) * near);
            ++all;
        }
    return double(free) / all;
}

ByteWriter CameraPlaces::MakeShots() const
{
    constexpr int count = 6;
    ByteWriter file;
    for (const int word : {0, 0, count})
        file.U32(uint32_t(word));
    for (int i = 0; i < count; ++i)
    {
        const double along = course.Length() * (i + 0.5) / count;
        View best;
        const Vector3 target = course.Place(along + 90, 0);
        for (const double aside : {18.0, 9.0, 0.0, -9.0, -18.0})
            for (const double high : {9.0, 13.0, 18.0})
            {
                const Vector3 place =
                    course.Place(along, (i % 2 ? -1 : 1) * aside) + Vector3{0, float(high), 0};
                const double score = 10 * Overlooks(place, along + 20, along + 130) +
                                     10 * Openness(place, target) - std::fabs(aside - 18) / 30 -
                                     (high - 9) / 10;
                if (score > best.score)
                    best = {place, score};
            }
        Put(file, best.place);
        Put(file, Vec3Normalise(target - best.place));
        Put(file, {0, 1, 0});
        file.Float(0.9f);
    }
    return file;
}
