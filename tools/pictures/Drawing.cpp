#include "Drawing.h"

#include "Effects.h"
#include "Numbers.h"
#include "Photo.h"
#include "Typeface.h"
#include "core/Strings.h"

#include <algorithm>
#include <set>

namespace fs = std::filesystem;

// Files

/// A file with the style sheets it names and the drawings it takes parts from.
class DrawingFile
{
public:
    DrawingFile(const fs::path& path, const fs::path& photoFolder);

    /// "#NAME" or "FILE.svg#NAME"; throws when there is no such element.
    std::pair<const DrawingFile*, const XmlElement*> Find(const std::string& link) const;
    /// A PNG file of the folder of photographs.
    const Canvas& GetPhoto(const std::string& link) const;
    void List(std::vector<fs::path>& files) const;

    fs::path path;
    XmlDocument document;
    StyleSheet style;

private:
    void CollectNames(const XmlElement& element);

    fs::path photoFolder;
    std::vector<fs::path> sheets;
    std::map<std::string, const XmlElement*, std::less<>> names;
    mutable std::map<std::string, std::unique_ptr<DrawingFile>, std::less<>> others;
    mutable std::map<fs::path, Canvas> photos;
};

DrawingFile::DrawingFile(const fs::path& path, const fs::path& photoFolder)
    : path(path), document(ReadXml(path)), photoFolder(photoFolder)
{
    for (const std::string& sheet : document.styleSheets)
    {
        sheets.push_back((path.parent_path() / sheet).lexically_normal());
        style.Read(sheets.back());
    }
    CollectNames(document.root);
}

void DrawingFile::CollectNames(const XmlElement& element)
{
    if (const std::string* const name = element.Find("id"))
        if (!names.try_emplace(*name, &element).second)
            throw SourceError(path, element.line, "the name \"" + *name + "\" is taken");
    for (const XmlElement& child : element.children)
        CollectNames(child);
}

std::pair<const DrawingFile*, const XmlElement*> DrawingFile::Find(const std::string& link) const
{
    const size_t hash = link.find('#');
    if (hash == std::string::npos)
        throw std::invalid_argument("\"" + link + "\" has no '#'");
    const DrawingFile* file = this;
    if (hash > 0)
    {
        std::unique_ptr<DrawingFile>& other = others[link.substr(0, hash)];
        if (!other)
            other = std::make_unique<DrawingFile>(
                (path.parent_path() / link.substr(0, hash)).lexically_normal(), photoFolder);
        file = other.get();
    }
    const auto found = file->names.find(link.substr(hash + 1));
    if (found == file->names.end())
        throw std::invalid_argument("nothing has the name \"" + link + "\"");
    return {file, found->second};
}

const Canvas& DrawingFile::GetPhoto(const std::string& link) const
{
    const fs::path file = photoFolder / link;
    const auto known = photos.find(file);
    return known != photos.end() ? known->second : photos.emplace(file, ReadPhoto(file)).first->second;
}

void DrawingFile::List(std::vector<fs::path>& files) const
{
    for (const auto& [photo, canvas] : photos)
        files.push_back(photo);
    files.push_back(path);
    files.insert(files.end(), sheets.begin(), sheets.end());
    for (const auto& [family, faces] : style.typefaces)
        files.insert(files.end(), faces.begin(), faces.end());
    for (const auto& [name, other] : others)
        other->List(files);
}

// Attributes

/// What an element's children take over from it.
constexpr std::string_view inheritedProperties =
    " fill fill-opacity fill-rule stroke stroke-width stroke-opacity stroke-linecap stroke-linejoin "
    "stroke-miterlimit stroke-dasharray stroke-dashoffset font-family font-size font-weight font-stretch "
    "letter-spacing text-anchor ";
constexpr std::string_view ownProperties =
    " opacity mix-blend-mode filter clip-path mask stop-color stop-opacity ";
constexpr std::string_view attributes =
    " id class style transform x y width height rx ry cx cy r x1 y1 x2 y2 points d href dx dy xmlns "
    "systemLanguage data-word ";

static bool Lists(std::string_view words, std::string_view word)
{
    return words.find(" " + std::string(word) + " ") != std::string_view::npos;
}

namespace
{
struct State
{
    const DrawingFile* file;
    Matrix matrix;
    std::string_view language;
    Properties inherited{};
    int depth = 0;          ///< of elements in elements
    Properties variables{}; ///< that a style around the element has set, as in style="--team: #c00"
};

/// An element with its properties put together.
struct Styled
{
    const XmlElement& element;
    State state;
    Properties own{};

    std::string Property(std::string_view name, const char* otherwise = "") const
    {
        const Properties& from = Lists(inheritedProperties, name) ? state.inherited : own;
        const auto found = from.find(name);
        return found == from.end() ? otherwise : found->second;
    }
    double Number(std::string_view name, double otherwise) const
    {
        const std::string text = Property(name);
        return text.empty() ? otherwise : ReadLength(text);
    }
};
}

static std::string FillInVariables(std::string text, const StyleSheet& style, const Properties& own)
{
    for (size_t start = text.find("var("); start != std::string::npos; start = text.find("var(", start))
    {
        const size_t end = std::min(text.find(')', start), text.size() - 1);
        const std::string name = text.substr(start + 4, end - start - 4);
        const auto around = own.find(name), common = style.variables.find(name);
        if (around == own.end() && common == style.variables.end())
            throw std::invalid_argument("no style sheet has the variable of " + text);
        const std::string& value = around != own.end() ? around->second : common->second;
        text.replace(start, end + 1 - start, value);
        start += value.size();
    }
    return text;
}

static std::string Attribute(const DrawingFile& file, const XmlElement& element, std::string_view name,
                             const Properties& variables = {})
{
    const std::string* const text = element.Find(name);
    return text ? FillInVariables(*text, file.style, variables) : "";
}

/// What drawing programs store for themselves, such as inkscape:label.
static bool IsPrivate(const std::string& name)
{
    return name.find(':') != std::string::npos || name.starts_with('-');
}

static Styled Style(const XmlElement& element, const State& parent)
{
    Styled styled{element, parent};
    const DrawingFile& file = *parent.file;
    const auto fill = [&](const std::string& value)
    { return FillInVariables(value, file.style, styled.state.variables); };
    const auto set = [&](const std::string& name, const std::string& value)
    {
        if (name.starts_with("--"))
            styled.state.variables[name] = fill(value);
        else if (Lists(inheritedProperties, name))
            styled.state.inherited[name] = fill(value);
        else if (Lists(ownProperties, name))
            styled.own[name] = fill(value);
        else if (!Lists(attributes, name) && !IsPrivate(name))
            throw std::invalid_argument("\"" + name + "\" is not known here");
    };
    for (const auto& [name, value] : element.attributes)
        set(name, value);
    if (const std::string* const classes = element.Find("class"))
    {
        const auto found = file.style.classes.find(*classes);
        if (found == file.style.classes.end())
            throw std::invalid_argument("no style sheet has the class \"" + *classes + "\"");
        for (const auto& [name, value] : found->second)
            set(name, value);
    }
    if (const std::string* const style = element.Find("style"))
        for (const auto& [name, value] : ReadProperties(*style, file.path, element.line))
            set(name, value);
    if (++styled.state.depth > 100)
        throw std::invalid_argument("it contains itself");
    styled.state.matrix = parent.matrix * ReadTransform(Attribute(file, element, "transform"));
    return styled;
}

static double GetLength(const Styled& styled, std::string_view name, double otherwise = 0)
{
    const std::string text = Attribute(*styled.state.file, styled.element, name);
    return text.empty() ? otherwise : ReadLength(text);
}

/// "url(#NAME)"
static std::string LinkOf(const std::string& text)
{
    return text.starts_with("url(") && text.ends_with(")") ? text.substr(4, text.size() - 5) : "";
}

// Shapes

static void AddEllipse(Path& path, const Point& centre, double rx, double ry)
{
    constexpr double handle = 0.5522847498;
    const auto at = [&](double x, double y) { return centre + Point{x * rx, y * ry}; };
    path.MoveTo(at(1, 0));
    path.CurveTo(at(1, handle), at(handle, 1), at(0, 1));
    path.CurveTo(at(-handle, 1), at(-1, handle), at(-1, 0));
    path.CurveTo(at(-1, -handle), at(-handle, -1), at(0, -1));
    path.CurveTo(at(handle, -1), at(1, -handle), at(1, 0));
    path.Close();
}

static void AddRectangle(Path& path, const Point& corner, const Point& size, double rx, double ry)
{
    rx = std::min(rx, size.x / 2);
    ry = std::min(ry, size.y / 2);
    if (rx <= 0 || ry <= 0)
    {
        path.MoveTo(corner);
        path.LineTo(corner + Point{size.x, 0});
        path.LineTo(corner + size);
        path.LineTo(corner + Point{0, size.y});
        path.Close();
        return;
    }
    constexpr double handle = 1 - 0.5522847498;
    // Once round from the top left: each corner from the edge that comes in to the one that goes out.
    const Point corners[4] = {corner + Point{size.x, 0}, corner + size, corner + Point{0, size.y}, corner};
    const Point in[4] = {{-rx, 0}, {0, -ry}, {rx, 0}, {0, ry}},
                out[4] = {{0, ry}, {-rx, 0}, {0, -ry}, {rx, 0}};
    path.MoveTo(corner + Point{rx, 0});
    for (int i = 0; i < 4; ++i)
    {
        path.LineTo(corners[i] + in[i]);
        path.CurveTo(corners[i] + in[i] * handle, corners[i] + out[i] * handle, corners[i] + out[i]);
    }
    path.Close();
}

static Path ShapeOf(const Styled& shape)
{
    const std::string& name = shape.element.name;
    const auto length = [&](std::string_view attribute, double otherwise = 0)
    { return GetLength(shape, attribute, otherwise); };
    Path path;
    if (name == "path")
        path = ReadPath(Attribute(*shape.state.file, shape.element, "d"));
    else if (name == "rect")
    {
        const double rx = length("rx", length("ry"));
        AddRectangle(path, {length("x"), length("y")}, {length("width"), length("height")}, rx,
                     length("ry", rx));
    }
    else if (name == "circle")
        AddEllipse(path, {length("cx"), length("cy")}, length("r"), length("r"));
    else if (name == "ellipse")
        AddEllipse(path, {length("cx"), length("cy")}, length("rx"), length("ry"));
    else if (name == "line")
    {
        path.MoveTo({length("x1"), length("y1")});
        path.LineTo({length("x2"), length("y2")});
    }
    else
    {
        const std::vector<double> points = ReadNumbers(Attribute(*shape.state.file, shape.element, "points"));
        for (size_t i = 0; i + 1 < points.size(); i += 2)
            i ? path.LineTo({points[i], points[i + 1]}) : path.MoveTo({points[i], points[i + 1]});
        if (name == "polygon")
            path.Close();
    }
    return path;
}

// Text

static const Typeface& FindTypeface(const Styled& text)
{
    const std::string family = text.Property("font-family");
    const auto files = text.state.file->style.typefaces.find(family);
    if (files == text.state.file->style.typefaces.end())
        throw std::invalid_argument("no style sheet has the typeface \"" + family + "\"");
    const TypefaceStyle style{text.Number("font-weight", 400),
                              ReadLength(text.Property("font-stretch", "100%"), 100)};
    static std::map<std::tuple<fs::path, double, double>, Typeface> open;
    return open.try_emplace({files->second[0], style.weight, style.width}, files->second, style)
        .first->second;
}

namespace
{
/// Letters of one look, with their places.
struct TextRun
{
    Styled look;
    Path path{};
};
struct TextLine
{
    std::vector<TextRun> runs;
    Point at;
    double start = 0; ///< where the anchored piece began
    size_t firstRun = 0;
};
}

static void AnchorText(TextLine& line, const std::string& anchor)
{
    const double length = line.at.x - line.start;
    const double shift = anchor == "middle" ? -length / 2 : anchor == "end" ? -length : 0;
    for (; line.firstRun < line.runs.size(); ++line.firstRun)
    {
        Path moved;
        moved.Append(line.runs[line.firstRun].path, Translation(shift, 0));
        line.runs[line.firstRun].path = std::move(moved);
    }
}

static std::string CollapseBlanks(const std::string& text)
{
    std::string result;
    for (const char c : text)
        if (!std::isspace(uint8_t(c)))
            result += c;
        else if (result.empty() || result.back() != ' ')
            result += ' ';
    return result;
}

/// In letters of size 1.
static double LengthOf(const std::string& text, const Typeface& typeface)
{
    double length = 0;
    for (const char* next = text.c_str(); *next;)
        length += typeface.GetLetter(char32_t(Utf8Next(next))).advance;
    return length;
}

static void AddText(TextLine& line, const Styled& look)
{
    const std::string anchor = look.Property("text-anchor");
    if (look.element.Find("x"))
    {
        AnchorText(line, anchor);
        line.at.x = line.start = GetLength(look, "x");
    }
    line.at.y = GetLength(look, "y", line.at.y);
    line.at = line.at + Point{GetLength(look, "dx"), GetLength(look, "dy")};

    const double size = look.Number("font-size", 16), spacing = look.Number("letter-spacing", 0);
    for (const XmlElement& child : look.element.children)
    {
        if (!child.name.empty())
        {
            if (child.name != "tspan")
                throw std::invalid_argument("a text holds <tspan> only, not <" + child.name + ">");
            AddText(line, Style(child, look.state));
            continue;
        }
        TextRun run{look};
        std::string text = CollapseBlanks(child.text);
        const Typeface& typeface = FindTypeface(look);
        double narrow = 1;
        if (const std::string* const word = look.element.Find("data-word"))
            if (const auto found = look.state.variables.find("--" + *word);
                found != look.state.variables.end())
            {
                narrow = std::min(
                    LengthOf(text, typeface) / std::max(LengthOf(found->second, typeface), 1e-6), 1.0);
                text = found->second;
            }
        for (const char* next = text.c_str(); *next;)
        {
            const auto code = char32_t(Utf8Next(next));
            const Typeface::Letter letter = typeface.GetLetter(code);
            run.path.Append(letter.outline, Translation(line.at.x, line.at.y) * Scaling(size * narrow, size));
            line.at.x += letter.advance * size * narrow + spacing;
        }
        line.runs.push_back(std::move(run));
    }
    if (look.element.name == "text")
        AnchorText(line, anchor);
}

// Painting

namespace
{
class Painter
{
public:
    /// With `shapes`, what would be filled is collected there instead.
    explicit Painter(Canvas& canvas, std::vector<Drawing::Shape>* shapes = nullptr, double tolerance = 0)
        : canvas(&canvas), shapes(shapes), shapeTolerance(tolerance)
    {
    }
    void DrawChildren(const XmlElement& element, const State& state);

private:
    void Draw(const XmlElement& element, const State& parent);
    void DrawPlain(const Styled& styled);
    void DrawUse(const Styled& use);
    void DrawSwitch(const Styled& choice);
    void DrawPhoto(const Styled& image);
    void DrawPath(const Path& path, const Styled& look);
    void Paint(const std::vector<Polyline>& outline, bool evenOdd, const Styled& look, std::string_view kind,
               const Box& bounds);
    PaintAt MakeGradient(const Styled& look, const std::string& link, const Box& bounds, float opacity) const;
    PaintAt MakePattern(const Styled& look, const std::string& link, float opacity) const;
    Canvas DrawLinked(const std::string& link, const Styled& styled, const char* kind) const;

    Canvas* canvas;
    std::vector<Drawing::Shape>* shapes;
    double shapeTolerance;
};
}

void Painter::DrawChildren(const XmlElement& element, const State& state)
{
    for (const XmlElement& child : element.children)
        if (!child.name.empty())
            Draw(child, state);
}

/// What an element makes on a layer of its own, for masks and the like.
Canvas Painter::DrawLinked(const std::string& link, const Styled& styled, const char* kind) const
{
    const auto [file, element] = styled.state.file->Find(link);
    if (element->name != kind)
        throw std::invalid_argument("\"" + link + "\" is no <" + kind + ">");
    Canvas layer(canvas->width, canvas->height);
    Painter(layer).DrawChildren(
        *element,
        {file, styled.state.matrix, styled.state.language, {}, styled.state.depth, styled.state.variables});
    return layer;
}

static Canvas Filtered(const Canvas& layer, const std::string& link, const State& state)
{
    const auto [file, filter] = state.file->Find(link);
    try
    {
        return ApplyFilter(layer, *filter, state.matrix,
                           [file = file](const XmlElement& step, std::string_view name)
                           { return Attribute(*file, step, name); });
    }
    catch (const std::logic_error& error)
    {
        throw SourceError(file->path, filter->line, error.what());
    }
}

void Painter::Draw(const XmlElement& element, const State& parent)
{
    static const std::set<std::string_view> notDrawn = {
        "defs",     "linearGradient", "radialGradient", "filter", "pattern",
        "clipPath", "mask",           "title",          "desc",   "metadata"};
    if (notDrawn.contains(element.name) || IsPrivate(element.name))
        return;
    try
    {
        const Styled styled = Style(element, parent);
        const std::string clip = LinkOf(styled.Property("clip-path")), mask = LinkOf(styled.Property("mask")),
                          filter = LinkOf(styled.Property("filter"));
        BlendMode mode = BlendMode::Normal;
        if (!FindBlendMode(styled.Property("mix-blend-mode", "normal"), mode))
            throw std::invalid_argument("there is no such mix-blend-mode here");
        const float opacity = float(styled.Number("opacity", 1));
        if (shapes ||
            (clip.empty() && mask.empty() && filter.empty() && mode == BlendMode::Normal && opacity == 1))
            return DrawPlain(styled);

        Canvas layer(canvas->width, canvas->height);
        Painter(layer).DrawPlain(styled);
        if (!filter.empty())
            layer = Filtered(layer, filter, styled.state);
        if (!clip.empty())
        {
            const Canvas shape = DrawLinked(clip, styled, "clipPath");
            for (size_t i = 0; i < layer.pixels.size(); ++i)
                layer.pixels[i] = layer.pixels[i] * shape.pixels[i].alpha;
        }
        if (!mask.empty())
        {
            const Canvas light = DrawLinked(mask, styled, "mask");
            for (size_t i = 0; i < layer.pixels.size(); ++i)
            {
                const ::Paint& p = light.pixels[i];
                layer.pixels[i] = layer.pixels[i] * (0.2126f * p.red + 0.7152f * p.green + 0.0722f * p.blue);
            }
        }
        canvas->Draw(layer, opacity, mode);
    }
    catch (const std::logic_error& error)
    {
        throw SourceError(parent.file->path, element.line, error.what());
    }
}

void Painter::DrawPlain(const Styled& styled)
{
    static const std::set<std::string_view> outlines = {"path", "rect",     "circle", "ellipse",
                                                        "line", "polyline", "polygon"};
    const std::string& name = styled.element.name;
    if (name == "g" || name == "svg")
        DrawChildren(styled.element, styled.state);
    else if (name == "use")
        DrawUse(styled);
    else if (name == "switch")
        DrawSwitch(styled);
    else if (name == "image")
        DrawPhoto(styled);
    else if (name == "text")
    {
        TextLine line;
        AddText(line, styled);
        for (const TextRun& run : line.runs)
            DrawPath(run.path, run.look);
    }
    else if (outlines.contains(name))
        DrawPath(ShapeOf(styled), styled);
    else
        throw std::invalid_argument("<" + name + "> is not known here");
}

void Painter::DrawUse(const Styled& use)
{
    const auto [file, element] = use.state.file->Find(Attribute(*use.state.file, use.element, "href"));
    State state = use.state;
    if (file != state.file) // gradients and patterns still mean this file's
        for (auto& [name, value] : state.inherited)
            if (value.starts_with("url(#"))
                value = "url(" + fs::absolute(state.file->path).string() + value.substr(4);
    state.file = file;
    state.matrix = state.matrix * Translation(GetLength(use, "x"), GetLength(use, "y"));
    Draw(*element, state);
}

void Painter::DrawPhoto(const Styled& image)
{
    const Canvas& photo = image.state.file->GetPhoto(Attribute(*image.state.file, image.element, "href"));
    const Point corner{GetLength(image, "x"), GetLength(image, "y")},
        size{GetLength(image, "width"), GetLength(image, "height")};
    if (std::fabs(size.x * photo.height - size.y * photo.width) > 0.01 * size.x * photo.height)
        throw std::invalid_argument("the photograph needs a width and height in its own proportions");
    Path frame;
    AddRectangle(frame, corner, size, 0, 0);
    const Matrix& matrix = image.state.matrix;
    const Matrix toPhoto = Scaling(photo.width / size.x, photo.height / size.y) *
                           Translation(-corner.x, -corner.y) * matrix.Inverse();
    canvas->Fill(Cover(frame.Flatten(1), matrix, false, canvas->width, canvas->height),
                 MakePhotoPaint(photo, toPhoto));
}

void Painter::DrawSwitch(const Styled& choice)
{
    for (const XmlElement& child : choice.element.children)
    {
        const std::string* const language = child.Find("systemLanguage");
        if (child.name.empty() || (language && *language != choice.state.language))
            continue;
        return Draw(child, choice.state);
    }
}

void Painter::DrawPath(const Path& path, const Styled& look)
{
    if (path.IsEmpty())
        return;
    const double tolerance = shapes ? shapeTolerance : 0.05 / std::max(look.state.matrix.Scale(), 1e-6);
    const std::vector<Polyline> lines = path.Flatten(tolerance);
    Box bounds;
    for (const Polyline& line : lines)
        for (const Point& p : line.points)
            bounds.Add(p);
    Paint(lines, look.Property("fill-rule") == "evenodd", look, "fill", bounds);

    const std::string stroke = look.Property("stroke", "none");
    if (stroke == "none")
        return;
    const std::string join = look.Property("stroke-linejoin"), cap = look.Property("stroke-linecap");
    const std::string dashes = look.Property("stroke-dasharray", "none");
    const StrokeStyle style{look.Number("stroke-width", 1),
                            join == "round"   ? LineJoin::Round
                            : join == "bevel" ? LineJoin::Bevel
                                              : LineJoin::Miter,
                            cap == "round"    ? LineCap::Round
                            : cap == "square" ? LineCap::Square
                                              : LineCap::Butt,
                            look.Number("stroke-miterlimit", 4),
                            dashes == "none" ? std::vector<double>{} : ReadNumbers(dashes),
                            look.Number("stroke-dashoffset", 0)};
    Paint(StrokeLines(lines, style, tolerance), false, look, "stroke", bounds);
}

void Painter::Paint(const std::vector<Polyline>& outline, bool evenOdd, const Styled& look,
                    std::string_view kind, const Box& bounds)
{
    const bool isFill = kind == "fill";
    const std::string paint = look.Property(kind, isFill ? "#000" : "none");
    if (paint == "none")
        return;
    const float opacity = float(look.Number(isFill ? "fill-opacity" : "stroke-opacity", 1));
    const std::string link = LinkOf(paint);
    const Matrix& matrix = look.state.matrix;
    if (shapes)
    {
        std::vector<Polyline> placed = outline;
        for (Polyline& line : placed)
            for (Point& p : line.points)
                p = matrix * p;
        shapes->push_back(
            {std::move(placed), evenOdd, link.empty() ? ReadColour(paint) : ::Paint{1, 1, 1, 1}});
        return;
    }
    const Coverage cover = Cover(outline, matrix, evenOdd, canvas->width, canvas->height);
    if (link.empty())
    {
        const ::Paint colour = ReadColour(paint);
        canvas->Fill(cover, ::Paint{colour.red, colour.green, colour.blue, 1} * (colour.alpha * opacity));
        return;
    }
    const bool isPattern = look.state.file->Find(link).second->name == "pattern";
    canvas->Fill(cover,
                 isPattern ? MakePattern(look, link, opacity) : MakeGradient(look, link, bounds, opacity));
}

namespace
{
struct Stop
{
    double offset;
    Paint colour; ///< not multiplied by alpha
};
}

static std::vector<Stop> ReadStops(const DrawingFile& file, const XmlElement& gradient,
                                   const Properties& variables)
{
    std::vector<Stop> stops;
    for (const XmlElement& child : gradient.children)
        if (child.name == "stop")
        {
            const std::string opacity = Attribute(file, child, "stop-opacity");
            const std::string offset = Attribute(file, child, "offset");
            Paint colour = ReadColour(Attribute(file, child, "stop-color", variables));
            colour.alpha *= opacity.empty() ? 1 : float(ReadLength(opacity));
            stops.push_back({offset.empty() ? 0 : ReadLength(offset), colour});
        }
    return stops;
}

static Paint ColourBetween(const std::vector<Stop>& stops, double place)
{
    const auto after =
        std::find_if(stops.begin(), stops.end(), [place](const Stop& stop) { return stop.offset > place; });
    Paint p;
    if (after == stops.begin())
        p = stops.front().colour;
    else if (after == stops.end())
        p = stops.back().colour;
    else
    {
        const Stop& before = after[-1];
        const float t = float((place - before.offset) / (after->offset - before.offset));
        p = before.colour * (1 - t) + after->colour * t;
    }
    return Paint{p.red, p.green, p.blue, 1} * p.alpha;
}

PaintAt Painter::MakeGradient(const Styled& look, const std::string& link, const Box& bounds,
                              float opacity) const
{
    const auto [file, element] = look.state.file->Find(link);
    // One gradient may take its stops, and what else it lacks, from another.
    const XmlElement* chain[2] = {element, nullptr};
    if (const std::string* const other = element->Find("href"))
        chain[1] = file->Find(*other).second;
    const auto attribute = [&, file = file](std::string_view name, const char* otherwise)
    {
        for (const XmlElement* const from : chain)
            if (from && from->Find(name))
                return Attribute(*file, *from, name);
        return std::string(otherwise);
    };
    const auto length = [&](std::string_view name, const char* otherwise)
    { return ReadLength(attribute(name, otherwise)); };

    std::vector<Stop> stops = ReadStops(*file, *element, look.state.variables);
    if (stops.empty() && chain[1])
        stops = ReadStops(*file, *chain[1], look.state.variables);
    if (stops.empty())
        throw std::invalid_argument("\"" + link + "\" has no colours");

    const bool inBox = attribute("gradientUnits", "objectBoundingBox") == "objectBoundingBox";
    const Matrix box =
        inBox ? Translation(bounds.min.x, bounds.min.y) * Scaling(bounds.Width(), bounds.Height()) : Matrix{};
    const Matrix toGradient =
        (look.state.matrix * box * ReadTransform(attribute("gradientTransform", ""))).Inverse();
    const std::string spread = attribute("spreadMethod", "pad");

    std::function<double(const Point&)> placeOf;
    if (element->name == "linearGradient")
    {
        const Point from{length("x1", "0"), length("y1", "0")}, to{length("x2", "1"), length("y2", "0")};
        const Point along = (to - from) * (1 / std::max(std::pow(Length(to - from), 2), 1e-12));
        placeOf = [=](const Point& p) { return (p.x - from.x) * along.x + (p.y - from.y) * along.y; };
    }
    else
    {
        const Point centre{length("cx", "0.5"), length("cy", "0.5")};
        const double radius = length("r", "0.5");
        placeOf = [=](const Point& p) { return Length(p - centre) / radius; };
    }
    return [=](const Point& pixel)
    {
        double place = placeOf(toGradient * pixel);
        if (spread == "repeat")
            place -= std::floor(place);
        else if (spread == "reflect")
            place = std::fabs(place - 2 * std::round(place / 2));
        return ColourBetween(stops, place) * opacity;
    };
}

PaintAt Painter::MakePattern(const Styled& look, const std::string& link, float opacity) const
{
    const auto [file, pattern] = look.state.file->Find(link);
    const auto attribute = [file = file, pattern = pattern](std::string_view name)
    { return Attribute(*file, *pattern, name); };
    const auto length = [&](std::string_view name)
    {
        const std::string text = attribute(name);
        return text.empty() ? 0 : ReadLength(text);
    };
    const Matrix placed = look.state.matrix * ReadTransform(attribute("patternTransform")) *
                          Translation(length("x"), length("y"));
    const double width = length("width"), height = length("height");
    if (attribute("patternUnits") != "userSpaceOnUse" || width <= 0 || height <= 0)
        throw std::invalid_argument("a pattern needs patternUnits=\"userSpaceOnUse\", a width and a height");

    // Drawn twice as fine as it is seen, so that turning it does not show.
    const int columns = std::max(int(std::lround(width * Length({placed.a, placed.b}) * 2)), 1);
    const int rows = std::max(int(std::lround(height * Length({placed.c, placed.d}) * 2)), 1);
    const auto tile = std::make_shared<Canvas>(columns, rows);
    Painter(*tile).DrawChildren(*pattern, {file,
                                           Scaling(columns / width, rows / height),
                                           look.state.language,
                                           {},
                                           look.state.depth,
                                           look.state.variables});
    const Matrix toTile = Scaling(columns / width, rows / height) * placed.Inverse();
    return [=](const Point& pixel)
    {
        ::Paint sum;
        for (const Point& part : {Point{-0.25, -0.25}, {0.25, -0.25}, {-0.25, 0.25}, {0.25, 0.25}})
        {
            const Point p = toTile * (pixel + part);
            const auto wrap = [](double value, int size)
            { return std::min(int((value / size - std::floor(value / size)) * size), size - 1); };
            sum = sum + tile->At(wrap(p.x, columns), wrap(p.y, rows));
        }
        return sum * (opacity / 4);
    };
}

// Drawing

Drawing::Drawing(const fs::path& path, const fs::path& photos)
    : file(std::make_unique<DrawingFile>(path, photos))
{
    const XmlElement& root = file->document.root;
    line = root.line;
    try
    {
        const auto attribute = [&](std::string_view name) { return Attribute(*file, root, name); };
        width = int(ReadLength(attribute("width")));
        height = int(ReadLength(attribute("height")));
        repeats = attribute("data-repeats") == "yes";
        view = ReadNumbers(attribute("viewBox"));
        if (view.empty())
            view = {0, 0, double(width), double(height)};
        if (width <= 0 || height <= 0 || view.size() != 4 || view[2] <= 0 || view[3] <= 0)
            throw std::invalid_argument(
                "the drawing needs a width and a height, and four numbers in its viewBox");
    }
    catch (const std::invalid_argument& error)
    {
        throw SourceError(path, line, error.what());
    }
}

Drawing::~Drawing() = default;

Canvas Drawing::Draw(int pictureWidth, int pictureHeight, std::string_view language,
                     const Properties& variables) const
{
    const Matrix matrix =
        Scaling(pictureWidth / view[2], pictureHeight / view[3]) * Translation(-view[0], -view[1]);
    Canvas canvas(pictureWidth, pictureHeight);
    Painter(canvas).DrawChildren(file->document.root, {file.get(), matrix, language, {}, 0, variables});
    return canvas;
}

std::vector<Drawing::Shape> Drawing::Shapes(double tolerance) const
{
    std::vector<Shape> shapes;
    Canvas none(0, 0);
    Painter(none, &shapes, tolerance).DrawChildren(file->document.root, {file.get(), {}, {}});
    return shapes;
}

std::vector<fs::path> Drawing::Files() const
{
    std::vector<fs::path> files;
    file->List(files);
    return files;
}
