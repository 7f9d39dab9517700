// The light of bikes and riders.

#include "TestFolder.h"

#include "common/ByteWriter.h"
#include "common/RadiosityWriter.h"
#include "core/Cheats.h"
#include "core/Log.h"
#include "render/LightSetup.h"
#include "render/PictureCheats.h"
#include "render/SceneSettings.h"

#include <bit>
#include <functional>

struct Lighting : TestFolder
{
    Lighting()
    {
        static std::string* text;
        text = &log;
        LogSink = [](const char* line) { *text += line; };
        lights.Reset();
    }
    ~Lighting() override
    {
        LogSink = nullptr;
        lights.Reset();
        scene.radiosity.factor = 0.25f;
    }

    /// A map of 8 x 4 texels, 10 units each, its first corner at (100, 200).
    void LoadMap(const std::vector<std::byte>& file)
    {
        Write("pcdata/light", file);
        ByteWriter bounds;
        for (const float bound : {-1000.0f, 7000.0f, 0.0f, 4000.0f})
            bounds.Float(bound);
        Write("pcdata/bounds", bounds.bytes);
        lights.LoadRadiosityMap("data|light");
        lights.LoadRadiosityBounds("data|bounds", {110, 5, 200});
    }

    LightSetup& lights = LightSetup::Instance();
    std::string log;
};

/// Two blocks by hand: white and black in the order that elsewhere stands for three colours, then pure red.
static std::vector<std::byte> MakeMap()
{
    ByteWriter file;
    for (const uint32_t word : {0u, 16u, 0u, 0x02300000u, 0u})
        file.U32(word);
    for (const uint32_t word : {0xFFFF0000u, 0x55E4E4E4u, 0xF800F800u, 0u})
        file.U32(word);
    return file.bytes;
}

#define EXPECT_LIGHT(x, z, r, g, b)                                                                          \
    {                                                                                                        \
        const LightColour light = lights.SampleRadiosity({float(x), 77, float(z)});                          \
        EXPECT_NEAR(light.red, r, 0.01) << x << ", " << z;                                                   \
        EXPECT_NEAR(light.green, g, 0.01) << x << ", " << z;                                                 \
        EXPECT_NEAR(light.blue, b, 0.01) << x << ", " << z;                                                  \
    }

TEST_F(Lighting, TheMapIsSampledBetweenItsTexels)
{
    EXPECT_LIGHT(100, 200, 128, 128, 128);
    LoadMap(MakeMap());
    EXPECT_LIGHT(100, 200, 0, 0, 0); // the first four texels: black, white, a third of white, two thirds
    EXPECT_LIGHT(110, 200, 248, 252, 248);
    EXPECT_LIGHT(120, 200, 248 / 3.0, 84, 248 / 3.0);
    EXPECT_LIGHT(130, 210, 248 * 2 / 3.0, 168, 248 * 2 / 3.0);
    EXPECT_LIGHT(102.5, 215, 62, 63, 62);
    EXPECT_LIGHT(100, 230, 248, 252, 248);                            // the last row is white
    EXPECT_LIGHT(135, 200, (248 * 2 / 3.0 + 248) / 2, 84, 248 / 3.0); // on the way to red
    for (const float far : {0.0f, 96.0f, -1e30f})
        EXPECT_LIGHT(far, 200, 0, 0, 0);
    EXPECT_LIGHT(1e30, 1e30, 248, 0, 0);
}

TEST_F(Lighting, LessColourThanTheMapHas)
{
    LoadMap(MakeMap());
    SetDirectionalLight({0, -1, 0}, {}, {});
    const float level = 248 / 128.0f / 3;
    for (const float factor : {0.0f, 0.25f, 1.0f})
    {
        scene.radiosity.factor = factor;
        ApplyRadiosityLight({170, 0, 200});
        const LightingFactors& factors = GetLight().factors;
        EXPECT_NEAR(factors.level, level, 1e-5);
        EXPECT_NEAR(factors.red, level + factor * (3 * level - level), 1e-5);
        EXPECT_NEAR(factors.blue, level - factor * level, 1e-5);
    }
    scene.radiosity.enable = false;
    ApplyRadiosityLight({170, 0, 200});
    EXPECT_EQ(GetLight().factors, LightingFactors());
    scene.radiosity.enable = true;
}

TEST_F(Lighting, DamagedMapsAreNamed)
{
    std::vector<std::byte> tooShort = MakeMap();
    tooShort.pop_back();
    std::vector<std::byte> tooWide = MakeMap();
    tooWide[14] = std::byte(0xF0);
    for (const auto& file : {tooShort, tooWide, std::vector<std::byte>()})
    {
        log.clear();
        LoadMap(file);
        EXPECT_NE(log.find("\"data|light\""), std::string::npos);
        EXPECT_LIGHT(170, 200, 128, 128, 128);
    }
    LoadMap(MakeMap());
    ByteWriter nowhere;
    for (int i = 0; i < 4; ++i)
        nowhere.Float(5);
    Write("pcdata/bounds", nowhere.bytes);
    lights.LoadRadiosityBounds("data|bounds", {});
    EXPECT_NE(log.find("\"data|bounds\""), std::string::npos);
    EXPECT_LIGHT(170, 200, 128, 128, 128);
    EXPECT_EQ(readErrors, 0);
}

TEST_F(Lighting, ToolsWriteMaps)
{
    Image picture(TEX_RGBA32);
    picture.Create(8, 4);
    for (int i = 0; i < 32; ++i)
        picture.SetPixel(i % 8, i / 8, i % 8 < 4 ? Colour{248, 0, 0} : Colour{0, 252, 128});
    LoadMap(MakeRadiosityMap(picture));
    EXPECT_LIGHT(110, 210, 248, 0, 0);
    EXPECT_LIGHT(160, 230, 0, 252, 128);
}

// How the textures of a mesh join

static Texture livery, normals, mirror, faint, toonLight, toonEdge;

TEST_F(Lighting, EveryMaterialHasItsStages)
{
    using Textures = std::array<Texture*, 4>;
    struct Case
    {
        const char* name;
        std::function<StageFunction()> setUp;
        int code;
        int ownStages; ///< of the mesh: its livery and maybe normals
        int stages;
        uint32_t stageBytes;
        Textures textures;
    };
    const LitObject object{.surroundings = 1, .reflection = 0.02f};
    const LitObject dull{.surroundings = 1, .reflection = 0.019f};
    const LitObject ghost{.fullBright = true};
    // clang-format off
    const Case cases[] = {
        {"paint", [&] { return lights.SetupBikeLighting(object); }, SHADER_BIKE, 1,
         3, 0x41680B0A, {&livery, nullptr, &mirror, nullptr}},
        {"dull paint", [&] { return lights.SetupBikeLighting(dull); }, SHADER_BIKE, 1,
         3, 0x41680B0A, {&livery, nullptr, &faint, nullptr}},
        {"lamps", [&] { return lights.SetupBikeLighting(object); }, SHADER_BIKE_2, 2,
         1, 0x9C, {&livery, &normals, nullptr, nullptr}},
        {"leather", [&] { return lights.SetupRiderLighting(object); }, SHADER_SKINNED, 2,
         4, 0x5B000001, {&livery, nullptr, nullptr, &normals}},
        {"a visor", [&] { return lights.SetupVisorLighting(object); }, SHADER_SKINNED, 1,
         3, 0x41680B0A, {&livery, nullptr, &mirror, nullptr}},
        {"a windscreen", [&] { return lights.SetupWindscreenLighting(object, false); }, SHADER_BIKE, 1,
         3, 0x0F1090, {&livery, nullptr, &mirror, nullptr}},
        {"a shiny windscreen", [&] { return lights.SetupWindscreenLighting(object, true); }, SHADER_BIKE, 1,
         3, 0x0F101090, {&livery, nullptr, &mirror, nullptr}},
        {"a ghost", [&] { return lights.SetupRiderLighting(ghost); }, SHADER_SKINNED, 1,
         3, 0x280B17, {&livery, nullptr, &mirror, nullptr}},
    };
    // clang-format on
    lights.SetReflectionTexture(&mirror);
    lights.faintReflection = &faint;
    const auto bind = [](const Case& c)
    {
        const StageFunction material = c.setUp();
        const bool two = c.ownStages == 2;
        StageTable table{.textures = {&livery, two ? &normals : nullptr},
                         .operations = {STAGE_TEXTURE, uint8_t(two ? STAGE_MUL : 0)},
                         .count = c.ownStages,
                         .shaderCode = c.code};
        material(table);
        return table;
    };
    for (const Case& c : cases)
    {
        SCOPED_TRACE(c.name);
        StageTable table = bind(c);
        EXPECT_EQ(table.count, c.stages);
        EXPECT_EQ(std::bit_cast<uint32_t>(table.operations), c.stageBytes);
        EXPECT_EQ(table.textures, c.textures);
        EXPECT_EQ(table.filters[1], -1) << "the setting for sharp light is off";

        dx.pixelShader = false;
        table = bind(c);
        EXPECT_EQ(table.count, 1);
        EXPECT_EQ(std::bit_cast<uint32_t>(table.operations), STAGE_TEXTURE);
        dx.pixelShader = true;
    }

    cheatTextures = {.toonLight = &toonLight, .toonEdge = &toonEdge};
    renderCheats[Cheat::Toon] = true;
    const StageTable table = bind(cases[0]);
    EXPECT_EQ(table.shaderCode, SHADER_TOON);
    EXPECT_EQ(table.textures, (Textures{&livery, &toonLight, &toonEdge, nullptr}));
    renderCheats[Cheat::Toon] = false;
    cheatTextures = {};
}
