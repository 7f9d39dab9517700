// Loose cones, and the grain of the road as it blurs at speed.

#include "Materials.h"
#include "TrackFiles.h"

#include "common/ByteWriter.h"

#include <cmath>
#include <numbers>

namespace fs = std::filesystem;

/// Orange with two white bands on a square foot, about its centre of mass, 15 centimetres above the ground.
void WriteConeModel(const fs::path& data)
{
    MeshModel model;
    enum Paint
    {
        Orange,
        White,
        Red,
        Black
    };
    constexpr int paints[] = {0xF0601A, 0xF4F2EC, 0xC04A12, 0x2B2C2E};
    Picture colours(16, 4, {Hex(paints[Black])});
    for (int i = 0; i < 64; ++i)
        colours.At(i % 16, i / 16) = {Hex(paints[i % 16 / 4])};
    MeshPiece& cone =
        model.AddPiece({.flags = MeshNormals,
                        .layers = {{model.AddTexture(MakeTextureFile(colours.ToImage(), {.levels = 1}))}}});
    const auto placeOf = [](Paint paint) { return TexturePoint{(float(paint) + 0.5f) / 4, 0.5f}; };
    constexpr int sides = 12;
    constexpr float foot = -0.15f;
    struct Ring
    {
        float radius, height;
        Paint paint;
    };
    constexpr Ring rings[] = {{0.125f, 0.03f, Orange}, {0.098f, 0.15f, Orange}, {0.098f, 0.15f, White},
                              {0.078f, 0.24f, White},  {0.078f, 0.24f, Orange}, {0.062f, 0.31f, Orange},
                              {0.062f, 0.31f, White},  {0.046f, 0.38f, White},  {0.046f, 0.38f, Orange},
                              {0.024f, 0.48f, Orange}, {0, 0.485f, Red}};
    const auto at = [&placeOf](const Ring& ring, int side)
    {
        const float angle = 2 * std::numbers::pi_v<float> * float(side) / sides;
        MeshVertex vertex;
        vertex.position = {ring.radius * std::cos(angle), foot + ring.height, ring.radius * std::sin(angle)};
        vertex.normal = Vec3Normalise(Vector3{std::cos(angle), 0.22f, std::sin(angle)});
        vertex.texture[0] = placeOf(ring.paint);
        return vertex;
    };
    for (size_t i = 0; i + 1 < std::size(rings); i += i + 2 < std::size(rings) - 1 ? 2 : 1)
        for (int side = 0; side < sides; ++side)
            cone.AddQuad(at(rings[i], side), at(rings[i], side + 1), at(rings[i + 1], side + 1),
                         at(rings[i + 1], side));
    const auto addPlate =
        [&](const Vector3& a, const Vector3& b, const Vector3& c, const Vector3& d, const Vector3& normal)
    {
        MeshVertex corners[4];
        const Vector3 places[] = {a, b, c, d};
        for (int k = 0; k < 4; ++k)
        {
            corners[k].position = places[k];
            corners[k].normal = normal;
            corners[k].texture[0] = placeOf(Black);
        }
        cone.AddQuad(corners[0], corners[1], corners[2], corners[3]);
    };
    constexpr float half = 0.155f, top = foot + 0.03f;
    addPlate({-half, top, -half}, {half, top, -half}, {half, top, half}, {-half, top, half}, {0, 1, 0});
    addPlate({-half, foot, -half}, {half, foot, -half}, {half, foot, half}, {-half, foot, half}, {0, -1, 0});
    for (const auto& [x, z] :
         {std::pair(1.0f, 0.0f), std::pair(-1.0f, 0.0f), std::pair(0.0f, 1.0f), std::pair(0.0f, -1.0f)})
    {
        const Vector3 out{x, 0, z}, along{z, 0, x}, up{0, 0.03f, 0},
            middle = out * half + Vector3{0, foot, 0};
        addPlate(middle - along * half, middle + along * half, middle + along * half + up,
                 middle - along * half + up, out);
    }
    Save(data / "instances/cone.mesh", MakeMeshFile(model));
}

/// Rows of cones beside the way into and out of the pits, and where a slow corner could be cut.
void WriteCones(const fs::path& path, const Circuit& circuit, const Land& land)
{
    std::vector<std::pair<Vector3, Vector3>> cones;
    const auto add = [&](double along, double right) {
        cones.push_back({land.Ground(along, right), land.course.At(along).ahead});
    };
    const Roadside::Pits& pits = land.roadside.pits;
    if (pits.side != Side::Over)
        for (int i = 0; i < 5; ++i)
            for (const double along : {pits.from - 42 + 5 * i, pits.to + 22 + 5 * i})
                add(along, int(pits.side) * (land.course.At(along).width / 2 + 1.3 + 0.12 * i));
    for (size_t i = 0; i < circuit.pieces.size(); ++i)
    {
        const Piece& piece = circuit.pieces[i];
        if (piece.turn == 0 || piece.radius > 60 || cones.size() > 60)
            continue;
        // Inside, where there is room; otherwise where riders would run wide.
        const double length = land.course.PieceLength(int(i));
        Side side = piece.turn > 0 ? Side::Right : Side::Left;
        double along = land.course.Begin(int(i)) + 0.5 * length;
        if (land.roadside.At(along, side).barrier < 3.2)
        {
            side = side == Side::Right ? Side::Left : Side::Right;
            along += 0.35 * length;
        }
        if (land.roadside.At(along, side).barrier > 3.2)
            for (const double ahead : {-2.2, 0.0, 2.2})
                add(along + ahead, int(side) * (land.course.At(along).width / 2 + 2.1));
    }
    ByteWriter file;
    file.U32(1);
    for (const char letter : {'c', 'o', 'n', 'e', '\0'})
        file.U8(uint32_t(letter));
    file.U32(uint32_t(cones.size()));
    for (const auto& [place, ahead] : cones)
        for (const Vector3& v : {place, ahead, Vector3{0, 1, 0}})
            for (int axis = 0; axis < 3; ++axis)
                file.Float(v[axis]);
    Save(path, file.bytes);
}

/// The asphalt blurred along 16 directions that share half a turn, and its mean colour.
void WriteDetailBlur(const fs::path& folder, const std::string& name)
{
    constexpr int directions = 16, size = 256, samples = 25;
    const Picture sharp = MakeRoadAsphalt().Reduced(size, size);
    std::vector<std::vector<std::byte>> files(directions);
    ForAll(directions,
           [&](int i)
           {
               const float angle = std::numbers::pi_v<float> * float(i) / directions, x = std::cos(angle),
                           y = -std::sin(angle);
               Picture blurred(size, size);
               for (int py = 0; py < size; ++py)
                   for (int px = 0; px < size; ++px)
                   {
                       Tint sum{0, 0, 0};
                       for (int k = 0; k < samples; ++k)
                       {
                           const float way = float(k - samples / 2) * 1.4f;
                           sum = sum + sharp
                                           .At(int(std::lround(float(px) + x * way)),
                                               int(std::lround(float(py) + y * way)))
                                           .colour;
                       }
                       blurred.At(px, py).colour = sum * (1 / float(samples));
                   }
               files[i] = MakeGreyTexture(blurred);
           });
    Save(folder / (name + ".detail_blur"), MakeTexturePack(files));
    Tint mean{0, 0, 0};
    for (int i = 0; i < size * size; ++i)
        mean = mean + sharp.At(i % size, i / size).colour * (1.0f / (size * size));
    ByteWriter colour;
    for (const float channel : {mean.red, mean.green, mean.blue})
        colour.Float(channel);
    Save(folder / (name + ".detail_color"), colour.bytes);
}
