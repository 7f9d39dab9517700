#pragma once
// The writer of a track's light maps (render/RadiosityMap.h).

#include "render/Image.h"

#include <cstddef>
#include <vector>

/// The light as it is seen from above, grey 128 being neutral: x to the right, z downwards. Sides are powers
/// of two, 4 at least.
std::vector<std::byte> MakeRadiosityMap(const Image& picture);
