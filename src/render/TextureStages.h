#pragma once
// Up to four textures in one draw. A stage byte says how each of them joins what lies below it.

#include "render/RenderState.h"
#include "render/Texture.h"

#include <array>
#include <cstdint>
#include <functional>
#include <span>

/// The low five bits of a stage byte. A byte of 0 ends the list.
enum StageOperation : uint8_t
{
    STAGE_TEXTURE = 0x01, ///< later stages: laid over, by its alpha
    STAGE_MUL = 0x02,
    STAGE_MUL2 = 0x03,
    STAGE_SCREEN = 0x04,
    STAGE_ADD = 0x05,
    STAGE_SUB = 0x06,
    STAGE_AMUL = 0x07,
    STAGE_SHINE = 0x08,
    STAGE_COLOUR = 0x09,
    STAGE_LIT = 0x0A,
    STAGE_RADIOSITY = 0x0B,
    STAGE_MULSHAD = 0x0C,
    STAGE_GLASS = 0x0D,
    STAGE_WET = 0x0E,
    STAGE_SUNNY = 0x0F,
    STAGE_WINDSCREEN = 0x10,
    STAGE_POINT = 0x13, ///< needs no pixel shader
    STAGE_GHOST = 0x17,
    STAGE_GRAIN = 0x18, ///< of a film, or of the road
    STAGE_NORMAL_MAP = 0x1B,
    STAGE_EMISSIVE = 0x1C,
    STAGE_BRIGHT = 0x1D, ///< the three steps of bloom
    STAGE_BLUR = 0x1E,
    STAGE_ADD_GLOW = 0x1F,
};
/// Added to the operation.
constexpr uint8_t STAGE_VERTEX_ALPHA = 0x20; ///< alpha comes from the vertex colour as well
constexpr uint8_t STAGE_CONSTANT = 0x40;
constexpr uint8_t STAGE_FOG = 0x80; ///< of the first byte, set by the engine
/// A first byte: the finished scene as a fast camera sees it (Smear in PostEffects.h).
constexpr uint8_t STAGE_SPEED = STAGE_COLOUR | STAGE_CONSTANT;
/// A first byte from here on is the number of a cheat that redraws the scene (PictureCheats.h).
constexpr uint8_t STAGE_PICTURE = 0x60;

/// All bytes of draws that are no stack of textures: their pixel programs go by other rules.
constexpr uint32_t STAGES_DETAIL_BLUR = 0x18181818, STAGES_DROPLETS = 0x11091130, STAGES_WATER = 0x040D0D8D;

/// What one draw binds. A material may change all of it.
struct StageTable
{
    std::array<Texture*, 4> textures{};
    std::array<uint8_t, 4> operations{}; ///< the stage bytes
    int count = 0;                       ///< stages in use; a material may leave gaps among them
    std::array<int, 4> filters{}; ///< 0 by the settings; above: a TextureFilter; below: minus the anisotropy
    uint32_t renderWord = 0;
    int shaderCode = 0;
};

/// What a mesh is made of: called with each of its parts that is drawn. Track, bikes and riders add their reflections.
using StageFunction = std::function<void(StageTable& table)>;

/// Binds one texture for each stage byte, lowest byte first, together with the render-state word and the
/// shaders that a code (Shaders.h) asks for; code 0 keeps the shaders. Null textures are allowed.
void BindDrawTextures(std::span<Texture* const> textures, uint32_t stageBytes, uint32_t renderWord,
                      int shaderCode, const std::array<int, 4>& filters = {});
/// The same for a part of a mesh: its material, which may be null, has the last word.
void BindMeshTextures(std::span<Texture* const> textures, uint32_t stageBytes, uint32_t renderWord,
                      int shaderCode, const StageFunction& material);
/// One texture under vertex colour and alpha, with the render state as it is. Null: no texture.
void BindSingleTexture(Texture* texture);

/// True while the same shape has to be drawn again, with the textures that did not fit into the last draw.
bool NextPass();

void UnbindStage(int stage);
/// Once a frame.
void ResetTextureStageCache();

/// Added to the level that a texture is read from: above 0 is blurrier.
struct MipBias
{
    float normal = 0, detail = 0, sharp = 0;
};
extern MipBias mipBias;
/// Works it out again, with something more for detail textures.
void UpdateMipBias(float extra = 0);
