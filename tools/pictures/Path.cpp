#include "Path.h"

#include <algorithm>
#include <numbers>

Matrix Matrix::Inverse() const
{
    const double k = 1 / Determinant();
    return {d * k, -b * k, -c * k, a * k, (c * f - d * e) * k, (b * e - a * f) * k};
}

void Box::Add(const Point& p)
{
    min = {std::min(min.x, p.x), std::min(min.y, p.y)};
    max = {std::max(max.x, p.x), std::max(max.y, p.y)};
}

// Path

void Path::LineTo(const Point& p)
{
    Contour& contour = contours.back();
    const Point from = contour.points.back();
    contour.points.insert(contour.points.end(), {from, p, p});
    contour.straight.push_back(true);
}

void Path::CurveTo(const Point& control1, const Point& control2, const Point& p)
{
    Contour& contour = contours.back();
    contour.points.insert(contour.points.end(), {control1, control2, p});
    contour.straight.push_back(false);
}

void Path::Close()
{
    if (!contours.empty())
        contours.back().closed = true;
}

Point Path::End() const
{
    if (contours.empty())
        return {};
    const Contour& last = contours.back();
    return last.closed ? last.points.front() : last.points.back();
}

void Path::Append(const Path& other, const Matrix& matrix)
{
    for (Contour contour : other.contours)
    {
        for (Point& p : contour.points)
            p = matrix * p;
        contours.push_back(std::move(contour));
    }
}

Box Path::Bounds() const
{
    Box box;
    for (const Polyline& line : Flatten(0.01))
        for (const Point& p : line.points)
            box.Add(p);
    return box;
}

std::vector<Polyline> Path::Flatten(double tolerance) const
{
    std::vector<Polyline> lines;
    for (const Contour& contour : contours)
    {
        Polyline line{{contour.points[0]}, contour.closed};
        for (size_t i = 0; i < contour.straight.size(); ++i)
        {
            const Point* const p = &contour.points[3 * i];
            if (contour.straight[i])
            {
                line.points.push_back(p[3]);
                continue;
            }
            // The second differences bound how far a curve strays from its chords.
            const double bend = std::max(Length(p[0] - p[1] * 2 + p[2]), Length(p[1] - p[2] * 2 + p[3]));
            const int steps = std::clamp(int(std::ceil(std::sqrt(0.75 * bend / tolerance))), 1, 500);
            for (int k = 1; k <= steps; ++k)
            {
                const double t = double(k) / steps, s = 1 - t;
                line.points.push_back(p[0] * (s * s * s) + p[1] * (3 * s * s * t) + p[2] * (3 * s * t * t) +
                                      p[3] * (t * t * t));
            }
        }
        lines.push_back(std::move(line));
    }
    return lines;
}

// Strokes

namespace
{
class Stroker
{
public:
    Stroker(const StrokeStyle& style, double tolerance) : style(style), half(style.width / 2)
    {
        const double step = 2 * std::acos(std::clamp(1 - tolerance / half, -1.0, 1.0));
        arcStep = std::clamp(step, 0.05, 1.0);
    }

    void Draw(const Polyline& line);
    std::vector<Polyline> pieces;

private:
    void AddPiece(std::vector<Point> points);
    void AddFan(const Point& centre, double from, double sweep);
    void AddJoin(const Point& at, const Point& before, const Point& after);
    void AddCap(const Point& at, const Point& outward);

    const StrokeStyle& style;
    double half;
    double arcStep;
};
}

void Stroker::AddPiece(std::vector<Point> points)
{
    double area = 0;
    for (size_t i = 0; i < points.size(); ++i)
    {
        const Point &p = points[i], &q = points[(i + 1) % points.size()];
        area += p.x * q.y - q.x * p.y;
    }
    if (area < 0)
        std::reverse(points.begin(), points.end());
    pieces.push_back({std::move(points), true});
}

void Stroker::AddFan(const Point& centre, double from, double sweep)
{
    const int steps = std::max(int(std::ceil(std::fabs(sweep) / arcStep)), 1);
    std::vector<Point> points{centre};
    for (int i = 0; i <= steps; ++i)
    {
        const double angle = from + sweep * i / steps;
        points.push_back(centre + Point{std::cos(angle), std::sin(angle)} * half);
    }
    AddPiece(std::move(points));
}

/// `before` and `after` are the unit directions of the two lines that meet.
void Stroker::AddJoin(const Point& at, const Point& before, const Point& after)
{
    const double cross = before.x * after.y - before.y * after.x;
    const double dot = before.x * after.x + before.y * after.y;
    if (std::fabs(cross) < 1e-9 && dot > 0)
        return;
    const double side = cross > 0 ? -1 : 1; // the outer one
    const Point n1 = Point{-before.y, before.x} * (side * half),
                n2 = Point{-after.y, after.x} * (side * half);
    if (style.join == LineJoin::Round)
    {
        AddFan(at, std::atan2(n1.y, n1.x), std::atan2(cross, dot));
        return;
    }
    std::vector<Point> points{at, at + n1, at + n2};
    const double halfCosine = std::sqrt(std::max((1 + dot) / 2, 0.0));
    if (style.join == LineJoin::Miter && halfCosine * style.miterLimit >= 1)
        points.insert(points.begin() + 2, at + (n1 + n2) * (1 / (1 + dot)));
    AddPiece(std::move(points));
}

void Stroker::AddCap(const Point& at, const Point& outward)
{
    const Point n = Point{-outward.y, outward.x} * half;
    if (style.cap == LineCap::Round)
        AddFan(at, std::atan2(-n.y, -n.x), std::numbers::pi);
    else if (style.cap == LineCap::Square)
        AddPiece({at + n, at + n + outward * half, at - n + outward * half, at - n});
}

void Stroker::Draw(const Polyline& line)
{
    std::vector<Point> points;
    for (const Point& p : line.points)
        if (points.empty() || Length(p - points.back()) > 1e-9)
            points.push_back(p);
    const bool closed = line.closed && points.size() > 1;
    if (closed && Length(points.front() - points.back()) > 1e-9)
        points.push_back(points.front());
    if (points.size() < 2)
    {
        if (!points.empty() && style.cap == LineCap::Round)
            AddFan(points[0], 0, 2 * std::numbers::pi);
        return;
    }

    std::vector<Point> directions;
    for (size_t i = 0; i + 1 < points.size(); ++i)
    {
        const Point along = points[i + 1] - points[i];
        directions.push_back(along * (1 / Length(along)));
        const Point n = Point{-directions[i].y, directions[i].x} * half;
        AddPiece({points[i] + n, points[i + 1] + n, points[i + 1] - n, points[i] - n});
        if (i > 0)
            AddJoin(points[i], directions[i - 1], directions[i]);
    }
    if (closed)
        AddJoin(points[0], directions.back(), directions[0]);
    else
    {
        AddCap(points[0], directions[0] * -1);
        AddCap(points.back(), directions.back());
    }
}

static std::vector<Polyline> CutDashes(const Polyline& line, const StrokeStyle& style)
{
    std::vector<Point> points = line.points;
    if (line.closed)
        points.push_back(points[0]);
    double period = 0;
    for (const double dash : style.dashes)
        period += dash;
    if (period <= 0)
        return {line};

    size_t dash = 0;
    double left = std::fmod(style.dashOffset, period);
    left = left < 0 ? left + period : left;
    while (left >= style.dashes[dash])
    {
        left -= style.dashes[dash];
        dash = (dash + 1) % style.dashes.size();
    }
    left = style.dashes[dash] - left;

    std::vector<Polyline> pieces;
    Polyline piece{{points[0]}, false};
    for (size_t i = 0; i + 1 < points.size(); ++i)
    {
        Point from = points[i];
        double length = Length(points[i + 1] - from);
        while (length > left)
        {
            from = from + (points[i + 1] - from) * (left / length);
            length -= left;
            piece.points.push_back(from);
            if (dash % 2 == 0)
                pieces.push_back(piece);
            piece.points = {from};
            dash = (dash + 1) % style.dashes.size();
            left = style.dashes[dash];
        }
        left -= length;
        piece.points.push_back(points[i + 1]);
    }
    if (dash % 2 == 0)
        pieces.push_back(piece);
    return pieces;
}

std::vector<Polyline> StrokeLines(const std::vector<Polyline>& lines, const StrokeStyle& style,
                                  double tolerance)
{
    Stroker stroker(style, tolerance);
    for (const Polyline& line : lines)
        if (style.dashes.empty())
            stroker.Draw(line);
        else
            for (const Polyline& dash : CutDashes(line, style))
                stroker.Draw(dash);
    return std::move(stroker.pieces);
}

// Coverage

/// Adds an edge's share: every pixel gets the change of the covered area against its left neighbour, so that
/// sums along the rows give the area.
static void AddEdge(Coverage& cover, Point from, Point to)
{
    if (from.y == to.y)
        return;
    for (const double side : {0.0, double(cover.width)})
        if ((from.x < side && to.x > side) || (from.x > side && to.x < side))
        {
            const Point crossing{side, from.y + (to.y - from.y) * (side - from.x) / (to.x - from.x)};
            AddEdge(cover, from, crossing);
            AddEdge(cover, crossing, to);
            return;
        }
    const double direction = from.y < to.y ? 1 : -1;
    if (direction < 0)
        std::swap(from, to);
    const double slope = (to.x - from.x) / (to.y - from.y);
    const int stride = cover.width + 2;
    const double right = cover.width;
    const int lastRow = std::min(int(std::ceil(to.y)), cover.height);
    for (int row = std::max(int(std::floor(from.y)), 0); row < lastRow; ++row)
    {
        const double y0 = std::max<double>(row, from.y), y1 = std::min<double>(row + 1, to.y);
        if (y1 <= y0)
            continue;
        float* const values = &cover.values[size_t(row) * stride];
        const double height = (y1 - y0) * direction;
        double x0 = std::clamp(from.x + (y0 - from.y) * slope, 0.0, right);
        double x1 = std::clamp(from.x + (y1 - from.y) * slope, 0.0, right);
        if (x0 > x1)
            std::swap(x0, x1);
        const int first = int(x0), last = int(x1);
        if (first == last)
        {
            const double middle = (x0 + x1) / 2 - first;
            values[first] += float(height * (1 - middle));
            values[first + 1] += float(height * middle);
            continue;
        }
        const double perColumn = height / (x1 - x0);
        double before = 0; // area of the columns so far
        double reached = 0;
        for (int column = first; column <= last; ++column)
        {
            const double a = std::max<double>(x0, column), b = std::min<double>(x1, column + 1);
            // Inside this column the edge gains (b - a) x perColumn of height;
            // what lies right of it is covered.
            const double gained = (b - a) * perColumn;
            const double area = reached + gained * (column + 1 - (a + b) / 2);
            values[column] += float(area - before);
            before = area;
            reached += gained;
        }
        values[last + 1] += float(height - before);
    }
}

Coverage Cover(const std::vector<Polyline>& outline, const Matrix& matrix, bool evenOdd, int pictureWidth,
               int pictureHeight)
{
    Box box;
    for (const Polyline& line : outline)
        for (const Point& p : line.points)
            box.Add(matrix * p);
    Coverage cover;
    if (box.IsEmpty())
        return cover;
    cover.left = int(std::floor(std::clamp<double>(box.min.x, 0, pictureWidth)));
    cover.top = int(std::floor(std::clamp<double>(box.min.y, 0, pictureHeight)));
    cover.width = int(std::ceil(std::clamp<double>(box.max.x, 0, pictureWidth))) - cover.left;
    cover.height = int(std::ceil(std::clamp<double>(box.max.y, 0, pictureHeight))) - cover.top;
    const int stride = cover.width + 2;
    cover.values.resize(size_t(stride) * cover.height);

    const Matrix local = Translation(-cover.left, -cover.top) * matrix;
    for (const Polyline& line : outline)
        for (size_t i = 0; i < line.points.size(); ++i)
            AddEdge(cover, local * line.points[i], local * line.points[(i + 1) % line.points.size()]);

    for (int y = 0; y < cover.height; ++y)
    {
        const float* const from = &cover.values[size_t(y) * stride];
        float* const to = &cover.values[size_t(y) * cover.width];
        float sum = 0;
        for (int x = 0; x < cover.width; ++x)
        {
            sum += from[x];
            const float turns = std::fabs(sum);
            to[x] = evenOdd ? 1 - std::fabs(1 - std::fmod(turns, 2.0f)) : std::min(turns, 1.0f);
        }
    }
    cover.values.resize(size_t(cover.width) * cover.height);
    return cover;
}
