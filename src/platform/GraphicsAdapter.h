#pragma once
// What the machine's graphics card is and can do. The game's log, its settings and the launcher's lists all
// come from this one record; a test may change a copy to see what a lesser card would do.

#include "platform/Graphics.h"

#include <string>
#include <vector>

namespace platform
{
struct DisplayMode
{
    int width = 0, height = 0, refreshRate = 0;
};

/// The mode that draws every pixel of a screen, or every fourth one of a very fine screen.
DisplayMode FindScreenMode(int width, int height);

struct ShaderVersion
{
    int major = 0, minor = 0;
    constexpr auto operator<=>(const ShaderVersion&) const = default;
};

struct GraphicsAdapter
{
    std::string driver, description;
    uint64_t driverVersion = 0;
    uint32_t vendorId = 0, deviceId = 0, subSystemId = 0, revision = 0;
    std::array<uint8_t, 16> identifier{};
    bool isSoftware = false; ///< no card: the machine's processor draws

    std::vector<PixelFormat> displayFormats; ///< each of them in every mode
    std::vector<DisplayMode> modes;          ///< by width, then height
    DisplayMode screenMode;                  ///< of the present screen; its size is among them
    std::vector<PixelFormat> textureFormats, targetFormats, depthFormats;
    std::vector<int> sampleCounts; ///< for smoothed edges, rising; 1 is not among them
    int textureMemory = 0;         ///< megabytes

    /// A section of the report, such as "TextureCaps", and the words that hold for this card.
    struct Section
    {
        std::string_view name;
        std::vector<std::string_view> words;
    };
    std::vector<Section> capabilities; ///< in the order of the log
    bool Can(std::string_view section, std::string_view word) const;
    void Forget(std::string_view section, std::string_view word);

    int maxTextureWidth = 0, maxTextureHeight = 0;
    int maxTextureAspectRatio = 0; ///< 0: any
    int maxAnisotropy = 1;
    int maxTextureBlendStages = 0, maxSimultaneousTextures = 0;
    ShaderVersion vertexShader, pixelShader;
    int vertexShaderConstants = 0;
    float maxPointSize = 1;
};

/// Every adapter that games can use, in the order of the setting "dx/adapter". Needs no open window.
const std::vector<GraphicsAdapter>& GraphicsAdapters();
}
