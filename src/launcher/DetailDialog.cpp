// The dialog of the advanced detail settings.

#include "launcher/Dialogs.h"
#include "launcher/GameSettings.h"
#include "launcher/Widgets.h"

namespace
{
class DetailDialog : public Dialog
{
public:
    explicit DetailDialog(LauncherSettings& settings);

private:
    void AddSliders(int y);
    void AddSwitches(int y);

    LauncherSettings& settings;
};
}

constexpr int width = 800, height = 630, half = (width - 3 * Dialog::margin) / 2;

DetailDialog::DetailDialog(LauncherSettings& settings)
    : Dialog(width, height, LauncherText(Text::AdvancedDetail)), settings(settings)
{
    AddSliders(titleHeight);
    AddSwitches(titleHeight + 5 * 66 + 12);
    AddButton({margin, height - margin - buttonHeight, 200, buttonHeight}, LauncherText(Text::ResetDefaults),
              [&] { settings.ApplyGraphicsDetail(settings.DefaultDetail()); });
    AddOkAndCancel();
}

/// In two columns, each with its name above it.
void DetailDialog::AddSliders(int y)
{
    const auto blur = [this] { settings.roadBlur.Allow(settings.CanBlurRoad(settings.textureLayers)); };
    const struct
    {
        Text name;
        int least, most;
        Wish& wish;
        std::function<void()> changed = {};
    } sliders[] = {
        {Text::TextureResolution, -3, 3, settings.textureShrink},
        {Text::TextureLayers, 1, 4, settings.textureLayers, blur},
        {Text::Sharpness, -2, 2, settings.sharpness},
        {Text::DrawDistance, 0, 100, settings.drawDistance},
        {Text::EnvironmentDetail, 0, 100, settings.environmentDetail},
        {Text::BikeDetail, 0, 100, settings.bikeDetail},
        {Text::RiderDetail, 0, 100, settings.riderDetail},
        {Text::ShadowDetail, 0, 100, settings.shadowDetail},
        {Text::Particles, 0, 100, settings.particles},
        {Text::SkidMarks, 0, 100, settings.skidMarks},
    };
    constexpr int rows = 5, row = 66, numberWidth = 50;
    for (int i = 0; i < 2 * rows; ++i)
    {
        const auto& slider = sliders[i];
        const int x = margin + i / rows * (half + margin), top = y + i % rows * row;
        AddLabel({x, top, half - numberWidth, 28}, LauncherText(slider.name));
        AddNumber({x + half - numberWidth, top, numberWidth, 28}, slider.wish);
        AddSlider({x, top + 28, half, 26}, slider.least, slider.most, slider.wish, slider.changed);
    }
}

/// In three columns.
void DetailDialog::AddSwitches(int y)
{
    const struct
    {
        Text name;
        Wish& wish;
        std::function<bool()> isPossible = {};
    } switches[] = {
        {Text::Trilinear, settings.trilinear, [this] { return settings.Adapter().trilinear; }},
        {Text::Anisotropic, settings.anisotropic, [this] { return settings.CanFilterAnisotropic(); }},
        {Text::Videos, settings.videos, [this] { return settings.Adapter().largeTextures; }},
        {Text::Sun, settings.sun},
        {Text::WetReflections, settings.wetReflections, [this] { return settings.CanReflectWetRoads(); }},
        {Text::WaterTrails, settings.waterTrails},
        {Text::Droplets, settings.droplets},
        {Text::RoadBlur, settings.roadBlur, [this] { return settings.CanBlurRoad(settings.textureLayers); }},
        {Text::Water, settings.water, [this] { return settings.pixelShaders != 0; }},
        {Text::Bloom, settings.bloom, [this] { return settings.CanBloom(); }},
    };
    constexpr int columns = 3, columnWidth = (width - 2 * margin) / columns, row = 32;
    for (int i = 0; i < int(std::size(switches)); ++i)
        AddTickBox({margin + i % columns * columnWidth, y + i / columns * row, columnWidth, 30},
                   switches[i].name, switches[i].wish, switches[i].isPossible);
}

bool ChooseDetail(LauncherSettings& settings)
{
    DetailDialog dialog(settings);
    const bool accepted = dialog.Run();
    if (accepted)
        dialog.AdoptShownValues();
    return accepted;
}
