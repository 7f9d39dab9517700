#include "race/track/TrackCursor.h"

#include "files/AlignedStream.h"

#include <algorithm>

constexpr float farAway = 200; ///< metres from the last place; beyond it the whole lap is searched
constexpr int behind = 2, ahead = 3;

static float DistanceSquared(const Vector3& a, const Vector3& b)
{
    return Dot(a - b, a - b);
}

/// The nearest piece of road between two points; the same point twice: of the whole lap.
static bool FindSegment(const Track& track, const Vector3& position, int from, int to, TrackCursor& cursor)
{
    float nearest = -1;
    int i = from;
    do
    {
        const int next = track.PointAt(i + 1);
        const TrackSplinePoint &a = track.points[size_t(i)], &b = track.points[size_t(next)];
        const float passed = std::max(Dot(a.direction, position - a.position), 0.0f);
        const float left = std::max(Dot(b.direction, b.position - position), 0.0f);
        if (passed > 0)
        {
            const float t = passed / (passed + left);
            const float distance = DistanceSquared(position, a.position * (1 - t) + b.position * t);
            if (nearest < 0 || distance < nearest)
            {
                nearest = distance;
                cursor.point = i;
                cursor.fraction = t;
            }
        }
        i = next;
    } while (i != to);
    return nearest >= 0;
}

/// Works out what the road is like between two points.
static void Interpolate(const Track& track, TrackCursor& cursor)
{
    const TrackSplinePoint &a = track.points[size_t(cursor.point)],
                           &b = track.points[size_t(track.PointAt(cursor.point + 1))];
    const float t = cursor.fraction;
    const auto between = [t](const auto& from, const auto& to) { return from * (1 - t) + to * t; };
    cursor.position = between(a.position, b.position);
    cursor.direction = Vec3Normalise(between(a.direction, b.direction));
    cursor.leftEdge = between(a.leftEdge, b.leftEdge);
    cursor.rightEdge = between(a.rightEdge, b.rightEdge);
    cursor.linePosition = between(a.linePosition, b.linePosition);
    cursor.lineDirection = between(a.lineDirection, b.lineDirection);
    cursor.lineOffset = between(a.lineOffset, b.lineOffset);
    for (int i = 0; i < 5; ++i)
        cursor.sides[i] = between(float(a.sides[i]), float(b.sides[i]));
}

static Vector3 RightOf(const Vector3& direction)
{
    return {-direction.z, 0, direction.x};
}

static LapPlace PlaceOf(const Track& track, const TrackCursor& cursor)
{
    const float from = track.points[size_t(cursor.point)].lap;
    float to = track.points[size_t(track.PointAt(cursor.point + 1))].lap;
    if (from > to)
        to += 1;
    return LapPlace(int((from * (1 - cursor.fraction) + to * cursor.fraction) * 65536));
}

/// On a skid pan the road gives way to a circle about its centre.
static void LocateOnSkidpan(const Track& track, const Vector3& position, TrackCursor& cursor,
                            bool fromLastPlace)
{
    const Vector3& entrance = track.points[size_t(track.skidpanEntrance)].position;
    float w = Vec3Length(position - entrance) * 0.008f - 0.333f;
    const bool isFar = w > 1;
    if (!isFar)
        cursor.Locate(track, position, fromLastPlace);
    if (isFar || cursor.point < 0)
        cursor.point = track.skidpanEntrance;
    w = std::clamp(w, 0.0f, 1.0f);
    const float v = 1 - w;
    cursor.across *= v;
    cursor.position = cursor.position * v + track.skidpanCentre * w;
    cursor.direction = Vec3Normalise(cursor.direction) + Vec3Normalise(cursor.position - position) * w;
    cursor.leftEdge = cursor.leftEdge * v + 4 * w;
    cursor.rightEdge = cursor.rightEdge * v + 4 * w;
    for (int i = 0; i < 5; ++i)
        cursor.sides[i] = i < 2 ? cursor.sides[i] * v + 255 * w : 0;
    cursor.linePosition = cursor.position;
    cursor.lineOffset = 0;
    cursor.lineDirection = cursor.direction;
    cursor.inSkidpan = true;
}

bool TrackCursor::Locate(const Track& track, const Vector3& at, bool fromLastPlace, bool mayDrift,
                         bool* gainedLap)
{
    if (mayDrift && ContainsAny(track.skidpan, at))
    {
        LocateOnSkidpan(track, at, *this, fromLastPlace);
        return true;
    }
    inSkidpan = false;
    fromLastPlace = fromLastPlace && point >= 0;
    const bool searchesNearby =
        fromLastPlace && DistanceSquared(track.points[size_t(point)].position, at) <= farAway * farAway;
    fraction = 0;
    const int from = searchesNearby ? track.PointAt(point - behind) : 0;
    const int to = searchesNearby ? track.PointAt(point + ahead) : 0;
    if (!FindSegment(track, at, from, to, *this) && !FindSegment(track, at, 0, 0, *this))
        return false;
    if (DistanceSquared(track.points[size_t(point)].position, at) > farAway * farAway)
        fromLastPlace = false;

    Interpolate(track, *this);
    const float aside = Dot(at - position, Vec3Normalise(RightOf(direction)));
    if (aside >= 0)
        across = rightEdge > 0 ? aside / rightEdge : 1;
    else
        across = leftEdge < 0 ? -(aside / leftEdge) : -1;

    const LapPlace newPlace = PlaceOf(track, *this);
    if (fromLastPlace)
    {
        const LapPlace before = track.FromStart(place), now = track.FromStart(newPlace);
        if (before > 0xC000 && now < 0x4000)
        {
            ++lap;
            if (!searchesNearby && gainedLap)
                *gainedLap = true;
        }
        else if (before < 0x4000 && now > 0xC000)
            --lap;
    }
    highestLap = std::max(highestLap, lap);
    place = newPlace;
    return fromLastPlace;
}

Vector3 TrackCursor::PointAcross(float offset) const
{
    return position + RightOf(direction) * (offset >= 0 ? offset * rightEdge : -offset * leftEdge);
}

Vector3 TrackCursor::NearerEdge() const
{
    return position + RightOf(direction) * (across > 0 ? rightEdge : leftEdge);
}

float TrackCursor::LapsTo(const Track& track, LapPlace fromStart) const
{
    constexpr float lap = 65535; // not 65536: gaps between riders have always been shown this way
    const float way = float(fromStart) / lap - float(track.FromStart(place)) / lap;
    float shortest = way;
    for (const float other : {way + 1, way - 1})
        if (std::fabs(other) < std::fabs(shortest))
            shortest = other;
    return shortest;
}

float TrackCursor::SafeSpeedAhead(const Track& track) const
{
    float speed = 1000;
    for (int i = 2; i <= 24; ++i)
        speed = std::min(speed, 30 + 40 * (1 - std::min(1.0f, 7 * track.BendAt(point + i, 1))));
    return speed;
}

void TrackCursor::WriteReplay(AlignedStream& stream) const
{
    stream.Write(uint32_t(point));
    stream.Write(uint16_t(highestLap));
    stream.Write(uint16_t(lap));
}

bool TrackCursor::ReadReplay(AlignedStream& stream, const Track& track)
{
    const auto storedPoint = stream.Read<uint32_t>();
    highestLap = int16_t(stream.Read<uint16_t>());
    lap = int16_t(stream.Read<uint16_t>());
    if (stream.Overflowed() || storedPoint >= track.points.size())
        return false;
    point = int(storedPoint);
    return true;
}
