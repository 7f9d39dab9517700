#pragma once
// Outlines: straight lines and cubic curves, and what they cover.

#include <cmath>
#include <vector>

struct Point
{
    double x = 0, y = 0;

    constexpr Point operator+(const Point& p) const { return {x + p.x, y + p.y}; }
    constexpr Point operator-(const Point& p) const { return {x - p.x, y - p.y}; }
    constexpr Point operator*(double s) const { return {x * s, y * s}; }
    constexpr bool operator==(const Point&) const = default;
};
inline double Length(const Point& p)
{
    return std::hypot(p.x, p.y);
}

/// x' = a x + c y + e, y' = b x + d y + f
struct Matrix
{
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    constexpr Point operator*(const Point& p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
    /// The right one comes first.
    constexpr Matrix operator*(const Matrix& m) const
    {
        return {a * m.a + c * m.b, b * m.a + d * m.b,     a * m.c + c * m.d,
                b * m.c + d * m.d, a * m.e + c * m.f + e, b * m.e + d * m.f + f};
    }
    constexpr double Determinant() const { return a * d - b * c; }
    /// How much longer lines get, on the whole.
    double Scale() const { return std::sqrt(std::fabs(Determinant())); }
    Matrix Inverse() const;
};
constexpr Matrix Translation(double x, double y)
{
    return {1, 0, 0, 1, x, y};
}
constexpr Matrix Scaling(double x, double y)
{
    return {x, 0, 0, y, 0, 0};
}

struct Box
{
    Point min{1e30, 1e30}, max{-1e30, -1e30};

    void Add(const Point& p);
    bool IsEmpty() const { return min.x >= max.x || min.y >= max.y; }
    double Width() const { return max.x - min.x; }
    double Height() const { return max.y - min.y; }
};

struct Polyline
{
    std::vector<Point> points;
    bool closed = false;
};

class Path
{
public:
    void MoveTo(const Point& p) { contours.push_back({{p}, {}, false}); }
    void LineTo(const Point& p);
    void CurveTo(const Point& control1, const Point& control2, const Point& p);
    void Close();

    bool IsEmpty() const { return contours.empty(); }
    Point End() const;
    void Append(const Path& other, const Matrix& matrix);
    Box Bounds() const;

    /// As straight pieces that stray from the curves by no more than `tolerance`.
    std::vector<Polyline> Flatten(double tolerance) const;

private:
    /// Three points for each piece: two controls and the end.
    /// Straight pieces have their controls on the ends.
    struct Contour
    {
        std::vector<Point> points;
        std::vector<bool> straight;
        bool closed;
    };
    std::vector<Contour> contours;
};

enum class LineJoin
{
    Miter,
    Round,
    Bevel
};
enum class LineCap
{
    Butt,
    Round,
    Square
};
struct StrokeStyle
{
    double width = 1;
    LineJoin join = LineJoin::Miter;
    LineCap cap = LineCap::Butt;
    double miterLimit = 4;
    std::vector<double> dashes; ///< lengths on and off in turn
    double dashOffset = 0;
};

/// The area of a pen's line, as convex pieces that all turn the same way.
std::vector<Polyline> StrokeLines(const std::vector<Polyline>& lines, const StrokeStyle& style,
                                  double tolerance);

/// How much of each pixel lies inside an outline, within a rectangle of pixels.
struct Coverage
{
    int left = 0, top = 0, width = 0, height = 0;
    std::vector<float> values; ///< 0 to 1, row by row
};

/// Exact areas. `matrix` leads to pixels; nothing outside the picture is kept.
Coverage Cover(const std::vector<Polyline>& outline, const Matrix& matrix, bool evenOdd, int pictureWidth,
               int pictureHeight);
