#pragma once
// Pictures in screen units, and the icons of keys and buttons. Colour (128, 128, 128) shows a picture as it is.

#include "render/TextureAtlas.h"
#include "ui/Draw2D.h"

constexpr Colour NeutralTint{128, 128, 128, 255};
constexpr Box2 WholeTexture{{0, 0}, {1, 1}};

/// These join the EndFlags of Shapes.h, which cut the sprite's ends.
enum SpriteFlag : uint32_t
{
    SpriteBanded = 0x40, ///< keeps its proportions in the middle of a wide picture
    SpriteMirrored = 0x80,
};

/// A texture whose file was missing or damaged has none; nothing is drawn in its place.
bool HasPicture(const Texture* texture);
void DrawSprite(Texture* texture, const Box2& places, const Box2& box, const Colour& colour = NeutralTint,
                uint32_t flags = 0);
inline void DrawSpriteFull(Texture* texture, const Box2& box, const Colour& colour = NeutralTint,
                           uint32_t flags = 0)
{
    DrawSprite(texture, WholeTexture, box, colour, flags);
}
void DrawSheetSprite(const TextureAtlas& atlas, int frame, const Box2& box,
                     const Colour& colour = NeutralTint, uint32_t flags = 0);
void DrawSpriteClipped(Texture* texture, const Box2& places, const Box2& box, const Box2& clip,
                       const Colour& colour = NeutralTint, uint32_t flags = 0);
/// Turned about a point, clockwise on the screen; the angle is in radians.
void DrawRotatedSprite(Texture* texture, const Box2& places, const Box2& box, const Point2& pivot,
                       float angle, const Colour& colour = NeutralTint);
void DrawRotatedSheetSprite(const TextureAtlas& atlas, int frame, const Box2& box, const Point2& pivot,
                            float angle, const Colour& colour = NeutralTint);
/// Where a wide picture shows the fraction t of a banded sprite.
float WidescreenWarp(float t, float exponent);

// Icons

/// Once, when the graphics device exists.
void LoadButtonIcons();
/// Whether a character of a text stands for a key's icon: 0x700 and the key's letter.
bool IsKeyIcon(int32_t code);
/// The icon of a key's letter; null for an unknown one.
Texture* KeyIconTexture(char letter);

/// Icons of texts are collected and drawn over everything else of their screen.
void QueueIconSprite(const Point2& centre, uint8_t alpha, int32_t code);
void FlushSpriteQueue();
void ForgetSpriteQueue();

/// The padlock of a locked choice, and the signs of a network's quality.
struct StartUpIcons
{
    Texture* padlock = nullptr;
    Texture *transmitter = nullptr, *signal = nullptr;
};
extern StartUpIcons startUpIcons;
