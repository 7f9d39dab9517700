#pragma once
// The light that a track throws back, painted from above: a picture in DXT1 blocks that bikes and riders look
// up where they stand. Its blocks all have four colours, whatever their order, and are read without rounding.

#include "core/Maths.h"
#include "render/RenderState.h"
#include "render/Shaders.h"

#include <cstdint>
#include <string_view>
#include <vector>

class RadiosityMap
{
public:
    /// A missing file fails by the path's rule; a damaged one is named in the log and gives no map.
    void Load(std::string_view path);
    /// Where the map lies: its bounds come from a second file, relative to the track's place in the world.
    void LoadBounds(std::string_view path, const Vector3& trackOffset);
    bool IsThere() const { return !blocks.empty() && bounds.scaleX != 0; }
    const LightMapPlace& Bounds() const { return bounds; }

    /// Channels from 0 to 255, 128 being neutral; that is also what a place has without a map. Beyond the
    /// edge the light is that of the edge.
    LightColour Sample(const Vector3& position) const;

private:
    LightColour DecodeTexel(int x, int y) const;

    struct Block
    {
        uint16_t colours[2]; ///< 5:6:5
        uint32_t indices;    ///< two bits for each texel
    };
    int width = 0, height = 0;
    std::vector<Block> blocks;
    LightMapPlace bounds{0, 0, 1, 1};
};
