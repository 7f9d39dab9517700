#pragma once
// The windows of the rider editor, one for each way of choosing. They stand on the left, so that the rider stays in sight,
// and each leads back to the one before.

#include "frontend/RiderEditor.h"
#include "ui/Look.h"
#include "ui/MenuList.h"
#include "ui/UiTexts.h"

constexpr TextId textHelmet = 1628;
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

constexpr float panelRight = 0.44f;
constexpr int panelLayer = 4; ///< of all, as of texts that are typed

/// Shows only while it is the one that listens.
struct RiderEditor::Panel : Screen
{
    Panel(RiderEditor& editor, std::string title);

    /// Returns the room inside.
    Box2 DrawWindow(std::vector<look::Hint> hints) const;

    RiderEditor& editor;
    const std::string title;
};

/// A list. `changed` shows what the highlight is on; going back shows the first choice again.
class RiderEditor::ListPanel : public Panel
{
public:
    ListPanel(RiderEditor& editor, std::string title, int selection = 0);

    void Update() override;
    int HandleInput(uint32_t buttons) override;
    void Draw(float progress, bool hasFocus) override;

    std::function<std::vector<MenuItem>()> items;
    std::function<void(int row)> changed, chosen;
    std::function<void()> left;
    std::function<void(int row, uint32_t buttons)> more;
    std::vector<look::Hint> moreHints;                            ///< of `more`
    std::function<std::unique_ptr<Texture>(int row)> loadPicture; ///< shown over the list

private:
    void DrawPicture(Box2& room);
    /// Around the ends, past what can't be chosen.
    void Step(int step);

    std::vector<MenuItem> rows;
    const int start;
    int selection;
    float cursor;
    std::unique_ptr<Texture> picture;
    int pictureRow = -1;
};

class RiderEditor::ColourPanel : public Panel
{
public:
    ColourPanel(RiderEditor& editor, std::string title, const Colour& now, std::function<void(Colour)> set);

    int HandleInput(uint32_t buttons) override;
    void Draw(float progress, bool hasFocus) override;

private:
    std::function<void(Colour)> set;
    int row = 0, column = 0;
    Colour start;
};

/// The pictures that a layer can show, side by side.
class RiderEditor::PicturePanel : public Panel
{
public:
    PicturePanel(RiderEditor& editor, std::string title, LogoLayer& logo);

    int HandleInput(uint32_t buttons) override;
    void Draw(float progress, bool hasFocus) override;

private:
    static constexpr int columns = 4;
    LogoLayer& logo;
    const uint8_t start;
};

/// One or two numbers of a layer, moved by the directions for as long as they are held, or finely by the second stick.
class RiderEditor::ValuePanel : public Panel
{
public:
    struct Axis
    {
        std::function<int()> get;
        std::function<void(int)> set;
        int least = 0, most = 255;
        bool wraps = false;
        int up = 1; ///< what the upper direction does
    };
    ValuePanel(RiderEditor& editor, std::string title, std::vector<Axis> axes,
               std::function<std::string()> readout);

    int HandleInput(uint32_t buttons) override;
    void Draw(float progress, bool hasFocus) override;

private:
    void Move(size_t number, float step);

    const std::vector<Axis> axes;
    const std::function<std::string()> readout;
    std::vector<int> start;
    std::vector<float> values; ///< the stick moves them by less than 1
};
