#include "Host.h"

#include "FigureFiles.h"
#include "Photograph.h"
#include "common/ReadFiles.h"
#include "common/SourceLines.h"
#include "common/TextureWriter.h"

#include <algorithm>
#include <bit>

/// A line of assets/outfits/hosts.outfits.
struct Outfit
{
    std::string name, pose;
    Colour team, second, skin, hair;
};

static std::vector<Outfit> ReadOutfits(const std::filesystem::path& list)
{
    std::vector<Outfit> outfits;
    for (SourceLines lines(list); lines.NextLine();)
    {
        const auto colour = [&]
        {
            const auto rgb = uint32_t(std::strtoul(lines.Word().c_str(), nullptr, 16));
            return Colour{uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb)};
        };
        lines.Word(); // "host"
        Outfit outfit;
        outfit.name = lines.Word();
        lines.Word(); // the design
        outfit.team = colour();
        outfit.second = colour();
        lines.Word();
        outfit.skin = colour();
        outfit.hair = colour();
        outfit.pose = lines.Word();
        outfits.push_back(outfit);
    }
    return outfits;
}

// The umbrella: eight panels between its ribs, drooping towards the rim

static void AddUmbrella(MeshPiece& piece, const Bones& bones, float first, float second)
{
    constexpr int panels = 8, rings = 5;
    constexpr float radius = 0.56f, height = 0.20f;
    const int held = bones.Find("held");
    const Transform bone = bones.Sewn()[size_t(held)];
    const Vector3 top{bones[size_t(held)].joint.x, 2.12f, bones[size_t(held)].joint.z};
    const auto vertex = [&](int panel, int ring, float u)
    {
        const float angle = float(panel) * 2 * 3.14159265f / panels, far = float(ring) / rings;
        MeshVertex made;
        made.position =
            Vec3TransformByMatrix(top + Vector3{std::sin(angle) * far * radius, -height * far * far,
                                                std::cos(angle) * far * radius},
                                  bone);
        made.normal = Vec3Normalise(Vector3{std::sin(angle) * far * 0.7f, 1, std::cos(angle) * far * 0.7f}) *
                      bone.rotation;
        made.texture[0] = {u, 0.5f};
        made.bones[0] = made.bones[1] = uint8_t(held);
        return made;
    };
    for (int panel = 0; panel < panels; ++panel)
        for (int ring = 0; ring < rings; ++ring)
        {
            const float u = panel % 2 ? second : first;
            piece.AddQuad(vertex(panel, ring, u), vertex(panel + 1, ring, u), vertex(panel + 1, ring + 1, u),
                          vertex(panel, ring + 1, u));
        }
}

/// Their textures in the model. Clothes and faces are drawn; the rest has a colour for each surface.
enum
{
    Palette,
    Clothes,
    Face
};

HostFiles MakeHost(const std::filesystem::path& source, const std::filesystem::path& list,
                   const std::filesystem::path& drawn)
{
    const std::filesystem::path text = source / "body.txt";
    const std::vector<Body::SurfaceName> names = Body::ListSurfaces(text);
    const auto columns = float(std::bit_ceil(names.size()));
    const auto columnOf = [&](std::string_view name)
    {
        for (size_t i = 0; i < names.size(); ++i)
            if (names[i].name == name)
                return (float(i) + 0.5f) / columns;
        throw std::runtime_error(text.string() + ": there is no surface \"" + std::string(name) + "\"");
    };
    const auto paletteOf = [&](const Outfit& outfit)
    {
        Image palette(TEX_RGBA32);
        palette.Create(int(columns) * 4, 4);
        for (int x = 0; x < palette.Width(); ++x)
        {
            const Body::SurfaceName& name = names[std::min(size_t(x / 4), names.size() - 1)];
            const Colour colour =
                name.name == "shirt"  ? outfit.second
                : name.name == "cap"  ? outfit.team
                : name.name == "hair" ? outfit.hair
                : name.name == "skin"
                    ? outfit.skin
                    : Colour{uint8_t(name.colour >> 16), uint8_t(name.colour >> 8), uint8_t(name.colour)};
            for (int y = 0; y < 4; ++y)
                palette.SetPixel(x, y, colour);
        }
        return palette;
    };
    const std::vector<Outfit> outfits = ReadOutfits(list);
    const auto drawingOf = [&](const Outfit& outfit, const char* part)
    { return drawn / (outfit.name + part + ".tex"); };

    HostFiles files;
    MeshModel model, shadow;
    model.AddTexture(MakeTextureFile(paletteOf(outfits.at(0)), {.type = TEX_RGB24, .flags = 0, .levels = 2}));
    model.AddTexture(ReadBytes(drawingOf(outfits[0], "")));
    model.AddTexture(ReadBytes(drawingOf(outfits[0], "_face")));
    MeshPiece& coloured = model.AddPiece(
        {.flags = 1 | MeshNormals | MeshBones | MeshTangents | MeshTwoSided, .layers = {{Palette}}});
    for (const Body::SurfaceName& name : names)
    {
        const Body body(text, name.name);
        const Surface fine = MakeSurface(body, 0.0040f);
        const bool isCloth = name.name == "shirt" || name.name == "trousers" || name.name == "shoes";
        const size_t most = name.name == "skin" ? 1400 : name.name == "face" || isCloth ? 900 : 300;
        const Surface surface = Simplify(fine, most);
        if (isCloth)
            AddCloth(model, 0, {{{Clothes}}, 0.08f}, body, CutSuit(body, surface));
        else if (name.name == "face")
            AddCloth(model, 0, {{{Face}}, 0.12f}, body, CutHelmet(body, surface));
        else
            AddColoured(coloured, surface, columnOf(name.name), name.name == "glasses" ? 0.9f : 0.1f);
        AddShadow(shadow, Simplify(surface, most / 5), false);
    }
    AddUmbrella(coloured, Body(text, "skin").bones, columnOf("cap"), columnOf("shirt"));
    coloured.FindTangents();

    const Body body(text, "skin");
    MeshPiece canopy;
    AddUmbrella(canopy, body.bones, 0, 0);
    MeshPiece& flat = shadow.AddPiece(shadow.pieces[0].material);
    flat.vertices = canopy.vertices;
    flat.corners = canopy.corners;

    const Poses poses(body.bones, source / "poses.txt");
    files.skeleton = MakeSkeletonFile(body.bones);
    files.mesh = MakeMeshFile(model);
    files.shadow = MakeMeshFile(shadow);
    files.clips = ReadClips(body.bones, poses, source / "clips.txt");
    for (const Outfit& outfit : outfits)
    {
        const Image pictures[] = {paletteOf(outfit), ReadTexture(drawingOf(outfit, "")),
                                  ReadTexture(drawingOf(outfit, "_face"))};
        const Posture posture = poses.Place(poses.Find(outfit.pose));
        const float middle = Vec3TransformByMatrix(body.bones[0].joint, posture[0]).x - 0.12f;
        Photograph photograph(256, 512, {{middle, 1.1f, 14}, {middle, 1.1f, 0}, 2.2f});
        for (MeshPiece piece : model.pieces)
        {
            for (MeshVertex& vertex : piece.vertices)
                FixVertex(vertex, body, posture);
            photograph.Add(piece, pictures[piece.material.layers[0].texture]);
        }
        files.pictures.push_back(MakeTextureFile(photograph.Develop(), {.type = TEX_RGBA32, .flags = 0}));
    }
    return files;
}
