// The dialog of the usual settings, and the ways to the advanced ones.

#include "core/Format.h"
#include "launcher/Dialogs.h"
#include "launcher/GameSettings.h"
#include "launcher/Settings.h"
#include "launcher/SettingsLists.h"
#include "launcher/Widgets.h"
#include "platform/Machine.h"

#include <FL/Fl.H>

static float ProcessorMhz()
{
    static const float mhz = platform::MeasureProcessorMhz();
    return mhz;
}

static const std::vector<AdapterInfo>& Adapters()
{
    static const std::vector<AdapterInfo> adapters =
        EnumerateAdapters(platform::GraphicsAdapters(), {Fl::w(), ProcessorMhz()});
    return adapters;
}

bool GraphicsWork()
{
    return !platform::GraphicsAdapters().empty();
}

static bool HasAdapters()
{
    {
        const WaitCursor wait; // the first time takes a moment
        if (GraphicsWork())
            Adapters();
    }
    if (!GraphicsWork())
        ShowMessage(Text::NoGraphics);
    else if (Adapters().empty())
        ShowMessage(Text::NoDrivers);
    return GraphicsWork() && !Adapters().empty();
}

void StoreFirstDefaults(SettingsList& list)
{
    if (LauncherSettings::WereStored(list) || !HasAdapters() || Adapters().front().screenResolution)
        return;
    LauncherSettings settings(Adapters(), ProcessorMhz());
    settings.LoadFromSettings(list); // defaults that go with what a person wrote
    SettingsList defaults;
    settings.StoreToSettings(defaults);
    list.AddMissing(defaults);
}

namespace
{
class GameDialog : public Dialog
{
public:
    explicit GameDialog(LauncherSettings& settings);

private:
    void AddBikes(int y);
    void AddNetworks(int y);

    LauncherSettings& settings;
};
}

/// Opens an advanced dialog, the first time after a warning. Cancel brings back the settings from before.
static void OpenAdvanced(LauncherSettings& settings, bool& wasWarned, bool (*open)(LauncherSettings&))
{
    if (!wasWarned && !ShowMessage(Text::Warning, true))
        return;
    wasWarned = true;
    const LauncherSettings before = settings;
    if (!open(settings))
        settings = before;
}

constexpr int labelWidth = 190, controlLeft = Dialog::margin + labelWidth, controlWidth = 390, row = 42,
              rowHeight = 30;
constexpr int width = controlLeft + controlWidth + Dialog::margin, height = 536;

GameDialog::GameDialog(LauncherSettings& settings)
    : Dialog(width, height, LauncherText(Text::GameSettings)), settings(settings)
{
    int y = titleHeight;
    AddAdapters(*this, settings, {controlLeft, y, controlWidth, rowHeight}, labelWidth);
    AddResolutions(*this, settings, {controlLeft, y += row, controlWidth, rowHeight}, labelWidth);
    AddLabel({margin, y += row, labelWidth, rowHeight}, LauncherText(Text::GraphicsDetail));
    AddSlider({controlLeft, y, controlWidth, rowHeight}, 0, 100, settings.detail,
              [&] { settings.ApplyGraphicsDetail(settings.detail); });
    AddBikes(y += row);
    AddNetworks(y += row);
    y += 4 * row;
    static bool videoWarned = false, detailWarned = false;
    const int half = (width - 2 * margin) / 2;
    AddButton({margin, y, half, buttonHeight}, LauncherText(Text::AdvancedVideo),
              [&] { OpenAdvanced(settings, videoWarned, ChooseVideoMode); });
    AddButton({margin + half, y, half, buttonHeight}, LauncherText(Text::AdvancedDetail),
              [&] { OpenAdvanced(settings, detailWarned, ChooseDetail); });
    AddButton({margin, height - margin - buttonHeight, 200, buttonHeight}, LauncherText(Text::ResetDefaults),
              [&] { settings.SetDefaults(); });
    AddOkAndCancel();
}

void GameDialog::AddBikes(int y)
{
    constexpr int numberWidth = 40;
    AddLabel({margin, y, labelWidth, rowHeight}, LauncherText(Text::Bikes));
    AddSlider({controlLeft, y, controlWidth - numberWidth, rowHeight}, 8, 20, settings.bikes);
    AddNumber({controlLeft + controlWidth - numberWidth, y, numberWidth, rowHeight}, settings.bikes);
}

void GameDialog::AddNetworks(int y)
{
    AddLabel({margin, y, labelWidth, rowHeight}, LauncherText(Text::NetworkType));
    constexpr Text names[BandwidthCount] = {Text::Modem, Text::SingleIsdn, Text::DualIsdn, Text::Cable,
                                            Text::Lan};
    for (int i = 0; i < BandwidthCount; ++i)
    {
        auto& box =
            *new TickBox({controlLeft, y + i * 30, controlWidth, rowHeight}, LauncherText(names[i]), true);
        box.used = [this, i] { settings.bandwidth = i; };
        OnRefresh([this, &box, i] { box.value(settings.bandwidth == i); });
    }
}

void ConfigureGame(SettingsList& list)
{
    if (!HasAdapters())
        return;
    LauncherSettings settings(Adapters(), ProcessorMhz());
    settings.LoadFromSettings(list);
    if (GameDialog(settings).Run())
        settings.StoreToSettings(list);
}
