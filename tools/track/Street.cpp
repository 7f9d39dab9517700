// What a street brings along when it becomes a race track: its paint, those who watch from the pavement, and the lit
// arrows and boards on the walls.

#include "RoadPaint.h"
#include "Scenery.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>

/// Lanes, crossings before the junctions, and arrows: what is left of a street's everyday paint.
void Scenery::BuildStreetPaint()
{
    RoadPaint paint(land, scene);
    const Course& course = land.course;
    const auto addStripe = [&](double from, double to, double left, double right)
    {
        paint.AddPatch("paint", {from, left}, {to, right}, {float(left / 2), float(-to / 2)},
                       {float(right / 2), float(-from / 2)}, Near | Middle);
    };
    for (size_t i = 0; i < circuit.pieces.size(); ++i)
    {
        const double begin = course.Begin(int(i)), length = course.PieceLength(int(i));
        if (circuit.pieces[i].turn != 0 || length < 60)
            continue;
        for (double at = 16; at < length - 20; at += 9)
            if (std::fabs(std::remainder(begin + at - land.start + 45, course.Length())) > 60)
                addStripe(begin + at, begin + at + 4, -0.08, 0.08);
        for (const double at : {3.0, length - 9})
            for (double right = -5.4; right < 5.4; right += 0.95)
                addStripe(begin + at, begin + at + 3.6, right, right + 0.48);
        if (length < 110)
            continue;
        // Straight on, in each of two lanes.
        for (const double lane : {-3.0, 3.0})
        {
            const double at = begin + length - 34;
            addStripe(at, at + 3.4, lane - 0.1, lane + 0.1);
            paint.AddTriangle("paint", {{{at + 3.4, lane - 0.5}, {at + 5.2, lane}, {at + 3.4, lane + 0.5}}},
                              Near | Middle);
        }
    }
}

/// Shines on its own, whatever the light.
static void MakeGlow(Shape& shape, size_t first, float strength)
{
    for (size_t i = first; i < shape.vertices.size(); ++i)
    {
        shape.vertices[i].glow = 1;
        shape.vertices[i].tint = shape.vertices[i].tint * strength;
    }
}

/// On the outer wall of a corner: they tell from far away which way it goes, and light the road.
void Scenery::BuildArrows()
{
    constexpr double gap = 5;
    for (size_t i = 0; i < circuit.pieces.size(); ++i)
    {
        const Piece& piece = circuit.pieces[i];
        if (piece.turn == 0 || piece.radius > 110)
            continue;
        const Side side = piece.turn > 0 ? Side::Left : Side::Right;
        const double begin = land.course.Begin(int(i)), end = begin + land.course.PieceLength(int(i)) * 0.85;
        int number = 0;
        for (double along = begin - 12; along < end; along += gap, ++number)
        {
            const Frame frame = Beside(along, side, land.roadside.At(along, side).barrier + 0.28);
            Shape& panel = scene.Add("plain", Layer::Opaque);
            panel.casts = false;
            panel.twoSided = true;
            const auto at = [&](float z, float y) { return frame.Place({0, y, z}); };
            AddFace(panel, at(-1.7f, 2.15f), at(1.7f, 2.15f), at(1.7f, 0.96f), at(-1.7f, 0.96f),
                    Hex(0x101218));
            const size_t first = panel.vertices.size();
            for (const float z : {-1.15f, -0.15f, 0.85f})
                for (const float up : {-1.0f, 1.0f})
                {
                    const auto inside = [&](float offset, float y) {
                        return frame.Place({-0.12f, y, offset});
                    };
                    AddFace(panel, inside(z - 0.45f, 1.555f + 0.46f * up),
                            inside(z - 0.05f, 1.555f + 0.46f * up), inside(z + 0.45f, 1.555f),
                            inside(z + 0.05f, 1.555f), number % 2 ? Hex(0xFFC23A) : Hex(0xFFF1D0));
                }
            MakeGlow(panel, first, 1.7f);
            if (number % 2)
                scene.lamps.push_back({frame.Place({-1.2f, 1.6f, 0}), {15, 11, 5}, 22});
        }
    }
}

/// Painted boards on a stretch of wall, equally long on both sides of a corner. Some stretches have none.
void Scenery::AddWallBoards(const std::vector<Frame>& way, Side side, double from)
{
    const int seed = int(from) * 2 + (side == Side::Left);
    if (Chance(seed, 1, 150) < 0.35f)
        return;
    Shape& boards = scene.Add("boards", Layer::Opaque);
    boards.casts = false;
    std::vector<float> joints{0}; // metres along the wall
    for (size_t i = 1; i < way.size(); ++i)
        joints.push_back(joints.back() + Vec3Length(way[i].origin - way[i - 1].origin));
    const int count = int(std::lround(joints.back() / 6.4f));
    const float length = joints.back() / float(count), gap = 0.1f;
    for (int board = 0; board < count; ++board)
        for (size_t i = 0; i + 1 < way.size(); ++i)
        {
            // A board bends with the wall.
            const float first = float(board) * length + gap, last = first + length - 2 * gap,
                        begin = std::max(first, joints[i]), end = std::min(last, joints[i + 1]);
            if (begin >= end)
                continue;
            // Letters run as one reads them from the road.
            const bool isRight = side == Side::Right;
            const float left = isRight ? end : begin, right = isRight ? begin : end;
            const auto at = [&](float along, float up)
            {
                const Vector3 place{0.07f * up - 0.03f, 0.18f + 0.72f * up, 0}; // the wall leans back
                const Vector3 joint = way[i].Place(place);
                return joint + (way[i + 1].Place(place) - joint) *
                                   ((along - joints[i]) / (joints[i + 1] - joints[i]));
            };
            const auto across = [&](float along)
            { return std::fabs(along - (isRight ? last : first)) / (last - first); };
            const float row = float(int(Chance(seed, 2 + board % 2, 150) * 7.99f));
            AddPicture(boards, at(left, 1), at(right, 1), at(right, 0), at(left, 0),
                       {across(left), (row + 0.02f) / 8}, {across(right), (row + 0.98f) / 8}, {}, 0.42f);
        }
}

/// They lean on the fence, stand in groups in front of the shops, or walk by.
void Scenery::BuildPavementCrowd()
{
    for (const Side side : {Side::Left, Side::Right})
        for (double along = 0; along < land.course.Length(); along += 1.15)
        {
            const int seed = int(along * 20) + int(side) * 7;
            const double crowd = Noise(along / 24, int(side) * 4.5, 151);
            const Margin margin = land.roadside.At(along, side);
            if (crowd < -0.12 || Chance(seed, 1, 151) < 0.35f || margin.pits > 0 ||
                Has("stand", side, along) || margin.border - margin.barrier < 4)
                continue;
            const Vector3 place =
                Beside(along, side, margin.barrier + 1.3 + 2.4 * Chance(seed, 2, 151)).origin;
            if (land.FromSea(place) > 4)
                AddPerson(place, Chance(seed, 3, 151) < 0.6f ? int(Chance(seed, 4, 151) * 3.99f)
                                                             : Guest + int(Chance(seed, 4, 151) * 3.99f));
        }
}

void Scenery::BuildStreet()
{
    BuildArrows();
    BuildPavementCrowd();
}
