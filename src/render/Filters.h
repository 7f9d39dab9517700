#pragma once
// Copying pictures into others of another size or layout. A filter copies an area of one image into an area
// of another. What lies beyond the edges of the source follows its wrap flags.

#include "render/Image.h"

struct ImageArea
{
    int x = 0, y = 0, width = 0, height = 0;
};
inline ImageArea WholeOf(const Image& image)
{
    return {0, 0, image.Width(), image.Height()};
}

/// The nearest pixel, or every pixel when the sizes agree.
void Filter_None(Image& to, const ImageArea& target, const Image& from, const ImageArea& source);
/// A mean, with weights that fall evenly over `radius` target pixels. Enlarges like Filter_None.
void Filter_Box(Image& to, const ImageArea& target, const Image& from, const ImageArea& source,
                int radius = 1);
/// A mean, with weights that fall like a bell.
void Filter_Gauss(Image& to, const ImageArea& target, const Image& from, const ImageArea& source,
                  float fallOff = 5, int radius = 2);
/// For sizes that are halved once or more: pixels 2i - 1 to 2i + 1 make pixel i, the middle one counting
/// `centre` times.
void Filter_Bartlett(Image& to, const ImageArea& target, const Image& from, const ImageArea& source,
                     float centre = 2);

enum class ClampedFilter
{
    Bartlett,
    Box
};
/// A whole image into a whole image. An edge of one colour, which shows when a texture is clamped, keeps it.
void Filter_Clamped(Image& to, const Image& from, ClampedFilter method = ClampedFilter::Bartlett);

/// Blocks of DXT1 into DXT1, DXT3 or DXT5 without a change of colours. What GetPixel() returns for the target
/// stays the same. Other pairs of formats change nothing.
void Filter_DXTn(Image& to, const ImageArea& target, const Image& from, const ImageArea& source);
