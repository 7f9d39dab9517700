#pragma once
// The game's fonts (ui/Font.h): a texture full of glyphs and a table of their character codes.

#include <filesystem>

/// Makes TARGET/NAME.font and TARGET/NAME.zones from the text NAME.font, which holds lines of a word and its values:
///
///     typeface FILES...       font files beside it; a later one adds the letters that the earlier ones lack
///     weight 700              how fat the strokes are, 100 to 900
///     width 112               percent
///     capitals 25             how high capital letters are, in texels
///     line 44                 how high a line is, in texels too
///     texture 1024            how wide the texture is
///     letters 383             the last code of the alphabets that are in it
///
/// Throws when it can't.
void MakeFont(const std::filesystem::path& source, const std::filesystem::path& target);
