#include "PictureFiles.h"

#include "Changes.h"
#include "Drawing.h"
#include "SolidPicture.h"
#include "Xml.h"
#include "common/TextureWriter.h"
#include "core/Language.h"
#include "core/Maths.h"
#include "core/Strings.h"

#include <algorithm>

/// How large the quarters of title cards are. They have a little more than a screen of 1280 x 960 shows.
constexpr int quarterWidth = 1024, quarterHeight = 512;

/// How far the corners of solid shapes may lie from their curves, in the drawing's units.
constexpr double curveTolerance = 0.15;

/// Noise of one step of brightness, so that soft gradients don't fall into bands.
static float Dither(int x, int y, int channel)
{
    uint32_t hash = uint32_t(x) * 0x9E3779B1u ^ uint32_t(y) * 0x85EBCA77u ^ uint32_t(channel) * 0xC2B2AE3Du;
    const auto next = [&]
    {
        hash ^= hash >> 15;
        hash *= 0x2C1B3C6Du;
        hash ^= hash >> 13;
        return float(hash & 0xFFFF) / 0x10000;
    };
    const float first = next();
    return first - next();
}

static Image MakeImage(const Canvas& canvas, int left, int top, int width, int height, bool dithered)
{
    Image image(TEX_RGBA32);
    image.Create(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
        {
            const Paint& p = canvas.At(left + x, top + y);
            const float scale = p.alpha > 0 ? 255 / p.alpha : 0;
            const auto channel = [&](float value, int number)
            {
                const float noise = dithered ? Dither(left + x, top + y, number) : 0;
                return uint8_t(std::clamp(std::lround(value * scale + noise), 0l, 255l));
            };
            image.SetPixel(x, y,
                           {channel(p.red, 0), channel(p.green, 1), channel(p.blue, 2),
                            uint8_t(std::lround(std::clamp(p.alpha, 0.0f, 1.0f) * 255))});
        }
    return image;
}

Image MakeImage(const Canvas& canvas)
{
    return MakeImage(canvas, 0, 0, canvas.width, canvas.height, false);
}

/// Gives invisible pixels the colour of what lies near them, since filters mix it in at the edges.
static void SpreadColours(Image& image)
{
    if (image.Width() == 1 && image.Height() == 1)
        return;
    Image half = HalveImage(image);
    SpreadColours(half);
    for (int y = 0; y < image.Height(); ++y)
        for (int x = 0; x < image.Width(); ++x)
            if (image.GetPixel(x, y).alpha == 0)
            {
                Colour colour = half.GetPixelWrapped(x / 2, y / 2);
                colour.alpha = 0;
                image.SetPixel(x, y, colour);
            }
}

static void MakeTitleCard(const Drawing& drawing, const std::filesystem::path& target)
{
    const Canvas canvas = drawing.Draw(2 * quarterWidth, 2 * quarterHeight);
    for (int i = 0; i < 4; ++i)
    {
        const Image quarter =
            MakeImage(canvas, i % 2 * quarterWidth, i / 2 * quarterHeight, quarterWidth, quarterHeight, true);
        std::filesystem::path path = target;
        SaveChange(path.concat(std::to_string(i + 1)),
                   MakeTextureFile(quarter, {.type = TEX_RGB24, .flags = 0, .levels = 2}));
    }
}

static void MakeTexture(const Drawing& drawing, const std::filesystem::path& target,
                        std::string_view language)
{
    const Canvas canvas = drawing.Draw(drawing.Width(), drawing.Height(), language);
    const bool opaque = std::all_of(canvas.pixels.begin(), canvas.pixels.end(),
                                    [](const Paint& p) { return p.alpha > 0.998f; });
    Image image = MakeImage(canvas, 0, 0, canvas.width, canvas.height, opaque);
    SpreadColours(image);
    const uint32_t flags = drawing.Repeats() ? TextureWrapU | TextureWrapV : 0;
    SaveChange(target, MakeTextureFile(image, {.type = opaque ? TEX_RGB24 : TEX_RGBA32, .flags = flags}));
}

/// Light and shadow fall on a surface as if bright parts of the drawing stood out and dark ones lay deep.
static void MakeNormals(const Drawing& drawing, const std::filesystem::path& target)
{
    constexpr float depth = 6; ///< texels from black to white
    const Canvas heights = drawing.Draw(drawing.Width(), drawing.Height());
    const auto at = [&](int x, int y)
    {
        const Paint& p =
            heights.At(std::clamp(x, 0, heights.width - 1), std::clamp(y, 0, heights.height - 1));
        return (p.red + p.green + p.blue) / 3 * depth;
    };
    Image image(TEX_RGBA32);
    image.Create(heights.width, heights.height);
    for (int y = 0; y < heights.height; ++y)
        for (int x = 0; x < heights.width; ++x)
        {
            const Vector3 normal =
                Vec3Normalise({(at(x - 1, y) - at(x + 1, y)) / 2, (at(x, y + 1) - at(x, y - 1)) / 2, 1});
            const auto channel = [](float value) { return uint8_t(std::lround(value * 127 + 128)); };
            image.SetPixel(x, y, {channel(normal.x), channel(normal.y), channel(normal.z)});
        }
    SaveChange(target, MakeTextureFile(image, {.type = TEX_RGB24, .flags = 0}));
}

static void MakeFiles(const Drawing& drawing, std::string name, const std::filesystem::path& target)
{
    constexpr std::string_view mark = "LANGUAGE";

    if (name.ends_with(".title"))
        return MakeTitleCard(drawing, target / name);
    if (name.ends_with(".normals"))
        return MakeNormals(drawing, target / (name.substr(0, name.size() - 8) + ".tex"));
    if (name.ends_with(".mesh"))
        return SaveChange(target / name, MakeSolid(drawing.Shapes(curveTolerance), float(drawing.Width())));
    if (name.find('.') == std::string::npos)
        name += ".tex";
    const size_t place = name.find(mark);
    if (place == std::string::npos)
        return MakeTexture(drawing, target / name, "en");
    for (const Language& language : AllLanguages())
    {
        std::string word = language.name;
        Utf8ToLowerInPlace({word.data(), word.size() + 1});
        MakeTexture(drawing, target / std::string(name).replace(place, mark.size(), word), language.code);
    }
}

std::vector<std::filesystem::path> MakePicture(const std::filesystem::path& source,
                                               const std::filesystem::path& target,
                                               const std::filesystem::path& photos)
{
    const Drawing drawing(source, photos);
    try
    {
        MakeFiles(drawing, source.stem().string(), target);
    }
    catch (const std::invalid_argument& error) // about the picture as a whole
    {
        throw SourceError(source, drawing.Line(), error.what());
    }
    return drawing.Files();
}
