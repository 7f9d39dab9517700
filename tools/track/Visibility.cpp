// What can be seen from where: boxes along the road, each with the sectors that a ray gets to from inside it.

#include "TrackFiles.h"

#include "common/ByteWriter.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float cell = 16; ///< metres, of the finest level
constexpr int levels = 9;

/// How the game finds a sector in the table again: the level and the cell of its bounds.
int CellKey(const MeshSector& box)
{
    const Vector3 size = box.maximum - box.minimum;
    for (int level = 0; level < levels; ++level)
    {
        const float wide = cell * float(1 << level);
        if (std::max({size.x, size.y, size.z}) > wide)
            continue;
        int key = level;
        for (int axis = 0; axis < 3; ++axis)
        {
            const float low = box.minimum[axis] / wide, first = std::floor(low);
            const bool next = first != std::floor(box.maximum[axis] / wide) && low - first > 0.5f;
            const int at = int(first) + next;
            if (std::abs(at) >= 256)
                return -1;
            key |= (std::abs(at) | (at < 0 ? 256 : 0)) << (4 + 9 * axis);
        }
        return key;
    }
    return -1;
}

struct ViewBox
{
    CoursePoint road;
    float halfWidth, halfLength;
    std::vector<uint32_t> mask;
};
}

/// Cameras stand up to here above the road; whoever is higher sees everything.
constexpr float lowest = -1.5f, highest = 5.5f;
constexpr size_t highestPlaces = 10; ///< of a sector; they come first

static std::vector<Vector3> EyesIn(const ViewBox& box, double middle, const Land& land)
{
    std::vector<Vector3> eyes;
    for (float along = -1; along < 1.01f; along += 0.05f)
        for (const float aside : {-0.9f, 0.0f, 0.9f})
            for (const float up : {1.2f, 5.0f})
                eyes.push_back(land.Ground(middle + along * box.halfLength, aside * box.halfWidth) +
                               Vector3{0, up, 0});
    return eyes;
}

/// Whether a sector is in sight. Its highest places, which are seen over everything else, are looked for from many eyes,
/// and the others from a few each, which are always different ones: so a gap between two houses counts, through which
/// little can be seen, and only from some metres of the road.
static bool SeesAny(const std::vector<Vector3>& eyes, const std::vector<Vector3>& places,
                    const RayCaster& rays)
{
    const size_t apart = std::clamp<size_t>(places.size() / 5, 7, eyes.size() / 2);
    for (size_t i = 0; i < places.size(); ++i)
    {
        const size_t step = i < highestPlaces ? 7 : apart;
        for (size_t k = i * 151 % step; k < eyes.size(); k += step)
        {
            const Vector3 way = places[i] - eyes[k];
            const float distance = Vec3Length(way);
            if (distance < 8 || rays.LightFrom(eyes[k], way * (1 / distance), distance - 1.5f) > 0)
                return true;
        }
    }
    return false;
}

void WriteVisibility(const std::filesystem::path& path, const Land& land, const RayCaster& rays,
                     const std::vector<MeshSector>& sectors, std::vector<std::vector<Vector3>> places)
{
    for (std::vector<Vector3>& sector : places)
    {
        const size_t count = std::min(highestPlaces, sector.size());
        std::ranges::partial_sort(sector, sector.begin() + std::ptrdiff_t(count), std::greater{},
                                  &Vector3::y);
    }
    std::vector<int> keys;
    for (const MeshSector& sector : sectors)
        if (const int key = CellKey(sector); key >= 0)
            keys.push_back(key);
    std::sort(keys.begin(), keys.end());
    keys.erase(std::unique(keys.begin(), keys.end()), keys.end());
    std::vector<int> bits; // by sector
    for (const MeshSector& sector : sectors)
    {
        const int key = CellKey(sector);
        bits.push_back(key < 0 ? -1 : int(std::lower_bound(keys.begin(), keys.end(), key) - keys.begin()));
    }

    const Course& course = land.course;
    constexpr double length = 48;
    const int count = int(course.Length() / length);
    std::vector<ViewBox> boxes(count);
    ForAll(count,
           [&](int i)
           {
               ViewBox& box = boxes[i];
               const double middle = course.Length() * (i + 0.5) / count;
               box.road = course.At(middle);
               box.halfLength = float(course.Length() / count / 2) + 6;
               box.halfWidth = float(box.road.width / 2) + 2;
               box.mask.assign(keys.size(), 0);
               const std::vector<Vector3> eyes = EyesIn(box, middle, land);
               const auto see = [&](int sector)
               {
                   if (course.Find((sectors[sector].minimum + sectors[sector].maximum) * 0.5f).distance <
                           20 &&
                       std::fabs(std::remainder(
                           course.Find((sectors[sector].minimum + sectors[sector].maximum) * 0.5f).along -
                               middle,
                           course.Length())) < 260)
                       return true; // never doubt what lies just ahead
                   return SeesAny(eyes, places[sector], rays);
               };
               for (size_t sector = 0; sector < sectors.size(); ++sector)
                   if (const int bit = bits[sector];
                       bit >= 0 && !(box.mask[bit / 32] >> (bit % 32) & 1) && see(int(sector)))
                       box.mask[bit / 32] |= 1u << (bit % 32);
           });

    ByteWriter file;
    const auto tag = [&](std::string text)
    {
        text.resize(4);
        file.Put(std::as_bytes(std::span(text)));
    };
    const auto put = [&](const Vector3& v)
    {
        for (int axis = 0; axis < 3; ++axis)
            file.Float(v[axis]);
    };
    tag("ZIV");
    file.U32(262);
    put({});
    tag("STO");
    put({cell, cell, cell});
    file.U32(levels - 1);
    file.U32(uint32_t(keys.size()));
    for (size_t i = 0; i < keys.size(); ++i)
    {
        tag("SNTO");
        file.U32(uint32_t(i));
        file.U32(uint32_t(keys[i]));
        tag("ENTO");
    }
    tag("ETO");
    tag("SMBV");
    file.U32(uint32_t(count));
    for (int i = 0; i < count; ++i)
    {
        const ViewBox& box = boxes[i];
        tag("SBV");
        put(box.road.place + Vector3{0, (lowest + highest) / 2, 0});
        put(box.road.Right());
        put({0, 1, 0});
        put(box.road.ahead);
        put({box.halfWidth, (highest - lowest) / 2, box.halfLength});
        // The reader wants a word for each sector, though the first few hold all the bits. What the neighbours see
        // counts as well: a gap between two houses may fall between the places that were looked from.
        file.U32(uint32_t(keys.size()));
        for (size_t word = 0; word < keys.size(); ++word)
            file.U32(box.mask[word] | boxes[(i + 1) % count].mask[word] |
                     boxes[(i + count - 1) % count].mask[word]);
        tag("EBV");
    }
    tag("EMBV");
    Save(path, file.bytes);
}
