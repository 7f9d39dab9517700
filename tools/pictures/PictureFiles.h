#pragma once
// Makes texture files from drawings. The name of a drawing says what becomes of it:
//
//     NAME.svg          NAME.tex, as large as the drawing says
//     NAME.ENDING.svg   the same as NAME.ENDING
//     NAME.title.svg    a title card: a picture of 4:3, cut into its quarters NAME.title1 to NAME.title4

#include "Canvas.h"
#include "render/Image.h"

#include <filesystem>
#include <vector>

Image MakeImage(const Canvas& canvas);

/// `photos` is the folder of the photographs that it may show. Returns the files that had a part in it.
std::vector<std::filesystem::path> MakePicture(const std::filesystem::path& source,
                                               const std::filesystem::path& target,
                                               const std::filesystem::path& photos);
