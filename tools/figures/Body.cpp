#include "Body.h"

#include <algorithm>

/// How far a limb's bend reaches to both sides of a joint.
constexpr float bendLength = 0.035f;
constexpr size_t maxLimbBones = 8;

static Transform Invert(const Transform& t)
{
    const Matrix3 back = Transpose(t.rotation);
    return {back, -t.translation * back};
}

// Reading

Body::Body(const std::filesystem::path& source, const std::string& surface)
{
    SourceLines lines(source);
    std::string current;
    bool inLimb = false;
    int layer = 0;
    std::vector<Solid> read;
    while (lines.NextLine())
    {
        if (lines.IsIndented())
        {
            if (!inLimb)
                lines.Fail("only a limb has lines of its own");
            Row row{};
            row.at = lines.Number("the place");
            row.wide = lines.Number("a half width");
            row.deep = lines.Number("a half depth");
            row.forward = !lines.AtEnd() ? lines.Number("the way forward") : 0;
            lines.EndLine();
            read.back().rows.push_back(row);
            continue;
        }
        const std::string word = lines.Word();
        inLimb = word == "limb";
        if (bones.ReadLine(word, lines))
            continue;
        if (word == "surface")
        {
            current = lines.Word();
            lines.Word(); // its colour
        }
        else if (word == "layer")
            ++layer;
        else if (current.empty())
            lines.Fail("expected a bone or the first surface");
        else
        {
            read.push_back(ReadSolid(word, lines));
            read.back().layer = layer;
            read.back().isWanted = current == surface;
        }
    }
    std::erase_if(read, [](const Solid& solid) { return !solid.isWanted; });
    if (read.empty())
        throw std::runtime_error(source.string() + ": there is no surface \"" + surface + "\"");

    sewn = bones.Sewn();
    for (const Transform& bone : sewn)
        unsewn.push_back(Invert(bone));
    for (Solid& solid : read)
    {
        if (solid.kind == Solid::Limb)
        {
            const Vector3 way = bones[size_t(solid.bones.back())].joint - bones[size_t(solid.bones[0])].joint;
            solid.axis = std::fabs(way.x) > std::fabs(way.y) ? 0 : 1;
            for (const int bone : solid.bones)
                solid.ends.push_back(bones[size_t(bone)].joint[solid.axis]);
            std::sort(solid.rows.begin(), solid.rows.end(),
                      [](const Row& a, const Row& b) { return a.at < b.at; });
        }
        solids.push_back(solid);
        AddMirrored(solid);
    }
    minimum = {1e9f, 1e9f, 1e9f};
    maximum = -minimum;
    for (Solid& solid : solids)
    {
        FindReach(solid);
        if (solid.cut || solid.keep)
            continue;
        for (int i = 0; i < 3; ++i)
        {
            minimum[i] = std::min(minimum[i], solid.middle[i] - solid.reach);
            maximum[i] = std::max(maximum[i], solid.middle[i] + solid.reach);
        }
    }
}

std::vector<Body::SurfaceName> Body::ListSurfaces(const std::filesystem::path& source)
{
    std::vector<SurfaceName> names;
    for (SourceLines lines(source); lines.NextLine();)
        if (lines.Word() == "surface")
        {
            const std::string name = lines.Word(), colour = lines.Word();
            names.push_back(
                {name, colour.empty() ? 0xFFFFFF : uint32_t(std::strtoul(colour.c_str(), nullptr, 16))});
        }
    return names;
}

Body::Solid Body::ReadSolid(const std::string& word, SourceLines& lines) const
{
    static constexpr std::pair<const char*, Solid::Kind> kinds[] = {{"limb", Solid::Limb},
                                                                    {"ball", Solid::Ball},
                                                                    {"rod", Solid::Rod},
                                                                    {"box", Solid::Box},
                                                                    {"ring", Solid::Ring}};
    const auto kind =
        std::find_if(std::begin(kinds), std::end(kinds), [&](const auto& k) { return word == k.first; });
    if (kind == std::end(kinds))
        lines.Fail("unknown word \"" + word + "\"");
    Solid solid;
    solid.kind = kind->second;
    if (solid.kind == Solid::Limb)
    {
        while (!lines.AtEnd())
            solid.bones.push_back(bones.Find(lines.Word(), lines));
        if (solid.bones.empty() || solid.bones.size() > maxLimbBones)
            lines.Fail("a limb has one to eight bones");
        return solid;
    }
    solid.bones.push_back(bones.Find(lines.Word(), lines));
    solid.centre = lines.Point("a coordinate");
    if (solid.kind == Solid::Rod)
        solid.round = lines.Number("a radius");
    solid.size = lines.Point("a size");
    if (solid.kind == Solid::Rod)
        solid.round2 = lines.Number("a radius");
    if (solid.kind == Solid::Box)
        solid.round = lines.Number("the roundness");
    while (!lines.AtEnd())
    {
        const std::string more = lines.Word();
        if (more == "turn")
            solid.turn = Turn(lines.Point("an angle"));
        else if (more == "join")
            solid.join = lines.Number("the softness");
        else if (more == "cut")
            solid.cut = true;
        else if (more == "keep")
            solid.keep = true;
        else
            lines.Fail("unknown word \"" + more + "\"");
    }
    return solid;
}

void Body::AddMirrored(const Solid& solid)
{
    const auto isLeft = [&](int bone) { return bones[size_t(bone)].mirror != bone; };
    if (std::none_of(solid.bones.begin(), solid.bones.end(), isLeft))
        return;
    Solid other = solid;
    for (int& bone : other.bones)
        bone = bones[size_t(bone)].mirror;
    other.centre = Mirror(other.centre);
    if (other.kind == Solid::Rod)
        other.size = Mirror(other.size);
    other.turn = Mirror(other.turn);
    if (other.axis == 0)
    {
        for (float& end : other.ends)
            end = -end;
        for (Row& row : other.rows)
            row.at = -row.at;
        std::reverse(other.rows.begin(), other.rows.end());
    }
    solids.push_back(other);
}

void Body::FindReach(Solid& solid) const
{
    std::vector<std::pair<Vector3, float>> balls;
    const auto add = [&](int bone, const Vector3& p, float radius)
    { balls.emplace_back(Vec3TransformByMatrix(p, sewn[size_t(bone)]), radius); };
    if (solid.kind == Solid::Limb)
        for (const Row& row : solid.rows)
        {
            size_t i = 0; // the bone that the row lies on
            const float way = solid.ends.back() > solid.ends[0] ? 1.0f : -1.0f;
            while (i + 1 < solid.bones.size() && (row.at - solid.ends[i + 1]) * way > 0)
                ++i;
            Vector3 p = bones[size_t(solid.bones.back())].joint;
            p[solid.axis] = row.at;
            add(solid.bones[i], p, std::max(row.wide, row.deep) + std::fabs(row.forward));
        }
    else if (solid.kind == Solid::Rod)
    {
        add(solid.bones[0], solid.centre, solid.round);
        add(solid.bones[0], solid.size, solid.round2);
    }
    else
        add(solid.bones[0], solid.centre,
            solid.kind == Solid::Ball   ? std::max({solid.size.x, solid.size.y, solid.size.z})
            : solid.kind == Solid::Ring ? solid.size.x + solid.size.y + solid.size.z
                                        : Vec3Length(solid.size));
    for (const auto& [p, radius] : balls)
        solid.middle += p * (1.0f / float(balls.size()));
    for (const auto& [p, radius] : balls)
        solid.reach = std::max(solid.reach, Vec3Length(p - solid.middle) + radius);
}

// Distances

Vector3 Body::Unbend(const Solid& limb, const Vector3& p, float* weights) const
{
    const size_t count = limb.bones.size();
    const float way = limb.ends.back() > limb.ends[0] ? 1.0f : -1.0f;
    Vector3 places[maxLimbBones];
    float before[maxLimbBones]; // how far along it lies, seen from each bone
    for (size_t i = 0; i < count; ++i)
    {
        places[i] = Vec3TransformByMatrix(p, unsewn[size_t(limb.bones[i])]);
        before[i] = places[i][limb.axis] * way;
    }
    float sum = 0;
    for (size_t i = 0; i < count; ++i)
    {
        const auto passed = [&](size_t end)
        {
            return 1 / (1 + std::exp(std::clamp((limb.ends[end] * way - before[i]) / (bendLength / 2), -30.0f,
                                                30.0f)));
        };
        weights[i] = (i ? passed(i) : 1) * (i + 1 < count ? 1 - passed(i + 1) : 1) + 1e-9f;
        sum += weights[i];
    }
    Vector3 place;
    for (size_t i = 0; i < count; ++i)
    {
        weights[i] /= sum;
        place += places[i] * weights[i];
    }
    return place;
}

/// Through four values at 0, 1/3 ...: a soft curve that does not overshoot much.
static float Soften(float a, float b, float c, float d, float t)
{
    const float in = (c - a) / 2, out = (d - b) / 2;
    const float t2 = t * t, t3 = t2 * t;
    return b * (2 * t3 - 3 * t2 + 1) + in * (t3 - 2 * t2 + t) + c * (3 * t2 - 2 * t3) + out * (t3 - t2);
}

/// About how far a point lies from an ellipsoid.
static float FromEllipsoid(const Vector3& p, const Vector3& size)
{
    const Vector3 q{p.x / size.x, p.y / size.y, p.z / size.z};
    const Vector3 steep{q.x / size.x, q.y / size.y, q.z / size.z};
    const float k = Vec3Length(q), slope = Vec3Length(steep);
    return slope < 1e-6f ? -std::min({size.x, size.y, size.z}) : k * (k - 1) / slope;
}

float Body::DistanceTo(const Solid& solid, const Vector3& p) const
{
    if (solid.kind == Solid::Limb)
    {
        float weights[maxLimbBones];
        Vector3 q = Unbend(solid, p, weights);
        const std::vector<Row>& rows = solid.rows;
        const float at = std::clamp(q[solid.axis], rows.front().at, rows.back().at);
        size_t i = 0;
        while (i + 2 < rows.size() && rows[i + 1].at < at)
            ++i;
        const Row &b = rows[i], &c = rows[i + 1], &a = rows[i ? i - 1 : 0],
                  &d = rows[std::min(i + 2, rows.size() - 1)];
        const float t = (at - b.at) / (c.at - b.at);
        const float wide = Soften(a.wide, b.wide, c.wide, d.wide, t),
                    deep = Soften(a.deep, b.deep, c.deep, d.deep, t),
                    forward = Soften(a.forward, b.forward, c.forward, d.forward, t);
        const Vector3& joint = bones[size_t(solid.bones.back())].joint; // the limb's middle goes through it
        q -= joint;
        q.z -= forward;
        q[solid.axis] += joint[solid.axis] - at;
        constexpr float cap = 0.012f; // its ends are flat with a round edge
        return FromEllipsoid(q, solid.axis == 0 ? Vector3{cap, wide, deep} : Vector3{wide, cap, deep});
    }
    const Vector3 standing = Vec3TransformByMatrix(p, unsewn[size_t(solid.bones[0])]);
    if (solid.kind == Solid::Rod)
    {
        const Vector3 way = solid.size - solid.centre, from = standing - solid.centre;
        const float t = std::clamp(Dot(from, way) / Dot(way, way), 0.0f, 1.0f);
        return Vec3Length(from - way * t) - (solid.round + (solid.round2 - solid.round) * t);
    }
    const Vector3 q = (standing - solid.centre) * Transpose(solid.turn);
    if (solid.kind == Solid::Ring)
        return FromEllipsoid({q.x, std::hypot(q.y, q.z) - solid.size.x, 0}, {solid.size.y, solid.size.z, 1});
    if (solid.kind == Solid::Ball)
        return FromEllipsoid(q, solid.size);
    Vector3 out;
    float inside = -1e9f;
    for (int i = 0; i < 3; ++i)
    {
        const float over = std::fabs(q[i]) - solid.size[i] + solid.round;
        out[i] = std::max(over, 0.0f);
        inside = std::max(inside, over);
    }
    return Vec3Length(out) + std::min(inside, 0.0f) - solid.round;
}

/// The smaller of two, the corner between them filled up.
static float SmoothMin(float a, float b, float softness)
{
    const float near = std::max(softness - std::fabs(a - b), 0.0f);
    return std::min(a, b) - near * near / (4 * std::max(softness, 1e-6f));
}

float Body::Distance(const Vector3& p) const
{
    constexpr float edgeOfLayer = 0.003f;
    float distance = 1e9f, own = 1e9f; ///< of all, and of the layer so far
    for (size_t i = 0; i < solids.size(); ++i)
    {
        const Solid& solid = solids[i];
        const float atLeast = Vec3Length(p - solid.middle) - solid.reach;
        if (solid.keep)
            own = -SmoothMin(-own, -DistanceTo(solid, p), solid.join);
        else if (solid.cut)
            own = -SmoothMin(-own, DistanceTo(solid, p), solid.join);
        else if (atLeast > 0.15f)
            own = std::min(own, atLeast);
        else
            own = SmoothMin(own, DistanceTo(solid, p), solid.join);
        if (i + 1 == solids.size() || solids[i + 1].layer != solid.layer)
        {
            distance = SmoothMin(distance, own, edgeOfLayer);
            own = 1e9f;
        }
    }
    return distance;
}

Vector3 Body::Normal(const Vector3& p) const
{
    constexpr float step = 0.009f;
    Vector3 normal;
    for (int i = 0; i < 3; ++i)
    {
        Vector3 a = p, b = p;
        a[i] += step;
        b[i] -= step;
        normal[i] = Distance(a) - Distance(b);
    }
    return Vec3Normalise(normal);
}

BoneWeights Body::WeightsAt(const Vector3& p) const
{
    constexpr float softness = 0.012f;
    BoneWeights weights{};
    float nearest = 1e9f;
    std::vector<float> distances;
    for (const Solid& solid : solids)
    {
        distances.push_back(solid.cut || solid.keep ? 1e9f : std::max(DistanceTo(solid, p), -0.02f));
        nearest = std::min(nearest, distances.back());
    }
    for (size_t i = 0; i < solids.size(); ++i)
    {
        const float share = std::exp((nearest - distances[i]) / softness);
        if (share < 1e-4f)
            continue;
        float along[maxLimbBones] = {1};
        if (solids[i].kind == Solid::Limb)
            Unbend(solids[i], p, along);
        for (size_t bone = 0; bone < solids[i].bones.size(); ++bone)
            weights[size_t(solids[i].bones[bone])] += share * along[bone];
    }
    float sum = 0;
    for (const float weight : weights)
        sum += weight;
    for (float& weight : weights)
        weight /= sum;
    return weights;
}

Vector3 Body::ToStanding(const Vector3& p, const BoneWeights& weights) const
{
    Vector3 place;
    for (size_t i = 0; i < bones.Count(); ++i)
        if (weights[i] > 0)
            place += Vec3TransformByMatrix(p, unsewn[i]) * weights[i];
    return place;
}
