#pragma once
// Shader programs. A draw names a family of vertex programs by its code; the stage bytes of its textures
// (TextureStages.h) name the pixel program. The programs are text files in the data folder, made from
// assets/shaders/.

#include "core/Maths.h"
#include "platform/Graphics.h"

#include <cstdint>
#include <span>

/// What a draw is, as far as its vertices and light are concerned.
enum ShaderCode : int
{
    SHADER_KEEP = 0, ///< the programs of the previous draw
    SHADER_FLAT = 1,
    SHADER_GOURAUD = 2,  ///< vertex colours: the batch, most of the track
    SHADER_GROUNDED = 3, ///< the one above, with a texture on the ground; likewise the other GROUNDED ones
    SHADER_WET = 4,      ///< a road that mirrors
    SHADER_WET_GROUNDED = 5,
    SHADER_SUNNY = 6, ///< a road that shines
    SHADER_SUNNY_GROUNDED = 7,
    SHADER_GLASS = 8,
    SHADER_LIT = 9,
    SHADER_SPECULAR = 10,
    SHADER_BIKE = 11,
    SHADER_SKINNED = 12,
    SHADER_SHADOW = 13, ///< a shadow's volume, extruded along the light
    SHADER_SKINNED_SHADOW = 14,
    SHADER_TOON = 15,
    SHADER_SKINNED_TOON = 16,
    SHADER_FACEME = 17, ///< turned to the viewer
    SHADER_WATER_TRAIL = 18,
    SHADER_DROPLETS = 19,
    SHADER_PARTICLES = 20,
    SHADER_BUMP = 21,
    SHADER_BIKE_2 = 22, ///< its lamps, which shine by themselves
    SHADER_WATER = 23,
    SHADER_SEA_FLOOR = 24,
};

/// Read every program once. One that is missing or broken ends the game.
void CreateVertexShaders();
void CreatePixelShaders();
/// Links what a race can draw with, so that it doesn't stutter when rain first appears.
void PrepareRacePrograms();

/// What vertex programs read; assets/shaders/vertex.glsl has a name for each.
enum VertexRegister : int
{
    // The engine looks after these.
    RegisterNeutral = 1,
    RegisterCamera = 3,
    RegisterSideways = 4,
    RegisterLight = 6, ///< ambient, diffuse
    RegisterLightDirection = 8,
    RegisterTransform = 9, ///< four
    RegisterFog = 13,
    RegisterGround = 15,   ///< groundScale
    RegisterLightMap = 17, ///< u and v
    RegisterEye = 20,      ///< eye, objectSide, objectUp
    RegisterScroll = 25,   ///< four
    // Bikes and riders: LightSetup.h
    RegisterEnvironment = 5,
    RegisterFresnel = 19,
    // What a draw brings along. These overlap: fill them right before it.
    RegisterBones = 24,     ///< three each
    RegisterParticles = 29, ///< ticks and what follows it
    RegisterSeaFloor = 31,  ///< waterSurface, murk
    RegisterWater = 33,     ///< pictureScale and what follows it
    RegisterTrail = 40,     ///< trailRamps, trailLight, trailAlpha
    RegisterTrailGrowth = 41,
};
void SetVertexConstants(int first, std::span<const Vector4> values);
/// Each channel is clamped to 0 to 1.
void SetShaderColourConstant(int index, float red, float green, float blue, float alpha);
/// As they are.
void SetPixelConstants(int first, std::span<const Vector4> values);

/// How world places lie on the track's light map: u = (x - originX) x scaleX, v likewise with z.
struct LightMapPlace
{
    float originX = 0, originZ = 0, scaleX = 0, scaleZ = 0;
};
void SetLightMapPlace(const LightMapPlace& place);

// For the other files of this folder

/// A texture whose coordinates come from the ground.
struct GroundedStage
{
    int stage = -1; ///< none
    float scale = 0;
};
/// Chooses the vertex program of the next draws.
void CommitStreamState(int shaderCode, int stages, const GroundedStage& grounded = {});
/// Chooses their pixel program.
void SelectPixelShader(uint32_t stageBytes);

/// One or two textures under the vertex colour, for passes that the blend mode puts together.
struct CombinerStages
{
    int firstPlace = 0;       ///< coordinates of the first texture; the second one takes the next
    bool vertexColour = true; ///< off: the textures alone
    bool textureAlpha = true, vertexAlpha = true;
    float second = 0; ///< the second texture is multiplied by this; 0: there is none
};
void SelectCombiner(const CombinerStages& stages);

void SetStageScroll(int stage, float u, float v);
/// Sends those changed values that the vertex program of the next draw reads.
void UploadShaderConstants();
/// Once a frame.
void ResetVertexShaderState();
void ResetPixelShaderState();

/// Numbers that the next draw has to work out again.
enum ConstantGroup : uint32_t
{
    CONSTANTS_CAMERA = 0x001,
    CONSTANTS_VIEW = 0x002,
    CONSTANTS_LIGHT = 0x004,
    CONSTANTS_LIGHT_DIRECTION = 0x008,
    CONSTANTS_MATRIX = 0x010,
    CONSTANTS_FOG = 0x020,
    CONSTANTS_LIGHT_MAP = 0x040,
    CONSTANTS_EYE = 0x080, ///< the camera as the object sees it
    CONSTANTS_OF_CAMERA = CONSTANTS_CAMERA | CONSTANTS_VIEW | CONSTANTS_EYE,
    CONSTANTS_OF_WORLD =
        CONSTANTS_LIGHT_DIRECTION | CONSTANTS_MATRIX | CONSTANTS_FOG | CONSTANTS_LIGHT_MAP | CONSTANTS_EYE,
};
void InvalidateConstants(uint32_t groups);
