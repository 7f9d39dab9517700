// Links: common
// Makes the files of riding lessons and challenges:
//
//     lessons SOURCES DATA      NAME.lesson gives DATA/tracks/TRACK/tutorial/NAME/, NAME.challenge DATA/challenges/NAME/
//
// Places are metres along the road of the track that the first line names, whose files are already in DATA.
// assets/race/README.md explains the words.

#include "common/ByteWriter.h"
#include "common/Save.h"
#include "common/SourceLines.h"
#include "race/track/Track.h"

#include <algorithm>
#include <iostream>
#include <iterator>

namespace fs = std::filesystem;

/// The road as the game has it.
class Road
{
public:
    explicit Road(const fs::path& path)
    {
        std::ifstream file(path, std::ios::binary);
        file.read(reinterpret_cast<char*>(&length), sizeof length);
        for (TrackSplinePoint point; file.read(reinterpret_cast<char*>(&point), sizeof point);)
            points.push_back(point);
        if (points.empty())
            throw std::runtime_error(path.string() + ": can't be read");
    }
    const TrackSplinePoint& At(float along) const
    {
        const auto count = int(points.size());
        return points[size_t((int(std::lround(along / length * float(count))) % count + count) % count)];
    }
    Vector3 Place(float along, float right) const
    {
        const TrackSplinePoint& at = At(along);
        return at.position + Vector3{-at.direction.z, 0, at.direction.x} * right;
    }

private:
    float length = 0;
    std::vector<TrackSplinePoint> points;
};

static void Put(ByteWriter& file, const Vector3& v)
{
    for (const float value : {v.x, v.y, v.z})
        file.Float(value);
}
static void PutText(ByteWriter& file, const std::string& text)
{
    file.Put(std::as_bytes(std::span(text.c_str(), text.size() + 1)));
}

/// "from 400 to 415 wide 8 right 2": a piece of the road, its whole width and a little more unless it says otherwise.
struct Piece
{
    Piece(SourceLines& lines, const Road& road)
    {
        lines.Keyword("from");
        const float from = lines.Number("the beginning");
        lines.Keyword("to");
        const float to = lines.Number("the end");
        if (to <= from)
            lines.Fail("a box ends behind its beginning");
        const TrackSplinePoint& at = road.At((from + to) / 2);
        float right = 0, wide = at.rightEdge - at.leftEdge + 6;
        if (lines.Peek() == "wide")
            lines.Word(), wide = lines.Number("the width");
        if (lines.Peek() == "right")
            lines.Word(), right = lines.Number("the place across the road");
        centre = road.Place((from + to) / 2, right);
        axis = at.direction;
        extents = {wide, 6, to - from};
    }
    Vector3 centre, axis, extents;
};

// Lessons

class Lesson
{
public:
    Lesson(SourceLines& lines, const Road& road)
    {
        while (lines.NextLine())
            ReadStatement(lines, road, lines.Word());
        if (!hasFinish)
            lines.Fail("a lesson ends with \"finish\"");
    }

    void Write(const fs::path& folder) const
    {
        const auto write = [&](const char* name, int count, const ByteWriter& records)
        {
            ByteWriter file;
            file.U32(uint32_t(count));
            file.Put(records.bytes);
            Save(folder / name, file.bytes);
        };
        write("arrows", arrowCount, arrows);
        write("boxes", boxCount, boxes);
        write("startpoints", startCount, starts);
        write("endpoints", 0, {});
        write("instances", 0, {});
    }

private:
    enum Kind
    {
        Plain,
        Arrow,
        Jump,
        Brake,
        Message,
        Fail
    };

    void ReadStatement(SourceLines& lines, const Road& road, const std::string& word)
    {
        if (hasFinish)
            lines.Fail("\"finish\" must be the last line");
        if (word == "start")
        {
            lines.Keyword("at");
            const TrackSplinePoint& at = road.At(lines.Number("the place"));
            for (const Vector3& v : {at.linePosition, at.direction, Vector3{0, 1, 0}})
                Put(starts, v);
            ++startCount;
        }
        else if (word == "arrow")
            AddArrow(lines, road);
        else if (word == "message")
        {
            const std::string name = lines.Word();
            AddBox(Message, Piece(lines, road));
            PutText(boxes, name);
        }
        else if (word == "stop")
        {
            // Each one names the next; after the last there is none.
            ++stopCount;
            AddBox(Brake, Piece(lines, road), firstStop + stopCount, stopCount - 1,
                   firstStop + stopCount + 1);
        }
        else if (word == "fail")
            AddBox(Fail, Piece(lines, road));
        else if (word == "finish")
        {
            AddBox(Plain, Piece(lines, road));
            hasFinish = true;
        }
        else
            lines.Fail("a lesson has no \"" + word + "\"");
        lines.EndLine();
    }

    void AddArrow(SourceLines& lines, const Road& road)
    {
        static constexpr const char* pictures[] = {"left",      "right",      "slow-left", "slow-right",
                                                   "back-left", "back-right", "round",     "ahead",
                                                   "down",      "halt"};
        const std::string name = lines.Word();
        const auto picture = std::find(std::begin(pictures), std::end(pictures), name);
        if (picture == std::end(pictures))
            lines.Fail("there is no arrow \"" + name + "\"");
        ++arrowCount;
        const Piece piece(lines, road);
        Put(arrows, piece.centre);
        for (int i = 0; i < 6; ++i)
            arrows.Float(0);
        arrows.U32(uint32_t(arrowCount));
        AddBox(Arrow, piece);
        boxes.U32(uint32_t(picture - std::begin(pictures)));
        boxes.U32(uint32_t(arrowCount));
        boxes.U32(0);
    }

    void AddBox(Kind kind, const Piece& piece, int id = 0, int before = 0, int next = 0)
    {
        ++boxCount;
        for (const int number : {int(kind), id ? id : boxCount, before, next})
            boxes.U32(uint32_t(number));
        for (const Vector3& v : {piece.centre, piece.axis, Vector3{0, 1, 0}, piece.extents})
            Put(boxes, v);
    }

    static constexpr int firstStop = 1000;
    ByteWriter arrows, boxes, starts;
    int arrowCount = 0, boxCount = 0, startCount = 0, stopCount = 0;
    bool hasFinish = false;
};

// Challenges

/// "enter from 400 to 410 arrow down speed 60": the condition, the place, then names and values.
static void WriteChallenge(SourceLines& lines, const Road& road, const fs::path& folder)
{
    ByteWriter arrows, boxes;
    uint32_t arrowCount = 0, boxCount = 0;
    while (lines.NextLine())
    {
        PutText(boxes, lines.Word());
        const Piece piece(lines, road);
        std::vector<std::string> parameters;
        while (!lines.AtEnd())
        {
            parameters.push_back(lines.Word());
            if (lines.AtEnd())
                lines.Fail("\"" + parameters.back() + "\" has no value");
            parameters.push_back(lines.Word());
            if (parameters[parameters.size() - 2] != "arrow")
                continue;
            Put(arrows, piece.centre);
            PutText(arrows, parameters.back());
            arrows.U32(++arrowCount);
            parameters.back() = std::to_string(arrowCount);
        }
        boxes.U32(uint32_t(parameters.size() / 2));
        for (const std::string& text : parameters)
            PutText(boxes, text);
        for (const Vector3& v : {piece.centre, piece.extents * 0.5f, piece.axis})
            Put(boxes, v);
        boxes.U32(0);
        ++boxCount;
    }
    ByteWriter arrowFile, boxFile;
    arrowFile.U32(arrowCount);
    arrowFile.Put(arrows.bytes);
    for (const uint32_t number : {0u, 0u, boxCount})
        boxFile.U32(number);
    boxFile.Put(boxes.bytes);
    Save(folder / "arrows", arrowFile.bytes);
    Save(folder / "boxes", boxFile.bytes);
}

static void Make(const fs::path& source, const fs::path& data)
{
    SourceLines lines(source);
    lines.NextLine();
    lines.Keyword("track");
    const std::string track = lines.Word();
    lines.EndLine();
    const Road road(data / "tracks" / track / (track + ".spline"));
    if (source.extension() == ".lesson")
        Lesson(lines, road).Write(data / "tracks" / track / "tutorial" / source.stem());
    else
        WriteChallenge(lines, road, data / "challenges" / source.stem());
}

int main(int count, char** words)
{
    if (count != 3)
    {
        std::cerr << "usage: lessons SOURCES DATA\n";
        return 2;
    }
    try
    {
        for (const fs::directory_entry& source : fs::directory_iterator(words[1]))
            if (source.path().extension() == ".lesson" || source.path().extension() == ".challenge")
                Make(source.path(), words[2]);
    }
    catch (const std::exception& problem)
    {
        std::cerr << problem.what() << '\n';
        return 1;
    }
}
