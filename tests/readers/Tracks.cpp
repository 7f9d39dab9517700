// What a race reads of a track, with each of its files damaged in turn.

#include "readers/Readers.h"

#include "TestFolder.h"
#include "common/ByteWriter.h"
#include "physics/CollisionFile.h"
#include "race/track/Track.h"
#include "race/track/TrackCursor.h"
#include "view/track/VisibleParts.h"

#include <cmath>
#include <map>
#include <random>

/// A flat round track of 100 points, with one of everything.
static std::map<std::string, ByteWriter> MakeRoundTrack()
{
    constexpr int points = 100;
    constexpr float radius = 80, turn = 2 * 3.14159265f / points;
    const auto put = [](ByteWriter& file, std::initializer_list<float> numbers)
    {
        for (const float number : numbers)
            file.Float(number);
    };
    const auto place = [&](int i) {
        return Vector3{radius * std::cos(turn * float(i)), 0, radius * std::sin(turn * float(i))};
    };
    std::map<std::string, ByteWriter> files;
    ByteWriter& spline = files["spline"];
    spline.Float(points * turn * radius);
    for (int i = 0; i < points; ++i)
    {
        const Vector3 at = place(i), ahead = Vec3Normalise(place(i + 1) - place(i - 1));
        put(spline, {at.x, at.y, at.z, ahead.x, ahead.y, ahead.z, -6, 6});
        put(spline, {at.x, at.y, at.z, ahead.x, ahead.y, ahead.z, 0, float(i) / points, 0});
        spline.U32(0);
        spline.U32(0);
    }
    for (const char* name : {"start", "pit_start", "pit_end"})
    {
        ByteWriter& file = files["points"];
        if (file.bytes.empty())
            file.U32(3);
        std::string text = name;
        text.resize(32);
        file.Put(std::as_bytes(std::span(text)));
        put(file, {radius, 0, 0});
    }
    for (const char* grid : {"start", "qualstart"})
    {
        files[grid].U32(1);
        put(files[grid], {place(-3).x, 0, place(-3).z, 0, 0, 1, 0, 1, 0});
    }
    for (const char* boxes : {"screens", "resets", "slow"})
    {
        files[boxes].U32(1);
        put(files[boxes], {0, 0, 0, 1, 0, 0, 0, 1, 0, 10, 10, 10});
    }
    files["slow"].U32(60);
    put(files["offset"], {0, 0, 0});
    put(files["sun"], {0.5f, -0.8f, 0.2f});
    for (const uint32_t number : {2u, 33u, 66u})
        files["spline_splits"].U32(number);
    for (const uint32_t number : {1u, 0u, 99u, 0u})
        files["map"].U32(number);
    files["spline_turns"].U32(1);
    files["spline_turns"].Put(std::as_bytes(std::span("Tour")));
    files["spline_turns"].U32(7);
    constexpr float far = 300;
    const SurfaceTriangle ground[] = {{{{-far, 0, -far}, {far, 0, far}, {far, 0, -far}}, 2, 0},
                                      {{{-far, 0, -far}, {-far, 0, far}, {far, 0, far}}, 2, 0}};
    files["collision"].Put(BuildCollisionFile(ground));
    return files;
}

class DamagedTracks : public TestFolder
{
protected:
    DamagedTracks() { data.filename = InternText("round"); }

    void Write(const std::string& kind, const std::vector<std::byte>& bytes)
    {
        TestFolder::Write("pcdata/tracks/round/round." + kind, bytes);
    }
    /// Loads the track and asks it what a race asks.
    void Ride()
    {
        readErrors = 0;
        const Track track(data);
        TrackCursor cursor;
        for (const float x : {80.0f, 79.0f, -80.0f, 500.0f, NAN})
        {
            cursor.Locate(track, {x, 0, 3});
            cursor.SafeSpeedAhead(track);
            track.FindSplit(cursor.point);
            ContainsAny(track.resets, {x, 0, 0});
        }
        for (const StartPoint& start : track.grid)
            track.Ground(start.position);
    }

    TrackData data;
};

TEST_F(DamagedTracks, AreNamedAndHarmNobody)
{
    const std::map<std::string, ByteWriter> files = MakeRoundTrack();
    for (const auto& [kind, file] : files)
        Write(kind, file.bytes);
    Ride();
    ASSERT_EQ(readErrors, 0) << lastErrorPath;

    std::mt19937 random(5);
    for (const auto& [kind, file] : files)
    {
        SCOPED_TRACE(kind);
        const std::vector<std::byte>& whole = file.bytes;
        for (const size_t length : {size_t(0), whole.size() / 2, whole.size() - 1})
        {
            Write(kind, {whole.begin(), whole.begin() + long(length)});
            Ride();
            // A road's file that is cut short counts as far as it goes.
            if (kind != "spline" || length == 0)
            {
                EXPECT_GT(readErrors, 0) << length << " bytes were enough";
            }
        }
        for (int i = 0; i < 60; ++i)
        {
            std::vector<std::byte> damaged = whole;
            for (int bits = 0; bits < 3; ++bits)
                damaged[random() % damaged.size()] ^= std::byte(1 << random() % 8);
            Write(kind, damaged);
            Ride();
        }
        Write(kind, whole);
    }
}

/// Two sectors of one cell each; from the box around the origin only the first is in sight.
static std::vector<std::byte> MakeVisibility()
{
    ByteWriter file;
    const auto tag = [&](const char* text) { file.Put(std::as_bytes(std::span(text, 4))); };
    const auto floats = [&](int count, float number)
    {
        while (count-- > 0)
            file.Float(number);
    };
    tag("ZIV");
    file.U32(262);
    floats(3, 0);
    tag("STO");
    floats(3, 16);
    file.U32(2);
    file.U32(2);
    for (const uint32_t bit : {0u, 1u})
    {
        tag("SNTO");
        file.U32(bit);
        file.U32(bit << 4); // the cells 0 0 0 and 1 0 0
        tag("ENTO");
    }
    tag("ETO");
    tag("SMBV");
    file.U32(1);
    tag("SBV");
    floats(3, 0);
    for (int i = 0; i < 9; ++i)
        file.Float(i % 4 == 0 ? 1 : 0);
    floats(3, 5);
    file.U32(1);
    file.U32(1);
    tag("EBV");
    tag("EMBV");
    return file.bytes;
}

static RegisterReader visibility{
    {"vizboxes", MakeVisibility,
     [](const std::string& path)
     {
         std::vector<MeshSector> sectors{{{1, 1, 1}, {15, 15, 15}}, {{17, 1, 1}, {31, 15, 15}}};
         const VisibleParts parts(path, sectors, {});
         parts.Hide(sectors, {0, 0, 0});
         return parts.IsThere();
     }}};

TEST_F(DamagedTracks, SectorsOutOfSightAreHidden)
{
    Write("vizboxes", MakeVisibility());
    const std::vector<MeshSector> all{
        {{1, 1, 1}, {15, 15, 15}}, {{17, 1, 1}, {31, 15, 15}}, {{-3000, 0, 0}, {3000, 9, 9}}};
    const VisibleParts parts("tracks/round/round.vizboxes", all, {});
    const auto levels = [&](const Vector3& eye)
    {
        std::vector<MeshSector> sectors = all;
        parts.Hide(sectors, eye);
        return std::vector{sectors[0].level, sectors[1].level, sectors[2].level};
    };
    EXPECT_EQ(levels({1, 2, 3}), (std::vector{0, -1, 0})) << "what is larger than any cell is always drawn";
    EXPECT_EQ(levels({1, 2, 7}), (std::vector{0, 0, 0})) << "outside every box everything is in sight";
}
