#include "view/effects/ParticleKinds.h"

ParticleLook particleLooks[ParticleKindCount];
const char* const particleKindNames[ParticleKindCount] = {"grass", "gravel", "smoke",
                                                          "spark", "spray",  "dust"};

Vector4 ParticleCurve::Coefficients(float duration, float scale) const
{
    const float change = (end - start) / duration * scale;
    const float first = shape == Linear ? change : shape == Quadratic ? 0 : 2 * change;
    const float second = shape == Linear ? 0 : (shape == Quadratic ? change : -change) / duration;
    return {first, second, random * scale, start * scale};
}

// The defaults, in the order of the kinds

template <class Value>
struct LookRow
{
    const char* name;
    Value ParticleLook::*member;
    Value minimum, maximum;
    Value defaults[ParticleKindCount];
};

// clang-format off
static const LookRow<int> numberRows[] = {
    //                                             range      grass gravel smoke spark spray dust
    {"tex_variant",   &ParticleLook::variant,      0, 0,     {0,    0,     0,    0,    0,    0}},
    {"num_particles", &ParticleLook::count,        0, 8192,  {256,  128,   128,  64,   384,  1024}},
    {"max_distance",  &ParticleLook::maxDistance,  0, 200,   {50,   50,    50,   35,   150,  100}},
    {"duration",      &ParticleLook::duration,     0, 3600,  {112,  40,    31,   29,   188,  600}},
};

static const LookRow<float> rows[] = {
    //                                                  range      grass     gravel    smoke     spark     spray     dust
    {"spawn_rate",         &ParticleLook::spawnRate,       -32, 32, {3.003f,   10.2009f, 10.7979f, 32,       1,        1.5f}},
    {"vel/spray/scale",    &ParticleLook::sprayScale,      -1, 1,   {0.0119f,  0.0637f,  0.2f,     0.1855f,  0.0508f,  0.0235f}},
    {"vel/spray/dir_rand", &ParticleLook::sprayAside,      -1, 1,   {0.04f,    0.2184f,  0.1034f,  0.0001f,  0.0254f,  0.0459f}},
    {"vel/spray/up_rand",  &ParticleLook::sprayUp,         -1, 1,   {0.0475f,  0.0029f,  0.1372f,  0,        0.2012f,  0.0616f}},
    {"vel/seed/upness",    &ParticleLook::up,              -2, 2,   {0.085f,   0.0294f,  0.2218f,  0.1135f,  0.1725f,  0.2924f}},
    {"vel/seed/up_rand",   &ParticleLook::upRandom,        -2, 2,   {0.1121f,  0.0176f,  0.103f,   0.1057f,  0.1412f,  0.265f}},
    {"vel/seed/dir_rand",  &ParticleLook::aside,           -2, 2,   {0.0626f,  0.0098f,  0.1505f,  0.0313f,  0.0196f,  0.1865f}},
    {"color/sat_scale",    &ParticleLook::saturationScale, 0, 1,    {1,        1,        1,        1,        1,        1}},
    {"color/sat_max",      &ParticleLook::saturationMax,   0, 1,    {0.25f,    0.3333f,  0.25f,    0.25f,    0.25f,    0.25f}},
    {"color/val_scale",    &ParticleLook::valueScale,      0, 1,    {1,        1,        1,        1,        1,        1}},
    {"color/val_max",      &ParticleLook::valueMax,        0, 1,    {0.5f,     0.6009f,  0.5f,     0.5f,     0.5f,     0.5f}},
    {"color/hue_rand",     &ParticleLook::hueRandom,       0, 360,  {0,        22.1053f, 0,        50,       0,        0}},
    {"color/value_rand",   &ParticleLook::valueRandom,     0, 1,    {0,        0.2982f,  0,        0,        0.1f,     0.1f}},
    {"color/r",            &ParticleLook::red,             0, 255,  {140,      190,      128,      50,       128,      128}},
    {"color/g",            &ParticleLook::green,           0, 255,  {150,      180,      128,      35,       128,      128}},
    {"color/b",            &ParticleLook::blue,            0, 255,  {110,      175,      128,      20,       128,      128}},
    {"color/shadow",       &ParticleLook::shadow,          0, 1,    {1,        1,        1,        0,        1,        1}},
    {"color/radiosity",    &ParticleLook::radiosity,       0, 1,    {0.9091f,  0.5f,     0.2587f,  0,        1,        1}},
    {"colorchange/r",      &ParticleLook::redChange,       -1, 1,   {-0.0976f, 0,        0,        0,        0,        -0.0704f}},
    {"colorchange/g",      &ParticleLook::greenChange,     -1, 1,   {-0.0976f, 0,        0,        0,        0,        -0.0704f}},
    {"colorchange/b",      &ParticleLook::blueChange,      -1, 1,   {-0.0976f, 0,        0,        -0.15f,   0,        -0.0704f}},
    {"gravity",            &ParticleLook::gravity,         -1, 1,   {-0.1835f, -0.0437f, -0.2272f, -0.1016f, 0,        0}},
    {"windage",            &ParticleLook::windage,         -1, 1,   {0.0083f,  0,        0.0361f,  0,        0,        0.25f}},
    {"size_max",           &ParticleLook::sizeMax,         0, 64,   {64,       64,       64,       4,        64,       64}},
};

struct CurveRow
{
    const char* name;
    ParticleCurve ParticleLook::*member;
    float minimum, maximum; ///< of start and end
    ParticleCurve defaults[ParticleKindCount];
};
using enum ParticleCurve::Shape;
static const CurveRow curveRows[] = {
    //                                                grass                        gravel                       smoke
    //                                                spark                        spray                        dust
    {"vel",          &ParticleLook::velocity, -100, 100, {{0, 10, InverseQuadratic, 0}, {0, 10, InverseQuadratic, 0}, {0, 2, InverseQuadratic, 0},
                                                          {0, 2, Linear, 0}, {0, 2, InverseQuadratic, 0}, {0, 2, InverseQuadratic, 0}}},
    {"grav",         &ParticleLook::fall, -100, 100,     {{0, 10, Quadratic, 0}, {0, 10, Quadratic, 0}, {0, 2, Linear, 0},
                                                          {0, 2, Quadratic, 0}, {0, 2, Linear, 0}, {0, 0.164f, Linear, 0.0246f}}},
    {"alpha",        &ParticleLook::alpha, 0, 2,         {{1, 0, Linear, 0}, {1, 0, Quadratic, 0}, {0.55f, 0, InverseQuadratic, 0},
                                                          {2, 0, Linear, 0}, {0.25f, 0, InverseQuadratic, 0}, {0.37f, 0, InverseQuadratic, 0}}},
    {"alpha_fadein", &ParticleLook::fadeIn, 0, 25,       {{0, 25, Linear, 0}, {0, 25, Linear, 0}, {0, 20, Linear, 0},
                                                          {0, 25, Linear, 0}, {0, 15, Linear, 0}, {0, 3.43f, Linear, 0}}},
    {"size",         &ParticleLook::size, 0, 1000,       {{82, 196, Linear, 0.1269f}, {35, 171, InverseQuadratic, 1}, {20, 204, Linear, 1},
                                                          {0.01f, 3.5734f, InverseQuadratic, 0.4219f}, {36, 570, InverseQuadratic, 1}, {69, 340, InverseQuadratic, 0.445f}}},
};
// clang-format on

static const char* const curveShapes[] = {"linear", "quadratic", "inv_quad"};

template <class Tweak, class Value>
static void Register(const char* folder, const LookRow<Value>& row, int kind)
{
    Value& value = particleLooks[kind].*row.member;
    value = row.defaults[kind];
    auto* const tweak = new Tweak(TweakKey(folder, row.name), &value);
    tweak->minimum = row.minimum;
    tweak->maximum = row.maximum;
}

static void Register(const char* folder, const CurveRow& row, int kind)
{
    ParticleCurve& curve = particleLooks[kind].*row.member;
    curve = row.defaults[kind];
    const char* const group = TweakKey(folder, row.name);
    const auto add = [&](const char* name, float& value, float minimum, float maximum)
    {
        auto* const tweak = new FloatTweakVariable(TweakKey(group, name), &value);
        tweak->minimum = minimum;
        tweak->maximum = maximum;
    };
    add("start", curve.start, row.minimum, row.maximum);
    add("end", curve.end, row.minimum, row.maximum);
    add("rand", curve.random, -1, 1);
    new EnumTweakVariable(TweakKey(group, "curve"), &curve.shape, curveShapes);
}

[[maybe_unused]] static const bool registered = []
{
    for (int kind = 0; kind < ParticleKindCount; ++kind)
    {
        const char* const folder = TweakKey("particles", particleKindNames[kind]);
        ParticleLook& look = particleLooks[kind];
        look.texture = kind;
        look.additive = kind == ParticleSpark;
        new EnumTweakVariable(TweakKey(folder, "texture"), &look.texture, particleKindNames);
        new BoolTweakVariable(TweakKey(folder, "additive"), &look.additive);
        for (const auto& row : numberRows)
            Register<IntTweakVariable>(folder, row, kind);
        for (const auto& row : rows)
            Register<FloatTweakVariable>(folder, row, kind);
        for (const CurveRow& row : curveRows)
            Register(folder, row, kind);
    }
    return true;
}();
