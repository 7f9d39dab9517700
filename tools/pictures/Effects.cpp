#include "Effects.h"

#include "Numbers.h"

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <numeric>

namespace
{
/// What a step of a filter may read.
struct Step
{
    const XmlElement& element;
    const AttributeOf& attribute;
    const Matrix& matrix;
    std::function<const Canvas&(std::string_view which)> input;

    std::string Text(std::string_view name) const { return attribute(element, name); }
    std::vector<double> Numbers(std::string_view name) const { return ReadNumbers(Text(name)); }
    double Number(std::string_view name, double otherwise) const
    {
        const std::vector<double> all = Numbers(name);
        return all.empty() ? otherwise : all[0];
    }
};
}

// Blur

/// One pass of a mean over 2 radius + 1 pixels, with a radius that may lie between whole numbers.
static void BlurLine(std::vector<Paint>& line, std::vector<Paint>& result, double radius)
{
    const int count = int(line.size()), whole = int(radius);
    const float edge = float(radius - whole), scale = float(1 / (2 * radius + 1));
    // Beyond the picture its edge repeats.
    const auto at = [&](int i) { return line[size_t(std::clamp(i, 0, count - 1))]; };
    Paint sum;
    for (int i = -whole; i <= whole; ++i)
        sum = sum + at(i);
    for (int i = 0; i < count; ++i)
    {
        result[size_t(i)] = (sum + (at(i - whole - 1) + at(i + whole + 1)) * edge) * scale;
        sum = sum + at(i + whole + 1) + at(i - whole) * -1;
    }
    line.swap(result);
}

/// Three means in a row come close to a bell curve.
static void Blur(Canvas& canvas, double deviation, bool vertical)
{
    if (deviation <= 0)
        return;
    const double radius = (std::sqrt(4 * deviation * deviation + 1) - 1) / 2;
    const int count = vertical ? canvas.height : canvas.width,
              lines = vertical ? canvas.width : canvas.height;
    std::vector<Paint> line(static_cast<size_t>(count)), spare(line);
    for (int i = 0; i < lines; ++i)
    {
        const auto pixel = [&](int k) -> Paint& { return vertical ? canvas.At(i, k) : canvas.At(k, i); };
        for (int k = 0; k < count; ++k)
            line[size_t(k)] = pixel(k);
        for (int pass = 0; pass < 3; ++pass)
            BlurLine(line, spare, radius);
        for (int k = 0; k < count; ++k)
            pixel(k) = line[size_t(k)];
    }
}

static Canvas MakeBlur(const Step& step)
{
    const std::vector<double> deviation = step.Numbers("stdDeviation");
    if (deviation.empty())
        throw std::invalid_argument("feGaussianBlur needs a stdDeviation");
    Canvas canvas = step.input("in");
    const Matrix& m = step.matrix;
    Blur(canvas, deviation[0] * Length({m.a, m.b}), false);
    Blur(canvas, deviation.back() * Length({m.c, m.d}), true);
    return canvas;
}

// Noise, as the SVG recommendation defines it to the digit

namespace
{
class Turbulence
{
public:
    explicit Turbulence(long seed);
    /// `period` is the number of cells after which it repeats, 0 for none.
    double Noise(int channel, const Point& at, const Point& period) const;

private:
    static constexpr int Size = 256;
    std::array<int, 2 * Size + 2> lattice{};
    std::array<std::array<Point, 2 * Size + 2>, 4> gradient{};
};
}

Turbulence::Turbulence(long seed)
{
    constexpr long most = 2147483647;
    if (seed <= 0)
        seed = -(seed % (most - 1)) + 1;
    seed = std::min(seed, most - 1);
    const auto random = [&]
    {
        seed = 16807 * (seed % 127773) - 2836 * (seed / 127773);
        return seed = seed <= 0 ? seed + most : seed;
    };
    for (auto& channel : gradient)
        for (int i = 0; i < Size; ++i)
        {
            lattice[size_t(i)] = i;
            Point p;
            p.x = double(random() % (2 * Size) - Size) / Size;
            p.y = double(random() % (2 * Size) - Size) / Size;
            channel[size_t(i)] = p * (1 / Length(p));
        }
    for (int i = Size - 1; i > 0; --i)
        std::swap(lattice[size_t(i)], lattice[size_t(random() % Size)]);
    for (int i = 0; i < Size + 2; ++i)
    {
        lattice[size_t(Size + i)] = lattice[size_t(i)];
        for (auto& channel : gradient)
            channel[size_t(Size + i)] = channel[size_t(i)];
    }
}

double Turbulence::Noise(int channel, const Point& at, const Point& period) const
{
    constexpr int origin = 4096;
    const double x = at.x + origin, y = at.y + origin;
    const auto cell = [](int number, double count)
    { return (count > 0 && number >= origin + int(count) ? number - int(count) : number) & 255; };
    const int x0 = cell(int(x), period.x), x1 = cell(int(x) + 1, period.x);
    const int y0 = cell(int(y), period.y), y1 = cell(int(y) + 1, period.y);
    const double rx = x - int(x), ry = y - int(y);
    const int i = lattice[size_t(x0)], j = lattice[size_t(x1)];
    const auto corner = [&](int column, int row, double dx, double dy)
    {
        const Point& g = gradient[size_t(channel)][size_t(lattice[size_t(column + row)])];
        return dx * g.x + dy * g.y;
    };
    const auto ease = [](double t) { return t * t * (3 - 2 * t); };
    const double top = std::lerp(corner(i, y0, rx, ry), corner(j, y0, rx - 1, ry), ease(rx));
    const double bottom = std::lerp(corner(i, y1, rx, ry - 1), corner(j, y1, rx - 1, ry - 1), ease(rx));
    return std::lerp(top, bottom, ease(ry));
}

/// The part of the picture that a filter works on: where something is drawn, and a tenth more on each side.
static Box FilterRegion(const Canvas& source)
{
    Box box;
    for (int y = 0; y < source.height; ++y)
        for (int x = 0; x < source.width; ++x)
            if (source.At(x, y).alpha > 0)
            {
                box.Add({double(x), double(y)});
                box.Add({x + 1.0, y + 1.0});
            }
    if (box.IsEmpty())
        return {{0, 0}, {0, 0}};
    const Point margin{box.Width() / 10, box.Height() / 10};
    box.Add(box.min - margin);
    box.Add(box.max + margin);
    return {{std::max(std::floor(box.min.x), 0.0), std::max(std::floor(box.min.y), 0.0)},
            {std::min<double>(std::ceil(box.max.x), source.width),
             std::min<double>(std::ceil(box.max.y), source.height)}};
}

static Canvas MakeTurbulence(const Step& step)
{
    const std::vector<double> frequencies = step.Numbers("baseFrequency");
    if (frequencies.empty())
        throw std::invalid_argument("feTurbulence needs a baseFrequency");
    Point frequency{frequencies[0], frequencies.back()};
    const int octaves = int(step.Number("numOctaves", 1));
    const bool fractal = step.Text("type") == "fractalNoise";
    const Turbulence turbulence(long(step.Number("seed", 0)));
    const Matrix toUnits = step.matrix.Inverse();
    const Canvas& source = step.input("SourceGraphic");
    const Box region = FilterRegion(source);
    Canvas canvas(source.width, source.height);
    Point cells;
    if (step.Text("stitchTiles") == "stitch")
    {
        const Point size = toUnits * Point{double(canvas.width), double(canvas.height)} - toUnits * Point{};
        cells = {std::max(std::round(size.x * frequency.x), 1.0),
                 std::max(std::round(size.y * frequency.y), 1.0)};
        frequency = {cells.x / size.x, cells.y / size.y};
    }
    for (int y = int(region.min.y); y < int(region.max.y); ++y)
        for (int x = int(region.min.x); x < int(region.max.x); ++x)
        {
            const Point at = toUnits * Point{x + 0.5, y + 0.5};
            float channels[4];
            for (int channel = 0; channel < 4; ++channel)
            {
                Point place{at.x * frequency.x, at.y * frequency.y}, period = cells;
                double sum = 0, weight = 1;
                for (int octave = 0; octave < octaves; ++octave)
                {
                    const double noise = turbulence.Noise(channel, place, period);
                    sum += (fractal ? noise : std::fabs(noise)) * weight;
                    place = place * 2;
                    period = period * 2;
                    weight /= 2;
                }
                channels[channel] = float(std::clamp(fractal ? (sum + 1) / 2 : sum, 0.0, 1.0));
            }
            canvas.At(x, y) = Paint{channels[0], channels[1], channels[2], 1} * channels[3];
        }
    return canvas;
}

// Colours and layers

static Canvas MakeColourMatrix(const Step& step)
{
    const std::vector<double> m = step.Numbers("values");
    if (m.size() != 20)
        throw std::invalid_argument("feColorMatrix needs 20 values");
    Canvas canvas = step.input("in");
    for (Paint& p : canvas.pixels)
    {
        const double k = p.alpha > 0 ? 1 / p.alpha : 0;
        const double in[5] = {p.red * k, p.green * k, p.blue * k, p.alpha, 1};
        const auto channel = [&](size_t row)
        { return float(std::clamp(std::inner_product(in, in + 5, &m[row * 5], 0.0), 0.0, 1.0)); };
        p = Paint{channel(0), channel(1), channel(2), 1} * channel(3);
    }
    return canvas;
}

static Canvas MakeFlood(const Step& step)
{
    Paint paint = ReadColour(step.Text("flood-color"));
    paint.alpha *= float(step.Number("flood-opacity", 1));
    const Paint colour = Paint{paint.red, paint.green, paint.blue, 1} * paint.alpha;
    Canvas canvas = step.input("SourceGraphic");
    std::fill(canvas.pixels.begin(), canvas.pixels.end(), colour);
    return canvas;
}

static Canvas MakeOffset(const Step& step)
{
    const Matrix& m = step.matrix;
    const double dx = step.Number("dx", 0), dy = step.Number("dy", 0);
    const int right = int(std::lround(m.a * dx + m.c * dy)), down = int(std::lround(m.b * dx + m.d * dy));
    const Canvas& from = step.input("in");
    Canvas canvas(from.width, from.height);
    for (int y = std::max(down, 0); y < std::min(from.height, from.height + down); ++y)
        for (int x = std::max(right, 0); x < std::min(from.width, from.width + right); ++x)
            canvas.At(x, y) = from.At(x - right, y - down);
    return canvas;
}

static Canvas MakeComposite(const Step& step)
{
    const std::string how = step.Text("operator");
    Canvas canvas = step.input("in");
    const Canvas& below = step.input("in2");
    const double k[4] = {step.Number("k1", 0), step.Number("k2", 0), step.Number("k3", 0),
                         step.Number("k4", 0)};
    for (size_t i = 0; i < canvas.pixels.size(); ++i)
    {
        Paint& p = canvas.pixels[i];
        const Paint& q = below.pixels[i];
        const auto mix = [&](float a, float b)
        { return float(std::clamp(k[0] * a * b + k[1] * a + k[2] * b + k[3], 0.0, 1.0)); };
        if (how == "in")
            p = p * q.alpha;
        else if (how == "out")
            p = p * (1 - q.alpha);
        else if (how == "atop")
            p = p * q.alpha + q * (1 - p.alpha);
        else if (how == "arithmetic")
        {
            const float alpha = mix(p.alpha, q.alpha);
            p = {std::min(mix(p.red, q.red), alpha), std::min(mix(p.green, q.green), alpha),
                 std::min(mix(p.blue, q.blue), alpha), alpha};
        }
        else
            p = p + q * (1 - p.alpha);
    }
    return canvas;
}

static Canvas MakeMerge(const Step& step)
{
    Canvas canvas(step.input("SourceGraphic").width, step.input("SourceGraphic").height);
    for (const XmlElement& node : step.element.children)
        if (node.name == "feMergeNode")
            canvas.Draw(step.input(step.attribute(node, "in")), 1, BlendMode::Normal);
    return canvas;
}

Canvas ApplyFilter(const Canvas& source, const XmlElement& filter, const Matrix& matrix,
                   const AttributeOf& attribute)
{
    const std::map<std::string_view, Canvas (*)(const Step&)> makers = {
        {"feGaussianBlur", MakeBlur}, {"feTurbulence", MakeTurbulence}, {"feColorMatrix", MakeColourMatrix},
        {"feFlood", MakeFlood},       {"feOffset", MakeOffset},         {"feComposite", MakeComposite},
        {"feMerge", MakeMerge}};
    if (attribute(filter, "color-interpolation-filters") != "sRGB")
        throw std::invalid_argument(
            "a filter needs color-interpolation-filters=\"sRGB\"; there is no other here");

    std::deque<Canvas> made; // one by each step
    std::map<std::string, const Canvas*, std::less<>> results;
    Canvas alphaOnly(0, 0);
    for (const XmlElement& element : filter.children)
    {
        if (element.name.empty())
            continue;
        const auto maker = makers.find(element.name);
        if (maker == makers.end())
            throw std::invalid_argument("<" + element.name + "> is not known in filters here");
        // "in" and "in2" are attributes; other words name a picture themselves.
        const auto input = [&](std::string_view which) -> const Canvas&
        {
            const bool isAttribute = which == "in" || which == "in2";
            const std::string name = isAttribute ? attribute(element, which) : std::string(which);
            if (name == "SourceGraphic")
                return source;
            if (name == "SourceAlpha")
            {
                alphaOnly = source;
                for (Paint& p : alphaOnly.pixels)
                    p = {0, 0, 0, p.alpha};
                return alphaOnly;
            }
            if (name.empty())
                return made.empty() ? source : made.back();
            const auto found = results.find(name);
            if (found == results.end())
                throw std::invalid_argument("no step before this one has the result \"" + name + "\"");
            return *found->second;
        };
        made.push_back(maker->second({element, attribute, matrix, input}));
        if (const std::string name = attribute(element, "result"); !name.empty())
            results[name] = &made.back();
    }
    if (made.empty())
        return source;
    return std::move(made.back());
}
