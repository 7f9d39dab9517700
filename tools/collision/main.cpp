// Links: physics common
// Writes the shapes that the physics reads, from texts that a person edits. Metres; looking along +z, +x is
// on the left and +y up. '#' begins a comment.
//
//     collision ground SOURCE FILE.collision
//
// SOURCE is a Wavefront OBJ file; faces look to the side from which their corners run counter-clockwise. A
// material is a surface of the physics, followed by a bump profile unless it has the usual one:
//
//     usemtl Grass
//     usemtl Concrete Kerb
//
// Besides faces there are patches, parallelograms that are cut into cells. They look along ALONG x ACROSS:
//
//     patch X Y Z  along X Y Z  across X Y Z  cells 100 4
//
//     collision objects SOURCE FILE.instances
//
// One loose object to a line: its type, its place, and how far it is turned to the left, in degrees:
//
//     cone 12.5 0 80  45
//
// When there is a folder "instances" beside SOURCE's own, it must have the shape of each type.
//
//     collision spheres SOURCE FILE
//
// One sphere to a line, centre and radius, for a ".world" or ".notworld" file; followed by the number of a bone, for an
// ".animcoll" file.
//
// One call may make several: the words repeat.

#include "common/ByteWriter.h"
#include "common/Save.h"
#include "common/SourceLines.h"
#include "physics/CollisionFile.h"
#include "physics/Surfaces.h"

#include <iostream>
#include <numbers>
#include <stdexcept>

using Bytes = std::vector<std::byte>;

// Ground

static int FindName(std::span<const char* const> names, const std::string& name)
{
    const auto found = std::find(names.begin(), names.end(), name);
    return found == names.end() ? -1 : int(found - names.begin());
}

class Ground
{
public:
    explicit Ground(const std::string& path) : source(path)
    {
        while (source.NextLine())
            ReadStatement();
        if (triangles.empty())
            source.Fail("the ground has no triangle");
    }

    std::vector<SurfaceTriangle> triangles;

private:
    void ReadStatement()
    {
        const std::string word = source.Word();
        if (word == "v")
            points.push_back(source.Point("a coordinate"));
        else if (word == "f")
            ReadFace();
        else if (word == "usemtl")
            ReadMaterial();
        else if (word == "patch")
            ReadPatch();
        else if (FindName(unused, word) < 0)
            source.Fail("unknown statement \"" + word + "\"");
    }

    void ReadMaterial()
    {
        const std::string name = source.Word(), bumpName = source.Word();
        material = FindName(materialNames, name);
        bump = FindName(bumpNames, bumpName.empty() ? name : bumpName);
        if (material < 0)
            source.Fail("unknown material \"" + name + "\"");
        if (bump < 0 && !bumpName.empty())
            source.Fail("unknown bump profile \"" + bumpName + "\"");
        bump = std::max(bump, 0);
        source.EndLine();
    }

    /// The corner of a face, "4" or "4/1/2": only the first number counts. Negative ones count from the end.
    const Vector3& Corner(const std::string& word)
    {
        const long index = std::strtol(word.c_str(), nullptr, 10);
        const long place = index < 0 ? long(points.size()) + index : index - 1;
        if (place < 0 || place >= long(points.size()))
            source.Fail("there is no corner \"" + word + "\"");
        return points[place];
    }

    void ReadFace()
    {
        std::vector<Vector3> corners;
        for (std::string word; !(word = source.Word()).empty();)
            corners.push_back(Corner(word));
        if (corners.size() < 3)
            source.Fail("a face needs three corners");
        for (size_t i = 2; i < corners.size(); ++i)
            Add(corners[0], corners[i - 1], corners[i]);
    }

    void ReadPatch()
    {
        const Vector3 corner = source.Point("the corner");
        source.Keyword("along");
        const Vector3 along = source.Point("the first side");
        source.Keyword("across");
        const Vector3 across = source.Point("the second side");
        source.Keyword("cells");
        const int rows = source.Count("the number of cells"), columns = source.Count("the number of cells");
        source.EndLine();

        const auto point = [&](int row, int column)
        { return corner + along * (float(row) / float(rows)) + across * (float(column) / float(columns)); };
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
            {
                const Vector3 a = point(row, column), c = point(row + 1, column + 1);
                Add(a, point(row + 1, column), c);
                Add(a, c, point(row, column + 1));
            }
    }

    void Add(const Vector3& a, const Vector3& b, const Vector3& c)
    {
        if (material < 0)
            source.Fail("the ground needs a material first: usemtl NAME");
        triangles.push_back({{a, b, c}, material, bump});
    }

    /// What else an OBJ file may hold; it has no effect.
    static constexpr const char* unused[] = {"vn", "vt", "vp", "o", "g", "s", "l", "mtllib"};

    SourceLines source;
    std::vector<Vector3> points;
    int material = -1, bump = 0;
};

// Loose objects

static Bytes MakeObjects(const std::filesystem::path& path)
{
    SourceLines source(path);
    const std::filesystem::path shapes = path.parent_path() / "../instances";
    struct Type
    {
        std::string name;
        uint32_t count = 0;
        ByteWriter objects;
    };
    std::vector<Type> types;
    while (source.NextLine())
    {
        const std::string name = source.Word();
        if (exists(shapes) && !exists(shapes / (name + ".world")))
            source.Fail("there is no object \"" + name + "\"");
        auto type = std::find_if(types.begin(), types.end(), [&](const Type& t) { return t.name == name; });
        if (type == types.end())
            type = types.insert(type, {name, 0, {}});
        const Vector3 place = source.Point("the place");
        const float turn = source.Number("the turn") * std::numbers::pi_v<float> / 180;
        source.EndLine();
        type->objects.Value(place);
        type->objects.Value(Vector3{std::sin(turn), 0, std::cos(turn)});
        type->objects.Value(Vector3{0, 1, 0});
        ++type->count;
    }

    ByteWriter file;
    file.U32(uint32_t(types.size()));
    for (const Type& type : types)
    {
        file.Put(std::as_bytes(std::span(type.name.c_str(), type.name.size() + 1)));
        file.U32(type.count);
        file.Put(type.objects.bytes);
    }
    return file.bytes;
}

// Spheres

static Bytes MakeSpheres(SourceLines source)
{
    ByteWriter spheres;
    uint32_t count = 0;
    for (bool withBones = false; source.NextLine(); ++count)
    {
        spheres.Value(source.Point("the centre"));
        spheres.Float(source.Number("the radius"));
        const std::string bone = source.Word();
        if (count == 0)
            withBones = !bone.empty();
        if (withBones == bone.empty() || bone.find_first_not_of("0123456789") != std::string::npos)
            source.Fail("either every sphere has the number of a bone, or none");
        if (withBones)
            spheres.U32(uint32_t(std::stoul(bone)));
        source.EndLine();
    }
    ByteWriter file;
    file.U32(count);
    file.Put(spheres.bytes);
    return file.bytes;
}

static Bytes Make(const std::string& kind, const std::string& source)
{
    if (kind == "ground")
        return BuildCollisionFile(Ground(source).triangles);
    if (kind == "objects")
        return MakeObjects(source);
    if (kind == "spheres")
        return MakeSpheres(SourceLines(source));
    throw std::runtime_error("unknown kind of shape \"" + kind + "\"");
}

int main(int count, char** words)
{
    if (count < 4 || count % 3 != 1)
    {
        std::cerr << "usage: collision ground|objects|spheres SOURCE FILE ...\n";
        return 2;
    }
    try
    {
        for (int i = 1; i < count; i += 3)
            Save(words[i + 2], Make(words[i], words[i + 1]));
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
