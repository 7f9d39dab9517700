#pragma once
// What the settings need to know about each graphics adapter: what can be chosen, and how strong it is.

#include "platform/GraphicsAdapter.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

using platform::PixelFormat;

/// Colour and alpha bits, or depth and stencil bits.
struct FormatBits
{
    int main = 0, extra = 0;
};
FormatBits BitsOf(PixelFormat format);
/// "32 bit (8.8.8.8)" in the selected language.
std::string FormatName(PixelFormat format);
/// Of a set that is not empty, the format whose bits differ least from the wanted ones.
PixelFormat NearestFormat(const std::set<PixelFormat>& formats, FormatBits wanted);

// Values of the multisamples setting. Those from 2 to 16 are samples for each pixel, those above EffectsMultisamples are
// levels of quality.
constexpr int EffectsMultisamples = 17;

using Resolution = std::pair<int, int>; ///< width and height

/// How fast the machine is apart from its graphics card.
struct MachineSpeed
{
    int desktopWidth = 0;
    float processorMhz = 0; ///< 0 when it can't be measured
};

struct AdapterInfo
{
    std::string name;
    int adapterClass = 0; ///< 42 is the best; defaults follow from it

    struct Mode
    {
        std::set<int> refreshRates;
        std::set<PixelFormat> colourFormats;
    };
    std::map<Resolution, Mode> resolutions;
    std::optional<Resolution> screenResolution; ///< with a card: the game's own, until one is chosen
    struct Colours
    {
        std::set<PixelFormat> depthFormats;
        std::set<int> multisamples;
        bool canBeTarget = false; ///< the picture can be drawn into a texture
    };
    std::map<PixelFormat, Colours> colourFormats;

    bool hardwareTnl = false, vertexShaders = false, pixelShaders = false, pixelShaders2 = false;
    bool intervalOne = false, immediate = false;
    bool trilinear = false, automaticLevels = false, largeTextures = false;
    bool anisotropicMin = false, anisotropicMag = false;
    bool anySizeTextures = false; ///< not only powers of two
    int maxTextureWidth = 0, maxTextureHeight = 0;

    bool CanShowSpecialEffects(const Resolution& resolution, PixelFormat colours) const;
};

int ComputeAdapterClass(const platform::GraphicsAdapter& adapter, const MachineSpeed& speed);

/// Adapters without a mode that the game can show are left out.
std::vector<AdapterInfo> EnumerateAdapters(const std::vector<platform::GraphicsAdapter>& adapters,
                                           const MachineSpeed& speed);
