// What shines in a town at night: the fronts of its houses, its shops, and the air around lamps.

#include "Materials.h"
#include "Scenery.h"

#include <cmath>

/// Fronts of houses at night: 16 by 16 fields, 3 metres wide and 3.5 high.
enum class Front
{
    Windows,
    Flats,  ///< behind balconies
    Offices ///< glass from one end to the other
};

static Picture MakeFront(Front front)
{
    constexpr int count = 16, size = 64;
    const int seed = 490 + 20 * int(front);
    Picture picture(count * size, count * size);
    static const Tint lights[3][5] = {
        {Hex(0xFFD9A0), Hex(0xFFC46B), Hex(0xD9ECFF), Hex(0xFFF1D6), Hex(0xA9CFFF)},
        {Hex(0xFFC27A), Hex(0xFFD9A0), Hex(0xFFB45E), Hex(0xFFE9C8), Hex(0xBFE0FF)},
        {Hex(0xDDEBFF), Hex(0xF4F6FF), Hex(0xC2DCFF), Hex(0xFFF4E0), Hex(0xA9CFFF)}};
    for (int row = 0; row < count; ++row)
        for (int column = 0; column < count; ++column)
        {
            // Whole floors of offices are lit, and single rooms.
            const bool floor = Chance(row, 1, seed) < (front == Front::Offices ? 0.42f : 0.15f),
                       on = Chance(column, row, seed + 1) < (floor                     ? 0.88f
                                                             : front == Front::Offices ? 0.08f
                                                                                       : 0.30f);
            const Tint light =
                lights[int(front)]
                      [int((floor ? Chance(row, 2, seed) : Chance(column, row, seed + 2)) * 4.99f)] *
                (0.35f + 0.65f * Chance(floor ? 0 : column, row, seed + 3));
            const bool curtain = front != Front::Offices && Chance(column, row, seed + 4) < 0.45f;
            const float drawn = 0.15f + 0.3f * Chance(column, row, seed + 5),
                        desk = 0.62f + 0.12f * Chance(column, row, seed + 6);
            for (int y = 0; y < size; ++y)
                for (int x = 0; x < size; ++x)
                {
                    const float u = (float(x) + 0.5f) / size, v = (float(y) + 0.5f) / size;
                    Tint& to = picture.At(column * size + x, row * size + y).colour;
                    const bool pane = front == Front::Offices ? v > 0.14f && v < 0.80f && u > 0.03f
                                      : front == Front::Flats ? u > 0.16f && u < 0.84f && v > 0.10f &&
                                                                    v < 0.92f && std::fabs(u - 0.5f) > 0.02f
                                                              : u > 0.10f && u < 0.90f && v > 0.16f &&
                                                                    v < 0.84f && std::fabs(u - 0.5f) > 0.015f;
                    if (!pane)
                        to = Mix(front == Front::Flats ? Hex(0x2A2630) : Hex(0x181C28),
                                 front == Front::Offices ? Hex(0x2C3550) : Hex(0x343848),
                                 v < 0.06f || (u > 0.07f && u < 0.93f && v > 0.13f && v < 0.87f) ? 1.0f
                                                                                                 : 0.25f);
                    else if (!on)
                        to = Mix(Hex(0x131A28), Hex(0x3B4A6C), v * v);
                    else
                    {
                        // A ceiling lamp, furniture below, curtains on both sides.
                        const float depth = 1.12f - 0.45f * v,
                                    things =
                                        v > desk && Chance(int(u * 7), column + 16 * row, seed + 7) < 0.6f
                                            ? 0.5f
                                            : 1.0f;
                        const float side = curtain && std::min(u - 0.10f, 0.90f - u) < drawn
                                               ? 0.72f + 0.08f * std::sin(u * 90)
                                               : 1.0f;
                        to = light * (depth * things * side);
                    }
                    // Rails of the balcony, with washing or plants on some.
                    if (front == Front::Flats && v > 0.60f && u > 0.04f && u < 0.96f)
                    {
                        const bool rail = v < 0.64f || std::fmod(u * 16, 1.0f) < 0.28f;
                        const bool thing =
                            v > 0.66f && Chance(int(u * 9), column + 16 * row, seed + 8) < 0.12f;
                        to = thing  ? Mix(to, Hex(0x5F6F62), 0.7f)
                             : rail ? Mix(to, Hex(0x6E7286), 0.72f)
                                    : to * 0.82f;
                    }
                }
        }
    return picture;
}

/// A narrow house with a bar on each floor: windows in its colour above its sign.
static Picture MakeBars()
{
    constexpr int count = 16, size = 64;
    Picture picture(count * size, count * size);
    static const Tint lights[] = {Hex(0xFF4FA8), Hex(0x3FD0FF), Hex(0xFFB347), Hex(0x57F0A0),
                                  Hex(0xA884FF), Hex(0xFF5A4A), Hex(0xFFF0D0), Hex(0x5A8CFF)};
    picture.Fill(
        [](float x, float y)
        {
            const int column = int(x * count), row = int(y * count), bar = column / 2;
            const float u = x * count - float(column), v = y * count - float(row);
            const Tint light = lights[int(Chance(bar, row, 560) * 7.99f)];
            const bool isOpen = Chance(bar, row, 561) < 0.6f;
            const float wide = (u + float(column % 2)) / 2; // of both its fields
            if (v > 0.70f && v < 0.95f && wide > 0.04f && wide < 0.96f)
            {
                // Its name, too far away to be read.
                const int letter = int(wide * 13);
                const float inside = wide * 13 - float(letter), up = (v - 0.70f) / 0.25f;
                const bool isInk =
                    letter > 1 && letter < 11 && inside > 0.15f && inside < 0.85f && up > 0.2f && up < 0.8f &&
                    Chance(letter * 3 + int(inside * 3), int(up * 4) + 8 * row, 562 + bar) < 0.6f;
                const Tint board = isOpen ? light * 0.85f : Hex(0x2A2C38);
                return Pixel{isInk ? (isOpen ? Hex(0xFFFFFF) : Hex(0x50535F)) : board};
            }
            if (v < 0.10f || v > 0.66f || u < 0.08f || u > 0.92f)
                return Pixel{Mix(Hex(0x1B1B24), Hex(0x34313C), v < 0.05f || u < 0.04f ? 1.0f : 0.3f)};
            if (!isOpen)
                return Pixel{Mix(Hex(0x10131D), Hex(0x2C3348), v)};
            // Lamps below the ceiling, heads in front of them.
            const float heads =
                v > 0.48f && Chance(int(u * 6), column + 16 * row, 563) < 0.45f ? 0.35f : 1.0f;
            return Pixel{Mix(light, Hex(0xFFD9A0), 0.6f) * ((0.95f - 0.7f * v) * heads)};
        });
    return picture;
}

/// Glass from the street to the roof, which mirrors the last light and whatever shines across the street.
static Picture MakeGlassTowers()
{
    constexpr int count = 16, size = 64;
    Picture picture(count * size, count * size);
    picture.Fill(
        [](float x, float y)
        {
            const int column = int(x * count), row = int(y * count);
            const float u = x * count - float(column), v = y * count - float(row);
            const float line = std::min({u, 1 - u, v * 0.8f, std::fabs(v - 0.72f) + 0.015f});
            if (line < 0.025f)
                return Pixel{Hex(0x39415A)};
            if (Chance(row, 1, 570) < 0.16f ? Chance(column, row, 571) < 0.9f
                                            : Chance(column, row, 571) < 0.07f)
                return Pixel{Mix(Hex(0xDCEBFF), Hex(0xFFE2B0), Chance(row, 2, 572)) *
                             ((0.85f - 0.5f * v) * (v > 0.72f ? 0.4f : 1.0f))};
            // No two panes stand quite the same way.
            const float tilt = 0.02f * (Chance(column, row, 573) - 0.5f);
            const float lights = Fractal((x + tilt) * 4, (y + tilt) * 4, 3, 574, 4);
            const Tint sky =
                Mix(Hex(0x101829), Hex(0x2C3A5E), 0.5f * v + 0.5f * float(SmoothStep(-0.4, 0.6, lights)));
            return Pixel{Mix(sky, Hex(0x7A5C86), 0.4f * float(SmoothStep(0.25, 0.8, lights)))};
        });
    return picture;
}

/// Light that spreads around what shines: on the left around a sign, 1 wide and 4 high; on the right around a lamp.
static Picture MakeHalo()
{
    constexpr float width = 1 / (1 + 2 * haloMargin), height = 4 / (4 + 2 * haloMargin); // the sign's part
    Picture picture(128, 128);
    picture.Fill(
        [](float u, float v)
        {
            const bool isLamp = u > 0.5f;
            const float x = std::fabs(isLamp ? u * 4 - 3 : u * 4 - 1), y = std::fabs(v * 2 - 1);
            const float away = isLamp ? std::hypot(x, y)
                                      : std::hypot(std::max(x - width, 0.0f) / (1 - width),
                                                   std::max(y - height, 0.0f) / (1 - height));
            const float left = std::max(1 - away, 0.0f),
                        light = isLamp ? 0.55f * left * left * left + 0.45f * std::pow(left, 12.0f)
                                       : 0.5f * left * left;
            return Pixel{{1, 1, 1}, std::max(light - 0.02f, 0.0f)}; // the last trace would only hide others
        });
    return picture;
}

/// What shops show: 24 metres of them, 3 high.
static Picture MakeShops()
{
    Picture picture(1024, 128);
    picture.Fill(
        [](float u, float v)
        {
            const int shop = int(u * 5), shelf = int(v * 6);
            static const Tint walls[] = {Hex(0xFFE9C8), Hex(0xFFF4E4), Hex(0xE6F4FF), Hex(0xFFDCB4),
                                         Hex(0xF4ECFF)};
            Tint light = walls[shop] * (1.05f - 0.35f * v);
            // Like stands with like: books, bottles, boxes.
            const int goods = int(u * 170), kind = int(u * 30);
            if (v > 0.3f && v < 0.9f && Chance(shop, shelf, 540) < 0.65f && std::fmod(v * 6, 1.0f) > 0.35f)
            {
                static const Tint kinds[] = {Hex(0x8C4A32), Hex(0x3F5F78), Hex(0xB98A3E),
                                             Hex(0x55704E), Hex(0x7A3340), Hex(0xCDBFA6)};
                light = Mix(light,
                            kinds[int(Chance(kind, shelf, 541) * 5.99f)] *
                                (0.7f + 0.5f * Chance(goods, shelf, 542)),
                            0.7f);
            }
            constexpr int closed = 3; // behind its shutter
            if (shop == closed)
                light = Hex(0x4A505C) * (0.75f + 0.25f * std::sin(v * 120)) * (1.1f - 0.4f * v);
            if (std::fabs(std::remainder(u * 15, 1.0f)) < 0.03f || v > 0.94f)
                light = Hex(0x1C1F27);
            return Pixel{light};
        });
    // Shoppers, dark against the light.
    for (int i = 0; i < 26; ++i)
        DrawFigure(picture, i % 4 + (i % 8 < 4 ? Spectator : Guest), Chance(i, 1, 550) * 1024, 124,
                   0.29f + 0.03f * Chance(i, 2, 550), 0.1f + 0.2f * Chance(i, 3, 550));
    return picture;
}

TextureFiles MakeTownTextures()
{
    TextureFiles textures;
    const auto add = [&](const char* name, const Picture& picture, TEXTURE_TYPE type = TEX_DXT1)
    { textures[name] = MakeTextureFile(picture.ToImage(), {.type = type}); };
    add("windows", MakeFront(Front::Windows));
    add("flats", MakeFront(Front::Flats));
    add("offices", MakeFront(Front::Offices));
    add("bars", MakeBars());
    add("towers", MakeGlassTowers());
    add("shops", MakeShops());
    add("halo", MakeHalo(), TEX_DXT5);
    return textures;
}
