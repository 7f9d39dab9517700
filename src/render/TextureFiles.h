#pragma once
// Texture files: a header and the levels of a picture, the largest first. They stand alone (".tex") and
// inside meshes and atlases.
//
// A file is stored in one TEXTURE_TYPE and loaded as another when the settings say so. Levels that the
// machine does not want are skipped; when none of the rest has the wanted size, all of them are rescaled.

#include "core/Colour.h"
#include "render/Texture.h"

#include <cstdint>
#include <string>
#include <vector>

class Loader;

struct TextureHeader
{
    uint32_t flags = 0; ///< TextureFlag, without the count of levels
    TEXTURE_TYPE type = TEX_RGBA32;
    int levels = 1;
    int width = 0, height = 0;
    float generatedScale = 0;       ///< with TextureGenerated
    float scrollU = 0, scrollV = 0; ///< with TextureScrolls
    std::vector<Colour> palette;    ///< TEX_PAL: up to 256

    int Faces() const { return flags & TextureCube ? 6 : 1; }
    /// The size of a level as it is stored, and its bytes with all faces.
    int LevelWidth(int level) const;
    int LevelHeight(int level) const;
    int64_t LevelBytes(int level) const;
};

/// False, with the loader failed, when the bytes there are no texture.
bool ReadTextureHeader(Loader& loader, TextureHeader& header);

/// What becomes of a file on this machine.
struct TexturePlan
{
    TEXTURE_TYPE type = TEX_NONE;
    int width = 0, height = 0;
    int skipped = 0; ///< large levels that are not wanted
    int levels = 0;
    bool resampled = false; ///< no level has the size: each is scaled from its counterpart
    bool operator==(const TexturePlan&) const = default;
};
TexturePlan PlanTexture(const TextureHeader& header, bool fullSize);

/// Leaves the loader at the end of the texture.
bool SkipTextureData(Loader& loader);

/// For LoadRequestList: a texture for all who ask for the same file.
Texture* LoadTextureRequest(const std::string& path);
