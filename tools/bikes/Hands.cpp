// The rider's gloves and sleeves, as he sees them himself.

#include "Parts.h"
#include "Solids.h"

#include <array>

// A fist in its own space: x along the grip towards its end, y up, z ahead, from the middle of the hand.

constexpr Vector3 wrist{-0.002f, 0.020f, -0.082f};

/// From the knuckle on, joint by joint
using Finger = std::array<Vector3, 4>;

constexpr float thickness[] = {0.0122f, 0.0126f, 0.0120f, 0.0110f};
/// The first two lie on the lever, ready to pull it, the others around the grip.
constexpr Finger fingers[] = {{{{-0.0360f, 0.038f, 0.012f},
                                {-0.0370f, 0.030f, 0.055f},
                                {-0.0365f, 0.004f, 0.064f},
                                {-0.0360f, -0.010f, 0.054f}}},
                              {{{-0.0120f, 0.041f, 0.015f},
                                {-0.0120f, 0.031f, 0.061f},
                                {-0.0120f, 0.003f, 0.068f},
                                {-0.0120f, -0.011f, 0.057f}}},
                              {{{0.0118f, 0.039f, 0.013f},
                                {0.0125f, 0.008f, 0.046f},
                                {0.0120f, -0.025f, 0.026f},
                                {0.0115f, -0.031f, -0.002f}}},
                              {{{0.0340f, 0.035f, 0.009f},
                                {0.0355f, 0.006f, 0.040f},
                                {0.0350f, -0.024f, 0.023f},
                                {0.0340f, -0.030f, -0.002f}}}};

static float Hand(const Vector3& q)
{
    float digits = 1, back = 1;
    for (size_t i = 0; i < std::size(fingers); ++i)
    {
        const Finger& finger = fingers[i];
        const float r = thickness[i];
        float bent = Beam(q, finger[0], finger[1], r * 1.08f, r);
        bent = Joined(bent, Beam(q, finger[1], finger[2], r * 1.04f, r * 0.95f), 0.002f);
        bent = Joined(bent, Beam(q, finger[2], finger[3], r * 0.95f), 0.002f);
        digits = Joined(digits, bent);
        const Vector3 root = wrist + Vector3{finger[0].x * 0.5f, 0, 0};
        back = Joined(back, Beam(q, root, finger[0], 0.0190f, r * 1.02f), 0.006f);
    }
    constexpr Vector3 ball{-0.034f, 0.002f, -0.048f}, joint{-0.056f, -0.006f, -0.010f},
        tip{-0.052f, -0.024f, 0.020f};
    const float thumb =
        Joined(Beam(q, ball, joint, 0.0190f, 0.0150f), Beam(q, joint, tip, 0.0146f, 0.0124f), 0.003f);
    return Joined(Joined(back, thumb, 0.012f), digits, 0.003f);
}

void AddHands(BikeParts& parts, const BikeFile& bike)
{
    const auto [inner, outer] = FindGrip(bike);
    const Vector3 along = Vec3Normalise(outer - inner), middle = outer - along * 0.064f,
                  elbow = middle + Vector3{0.100f, -0.160f, -0.260f};
    const Vector3 ahead = Vec3Normalise(Vector3{0, 0, 1} - along * along.z), up = Cross(ahead, along);
    const auto toHand = [=](const Vector3& p)
    {
        const Vector3 q = Folded(p) - middle;
        return Vector3{Dot(q, along), Dot(q, up), Dot(q, ahead)};
    };
    const Vector3 arm = Vec3Normalise(toHand(elbow) - wrist);
    /// Round about the arm, from one distance behind the wrist to another
    const auto sleeve = [=](const Vector3& q, float from, float to, float radius, float radius2)
    {
        const float t = Dot(q - wrist, arm),
                    r = std::lerp(radius, radius2, Clamp01((t - from) / (to - from)));
        return Common(Vec3Length(q - wrist - arm * t) - r, std::fabs(t - (from + to) / 2) - (to - from) / 2,
                      0.006f);
    };

    Box3 box;
    box.Add(middle);
    box.Add(elbow);
    box = box.Grown(0.11f);
    box.minimum.x = 0;
    const auto add = [&](Finish finish, Solid solid)
    {
        SculptedPart part;
        part.group = Handlebars;
        part.finish = finish;
        part.solid = [=](const Vector3& p) { return solid(toHand(p)); };
        part.box = box;
        part.cell = 0.0032f;
        part.formWeight = 3;
        parts.Add(part);
    };
    add(Finish::Leather, [=](const Vector3& q)
        { return Joined(Hand(q), sleeve(q, 0.004f, 0.095f, 0.0335f, 0.0500f), 0.014f); });
    add(Finish::Suit, [=](const Vector3& q) { return sleeve(q, 0.05f, 0.32f, 0.0400f, 0.0560f); });
    // The cuff: five plates before a hard rim
    add(Finish::Suit,
        [=](const Vector3& q)
        {
            const Vector3 back = Vec3Normalise(Vector3{0, 1, 0} - arm * arm.y), p = q - wrist,
                          across = p - arm * Dot(p, arm);
            const float round = std::atan2(Dot(across, Cross(arm, back)), Dot(across, back)),
                        gap = (std::fabs(std::remainder(round, 1.2566f)) - 0.55f) * Vec3Length(across);
            return Common(sleeve(q, 0.042f, 0.086f, 0.0440f, 0.0520f), gap, 0.003f);
        });
    add(Finish::WheelColour, [=](const Vector3& q) { return sleeve(q, 0.087f, 0.096f, 0.0515f, 0.0525f); });
    // Armour behind the knuckles, and the strap
    add(Finish::Carbon,
        [=](const Vector3& q)
        {
            const float knuckles = Block(q, {-0.001f, 0.050f, -0.017f}, {0.039f, 0.030f, 0.015f}, 0.010f);
            return Common(Hand(q) - 0.0040f, knuckles, 0.004f);
        });
    // Panels on the back of the hand. The rider sees no wheel, so its colour is free for that.
    const auto addPanel = [=](Finish finish, float ahead, const Vector3& half)
    {
        add(finish,
            [=](const Vector3& q)
            {
                const float panel = Block(q, {-0.001f, 0.045f, ahead}, half, 0.007f);
                return Common(Hand(q) - 0.0022f, panel, 0.003f);
            });
    };
    addPanel(Finish::WheelColour, -0.050f, {0.027f, 0.030f, 0.013f});
    addPanel(Finish::Suit, -0.074f, {0.023f, 0.034f, 0.0085f});
    add(Finish::Plastic, [=](const Vector3& q) { return sleeve(q, 0.020f, 0.036f, 0.0395f, 0.0425f); });
}
