#include "Portraits.h"

#include "Photograph.h"
#include "common/ReadFiles.h"
#include "common/Save.h"
#include "common/SourceLines.h"
#include "common/TextureWriter.h"

#include <algorithm>

namespace fs = std::filesystem;

constexpr int side = 256, visor = 1;
constexpr Viewpoint viewpoint{{0.55f, 1.62f, 2.3f}, {0.0f, 1.575f, 0.0f}, 0.49f};

/// In front of the team's colour, which is lightest behind the helmet; the corners are round.
static Image Frame(const Image& figure, uint32_t team)
{
    Image framed(TEX_RGBA32);
    framed.Create(side, side);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
        {
            const float u = (float(x) + 0.5f) / side * 2 - 1, v = (float(y) + 0.5f) / side * 2 - 1;
            const float glow = std::max(1 - std::hypot(u, v + 0.2f) * 0.75f, 0.0f);
            const Colour front = figure.GetPixel(x, y);
            const auto channel = [&](uint8_t own, int shift, float night)
            {
                const float behind =
                    night + (float(team >> shift & 0xFF) * 0.85f - night) * (0.2f + 0.75f * glow);
                const float share = float(front.alpha) / 255;
                return uint8_t(
                    std::lround(std::clamp(float(own) * share + behind * (1 - share), 0.0f, 255.0f)));
            };
            constexpr float radius = 0.16f;
            const float out = std::hypot(std::max(std::fabs(u) - 1 + radius, 0.0f),
                                         std::max(std::fabs(v) - 1 + radius, 0.0f));
            const float alpha = std::clamp((radius - out) * side / 2 + 0.5f, 0.0f, 1.0f);
            framed.SetPixel(x, y,
                            {channel(front.red, 16, 14), channel(front.green, 8, 17),
                             channel(front.blue, 0, 24), uint8_t(std::lround(alpha * 255))});
        }
    return framed;
}

void MakePortraits(const MeshModel& rider, const fs::path& list, const fs::path& data)
{
    const Image folds = ReadTexture(data / "riders/textures/nm_gp2004_rider.tex");
    uint32_t team = 0;
    for (SourceLines lines(list); lines.NextLine();)
    {
        const std::string name = lines.Word();
        if (!lines.IsIndented())
        {
            if (name == "team")
            {
                lines.Word(), lines.Word();
                team = uint32_t(std::strtoul(lines.Word().c_str(), nullptr, 16));
            }
            continue;
        }
        const fs::path textures = data / "riders/textures";
        const Image pictures[] = {ReadTexture(textures / (name + ".tex")),
                                  ReadTexture(textures / (name + "_helmet.tex"))};
        Photograph photograph(side, side, viewpoint);
        for (const MeshPiece& piece : rider.pieces)
        {
            const bool isHelmet = piece.material.layers[0].texture == MeshPart::External(1);
            Photograph::Look look{.relief = isHelmet ? nullptr : &folds};
            if (piece.group == visor)
                look = {.mirror = 0.22f, .glass = 0.6f};
            photograph.Add(piece, pictures[isHelmet], look);
        }
        const std::vector<std::byte> file =
            MakeTextureFile(Frame(photograph.Develop(), team), {.type = TEX_RGBA32, .flags = 0, .levels = 3});
        Save(data / "frontend" / ("portrait_" + name + ".tex"), file);
    }
}
