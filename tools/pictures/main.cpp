// Links: common render
// Draws the game's fonts and pictures:
//
//     pictures SOURCE TARGET [DONE [PHOTOS]]     makes the files of one source, or of all in a folder, in TARGET
//
// With a third name it writes the empty file DONE when one of them has changed, and beside it DONE.needs, which tells the
// build what to watch. PHOTOS is the folder of the photographs that drawings show. What can't be made stops the build,
// with its file, line and reason.

#include "Changes.h"
#include "FontAtlas.h"
#include "Outfits.h"
#include "PictureFiles.h"

#include <iostream>
#include <malloc.h>
#include <regex>
#include <vector>

namespace fs = std::filesystem;

/// Returns the files that had a part in it.
static std::vector<fs::path> Make(const fs::path& source, const fs::path& target, const fs::path& photos)
{
    if (source.extension() == ".font")
        MakeFont(source, target);
    else if (source.extension() == ".svg")
        return MakePicture(source, target, photos);
    else if (source.extension() == ".outfits")
        return MakeOutfits(source, target);
    return {source};
}

/// A file's name in a rule, which a space would end.
static std::string NameInRule(const fs::path& file)
{
    return std::regex_replace(fs::absolute(file).lexically_normal().string(), std::regex(" "), "\\ ");
}

static void MarkDone(const fs::path& done, const std::vector<fs::path>& needed)
{
    std::string rule = NameInRule(done) + ":";
    for (const fs::path& file : needed)
        rule += " " + NameInRule(file);
    rule += "\n";
    fs::create_directories(done.parent_path());
    Save(done.string() + ".needs", std::as_bytes(std::span(rule)));
    if (changedFiles > 0 || !exists(done))
        Save(done, {});
}

int main(int argc, char** argv)
{
    if (argc < 3 || argc > 5)
    {
        std::cerr << "pictures SOURCE TARGET [DONE [PHOTOS]]\n";
        return 2;
    }
    // A layer briefly needs a lot of memory. Getting that from the system each time takes longer than painting.
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, -1);
    const fs::path source = argv[1], target = argv[2], photos = argc > 4 ? argv[4] : "";
    try
    {
        fs::create_directories(target);
        std::vector<fs::path> files{source}, needed;
        if (fs::is_directory(source))
            files.assign(fs::directory_iterator(source), {});
        for (const fs::path& file : files)
        {
            const std::vector<fs::path> more = Make(file, target, photos);
            needed.insert(needed.end(), more.begin(), more.end());
        }
        if (argc > 3)
            MarkDone(argv[3], needed);
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
