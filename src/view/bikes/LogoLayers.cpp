#include "view/bikes/LogoLayers.h"

#include "core/Strings.h"
#include "gamedata/Liveries.h"
#include "render/Batch.h"
#include "render/RenderState.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "ui/Font.h"

#include <numbers>
#include <vector>

constexpr uint32_t flat = NoCulling | NoFog | NoDepth | NoAlphaWrite;

static LogoSide MakeSide(const Matrix3& turn)
{
    LogoSide side;
    side.place = {turn, {0.5f, 0.5f, 0}};
    return side;
}

LogoSide MakeRiderLogoSide()
{
    return MakeSide({});
}

LogoSide MakeBikeLogoSide(int turns, bool isMirrored, bool isLeft)
{
    const float angle = float(turns) * std::numbers::pi_v<float> / 2;
    const float c = std::cos(angle), s = std::sin(angle), m = isMirrored ? -1.0f : 1.0f;
    LogoSide side = MakeSide({{{c, s * m, 0}, {-s, c * m, 0}, {0, 0, 1}}});
    side.readsMirrored = isLeft;
    return side;
}

static bool IsMirrored(const LogoLayer& layer, int kind)
{
    if (kind == LogoLayer::Text)
        return true;
    const auto logos = PixelLogos();
    return kind == LogoLayer::Picture && layer.picture < logos.size() && logos[layer.picture]->mirror;
}

/// From a shape of length 1 around the origin to the canvas.
static Transform PlaceLayer(const LogoLayer& layer, const LogoSide& side)
{
    const int kind = layer.kind & LogoLayer::KindMask;
    const bool isMirrored =
        (side.readsMirrored && IsMirrored(layer, kind)) != bool(layer.kind & LogoLayer::MirrorLeftRight);
    const float x = float(layer.width) / 256 * (isMirrored ? -1.0f : 1.0f);
    const float y = float(layer.height) / 256 * (layer.kind & LogoLayer::MirrorUpDown ? -1.0f : 1.0f);
    const float angle = float(layer.rotation) * 2 * std::numbers::pi_v<float> / 256;
    const float c = std::cos(angle), s = std::sin(angle);
    const float shearX = -float(layer.shearX) / 128, shearY = -float(layer.shearY) / 128;
    const Transform own{{{{x * (c + s * shearX), x * (s + c * shearY), 0},
                          {y * (c * shearX - s), y * (c - s * shearY), 0},
                          {0, 0, 1}}},
                        {float(layer.x) / 256, float(layer.y) / 256, 0}};
    return MultiplyTransform(own, side.place);
}

// Shapes, as the corners around them

static std::vector<Vector3> Corners(int kind)
{
    const auto arc = [](int segments, float turn)
    {
        std::vector<Vector3> corners;
        for (int i = 0; i <= segments; ++i)
        {
            const float angle = float(i) / float(segments) * turn * 2 * std::numbers::pi_v<float>;
            corners.push_back({std::cos(angle) / 2, std::sin(angle) / 2, 0});
        }
        return corners;
    };
    switch (kind)
    {
    case LogoLayer::Rectangle:
        return {{-0.5f, -0.5f, 0}, {0.5f, -0.5f, 0}, {0.5f, 0.5f, 0}, {-0.5f, 0.5f, 0}};
    case LogoLayer::Circle:
        return arc(24, 1);
    case LogoLayer::HalfCircle:
        return arc(12, 0.5f);
    case LogoLayer::Triangle:
        return {{0, -0.5f, 0}, {-0.5f, 0.5f, 0}, {0.5f, 0.5f, 0}};
    }
    return {};
}

static void DrawShape(std::span<const Vector3> corners, uint32_t colour, bool isOutline)
{
    BindDrawTextures({}, 0, flat, SHADER_GOURAUD);
    for (size_t i = 0; isOutline && i < corners.size(); ++i)
        QueueLine({{corners[i], colour}, {corners[(i + 1) % corners.size()], colour}});
    for (size_t i = 2; !isOutline && i < corners.size(); ++i)
        QueueColouredTriangle({{corners[0], colour}, {corners[i - 1], colour}, {corners[i], colour}});
    FlushBatch();
}

/// Around what has no edges of its own.
static void DrawFrame(float height, const Colour& colour)
{
    std::vector<Vector3> corners = Corners(LogoLayer::Rectangle);
    for (Vector3& corner : corners)
        corner.y *= height;
    DrawShape(corners, PackColour(colour.red, colour.green, colour.blue), true);
}

/// Colours are doubled where there is a texture.
static uint32_t HalfColour(const Colour& c)
{
    return PackColour(c.red >> 1, c.green >> 1, c.blue >> 1);
}

static void DrawPicture(Texture& picture, const Colour& colour)
{
    const uint32_t half = HalfColour(colour);
    Texture* const textures[] = {&picture};
    BindDrawTextures(textures, STAGE_TEXTURE, flat | FullMipFilter | Blended(BLEND_XLU), SHADER_GOURAUD);
    AddBatchQuad24({{{-0.5f, -0.5f, 0}, half, {{0, 0}}},
                    {{0.5f, -0.5f, 0}, half, {{1, 0}}},
                    {{0.5f, 0.5f, 0}, half, {{1, 1}}},
                    {{-0.5f, 0.5f, 0}, half, {{0, 1}}}});
    FlushBatch();
}

/// As wide as the shape, whatever the text says.
static void DrawLetters(const std::string& text, const Colour& colour, bool isOutline)
{
    TextStyle style;
    style.letterSpacing = 1;
    const float width = MeasureTextWidth(text.c_str(), style), scale = width > 0 ? 1 / width : 0;
    const float height = GetFontTextureHeight(style) * scale;
    if (isOutline)
        return DrawFrame(height, colour);
    const TextureAtlas& font = GetFont();
    const uint32_t half = HalfColour(colour);
    Texture* const textures[] = {font.texture.get()};
    BindDrawTextures(textures, STAGE_TEXTURE, flat | FullMipFilter | Blended(BLEND_XLU), SHADER_GOURAUD);
    float x = -0.5f;
    const char* next = text.c_str();
    while (const int32_t code = Utf8Next(next))
    {
        const float advance = GlyphAdvance(code, style) * scale;
        if (const AtlasFrame* const f = GetGlyphFrame(code).frame)
        {
            const float left = x, right = x + advance, top = -height / 2, bottom = height / 2;
            AddBatchQuad24({{{left, top, 0}, half, {{f->left, f->top}}},
                            {{right, top, 0}, half, {{f->right, f->top}}},
                            {{right, bottom, 0}, half, {{f->right, f->bottom}}},
                            {{left, bottom, 0}, half, {{f->left, f->bottom}}}});
        }
        x += advance;
    }
    FlushBatch();
}

static Colour Tint(const LogoLayer& layer, const LogoSide& side)
{
    if (side.isOutline)
        return side.tint;
    const auto channel = [](int own, int factor) { return uint8_t(own * factor / 255); };
    return {channel(layer.red, side.tint.red), channel(layer.green, side.tint.green),
            channel(layer.blue, side.tint.blue)};
}

void DrawLogoLayer(const LogoLayer& layer, const LogoSide& side, LogoPictures& pictures)
{
    const int kind = layer.kind & LogoLayer::KindMask;
    const Transform place = PlaceLayer(layer, side);
    const Colour colour = Tint(layer, side);
    if (kind == LogoLayer::Emblem)
    {
        // An emblem within an emblem shows nothing.
        LogoSide inner = side;
        inner.place = place;
        for (Vector3& row : inner.place.rotation.row)
            row *= 2;
        inner.tint = colour;
        inner.emblem = {};
        return DrawLogoLayers(side.emblem, inner, pictures);
    }

    SetWorldFromFrame(place);
    if (kind == LogoLayer::Text)
        DrawLetters(layer.GetText(), colour, side.isOutline);
    else if (kind == LogoLayer::Picture && side.isOutline)
        DrawFrame(1, colour);
    else if (kind == LogoLayer::Picture)
    {
        if (Texture* const picture = pictures.Find(layer.picture))
            DrawPicture(*picture, colour);
    }
    else
        DrawShape(Corners(kind), PackColour(colour.red, colour.green, colour.blue), side.isOutline);
    SetWorldMatrix({});
}

void DrawLogoLayers(std::span<const LogoLayer> layers, const LogoSide& side, LogoPictures& pictures)
{
    for (const LogoLayer& layer : layers)
        if ((layer.kind & LogoLayer::KindMask) != LogoLayer::Empty)
            DrawLogoLayer(layer, side, pictures);
}
