#include "frontend/Spirals.h"

#include "core/Format.h"
#include "core/Random.h"
#include "core/TweakVariables.h"
#include "ui/Sprites.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

static BoolTweakVariable chooseRoundness{"beast/tweak_shape_interp", false};
static FloatTweakVariable chosenRoundness{"beast/shape_interp", 0, 0, 1};

constexpr float fullTurn = 2 * std::numbers::pi_v<float>;

static float Wrap(float angle)
{
    return angle - fullTurn * std::floor(angle / fullTurn);
}

static bool Chance(int percent)
{
    return NextRandom(globalRandomState) % 100 < percent;
}

static int Between(int minimum, int maximum)
{
    return minimum + NextRandom(globalRandomState) % (maximum - minimum + 1);
}

void SpiralClock::Step()
{
    fade = Wrap(fade + 0.01f);
    change = Wrap(change + 0.001f);
    pace = Wrap(pace + 0.003f);
}

// Shapes

SpiralShape SpiralShape::Random()
{
    SpiralShape s;
    s.outerRadius = 0.05f + RandomScaled(0.325f);
    s.innerRadius = RandomScaled(s.outerRadius - 0.05f);
    s.size = 0.01f + RandomScaled(0.05f);
    s.turnSpeed = RandomScaled(0.01f);
    s.swaySpeed = s.turnSpeed + RandomScaled(0.015f);
    s.driftSpeed = RandomScaled(0.01f);
    s.stretch = {RandomScaled(0.8f), RandomScaled(0.8f)};
    s.stretchSpeed = {RandomScaled(0.005f), RandomScaled(0.005f)};
    for (float Point2::*axis : {&Point2::x, &Point2::y})
        if (Chance(30))
        {
            s.bend.*axis = 0.4f + RandomScaled(0.2f);
            s.bendOffset.*axis = RandomSigned(0.8f);
        }
    s.spinSpeed = RandomScaled(0.044879895f);
    s.colour = RandomScaled(fullTurn);
    s.colourSpeed = Chance(30) ? RandomScaled(0.1f) : 0;
    const int paint = Between(0, 99);
    s.saturation = paint < 20 ? 0 : paint < 90 ? RandomUnit() : 1;
    if (Chance(10))
    {
        const bool isWide = Chance(50);
        s.trailCount = isWide ? Between(10, 24) : Between(3, 32);
        s.trailRadius = 0.001f + RandomScaled(isWide ? 0.3f : 0.1f);
        s.trailSpriteSize = 0.01f + RandomScaled(0.1f);
    }
    const int outline = Between(0, 99);
    s.corners = outline < 83 ? 0 : outline < 93 ? Between(3, 7) : outline < 97 ? 5 : 7;
    s.cornerStep = outline < 93 ? 1 : 2;
    return s;
}

SpiralShape Blend(const SpiralShape& a, const SpiralShape& b, float amount)
{
    SpiralShape s = amount < 0.5f ? a : b;
    for (float SpiralShape::*value :
         {&SpiralShape::innerRadius, &SpiralShape::outerRadius, &SpiralShape::size, &SpiralShape::turnSpeed,
          &SpiralShape::swaySpeed, &SpiralShape::driftSpeed, &SpiralShape::spinSpeed,
          &SpiralShape::saturation, &SpiralShape::colour, &SpiralShape::colourSpeed})
        s.*value = std::lerp(a.*value, b.*value, amount);
    for (Point2 SpiralShape::*value :
         {&SpiralShape::stretch, &SpiralShape::stretchSpeed, &SpiralShape::bend, &SpiralShape::bendOffset})
        s.*value = a.*value * (1 - amount) + b.*value * amount;
    return s;
}

// A spiral

Spiral::Spiral(bool active) : state(active ? State::FadingIn : State::Off)
{
    shape = start = target = SpiralShape::Random();
    fadeSpeed = RandomUnit() * 0.0025f + 0.001f;
    const int count = Between(20, 120), colours = Between(1, 3);
    const float angle = RandomScaled(8 * fullTurn), sway = RandomScaled(fullTurn);
    for (int i = 0; i < count; ++i)
    {
        const float part = float(i) / float(count);
        elements.push_back({part * angle, part * sway, part, part * float(colours) * fullTurn});
    }
}

/// Now and then it turns into another shape, slowly at first and at the end.
void Spiral::Morph()
{
    if (!isMorphing)
    {
        if (NextRandom(globalRandomState) % 600 != 0)
            return;
        isMorphing = true;
        start = shape;
        target = SpiralShape::Random();
        morphPhase = 0;
        morphRate = 0.005f + RandomScaled(0.02f);
    }
    morphPhase += morphRate;
    constexpr float half = std::numbers::pi_v<float>;
    isMorphing = morphPhase < half;
    shape = isMorphing ? Blend(start, target, 1 - (std::sin(morphPhase + half / 2) + 1) / 2) : target;
}

void Spiral::Step(const SpiralClock& clock)
{
    if (state == State::Off)
        return;
    if (state == State::FadingIn && (level += fadeSpeed) >= 1)
    {
        level = 1;
        state = State::On;
    }
    if (state == State::FadingOut && (level -= fadeSpeed) <= 0)
    {
        level = 0;
        state = State::Off;
    }
    Morph();
    const float pace = std::cos(clock.pace) * 0.4f + 0.6f;
    for (Element& element : elements)
    {
        element.angle = Wrap(element.angle + shape.turnSpeed * pace);
        element.sway = Wrap(element.sway + shape.swaySpeed * pace);
        element.depth -= shape.driftSpeed * pace;
        if (element.depth < 0)
        {
            element.depth += 1;
            mustSort = true;
        }
    }
    spin = Wrap(spin + shape.spinSpeed);
    colour = Wrap(colour + shape.colourSpeed);
    stretchX = Wrap(stretchX + shape.stretchSpeed.x);
    stretchY = Wrap(stretchY + shape.stretchSpeed.y);
}

/// On a circle of radius 1, or between two of its corners.
Point2 Spiral::Outline(float angle) const
{
    const auto onCircle = [](float a) { return Point2{std::cos(a), std::sin(a)}; };
    if (shape.corners == 0)
        return onCircle(angle);
    const float side = Wrap(angle) / fullTurn * float(shape.corners), first = std::floor(side);
    const float step = fullTurn * float(shape.cornerStep) / float(shape.corners);
    const float way = side - first;
    const Point2 straight = onCircle(first * step) * (1 - way) + onCircle((first + 1) * step) * way;
    const float roundness = chooseRoundness ? float(chosenRoundness) : (std::sin(spin) + 1) / 2;
    return straight * (1 - roundness) + onCircle((first + way) * step) * roundness;
}

Point2 Spiral::Place(const Element& element) const
{
    const float radius =
        std::lerp(shape.innerRadius, shape.outerRadius, element.depth) * (1 + 0.15f * std::sin(element.sway));
    Point2 at = Outline(element.angle + spin);
    at.x *= 1 + shape.stretch.x * std::sin(stretchX);
    at.y *= 1 + shape.stretch.y * std::sin(stretchY);
    const Point2 bent{at.x + shape.bend.x * std::sin(at.y * 2 + shape.bendOffset.x),
                      at.y + shape.bend.y * std::sin(at.x * 2 + shape.bendOffset.y)};
    return Point2{0.5f, ScreenBottom / 2} + bent * radius;
}

void Spiral::DrawElement(Texture* sprite, const Element& element) const
{
    // They grow out of nothing and vanish again.
    const float shown = std::clamp(std::min(element.depth, 1 - element.depth) * 12.5f, 0.0f, 1.0f) * level;
    const float hue = Wrap(shape.colour + colour + element.colour) * 180 / std::numbers::pi_v<float>;
    Colour paint = HsvToRgb({hue, shape.saturation, 1});
    paint = {uint8_t(paint.red / 2), uint8_t(paint.green / 2), uint8_t(paint.blue / 2), uint8_t(255 * shown)};
    const auto draw = [&](const Point2& at, float size)
    {
        const Point2 half{size * shown / 2, size * shown / 2};
        DrawSpriteFull(sprite, {at - half, at + half}, paint);
    };
    const Point2 at = Place(element);
    if (shape.trailCount == 0)
        return draw(at, shape.size);
    for (int i = 0; i < shape.trailCount; ++i)
    {
        const float angle = fullTurn * float(i) / float(shape.trailCount) + element.sway;
        draw(at + Point2{std::cos(angle), std::sin(angle)} * (shape.trailRadius * shown),
             shape.trailSpriteSize);
    }
}

void Spiral::Draw(Texture* sprite)
{
    if (state == State::Off || !sprite)
        return;
    if (std::exchange(mustSort, false))
        std::sort(elements.begin(), elements.end(),
                  [](const Element& a, const Element& b) { return a.depth < b.depth; });
    for (const Element& element : elements)
        DrawElement(sprite, element);
}

std::string Spiral::Describe(int number) const
{
    static constexpr const char* names[] = {"OFF", "FIN", "ON", "FOUT"};
    return FormatText("%d: %s(%.2f) ", number, names[int(state)], level) +
           (isMorphing ? FormatText("m(%.2f)", morphPhase / std::numbers::pi_v<float>) : std::string());
}
