#include "SolidPicture.h"

#include "common/MeshModel.h"
#include "common/TextureWriter.h"

#include <algorithm>
#include <array>
#include <bit>
#include <numbers>
#include <numeric>

// All lengths are fractions of the drawing's height.
constexpr double thickness = 0.07;   ///< of the first shape, from its middle
constexpr double protrusion = 0.003; ///< each further shape; high sides would hide letters seen at an angle
constexpr double edge = 0.03;        ///< radius of the rounded edges
constexpr int edgeSteps = 3;
constexpr float sharpCorner = 0.7f; ///< radians between two faces that do not flow into each other

using Contour = std::vector<Point>;

static double Area(const Contour& contour)
{
    double sum = 0;
    for (size_t i = 0; i < contour.size(); ++i)
    {
        const Point &p = contour[i], &q = contour[(i + 1) % contour.size()];
        sum += p.x * q.y - q.x * p.y;
    }
    return sum / 2;
}

static double Turn(const Point& a, const Point& b, const Point& c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

static bool Contains(const Contour& contour, const Point& p)
{
    bool inside = false;
    for (size_t i = 0, k = contour.size() - 1; i < contour.size(); k = i++)
    {
        const Point &a = contour[i], &b = contour[k];
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside;
}

/// Moves every side towards the left of its direction, which is inwards for an outer contour and outwards for a hole.
static Contour Inset(const Contour& contour, double distance)
{
    Contour moved;
    const size_t count = contour.size();
    for (size_t i = 0; i < count; ++i)
    {
        const Point &a = contour[(i + count - 1) % count], &b = contour[i], &c = contour[(i + 1) % count];
        const Point in = (b - a) * (1 / Length(b - a)), out = (c - b) * (1 / Length(c - b));
        const Point n1{-in.y, in.x}, n2{-out.y, out.x};
        const double spread = std::max(1 + n1.x * n2.x + n1.y * n2.y, 0.3); // very sharp corners stay near
        moved.push_back(b + (n1 + n2) * (distance / spread));
    }
    return moved;
}

namespace
{
/// An outline with its holes; the outer contour turns one way and the holes the other.
struct Region
{
    Contour outer;
    std::vector<Contour> holes;
};
}

static std::vector<Region> FindRegions(const std::vector<Polyline>& outline)
{
    std::vector<Contour> contours;
    for (const Polyline& line : outline)
    {
        Contour contour;
        for (const Point& p : line.points)
            if (contour.empty() || Length(p - contour.back()) > 1e-6)
                contour.push_back(p);
        while (contour.size() > 1 && Length(contour.front() - contour.back()) <= 1e-6)
            contour.pop_back();
        if (contour.size() > 2)
            contours.push_back(std::move(contour));
    }
    // The larger ones hold the smaller ones.
    std::sort(contours.begin(), contours.end(),
              [](const Contour& a, const Contour& b) { return std::fabs(Area(a)) > std::fabs(Area(b)); });
    std::vector<Region> regions;
    for (Contour& contour : contours)
    {
        const auto around = std::find_if(regions.begin(), regions.end(),
                                         [&](const Region& r) { return Contains(r.outer, contour[0]); });
        if ((Area(contour) > 0) != (around == regions.end()))
            std::reverse(contour.begin(), contour.end());
        if (around == regions.end())
            regions.push_back({std::move(contour), {}});
        else
            around->holes.push_back(std::move(contour));
    }
    return regions;
}

/// One contour that enters each hole and leaves it again by the same cut.
static Contour CutOpen(const Region& region)
{
    Contour contour = region.outer;
    std::vector<Contour> holes = region.holes;
    const auto rightmost = [](const Contour& hole)
    {
        return std::max_element(hole.begin(), hole.end(),
                                [](const Point& a, const Point& b) { return a.x < b.x; });
    };
    std::sort(holes.begin(), holes.end(),
              [&](const Contour& a, const Contour& b) { return rightmost(a)->x > rightmost(b)->x; });
    for (Contour& hole : holes)
    {
        std::rotate(hole.begin(), hole.begin() + (rightmost(hole) - hole.cbegin()), hole.end());
        const Point from = hole[0];
        // The nearest corner that is seen from there without a side in between.
        const auto isSeen = [&](const Point& to)
        {
            for (size_t i = 0; i < contour.size(); ++i)
            {
                const Point &a = contour[i], &b = contour[(i + 1) % contour.size()];
                if (a == to || b == to)
                    continue;
                if (Turn(from, to, a) * Turn(from, to, b) < 0 && Turn(a, b, from) * Turn(a, b, to) < 0)
                    return false;
            }
            return true;
        };
        size_t best = 0;
        double bestDistance = 1e30;
        for (size_t i = 0; i < contour.size(); ++i)
            if (const double distance = Length(contour[i] - from);
                distance < bestDistance && isSeen(contour[i]))
            {
                best = i;
                bestDistance = distance;
            }
        hole.push_back(from);
        hole.push_back(contour[best]);
        contour.insert(contour.begin() + std::ptrdiff_t(best) + 1, hole.begin(), hole.end());
    }
    return contour;
}

/// Triangles by cutting off one corner after the other.
static std::vector<std::array<Point, 3>> Triangulate(const Region& region)
{
    const Contour contour = CutOpen(region);
    std::vector<size_t> left(contour.size());
    std::iota(left.begin(), left.end(), size_t{0});
    std::vector<std::array<Point, 3>> triangles;
    const auto isEar = [&](const Point& a, const Point& b, const Point& c)
    {
        if (Turn(a, b, c) <= 0)
            return false;
        for (const size_t i : left)
        {
            const Point& p = contour[i];
            if (p != a && p != b && p != c && Turn(a, b, p) >= 0 && Turn(b, c, p) >= 0 && Turn(c, a, p) >= 0)
                return false;
        }
        return true;
    };
    while (left.size() > 2)
    {
        size_t ear = 0;
        while (ear < left.size() && !isEar(contour[left[(ear + left.size() - 1) % left.size()]],
                                           contour[left[ear]], contour[left[(ear + 1) % left.size()]]))
            ++ear;
        ear = ear == left.size() ? 0 : ear; // only a corner without area is left
        triangles.push_back({contour[left[(ear + left.size() - 1) % left.size()]], contour[left[ear]],
                             contour[left[(ear + 1) % left.size()]]});
        left.erase(left.begin() + std::ptrdiff_t(ear));
    }
    return triangles;
}

namespace
{
class SolidMaker
{
public:
    SolidMaker(const Box& bounds, float width)
        : middle((bounds.min + bounds.max) * 0.5), height(bounds.Height()), scale(width / bounds.Width())
    {
    }
    /// `column` is the shape's place in the texture, from 0 to 1.
    void Add(MeshPiece& faces, MeshPiece& walls, const Region& region, double depth, float column) const;

private:
    MeshVertex At(const Point& p, double z, float column) const;
    void AddWall(MeshPiece& piece, const Contour& contour, double depth, float column) const;

    Point middle;
    double height, scale;
};
}

MeshVertex SolidMaker::At(const Point& p, double z, float column) const
{
    MeshVertex vertex;
    vertex.position = {float((p.x - middle.x) * scale), float((middle.y - p.y) * scale),
                       float(z * height * scale)};
    vertex.texture[0] = {column, float(std::clamp((p.y - middle.y) / height + 0.5, 0.02, 0.98))};
    return vertex;
}

/// The sides: out over the rounded edge at the front, straight back and in again.
/// Corners go clockwise as seen from outside.
void SolidMaker::AddWall(MeshPiece& piece, const Contour& contour, double depth, float column) const
{
    std::vector<std::pair<Contour, double>> rings;
    for (int side = 1; side >= -1; side -= 2)
        for (int step = 0; step <= edgeSteps; ++step)
        {
            const double angle = std::numbers::pi / 2 * (side > 0 ? step : edgeSteps - step) / edgeSteps;
            rings.emplace_back(Inset(contour, edge * height * (1 - std::sin(angle))),
                               side * (depth - edge * (1 - std::cos(angle))));
        }
    for (size_t ring = 0; ring + 1 < rings.size(); ++ring)
        for (size_t i = 0; i < contour.size(); ++i)
        {
            const size_t next = (i + 1) % contour.size();
            const auto& [front, frontZ] = rings[ring];
            const auto& [back, backZ] = rings[ring + 1];
            piece.AddQuad(At(front[i], frontZ, column), At(back[i], backZ, column),
                          At(back[next], backZ, column), At(front[next], frontZ, column));
        }
}

void SolidMaker::Add(MeshPiece& faces, MeshPiece& walls, const Region& region, double depth,
                     float column) const
{
    AddWall(walls, region.outer, depth, column);
    Region face{Inset(region.outer, edge * height), {}};
    for (const Contour& hole : region.holes)
    {
        AddWall(walls, hole, depth, column);
        face.holes.push_back(Inset(hole, edge * height));
    }
    for (const auto& [a, b, c] : Triangulate(face))
        for (const float side : {1.0f, -1.0f})
        {
            MeshVertex corners[3] = {At(a, side * depth, column), At(b, side * depth, column),
                                     At(c, side * depth, column)};
            for (MeshVertex& corner : corners)
                corner.normal = {0, 0, side};
            faces.AddTriangle(corners[0], corners[1], corners[2]);
        }
}

/// A column for each shape, its colour a little darker towards the bottom.
static Image DrawColours(const std::vector<Drawing::Shape>& shapes, int columns)
{
    constexpr int columnWidth = 8, rows = 64;
    Image image(TEX_RGBA32);
    image.Create(columns * columnWidth, rows);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < image.Width(); ++x)
        {
            const Paint& p = shapes[std::min(size_t(x / columnWidth), shapes.size() - 1)].colour;
            const float light = 255 * (1 - 0.35f * float(y) / rows);
            image.SetPixel(x, y,
                           {uint8_t(p.red * light), uint8_t(p.green * light), uint8_t(p.blue * light), 255});
        }
    return image;
}

std::vector<std::byte> MakeSolid(const std::vector<Drawing::Shape>& shapes, float width)
{
    Box bounds;
    for (const Drawing::Shape& shape : shapes)
        for (const Polyline& line : shape.outline)
            for (const Point& p : line.points)
                bounds.Add(p);
    const int columns = int(std::bit_ceil(shapes.size()));

    MeshModel model;
    const int texture =
        model.AddTexture(MakeTextureFile(DrawColours(shapes, columns), {.flags = 0, .levels = 3}));
    const MeshMaterial material{.flags = MeshNormals, .layers = {{texture}}};
    MeshPiece& faces = model.AddPiece(material);
    MeshPiece& walls = model.AddPiece(material);
    const SolidMaker maker(bounds, width);
    for (size_t i = 0; i < shapes.size(); ++i)
        for (const Region& region : FindRegions(shapes[i].outline))
            maker.Add(faces, walls, region, thickness + protrusion * double(i),
                      (float(i) + 0.5f) / float(columns));
    walls.SmoothNormals(sharpCorner);
    return MakeMeshFile(model);
}
