#pragma once

#include <cstddef>
#include <vector>

/// Slanted beams of light that drift through the dark, in a loop without an end.
std::vector<std::byte> FilmBackground();
