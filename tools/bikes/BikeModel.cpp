#include "BikeModel.h"

#include "Daylight.h"
#include "LevelMesh.h"
#include "Silhouette.h"
#include "Simplify.h"
#include "Solids.h"
#include "common/Parallel.h"

#include <map>

// Light and shade

/// Everything that keeps light from other things: the sculpted surface without glass, and the rest.
static Polygons CollectThings(const Polygons& sculpted, const MeshModel& others, const BikeParts& parts)
{
    Polygons things;
    const uint32_t mirrored = uint32_t(sculpted.points.size());
    for (const bool right : {false, true})
        for (const Vector3& point : sculpted.points)
            things.points.push_back(MirroredIf(right, point));
    for (size_t t = 0; t < sculpted.triangles.size(); ++t)
    {
        const SculptedPart& part = parts.sculpted[sculpted.parts[t]];
        const auto& [a, b, c] = sculpted.triangles[t];
        if (part.finish != Finish::Glass)
            things.triangles.push_back({a, b, c});
        if (part.finish != Finish::Glass && part.box.minimum.x == 0)
            things.triangles.push_back({a + mirrored, c + mirrored, b + mirrored});
    }
    for (const MeshPiece& piece : others.pieces)
    {
        const uint32_t first = uint32_t(things.points.size());
        for (const MeshVertex& vertex : piece.vertices)
            things.points.push_back(vertex.position);
        for (size_t i = 0; i + 2 < piece.corners.size(); i += 3)
            things.triangles.push_back(
                {first + piece.corners[i], first + piece.corners[i + 1], first + piece.corners[i + 2]});
    }
    return things;
}

/// The same for covers and hoses behind a fairing. Not for what the game moves: that may show any side at some time.
static void DropHidden(MeshPiece& piece, const Daylight& daylight)
{
    std::vector<char> seen(piece.corners.size() / 3);
    ForAll(seen.size(),
           [&](size_t t)
           {
               const auto corner = [&](size_t i) -> const MeshVertex&
               { return piece.vertices[piece.corners[3 * t + i]]; };
               const Vector3 &a = corner(0).position, &b = corner(1).position, &c = corner(2).position;
               const bool turned =
                   Dot(Cross(b - a, c - a), corner(0).normal + corner(1).normal + corner(2).normal) < 0;
               seen[t] = daylight.IsSeen(a, turned ? c : b, turned ? b : c);
           });
    std::vector<uint32_t> kept;
    for (size_t i = 0; i < piece.corners.size(); ++i)
        if (seen[i / 3])
            kept.push_back(piece.corners[i]);
    piece.corners = std::move(kept);
}

/// A wheel takes its shade with it as it turns, so nothing that doesn't turn may cast any on it: wheels are shaded
/// alone, far above the road.
constexpr Vector3 aloft{0, 10, 0};

static bool IsWheel(const MeshPiece& piece)
{
    return piece.group == FrontWheel || piece.group == RearWheel;
}

static Polygons WheelsAloft(const MeshModel& model)
{
    MeshModel wheels;
    std::ranges::copy_if(model.pieces, std::back_inserter(wheels.pieces), IsWheel);
    Polygons things = CollectThings({}, wheels, {});
    for (Vector3& point : things.points)
        point += aloft;
    return things;
}

/// Fills in how much of the sky each vertex sees. A vertex speaks for the triangles around it, so it is they
/// that count: what is dark only in a gap beside a large panel must not darken half of the panel.
static void Shade(MeshModel& model, const Daylight& daylight)
{
    constexpr int enough = 6; // triangles for a vertex
    struct Sample
    {
        Vector3 place, normal;
        bool isWheel;
        float light;
    };
    std::vector<Sample> samples;
    std::map<std::array<float, 6>, std::vector<size_t>> samplesOf; // both sides share theirs
    const auto find = [&](const MeshVertex& vertex) -> std::vector<size_t>&
    {
        const Vector3 &p = vertex.position, &n = vertex.normal;
        return samplesOf[{std::fabs(p.x), p.y, p.z, std::fabs(n.x), n.y, n.z}];
    };
    for (const MeshPiece& piece : model.pieces)
        for (size_t i = 0; i < piece.corners.size(); ++i)
        {
            const MeshVertex& vertex = piece.vertices[piece.corners[i]];
            std::vector<size_t>& own = find(vertex);
            if (own.size() >= enough)
                continue;
            Vector3 way = vertex.position * -1;
            for (size_t k = i / 3 * 3; k < i / 3 * 3 + 3; ++k)
                way += piece.vertices[piece.corners[k]].position * (1 / 3.0f);
            // Metres into each triangle. Forks end far inside the dark tubes that they slide in.
            const float inside = piece.group == Forks ? 0.100f : 0.020f;
            const float step = std::min(0.6f, inside / std::max(Vec3Length(way), 1e-6f));
            own.push_back(samples.size());
            samples.push_back({vertex.position + way * step, vertex.normal, IsWheel(piece), 0});
        }
    const Daylight ofWheels(WheelsAloft(model));
    ForAll(samples.size(),
           [&](size_t i)
           {
               Sample& sample = samples[i];
               sample.light = sample.isWheel ? ofWheels.At(sample.place + aloft, sample.normal, 0.12f)
                                             : daylight.At(sample.place, sample.normal);
           });
    for (MeshPiece& piece : model.pieces)
        for (MeshVertex& vertex : piece.vertices)
        {
            const std::vector<size_t>& own = find(vertex);
            float light = 0;
            for (const size_t i : own)
                light += samples[i].light / float(own.size());
            const float open = std::pow(Clamp01(1.12f * light), 0.9f);
            vertex.colours[0] |= uint32_t(std::lround(8 + 120 * open)) * 0x010101;
        }
}

// The levels

static Polygons Sculpt(const std::vector<SculptedPart>& parts, float cells)
{
    std::vector<Polygons> made(parts.size());
    ForAll(made.size(),
           [&](size_t i) { made[i] = Polygonise(parts[i].solid, parts[i].box, parts[i].cell * cells); });
    Polygons all;
    for (size_t i = 0; i < made.size(); ++i)
        all.Append(made[i], uint32_t(i));
    return all;
}

static std::vector<PartWeight> WeightsOf(const std::vector<SculptedPart>& parts)
{
    std::vector<PartWeight> weights;
    for (const SculptedPart& part : parts)
        weights.push_back({part.formWeight, part.box.minimum.x == 0 ? 2 : 1});
    return weights;
}

static LevelMesh MakeNearLevel(const BikeFile& bike, const BikeParts& parts, size_t triangles)
{
    const std::vector<PartWeight> weights = WeightsOf(parts.sculpted);
    const Polygons surface = Simplify(Sculpt(parts.sculpted, 1), weights, {28000})[0];

    LevelMesh model(bike, NearLevel);
    for (const TurnedPart& part : parts.turned)
        model.AddTurned(part);
    const Daylight daylight(CollectThings(surface, model, parts));
    for (const HosePart& part : parts.hoses)
        model.AddHose(part);
    for (MeshPiece& piece : model.pieces)
        if (piece.group == Body)
            DropHidden(piece, daylight);
    for (const MeshPiece& piece : model.pieces)
        triangles -= std::min(triangles, piece.corners.size() / 3);
    model.AddSculpted(Simplify(DropHidden(surface, daylight), weights, {triangles})[0], parts.sculpted);
    Shade(model, daylight);
    return model;
}

/// Takes out the wanted parts.
template <class Wanted>
static BikeParts Take(BikeParts& parts, Wanted wanted)
{
    BikeParts taken;
    std::ranges::copy_if(parts.sculpted, std::back_inserter(taken.sculpted), wanted);
    std::ranges::copy_if(parts.turned, std::back_inserter(taken.turned), wanted);
    std::erase_if(parts.sculpted, wanted);
    std::erase_if(parts.turned, wanted);
    return taken;
}

/// What the game turns or lights up stays a part of its own on all levels.
constexpr auto isSeparatePart = [](const auto& part)
{
    return part.group == FrontWheel || part.group == RearWheel || part.group == Headlight ||
           part.group == RearLight || part.finish == Finish::Glass;
};

static void AddSeparateParts(LevelMesh& model, BikeParts parts, size_t triangles)
{
    for (SculptedPart& part : parts.sculpted)
        if (part.group == Headlight || part.group == RearLight)
        {
            constexpr float more = 0.014f; // or the form around them would hide them
            part.solid = [solid = part.solid](const Vector3& p) { return solid(p) - more; };
            part.box.maximum += Vector3{more, more, more};
            part.box.minimum -= Vector3{0, more, more};
        }
    for (const TurnedPart& part : parts.turned)
        model.AddTurned(part);
    model.AddSculpted(Simplify(Sculpt(parts.sculpted, 1.5f), WeightsOf(parts.sculpted), {triangles})[0],
                      parts.sculpted);
}

static LevelMesh MakeMiddleLevel(const BikeFile& bike)
{
    BikeParts parts = MakeBikeParts(bike);
    LevelMesh model(bike, MiddleLevel);
    AddSeparateParts(model, Take(parts, isSeparatePart), 450);
    for (const HosePart& part : parts.hoses)
        if (part.radius > 0.008f)
            model.AddHose(part);
    struct Group
    {
        int group;
        Wrapping wrapping;
    };
    const float paintWeight = bike.HasOutline("lamp") ? 1 : 2; // a number on the nose bends with it
    for (const auto& [group, wrapping] :
         {Group{Body, {0.010f, 0.014f, 1000, paintWeight}}, Group{Handlebars, {0.006f, 0.010f, 250}},
          Group{Forks, {0.008f, 0.008f, 250}}, Group{Swingarm, {0.010f, 0.012f, 180}}})
    {
        const BikeParts moved = Take(parts, [group](const auto& part) { return part.group == group; });
        model.AddWrapped(WrapVisibly(moved, wrapping), moved, group);
    }
    Shade(model, Daylight(CollectThings({}, model, parts)));
    return model;
}

/// Far away the game draws only the body and what stays a part of its own, so one form stands for all the rest.
static LevelMesh MakeFarLevel(const BikeFile& bike)
{
    BikeParts parts = MakeBikeParts(bike);
    for (SculptedPart& part : parts.sculpted)
        if (part.finish == Finish::Glass)
            part.finish = Finish::Plastic;
    std::erase_if(parts.turned,
                  [](const TurnedPart& part) {
                      return isSeparatePart(part) && part.finish != Finish::Tyre &&
                             part.finish != Finish::WheelColour;
                  });
    LevelMesh model(bike, FarLevel);
    AddSeparateParts(model, Take(parts, isSeparatePart), 50);
    model.AddWrapped(WrapVisibly(parts, {0.030f, 0.025f, 320}), parts, Body);
    Shade(model, Daylight(CollectThings({}, model, parts)));
    return model;
}

MeshModel MakeDetailedModel(const BikeFile& bike, const BikeParts& parts, size_t triangles)
{
    LevelMesh level = MakeNearLevel(bike, parts, triangles);
    for (MeshPiece& piece : level.pieces)
        piece.FindTangents();
    return level;
}

MeshModel MakeBikeModel(const BikeFile& bike)
{
    MeshModel model;
    model.groupCount = GroupCount;
    for (LevelMesh& level : std::array{MakeFarLevel(bike), MakeMiddleLevel(bike),
                                       MakeNearLevel(bike, MakeBikeParts(bike), 15200)})
        for (MeshPiece& piece : level.pieces)
        {
            piece.FindTangents();
            model.pieces.push_back(std::move(piece));
        }
    return model;
}

void BlackenWheels(MeshModel& bike, const BikeFile& file)
{
    const FinishField old = FieldOf(Finish::WheelColour, file), black = FieldOfColour("black");
    for (MeshPiece& piece : bike.pieces)
        if (piece.group == FrontWheel || piece.group == RearWheel)
            for (MeshVertex& vertex : piece.vertices)
            {
                TexturePoint& place = vertex.texture[0];
                const float x = place.u * 1024 - old.left, y = place.v * 1024 - old.top;
                if (x < 0 || y < 0 || x > old.width || y > old.height)
                    continue;
                place = {(black.left + x) / 1024, (black.top + y) / 1024};
                vertex.colours[0] = (vertex.colours[0] & 0xFFFFFF) | black.Alpha() << 24;
            }
}

void PaintBike(MeshModel& bike, std::vector<std::byte> livery)
{
    const int texture = bike.AddTexture(std::move(livery));
    for (MeshPiece& piece : bike.pieces)
        for (MeshLayer& layer : piece.material.layers)
            if (layer.texture == MeshPart::External(BikeFiles::LiverySlot))
                layer.texture = texture;
}

Box3 BoundsOf(const MeshModel& model)
{
    Box3 bounds;
    for (const MeshPiece& piece : model.pieces)
        for (const MeshVertex& vertex : piece.vertices)
            bounds.Add(vertex.position);
    return bounds;
}
