#include "Materials.h"
#include "TrackFiles.h"
#include "common/ReadFiles.h"
#include "common/Save.h"

#include <cmath>
#include <map>
#include <set>
#include <stdexcept>

namespace
{
/// Sectors of the road first, then squares of the land further out.
class Sectors
{
public:
    explicit Sectors(const Land& land) : land(land) { boxes.resize(land.SectorCount()); }

    int Find(const Vector3& place)
    {
        const Course::Nearest road = land.course.Find(place);
        if (road.distance < 75)
            return land.SectorOf(road.along);
        constexpr float square = 300;
        const std::pair key(int(std::floor(place.x / square)), int(std::floor(place.z / square)));
        const auto [found, isNew] = squares.try_emplace(key, int(boxes.size()));
        if (isNew)
            boxes.emplace_back();
        return found->second;
    }
    void Add(int sector, const Vector3& place)
    {
        auto& [low, high] = boxes[sector];
        for (int axis = 0; axis < 3; ++axis)
        {
            low[axis] = std::min(low[axis], place[axis]);
            high[axis] = std::max(high[axis], place[axis]);
        }
    }
    std::vector<MeshSector> Boxes() const
    {
        std::vector<MeshSector> sectors;
        for (const auto& [low, high] : boxes)
            sectors.push_back({low, high, 0});
        return sectors;
    }

private:
    struct Box
    {
        Vector3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};
    };
    const Land& land;
    std::vector<Box> boxes;
    std::map<std::pair<int, int>, int> squares;
};

/// Groups the shapes of a scene by what they are drawn with, where they stand and how near the viewer is.
class ModelMaker
{
public:
    ModelMaker(const Land& land, const std::map<std::string, int>& slots) : sectors(land), slots(slots)
    {
        model.groupCount = int(Layer::Count);
    }
    void Add(const Shape& shape, const VertexLights& lights);
    const MeshModel& Finish()
    {
        model.sectors = sectors.Boxes();
        return model;
    }
    int triangles[3] = {};                    ///< far, middle, near
    std::vector<std::vector<Vector3>> places; ///< the middle of each triangle, by the number of its sector

private:
    struct PieceKey
    {
        std::string material;
        int layer, sector, level, light;
        bool twoSided;
        auto operator<=>(const PieceKey&) const = default;
    };
    MeshPiece& PieceOf(const Shape& shape, int sector, int level);

    Sectors sectors;
    const std::map<std::string, int>& slots; ///< numbers of the textures; the light maps follow
    MeshModel model;
    std::map<PieceKey, MeshPiece*> pieces;
};
}

MeshPiece& ModelMaker::PieceOf(const Shape& shape, int sector, int level)
{
    const int light = shape.lighting == Lighting::Map ? shape.sector : -1;
    MeshPiece*& piece = pieces[{shape.material, int(shape.layer), sector, level, light, shape.twoSided}];
    if (piece)
        return *piece;
    const std::vector<MaterialLayer>& layers = FindMaterial(shape.material).layers;
    MeshMaterial made{.flags = weathers | (shape.twoSided ? MeshTwoSided : 0u), .layers = {}};
    if (layers.size() == 3)
        made.flags |= MeshSkipsSecondLayer; // the light is the last one
    if (shape.layer == Layer::FacingViewer)
        made.flags |= MeshSideways;
    if (shape.layer == Layer::Glass)
        made.flags |= MeshNormals;
    for (const MaterialLayer& layer : layers)
    {
        const bool isLight = std::string_view(layer.texture) == "light";
        const auto slot = slots.find(layer.texture);
        if (!isLight && slot == slots.end())
            throw std::runtime_error("the circuit has no drawing \"" + std::string(layer.texture) + ".svg\"");
        made.layers.push_back({MeshPart::External(isLight ? int(slots.size()) + light : slot->second),
                               layer.operation, layer.ownPlace});
    }
    piece = &model.AddPiece(made, int(shape.layer), sector, level);
    return *piece;
}

void ModelMaker::Add(const Shape& shape, const VertexLights& lights)
{
    int sector = shape.sector;
    if (sector < 0 && shape.levels != AllLevels)
    {
        // What is left out from far away must not be torn apart.
        Vector3 middle;
        for (const SceneVertex& vertex : shape.vertices)
            middle += vertex.place * (1 / float(shape.vertices.size()));
        sector = sectors.Find(middle);
    }
    const std::vector<MaterialLayer>& layers = FindMaterial(shape.material).layers;
    for (size_t i = 0; i + 2 < shape.corners.size(); i += 3)
    {
        MeshVertex corners[3];
        Vector3 middle;
        for (int k = 0; k < 3; ++k)
        {
            const SceneVertex& vertex = shape.vertices[shape.corners[i + k]];
            const auto& light = lights[shape.corners[i + k]];
            middle += vertex.place * (1 / 3.0f);
            corners[k] = {.position = vertex.place,
                          .normal = vertex.normal,
                          .texture = {},
                          .colours = {light[0], light[1], light[2]},
                          .sideways = vertex.sideways};
            for (size_t layer = 0; layer < layers.size(); ++layer)
            {
                const auto& [texture, operation, ownPlace, repeats] = layers[layer];
                corners[k].texture[layer] =
                    std::string_view(texture) == "light" ? vertex.light
                    : std::string_view(texture) == "wear"
                        ? vertex.wear
                        : TexturePoint{vertex.texture.u * repeats, vertex.texture.v * repeats};
            }
        }
        if (!std::isfinite(Dot(middle, middle)))
            throw std::runtime_error("a corner of \"" + shape.material + "\" lies nowhere");
        const int where = sector >= 0 ? sector : sectors.Find(middle);
        for (const MeshVertex& corner : corners)
            sectors.Add(where, corner.position);
        places.resize(std::max(places.size(), size_t(where) + 1));
        places[where].push_back(middle);
        for (int level = 0; level < 3; ++level)
            if (shape.levels & 1 << level)
            {
                PieceOf(shape, where, level).AddTriangle(corners[0], corners[1], corners[2]);
                ++triangles[level];
            }
    }
}

/// A drawing as textures of a scene are stored: an eighth of the bytes.
static std::vector<std::byte> Compress(const std::vector<std::byte>& file)
{
    constexpr size_t header = 8;
    const auto byte = [&](size_t i) { return int(file[i]); };
    if (file.size() < header || byte(2) != TEX_RGB24)
        return file;
    const int width = byte(4) | byte(5) << 8, height = byte(6) | byte(7) << 8;
    Picture picture(width, height);
    for (int i = 0; i < width * height; ++i)
        picture.At(i % width, i / width).colour = {float(byte(header + 3 * i + 2)) / 255,
                                                   float(byte(header + 3 * i + 1)) / 255,
                                                   float(byte(header + 3 * i)) / 255};
    return MakeTextureFile(picture.ToImage(), {.type = TEX_DXT1});
}

/// Those that all circuits share, and what a person drew for this one. The start lights' picture is no part
/// of the scene.
static TextureFiles CollectTextures(const std::filesystem::path& drawings,
                                    const std::filesystem::path& folder)
{
    TextureFiles textures = MakeTextures();
    for (const std::filesystem::directory_entry& entry : std::filesystem::directory_iterator(drawings))
        if (entry.path().stem() == "startlights")
            Save(folder / "startlights.tex", ReadBytes(entry.path()));
        else if (entry.path().extension() == ".tex")
            textures[entry.path().stem()] = Compress(ReadBytes(entry.path()));
    return textures;
}

TrackCounts WriteModel(const std::filesystem::path& folder, const std::string& name, const Land& land,
                       const Scene& scene, const RayCaster& rays, const Vector3& sun,
                       const LightMaps& lightMaps, const std::filesystem::path& drawings)
{
    TextureFiles textures = CollectTextures(drawings, folder);
    std::set<std::string> used;
    for (const Shape& shape : scene.shapes)
        for (const MaterialLayer& layer : FindMaterial(shape.material).layers)
            used.insert(layer.texture);
    std::erase_if(textures, [&](const auto& texture) { return !used.contains(texture.first); });
    std::map<std::string, int> slots;
    for (const auto& [texture, file] : textures)
        slots.emplace(texture, int(slots.size()));

    std::vector<VertexLights> lights(scene.shapes.size());
    ForAll(int(scene.shapes.size()), [&](int i) { lights[i] = LightShape(scene.shapes[i], rays, sun); });
    ModelMaker maker(land, slots);
    for (size_t i = 0; i < scene.shapes.size(); ++i)
        maker.Add(scene.shapes[i], lights[i]);
    const MeshModel& model = maker.Finish();
    Save(folder / (name + ".track"), MakeMeshFile(model));
    WriteVisibility(folder / (name + ".vizboxes"), land, rays, model.sectors, std::move(maker.places));

    TrackCounts counts{.sectors = int(model.sectors.size())};
    std::copy(std::begin(maker.triangles), std::end(maker.triangles), counts.triangles);
    for (int weather = 0; weather < weathers; ++weather)
    {
        if (weather == 2)
            for (auto& [texture, file] : MakeRoadTextures(true))
                if (used.contains(texture))
                    textures[texture] = std::move(file);
        std::vector<std::vector<std::byte>> pack;
        for (const auto& [texture, file] : textures)
            pack.push_back(file);
        const std::vector<Picture>& maps = lightMaps.pictures[weather];
        const size_t first = pack.size();
        pack.resize(first + maps.size());
        ForAll(int(maps.size()),
               [&](int i)
               {
                   // Only the sun throws shadows that need every row.
                   pack[first + i] = MakeTextureFile(
                       maps[i].Reduced(lightMapSize / 2, lightMapSize / (weather ? 2 : 1)).ToImage(),
                       {.type = TEX_RGB24, .flags = 0});
               });
        Save(folder / (name + "." + weatherNames[weather] + "_textures"), MakeTexturePack(pack));
        counts.textures = int(pack.size());
    }
    return counts;
}
