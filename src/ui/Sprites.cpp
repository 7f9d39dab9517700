#include "ui/Sprites.h"

#include "core/Format.h"
#include "core/Language.h"
#include "core/Strings.h"
#include "render/DisplaySettings.h"
#include "ui/Shapes.h"

#include <array>
#include <cmath>
#include <string>
#include <utility>

StartUpIcons startUpIcons;

bool HasPicture(const Texture* texture)
{
    return texture && texture->surface;
}

static void DrawBands(const Box2& places, const Box2& box, const Colour& colour)
{
    constexpr int bands = 16;
    const auto placeY = [&](int i)
    { return places.min.y + WidescreenWarp(float(i) / bands, 1) * (places.max.y - places.min.y); };
    for (int i = 0; i < bands; ++i)
    {
        const float y0 = box.min.y + box.Height() * float(i) / bands;
        const float y1 = box.min.y + box.Height() * float(i + 1) / bands;
        const float v0 = placeY(i), v1 = placeY(i + 1);
        DrawTexturedQuad({{box.min.x, y0}, {box.max.x, y0}, {box.max.x, y1}, {box.min.x, y1}},
                         {{places.min.x, v0}, {places.max.x, v0}, {places.max.x, v1}, {places.min.x, v1}},
                         colour);
    }
}

static Box2 Mirrored(const Box2& places, uint32_t flags)
{
    return flags & SpriteMirrored ? Box2{{places.max.x, places.min.y}, {places.min.x, places.max.y}} : places;
}

static void DrawCorners(const Point2 (&corners)[4], const Box2& places, const Colour& colour)
{
    DrawTexturedQuad(corners,
                     {places.min, {places.max.x, places.min.y}, places.max, {places.min.x, places.max.y}},
                     colour);
}

void DrawSprite(Texture* texture, const Box2& places, const Box2& box, const Colour& colour, uint32_t flags)
{
    if (!HasPicture(texture) || !Enter2DMode(Mode2D::Textured))
        return;
    Bind2DTexture(texture);
    const Box2 turned = Mirrored(places, flags);
    if ((flags & SpriteBanded) && currentMode.widescreen)
    {
        DrawBands(turned, box, colour);
        return;
    }
    Point2 corners[4] = {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}};
    SlantCorners(corners, flags);
    DrawCorners(corners, turned, colour);
}

static Box2 FramePlaces(const TextureAtlas& atlas, int frame)
{
    if (frame < 0 || frame >= int(atlas.frames.size()))
        return {};
    const AtlasFrame& f = atlas.frames[size_t(frame)];
    return {{f.left, f.top}, {f.right, f.bottom}};
}

void DrawSheetSprite(const TextureAtlas& atlas, int frame, const Box2& box, const Colour& colour,
                     uint32_t flags)
{
    DrawSprite(atlas.texture.get(), FramePlaces(atlas, frame), box, colour, flags);
}

void DrawSpriteClipped(Texture* texture, const Box2& places, const Box2& box, const Box2& clip,
                       const Colour& colour, uint32_t flags)
{
    Box2 part = box, partPlaces = Mirrored(places, flags);
    if (ClipQuadWithUV(part, partPlaces, clip))
        DrawSprite(texture, partPlaces, part, colour);
}

void DrawRotatedSprite(Texture* texture, const Box2& places, const Box2& box, const Point2& pivot,
                       float angle, const Colour& colour)
{
    if (!HasPicture(texture) || !Enter2DMode(Mode2D::Textured))
        return;
    Bind2DTexture(texture);
    const float c = std::cos(angle), s = std::sin(angle);
    Point2 corners[4] = {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}};
    for (Point2& corner : corners)
    {
        const Point2 arm = corner - pivot;
        corner = pivot + Point2{arm.x * c - arm.y * s, arm.x * s + arm.y * c};
    }
    DrawCorners(corners, places, colour);
}

void DrawRotatedSheetSprite(const TextureAtlas& atlas, int frame, const Box2& box, const Point2& pivot,
                            float angle, const Colour& colour)
{
    DrawRotatedSprite(atlas.texture.get(), FramePlaces(atlas, frame), box, pivot, angle, colour);
}

float WidescreenWarp(float t, float exponent)
{
    const float a = std::pow(2 * std::fabs(t - 0.5f), exponent);
    return a * t + (1 - a) * ((t - 0.5f) * 0.75f + 0.5f);
}

// Icons

struct KeyIcon
{
    char letter;
    const char* file;
    bool localised; ///< what is printed on the key differs by language
    Texture* texture = nullptr;
};
static std::array<KeyIcon, 11> keyIcons{{
    {'A', "a", false},
    {'B', "b", true},
    {'C', "c", false},
    {'U', "up_down_left_right", false},
    {'V', "v", false},
    {'X', "x", true},
    {'Y', "y", false},
    {'d', "del", true},
    {'l', "left_right", false},
    {'n', "numpad", false},
    {'u', "up_down", false},
}};

constexpr int32_t keyIconCodes = 0x700;

static KeyIcon* FindKeyIcon(int32_t code)
{
    for (KeyIcon& icon : keyIcons)
        if (code == keyIconCodes + icon.letter)
            return &icon;
    return nullptr;
}

bool IsKeyIcon(int32_t code)
{
    return FindKeyIcon(code) != nullptr;
}

Texture* KeyIconTexture(char letter)
{
    const KeyIcon* icon = FindKeyIcon(keyIconCodes + letter);
    return icon ? icon->texture : nullptr;
}

void LoadButtonIcons()
{
    std::string language = GetLanguageName();
    Utf8ToLowerInPlace({language.data(), language.size() + 1});
    for (KeyIcon& icon : keyIcons)
    {
        const std::string ending = icon.localised ? "_" + language : "";
        icon.texture = OpenTextureFromFile(
            FormatText("(noassert)|frontend/pc_%s_button%s.tex", icon.file, ending).c_str(), true);
    }
    startUpIcons.padlock = OpenTextureFromFile("(noassert)|frontend/padlocksmall.tex", true);
    startUpIcons.transmitter = OpenTextureFromFile("(noassert)|frontend/network_transmitter.tex");
    startUpIcons.signal = OpenTextureFromFile("(noassert)|frontend/network_signal.tex");
}

struct QueuedIcon
{
    Point2 centre;
    uint8_t alpha;
    Texture* texture;
};
static std::array<QueuedIcon, 12> iconQueue;
static size_t queuedIcons = 0;

void QueueIconSprite(const Point2& centre, uint8_t alpha, int32_t code)
{
    const KeyIcon* icon = FindKeyIcon(code);
    if (icon && queuedIcons < iconQueue.size())
        iconQueue[queuedIcons++] = {centre, uint8_t(float(alpha) * UiAlpha), icon->texture};
}

void FlushSpriteQueue()
{
    constexpr Point2 halfSize{0.02f, 0.02f};
    const float alpha = std::exchange(UiAlpha, 1.0f);
    for (size_t i = 0; i < queuedIcons; ++i)
    {
        const QueuedIcon& icon = iconQueue[i];
        DrawSpriteFull(icon.texture, {icon.centre - halfSize, icon.centre + halfSize},
                       {128, 128, 128, icon.alpha});
    }
    UiAlpha = alpha;
}

void ForgetSpriteQueue()
{
    queuedIcons = 0;
}
