// One scene with everything that the engine draws, in each of its ways of making a picture. They have to agree: the
// "dx/" switches choose how a picture is made, never what it shows.

#include "PictureTest.h"

#include "common/MeshModel.h"
#include "common/TextureWriter.h"
#include "files/Backends.h"
#include "render/Bloom.h"
#include "render/LightSetup.h"
#include "render/Mesh.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr float pi = std::numbers::pi_v<float>;

// Materials

template <class Paint>
static std::vector<std::byte> PaintTexture(int size, TextureOptions options, Paint paint)
{
    Image image(TEX_RGBA32);
    image.Create(size, size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            image.SetPixel(x, y, paint((float(x) + 0.5f) / float(size), (float(y) + 0.5f) / float(size)));
    return MakeTextureFile(image, options);
}

static Colour Grey(float brightness)
{
    const uint8_t level = uint8_t(std::clamp(brightness, 0.0f, 255.0f));
    return {level, level, level};
}

static Colour Asphalt(float u, float v)
{
    return Grey(100 + 14 * std::sin(u * 40 * pi) * std::sin(v * 36 * pi) + (v < 0.02f ? 110 : 0));
}
static Colour Grain(float u, float v)
{
    const uint32_t noise = uint32_t(u * 64) * 374761393u ^ uint32_t(v * 64) * 668265263u;
    return Grey(float(104 + (noise ^ noise >> 13) * 1274126177u % 48));
}
static Colour Checks(float u, float v)
{
    return (int(u * 8) + int(v * 8)) % 2 ? Colour{220, 220, 210} : Colour{200, 50, 30};
}
static Colour Paint(float u, float v)
{
    return std::abs(v - 0.5f) < 0.06f ? Colour{240, 240, 240}
           : u < 0.5f                 ? Colour{20, 60, 190}
                                      : Colour{30, 80, 210};
}
static Colour Surroundings(float, float v)
{
    return v < 0.48f ? Colour{uint8_t(150 + 160 * v), uint8_t(190 + 100 * v), 250} : Colour{60, 62, 60};
}
static Colour Leaves(float u, float v)
{
    const float x = u - 0.5f, y = v - 0.45f;
    const bool crown = x * x + y * y < 0.16f + 0.02f * std::sin(14 * std::atan2(y, x));
    const bool trunk = std::abs(x) < 0.05f && v > 0.7f;
    return crown ? Colour{uint8_t(60 + 60 * (1 - v)), uint8_t(120 + 80 * (1 - v)), 50}
                 : Colour{90, 70, 50, uint8_t(trunk ? 255 : 0)};
}
static Colour Glow(float u, float v)
{
    const float near = std::max(0.0f, 1 - 2 * std::hypot(u - 0.5f, v - 0.5f));
    return {255, 230, 180, uint8_t(255 * near * near)};
}

// Shapes

/// Turns a profile, a radius and a height at each of its points, about the y axis.
template <class Profile>
static void AddTurned(MeshPiece& piece, const Transform& place, int rings, Profile profile)
{
    constexpr int sides = 32;
    const auto vertex = [&](int side, int ring)
    {
        const float angle = float(side % sides) * 2 * pi / sides, along = float(ring) / float(rings);
        const auto [radius, height] = profile(along);
        MeshVertex made;
        made.position =
            Vec3TransformByMatrix({radius * std::cos(angle), height, radius * std::sin(angle)}, place);
        made.texture[0] = {float(side) / sides, along};
        return made;
    };
    for (int ring = 0; ring < rings; ++ring)
        for (int side = 0; side < sides; ++side)
            piece.AddQuad(vertex(side, ring), vertex(side + 1, ring), vertex(side + 1, ring + 1),
                          vertex(side, ring + 1));
    piece.SmoothNormals(1);
    piece.FindTangents();
}

static std::pair<float, float> Ball(float along)
{
    return {std::sin(along * pi), -std::cos(along * pi)};
}
static std::pair<float, float> Tyre(float along)
{
    return {1 + 0.25f * std::cos(along * 2 * pi), 0.25f * std::sin(along * 2 * pi)};
}

struct SampleScene : PictureTest
{
    SampleScene()
    {
        SetScreen(MultisampleNone, 640, 480);
        MakeModels();
        LightSetup& lights = LightSetup::Instance();
        lights.Reset();
        lights.SetReflectionTexture(surroundings.get());
    }
    ~SampleScene() override
    {
        dx.pixelShader = true;
        dx.vertexShader = true;
        LightSetup::Instance().Reset();
        SetGameStateFlags(0);
        postEffectTargets = {};
        SetScreen(MultisampleNone, Size, Size);
    }

    static void SetScreen(MULTISAMPLE_TYPE type, int width, int height)
    {
        vmode.width = width;
        vmode.height = height;
        vmode.multisamples = type;
        ASSERT_TRUE(SetVideoMode());
    }

    static std::unique_ptr<Mesh> Load(const MeshModel& model, int code)
    {
        Loader loader(std::make_unique<MemoryLoader>(MakeMeshFile(model)));
        return std::make_unique<Mesh>(loader, std::span(&code, 1));
    }
    static std::unique_ptr<Texture> LoadTexture(std::vector<std::byte> file)
    {
        Loader loader(std::make_unique<MemoryLoader>(std::move(file)));
        return std::make_unique<Texture>(loader, false);
    }

    void MakeModels()
    {
        MeshModel field;
        MeshPiece& ground =
            field.AddPiece({.flags = 1,
                            .layers = {{field.AddTexture(PaintTexture(128, {}, Asphalt))},
                                       {field.AddTexture(PaintTexture(64, {}, Grain)), STAGE_MUL2}}});
        for (int x = -10; x < 10; ++x)
            for (int z = -2; z < 30; ++z)
            {
                MeshVertex corners[4];
                for (int i = 0; i < 4; ++i)
                {
                    const float right = float(x + (i == 1 || i == 2)), far = float(z + (i < 2));
                    corners[i].position = {right * 5, 0, far * 5};
                    corners[i].normal = {0, 1, 0};
                    corners[i].texture[0] = {right, far};
                    corners[i].texture[1] = {right * 4, far * 4};
                }
                ground.AddQuad(corners[0], corners[1], corners[2], corners[3]);
            }
        road = Load(field, SHADER_GOURAUD);

        MeshModel lit;
        AddTurned(
            lit.AddPiece({.flags = MeshNormals, .layers = {{lit.AddTexture(PaintTexture(64, {}, Checks))}}}),
            {}, 16, Ball);
        ball = Load(lit, SHADER_LIT);

        const uint32_t painted = 1 | MeshNormals | MeshTangents;
        MeshModel machine;
        const int paint = machine.AddTexture(PaintTexture(64, {}, Paint));
        MeshPiece& body = machine.AddPiece({.flags = painted, .layers = {{paint}}});
        AddTurned(body, {{{{0.3f, 0, 0}, {0, 0, 0.9f}, {0, -0.42f, 0}}}, {0, 0.85f, 0}}, 16, Ball);
        for (const float z : {-0.8f, 0.8f})
        {
            MeshPiece& wheel = machine.AddPiece({.flags = painted, .layers = {{paint}}});
            AddTurned(wheel, {{{{0, -0.32f, 0}, {0.32f, 0, 0}, {0, 0, 0.32f}}}, {0, 0.4f, z}}, 16, Tyre);
            for (MeshVertex& vertex : wheel.vertices)
                vertex.colours[0] = 0xFF202020;
        }
        bike = Load(machine, SHADER_BIKE);

        MeshModel person;
        MeshPiece& skin = person.AddPiece(
            {.flags = painted | MeshBones, .layers = {{person.AddTexture(PaintTexture(64, {}, Checks))}}});
        AddTurned(skin, {}, 24,
                  [](float along) {
                      return std::pair(0.3f * std::sqrt(std::sin(std::clamp(along, 0.001f, 0.999f) * pi)),
                                       2 * along);
                  });
        for (MeshVertex& vertex : skin.vertices)
        {
            vertex.bones[1] = 1;
            vertex.firstWeight = std::clamp(1.5f - vertex.position.y, 0.0f, 1.0f);
        }
        rider = Load(person, SHADER_SKINNED);

        surroundings = LoadTexture(PaintTexture(64, {.flags = 0}, Surroundings));
        tree = LoadTexture(PaintTexture(128, {.type = TEX_DXT5, .flags = 0}, Leaves));
        glow = LoadTexture(PaintTexture(64, {.type = TEX_RGBA32, .flags = 0}, Glow));
    }

    static void DrawSky()
    {
        SetOrthographicProjection(0, 1, 0, 1, 0, 1);
        BindDrawTextures({}, 0, NoCulling | NoFog | NoDepth, SHADER_GOURAUD);
        constexpr uint32_t top = 0xFF3C78C8, bottom = 0xFFBED2E6;
        AddBatchQuad16({{{0, 0, 0}, top}, {{1, 0, 0}, top}, {{1, 0.4f, 0}, bottom}, {{0, 0.4f, 0}, bottom}});
        FlushBatch();
    }

    /// Upright, and turned to the camera, which looks along +z.
    static void DrawSprite(Texture* texture, const Vector3& foot, float size, uint32_t word)
    {
        SetWorldMatrix({});
        BindDrawTextures({&texture, 1}, STAGE_TEXTURE | STAGE_VERTEX_ALPHA, NoCulling | word, SHADER_GOURAUD);
        const Vector3 side{size / 2, 0, 0}, up{0, size, 0};
        AddBatchQuad24({{foot + side + up, 0xFF808080, {{0, 0}}},
                        {foot - side + up, 0xFF808080, {{1, 0}}},
                        {foot - side, 0xFF808080, {{1, 1}}},
                        {foot + side, 0xFF808080, {{0, 1}}}});
        FlushBatch();
    }

    void DrawScene() const
    {
        DrawSky();
        SetPerspectiveProjection(0.8f, 0.75f, false, 0.1f, 200);
        SetCameraView({0, 1.7f, -5}, {0, 0.9f, 2}, {0, 1, 0});
        SetFogColour(0xBE, 0xD2, 0xE6);
        ApplyFogState(5, 90);
        SetDirectionalLight(Vec3Normalise({-0.5f, -0.8f, 0.5f}), {0.75f, 0.72f, 0.65f},
                            {0.32f, 0.35f, 0.42f});

        SetWorldMatrix({});
        road->Draw(0, FullMipFilter);
        for (int i = 0; i < 6; ++i)
            DrawSprite(tree.get(), {i % 2 ? -9.0f : 9.0f, 0, 42.0f - 7 * float(i)}, 6, AlphaAtLeast(128));

        SetWorldFromFrame({{}, {2.2f, 0.8f, 1}}, 0.8f);
        ball->Draw(0, FullMipFilter);

        LightSetup& lights = LightSetup::Instance();
        const Transform place{RotationFromAxisAngle({0, 1, 0}, 0.9f), {-0.1f, 0, 0.6f}};
        SetWorldFromFrame(place);
        const StageFunction paint = lights.SetupBikeLighting(
            {.position = place.translation, .shine = 0.5f, .surroundings = 1, .reflection = 0.6f});
        bike->Draw(0, {FullMipFilter, paint});

        SetWorldFromFrame({{}, {-2.2f, 0, 1.5f}});
        const StageFunction leather =
            lights.SetupRiderLighting({.position = {-2.2f, 0, 1.5f}, .surroundings = 1, .reflection = 0.05f});
        const Matrix3 bow = RotationFromAxisAngle({0, 0, 1}, -0.7f);
        const Vector3 waist{0, 1, 0};
        const Transform bones[] = {{}, {bow, waist - waist * bow}};
        rider->DrawSkinned(bones, 0, {FullMipFilter, leather});

        DrawSprite(glow.get(), {4, 2.4f, 12}, 2.5f, DepthTestOnly | Blended(BLEND_ADD) | NoFog);
    }

    std::unique_ptr<Mesh> road, ball, bike, rider;
    std::unique_ptr<Texture> surroundings, tree, glow;
};

/// How many pixels of a hundred differ by more than a shade, in the whole picture and outside the bike, whose
/// paint mirrors nothing without shaders.
struct Difference
{
    Difference(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b)
    {
        for (size_t i = 0; i < a.size(); ++i)
        {
            const bool differs = !ColoursAgree(a[i] | 0xFF000000, b[i] | 0xFF000000, 12);
            const size_t x = i % 640, y = i / 640;
            all += differs * 100.0 / double(a.size());
            besideBike += (differs && (x < 240 || x > 445 || y < 215 || y > 365)) * 100.0 / double(a.size());
        }
    }
    double all = 0, besideBike = 0;
};

TEST_F(SampleScene, LooksTheSameEveryWay)
{
    const auto draw = [&](const char* name)
    {
        Draw([&] { DrawScene(); });
        if (std::getenv("SAVE_PICTURES"))
            SavePictureAs(std::string("SampleScene.") + name);
        return Pixels(0, 0, 640, 480);
    };
    const std::vector<uint32_t> usual = draw("Usual");
    const auto brightness = [&](int top)
    {
        int sum = 0;
        for (int i = 0; i < 40 * 40; ++i)
            sum += int(Pixel(90 + i % 40, top + i / 40) & 0xFF);
        return sum / (40 * 40);
    };
    EXPECT_GT(brightness(195), brightness(285) + 20) << "the sun stands above the ball";
    for (const bool vertexShader : {true, false})
    {
        dx.pixelShader = false;
        dx.vertexShader = vertexShader;
        const Difference difference(usual, draw(vertexShader ? "NoPixelShaders" : "NoShaders"));
        EXPECT_LT(difference.besideBike, 0.1);
        EXPECT_GT(difference.all, 1) << "the bike's paint should mirror the sky";
    }
    dx.pixelShader = true;
    dx.vertexShader = true;

    SetScreen(MultisampleSpecial, 640, 480);
    EXPECT_LT(Difference(usual, draw("Special")).all, 0.1);
    SetGameStateFlags(InRace);
    CreatePostEffectTargets();
    EXPECT_GT(Difference(usual, draw("Bloom")).all, 10);
}
