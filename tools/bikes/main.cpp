// Links: common render
// Builds the game's bikes from their descriptions in assets/bikes. A PICTURE is an opaque texture file, as
// tools/pictures draws them.
//
//     bikes mesh BIKE PICTURE TARGET [CUSTOM]   writes TARGET.mesh, .bounds and .pivots; CUSTOM is the same
//                                               bike for players to paint, with the maps for their logos
//     bikes design PICTURE TARGET.tex           writes a design in a player's colours
//     bikes numbers PICTURE TARGET.font         writes the digits of players' race numbers
//     bikes shadow BIKE FOLDER                  writes what all bikes of a class throw onto the road
//     bikes cockpit BIKE SHEET SCREEN FACE TARGET
//                                               writes what a rider sees, TARGET.mesh and its companions;
//                                               the three pictures become part of it
//     bikes template BIKE TARGET.svg            draws where the panels lie on a livery

#include "BikeModel.h"
#include "Cockpit.h"
#include "Livery.h"
#include "Shadow.h"
#include "common/ByteWriter.h"
#include "common/ReadFiles.h"
#include "common/Save.h"
#include "common/TextureWriter.h"

#include <iostream>
#include <stdexcept>

namespace fs = std::filesystem;

static void MakeMesh(const std::vector<std::string>& words)
{
    const BikeFile bike(words[0]);
    MeshModel model = MakeBikeModel(bike);
    const Box3 bounds = BoundsOf(model);
    const BikePivots pivots = FindPivots(bike);
    const auto save = [&](const MeshModel& made, const std::string& target)
    {
        Save(target + ".mesh", MakeMeshFile(made));
        Save(target + ".bounds", std::as_bytes(std::span(&bounds, 1)));
        Save(target + ".pivots", std::as_bytes(std::span(&pivots, 1)));
    };
    if (words.size() == 4)
    {
        MeshModel plain = model;
        BlackenWheels(plain, bike);
        save(plain, words[3]);
        Save(words[3] + ".logol", MakeLogoMap(LiveryView::Left));
        Save(words[3] + ".logor", MakeLogoMap(LiveryView::Right));
    }
    PaintBike(model, MakeTextureFile(ReadOpaqueTexture(words[1]), {.type = TEX_DXT1, .flags = 0}));
    save(model, words[2]);
}

static void MakeNumbers(const std::vector<std::string>& words)
{
    Save(words[1], MakeNumberFont(ReadOpaqueTexture(words[0])));
}

static void MakeShadow(const std::vector<std::string>& words)
{
    const BikeFile bike(words[0]);
    const ShadowFiles shadows = MakeShadows(MakeBikeParts(bike));
    const fs::path folder = words[1];
    Save(folder / "shadow.planar", shadows.near);
    Save(folder / "shadow_distant.planar", shadows.distant);
    Save(folder / "shadow.stencil", shadows.volume);
}

static void MakeCockpitFiles(const std::vector<std::string>& words)
{
    const BikeFile bike(words[0]);
    const CockpitFiles files =
        MakeCockpit(bike, ReadBytes(words[1]), ReadBytes(words[2]), ReadBytes(words[3]));
    Save(words[4] + ".mesh", files.mesh);
    Save(words[4] + ".pivots", std::as_bytes(std::span(files.pivots)));
    Save(words[4] + ".revpoints", std::as_bytes(std::span(files.revPoints)));
    Save(words[4] + ".speedopoints", std::as_bytes(std::span(files.speedPoints)));
}

static void MakeTemplate(const std::vector<std::string>& words)
{
    const BikeFile bike(words[0]);
    const std::string drawing = MakeLiveryTemplate(bike, MakeBikeParts(bike));
    Save(words[1], std::as_bytes(std::span(drawing)));
}

int main(int count, char** arguments)
{
    const std::string what = count > 1 ? arguments[1] : "";
    const std::vector<std::string> words(arguments + std::min(count, 2), arguments + count);
    try
    {
        if (what == "mesh" && (words.size() == 3 || words.size() == 4))
            MakeMesh(words);
        else if (what == "design" && words.size() == 2)
            Save(words[1], MakeDesign(ReadOpaqueTexture(words[0])));
        else if (what == "numbers" && words.size() == 2)
            MakeNumbers(words);
        else if (what == "shadow" && words.size() == 2)
            MakeShadow(words);
        else if (what == "cockpit" && words.size() == 5)
            MakeCockpitFiles(words);
        else if (what == "template" && words.size() == 2)
            MakeTemplate(words);
        else
            throw std::runtime_error(
                "usage: bikes mesh BIKE PICTURE TARGET [CUSTOM]\n       bikes design PICTURE TARGET.tex\n"
                "       bikes numbers PICTURE TARGET.font\n"
                "       bikes shadow BIKE FOLDER\n       bikes cockpit BIKE SHEET SCREEN FACE TARGET\n       "
                "bikes template BIKE TARGET.svg");
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
