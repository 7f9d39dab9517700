#include "ui/Draw2D.h"

#include "render/DisplaySettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <utility>

bool Ui2DLock = false;
float Ui2DDepth = 0;
float UiAlpha = 1;

static Mode2D mode = Mode2D::None;
static Texture* boundTexture = nullptr;
static bool textureKnown = false;

/// What lies flat on the screen is read from a larger mip level than in a scene. Letters stay sharp, and nothing
/// flickers when a filter skips a texel.
constexpr float flatMipBias = -0.85f;

constexpr uint32_t flatWord = NoCulling | NoFog | NoDepth | Blended(BLEND_XLU);

float ScreenLeft()
{
    return -SideMargin();
}
float ScreenRight()
{
    return 1 + SideMargin();
}

int ScreenCount()
{
    return vmode.triplehead == 1 ? 1 : 3;
}

void SetUiProjection()
{
    SetOrthographicProjection(0, 1, 0, ScreenBottom, -1, 1, true);
}
void SetUiProjectionFixed()
{
    SetOrthographicProjection(0, 1, 0, ScreenBottom, -1, 1);
}

void Set2DMode(Mode2D newMode)
{
    FlushBatch();
    mode = newMode;
    textureKnown = false;
    if (mode == Mode2D::Flat)
        BindDrawTextures({}, 0, flatWord, SHADER_GOURAUD);
}

void End2D()
{
    Set2DMode(Mode2D::None);
}

bool Enter2DMode(Mode2D wanted)
{
    if (mode == wanted)
        return true;
    if (Ui2DLock)
        return false;
    Set2DMode(wanted);
    return true;
}

void Bind2DTexture(Texture* texture)
{
    if (textureKnown && texture == boundTexture)
        return;
    FlushBatch();
    boundTexture = texture;
    textureKnown = true;
    Texture* const textures[] = {texture};
    const float bias = textureSettings.mipbias + flatMipBias;
    const MipBias sceneBias = std::exchange(mipBias, {bias, bias, bias});
    BindDrawTextures(textures, texture ? STAGE_TEXTURE | STAGE_VERTEX_ALPHA : 0, flatWord, SHADER_GOURAUD);
    mipBias = sceneBias;
}

uint32_t VertexColour(const Colour& colour)
{
    return PackColour(colour.red, colour.green, colour.blue, int(float(colour.alpha) * UiAlpha));
}

void DrawFlatQuad(const Point2 (&corners)[4], const uint32_t (&colours)[4])
{
    BatchVertex16 vertices[4];
    for (int i = 0; i < 4; ++i)
        vertices[i] = {{corners[i].x, corners[i].y, Ui2DDepth}, colours[i]};
    AddBatchQuad16(vertices);
}

void DrawTexturedQuad(const Point2 (&corners)[4], const Point2 (&places)[4], const Colour& colour)
{
    const uint32_t packed = VertexColour(colour);
    BatchVertex24 vertices[4];
    for (int i = 0; i < 4; ++i)
        vertices[i] = {{corners[i].x, corners[i].y, Ui2DDepth}, packed, {{places[i].x, places[i].y}}};
    AddBatchQuad24(vertices);
}

void DrawPairStrip(std::span<const BatchVertex16> vertices)
{
    const int count = int(vertices.size());
    if (count < 4)
        return;
    const auto space = ReserveBatch<BatchVertex16>(BatchKind::Triangles, count, (count - 2) * 3);
    if (!space.vertices)
        return;
    uint16_t* index = space.indices;
    for (int i = 0; i < count; ++i)
        space.vertices[i] = vertices[i];
    for (int i = 0; i < count - 2; ++i)
        for (int corner = 0; corner < 3; ++corner)
            *index++ = uint16_t(space.firstVertex + i + corner);
}
