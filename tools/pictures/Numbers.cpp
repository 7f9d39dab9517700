#include "Numbers.h"

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <cstring>
#include <numbers>
#include <stdexcept>

namespace
{
/// Takes numbers and letters off the front of a text.
class Scanner
{
public:
    explicit Scanner(const std::string& text) : text(text), at(text.c_str()) {}

    bool AtEnd()
    {
        while (*at && (std::isspace(uint8_t(*at)) || *at == ','))
            ++at;
        return !*at;
    }
    bool AtNumber() { return !AtEnd() && (std::isdigit(uint8_t(*at)) || std::strchr("+-.", *at)); }
    double Number()
    {
        char* end = nullptr;
        const double value = AtEnd() ? 0 : std::strtod(at, &end);
        if (!end || end == at)
            throw std::invalid_argument("a number is missing in \"" + text + "\"");
        at = end;
        return value;
    }
    /// Flags may follow each other with nothing between them.
    bool Flag()
    {
        if (AtEnd() || (*at != '0' && *at != '1'))
            throw std::invalid_argument("a flag of 0 or 1 is missing in \"" + text + "\"");
        return *at++ == '1';
    }
    char Letter() { return AtEnd() ? '\0' : *at++; }
    std::string Until(char end)
    {
        const char* const found = std::strchr(at, end);
        if (!found)
            throw std::invalid_argument("a '" + std::string(1, end) + "' is missing in \"" + text + "\"");
        std::string part(at, found);
        at = found + 1;
        return part;
    }

private:
    const std::string& text;
    const char* at;
};
}

std::vector<double> ReadNumbers(const std::string& text)
{
    std::vector<double> numbers;
    for (Scanner scanner(text); !scanner.AtEnd();)
        numbers.push_back(scanner.Number());
    return numbers;
}

double ReadLength(const std::string& text, double whole)
{
    char* end;
    const double value = std::strtod(text.c_str(), &end);
    const std::string unit = end;
    if (end == text.c_str() || (!unit.empty() && unit != "px" && unit != "%"))
        throw std::invalid_argument("\"" + text + "\" is no length");
    return unit == "%" ? value / 100 * whole : value;
}

Paint ReadColour(const std::string& text)
{
    std::string digits = text == "white" ? "#fff" : text == "black" ? "#000" : text;
    const bool isHex =
        digits.size() > 1 && digits[0] == '#' &&
        std::all_of(digits.begin() + 1, digits.end(), [](uint8_t c) { return std::isxdigit(c); });
    if (isHex && digits.size() == 4)
        digits = {'#', digits[1], digits[1], digits[2], digits[2], digits[3], digits[3]};
    if (!isHex || (digits.size() != 7 && digits.size() != 9))
        throw std::invalid_argument("\"" + text + "\" is no colour; write #rrggbb or var(--NAME)");
    const auto channel = [&](size_t i)
    { return i < digits.size() ? float(std::stoi(digits.substr(i, 2), nullptr, 16)) / 255 : 1; };
    return {channel(1), channel(3), channel(5), channel(7)};
}

/// An elliptic arc as cubic curves.
static void AddArc(Path& path, Point radii, double turn, bool large, bool clockwise, const Point& to)
{
    const Point from = path.End();
    if (from == to)
        return;
    if (radii.x == 0 || radii.y == 0)
        return path.LineTo(to);

    // On a circle of radius 1 the centre lies in the middle of the chord or beside it.
    radii = {std::fabs(radii.x), std::fabs(radii.y)};
    const double c = std::cos(turn), s = std::sin(turn);
    Matrix circle = Matrix{c, s, -s, c, 0, 0} * Scaling(radii.x, radii.y);
    Point a = circle.Inverse() * from, b = circle.Inverse() * to;
    const double half = Length(b - a) / 2;
    if (half > 1)
    {
        circle = circle * Scaling(half, half);
        a = a * (1 / half);
        b = b * (1 / half);
    }
    const double away = std::sqrt(std::max(1 / std::pow(Length(b - a) / 2, 2) - 1, 0.0));
    const Point along = (b - a) * 0.5, side = Point{-along.y, along.x} * (large == clockwise ? -away : away);
    const Point centre = (a + b) * 0.5 + side;

    const double start = std::atan2(a.y - centre.y, a.x - centre.x);
    double sweep = std::atan2(b.y - centre.y, b.x - centre.x) - start;
    if (clockwise && sweep < 0)
        sweep += 2 * std::numbers::pi;
    if (!clockwise && sweep > 0)
        sweep -= 2 * std::numbers::pi;
    const int pieces = int(std::ceil(std::fabs(sweep) / (std::numbers::pi / 2) - 1e-6));
    const double step = sweep / pieces, handle = 4 / 3.0 * std::tan(step / 4);
    for (int i = 0; i < pieces; ++i)
    {
        const double angle = start + step * i, next = angle + step;
        const Point p{std::cos(angle), std::sin(angle)}, q{std::cos(next), std::sin(next)};
        path.CurveTo(circle * (centre + p + Point{-p.y, p.x} * handle),
                     circle * (centre + q - Point{-q.y, q.x} * handle),
                     i + 1 == pieces ? to : circle * (centre + q));
    }
}

Path ReadPath(const std::string& text)
{
    Path path;
    Point control; // of the last curve, which a smooth one mirrors
    char command = 0, before = 0;
    for (Scanner scanner(text); !scanner.AtEnd();)
    {
        if (!scanner.AtNumber())
            command = scanner.Letter();
        else if (!command)
            throw std::invalid_argument("a path begins with M");
        const char kind = char(std::toupper(command));
        const Point here = path.End(), origin = std::islower(uint8_t(command)) ? here : Point{};
        const auto point = [&]
        {
            const double x = scanner.Number();
            return origin + Point{x, scanner.Number()};
        };
        if (path.IsEmpty() && kind != 'M')
            throw std::invalid_argument("a path begins with M");
        // After a closed contour the next one starts where that did.
        if (before == 'Z' && kind != 'M' && kind != 'Z')
            path.MoveTo(here);

        const bool smooth = (kind == 'S' && (before == 'C' || before == 'S')) ||
                            (kind == 'T' && (before == 'Q' || before == 'T'));
        const Point mirrored = smooth ? here * 2 - control : here;
        const auto quadratic = [&](const Point& c, const Point& end)
        {
            path.CurveTo(here + (c - here) * (2 / 3.0), end + (c - end) * (2 / 3.0), end);
            control = c;
        };
        switch (kind)
        {
        case 'M':
            path.MoveTo(point());
            command = command == 'm' ? 'l' : 'L';
            break;
        case 'L':
            path.LineTo(point());
            break;
        case 'H':
            path.LineTo({origin.x + scanner.Number(), here.y});
            break;
        case 'V':
            path.LineTo({here.x, origin.y + scanner.Number()});
            break;
        case 'C':
        case 'S':
        {
            const Point first = kind == 'C' ? point() : mirrored;
            control = point();
            path.CurveTo(first, control, point());
            break;
        }
        case 'Q':
        {
            const Point c = point();
            quadratic(c, point());
            break;
        }
        case 'T':
            quadratic(mirrored, point());
            break;
        case 'A':
        {
            const double x = scanner.Number(), y = scanner.Number(), degrees = scanner.Number();
            const bool large = scanner.Flag(), clockwise = scanner.Flag();
            AddArc(path, {x, y}, degrees * std::numbers::pi / 180, large, clockwise, point());
            break;
        }
        case 'Z':
            path.Close();
            break;
        default:
            throw std::invalid_argument("a path has no command '" + std::string(1, command) + "'");
        }
        before = kind;
    }
    return path;
}

Matrix ReadTransform(const std::string& text)
{
    Matrix matrix;
    for (Scanner scanner(text); !scanner.AtEnd();)
    {
        const std::string name = scanner.Until('(');
        const std::vector<double> n = ReadNumbers(scanner.Until(')'));
        const auto number = [&](size_t i, double otherwise) { return i < n.size() ? n[i] : otherwise; };
        const double angle = number(0, 0) * std::numbers::pi / 180;
        if (name == "translate")
            matrix = matrix * Translation(number(0, 0), number(1, 0));
        else if (name == "scale")
            matrix = matrix * Scaling(number(0, 1), number(1, number(0, 1)));
        else if (name == "rotate")
            matrix = matrix * Translation(number(1, 0), number(2, 0)) *
                     Matrix{std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0} *
                     Translation(-number(1, 0), -number(2, 0));
        else if (name == "skewX")
            matrix = matrix * Matrix{1, 0, std::tan(angle), 1, 0, 0};
        else if (name == "skewY")
            matrix = matrix * Matrix{1, std::tan(angle), 0, 1, 0, 0};
        else if (name == "matrix" && n.size() == 6)
            matrix = matrix * Matrix{n[0], n[1], n[2], n[3], n[4], n[5]};
        else
            throw std::invalid_argument("\"" + text + "\" is no transform");
    }
    return matrix;
}
