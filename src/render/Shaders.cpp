#include "render/Shaders.h"

#include "core/Log.h"
#include "files/Channels.h"
#include "render/DisplaySettings.h"
#include "render/RenderState.h"
#include "render/ShaderTables.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <algorithm>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>

// Programs. Their texts are read once and kept, for the day when the device is lost.

class ProgramFiles : public LosableResource
{
public:
    ProgramFiles(platform::Shader::Stage stage, const char* folder, const char* failure)
        : stage(stage), folder(folder), failure(failure)
    {
    }

    /// Null when the program can't run on this device.
    const platform::Shader* Find(const char* name)
    {
        const auto found = programs.find(name);
        if (found == programs.end())
            return nullptr;
        if (!found->second.shader)
            Compile(name, found->second);
        return &found->second.shader;
    }

    void Load(const char* name)
    {
        const std::string path = FormatText("%s/%s.%cso", folder, name, folder[0]);
        ChannelError error;
        const std::vector<std::byte> bytes = ReadWholeFile(path, &error);
        if (error != ChannelError::None)
            FatalError("A shader program can't be read", path.c_str());
        if (bytes.empty() || std::find(bytes.begin(), bytes.end(), std::byte(0)) != bytes.end())
            FatalError(failure, (path + ": no text").c_str());
        Program& program = programs[name];
        program.text.assign(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        Compile(name, program);
    }

    void Lose() override
    {
        for (auto& [name, program] : programs)
            program.shader = {};
    }
    /// Each program comes back when a draw asks for it: all of them together take a while.
    void Restore() override {}

private:
    struct Program
    {
        std::string text;
        platform::Shader shader;
    };

    void Compile(const std::string& name, Program& program)
    {
        std::string error;
        program.shader = platform::Shader(stage, program.text, &error);
        if (!program.shader)
            FatalError(failure, FormatText("%s: %s", name, error).c_str());
    }

    const platform::Shader::Stage stage;
    const char *const folder, *const failure;
    std::unordered_map<std::string, Program> programs;
};

static std::unique_ptr<ProgramFiles> vertexFiles, pixelFiles;
/// What was looked up once, missing combinations included.
static std::unordered_map<uint32_t, const VertexProgramRecord*> vertexChoices;
static std::unordered_map<uint32_t, const PixelProgramRecord*> pixelChoices;

void CreateVertexShaders()
{
    vertexFiles = std::make_unique<ProgramFiles>(platform::Shader::Stage::Vertex, "vshader",
                                                 "CreateVertexShader() failed");
    for (const VertexProgramRecord& record : vertexPrograms)
        if (!vertexFiles->Find(record.name))
            vertexFiles->Load(record.name);
}

static bool NeedsPs20(const PixelProgramRecord& record)
{
    const uint32_t operation = record.key & 0x1F;
    return operation >= 0x1D && operation <= 0x1F;
}

void CreatePixelShaders()
{
    pixelFiles = std::make_unique<ProgramFiles>(platform::Shader::Stage::Pixel, "pshader",
                                                "CreatePixelShader() failed");
    for (const PixelProgramRecord& record : pixelPrograms)
        if (!pixelFiles->Find(record.name) && (dx.ps20 || !NeedsPs20(record)))
            pixelFiles->Load(record.name);
}

/// What a race can draw with. A test rides in the rain and fails when a pair is missing.
struct ProgramPair
{
    const char *vertex, *pixel;
    bool alphaTest = false;
};
static constexpr ProgramPair racePrograms[] = {
    {"gouraud", "gouraud"},
    {"flat", "gouraud"},
    {"gouraud_tex1", "tex"},
    {"gouraud_tex1", "tex_gouraudalpha"},
    {"gouraud_tex1", "tex_gouraudalpha_rgb"},
    // the circuit
    {"gouraud_tex1_fog", "tex_fog"},
    {"gouraud_tex1_fog", "tex_fog", true},
    {"gouraud_tex2_fog", "tex_mul2_fog"},
    {"gouraud_tex2_fog", "tex_mul2_fog", true},
    {"gouraud_tex2_fog", "tex_alphablend_fog"},
    {"gouraud_tex3_fog", "tex_mul2_mul2_fog"},
    {"gouraud_tex3_fog", "tex_alphablend_mul2_fog"},
    {"gouraud_tex4", "detailblur"},
    {"sunny_tex2_fog", "tex_sunny_mul2_fog"},
    {"sunny_tex3_fog", "tex_sunny_mul2_mul2_fog"},
    {"wet_tex2_fog", "tex_wet_mul2_fog"},
    {"wet_tex3_fog", "tex_wet_mul2_mul2_fog"},
    {"glass_tex1_fog", "tex_glass_fog"},
    {"faceme_tex1", "tex_fog", true},
    {"water_reflect", "water_reflect", true},
    {"sea_floor", "sea_floor"},
    // bikes and riders
    {"bike_tex1_fog", "lamp"},
    {"bike_tex1_fog", "lamp", true},
    {"bike_tex1_fog", "tex0emissive", true},
    {"bike_tex3_fog", "tex_rad_shine_damage_fog", true},
    {"bike_tex4_fog", "tex_rad_shine_damage_fog", true},
    {"bike_tex3_fog", "tex_rad_shine_damage_fog"}, // see-through: players who are away, and ghosts
    {"bike_tex4_fog", "tex_rad_shine_damage_fog"},
    {"animated_tex3_fog", "tex_rad_shine_damage_fog"},
    {"bike_tex3_fog", "windscreen"},
    {"animated", "gouraud"},
    {"animated_tex3_fog", "tex_rad_shine_damage_fog", true},
    {"animated_tex4_fog", "tex_normal_map_fog", true},
    {"lit_tex1", "tex"},
    {"lit_tex1_fog", "tex_fog"}, // loose objects
    // what they stir up, and what the lens sees of it
    {"gouraud_tex1_fog", "tex_gouraudalpha_fog"},
    {"gouraud_tex1_fog", "tex_gouraudalpha_fog", true},
    {"particles", "tex_psprite_fog"},
    {"particles", "tex_psprite_premul_fog"},
    {"water_trail", "tex_gouraudalpha_fog", true},
    {"droplets", "m3x2"},
    {"gouraud_tex1", "bloom_extract"},
    {"gouraud_tex1", "bloom_blur"},
    {"gouraud_tex2", "bloom_combine"},
    {"gouraud_tex3", "bloom_combine_grain"},
    {"gouraud_tex1", "speed"},
    {"gouraud_tex2", "speed_glow"},
    {"gouraud_tex3", "speed_glow_grain"},
};

void PrepareRacePrograms()
{
    for (const auto& [vertex, pixel, alphaTest] : racePrograms)
        if (const platform::Shader* const half = pixelFiles ? pixelFiles->Find(pixel) : nullptr)
        {
            const std::string refusal =
                platform::PrepareProgram(*vertexFiles->Find(vertex), *half, alphaTest);
            if (!refusal.empty())
                LogPrintf("The driver refuses \"%s\" with \"%s\": %s\n", vertex, pixel, refusal);
        }
}

// Choosing a program. A draw that has none of its own gets the nearest one, and the log says so once.

static int Distance(const VertexProgramKey& wanted, const VertexProgramKey& offered)
{
    if (wanted.code != offered.code)
        return 1000;
    return 10 * std::abs(wanted.stages - offered.stages) + 4 * (wanted.generated != offered.generated) +
           (wanted.fog != offered.fog);
}

static const VertexProgramRecord& ChooseVertexProgram(const VertexProgramKey& key)
{
    const uint32_t packed = uint32_t(key.code) << 24 | key.stages << 16 | key.generated << 8 | key.fog;
    const VertexProgramRecord*& choice = vertexChoices[packed];
    if (choice)
        return *choice;
    choice = std::min_element(std::begin(vertexPrograms), std::end(vertexPrograms),
                              [&](const VertexProgramRecord& a, const VertexProgramRecord& b)
                              { return Distance(key, a.key) < Distance(key, b.key); });
    if (Distance(key, choice->key) > 1) // fog alone makes no difference to a draw without it
        LogPrintf("No vertex program for code %d, textures %d, ground %d, fog %d: using \"%s\"\n", key.code,
                  key.stages, key.generated, key.fog, choice->name);
    return *choice;
}

static const PixelProgramRecord* FindPixelProgram(uint32_t key)
{
    const auto found = std::find_if(std::begin(pixelPrograms), std::end(pixelPrograms),
                                    [&](const PixelProgramRecord& record) { return record.key == key; });
    return found == std::end(pixelPrograms) ? nullptr : found;
}

static const PixelProgramRecord& ChoosePixelProgram(uint32_t key)
{
    const PixelProgramRecord*& choice = pixelChoices[key];
    if (choice)
        return *choice;
    if ((choice = FindPixelProgram(key)))
        return *choice;
    if (!(choice = FindPixelProgram(key ^ STAGE_FOG)))
    {
        choice = dx.pshaderPinkify ? FindPixelProgram(0x181F1F) : &pixelPrograms[0];
        LogPrintf("No pixel program for stages %08x: using \"%s\"\n", key, choice->name);
    }
    return *choice;
}

// Constants

static uint32_t validGroups = 0;
static VertexProgramKey currentKey;
static GroundedStage currentGround;
static float lightLength = 0; ///< of the direction in its register
static Vector4 scrolls[4];    ///< of each stage's texture
static LightMapPlace lightMap;

static void SetRegister(int index, const Vector4& value)
{
    SetVertexConstants(index, {&value, 1});
}

void SetVertexConstants(int first, std::span<const Vector4> values)
{
    platform::SetVertexConstants(first, {&values.data()->x, values.size() * 4});
}

void SetPixelConstants(int first, std::span<const Vector4> values)
{
    platform::SetPixelConstants(first, {&values.data()->x, values.size() * 4});
}

void SetShaderColourConstant(int index, float red, float green, float blue, float alpha)
{
    const auto limited = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    const Vector4 value{limited(red), limited(green), limited(blue), limited(alpha)};
    SetPixelConstants(index, {&value, 1});
}

void InvalidateConstants(uint32_t groups)
{
    validGroups &= ~groups;
}

void SetLightMapPlace(const LightMapPlace& place)
{
    lightMap = place;
    InvalidateConstants(CONSTANTS_LIGHT_MAP);
}
void SetStageScroll(int stage, float u, float v)
{
    scrolls[stage] = {u, v, 0, 0};
}

/// A direction of the world as seen by an object whose axes are turned, not skewed.
static Vector3 ToObject(const Vector3& direction)
{
    const auto& m = GetTransforms().world.m;
    return {direction.x * m[0][0] + direction.y * m[0][1] + direction.z * m[0][2],
            direction.x * m[1][0] + direction.y * m[1][1] + direction.z * m[1][2],
            direction.x * m[2][0] + direction.y * m[2][1] + direction.z * m[2][2]};
}

static Vector3 PlaceInObject(const Vector3& place)
{
    const TransformState& transforms = GetTransforms();
    const auto& m = transforms.world.m;
    const Matrix3 inverse = InvertMatrix3(
        {{{m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {m[2][0], m[2][1], m[2][2]}}});
    return (place - Vector3{m[3][0], m[3][1], m[3][2]}) * inverse * (1.0f / transforms.worldScale);
}

/// The camera's axis that runs across the screen, turned level.
static Vector3 SidewaysAxis()
{
    const auto& view = GetTransforms().view.m;
    return Vec3Normalise({view[0][0], 0, view[2][0]});
}

static void SendMatrix()
{
    const auto& m = GetTransforms().worldViewProjection.m;
    Vector4 columns[4];
    for (int i = 0; i < 4; ++i)
        columns[i] = {m[0][i], m[1][i], m[2][i], m[3][i]};
    SetVertexConstants(RegisterTransform, columns);
}

static void SendFog()
{
    const FogRange& fog = GetFogRange();
    const auto& m = GetTransforms().worldViewProjection.m;
    const float span = fog.start == fog.end ? -1e-3f : fog.start - fog.end;
    SetRegister(RegisterFog, {m[0][2] / span, m[1][2] / span, m[2][2] / span, (m[3][2] - fog.end) / span});
}

static void SendLight()
{
    const DirectionalLight& light = GetLight();
    const auto& [level, red, green, blue] = light.factors;
    const Vector4 colours[] = {
        {light.ambient.red * red, light.ambient.green * green, light.ambient.blue * blue, 1},
        {light.diffuse.red * level, light.diffuse.green * level, light.diffuse.blue * level, 0}};
    SetVertexConstants(RegisterLight, colours);
}

static void SendLightDirection(float length)
{
    lightLength = length;
    SetRegister(RegisterLightDirection,
                Vec4FromVec3(Vec3Normalise(ToObject(GetLight().direction)) * -length, 0));
}

/// Where bikes and riders look up the light on the track.
static void SendLightMap()
{
    const auto& m = GetTransforms().world.m;
    const float scale = GetTransforms().worldScale;
    const auto [originX, originZ, scaleX, scaleZ] = lightMap;
    const auto along = [&](int axis, float factor, float origin)
    {
        return Vector4{m[0][axis] * scale * factor, m[1][axis] * scale * factor, m[2][axis] * scale * factor,
                       (m[3][axis] - origin) * factor};
    };
    const Vector4 uAndV[] = {along(0, scaleX, originX), along(2, scaleZ, originZ)};
    SetVertexConstants(RegisterLightMap, uAndV);
}

/// What reflections and highlights are worked out from.
static void SendEye()
{
    const Vector4 values[] = {Vec4FromVec3(PlaceInObject(GetTransforms().cameraPosition), 1),
                              Vec4FromVec3(Vec3Normalise(ToObject(SidewaysAxis())), 0),
                              Vec4FromVec3(Vec3Normalise(ToObject({0, 1, 0})), 0)};
    SetVertexConstants(RegisterEye, values);
}

static uint32_t GroupsOf(int code)
{
    switch (code)
    {
    case SHADER_WET:
    case SHADER_WET_GROUNDED:
    case SHADER_SUNNY:
    case SHADER_SUNNY_GROUNDED:
    case SHADER_GLASS:
    case SHADER_FACEME:
        return CONSTANTS_MATRIX | CONSTANTS_CAMERA | CONSTANTS_VIEW;
    case SHADER_LIT:
    case SHADER_SPECULAR:
    case SHADER_TOON:
    case SHADER_SKINNED_TOON:
        return CONSTANTS_MATRIX | CONSTANTS_LIGHT | CONSTANTS_LIGHT_DIRECTION | CONSTANTS_EYE;
    case SHADER_BIKE:
    case SHADER_BIKE_2:
    case SHADER_SKINNED:
        return CONSTANTS_MATRIX | CONSTANTS_LIGHT | CONSTANTS_LIGHT_DIRECTION | CONSTANTS_LIGHT_MAP |
               CONSTANTS_EYE;
    case SHADER_SHADOW:
    case SHADER_SKINNED_SHADOW:
        return CONSTANTS_MATRIX | CONSTANTS_LIGHT_DIRECTION;
    case SHADER_WATER:
    case SHADER_PARTICLES:
        return CONSTANTS_MATRIX | CONSTANTS_LIGHT_DIRECTION | CONSTANTS_EYE;
    default:
        return CONSTANTS_MATRIX;
    }
}

static bool HasBones(int code)
{
    return code == SHADER_SKINNED || code == SHADER_SKINNED_SHADOW || code == SHADER_SKINNED_TOON;
}

/// How long the direction to the light is in its register. Shadows are extruded the other way, by 5 units.
static float LightLength(int code)
{
    return code == SHADER_SHADOW           ? -5 / GetTransforms().worldScale
           : code == SHADER_SKINNED_SHADOW ? -5.0f
                                           : 1.0f;
}

void UploadShaderConstants()
{
    const int code = currentKey.code;
    const uint32_t wanted = GroupsOf(code) | (currentKey.fog ? CONSTANTS_FOG : 0u);
    const uint32_t missing = wanted & ~validGroups;
    if (missing & CONSTANTS_CAMERA)
        SetRegister(RegisterCamera, Vec4FromVec3(GetTransforms().cameraPosition, 1));
    if (missing & CONSTANTS_VIEW)
        SetRegister(RegisterSideways, Vec4FromVec3(SidewaysAxis(), 1));
    if (missing & CONSTANTS_LIGHT)
        SendLight();
    if (missing & CONSTANTS_LIGHT_DIRECTION ||
        (wanted & CONSTANTS_LIGHT_DIRECTION && lightLength != LightLength(code)))
        SendLightDirection(LightLength(code));
    if (missing & CONSTANTS_MATRIX)
        SendMatrix();
    if (missing & CONSTANTS_FOG)
        SendFog();
    if (missing & CONSTANTS_LIGHT_MAP)
        SendLightMap();
    if (missing & CONSTANTS_EYE)
        SendEye();
    validGroups |= wanted;

    if (currentGround.stage >= 0)
        SetRegister(RegisterGround, {currentGround.scale, currentGround.scale, 0, 0});
    if (!HasBones(code))
        SetVertexConstants(RegisterScroll, scrolls);
}

// Binding

void CommitStreamState(int shaderCode, int stages, const GroundedStage& grounded)
{
    const bool isGrounded = grounded.stage >= 0 && (shaderCode == SHADER_GOURAUD ||
                                                    shaderCode == SHADER_WET || shaderCode == SHADER_SUNNY);
    currentKey = {uint8_t(isGrounded ? shaderCode + 1 : shaderCode), uint8_t(stages),
                  uint8_t(isGrounded ? grounded.stage : 0), nextDraw.state.fog};
    currentGround = isGrounded ? grounded : GroundedStage{};

    const VertexProgramRecord& record = ChooseVertexProgram(currentKey);
    nextDraw.vertexShader = vertexFiles ? vertexFiles->Find(record.name) : nullptr;
    nextDraw.layout = record.layout;
}

static void SelectPixelProgram(uint32_t key)
{
    nextDraw.pixelShader = pixelFiles ? pixelFiles->Find(ChoosePixelProgram(key).name) : nullptr;
}

void SelectPixelShader(uint32_t stageBytes)
{
    SelectPixelProgram(stageBytes | (nextDraw.state.fog ? STAGE_FOG : 0u));
}

void SelectCombiner(const CombinerStages& stages)
{
    const Vector4 value{float(stages.firstPlace), float(stages.vertexColour),
                        float(stages.textureAlpha + 2 * stages.vertexAlpha), stages.second};
    SetPixelConstants(30, {&value, 1});
    SelectPixelProgram(STAGE_POINT);
}

void ResetVertexShaderState()
{
    if (dx.reloadVertexShaders && vertexFiles)
    {
        dx.reloadVertexShaders.SetValidated(false);
        CreateVertexShaders();
    }
    validGroups = 0;
    SetRegister(RegisterNeutral, {dx.modulate2x ? 0.5f : 1.0f, 0, 0, 0});
}

void ResetPixelShaderState()
{
    if (dx.reloadPixelShaders && pixelFiles)
    {
        dx.reloadPixelShaders.SetValidated(false);
        CreatePixelShaders();
    }
    const Vector4 doubling{dx.modulate2x ? 2.0f : 1.0f, 0, 0, 0};
    SetPixelConstants(31, {&doubling, 1});
}
