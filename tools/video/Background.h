#pragma once

#include <cstddef>
#include <vector>

/// Slanted beams of light that drift through the dark, in an endless loop.
std::vector<std::byte> FilmBackground();
