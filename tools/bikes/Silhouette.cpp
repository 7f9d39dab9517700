#include "Silhouette.h"

#include "Daylight.h"
#include "Simplify.h"
#include "common/Parallel.h"

#include <algorithm>
#include <cmath>

namespace
{
/// All parts together.
class Form
{
public:
    explicit Form(const BikeParts& parts)
    {
        for (const SculptedPart& part : parts.sculpted)
            pieces.push_back({part.solid, part.box});
        for (const TurnedPart& part : parts.turned)
            AddTurned(part);
    }

    struct Nearest
    {
        float distance = 1;
        uint32_t part = 0;
    };
    Nearest Find(const Vector3& p) const
    {
        // The nearest box leads to a near part, and most others need no further look.
        thread_local std::vector<float> boxes;
        boxes.clear();
        for (const Piece& piece : pieces)
            boxes.push_back(piece.DistanceOfBox(p));
        const auto first = uint32_t(std::ranges::min_element(boxes) - boxes.begin());
        const auto distanceOf = [&](uint32_t i) { return std::max(pieces[i].solid(p), boxes[i]); };
        Nearest nearest{distanceOf(first), first};
        for (uint32_t i = 0; i < pieces.size(); ++i)
            if (i != first && boxes[i] <= nearest.distance)
                if (const float distance = distanceOf(i);
                    distance < nearest.distance || (distance == nearest.distance && i < nearest.part))
                    nearest = {distance, i};
        return nearest.distance < 1 ? nearest : Nearest{};
    }
    Box3 Bounds(float more) const
    {
        Box3 bounds;
        for (const Piece& piece : pieces)
        {
            const Vector3 &low = piece.box.minimum, &high = piece.box.maximum;
            bounds.Add({low.x == 0 ? -high.x - more : low.x - more, low.y - more, low.z - more});
            bounds.Add({high.x + more, high.y + more, high.z + more});
        }
        return bounds;
    }

private:
    struct Piece
    {
        Solid solid;
        Box3 box;

        float DistanceOfBox(const Vector3& p) const
        {
            // Parts on both sides have boxes on the left.
            const float x = box.minimum.x == 0 ? std::fabs(p.x) : p.x;
            return Vec3Length({std::max({box.minimum.x - x, x - box.maximum.x, 0.0f}),
                               std::max({box.minimum.y - p.y, p.y - box.maximum.y, 0.0f}),
                               std::max({box.minimum.z - p.z, p.z - box.maximum.z, 0.0f})});
        }
    };
    void AddTurned(const TurnedPart& part)
    {
        std::vector<Spot> profile = part.profile;
        Box3 box;
        for (Spot& spot : profile)
        {
            spot.sharp = true;
            box.Add(part.centre + Vector3{spot.x, spot.y, spot.y});
            box.Add(part.centre + Vector3{spot.x, -spot.y, -spot.y});
        }
        pieces.push_back(
            {[outline = Outline(profile), centre = part.centre](const Vector3& p)
             { return outline.Distance(p.x - centre.x, std::hypot(p.y - centre.y, p.z - centre.z)); },
             box});
    }

    std::vector<Piece> pieces;
};

/// A form that can be made thicker, and a surface that is made thinner again once it has few triangles.
struct Wrapper
{
    const Form form;
    const Wrapping wrapping;

    Solid MakeSolid() const
    {
        return [this](const Vector3& p) { return form.Find(p).distance - wrapping.filled; };
    }
    Polygons MakeSurface() const
    {
        return Polygonise(MakeSolid(), form.Bounds(wrapping.filled + 2 * wrapping.cell), wrapping.cell);
    }
    void Tighten(Polygons& surface, float kept) const
    {
        for (Vector3& point : surface.points)
            point -= NormalAt(MakeSolid(), point, 0.004f) * (wrapping.filled - kept);
    }
    /// Where other things are in front of it, it moves away from its parts: the back of a sheet, in such large triangles,
    /// would come through the front.
    void TightenOutside(Polygons& surface) const
    {
        const Daylight daylight(surface);
        for (Vector3& point : surface.points)
        {
            const Vector3 out = NormalAt(MakeSolid(), point, 0.004f);
            const bool isOutside = daylight.IsFree(point + out * 0.003f, out, 3);
            point += out * (isOutside ? -wrapping.filled : 0.005f);
        }
    }
};
}

Polygons Wrap(const BikeParts& parts, const Wrapping& wrapping)
{
    const Wrapper wrapper{Form(parts), wrapping};
    Polygons surface;
    surface.Append(wrapper.MakeSurface(), 0);
    surface = Simplify(surface, {{}}, {wrapping.triangles})[0];
    wrapper.Tighten(surface, 0.004f); // thin sheets need some thickness
    return surface;
}

Polygons WrapVisibly(const BikeParts& parts, const Wrapping& wrapping)
{
    const Wrapper wrapper{Form(parts), wrapping};
    Polygons surface = wrapper.MakeSurface();
    surface.parts.resize(surface.triangles.size());
    ForAll(surface.parts.size(),
           [&](size_t t)
           {
               const auto& [a, b, c] = surface.triangles[t];
               surface.parts[t] =
                   wrapper.form.Find((surface.points[a] + surface.points[b] + surface.points[c]) * (1 / 3.0f))
                       .part;
           });
    std::vector<PartWeight> weights(parts.sculpted.size() + parts.turned.size());
    for (size_t i = 0; i < parts.sculpted.size(); ++i)
        if (parts.sculpted[i].finish == Finish::Livery)
            weights[i].formWeight = wrapping.paintWeight;
    surface = Simplify(surface, weights, {4 * wrapping.triangles})[0];
    surface = Simplify(DropHidden(surface, Daylight(surface)), weights, {wrapping.triangles})[0];
    wrapper.TightenOutside(surface);
    return surface;
}
