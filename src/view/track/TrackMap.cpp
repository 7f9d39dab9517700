#include "view/track/TrackMap.h"

#include "files/Channels.h"
#include "race/track/Track.h"

#include <algorithm>
#include <cmath>
#include <span>

/// Centres the points on the middle of the whole road and measures it, in whole metres.
static TrackMap MakeMap(std::span<const TrackSplinePoint> road, std::span<const int> kept)
{
    TrackMap map;
    if (road.empty())
        return map;
    Vector3 low = road[0].position, high = low;
    for (const TrackSplinePoint& point : road)
        for (const int axis : {0, 2})
        {
            low[axis] = std::min(low[axis], point.position[axis]);
            high[axis] = std::max(high[axis], point.position[axis]);
        }
    const int left = int(low.x), right = int(high.x), top = int(low.z), bottom = int(high.z);
    const Point2 middle{float((left + right) / 2), float((top + bottom) / 2)};
    map.scale = 1 / float(std::max({right - left, bottom - top, 1}));
    for (const int i : kept)
    {
        const auto& [x, y, z] = road[size_t(i)].position;
        const Vector3& way = road[size_t(i)].direction;
        const float length = std::max(std::hypot(way.x, way.z), 1e-6f);
        map.points.push_back(Point2{x, z} - middle);
        map.normals.push_back({-way.z / length, way.x / length});
    }
    return map;
}

static float LongerSide(std::span<const TrackSplinePoint> road)
{
    const auto reach = [&](float Vector3::*axis)
    {
        const auto [low, high] = std::minmax_element(road.begin(), road.end(),
                                                     [&](const TrackSplinePoint& a, const TrackSplinePoint& b)
                                                     { return a.position.*axis < b.position.*axis; });
        return high->position.*axis - low->position.*axis;
    };
    return std::max(reach(&Vector3::x), reach(&Vector3::z));
}

static std::vector<TrackSplinePoint> ReadRoad(std::string_view trackFile)
{
    const std::string name(trackFile);
    Loader loader("(noassert)|tracks/" + name + "/" + name + ".spline");
    loader.ReadFloat(); // the road's length
    if (loader.Error() != ChannelError::None || loader.BytesLeft() < int(sizeof(TrackSplinePoint)))
        return {};
    std::vector<TrackSplinePoint> road(size_t(loader.BytesLeft()) / sizeof(TrackSplinePoint));
    loader.Read(road.data(), road.size() * sizeof(TrackSplinePoint));
    return road;
}

TrackMap BuildTrackMapMenu(std::string_view trackFile, float minimumCosine)
{
    const std::vector<TrackSplinePoint> road = ReadRoad(trackFile);
    if (road.empty())
        return {};
    const float longest = LongerSide(road) / 15;
    std::vector<int> kept{0};
    for (int i = 1; i < int(road.size()); ++i)
    {
        const TrackSplinePoint &last = road[size_t(kept.back())], &point = road[size_t(i)];
        const Vector3 way = point.position - last.position;
        if (point.direction.x * last.direction.x + point.direction.z * last.direction.z < minimumCosine ||
            std::hypot(way.x, way.z) >= longest)
            kept.push_back(i);
    }
    return MakeMap(road, kept);
}

TrackMap BuildTrackMapRace(const Track& track)
{
    std::vector<int> kept;
    for (int i = 0; i < int(track.points.size()); i += 4)
        kept.push_back(i);
    return MakeMap(track.points, kept);
}

std::vector<Point2> TrackMap::Line() const
{
    std::vector<Point2> line;
    for (const Point2& point : points)
        line.push_back(point * (2 * scale));
    return line;
}

void DrawTrackMap(const TrackMap& map, const TrackMapStyle& style)
{
    constexpr float edgeDistance = 0.0027f;
    const size_t count = map.points.size();
    if (count < 2)
        return;
    const auto place = [&](const Point2& p)
    {
        const float c = std::cos(style.angle), s = std::sin(style.angle);
        const Point2 turned{p.x * c - p.y * s, p.x * s + p.y * c};
        return Point2{style.mirrored ? -turned.x : turned.x, turned.y};
    };

    std::vector<Point2> inner, line, outer;
    const size_t end = size_t(style.end) % count;
    for (size_t i = size_t(style.start) % count; line.size() < MaxLinePoints; i = (i + 1) % count)
    {
        const Point2 point = style.centre + place(map.points[i]) * (map.scale * style.size);
        const Point2 aside = place(map.normals[i]) * edgeDistance;
        inner.push_back(point - aside);
        line.push_back(point);
        outer.push_back(point + aside);
        if (i == end && line.size() > 1)
            break;
    }
    const auto draw = [&](std::span<const Point2> points, float halfWidth, float soft, const Colour& colour)
    {
        Colour faded = colour;
        faded.alpha = 0;
        DrawOutlinedPolyline(points, {halfWidth, soft, colour, faded, faded}, !style.open);
    };
    draw(inner, 0.0005f, 0.003f, style.edge);
    draw(outer, 0.0005f, 0.003f, style.edge);
    draw(line, 0.0017f, 0.002f, style.line);
}
