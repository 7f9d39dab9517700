#include "Land.h"

#include "common/Noise.h"

#include <algorithm>
#include <cmath>

const float railTexels[RailCount] = {0.5f,   13.5f,  37.5f,  51.5f,  55.5f,  59.5f,  60.5f,
                                     62.5f,  63.5f,  69.5f,  186.5f, 192.5f, 193.5f, 195.5f,
                                     196.5f, 200.5f, 204.5f, 218.5f, 242.5f, 255.5f};

constexpr double kerbRise = 0.22, kerbTop = 0.95, band = 2.9;
constexpr double sectorLength = 128;

/// Metres from a line of points, above 0 on its left.
static double DistanceFrom(const std::vector<MapPoint>& line, const MapPoint& place)
{
    double least = 1e9, side = 1;
    for (size_t i = 0; i + 1 < line.size(); ++i)
    {
        const MapPoint way = line[i + 1] - line[i], to = place - line[i];
        const double squared = way.east * way.east + way.north * way.north;
        const double t = std::clamp((to.east * way.east + to.north * way.north) / squared, 0.0, 1.0);
        const double distance = std::hypot(to.east - way.east * t, to.north - way.north * t);
        if (distance < least)
        {
            least = distance;
            side = way.east * to.north - way.north * to.east;
        }
    }
    return std::copysign(least, side);
}

Land::Land(const Circuit& circuit, const Course& course, const Roadside& roadside)
    : course(course), roadside(roadside), circuit(circuit)
{
    sectorCount = std::max(int(std::lround(course.Length() / sectorLength)), 1);
    start = StartLine(circuit, course);
    // As many rows as keep the road's edge round within 3 centimetres, and one where paint begins or ends.
    for (int sector = 0; sector < sectorCount; ++sector)
    {
        firstRow.push_back(int(rows.size()));
        const double begin = sector * SectorLength(), end = begin + SectorLength();
        for (double along = begin; along < end - 1;)
        {
            rows.push_back(along);
            const double bend =
                std::max(std::fabs(course.At(along).bend), std::fabs(course.At(along + 5).bend));
            const double step = std::clamp(std::sqrt(8 * 0.03 / std::max(bend, 1e-4)), 2.2, 6.0);
            const double left = end - along;
            double next = along + (left < 1.6 * step ? left : step);
            for (const double edge : {start - gridFirst - gridGap * gridPlaces, start - 0.3, start + 1.2})
                if (const double at = std::fmod(edge + course.Length(), course.Length());
                    along < at - 0.05 && next > at + 0.05)
                    next = at;
            along = next;
        }
    }
    firstRow.push_back(int(rows.size()));
    if (!circuit.coast.empty())
        landSide = DistanceFrom(circuit.coast, {0, 0}) < 0 ? -1 : 1;
}

double Land::Sand(const Vector3& place) const
{
    const double inland = FromSea(place);
    if (circuit.city || inland > 140)
        return circuit.city;
    const double patches =
        30 * Noise(place.x / 14.0, place.z / 14.0, 11) + 18 * Noise(place.x / 5.0, place.z / 5.0, 12);
    return 1 - SmoothStep(24, 46, inland + patches);
}

double StartLine(const Circuit& circuit, const Course& course)
{
    for (const Thing& thing : circuit.things)
        if (thing.kind == "start")
            return course.Along(thing, thing.from);
    return 0;
}

int Land::SectorOf(double along) const
{
    return std::clamp(int(std::fmod(along + course.Length(), course.Length()) / SectorLength()), 0,
                      sectorCount - 1);
}

// Heights

double Land::FromSea(const Vector3& place) const
{
    if (circuit.coast.empty())
        return 1000;
    const double ragged = circuit.city ? 0 : 7 * Noise(place.x / 60.0, place.z / 60.0, 5);
    return landSide * DistanceFrom(circuit.coast, {-place.x, place.z}) + ragged;
}

double Land::NaturalHeight(const Vector3& place) const
{
    const double inland = FromSea(place);
    if (circuit.city)
        return circuit.ground;
    double height = circuit.ground + 1.6 * Noise(place.x / 190.0, place.z / 190.0, 1) +
                    6 * SmoothStep(150, 600, inland) * (0.5 + Noise(place.x / 330.0, place.z / 330.0, 2));
    for (const Hill& hill : circuit.hills)
    {
        const double distance =
            std::hypot(-place.x - hill.place.east, place.z - hill.place.north) / hill.radius;
        height += hill.height * (1 - SmoothStep(0, 1, distance));
    }
    return height;
}

/// How high the land may be this close to the sea: floor, beach, and the slope of the dunes.
static double CoastHeight(const Vector3& place, double inland)
{
    if (inland < 0)
        return std::max(inland * 0.09, -5.0);
    const double dune = 1.5 * SmoothStep(14, 30, inland) * Noise(place.x / 22.0, place.z / 22.0, 3);
    return 0.055 * inland + 7 * SmoothStep(10, 44, inland) + dune + 40 * SmoothStep(50, 160, inland) +
           90 * SmoothStep(250, 700, inland);
}

/// A mean height of the road for any place, nearby pieces counting most.
double Land::RoadHeight(const Vector3& place) const
{
    double sum = 0, weights = 0;
    for (int i = 0; i < course.Count(); i += 4)
    {
        const double x = course[i].place.x - place.x, z = course[i].place.z - place.z,
                     squared = x * x + z * z + 25;
        const double weight = 1 / (squared * squared);
        sum += weight * course[i].place.y;
        weights += weight;
    }
    return sum / weights;
}

/// Earth that was heaped up behind the barriers, for those who watch, and against the noise.
double Land::BankHeight(const Course::Nearest& road, double beside) const
{
    const Side side = road.right < 0 ? Side::Left : Side::Right;
    const Margin margin = roadside.At(road.along, side);
    const double beyond = beside - margin.barrier;
    if (beyond < 1.5 || beyond > 60 || margin.pits > 0)
        return 0;
    double high = 1.3 + 1.4 * Noise(road.along / 70, int(side) * 7.5, 4);
    for (const Thing& thing : circuit.things)
        if (thing.kind == "bank" && thing.side == side && road.along > course.Along(thing, thing.from) &&
            road.along < course.Along(thing, thing.to))
            high = thing.Number("high", 3);
    return std::max(high, 0.0) * SmoothStep(2, 11, beyond) * (1 - SmoothStep(20, 60, beyond));
}

double Land::Height(const Vector3& place) const
{
    const Course::Nearest road = course.Find(place);
    const double beside = road.distance - course.At(road.along).width / 2, inland = FromSea(place);
    const double shaped = SmoothStep(14, 90, beside);
    double height = NaturalHeight(place);
    if (shaped < 1)
        height = RoadHeight(place) + (height - RoadHeight(place)) * shaped;
    if (circuit.city)
        return inland < 0 ? -5 : height;
    height += BankHeight(road, beside) * SmoothStep(60, 110, inland);
    return std::min(height, CoastHeight(place, inland));
}

int Land::Field(const Vector3& place) const
{
    const double x = place.x * 0.94 + place.z * 0.34 + 14 * Noise(place.x / 90.0, place.z / 90.0, 15),
                 z = place.z * 0.94 - place.x * 0.34;
    const int column = int(std::floor(x / 118)), row = int(std::floor(z / 84 + 0.5 * (column & 1)));
    return column * 1000 + row;
}

Tint Land::Colour(const Vector3& place, const Course::Nearest& road) const
{
    const float dry = 0.5f + 0.5f * Fractal(place.x / 130.0, place.z / 130.0, 3, 13),
                patch = Fractal(place.x / 17.0, place.z / 17.0, 3, 14);
    Tint meadow = Mix(Hex(0xE6F2D8), Hex(0xFFF0C0), std::clamp(dry * 1.3f - 0.25f, 0.0f, 1.0f)) *
                  (0.95f + 0.16f * patch);
    const double beside = road.distance - course.At(road.along).width / 2;
    if (beside > 34)
    {
        // Fields further off: each has its own crop.
        static constexpr Tint crops[] = {Hex(0xFFE9A6) * 1.25f, Hex(0xD0E6B4), Hex(0x9FBE84),
                                         Hex(0xFFEFC0) * 1.3f, Hex(0xE2EFD0)};
        return Mix(meadow, crops[int(Chance(Field(place), 0, 16) * 4.99f)],
                   0.9f * float(SmoothStep(50, 100, beside)));
    }
    const double stripe = std::sin(beside * 3.14159265 / 2.6);
    // Short grass gets brown where the ground is dry, and thin where feet and wheels go.
    const float worn = float(SmoothStep(0.05, 0.55, Fractal(place.x / 9.0, place.z / 9.0, 4, 17)));
    const Tint mown = Mix(Hex(0xE6F0D4), Hex(0xFFE9BC) * 1.08f, 0.75f * worn) * (1 + 0.08f * patch) *
                      float(1 + 0.07 * std::clamp(stripe * 4, -1.0, 1.0));
    return Mix(mown, meadow, float(SmoothStep(14, 34, beside)));
}

CrossSection Land::Cut(double along) const
{
    CrossSection cut;
    cut.along = along;
    const CoursePoint road = course.At(along);
    const double half = road.width / 2;
    for (const Side side : {Side::Left, Side::Right})
    {
        const Margin margin = roadside.At(along, side);
        const bool right = side == Side::Right;
        cut.kerb[right] = margin.kerb;
        cut.gravel[right] = margin.gravel - std::max(margin.paved, kerbFoot);
        cut.pits[right] = margin.pits;
        // Behind the wall of the pits the asphalt goes on: their lane lies where there is gravel elsewhere.
        const bool hasPits = margin.pits > 0;
        const double paved = std::max(margin.HasPitWall() ? Roadside::pitWall : margin.paved, kerbFoot),
                     gravel = std::max(hasPits ? margin.paved : margin.gravel, paved);
        const double beyond[] = {margin.border,
                                 std::max(margin.barrier, hasPits ? gravel : kerbFoot + 0.4),
                                 gravel,
                                 paved,
                                 std::min(band, paved),
                                 kerbFoot,
                                 kerbTop,
                                 kerbRise,
                                 0,
                                 -paint};
        const double raised[] = {0, 0, 0, 0, 0, 0, 0.062 * margin.kerb, 0.03 * margin.kerb, 0, 0};
        const Vector3 edge = course.Place(along, int(side) * half);
        Vector3 border = road.place + road.Right() * float(int(side) * (half + margin.border));
        border.y = float(Height(border));
        for (int i = 0; i <= LeftPaint; ++i)
        {
            const int rail = right ? RightBorder - i : i;
            cut.right[rail] = int(side) * (half + beyond[i]);
            cut.place[rail] = course.Place(along, cut.right[rail]);
            if (beyond[i] <= 0)
                continue;
            const double away =
                margin.pits > 0 ? SmoothStep(0.8, 1, beyond[i] / margin.border)
                                : SmoothStep(std::min(0.6 * margin.barrier, 12.0), margin.border, beyond[i]);
            cut.place[rail].y = float(edge.y + (border.y - edge.y) * away + raised[i]);
        }
    }
    return cut;
}

Vector3 Land::Ground(double along, double right) const
{
    const CrossSection cut = Cut(along);
    Vector3 place = course.At(along).place + course.At(along).Right() * float(right);
    if (right <= cut.right[LeftBorder] || right >= cut.right[RightBorder])
    {
        place.y = float(Height(place));
        return place;
    }
    place.y = cut.At(right).y;
    return place;
}

std::pair<int, float> CrossSection::Between(double beside) const
{
    int rail = 0;
    while (rail + 2 < RailCount && right[rail + 1] < beside)
        ++rail;
    const double width = right[rail + 1] - right[rail];
    return {rail, width > 1e-6 ? float((beside - right[rail]) / width) : 0};
}

Vector3 CrossSection::At(double beside) const
{
    const auto [rail, t] = Between(beside);
    return place[rail] + (place[rail + 1] - place[rail]) * t;
}

float CrossSection::LightTexel(double beside) const
{
    const auto [rail, t] = Between(beside);
    return railTexels[rail] + (railTexels[rail + 1] - railTexels[rail]) * t;
}

float Land::LightRow(double along, int sector) const
{
    const double part =
        std::remainder(along - (sector + 0.5) * SectorLength(), course.Length()) / SectorLength() + 0.5;
    return float((0.5 + std::clamp(part, 0.0, 1.0) * (lightMapSize - 1)) / lightMapSize);
}

void Land::Build(Scene& scene, std::vector<SurfaceTriangle>& surfaces) const
{
    BuildRoad(scene, surfaces);
    BuildLand(scene, surfaces);
}
