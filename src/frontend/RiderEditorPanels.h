#pragma once
// The windows of the rider editor, one for each way of choosing. They stand on the left, so that the rider stays in
// sight, and each leads back to the one before.

#include "frontend/RiderEditor.h"
#include "ui/Look.h"
#include "ui/MenuList.h"
#include "ui/TextPages.h"
#include "ui/UiTexts.h"

constexpr TextId textHelmet = 1628, textOff = 993, textOn = 994, textTurnRider = 827;
enum : TextId
{
    textYourRider = 1780,
    textAccept,
    textBike,
    textLeathers,
    textOwnLogo,
    textLookNumber,
    textTeam,
    textNumber,
    textCountry,
    textDesign,
    textColourNumber,
    textRandomColours,
    textLeathersToMatch,
    textBikeToMatch,
    textLogos,
    textChestLogos,
    textBackLogos,
    textLayerNumber,
    textShape,
    textFirstShape, ///< in the order of LogoLayer::Kind
    textColour = 1806,
    textPosition,
    textSize,
    textTurn,
    textSlant,
    textMirrored,
    textCopy,
    textPaste
};

/// The same for all panels.
Box2 PanelWindow();
/// A row of a list that shows a colour as well.
MenuItem ColourRow(const std::string& name, const Colour& colour);

/// Drawn only while it has the focus.
struct RiderEditor::Panel : Screen
{
    explicit Panel(std::string title);

    const std::string title;
};

/// Pictures side by side, where `x` is left free on both sides of the window.
struct PictureStrip
{
    FloatTweakVariable x, y, size, growth, gap; ///< the chosen one is larger
};

/// A list. `changed` shows what the highlight is on; going back shows the first choice again.
class RiderEditor::ListPanel : public Panel
{
public:
    explicit ListPanel(std::string title, int selection = 0);

    void Update() override;
    int HandleInput(uint32_t buttons) override;
    void Draw(float progress, bool hasFocus) override;

    std::function<std::vector<MenuItem>()> items;
    std::function<void(int row)> changed, chosen;
    std::function<void()> left;
    std::function<void(int row, uint32_t buttons)> more;
    std::vector<look::Hint> moreHints;      ///< of `more`
    float choicesY = 0;                     ///< below the window's top; above 0, they are side by side
    const PictureStrip* pictures = nullptr; ///< shown in place of the texts

private:
    void DrawPictures() const;
    /// Around the ends, past what can't be chosen.
    void Step(int step);

    std::vector<MenuItem> rows;
    const int start;
    int selection;
    float cursor;
};

class RiderEditor::ColourPanel : public Panel
{
public:
    ColourPanel(std::string title, const Colour& now, std::function<void(Colour)> set);

    int HandleInput(uint32_t buttons) override;
    void Draw(float progress, bool hasFocus) override;

private:
    std::function<void(Colour)> set;
    int row = 0, column = 0;
    Colour start;
};

class RiderEditor::TextPanel : public NameEntryScreen
{
public:
    using NameEntryScreen::NameEntryScreen;

    void Draw(float progress, bool hasFocus) override;
};

/// One or two numbers of a layer, moved by the directions for as long as they are held, or finely by the second stick.
class RiderEditor::ValuePanel : public Panel
{
public:
    struct Axis
    {
        std::function<int()> get;
        std::function<void(int)> set;
        int minimum = 0, maximum = 255;
        bool wraps = false;
        int up = 1; ///< what the upper direction does
    };
    ValuePanel(std::string title, std::vector<Axis> axes, std::function<std::string()> readout);

    int HandleInput(uint32_t buttons) override;
    void Draw(float progress, bool hasFocus) override;

private:
    void Move(size_t number, float step);

    const std::vector<Axis> axes;
    const std::function<std::string()> readout;
    std::vector<int> start;
    std::vector<float> values; ///< the stick moves them by less than 1
};

/// Mirrors a layer with the directions, and back again.
class RiderEditor::MirrorPanel : public Panel
{
public:
    MirrorPanel(std::string title, LogoLayer& logo);

    int HandleInput(uint32_t buttons) override;
    void Draw(float progress, bool hasFocus) override;

private:
    LogoLayer& logo;
    const uint8_t start;
};
