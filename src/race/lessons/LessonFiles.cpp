#include "race/lessons/LessonFiles.h"

#include "core/Cheats.h"
#include "physics/Body.h"
#include "physics/Instances.h"
#include "race/track/RecordFiles.h"
#include "race/track/TrackCursor.h"

std::vector<EventBox> ReadEventBoxes(Loader& loader)
{
    std::vector<EventBox> boxes;
    for (uint32_t left = loader.ReadU32(); left > 0; --left)
    {
        const uint32_t kind = loader.ReadU32();
        if (kind > uint32_t(EventBox::Kind::Fail))
            loader.Fail();
        if (loader.Error() != ChannelError::None || !boxes.emplace_back().Load(loader, EventBox::Kind(kind)))
            return {};
    }
    return boxes;
}

static void ReadObjects(const std::string& path)
{
    Loader loader(path);
    for (uint32_t types = loader.ReadU32(); types > 0 && LoadInstanceType(loader); --types)
        ;
}

/// Puts the point on the ground, facing along the road. On a reversed track it moves as far beyond the line as it was
/// before it, and to the other side.
static void PlacePoint(const Track& track, StartPoint& point)
{
    TrackCursor cursor;
    cursor.Locate(track, point.position);
    if (initCheats[Cheat::ReverseTrack])
    {
        point.position += cursor.direction * (2 * Dot(track.startLine - point.position, cursor.direction));
        cursor.Locate(track, point.position);
        point.position = cursor.PointAcross(-cursor.across);
    }
    point.direction = cursor.direction;
    point.position = track.Ground(point.position);
    point.up = {0, 1, 0};
}

static std::vector<StartPoint> ReadPoints(const Track& track, const std::string& path)
{
    std::vector<StartPoint> points = ReadRecordFile<StartPoint>(path);
    std::erase_if(points, [](const StartPoint& point) { return !IsSane(point.position); });
    for (StartPoint& point : points)
        PlacePoint(track, point);
    return points;
}

GamelogicData::GamelogicData(const Track& track, const std::string& folderName)
{
    const std::string folder = "tracks/" + std::string(track.data.filename) + folderName;
    arrows = ReadRecordFile<RoadArrow>(folder + "/arrows");
    {
        Loader loader(folder + "/boxes");
        boxes = ReadEventBoxes(loader);
    }
    ReadObjects(folder + "/instances");
    startPoints = ReadPoints(track, folder + "/startpoints");
    endPoints = ReadPoints(track, folder + "/endpoints");

    for (EventBox& box : boxes)
        if (box.kind == EventBox::Kind::Arrow)
            for (const RoadArrow& arrow : arrows)
                if (!box.arrow && arrow.id == box.arrowId)
                    box.arrow = &arrow;
}
