#include "render/PictureCheats.h"

#include "core/Cheats.h"
#include "core/Format.h"
#include "core/GameState.h"
#include "core/Texts.h"
#include "render/Device.h"
#include "render/Shaders.h"
#include "render/TextHook.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <algorithm>

CheatTextures cheatTextures;
void (*PrintTextHook)(const PrintedText& text) = nullptr;

void LoadCheatTextures()
{
    cheatTextures = {OpenTextureFromFile("misc/toon_light.cheat"),
                     OpenTextureFromFile("misc/toon_edge.cheat"), OpenTextureFromFile("misc/sketch.cheat")};
}

static bool HasShaders()
{
    return dx.pixelShader && dx.vertexShader;
}

bool DrawsToons()
{
    return renderCheats[Cheat::Toon] && HasShaders() && cheatTextures.toonLight && cheatTextures.toonEdge;
}

// The finished picture

struct PictureCheatRecord
{
    Cheat cheat;
    uint8_t program;
    TextId name;
};
/// When several are on, the first one counts.
static constexpr PictureCheatRecord records[] = {
    {Cheat::Sketch, 1, 954},    {Cheat::PopVideo, 2, 953}, {Cheat::Edged, 3, 949},
    {Cheat::Emboss, 4, 950},    {Cheat::Toon, 5, 955},     {Cheat::GrowColour, 6, 26},
    {Cheat::KillColour, 7, 27}, {Cheat::Mosaic, 8, 28},    {Cheat::Kaleidoscope, 9, 29},
};

static const PictureCheatRecord* FindCheat()
{
    const auto found =
        std::find_if(std::begin(records), std::end(records),
                     [](const PictureCheatRecord& record) { return bool(renderCheats[record.cheat]); });
    return found == std::end(records) ? nullptr : found;
}

std::optional<PictureCheat> GetPictureCheat()
{
    const PictureCheatRecord* const record = dx.pixelShader ? FindCheat() : nullptr;
    if (!record)
        return std::nullopt;
    return PictureCheat{uint8_t(STAGE_PICTURE + record->program),
                        record->cheat == Cheat::Sketch ? cheatTextures.sketch : nullptr};
}

bool HidesWeather()
{
    return std::any_of(std::begin(records), std::end(records),
                       [](const PictureCheatRecord& record)
                       { return record.cheat != Cheat::Toon && renderCheats[record.cheat]; });
}

void SetPictureCheatConstants(TexturePoint topLeft, TexturePoint bottomRight, const Texture& scene)
{
    const platform::SurfaceLayout& layout = scene.surface.Layout();
    const Vector4 values[] = {
        {topLeft.u, topLeft.v, bottomRight.u, bottomRight.v},
        {1 / float(layout.width), 1 / float(layout.height), float(StepCounter % 36000) / 60,
         (bottomRight.u - topLeft.u) * float(layout.width) /
             ((bottomRight.v - topLeft.v) * float(layout.height))},
    };
    SetPixelConstants(0, values);
}

bool SketchIsDrawnSmall()
{
    return renderCheats[Cheat::Sketch] && dx.pixelShader && GetCustomRenderTarget() &&
           !(GetGameStateFlags() & InFrontend);
}

// The notice

void DrawRenderCheatNotice()
{
    const PictureCheatRecord* const record = FindCheat();
    if (!record || !PrintTextHook || (dx.pixelShader && GetCustomRenderTarget()) ||
        (record->cheat == Cheat::Toon && HasShaders()))
        return;
    const TextId reason = dx.pixelShader ? 1093 : 1092;
    const std::string text = FormatText("%(s)s", LookupText(record->name), LookupText(reason));

    constexpr float left = 0.22f, top = 0.6f, right = 0.64f, bottom = 0.7f; // beside what a race shows there
    SetOrthographicProjection(0, 1, 0, 0.75f, -1, 1);
    BindDrawTextures({}, 0, NoCulling | NoFog | NoDepth, SHADER_GOURAUD);
    AddBatchQuad16({{{left, top, 0}, 0xFF000000},
                    {{right, top, 0}, 0xFF000000},
                    {{right, bottom, 0}, 0xFF000000},
                    {{left, bottom, 0}, 0xFF000000}});
    FlushBatch();
    PrintTextHook({.text = text.c_str(), .left = left, .top = top + 0.02f, .right = right, .bottom = bottom});
    FlushBatch();
}
