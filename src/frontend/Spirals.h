#pragma once
// The shapes of the music mode: rings of sprites that wander outwards, turn, bend and change into each other.

#include "ui/Draw2D.h"

#include <string>
#include <vector>

class Texture;

/// What a spiral looks like. All angles are in radians, all speeds a step.
struct SpiralShape
{
    static SpiralShape Random();

    float innerRadius = 0, outerRadius = 0; ///< in screen units
    float size = 0;                         ///< of a sprite
    float turnSpeed = 0, swaySpeed = 0, driftSpeed = 0;
    Point2 stretch, stretchSpeed; ///< of the circle to an ellipse
    Point2 bend, bendOffset;      ///< 0: none
    float spinSpeed = 0;          ///< of the whole
    float saturation = 0, colour = 0, colourSpeed = 0;
    float trailRadius = 0, trailSpriteSize = 0; ///< of the ring that each sprite becomes
    int trailCount = 0;                         ///< 0: single sprites
    int corners = 0;                            ///< of the outline; 0: a circle
    int cornerStep = 1;                         ///< 2: a star
};
/// The numbers glide; outline and trails change half way.
SpiralShape Blend(const SpiralShape& a, const SpiralShape& b, float amount);

/// Phases that all spirals share.
struct SpiralClock
{
    void Step();
    float fade = 0, change = 0, pace = 0;
};

class Spiral
{
public:
    enum class State : uint8_t
    {
        Off,
        FadingIn,
        On,
        FadingOut
    };

    /// A new one; it fades in when it is `active`.
    explicit Spiral(bool active = false);
    void FadeOut() { state = State::FadingOut; }
    void Step(const SpiralClock& clock);
    void Draw(Texture* sprite);
    std::string Describe(int number) const;

    State state = State::Off;

private:
    struct Element
    {
        float angle, sway;
        float depth; ///< 0 in the middle to 1 outside
        float colour;
    };

    void Morph();
    Point2 Place(const Element& element) const;
    Point2 Outline(float angle) const;
    void DrawElement(Texture* sprite, const Element& element) const;

    SpiralShape shape, start, target;
    bool isMorphing = false;
    float morphPhase = 0, morphRate = 0;
    float level = 0, fadeSpeed = 0;
    float spin = 0, colour = 0, stretchX = 0, stretchY = 0;
    std::vector<Element> elements; ///< the deepest last
    bool mustSort = true;
};
