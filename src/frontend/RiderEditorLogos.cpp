// The logos of the rider editor: layers on top of each other, each a shape, a text or a picture.

#include "core/Format.h"
#include "core/Texts.h"
#include "frontend/RiderEditorPanels.h"
#include "gamedata/Liveries.h"
#include "input/Input.h"
#include "ui/MenuValues.h"
#include "ui/TextPages.h"

static PictureStrip logoStrip{
    {"frontend/create_rider_screen/pixmap/pixmap_x", 0.0528f, 0, 1},
    {"frontend/create_rider_screen/pixmap/pixmap_y", 0.1636f, 0, 0.75f},
    {"frontend/create_rider_screen/pixmap/pixmap_size", 0.0681f, 0, 0.1f},
    {"frontend/create_rider_screen/pixmap/pixmap_grow", 0.0558f, 0, 0.1f},
    {"frontend/create_rider_screen/pixmap/pixmap_spacing", 0.02f, 0, 0.1f},
};

static LogoLayer copiedLayer;

static uint8_t KindOf(const LogoLayer& layer)
{
    return layer.kind & LogoLayer::KindMask;
}
static void SetKind(LogoLayer& layer, int kind)
{
    layer.kind = uint8_t((layer.kind & ~LogoLayer::KindMask) | kind);
}
static std::string KindName(int kind)
{
    return LookupText(kind >= LogoLayer::Emblem ? textOwnLogo : textFirstShape + TextId(kind));
}

void RiderEditor::EditLogos(std::string title, LogoBank bank)
{
    shownBank = bank;
    shownLayer = 0;
    const bool isEmblem = bank == &RiderAppearance::riderEmblem;
    LogoLayers& logos = Look().*bank;
    auto panel = std::make_shared<ListPanel>(std::move(title));
    panel->items = [&logos]
    {
        std::vector<MenuItem> rows;
        for (size_t i = 0; i < logos.size(); ++i)
            rows.push_back({.text = std::to_string(i + 1) + "  " + KindName(KindOf(logos[i]))});
        return rows;
    };
    panel->chosen = [=, this](int row) { EditLayer(row, bank); };
    panel->moreHints = {{'C', LookupText(textCopy)}, {'V', LookupText(textPaste)}};
    panel->left = [this] { shownBank = nullptr; };
    panel->more = [=, this, &logos](int row, uint32_t buttons)
    {
        shownLayer = row;
        LogoLayer& logo = logos[size_t(row)];
        if (buttons & (ButtonCopy | ButtonExtra)) // a key, and a pad's button
            copiedLayer = logo;
        if (!(buttons & ButtonPaste))
            return;
        logo = copiedLayer;
        if (isEmblem && KindOf(copiedLayer) == LogoLayer::Emblem)
            SetKind(logo, LogoLayer::Empty); // it can't hold itself
    };
    Open(std::move(panel));
}

enum LayerProperty
{
    LayerKind,
    LayerColour,
    LayerPosition,
    LayerSize,
    LayerTurn,
    LayerSlant,
    LayerMirror,
    LayerContent
};

void RiderEditor::PickKind(LogoLayer& logo, int last)
{
    std::vector<MenuItem> rows;
    for (int kind = 0; kind <= last; ++kind)
        rows.push_back({.text = KindName(kind)});
    PickOne(LookupText(textShape), std::move(rows), KindOf(logo), [&logo](int kind) { SetKind(logo, kind); });
}

void RiderEditor::PickPicture(LogoLayer& logo)
{
    std::vector<MenuItem> rows;
    for (const PixelLogoData* const picture : PixelLogos())
        rows.push_back({.text = picture->name.Text(), .picture = logoPictures.Find(int(rows.size()))});
    PickOne(KindName(LogoLayer::Picture), std::move(rows), logo.picture,
            [&logo](int picture) { logo.picture = uint8_t(picture); })
        .pictures = &logoStrip;
}

void RiderEditor::EditLayer(int number, LogoBank bank)
{
    LogoLayer& logo = (Look().*bank)[size_t(number)];
    const bool isEmblem = bank == &RiderAppearance::riderEmblem;
    auto panel = std::make_shared<ListPanel>(FormatText("%(%d)s", number + 1, LookupText(textLayerNumber)));
    panel->items = [&logo]
    {
        const int kind = KindOf(logo);
        const bool isEmpty = kind == LogoLayer::Empty;
        const auto logos = PixelLogos();
        std::vector<MenuItem> rows = {{.text = LabelValue(LookupText(textShape), KindName(kind))}};
        for (const TextId id : {textColour, textPosition, textSize, textTurn, textSlant, textMirrored})
            rows.push_back({.text = LookupText(id), .disabled = isEmpty});
        if (kind == LogoLayer::Text)
            rows.push_back({.text = LabelValue(KindName(LogoLayer::Text), logo.GetText())});
        else if (kind == LogoLayer::Picture)
            rows.push_back(
                {.text = LabelValue(KindName(LogoLayer::Picture),
                                    logo.picture < logos.size() ? logos[logo.picture]->name.Text() : "")});
        return rows;
    };
    panel->chosen = [=, this, &logo](int row)
    {
        switch (row)
        {
        case LayerKind:
            return PickKind(logo, isEmblem ? LogoLayer::Picture : LogoLayer::Emblem);
        case LayerColour:
            return PickColour(
                LookupText(textColour),
                [&logo] {
                    return Colour{logo.red, logo.green, logo.blue};
                },
                [&logo](Colour c) { logo.red = c.red, logo.green = c.green, logo.blue = c.blue; });
        case LayerMirror:
            return Open(std::make_shared<MirrorPanel>(LookupText(textMirrored), logo));
        case LayerContent:
            if (KindOf(logo) == LogoLayer::Text)
                return AskForText(
                    std::make_shared<TextPanel>(TextPanel::Options{
                        .title = KindName(LogoLayer::Text), .text = logo.GetText(), .maxLength = 8}),
                    [&logo](const std::string& entered) { logo.SetText(entered); },
                    GetScreenInputOwner(*this));
            return PickPicture(logo);
        default:
            return EditValues(LookupText(textColour + TextId(row) - LayerColour), logo, row);
        }
    };
    Open(std::move(panel));
}

template <class T>
static std::function<int()> Getting(T& value)
{
    return [&value] { return int(value); };
}
template <class T>
static std::function<void(int)> Setting(T& value)
{
    return [&value](int next) { value = T(next); };
}

void RiderEditor::EditValues(std::string title, LogoLayer& logo, int property)
{
    std::vector<ValuePanel::Axis> axes;
    std::function<std::string()> readout;
    const auto pair = [&](auto& first, auto& second, int minimum, int maximum, int up)
    {
        axes = {{Getting(first), Setting(first), minimum, maximum},
                {Getting(second), Setting(second), minimum, maximum}};
        axes[1].up = up;
        readout = [&first, &second, maximum, up]
        {
            const auto share = [maximum](int value) { return float(value) / float(maximum); };
            return FormatText("%.3f / %.3f", share(first), share(second) * float(up));
        };
    };
    if (property == LayerPosition)
        pair(logo.x, logo.y, -127, 127, -1);
    else if (property == LayerSize)
        pair(logo.width, logo.height, 9, 255, 1);
    else if (property == LayerSlant)
        pair(logo.shearX, logo.shearY, -127, 127, -1);
    else
    {
        axes = {{Getting(logo.rotation), Setting(logo.rotation), 0, 255, true}};
        readout = [&logo] { return FormatText("%.0f", float(logo.rotation) * 360 / 256); };
    }
    Open(std::make_shared<ValuePanel>(std::move(title), std::move(axes), std::move(readout)));
}
