// Links: common render
// Draws the game's fonts and pictures:
//
//     pictures SOURCE TARGET      makes the files of one source, or of all in a folder, below the folder
//     TARGET
//
// What can't be made stops the build, with its file, line and reason.

#include "FontAtlas.h"

#include <algorithm>
#include <iostream>
#include <vector>

namespace fs = std::filesystem;

static void Make(const fs::path& source, const fs::path& target)
{
    if (source.extension() == ".font")
        MakeFont(source, target);
}

int main(int argc, char** argv)
{
    if (argc != 3)
    {
        std::cerr << "pictures SOURCE TARGET\n";
        return 2;
    }
    const fs::path source = argv[1], target = argv[2];
    try
    {
        fs::create_directories(target);
        std::vector<fs::path> files{source};
        if (fs::is_directory(source))
            files.assign(fs::directory_iterator(source), {});
        std::sort(files.begin(), files.end());
        for (const fs::path& file : files)
            Make(file, target);
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
