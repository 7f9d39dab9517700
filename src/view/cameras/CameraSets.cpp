#include "view/cameras/CameraSets.h"

#include "core/Cheats.h"
#include "core/Heap.h"
#include "core/Log.h"
#include "files/Channels.h"
#include "race/track/TrackCursor.h"

#include <algorithm>

CameraSets* cameraSets;

/// Each kind of set has its count in a different word of the header.
template <class Record>
static std::vector<Record> ReadSet(const Track& track, const char* kind, int countWord)
{
    Loader loader(track.base + kind);
    uint32_t header[3];
    for (uint32_t& word : header)
        word = loader.ReadU32();
    const size_t whole = size_t(std::max(int(loader.BytesLeft()), 0)) / sizeof(Record);
    if (header[countWord] > whole)
        LogPrintf("%s%s ends too early\n", track.base.c_str(), kind);
    std::vector<Record> records(std::min<size_t>(header[countWord], whole));
    loader.Read(records.data(), records.size() * sizeof(Record));
    return records;
}

void LinkCameras(std::span<CameraNode> nodes, const Track& track, bool reversed)
{
    const size_t count = nodes.size();
    for (size_t i = 0; i < count; ++i)
    {
        if (nodes[i].Has(CameraNode::KeepsSuccessor))
            continue;
        // The first camera films the start only: after the last one comes the second.
        const size_t next = i + 1 == count                         ? std::min<size_t>(1, count - 1)
                            : nodes[i].Has(CameraNode::RunsOnRail) ? (i + 2) % count
                                                                   : i + 1;
        nodes[i].successor = nodes[next].entry;
    }
    if (reversed)
        for (CameraNode& node : nodes)
            std::swap(node.entry, node.successor);
    TrackCursor cursor;
    const auto locate = [&](const Vector3& point)
    {
        cursor.Locate(track, point, false);
        return cursor.place;
    };
    for (CameraNode& node : nodes)
    {
        node.focusPlace = locate(node.position + node.direction * node.focusDistance);
        node.entryPlace = locate(node.entry);
        node.successorPlace = locate(node.successor);
        node.exitPlace = locate(node.exit);
    }
}

void LoadCameraSets(const Track& track)
{
    cameraSets = NewInScope<CameraSets>();
    OnScopeEnd([](void*) { cameraSets = nullptr; }, nullptr);
    CameraSets& sets = *cameraSets;
    sets.trackside = ReadSet<CameraNode>(track, "trackcams", 0);
    sets.flight = ReadSet<FlightPoint>(track, "helicams", 1);
    sets.shots = ReadSet<FixedShot>(track, "orvelcams", 2);
    sets.tolm = ReadSet<CameraNode>(track, "tolmcams", 0);
    if (track.data.hasSkidCams)
        sets.skid = ReadSet<SkidCamera>(track, "skidcams", 1);
    if (sets.skid.size() != 4)
        sets.skid.clear();

    LinkCameras(sets.trackside, track, initCheats[Cheat::ReverseTrack]);
    LinkCameras(sets.tolm, track, initCheats[Cheat::ReverseTrack]);
    TrackCursor cursor;
    for (FlightPoint& point : sets.flight)
    {
        cursor.Locate(track, point.position + point.direction * point.lookDistance, false);
        point.lookPlace = cursor.place;
    }
}
