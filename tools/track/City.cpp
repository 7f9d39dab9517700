#include "Materials.h"
#include "Scenery.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>

static const Tint lampLight{290, 252, 200},
    neonLights[] = {{30, 6, 22},  {5, 22, 30}, {32, 12, 4}, {8, 28, 14},
                    {16, 10, 34}, {32, 4, 6},  {6, 16, 34}, {30, 24, 8}};

/// Light in the air around what shines: a picture of it, from `low` to `high` and from `near` to `far` of the road.
static void AddHalo(Scene& scene, const Frame& frame, float near, float far, float low, float high,
                    float picture, const Tint& light)
{
    for (const auto& [left, right] : {std::pair(near, far), std::pair(far, near)}) // both sides
    {
        Shape& halo = scene.Add("halo", Layer::Alpha, Near | Middle);
        halo.casts = false;
        AddPicture(halo, frame.Place({0, high, left}), frame.Place({0, high, right}),
                   frame.Place({0, low, right}), frame.Place({0, low, left}), {picture + 0.001f, 0.001f},
                   {picture + 0.499f, 0.999f}, light, 1);
    }
}

/// A halo hides those behind it that are drawn later. So the furthest come first, for either side that is seen.
void Scenery::SortHalos()
{
    const auto halos = std::stable_partition(scene.shapes.begin(), scene.shapes.end(),
                                             [](const Shape& shape) { return shape.material != "halo"; });
    const auto nearness = [&](const Shape& halo)
    {
        const double along = land.course.Find(halo.vertices[0].place).along;
        return Dot(halo.vertices[0].normal, land.course.At(along).ahead) > 0 ? along : -along;
    };
    std::stable_sort(halos, scene.shapes.end(),
                     [&](const Shape& a, const Shape& b) { return nearness(a) < nearness(b); });
}

/// Street lamps on both sides in turn, with an arm over the road.
void Scenery::BuildLamps()
{
    int number = 0;
    for (double along = 12; along < land.course.Length(); ++number)
    {
        // Closer together in corners, and on their outside, where riders look.
        const double bend = land.course.At(along + 10).bend;
        const bool isCorner = std::fabs(bend) > 0.008;
        const Side side = isCorner     ? (bend > 0 ? Side::Left : Side::Right)
                          : number % 2 ? Side::Left
                                       : Side::Right;
        const Frame frame = Facing(along, side, land.roadside.At(along, side).barrier + 0.8);
        // Corners have a wide run-off between the lamps and the road.
        const float high = isCorner ? 14 : 8.5f, power = isCorner ? 3.0f : 1;
        Shape& mast = scene.Add("plain");
        mast.casts = false;
        AddPost(mast, frame.origin, frame.Place({0, high, 0}), 0.09f, 0.06f, 6, Hex(0x4A505A));
        AddPost(mast, frame.Place({0, high - 0.1f, 0}), frame.Place({0, high + 0.6f, 3.4f}), 0.05f, 0.04f, 5,
                Hex(0x4A505A));
        Shape& head = scene.Add("plain");
        head.casts = false;
        const float below = high + 0.47f;
        AddBox(head, frame, {-0.16f, below + 0.01f, 2.9f}, {0.16f, below + 0.11f, 3.9f}, Hex(0xFFE9C4));
        AddFace(head, frame.Place({-0.16f, below, 2.9f}), frame.Place({0.16f, below, 2.9f}),
                frame.Place({0.16f, below, 3.9f}), frame.Place({-0.16f, below, 3.9f}), Hex(0xFFF3DA));
        for (SceneVertex& vertex : head.vertices)
        {
            vertex.glow = 1;
            vertex.tint = vertex.tint * 1.9f;
        }
        const float reach = isCorner ? 4.5f : 3.2f;
        AddHalo(scene, frame, 3.4f - reach, 3.4f + reach, below - reach, below + reach, 0.5f,
                {1.9f, 1.65f, 1.3f});
        scene.lamps.push_back(
            {frame.Place({0, high + 0.3f, 3.4f}), lampLight * power, isCorner ? 70.0f : 52.0f});
        along += isCorner ? 19 : 30;
    }
}

/// A block with lit windows on four sides, shops below, and a red lamp on its roof when it is high.
void Scenery::AddHouse(const Frame& frame, float width, float depth, float height, int seed, uint8_t levels)
{
    // Each quarter has three kinds of them, and the next one others.
    static constexpr const char* fronts[] = {"windows", "bars", "offices", "towers", "flats"};
    const Vector3 quarter = frame.origin * (1 / 300.0f);
    const int kind = (int(Chance(int(std::floor(quarter.x)), int(std::floor(quarter.z)), 501) * 4.99f) +
                      int(Chance(seed, 9, 500) * 2.99f)) %
                     5;
    // Bars are in low houses, where people pass by.
    const bool hasBars = height < 45 && land.course.Find(frame.origin).distance < 45;
    const char* const front = kind == 1 && !hasBars ? "windows" : fronts[kind];
    Shape& walls = scene.Add(front, Layer::Opaque, levels);
    const float x0 = -width / 2, x1 = width / 2;
    const TexturePoint first{float(int(Chance(seed, 1, 500) * 8)) / 8,
                             float(int(Chance(seed, 8, 500) * 16)) / 16};
    const auto at = [&](float x, float y, float z) { return frame.Place({x, y, z}); };
    const Tint cast = Mix(Hex(0xFFFFFF), Chance(seed, 2, 500) < 0.5f ? Hex(0xBFD4FF) : Hex(0xFFD9C0),
                          Chance(seed, 3, 500)) *
                      (0.8f + 0.5f * Chance(seed, 4, 500));
    const auto wall = [&](const Vector3& a, const Vector3& b, float wide, float low, float high)
    {
        const Vector3 up{0, 1, 0};
        const float u = std::round(wide / 3) / 16, v = std::round((high - low) / 3.5f) / 16;
        AddPicture(walls, a + up * high, b + up * high, b + up * low, a + up * low, first,
                   {first.u + u, first.v + v}, cast, 1);
    };
    // Towers step back on their way up.
    const float waist = height > 60 ? height * (0.45f + 0.3f * Chance(seed, 5, 500)) : height,
                inset = height > 60 ? width * 0.12f : 0;
    const float stories[][4] = {{0, waist, 0, 0}, {waist, height, inset, inset}};
    for (const auto& [low, high, in, _] : stories)
    {
        if (high <= low)
            continue;
        const Vector3 frontRight = at(x0 + in, 0, -in), frontLeft = at(x1 - in, 0, -in),
                      backRight = at(x0 + in, 0, -depth + in), backLeft = at(x1 - in, 0, -depth + in);
        wall(frontLeft, frontRight, width - 2 * in, low, high);
        wall(frontRight, backRight, depth - 2 * in, low, high);
        wall(backRight, backLeft, width - 2 * in, low, high);
        wall(backLeft, frontLeft, depth - 2 * in, low, high);
        Shape& roof = scene.Add("plain", Layer::Opaque, levels);
        AddFace(roof, at(x0 + in, high, -in), at(x1 - in, high, -in), at(x1 - in, high, -depth + in),
                at(x0 + in, high, -depth + in), Hex(0x33363E), 1e9f);
    }
    if (height < 75)
        return;
    Shape& mast = scene.Add("plain", Layer::Opaque, levels);
    AddPost(mast, at(0, height, -depth / 2), at(0, height + 12, -depth / 2), 0.25f, 0.1f, 4, Hex(0x555A64),
            false);
    AddBox(mast, frame.At({0, height + 12, -depth / 2}), {-0.6f, 0, -0.6f}, {0.6f, 1, 0.6f}, Hex(0xFF3020));
    for (SceneVertex& vertex : mast.vertices)
        vertex.glow = vertex.tint.red > 0.9f ? 1.0f : 0.0f;
}

/// Striped cloth over a shop's door, lit from inside.
static void AddAwning(Shape& shape, const Frame& frame, float half, const Tint& cloth)
{
    constexpr float high = 4, low = 3.1f, out = 1.3f, hem = 0.28f;
    const int stripes = std::max(int(std::lround(half / 0.45f)), 1);
    for (int i = 0; i < stripes; ++i)
    {
        const float left = half - 2 * half * float(i) / float(stripes),
                    right = half - 2 * half * float(i + 1) / float(stripes);
        const Tint tint = i % 2 ? Hex(0xB8AC98) : Mix(Hex(0x20222C), cloth, 0.45f);
        const auto add = [&](float y0, float z0, float y1, float z1, const Tint& seen)
        {
            AddFace(shape, frame.Place({left, y0, z0}), frame.Place({right, y0, z0}),
                    frame.Place({right, y1, z1}), frame.Place({left, y1, z1}), seen, 8);
        };
        add(high, 0.05f, low, out, tint * 0.6f);
        add(low, out, low - hem, out, tint * 0.85f);
    }
}

/// Paper around a light, with a ring at either end.
static void AddLantern(Shape& shape, const Vector3& middle)
{
    constexpr Vector3 half{0, 0.2f, 0}, ring{0, 0.04f, 0};
    for (const float way : {-1.0f, 1.0f})
    {
        const size_t first = shape.vertices.size();
        AddPost(shape, middle, middle + half * way, 0.2f, 0.12f, 8, Hex(0xFF9A5A), false);
        for (size_t i = first + 1; i < shape.vertices.size(); i += 2)
            shape.vertices[i].tint = Hex(0xC8321E);
        AddPost(shape, middle + half * way, middle + (half + ring) * way, 0.13f, 0.13f, 8, Hex(0x241412),
                true);
    }
}

/// Food and drinks below a cloth and two lanterns, and those who wait for them.
void Scenery::AddStall(const Frame& frame, int seed)
{
    constexpr float half = 1.8f, counter = 0.95f, roof = 2.35f;
    const Tint cloth = neonLights[seed % std::size(neonLights)] * (1 / 30.0f);
    Shape& body = scene.Add("plain", Layer::Opaque, Near | Middle);
    const Tint paint = Mix(Hex(0x3A3436), cloth, 0.18f);
    AddBox(body, frame, {-half, 0, -0.9f}, {half, counter, 0}, paint, 0, 9);
    AddBox(body, frame, {-half, counter, -0.9f}, {half, roof + 0.65f, -0.2f}, paint, 0, 9);
    const size_t first = body.vertices.size();
    AddAwning(body, frame.At({0, roof - 3.1f, 0}), half + 0.2f, cloth);
    for (const float x : {-half, half})
        AddLantern(body, frame.Place({x, roof - 0.33f, 0.6f}));
    for (size_t i = first; i < body.vertices.size(); ++i)
        body.vertices[i].glow = 1;
    Shape& display = scene.Add("shops", Layer::Opaque, Near | Middle);
    const float left = float(seed % 3) * 0.2f; // the fourth shop is closed
    AddPicture(display, frame.Place({half, roof + 0.6f, -0.08f}), frame.Place({-half, roof + 0.6f, -0.08f}),
               frame.Place({-half, counter, -0.08f}), frame.Place({half, counter, -0.08f}), {left, 0},
               {left + 0.15f, 0.7f}, Tint{} * 1.15f, 1);
    scene.lamps.push_back({frame.Place({0, 2.2f, 1.2f}), lampLight * 0.1f, 14});
    AddGroup(frame.At({0, 0, 2.4f}), 2 + seed % 3, Spectator, LastSpectator, seed, 1.6f);
}

/// Where no houses stand inside a corner there is a market.
void Scenery::BuildMarkets()
{
    for (size_t i = 0; i < circuit.pieces.size(); ++i)
    {
        const Piece& piece = circuit.pieces[i];
        const Side side = piece.turn > 0 ? Side::Right : Side::Left;
        const double begin = land.course.Begin(int(i)) - 50,
                     end = begin + land.course.PieceLength(int(i)) + 100;
        if (piece.turn == 0)
            continue;
        Vector3 last = land.course.At(begin).place;
        for (double along = begin; along < end; along += 1)
        {
            const Frame frame = Facing(along, side, land.roadside.At(along, side).barrier + 9);
            if (Vec3Length(frame.origin - last) < 7 || !IsFree(frame.origin, 4))
                continue;
            last = frame.origin;
            built.push_back({last, 2});
            AddStall(frame, int(along));
        }
    }
}

/// A picture that shines, on a house or a frame of its own: the first four are 2 by 1, the others 1 by 2.
static void AddBillboard(Scene& scene, const Frame& frame, float size, int number)
{
    constexpr float before = 0.2f; // any less would sink into the box, seen from the other end of a street
    const bool isWide = number < 4;
    const float half = isWide ? size : size / 2, high = isWide ? size : size * 2;
    Shape& box = scene.Add("plain");
    AddBox(box, frame, {-half - 0.25f, -0.25f, -0.5f}, {half + 0.25f, high + 0.25f, 0}, Hex(0x23262C), 0, 40);
    Shape& picture = scene.Add("billboards");
    picture.casts = false;
    const float cell = float(number % 4) / 4, u = isWide ? 0 : 0.5f + cell - std::floor(cell * 2) / 2,
                v = isWide ? cell : std::floor(cell * 2) / 2;
    for (const Frame& face : {frame, frame.At({0, 0, -0.5f}).Turned(3.14159f)}) // those behind see it as well
        AddPicture(picture, face.Place({half, high, before}), face.Place({-half, high, before}),
                   face.Place({-half, 0, before}), face.Place({half, 0, before}), {u + 0.001f, v + 0.001f},
                   {u + (isWide ? 0.499f : 0.249f), v + (isWide ? 0.249f : 0.499f)}, Tint{} * 1.1f, 1);
}

/// Where a street ends they stand behind the corner, and are seen from far away.
void Scenery::BuildBillboards()
{
    int number = 0;
    for (size_t i = 1; i < circuit.pieces.size(); ++i)
    {
        if (circuit.pieces[i].turn == 0 || circuit.pieces[i].radius > 60 ||
            land.course.PieceLength(int(i) - 1) < 85)
            continue;
        const double begin = land.course.Begin(int(i));
        const CoursePoint end = land.course.At(begin);
        Vector3 place = end.place;
        while (land.course.Find(place).distance < 28)
            place += end.ahead;
        if (!IsFree(place, 8))
            continue;
        const Frame frame{place, {end.ahead.z, 0, -end.ahead.x}, {0, 1, 0}, -end.ahead};
        Shape& posts = scene.Add("plain");
        for (const float x : {-11.0f, -3.0f, 7.0f})
            AddPost(posts, frame.Place({x, -1, -0.25f}), frame.Place({x, 5.3f, -0.25f}), 0.3f, 0.3f, 6,
                    Hex(0x4A505A));
        AddBillboard(scene, frame.At({4, 5.5f, 0}), 9, number % 4);
        AddBillboard(scene, frame.At({-9.5f, 5.5f, 0}), 6.5f, 4 + number % 4);
        scene.lamps.push_back({frame.Place({0, 9, 6}), {90, 84, 96}, 60});
        ++number;
    }
}

/// "towers left from 0 to 300 high 90": a row of houses along the street, with shops.
void Scenery::BuildTowers(const Thing& thing)
{
    const double high = thing.Number("high", 60);
    int number = 0;
    for (double along = From(thing); along < To(thing) - 8; ++number)
    {
        const int seed = int(along * 3) + thing.line * 101;
        const float width = float(std::min(15 + 17 * Chance(seed, 1, 510), float(To(thing) - along)));
        const Frame frame = Facing(along + width / 2, thing.side, Away(thing, along + width / 2, 5));
        const float height = std::round(float(high * (0.45 + 0.9 * Chance(seed, 2, 510))) / 3.5f) * 3.5f + 4;
        AddHouse(frame.At({0, 4, 0}), width - 0.6f, 22, height, seed, AllLevels);
        // The shop: bright glass under a coloured band.
        Shape& shop = scene.Add("plain");
        Shape& display = scene.Add("shops");
        const Tint& glow = neonLights[seed % std::size(neonLights)];
        const Tint sign = glow * (1 / 30.0f);
        const float half = width / 2 - 0.3f;
        const auto at = [&](float x, float y, float z) { return frame.Place({x, y, z}); };
        const float first = Chance(seed, 4, 510);
        AddPicture(display, at(half, 3, 0), at(-half, 3, 0), at(-half, 0, 0), at(half, 0, 0), {first, 0},
                   {first + width / 24, 1}, Mix({}, sign * 1.6f, 0.14f) * 1.1f, 1);
        if (Chance(seed, 5, 510) < 0.35f)
            AddAwning(shop, frame, half, sign);
        else // each shop has its name over the door
        {
            Shape& names = scene.Add("boards");
            const int count = std::max(int(std::lround(half / 4)), 1),
                      firstName = int(Chance(seed, 6, 510) * 7.99f);
            for (int i = 0; i < count; ++i)
            {
                const float left = half - 2 * half * float(i) / float(count),
                            right = half - 2 * half * float(i + 1) / float(count);
                const float row = float((firstName + 3 * i) % 8);
                AddPicture(names, at(left, 4, 0.25f), at(right, 4, 0.25f), at(right, 3, 0.25f),
                           at(left, 3, 0.25f), {0.001f, (row + 0.02f) / 8}, {0.999f, (row + 0.98f) / 8},
                           Tint{} * 1.15f, 1);
            }
        }
        if (const float kind = Chance(seed, 7, 510); kind < 0.5f && width > 18 && height > 22)
        {
            const bool isWide = kind < 0.25f;
            AddBillboard(scene, frame.At({0, 7, 0.6f}), 6.5f, number % 4 + (isWide ? 0 : 4));
            billboards.push_back({frame.origin, isWide ? 7.2f : 4.0f});
        }
        for (SceneVertex& vertex : shop.vertices)
            vertex.glow = 1;
        for (float x = -half; x <= half; x += 3)
            AddBox(shop, frame, {x - 0.12f, 0, 0}, {x + 0.12f, 3, 0.12f}, Hex(0x23262E));
        scene.lamps.push_back({frame.Place({0, 2.4f, 2.5f}), glow * 1.6f + lampLight * 0.17f, 30});
        along += width + (Chance(seed, 3, 510) < 0.2f ? 5 : 0.4);
    }
}

/// "neon left from 0 to 300": signs that stand out from the houses, one of the drawing's eight columns each.
void Scenery::BuildNeon(const Thing& thing)
{
    const double gap = thing.Number("gap", 16);
    // Signs of kindred colours hang together, other ones across the street, so that their light on the road differs.
    static constexpr int kindred[][3] = {{0, 4, 5}, {1, 6, 3}, {2, 7, 5}};
    constexpr double stretch = 70;
    int number = thing.line;
    for (double along = From(thing); along < To(thing); along += gap)
    {
        const int seed = int(along * 7) + thing.line;
        const Frame frame = Facing(along + 6 * Chance(seed, 1, 520), thing.side, Away(thing, along, 5));
        const int column = kindred[(int(along / stretch) + (thing.side == Side::Left)) % 3][number++ % 3];
        if (std::any_of(billboards.begin(), billboards.end(),
                        [&](const Crown& board)
                        { return Vec3Length(frame.origin - board.centre) < board.radius; }))
            continue;
        const float low = 5.5f + 5 * Chance(seed, 3, 520), high = low + 8.5f + 4 * Chance(seed, 4, 520),
                    wide = (high - low) / 4;
        // Square to the street, so that riders can read it from both directions.
        Shape& sign = scene.Add("neon");
        sign.casts = false;
        const float u = float(column) / 8;
        for (const float face : {-1.0f, 1.0f})
        {
            const float x = 0.16f * face, left = face > 0 ? 0.3f : 0.3f + wide,
                        right = face > 0 ? 0.3f + wide : 0.3f;
            AddPicture(sign, frame.Place({x, high, left}), frame.Place({x, high, right}),
                       frame.Place({x, low, right}), frame.Place({x, low, left}), {u + 0.002f, 0},
                       {u + 0.123f, 1}, Tint{} * 1.7f, 1);
        }
        const float margin = wide * haloMargin;
        AddHalo(scene, frame, 0.3f - margin, 0.3f + wide + margin, low - margin, high + margin, 0,
                neonLights[column] * (2 / 32.0f));
        Shape& box = scene.Add("plain", Layer::Opaque, Near | Middle);
        AddBox(box, frame, {-0.1f, low, 0.3f}, {0.1f, high, 0.3f + wide}, Hex(0x16181E));
        scene.lamps.push_back(
            {frame.Place({0, (low + high) / 2, 0.3f + wide / 2}), neonLights[column] * 14.0f, 26});
    }
}

/// Houses everywhere else, as far as one can see.
void Scenery::BuildSkyline()
{
    constexpr double gap = 46, around = 700;
    Vector3 low{1e9f, 0, 1e9f}, high = -low;
    for (int i = 0; i < land.course.Count(); ++i)
        for (const int axis : {0, 2})
        {
            low[axis] = std::min(low[axis], land.course[i].place[axis]);
            high[axis] = std::max(high[axis], land.course[i].place[axis]);
        }
    for (double x = low.x - around; x < high.x + around; x += gap)
        for (double z = low.z - around; z < high.z + around; z += gap)
        {
            const int seed = int(x * 3) * 31 + int(z * 7);
            const Vector3 place{float(x + 14 * (Chance(seed, 1, 530) - 0.5)), float(circuit.ground),
                                float(z + 14 * (Chance(seed, 2, 530) - 0.5))};
            const Course::Nearest road = land.course.Find(place);
            if (road.distance < 58 || land.FromSea(place) < 30 || Chance(seed, 3, 530) < 0.12f)
                continue;
            const float centre = float(SmoothStep(-0.3, 0.6, Noise(place.x / 260, place.z / 260, 531)));
            const float tall = (24 + 130 * centre * Chance(seed, 4, 530) + 20 * Chance(seed, 5, 530));
            AddHouse({place, {1, 0, 0}, {0, 1, 0}, {0, 0, -1}}, 24 + 14 * Chance(seed, 6, 530),
                     24 + 14 * Chance(seed, 7, 530), std::round(tall / 3.5f) * 3.5f, seed, AllLevels);
        }
}
