// People who stand: spectators, mechanics, marshals, photographers. Each is a picture that turns to the viewer.

#include "Scenery.h"
#include "common/Noise.h"

#include <cmath>
#include <utility>

namespace
{
enum class Pose
{
    Stands,
    FoldsArms,
    OnHips,
    Waves,
    Points,
    Flags,
    Films
};
enum class Head
{
    Hair,
    LongHair,
    Cap,
    SunHat,
    Phones, ///< over the ears
    Helmet
};

struct Look
{
    Pose pose;
    Head head;
    int top, trousers, accent, hair; ///< 0xRRGGBB
};
/// By `Figure` (Scenery.h).
constexpr Look looks[] = {
    {Pose::Stands, Head::Hair, 0xF2EFE6, 0x3E5C86, 0xD3352A, 0x4A3426},
    {Pose::Waves, Head::Cap, 0xE8A21C, 0x52565E, 0xF2EFE6, 0x1B4F8F},
    {Pose::FoldsArms, Head::LongHair, 0x2E6FB0, 0xE6E0D2, 0xF2EFE6, 0xA97B42},
    {Pose::Points, Head::SunHat, 0xD3452E, 0x3A4552, 0xF2EFE6, 0xE3D2A4},
    {Pose::Stands, Head::Cap, 0xC9281E, 0x26292E, 0xF2EFE6, 0xC9281E},
    {Pose::FoldsArms, Head::Phones, 0x1D5FA8, 0x1B2F4C, 0xF2EFE6, 0x33271F},
    {Pose::OnHips, Head::Cap, 0xE7A11A, 0x2B2E33, 0x2B2E33, 0x2B2E33},
    {Pose::Points, Head::Phones, 0x3A3F46, 0x2B2E33, 0xE86A1E, 0x5B4330},
    {Pose::Flags, Head::Cap, 0xF06A1A, 0xF06A1A, 0xF4F1E4, 0xF4F1E4},
    {Pose::FoldsArms, Head::Cap, 0xF06A1A, 0xF06A1A, 0xF4F1E4, 0xF06A1A},
    {Pose::Films, Head::Cap, 0xE9F04A, 0x4A4F45, 0x8E9A2E, 0x2B2E33},
    {Pose::OnHips, Head::Hair, 0xF4F2EC, 0x23262C, 0x1D5FA8, 0x8A8378},
    {Pose::Waves, Head::LongHair, 0xF2EFE6, 0x2F6FA5, 0xD3352A, 0x3B2A20},
    {Pose::Stands, Head::Helmet, 0xF4F1EA, 0xC9281E, 0x2B2E33, 0xE8A21C},
    {Pose::OnHips, Head::SunHat, 0x57A5D8, 0xEDE6D4, 0xF2EFE6, 0xF2E6C4},
    {Pose::Stands, Head::Cap, 0x4D8A6B, 0x6A5F4E, 0xF2EFE6, 0x4D8A6B},
};
constexpr int wide = 128, high = 256, perRow = 8;

/// Light comes from the upper left, as on all pictures.
class Painter
{
public:
    Painter(Picture& picture, float x, float foot, float size, float light)
        : picture(picture), x(x), foot(foot), size(size), light(light)
    {
    }
    void Limb(float x0, float y0, float x1, float y1, float from, float to, const Tint& colour)
    {
        Stroke(x0 + 1.2f, y0 - 1, x1 + 1.2f, y1 - 1, from, to, colour * 0.62f);
        Stroke(x0, y0, x1, y1, from * 0.88f, to * 0.88f, colour * 0.9f);
        Stroke(x0 - from * 0.14f, y0 + 1, x1 - to * 0.14f, y1 + 1, from * 0.45f, to * 0.45f, colour * 1.06f);
    }
    void Stroke(float x0, float y0, float x1, float y1, float from, float to, const Tint& colour)
    {
        picture.Stroke(x + x0 * size, foot - y0 * size, x + x1 * size, foot - y1 * size, from * size,
                       to * size, colour * light);
    }

private:
    Picture& picture;
    const float x, foot, size, light;
};
}

void DrawFigure(Picture& picture, int number, float x, float foot, float size, float light)
{
    const Look& look = looks[number];
    Painter paint(picture, x, foot, size, light);
    const Tint skin = Hex(number % 5 == 3 ? 0x9A6A4A : 0xDDAA84), top = Hex(look.top),
               trousers = Hex(look.trousers), accent = Hex(look.accent), hair = Hex(look.hair);
    const float lean = number % 2 ? 3.0f : -2.0f, hip = 112, shoulder = 186, face = shoulder + 28;
    const auto arm = [&](float side, float elbowX, float elbowY, float handX, float handY)
    {
        paint.Limb(side * 23 + lean, shoulder - 4, elbowX, elbowY, 14, 12, top);
        const bool isLong = look.top == look.trousers || number == 13;
        paint.Limb(elbowX, elbowY, handX, handY, 10, 8, isLong ? top : skin);
        paint.Limb(handX, handY, handX + 1, handY, 9, 9, skin);
    };
    if (look.head == Head::LongHair) // behind neck and shirt
        paint.Limb(lean, face + 4, lean, shoulder, 31, 27, hair);
    const bool behind = look.pose == Pose::Stands || look.pose == Pose::OnHips;
    if (behind)
        for (const float side : {1.0f, -1.0f})
            look.pose == Pose::Stands ? arm(side, side * 32, 148, side * 30, 108)
                                      : arm(side, side * 42, 146, side * 24, 122);
    paint.Limb(0, hip, lean, shoulder - 12, 40, 46, top);
    for (const float side : {1.0f, -1.0f})
    {
        paint.Limb(side * 9, hip, side * 13, 58, 24, 18, trousers);
        paint.Limb(side * 13, 58, side * 14, 9, 18, 13, trousers);
        paint.Limb(side * 14, 4, side * 20, 3, 10, 9, Hex(0x2A2A2C));
    }
    paint.Stroke(-18, hip + 8, 18, hip + 8, 6, 6, trousers * 0.6f);
    paint.Stroke(lean - 17, 158, lean + 17, 158, 7, 7, accent);
    switch (look.pose)
    {
    case Pose::FoldsArms:
        arm(1, 34, 152, -12, 150);
        arm(-1, -34, 150, 14, 156);
        break;
    case Pose::Waves:
        arm(1, 40, 200, 34, 240);
        arm(-1, -33, 150, -28, 112);
        break;
    case Pose::Points:
        arm(1, 38, 176, 58, 190);
        arm(-1, -38, 148, -20, 124);
        break;
    case Pose::Films:
        arm(1, 32, 160, 20, 196);
        arm(-1, -34, 164, -18, 190);
        break;
    case Pose::Flags:
        arm(-1, -33, 150, -28, 112);
        paint.Stroke(30, 150, 46, 246, 3, 3, Hex(0xE8E2D2));
        for (int i = 0; i < 7; ++i)
            paint.Stroke(44.0f - 8 * float(i), 240 + 4 * std::sin(float(i) * 0.9f), 38.0f - 8 * float(i),
                         206 + 4 * std::sin(float(i) * 0.9f), 9, 9,
                         Hex(0xFFD21E) * (0.86f + 0.14f * std::cos(float(i) * 0.9f)));
        arm(1, 40, 160, 34, 178);
        break;
    default:
        break;
    }
    paint.Limb(lean, shoulder + 8, lean, shoulder + 12, 14, 13, skin * 0.85f);
    paint.Limb(lean, face - 3, lean, face + 5, 23, 25, skin);
    for (const float side : {-1.0f, 1.0f})
        paint.Stroke(lean + 5 * side - 1, face + 1, lean + 5 * side + 1, face + 1, 2.6f, 2.6f, Hex(0x33261F));
    paint.Stroke(lean - 3, face - 8, lean + 3, face - 8, 2, 2, skin * 0.6f);
    if (look.head == Head::Helmet)
    {
        paint.Limb(-34, 108, -34, 112, 34, 34, hair);
        paint.Stroke(-42, 110, -26, 110, 9, 9, Hex(0x23262C));
        paint.Limb(lean, face + 15, lean, face + 16, 24, 21, Hex(0x4A3426));
        return;
    }
    paint.Limb(lean - 1, face + 15, lean + 1, face + 16, 24, 21, hair);
    if (look.head == Head::Cap || look.head == Head::SunHat)
        paint.Stroke(lean - (look.head == Head::SunHat ? 21 : 15), face + 9,
                     lean + (look.head == Head::SunHat ? 21 : 9), face + 9, 5, 5, hair * 0.8f);
    if (look.head == Head::Phones)
        for (const float side : {-1.0f, 1.0f})
            paint.Limb(lean + side * 13, face - 2, lean + side * 13, face + 4, 9, 9, Hex(0x23262C));
    if (look.pose == Pose::Films)
    {
        paint.Limb(-8, face + 2, 16, face + 2, 17, 17, Hex(0x2B2E33));
        paint.Limb(16, face + 2, 40, face + 2, 14, 16, Hex(0xD8D8D4));
    }
}

Picture MakeFigures()
{
    Picture picture(perRow * wide, 2 * high, {Hex(0x6A6660), 0});
    for (int i = 0; i < int(std::size(looks)); ++i)
        DrawFigure(picture, i, (float(i % perRow) + 0.5f) * wide, float((i / perRow + 1) * high) - 3);
    return picture;
}

void Scenery::AddPerson(const Vector3& foot, int figure, uint8_t levels)
{
    const auto chance = [&](int k) { return Chance(int(foot.x * 7), int(foot.z * 7), k); };
    const float v = float(figure / perRow) / 2, size = 1.85f + 0.16f * (chance(140) - 0.5f);
    float left = float(figure % perRow) / perRow + 0.002f, right = left + 0.121f;
    if (chance(144) < 0.5f) // turned the other way, he is somebody else
        std::swap(left, right);
    // By night people stand in front of bright windows.
    const Tint tint = Tint{} * ((circuit.night ? 0.5f : 0.84f) + 0.16f * chance(145));
    AddCard("figures", foot - Vector3{0, 0.03f, 0}, size / 2, size, {left, v + 0.003f}, {right, v + 0.498f},
            levels, tint);
}

/// A few who talk or look on, around a place.
void Scenery::AddGroup(const Frame& frame, int count, int first, int last, int seed, float reach)
{
    for (int i = 0; i < count; ++i)
    {
        const float angle = float(i) * 2.4f + 6 * Chance(seed, i, 141),
                    away = reach * (0.35f + 0.65f * Chance(seed, i, 142));
        AddPerson(frame.Place({away * std::cos(angle), 0, away * std::sin(angle)}),
                  first + int(Chance(seed, i, 143) * (float(last - first) + 0.99f)), Near | Middle);
    }
}
