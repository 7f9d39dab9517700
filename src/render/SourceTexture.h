#pragma once
// Pictures that are not shown but worked on: liveries before they get their colours, and the letters of race numbers.
// Their levels lie in the file with the smallest first, so that a machine reads no more than it wants.

#include <cstddef>
#include <vector>

class Loader;

struct SourceTextureOptions
{
    bool blocks = false;      ///< 4 x 4 pixels in 10 bytes; a byte a pixel otherwise
    bool singleLevel = false; ///< keeps only the largest wanted level
    int skipped = 0;          ///< large levels that are never wanted, whatever "display/texture/downsize" is
    bool moreFollows = false; ///< leaves the loader at the end of the picture
};

struct SourceTexture
{
    SourceTexture() = default;
    /// A damaged picture fails the loader and stays without levels.
    SourceTexture(Loader& loader, const SourceTextureOptions& options);

    int width = 0, height = 0;
    std::vector<std::vector<std::byte>> levels; ///< the largest first
};
