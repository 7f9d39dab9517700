#include "view/bikes/LiveryPainter.h"

#include "core/Format.h"
#include "core/GameState.h"
#include "files/Channels.h"
#include "gamedata/Liveries.h"
#include "render/Batch.h"
#include "render/Device.h"
#include "render/Filters.h"
#include "render/PostEffects.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/bikes/LiveryColours.h"
#include "view/bikes/LogoLayers.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

// Files

/// Which part of a livery shows the logos of a side.
struct LogoMap
{
    float left = 0, top = 0, right = 1, bottom = 1;
    std::vector<uint16_t> triangles;
    std::vector<Vector3> corners; ///< places on the livery
};

static LogoMap LoadLogoMap(const std::string& path)
{
    Loader loader(path);
    LogoMap map;
    const uint32_t count = loader.ReadU32();
    for (float* edge : {&map.left, &map.top, &map.right, &map.bottom})
        loader.Read(edge, sizeof *edge);
    const auto intoPicture = [](float& low, float& high)
    {
        const float shift = low < 0 ? std::ceil(-low) : 0;
        low += shift;
        high += shift;
    };
    intoPicture(map.left, map.right);
    intoPicture(map.top, map.bottom);
    bool isSane = map.right > map.left && map.bottom > map.top && map.right <= 2 && map.bottom <= 2 &&
                  size_t(count) * 6 <= size_t(loader.BytesLeft());
    if (isSane)
    {
        map.triangles.resize(size_t(count) * 3);
        loader.Read(map.triangles.data(), map.triangles.size() * 2);
        while (loader.BytesLeft() >= 4)
        {
            const float x = float(loader.ReadU16()) / 65536, y = float(loader.ReadU16()) / 65536;
            map.corners.push_back({x, y, 0});
        }
        isSane = std::ranges::all_of(map.triangles, [&](uint16_t i) { return i < map.corners.size(); });
    }
    if (!isSane)
    {
        loader.Fail();
        return {};
    }
    return map;
}

static std::vector<SourceTexture> LoadDigits(int halvings)
{
    Loader loader("rudoz_2004/custom/custom.font");
    std::vector<SourceTexture> digits;
    for (uint32_t left = std::min<uint32_t>(loader.ReadU32(), 10); left > 0; --left)
        digits.emplace_back(loader, SourceTextureOptions{.skipped = halvings, .moreFollows = true});
    return digits;
}

/// Designs as they were read; the ones used least recently go first.
class Designs
{
public:
    const SourceTexture& Find(const std::string& path, bool isPreview)
    {
        Entry& entry = entries[{path, isPreview}];
        if (!entry.picture)
        {
            Loader loader(path);
            entry.picture.emplace(
                loader, SourceTextureOptions{.blocks = true, .singleLevel = isPreview, .skipped = isPreview});
        }
        entry.lastUse = ++uses;
        if (entries.size() > maxEntries)
            entries.erase(
                std::ranges::min_element(entries, {}, [](const auto& e) { return e.second.lastUse; }));
        return *entry.picture;
    }

private:
    static constexpr size_t maxEntries = 32;
    struct Entry
    {
        std::optional<SourceTexture> picture;
        int lastUse = 0;
    };
    std::map<std::pair<std::string, bool>, Entry> entries;
    int uses = 0;
};

// Logos

struct PaintedSide
{
    const LogoMap& map;
    std::span<const LogoLayer> layers;
    LogoSide side;
};

static bool HasLogos(std::span<const PaintedSide> sides)
{
    return std::ranges::any_of(sides,
                               [](const PaintedSide& side)
                               {
                                   return std::ranges::any_of(side.layers, [](const LogoLayer& layer)
                                                              { return layer.kind & LogoLayer::KindMask; });
                               });
}

/// The colours alone: nothing shows through.
constexpr uint32_t asItIs = STAGE_COLOUR | STAGE_VERTEX_ALPHA;

static void BindPicture(Texture& picture)
{
    Texture* const textures[] = {&picture};
    BindDrawTextures(textures, asItIs, NoCulling | NoFog | NoDepth, SHADER_GOURAUD);
}

/// The part of the livery that shows the side is spread over the canvas, the logos are drawn there, and the side's
/// triangles bring them back.
static void DrawSide(const PaintedSide& painted, Texture& livery, RenderTarget& target,
                     LogoPictures& pictures)
{
    const LogoMap& map = painted.map;
    RenderTarget& canvas = *sharedTargets.canvas;
    const float width = map.right - map.left, height = map.bottom - map.top;
    {
        const DrawInto into(canvas);
        SetOrthographicProjection(0, 1, 0, 1, -1, 1);
        BindPicture(livery);
        // Half a pixel leads to the middle of the texels.
        const float u = map.left + 0.5f * width / float(canvas.Width()),
                    v = map.top + 0.5f * height / float(canvas.Height());
        constexpr uint32_t grey = 0xFF808080;
        AddBatchQuad24({{{0, 0, 0}, grey, {{u, v}}},
                        {{1, 0, 0}, grey, {{u + width, v}}},
                        {{1, 1, 0}, grey, {{u + width, v + height}}},
                        {{0, 1, 0}, grey, {{u, v + height}}}});
        FlushBatch();
        DrawLogoLayers(painted.layers, painted.side, pictures);
    }
    const DrawInto into(target);
    SetOrthographicProjection(0, 1, 0, 1, -1, 1);
    BindPicture(canvas);
    const float halfX = 0.5f / float(target.Width()), halfY = 0.5f / float(target.Height());
    const auto corner = [&](uint16_t i)
    {
        const Vector3& p = map.corners[i];
        return BatchVertex24{
            p, 0xFF808080, {{(p.x + halfX - map.left) / width, (p.y + halfY - map.top) / height}}};
    };
    for (size_t i = 0; i + 2 < map.triangles.size(); i += 3)
        QueueTexturedTriangle(
            {corner(map.triangles[i]), corner(map.triangles[i + 1]), corner(map.triangles[i + 2])});
    FlushBatch();
}

/// The whole livery with its logos.
static void DrawLivery(Texture& livery, std::span<const PaintedSide> sides, RenderTarget& target,
                       LogoPictures& pictures)
{
    const KeepCamera camera;
    {
        const DrawInto into(target);
        DrawTargetPass(livery, asItIs);
    }
    if (sharedTargets.canvas && sharedTargets.canvas->surface)
        for (const PaintedSide& side : sides)
            DrawSide(side, livery, target, pictures);
}

/// Where a side lies on a level, in whole blocks.
static ImageArea AreaOf(const LogoMap& map, int width, int height)
{
    const auto low = [](float edge, int size) { return std::clamp(int(edge * float(size)), 0, size) & ~3; };
    const auto high = [](float edge, int size)
    { return std::clamp((int(std::ceil(edge * float(size))) + 3) & ~3, 0, size); };
    const int left = low(map.left, width), top = low(map.top, height);
    return {left, top, high(map.right, width) - left, high(map.bottom, height) - top};
}

/// Brings the drawn picture back into the texture, wherever a side shows logos.
static void CopyBack(RenderTarget& from, Texture& texture, std::span<const PaintedSide> sides)
{
    platform::Surface& surface = texture.surface;
    std::vector<std::byte> pixels = from.surface.Read();
    Image picture(TEX_RGBA32);
    picture.Create(from.Width(), from.Height(), 0, pixels.data());
    for (int level = 0; level < surface.Layout().levels; ++level)
    {
        const int width = surface.LevelWidth(level), height = surface.LevelHeight(level);
        if (std::min(width, height) < 4)
            return;
        Image scaled(TEX_RGBA32);
        scaled.Create(width, height);
        Filter_Box(scaled, WholeOf(scaled), picture, WholeOf(picture));
        picture = std::move(scaled);

        platform::SurfaceLock lock(surface, level);
        const platform::PixelFormat format = surface.Layout().format;
        Image stored(GetTextureType(format));
        if (!platform::IsCompressed(format))
            stored.Create(width, height, lock.pitch, lock.Bytes().data());
        for (const PaintedSide& side : sides)
        {
            const ImageArea area = AreaOf(side.map, width, height);
            if (!platform::IsCompressed(format))
            {
                Filter_None(stored, area, picture, area);
                continue;
            }
            const DxtAlpha alpha =
                format == platform::PixelFormat::DXT1 ? DxtAlpha::OneBit : DxtAlpha::Interpolated;
            for (int y = area.y; y < area.y + area.height; y += 4)
                for (int x = area.x; x < area.x + area.width; x += 4)
                {
                    PixelBlock block;
                    for (int row = 0; row < 4; ++row)
                        picture.ReadRow(x, y + row, std::span(block).subspan(size_t(row) * 4, 4));
                    for (Colour& pixel : block)
                        pixel.alpha = 255;
                    EncodeDxtBlock(block, alpha, lock.Row(y / 4) + x / 4 * DxtBlockBytes(alpha));
                }
        }
    }
}

// The painter

struct LiveryPainter::State
{
    /// A design in its colours, to which logos are added.
    struct Preview
    {
        std::vector<uint32_t> madeFrom;
        std::unique_ptr<Texture> paint;
        std::unique_ptr<RenderTarget> shown;
    };

    const LogoMap& FindMap(const std::string& path)
    {
        const auto found = maps.find(path);
        return found != maps.end() ? found->second : maps.emplace(path, LoadLogoMap(path)).first->second;
    }
    /// Halved as often as the design on which they are drawn.
    std::span<const SourceTexture> Digits(int halvings)
    {
        std::vector<SourceTexture>& digits = fonts[halvings];
        if (digits.empty())
            digits = LoadDigits(halvings);
        return digits;
    }
    std::vector<PaintedSide> BikeSides(const BikeLiveryData& livery, const std::string& files,
                                       const RiderAppearance& look);
    std::vector<PaintedSide> RiderSides(const RiderAppearance& look);
    std::unique_ptr<Texture> PaintBike(const BikeLiveryData& livery, const std::string& files, int number,
                                       const RiderAppearance& look, bool isPreview);
    std::unique_ptr<Texture> PaintRider(const RiderAppearance& look, bool isPreview);
    /// Adds the logos to a race's texture for good.
    void AddLogos(Texture& texture, std::span<const PaintedSide> sides);
    Texture& Show(Preview& preview, std::span<const PaintedSide> sides);

    std::map<int, std::vector<SourceTexture>> fonts; ///< by how often they are halved
    std::map<std::string, LogoMap> maps;
    Designs designs;
    LogoPictures logos;
    Preview bike, rider;
};

LiveryPainter::LiveryPainter() : state(std::make_unique<State>()) {}
LiveryPainter::~LiveryPainter() = default;

static const BikeLiveryData& FindLivery(int livery)
{
    const bool isThere = livery >= 0 && livery < bikeLiveryCount && bikeLiveries[size_t(livery)].key.IsSet();
    return bikeLiveries[size_t(isThere ? livery : 0)];
}

/// What the names of a livery's files begin with.
static std::string FilesOf(const BikeLiveryData& livery)
{
    return ClassOfModel(int(livery.model)).folder + std::string("custom/") + std::string(livery.bikeMesh);
}

static const RiderLiveryData& FindRiderLivery(const RiderAppearance& look)
{
    const auto liveries = RiderLiveries();
    return *liveries[look.riderStyle < liveries.size() ? look.riderStyle : 0];
}

static std::unique_ptr<Texture> MakeTexture(const SourceTexture& design)
{
    const int levels = std::max(int(design.levels.size()), 1);
    const TEXTURE_TYPE type = textureSettings.LoadType(TEX_DXT1);
    return std::make_unique<Texture>(CreateDeviceTexture(std::max(design.width, 4),
                                                         std::max(design.height, 4), levels,
                                                         GetTextureFormat(type)),
                                     uint32_t(levels - 1) | TextureWrapU | TextureWrapV);
}

std::vector<PaintedSide> LiveryPainter::State::BikeSides(const BikeLiveryData& livery,
                                                         const std::string& files,
                                                         const RiderAppearance& look)
{
    const auto make =
        [&](const char* file, const LiverySettings::Side& wanted, int turns, bool isMirrored, bool isLeft)
    {
        LogoSide side = MakeBikeLogoSide(wanted.turns >= 0 ? int(wanted.turns) : turns,
                                         wanted.flip >= 0 ? wanted.flip > 0 : isMirrored, isLeft);
        side.emblem = look.riderEmblem;
        return PaintedSide{FindMap(files + file), look.bikeLogos, side};
    };
    return {make(".logol", liveryView.logoLeft, livery.logoLeftRot, livery.logoLeftFlip, true),
            make(".logor", liveryView.logoRight, livery.logoRightRot, livery.logoRightFlip, false)};
}

std::vector<PaintedSide> LiveryPainter::State::RiderSides(const RiderAppearance& look)
{
    LogoSide side = MakeRiderLogoSide();
    side.emblem = look.riderEmblem;
    return {{FindMap("riders/mesh/rider_high.logof"), look.riderFrontLogos, side},
            {FindMap("riders/mesh/rider_high.logob"), look.riderBackLogos, side}};
}

std::unique_ptr<Texture> LiveryPainter::State::PaintBike(const BikeLiveryData& livery,
                                                         const std::string& files, int number,
                                                         const RiderAppearance& look, bool isPreview)
{
    const auto last =
        std::ranges::find_if(livery.designs, [](const Spaghetto& name) { return !name.IsSet(); });
    const auto count = uint32_t(last - livery.designs.begin());
    const char letter = char('b' + (look.bikeStyle < count ? look.bikeStyle : 0));
    const SourceTexture& design = designs.Find(files + "_" + letter + ".tex", isPreview);
    const LiveryColours colours = TintColours(look.bikeColours, liveryView.bike);

    // The layouts are in texels of the full picture; this one may have lost its largest levels.
    constexpr int fullWidth = 1024;
    const int shift =
        std::max(int(std::lround(std::log2(float(fullWidth) / float(std::max(design.width, 1))))), 0);
    constexpr size_t maxDigits = 6;
    std::vector<Digit> digits;
    const std::string text = FormatText("%02d", std::clamp(number, 0, 100));
    for (const OverlayLayout& place : livery.overlayLayout)
        if (place.present)
            for (const Digit& digit :
                 LayOutNumber(text, Digits(shift), place.x, place.y, place.rot, place.flip != 0, shift))
                if (digits.size() < maxDigits)
                    digits.push_back(digit);

    std::unique_ptr<Texture> texture = MakeTexture(design);
    PaintDesign(*texture, design, &colours, digits);
    return texture;
}

std::unique_ptr<Texture> LiveryPainter::State::PaintRider(const RiderAppearance& look, bool isPreview)
{
    const RiderLiveryData& livery = FindRiderLivery(look);
    const SourceTexture& design =
        designs.Find("riders/custom/" + std::string(livery.texture) + ".tex", isPreview);
    const LiveryColours colours = TintColours(look.riderColours, liveryView.rider);
    std::unique_ptr<Texture> texture = MakeTexture(design);
    PaintDesign(*texture, design, livery.customizable ? &colours : nullptr);
    return texture;
}

void LiveryPainter::State::AddLogos(Texture& texture, std::span<const PaintedSide> sides)
{
    if (!liveryView.logoOk || !HasLogos(sides))
        return;
    RenderTarget target({.width = texture.Width(), .height = texture.Height()});
    if (!target.surface)
        return;
    DrawLivery(texture, sides, target, logos);
    CopyBack(target, texture, sides);
}

Texture& LiveryPainter::State::Show(Preview& preview, std::span<const PaintedSide> sides)
{
    if (!preview.shown)
        preview.shown = std::make_unique<RenderTarget>(
            RenderTargetLayout{.width = 512, .height = 512, .mipmapped = true});
    preview.shown->isBlank = false;
    if (!preview.shown->surface)
        return *preview.paint;
    DrawLivery(*preview.paint, sides, *preview.shown, logos);
    return *preview.shown;
}

std::unique_ptr<Texture> LiveryPainter::PaintBike(int place, int raceNumber, const RiderAppearance& look)
{
    const BikeLiveryData& livery = FindLivery(place);
    const std::string files = FilesOf(livery);
    std::unique_ptr<Texture> texture = state->PaintBike(livery, files, raceNumber, look, false);
    state->AddLogos(*texture, state->BikeSides(livery, files, look));
    return texture;
}

std::unique_ptr<Texture> LiveryPainter::PaintRider(const RiderAppearance& look)
{
    std::unique_ptr<Texture> texture = state->PaintRider(look, false);
    state->AddLogos(*texture, state->RiderSides(look));
    return texture;
}

/// The part of a livery that shows the side, turned back by as much as the side is turned.
static void DrawPaintBelow(const PaintedSide& painted, Texture& paint)
{
    const LogoMap& map = painted.map;
    const Matrix3 upright = Transpose(painted.side.place.rotation);
    const Vector3 middle = painted.side.place.translation,
                  size{map.right - map.left, map.bottom - map.top, 1};
    const auto corner = [&](uint16_t i)
    {
        const Vector3& p = map.corners[i];
        const Vector3 onCanvas{(p.x - map.left) / size.x, (p.y - map.top) / size.y, 0};
        return BatchVertex24{(onCanvas - middle) * upright + middle, 0xFF808080, {{p.x, p.y}}};
    };
    BindPicture(paint);
    for (size_t i = 0; i + 2 < map.triangles.size(); i += 3)
        QueueTexturedTriangle(
            {corner(map.triangles[i]), corner(map.triangles[i + 1]), corner(map.triangles[i + 2])});
    FlushBatch();
}

void LiveryPainter::DrawLogoSheet(LogoBank bank, int chosen, int livery, const RiderAppearance& look)
{
    LogoSide sheet = MakeRiderLogoSide();
    if (bank != &RiderAppearance::riderEmblem)
    {
        const bool isBike = bank == &RiderAppearance::bikeLogos;
        const BikeLiveryData& data = FindLivery(livery);
        const std::vector<PaintedSide> sides =
            isBike ? state->BikeSides(data, FilesOf(data), look) : state->RiderSides(look);
        // For the bike the right side, on which nothing is mirrored.
        DrawPaintBelow(sides[isBike || bank == &RiderAppearance::riderBackLogos],
                       *(isBike ? state->bike : state->rider).paint);
        sheet.emblem = look.riderEmblem;
    }
    const LogoLayers& layers = look.*bank;
    DrawLogoLayers(layers, sheet, state->logos);

    const int beat = std::abs(int(FrameCounter % 32) - 16);
    const auto grey = uint8_t(128 + 127 * beat / 16);
    sheet.isOutline = true;
    sheet.tint = {grey, grey, grey};
    if (size_t(chosen) < layers.size())
        DrawLogoLayer(layers[size_t(chosen)], sheet, state->logos);
}

static void Append(std::vector<uint32_t>& key, const LiveryColours& colours)
{
    for (const Colour& c : colours)
        key.push_back(PackColour(c.red, c.green, c.blue, c.alpha));
}

Texture& LiveryPainter::PreviewBike(int place, int raceNumber, const RiderAppearance& look)
{
    const BikeLiveryData& livery = FindLivery(place);
    const std::string files = FilesOf(livery);
    std::vector<uint32_t> key{uint32_t(place), uint32_t(raceNumber), look.bikeStyle};
    Append(key, look.bikeColours);
    if (state->bike.madeFrom != key)
        state->bike.paint = state->PaintBike(livery, files, raceNumber, look, true);
    state->bike.madeFrom = key;
    return state->Show(state->bike, state->BikeSides(livery, files, look));
}

Texture& LiveryPainter::PreviewRider(const RiderAppearance& look)
{
    std::vector<uint32_t> key{look.riderStyle};
    Append(key, look.riderColours);
    if (state->rider.madeFrom != key)
        state->rider.paint = state->PaintRider(look, true);
    state->rider.madeFrom = key;
    return state->Show(state->rider, state->RiderSides(look));
}

bool LiveryPainter::HasLostPreviews() const
{
    const auto isLost = [](const State::Preview& preview) { return preview.shown && preview.shown->isBlank; };
    return isLost(state->bike) || isLost(state->rider);
}
