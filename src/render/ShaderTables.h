#pragma once
// The shader programs by name: which draw each of them serves and which vertices it reads. The game looks
// them up here; tools/shaders/ writes a file for each.

#include "platform/Graphics.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"

#include <array>
#include <cstdint>

// Vertices. The parts of a vertex follow each other without gaps.

struct VertexPart
{
    platform::VertexInput input;
    platform::VertexType type;
};

template <size_t N>
consteval std::array<platform::VertexElement, N> Packed(const VertexPart (&parts)[N])
{
    std::array<platform::VertexElement, N> elements{};
    int offset = 0;
    for (size_t i = 0; i < N; ++i)
    {
        elements[i] = {parts[i].input, parts[i].type, uint8_t(offset)};
        offset += BytesOf(parts[i].type);
    }
    return elements;
}

namespace layouts
{
using enum platform::VertexInput;
using T = platform::VertexType;
constexpr VertexPart place{Position, T::Float3}, place4{Position, T::Float4}, normal{Normal, T::Float3},
    colour{platform::VertexInput::Colour, T::Colour}, bones{BlendWeight, T::Colour},
    tangent{Tangent, T::Colour}, uv0{Texture0, T::Float2}, uv1{Texture1, T::Float2}, uv2{Texture2, T::Float2},
    uv3{Texture3, T::Float2};

inline constexpr auto bare = Packed({place});
inline constexpr auto water = Packed({place, {Texture0, T::Float1}});
inline constexpr auto textured = Packed({place, uv0});
inline constexpr auto coloured0 = Packed({place, colour});
inline constexpr auto coloured1 = Packed({place, colour, uv0});
inline constexpr auto coloured2 = Packed({place, colour, uv0, uv1});
inline constexpr auto coloured3 = Packed({place, colour, uv0, uv1, uv2});
inline constexpr auto coloured4 = Packed({place, colour, uv0, uv1, uv2, uv3});
inline constexpr auto glass = Packed({place, normal, colour, uv0});
inline constexpr auto solid = Packed({place, normal});
inline constexpr auto solidTextured = Packed({place, normal, uv0});
inline constexpr auto bike = Packed({place, normal, colour, uv0, tangent});
inline constexpr auto bonedBare = Packed({place, bones});
inline constexpr auto bonedSolid = Packed({place, normal, bones});
inline constexpr auto boned = Packed({place, normal, colour, bones, uv0, tangent});
inline constexpr auto facing = Packed({place4, colour, uv0});
inline constexpr auto trail =
    Packed({place, normal, {Texture0, T::Float1}, {Texture1, T::Float1}, {BlendWeight, T::Float1}});
inline constexpr auto droplet = Packed({place4, normal, {Texture0, T::Colour}});
inline constexpr auto particle = Packed({place, normal, colour, {BlendWeight, T::Float1}});
}

/// A draw as vertex programs know it.
struct VertexProgramKey
{
    uint8_t code = 0;      ///< ShaderCode
    uint8_t stages = 0;    ///< textures
    uint8_t generated = 0; ///< the stage whose texture lies on the ground
    bool fog = false;

    constexpr bool operator==(const VertexProgramKey&) const = default;
};

struct VertexProgramRecord
{
    const char* name;
    VertexProgramKey key;
    platform::VertexLayout layout;
};

/// The first one serves where nothing else fits.
inline constexpr VertexProgramRecord vertexPrograms[] = {
    {"flat", {SHADER_FLAT, 0, 0, false}, layouts::bare},
    {"flat_fog", {SHADER_FLAT, 0, 0, true}, layouts::bare},
    {"tex1_fog", {SHADER_FLAT, 1, 0, true}, layouts::textured},
    {"gouraud", {SHADER_GOURAUD, 0, 0, false}, layouts::coloured0},
    {"gouraud_tex1", {SHADER_GOURAUD, 1, 0, false}, layouts::coloured1},
    {"gouraud_tex2", {SHADER_GOURAUD, 2, 0, false}, layouts::coloured2},
    {"gouraud_tex3", {SHADER_GOURAUD, 3, 0, false}, layouts::coloured3},
    {"gouraud_tex4", {SHADER_GOURAUD, 4, 0, false}, layouts::coloured4},
    {"gouraud_fog", {SHADER_GOURAUD, 0, 0, true}, layouts::coloured0},
    {"gouraud_tex1_fog", {SHADER_GOURAUD, 1, 0, true}, layouts::coloured1},
    {"gouraud_tex2_fog", {SHADER_GOURAUD, 2, 0, true}, layouts::coloured2},
    {"gouraud_tex3_fog", {SHADER_GOURAUD, 3, 0, true}, layouts::coloured3},
    {"gouraud_tex2_sel2", {SHADER_GOURAUD, 2, 1, false}, layouts::coloured2},
    {"gouraud_tex2_sel2_fog", {SHADER_GOURAUD, 2, 1, true}, layouts::coloured2},
    {"gouraud_tex3_sel2_fog", {SHADER_GOURAUD, 3, 1, true}, layouts::coloured3},
    {"gouraud_tex3_sel3_fog", {SHADER_GOURAUD, 3, 2, true}, layouts::coloured3},
    {"gouraud_tex2_gen2_fog", {SHADER_GROUNDED, 2, 1, true}, layouts::coloured1},
    {"gouraud_tex3_gen2_fog", {SHADER_GROUNDED, 3, 1, true}, layouts::coloured2},
    {"gouraud_tex3_gen3_fog", {SHADER_GROUNDED, 3, 2, true}, layouts::coloured2},
    {"wet_tex1_fog", {SHADER_WET, 2, 0, true}, layouts::coloured1},
    {"wet_tex2_fog", {SHADER_WET, 3, 0, true}, layouts::coloured2},
    {"wet_tex3_fog", {SHADER_WET, 4, 0, true}, layouts::coloured3},
    {"wet_tex2_gen2_fog", {SHADER_WET_GROUNDED, 3, 2, true}, layouts::coloured1},
    {"wet_tex3_gen2_fog", {SHADER_WET_GROUNDED, 4, 2, true}, layouts::coloured2},
    {"sunny_tex1_fog", {SHADER_SUNNY, 2, 0, true}, layouts::coloured1},
    {"sunny_tex2_fog", {SHADER_SUNNY, 3, 0, true}, layouts::coloured2},
    {"sunny_tex3_fog", {SHADER_SUNNY, 4, 0, true}, layouts::coloured3},
    {"sunny_tex2_gen2_fog", {SHADER_SUNNY_GROUNDED, 3, 2, true}, layouts::coloured1},
    {"sunny_tex3_gen2_fog", {SHADER_SUNNY_GROUNDED, 4, 2, true}, layouts::coloured2},
    {"glass_tex1_fog", {SHADER_GLASS, 2, 0, true}, layouts::glass},
    {"noglass_tex1_fog", {SHADER_GLASS, 1, 0, true}, layouts::glass},
    {"lit_fog", {SHADER_LIT, 0, 0, true}, layouts::solid},
    {"lit_tex1", {SHADER_LIT, 1, 0, false}, layouts::solidTextured},
    {"lit_tex1_fog", {SHADER_LIT, 1, 0, true}, layouts::solidTextured},
    {"spec_tex1", {SHADER_SPECULAR, 1, 0, false}, layouts::solidTextured},
    {"bike_tex1_fog", {SHADER_BIKE, 1, 0, true}, layouts::bike},
    {"bike_tex2_fog", {SHADER_BIKE, 2, 0, true}, layouts::bike},
    {"bike_tex3_fog", {SHADER_BIKE, 3, 0, true}, layouts::bike},
    {"bike_tex4_fog", {SHADER_BIKE, 4, 0, true}, layouts::bike},
    {"bike_tex1_fog", {SHADER_BIKE_2, 1, 0, true}, layouts::bike},
    {"bike_tex2_fog", {SHADER_BIKE_2, 2, 0, true}, layouts::bike},
    {"bike_tex3_fog", {SHADER_BIKE_2, 3, 0, true}, layouts::bike},
    {"bike_tex4_fog", {SHADER_BIKE_2, 4, 0, true}, layouts::bike},
    {"animated", {SHADER_SKINNED, 0, 0, false}, layouts::bonedBare},
    {"animated_fog", {SHADER_SKINNED, 0, 0, true}, layouts::bonedBare},
    {"animated_tex1_fog", {SHADER_SKINNED, 1, 0, true}, layouts::boned},
    {"animated_tex2_fog", {SHADER_SKINNED, 2, 0, true}, layouts::boned},
    {"animated_tex3_fog", {SHADER_SKINNED, 3, 0, true}, layouts::boned},
    {"animated_tex4_fog", {SHADER_SKINNED, 4, 0, true}, layouts::boned},
    {"shadow", {SHADER_SHADOW, 0, 0, false}, layouts::solid},
    {"animated_shadow", {SHADER_SKINNED_SHADOW, 0, 0, false}, layouts::bonedSolid},
    {"toon", {SHADER_TOON, 3, 0, true}, layouts::bike},
    {"animated_toon", {SHADER_SKINNED_TOON, 3, 0, true}, layouts::boned},
    {"faceme_tex1", {SHADER_FACEME, 1, 0, true}, layouts::facing},
    {"water_trail", {SHADER_WATER_TRAIL, 1, 0, true}, layouts::trail},
    {"droplets", {SHADER_DROPLETS, 1, 0, false}, layouts::droplet},
    {"droplets", {SHADER_DROPLETS, 4, 0, false}, layouts::droplet},
    {"particles", {SHADER_PARTICLES, 1, 0, true}, layouts::particle},
    {"m3x2", {SHADER_BUMP, 4, 0, false}, layouts::coloured4},
    {"water_reflect", {SHADER_WATER, 4, 0, true}, layouts::water},
    {"sea_floor", {SHADER_SEA_FLOOR, 2, 0, true}, layouts::coloured2},
    {"gouraud_tex1_fog", {SHADER_SEA_FLOOR, 1, 0, true}, layouts::coloured1}, ///< at the lowest detail
};

struct PixelProgramRecord
{
    const char* name;
    uint32_t key; ///< the stage bytes of its draws (TextureStages.h)
};

/// The first one serves where nothing else fits.
inline constexpr PixelProgramRecord pixelPrograms[] = {
    {"gouraud", 0x0},
    {"gouraud_fog", 0x80},
    {"tex", 0x1},
    {"tex_fog", 0x81},
    {"tex_gouraudalpha", 0x21},
    {"tex_gouraudalpha_fog", 0xa1},
    {"tex_gouraudalpha_rgb", 0x29},
    {"tex_psprite_fog", 0xb3},
    {"tex_psprite_premul_fog", 0xb4},
    {"tex_noraiding", 0x16},
    {"tex0emissive", 0x1c},
    {"tex0emissive", 0x9c},
    {"lamp", 0xdc},
    {"tex_alphablend", 0x2101},
    {"tex_mul_fog", 0x281},
    {"tex_mul2_fog", 0x381},
    {"tex_add_fog", 0x581},
    {"tex_amul_fog", 0x781},
    {"tex_screen_fog", 0x481},
    {"tex_mulshad_fog", 0xc81},
    {"tex_texalpha_fog", 0x181},
    {"tex_alphablend_fog", 0x2181},
    {"tex_glass_fog", 0xd81},
    {"tex_texconstant", 0x4121},
    {"tex_alphablend_emissive", 0x3c81},
    {"tex_alphablend_emissive", 0x13c01},
    {"tex_alphablend_emissive", 0x3c0f81},
    {"tex_mul_mul_fog", 0x20281},
    {"tex_mul_mulshad_fog", 0xc0281},
    {"tex_mul2_mul_fog", 0x20381},
    {"tex_mul2_mul2_fog", 0x30381},
    {"tex_mul2_add_fog", 0x50381},
    {"tex_mul2_amul_fog", 0x70381},
    {"tex_mul2_screen_fog", 0x40381},
    {"tex_mul2_mulshad_fog", 0xc0381},
    {"tex_mul2_texalpha_fog", 0x10381},
    {"tex_amul_mul_fog", 0x20781},
    {"tex_alphablend_mul_fog", 0x22181},
    {"tex_alphablend_mul2_fog", 0x32181},
    {"tex_alphablend_amul_fog", 0x72181},
    {"tex_alphablend_texalpha_fog", 0x12181},
    {"tex_alphablend_mulshad_fog", 0xc2181},
    {"tex_wet_fog", 0xe81},
    {"tex_wet_mul_fog", 0x20e81},
    {"tex_wet_mul2_fog", 0x30e81},
    {"tex_wet_alphablend_fog", 0x210e81},
    {"tex_wet_add_fog", 0x50e81},
    {"tex_wet_screen_fog", 0x40e81},
    {"tex_wet_mul2_mul_fog", 0x2030e81},
    {"tex_wet_mul2_mul2_fog", 0x3030e81},
    {"tex_wet_mul2_add_fog", 0x5030e81},
    {"tex_wet_mul2_amul_fog", 0x7030e81},
    {"tex_wet_mul2_screen_fog", 0x4030e81},
    {"tex_wet_alphablend_mul_fog", 0x2210e81},
    {"tex_wet_alphablend_mul2_fog", 0x3210e81},
    {"tex_sunny_fog", 0xf81},
    {"tex_sunny_mul_fog", 0x20f81},
    {"tex_sunny_mul2_fog", 0x30f81},
    {"tex_sunny_alphablend_fog", 0x210f81},
    {"tex_sunny_add_fog", 0x50f81},
    {"tex_sunny_screen_fog", 0x40f81},
    {"tex_sunny_mul2_mul_fog", 0x2030f81},
    {"tex_sunny_mul2_mul2_fog", 0x3030f81},
    {"tex_sunny_mul2_add_fog", 0x5030f81},
    {"tex_sunny_mul2_amul_fog", 0x7030f81},
    {"tex_sunny_mul2_screen_fog", 0x4030f81},
    {"tex_sunny_alphablend_mul_fog", 0x2210f81},
    {"tex_sunny_alphablend_mul2_fog", 0x3210f81},
    {"tex_rad_fog", 0xb8a},
    {"tex_rad_shine_fog", 0x680b8a},
    {"tex_rad_shine_damage_fog", 0x41680b8a},
    {"tex_normal_map_fog", 0x5b000081},
    {"tex_ghost_fog", 0x280b97},
    {"windscreen", 0xf1090},
    {"windscreen_reflection", 0xf101090},
    {"tex_motionblur", 0x1209},
    {"tex_particles_motionblur", 0x121509},
    {"tex_particles_grain_motionblur", 0x12181509},
    {"tex_particles", 0x1529},
    {"tex_particles_grain", 0x181529},
    {"tex_grain", 0x1829},
    {"tex_bloom_particles", 0x1501},
    {"detailblur", STAGES_DETAIL_BLUR},
    {"raidtween", 0x19},
    {"dot3", 0x1a21},
    {"glow_extract", 0xd101010},
    {"weighted_average", 0xd0d0d10},
    {"add_glow", 0xf10},
    {"add_glow_and_grain", 0x100f10},
    {"average", 0x10101010},
    {"depth_of_field", 0xd0d0d8d},
    {"water_reflect", STAGES_WATER},
    {"water_bloom", 0x100d0d8d},
    {"sea_floor", 0xd8d},
    {"tex_fog", 0x8d}, ///< the same with one texture
    {"sky", 0x100d},
    {"sky_fog", 0x108d},
    {"m3x2", STAGES_DROPLETS},
    {"bloom_extract", 0x1d},
    {"bloom_blur", 0x1e},
    {"bloom_combine", 0x1f1f},
    {"bloom_combine_grain", 0x181f1f},
    {"speed", STAGE_SPEED},
    {"speed_grain", 0x1849},
    {"speed_glow", 0x1f49},
    {"speed_glow_grain", 0x181f49},
    {"cheat_sketch", 0x161},
    {"cheat_pop_video", 0x162},
    {"cheat_edged", 0x163},
    {"cheat_emboss", 0x164},
    {"cheat_toon", 0x165},
    {"cheat_grow_colour", 0x166},
    {"cheat_kill_colour", 0x167},
    {"cheat_mosaic", 0x168},
    {"cheat_kaleidoscope", 0x169},
    {"combiner", 0x13}, ///< for draws without a program of their own: one or two textures, set by registers
};
