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
    SHADER_KEEP = 0, ///< the programs of the draw before
    SHADER_FLAT = 1,
    SHADER_GOURAUD = 2, ///< vertex colours: the batch, most of the track
    SHADER_GENERATED = 3,
    SHADER_WET = 4,   ///< a road that mirrors
    SHADER_SUNNY = 6, ///< a road that shines
    SHADER_GLASS = 8,
    SHADER_LIT = 9,
    SHADER_SPECULAR = 10,
    SHADER_BIKE = 11,
    SHADER_SKINNED = 12,
    SHADER_SHADOW = 13, ///< a shadow's volume, drawn out along the light
    SHADER_SKINNED_SHADOW = 14,
    SHADER_TOON = 15,
    SHADER_SKINNED_TOON = 16,
    SHADER_FACEME = 17, ///< turned to the viewer
    SHADER_WATER_TRAIL = 18,
    SHADER_DROPLETS = 19,
    SHADER_PARTICLES = 20,
    SHADER_BUMP = 21,
    SHADER_BIKE_2 = 22,
    SHADER_WATER = 23,
    SHADER_SEA_FLOOR = 24,
};

/// Read every program once. One that is missing or broken ends the program.
void CreateVertexShaders();
void CreatePixelShaders();

/// Registers that a caller fills itself; the engine looks after the others. c24 on are the bones, three
/// registers each.
void SetVertexConstants(int first, std::span<const Vector4> values);
/// Each channel is brought into 0 to 1.
void SetShaderColourConstant(int index, float red, float green, float blue, float alpha);
/// As they are.
void SetPixelConstants(int first, std::span<const Vector4> values);

/// Factors that a mesh brings along.
void SetMeshFactor(float factor);
void SetSkinScale(float scale);

/// Where a bike or rider stands, for its light.
void SetObjectLight(const Vector3& position);
/// How world places lie on the track's light map: u = (x - originX) x scaleX, v likewise with z.
struct LightMapPlace
{
    float originX = 0, originZ = 0, scaleX = 0, scaleZ = 0;
};
void SetLightMapPlace(const LightMapPlace& place);

/// The water's own constants; src/view/ fills them in when codes 23 and 24 are drawn.
extern void (*WaterConstantsHook)(int shaderCode);

// Between this folder's files

/// The vertex program for a code and a number of textures; the first texture with generated coordinates is
/// found among the bound ones.
void CommitStreamState(int shaderCode, int stages);
void SelectPixelShader(uint32_t stageBytes);
/// Once a frame.
void ResetVertexShaderState();
void ResetPixelShaderState();

/// Numbers that have changed and must reach the shaders with the next draw.
enum ConstantGroup : uint32_t
{
    CONSTANTS_CAMERA = 0x001,
    CONSTANTS_VIEW = 0x002,
    CONSTANTS_LIGHT = 0x004,
    CONSTANTS_LIGHT_DIRECTION = 0x008,
    CONSTANTS_MATRIX = 0x010,
    CONSTANTS_FOG = 0x020,
    CONSTANTS_SCALE = 0x040,
    CONSTANTS_OBJECT = 0x080,
    CONSTANTS_TEXTURE = 0x100,
};
void InvalidateConstants(uint32_t groups);
