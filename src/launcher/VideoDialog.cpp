// The dialog of the advanced video settings.

#include "core/Format.h"
#include "launcher/Dialogs.h"
#include "launcher/SettingsLists.h"

#include <algorithm>
#include <iterator>

/// The place of a value in a set or map, or -1.
template <class Container, class Key>
static int IndexOf(const Container& container, const Key& key)
{
    const auto found = container.find(key);
    return found == container.end() ? -1 : int(std::distance(container.begin(), found));
}

template <class Container, class Name>
static std::vector<std::string> NamesOf(const Container& container, Name name)
{
    std::vector<std::string> names;
    for (const auto& entry : container)
        names.push_back(name(entry));
    return names;
}

static void Label(Dialog& dialog, const Place& place, int labelWidth, Text text)
{
    dialog.AddLabel({place.x - labelWidth, place.y, labelWidth, place.height}, LauncherText(text));
}

void AddAdapters(Dialog& dialog, LauncherSettings& settings, const Place& place, int labelWidth)
{
    Label(dialog, place, labelWidth, Text::Adapter);
    dialog.AddDropDown(
        place,
        [&] { return NamesOf(settings.Adapters(), [](const AdapterInfo& info) { return info.name; }); },
        [&] { return int(settings.adapter); },
        [&](int item)
        {
            settings.adapter = item;
            settings.ValidateVideoMode();
        });
}

void AddResolutions(Dialog& dialog, LauncherSettings& settings, const Place& place, int labelWidth)
{
    Label(dialog, place, labelWidth, Text::Resolution);
    dialog.AddDropDown(
        place,
        [&]
        {
            return NamesOf(settings.Adapter().resolutions, [](const auto& entry)
                           { return FormatText("%dx%d", entry.first.first, entry.first.second); });
        },
        [&] { return IndexOf(settings.Adapter().resolutions, settings.ChosenResolution()); },
        [&](int item)
        {
            const auto& [width, height] = std::next(settings.Adapter().resolutions.begin(), item)->first;
            settings.width = width;
            settings.height = height;
            settings.ValidateVideoMode();
        });
}

namespace
{
class VideoDialog : public Dialog
{
public:
    explicit VideoDialog(LauncherSettings& settings);

private:
    void AddRefreshRates(const Place& place);
    void AddFormats(const Place& place, Text name, std::function<const std::set<PixelFormat>&()> formats,
                    std::function<PixelFormat()> current, Wish& mainBits, Wish& extraBits);
    void AddMultisamples(const Place& place);
    void AddSwitches(int y);

    LauncherSettings& settings;
};
}

constexpr int labelWidth = 190, listWidth = 390, listLeft = Dialog::margin + labelWidth, row = 42,
              rowHeight = 30;
constexpr int width = listLeft + listWidth + Dialog::margin, height = 540;

VideoDialog::VideoDialog(LauncherSettings& settings)
    : Dialog(width, height, LauncherText(Text::AdvancedVideo)), settings(settings)
{
    Place place{listLeft, titleHeight, listWidth, rowHeight};
    const auto next = [&]
    {
        place.y += row;
        return place;
    };
    AddAdapters(*this, settings, place, labelWidth);
    AddResolutions(*this, settings, next(), labelWidth);
    AddRefreshRates(next());
    AddFormats(
        next(), Text::ColourDepth, [&]() -> const auto& { return settings.Mode().colourFormats; },
        [&] { return settings.ColourFormat(); }, settings.colourBits, settings.alphaBits);
    AddFormats(
        next(), Text::ZDepth, [&]() -> const auto& { return settings.Colours().depthFormats; },
        [&] { return settings.DepthFormat(); }, settings.depthBits, settings.stencilBits);
    AddMultisamples(next());
    AddSwitches(place.y + row);
    AddButton({margin, height - margin - buttonHeight, 200, buttonHeight}, LauncherText(Text::ResetDefaults),
              [&] { settings.SetVideoDefaults(); });
    AddOkAndCancel();
}

void VideoDialog::AddRefreshRates(const Place& place)
{
    Label(*this, place, labelWidth, Text::RefreshRate);
    AddDropDown(
        place,
        [this]
        {
            auto names =
                NamesOf(settings.Mode().refreshRates, [](int rate) { return FormatText("%d Hz", rate); });
            names.insert(names.begin(), LauncherText(Text::Default));
            return names;
        },
        [this] { return IndexOf(settings.Mode().refreshRates, int(settings.refreshRate)) + 1; },
        [this](int item)
        {
            settings.refreshRate = item == 0 ? 0 : *std::next(settings.Mode().refreshRates.begin(), item - 1);
            settings.ValidateVideoMode();
        });
}

/// `formats` can be chosen now, `current` is the one in force.
void VideoDialog::AddFormats(const Place& place, Text name,
                             std::function<const std::set<PixelFormat>&()> formats,
                             std::function<PixelFormat()> current, Wish& mainBits, Wish& extraBits)
{
    Label(*this, place, labelWidth, name);
    AddDropDown(
        place, [formats] { return NamesOf(formats(), FormatName); },
        [formats, current] { return IndexOf(formats(), current()); },
        [this, formats, &mainBits, &extraBits](int item)
        {
            const FormatBits bits = BitsOf(*std::next(formats().begin(), item));
            mainBits = bits.main;
            extraBits = bits.extra;
            settings.ValidateVideoMode();
        });
}

static std::string MultisamplesName(int value)
{
    if (value == 0)
        return LauncherText(Text::None);
    if (value == EffectsMultisamples)
        return LauncherText(Text::SpecialEffects);
    return value < EffectsMultisamples
               ? FormatText("%dx", value)
               : FormatText("%s %d", LauncherText(Text::QualityLevel), value - EffectsMultisamples);
}

void VideoDialog::AddMultisamples(const Place& place)
{
    Label(*this, place, labelWidth, Text::Antialiasing);
    const auto values = [this]
    {
        const std::set<int>& own = settings.Colours().multisamples;
        std::vector<int> all(own.begin(), own.end());
        if (settings.CanShowSpecialEffects())
            all.push_back(EffectsMultisamples);
        return all;
    };
    AddDropDown(
        place, [values] { return NamesOf(values(), MultisamplesName); },
        [this, values]
        {
            const std::vector<int> all = values();
            return int(std::find(all.begin(), all.end(), settings.multisamples) - all.begin());
        },
        [this, values](int item)
        {
            settings.multisamples = values()[size_t(item)];
            settings.ValidateVideoMode();
        });
}

void VideoDialog::AddSwitches(int y)
{
    constexpr int half = (width - 2 * margin) / 2, step = 32;
    const auto validate = [this] { settings.ValidateVideoMode(); };
    AddTickBox(
        {margin, y, half, rowHeight}, Text::HardwareTnl, settings.hardwareTnl,
        [this] { return settings.Adapter().hardwareTnl; }, validate);
    AddTickBox({margin, y + step, half, rowHeight}, Text::VertexShaders, settings.vertexShaders,
               [this] { return settings.CanUseVertexShaders(); });
    AddTickBox(
        {margin, y + 2 * step, half, rowHeight}, Text::PixelShaders, settings.pixelShaders,
        [this] { return settings.Adapter().pixelShaders; }, validate);
    AddTickBox({margin + half, y, half, rowHeight}, Text::RetraceSync, settings.retraceSync,
               [this] { return settings.CanChooseRetraceSync(); });
    AddTickBox({margin + half, y + step, half, rowHeight}, Text::TripleBuffer, settings.tripleBuffer);
}

bool ChooseVideoMode(LauncherSettings& settings)
{
    return VideoDialog(settings).Run();
}
