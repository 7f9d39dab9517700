// Links: common render
// Makes the game's people: bones, surfaces and movements.
//
//     figures SOURCE OUTFITS DRAWN DATA       from assets/figures/: riders below DATA/riders/, the host with the umbrella
//                                             below DATA/umbrella_girl/. OUTFITS lists what hosts wear, and DRAWN is
//                                             where tools/pictures has put it.
//     figures portraits SOURCE LIST DATA      portraits of the riders of a list in assets/outfits/
//
// Numbers that a person sets are in the sources; they are explained in Bones.h, Body.h, Pose.h and Clips.h.

#include "Clips.h"
#include "FigureFiles.h"
#include "Host.h"
#include "Portraits.h"
#include "common/Save.h"

#include <iostream>

namespace fs = std::filesystem;

/// The textures are filled in by the game: 0 leathers, 1 helmet, 2 the relief of all leathers.
static const Material leather{{{MeshPart::External(0)}, {MeshPart::External(2)}}, 0.25f},
    lacquer{{{MeshPart::External(1)}}, 0.95f};

namespace
{
/// How many triangles, about, a level of detail has.
struct Detail
{
    const char* name;
    size_t suit, gloves, shell, glass;
};
constexpr Detail details[] = {
    {"high", 4200, 1100, 1100, 440}, {"mid", 760, 130, 180, 80}, {"low", 180, 36, 50, 0}};

class Rider
{
public:
    explicit Rider(const fs::path& source)
        : body(source / "body.txt", "suit"),
          gloves(source / "body.txt", "gloves"),
          shell(source / "body.txt", "helmet"),
          glass(source / "body.txt", "visor"),
          polish(source / "body.txt", "polish"),
          suitSurface(Uncovered(MakeSurface(body, 0.007f), gloves)),
          gloveSurface(MakeSurface(gloves, 0.004f)),
          shellSurface(MakeSurface(shell, 0.004f)),
          glassSurface(Uncovered(MakeSurface(glass, 0.005f), shell)),
          poses(body.bones, source / "poses.txt"),
          source(source)
    {
    }

    void Save(const fs::path& folder) const;
    /// In the finest detail, in a pose.
    MeshModel Stand(const char* pose) const
    {
        const Posture posture = poses.Place(poses.Find(pose));
        return Dress(details[0], &posture);
    }

private:
    /// With a posture it is fixed in that.
    MeshModel Dress(const Detail& detail, const Posture* posture = nullptr) const;
    /// With about that many triangles.
    MeshModel Shadow(size_t triangles, bool isVolume) const;

    Body body, gloves, shell, glass, polish;
    Surface suitSurface, gloveSurface, shellSurface, glassSurface;
    Poses poses;
    fs::path source;
};
}

MeshModel Rider::Dress(const Detail& detail, const Posture* posture) const
{
    MeshModel model;
    constexpr float headTurns = 0.04f; // and shows more of the collar
    AddCloth(model, 0, leather, body,
             CutSuit(body, Uncovered(Simplify(suitSurface, detail.suit), shell, headTurns)), posture);
    AddCloth(model, 0, leather, gloves, CutSuit(gloves, Simplify(gloveSurface, detail.gloves)), posture);
    Surface helmetSurface = Simplify(shellSurface, detail.shell);
    if (detail.glass) // the visor is a group of its own; from afar it is painted on
    {
        constexpr float sinks = 0.008f; // or large triangles would come through the glass
        for (SurfacePoint& point : helmetSurface.points)
            if (glass.Distance(point.position) < -0.001f)
                point.position -= point.normal * sinks;
        helmetSurface = Uncovered(std::move(helmetSurface), glass);
        CutSurface visor = CutHelmet(glass, Simplify(glassSurface, detail.glass));
        for (SurfacePoint& point : visor.surface.points)
            point.normal = polish.Normal(point.position);
        AddCloth(model, 1, lacquer, glass, visor, posture);
    }
    AddCloth(model, 0, lacquer, shell, CutHelmet(shell, std::move(helmetSurface)), posture);
    return model;
}

MeshModel Rider::Shadow(size_t triangles, bool isVolume) const
{
    MeshModel model;
    const auto add = [&](const Surface& surface, size_t count)
    {
        for (; !AddShadow(model, Simplify(surface, count), isVolume); count += 20)
            model.pieces.pop_back();
    };
    add(suitSurface, triangles * 3 / 4);
    add(gloveSurface, triangles / 10);
    add(shellSurface, triangles * 3 / 20);
    return model;
}

void Rider::Save(const fs::path& folder) const
{
    const fs::path mesh = folder / "mesh";
    for (const Detail& detail : details)
        ::Save(mesh / (std::string("rider_") + detail.name + ".animmesh"), MakeMeshFile(Dress(detail)));
    const Posture riding = poses.Place(poses.Find("ride"));
    ::Save(mesh / "rider_low_posed.animmesh", MakeMeshFile(Dress(details[2], &riding)));

    ::Save(mesh / "rider_high.stencil", MakeMeshFile(Shadow(1000, true)));
    ::Save(mesh / "rider_mid.planar", MakeMeshFile(Shadow(720, false)));
    ::Save(mesh / "rider_low.planar", MakeMeshFile(Shadow(250, false)));

    ::Save(mesh / "rider.skeleton", MakeSkeletonFile(body.bones));
    ::Save(mesh / "rider.animcoll", MakeTouchFile(body.bones));
    ::Save(mesh / "rider_high.logof", MakeLogoMapFile(false));
    ::Save(mesh / "rider_high.logob", MakeLogoMapFile(true));
    for (const Clip& clip : ReadClips(body.bones, poses, source / "clips.txt"))
        ::Save(folder / "animations" / (clip.name + (clip.isTable ? ".animclip" : ".animclipz")),
               MakeClipFile(clip));
}

static void SaveHost(const HostFiles& host, const fs::path& folder)
{
    Save(folder / "umbrella_girl.skeleton", host.skeleton);
    Save(folder / "umbrella_girl.animmesh", host.mesh);
    Save(folder / "umbrella_girl.planar", host.shadow);
    for (const Clip& clip : host.clips)
        Save(folder / (clip.name + ".animclipz"), MakeClipFile(clip));
    for (size_t i = 0; i < host.pictures.size(); ++i)
        Save(folder / ("girl" + std::to_string(i + 1) + ".tex"), host.pictures[i]);
}

int main(int count, char** words)
{
    if (count != 5)
    {
        std::cerr << "figures SOURCE OUTFITS DRAWN DATA\nfigures portraits SOURCE LIST DATA\n";
        return 2;
    }
    try
    {
        if (std::string_view(words[1]) == "portraits")
        {
            MakePortraits(Rider(fs::path(words[2]) / "rider").Stand("portrait"), words[3], words[4]);
            return 0;
        }
        const fs::path source = words[1], data = words[4];
        Rider(source / "rider").Save(data / "riders");
        SaveHost(MakeHost(source / "host", words[2], words[3]), data / "umbrella_girl");
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
