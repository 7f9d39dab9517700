#include "frontend/RiderEditor.h"

#include "core/Format.h"
#include "core/Texts.h"
#include "frontend/RiderSelect.h"
#include "gamedata/Liveries.h"
#include "gamedata/PlayerProfile.h"
#include "input/PlayerInput.h"
#include "render/Transforms.h"
#include "sound/Sound.h"
#include "ui/MenuValues.h"
#include "ui/TextPages.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <cmath>

using namespace look;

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

static std::string Text(TextId id)
{
    return LookupText(id);
}
static std::string Numbered(TextId id, int number)
{
    return FormatText("%(%d)s", number, LookupText(id));
}
static std::string Labelled(TextId id, const std::string& value)
{
    return LabelValue(LookupText(id), value);
}

// Panels beside the rider, who stays in sight

constexpr float panelRight = 0.44f;
constexpr float sheetSize = 0.3f; ///< of logos
constexpr int panelLayer = 4;     ///< of all, as of texts that are typed: each leads back to the one before

/// A window on the left that only shows while it is the one that listens.
struct RiderEditor::Panel : Screen
{
    Panel(RiderEditor& editor, std::string title) : editor(editor), title(std::move(title))
    {
        layer = panelLayer;
        fadeIn = fadeOut = FadeSteps(8);
    }

    Box2 DrawWindow(std::vector<Hint> hints) const
    {
        const Box2 box{{margin, topBarBottom + 0.02f}, {panelRight, contentBottom - 0.02f}};
        DrawPopupWindow(box, {.title = title, .hints = std::move(hints), .shade = false});
        return {{box.min.x + 0.02f, box.min.y + popupBar + 0.015f},
                {box.max.x - 0.02f, box.max.y - popupBar - 0.015f}};
    }

    RiderEditor& editor;
    const std::string title;
};

/// A list. `changed` shows what the highlight is on; going back shows the first choice again.
class RiderEditor::ListPanel : public Panel
{
public:
    ListPanel(RiderEditor& editor, std::string title, int selection = 0)
        : Panel(editor, std::move(title)), start(selection), selection(selection), cursor(float(selection))
    {
    }

    void Update() override
    {
        rows = items();
        selection = std::clamp(selection, 0, std::max(int(rows.size()) - 1, 0));
        StepMenuCursor(selection, rows, cursor);
    }

    int HandleInput(uint32_t buttons) override
    {
        ApplyViewerStickInput(editor.spin, GetScreenInputOwner(editor), true);
        const int before = selection;
        if (const int step = buttons & (ButtonUp | ButtonLeft)      ? -1
                             : buttons & (ButtonDown | ButtonRight) ? 1
                                                                    : 0)
            Step(step);
        if (selection != before)
        {
            PlaySound(Sample::MenuRow);
            if (changed)
                changed(selection);
        }
        if (more)
            more(selection, buttons);
        if (buttons & ButtonBack)
        {
            if (changed && selection != start)
                changed(start);
            if (left)
                left();
            GoBack(layer);
        }
        else if (buttons & ButtonSelect && size_t(selection) < rows.size())
        {
            if (rows[size_t(selection)].disabled)
                PlaySound(Sample::Refused);
            else if (chosen)
                chosen(selection);
            else
                GoBack(layer);
        }
        return Nothing;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        if (!hasFocus || rows.empty())
            return;
        std::vector<Hint> hints = {{'B', Text(textBack)}, {'A', Text(textSelect)}};
        if (moreHints.empty())
            hints.insert(hints.begin(), {'u', Text(textMove)});
        hints.insert(hints.end(), moreHints.begin(), moreHints.end());
        Box2 room = DrawWindow(std::move(hints));
        if (loadPicture)
            DrawPicture(room);
        ListWidget list{.items = rows,
                        .selection = selection,
                        .cursor = cursor,
                        .halfWindow = rows.size() > 9 ? 4 : 0,
                        .size = text,
                        .growth = 0,
                        .shortest = room.Width(),
                        .longest = room.Width()};
        LayoutListWidget(list);
        list.at = {room.min.x, (room.min.y + room.max.y - list.height) / 2};
        DrawListWidget(list);
    }

    std::function<std::vector<MenuItem>()> items;
    std::function<void(int row)> changed, chosen;
    std::function<void()> left;
    std::function<void(int row, uint32_t buttons)> more;
    std::vector<Hint> moreHints;                                  ///< of `more`
    std::function<std::unique_ptr<Texture>(int row)> loadPicture; ///< shown over the list

private:
    void DrawPicture(Box2& room)
    {
        constexpr float width = 0.12f, height = 0.08f;
        if (pictureRow != selection)
            picture = loadPicture(selection);
        pictureRow = selection;
        const float left = (room.min.x + room.max.x - width) / 2;
        if (picture)
            DrawSpriteFull(picture.get(), {{left, room.min.y}, {left + width, room.min.y + height}});
        room.min.y += height;
    }

    /// Around the ends, past what can't be chosen.
    void Step(int step)
    {
        const int count = int(rows.size());
        for (int tries = 0, next = selection; tries < count; ++tries)
        {
            next = (next + step + count) % count;
            if (rows[size_t(next)].disabled)
                continue;
            selection = next;
            return;
        }
    }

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
    ColourPanel(RiderEditor& editor, std::string title, const Colour& now, std::function<void(Colour)> set)
        : Panel(editor, std::move(title)), set(std::move(set))
    {
        FindNearestPaletteColor(now, row, column);
        start = PaletteColor(row, column);
    }

    int HandleInput(uint32_t buttons) override
    {
        ApplyViewerStickInput(editor.spin, GetScreenInputOwner(editor), true);
        const int oldRow = row, oldColumn = column;
        column += (buttons & ButtonRight ? 1 : 0) - (buttons & ButtonLeft ? 1 : 0);
        row += (buttons & ButtonDown ? 1 : 0) - (buttons & ButtonUp ? 1 : 0);
        row = std::clamp(row, 0, PaletteRows - 1);
        column = std::clamp(column, 0, PaletteColumns - 1);
        if (row != oldRow || column != oldColumn)
        {
            PlaySound(Sample::MenuRow);
            set(PaletteColor(row, column));
        }
        if (buttons & (ButtonSelect | ButtonBack))
        {
            set(buttons & ButtonBack ? start : PaletteColor(row, column));
            GoBack(layer);
        }
        return Nothing;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        if (!hasFocus)
            return;
        const Box2 room = DrawWindow({{'U', Text(textMove)}, {'B', Text(textBack)}, {'A', Text(textSelect)}});
        const float cell = room.Width() / PaletteColumns;
        DrawColorPalette({room.min.x, (room.min.y + room.max.y - cell * PaletteRows) / 2}, room.Width(), row,
                         column);
    }

private:
    std::function<void(Colour)> set;
    int row = 0, column = 0;
    Colour start;
};

/// The pictures that a layer can show, side by side.
class RiderEditor::PicturePanel : public Panel
{
public:
    PicturePanel(RiderEditor& editor, std::string title, LogoLayer& logo)
        : Panel(editor, std::move(title)), logo(logo), start(logo.picture)
    {
    }

    int HandleInput(uint32_t buttons) override
    {
        ApplyViewerStickInput(editor.spin, GetScreenInputOwner(editor), true);
        const int count = int(PixelLogos().size());
        const int step = (buttons & ButtonRight ? 1 : 0) - (buttons & ButtonLeft ? 1 : 0) +
                         columns * ((buttons & ButtonDown ? 1 : 0) - (buttons & ButtonUp ? 1 : 0));
        if (step != 0 && count > 0)
        {
            PlaySound(Sample::MenuRow);
            logo.picture = uint8_t((logo.picture + step + columns * count) % count);
        }
        if (buttons & ButtonBack)
            logo.picture = start;
        if (buttons & (ButtonSelect | ButtonBack))
            GoBack(layer);
        return Nothing;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        if (!hasFocus)
            return;
        const Box2 room = DrawWindow({{'U', Text(textMove)}, {'B', Text(textBack)}, {'A', Text(textSelect)}});
        const int count = int(PixelLogos().size()), rows = (count + columns - 1) / columns;
        const float cell = std::min(room.Width() / columns, room.Height() / float(std::max(rows, 1)));
        const Point2 corner{(room.min.x + room.max.x - cell * columns) / 2,
                            (room.min.y + room.max.y - cell * float(rows)) / 2};
        for (int i = 0; i < count; ++i)
        {
            const bool isChosen = i == logo.picture;
            const float gap = cell * (isChosen ? 0.04f : 0.14f);
            const Point2 at = corner + Point2{float(i % columns), float(i / columns)} * cell;
            const Box2 box{at + Point2{gap, gap}, at + Point2{cell - gap, cell - gap}};
            DrawSpriteFull(editor.logoPictures.Find(i), box);
            if (isChosen)
                DrawBoxOutline(box, paper, 0.002f);
        }
    }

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
               std::function<std::string()> readout)
        : Panel(editor, std::move(title)), axes(std::move(axes)), readout(std::move(readout))
    {
        for (const Axis& axis : this->axes)
            start.push_back(axis.get());
        values.assign(start.begin(), start.end());
    }

    int HandleInput(uint32_t buttons) override
    {
        Point2 step = StickStep();
        if (step.x == 0 && step.y == 0)
            step = {float(StepOf(ButtonRight) - StepOf(ButtonLeft)),
                    float(StepOf(ButtonUp) - StepOf(ButtonDown))};
        if (axes.size() == 1)
            Move(0, step.x + step.y);
        else
        {
            Move(0, step.x);
            Move(1, step.y * float(axes[1].up));
        }
        if (buttons & ButtonBack)
            for (size_t i = 0; i < axes.size(); ++i)
                axes[i].set(start[i]);
        if (buttons & (ButtonSelect | ButtonBack))
            GoBack(layer);
        return Nothing;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        if (!hasFocus)
            return;
        const Box2 room =
            DrawWindow({{'U', Text(textMove)}, {'B', Text(textCancel)}, {'A', Text(textSelect)}});
        Print(readout(), {(room.min.x + room.max.x) / 2, (room.min.y + room.max.y) / 2}, heading, paper,
              Middle, room.Width());
    }

private:
    /// 1 for a press, then 5 a step while a direction is held.
    static int StepOf(uint32_t button)
    {
        constexpr int longPress = 20;
        const int bit = std::countr_zero(button);
        int step = 0;
        for (const Input& input : PlayerInputs)
            step = std::max(step, input.pressed & button                     ? 1
                                  : input.heldSteps[size_t(bit)] > longPress ? 5
                                                                             : 0);
        return step;
    }
    /// Of whoever moves his stick the most; upwards is positive.
    static Point2 StickStep()
    {
        constexpr float perStep = 0.002f;
        Point2 step;
        for (const Input& input : PlayerInputs)
        {
            const Point2 way{float(input.stick2X) * perStep, float(input.stick2Y) * perStep};
            if (std::hypot(way.x, way.y) > std::hypot(step.x, step.y))
                step = way;
        }
        return step;
    }
    void Move(size_t number, float step)
    {
        if (step == 0)
            return;
        const Axis& axis = axes[number];
        float& value = values[number];
        const auto least = float(axis.least), most = float(axis.most), range = most - least + 1;
        value += step;
        if (axis.wraps)
            value -= std::floor((value - least) / range) * range;
        else
            value = std::clamp(value, least, most);
        axis.set(int(value));
    }

    const std::vector<Axis> axes;
    const std::function<std::string()> readout;
    std::vector<int> start;
    std::vector<float> values; ///< the stick moves them by less than 1
};

void RiderEditor::Open(std::shared_ptr<Screen> panel)
{
    GoToScreen(
        std::move(panel), [](int) {}, GetScreenInputOwner(*this));
}

void RiderEditor::PickOne(std::string title, std::vector<std::string> choices, int chosen,
                          std::function<void(int)> change, std::function<void(int)> accept)
{
    auto panel = std::make_shared<ListPanel>(*this, std::move(title), chosen);
    panel->items = [choices = std::move(choices)]
    {
        std::vector<MenuItem> rows;
        for (const std::string& choice : choices)
            rows.push_back({.text = choice});
        return rows;
    };
    panel->changed = std::move(change);
    if (accept)
        panel->chosen = [accept = std::move(accept)](int row)
        {
            accept(row);
            GoBack(panelLayer);
        };
    Open(std::move(panel));
}

void RiderEditor::PickColour(std::string title, std::function<Colour()> get, std::function<void(Colour)> set)
{
    Open(std::make_shared<ColourPanel>(*this, std::move(title), get(), std::move(set)));
}

// The page

RiderEditor::RiderEditor(PlayerProfile& player, int livery, bool creating)
    : MenuScreen(LookupText(textYourRider), {}),
      player(player),
      livery(livery),
      creating(creating),
      numbers(player.record.career.identity),
      record(player.record.career.rider),
      looksBefore(player.record.appearances),
      lookBefore(player.record.appearance)
{
    // At first he is the player himself, on a bike of his own.
    if (record.name[0] == 0)
        rider.SetName(player.record.name);
    if (record.teamName[0] == 0)
        rider.SetTeamName(player.record.name);
    spin = {.angle = 1.53f,
            .zoom = 0.1f,
            .idleThreshold = 30,
            .idleReset = -5400,
            .rampSteps = 90,
            .autoSpin = 0.002f};
    viewer.ShowOwn(rider, livery);
    viewer.StartAnywhere();
    FillRows();
}

void RiderEditor::Store()
{
    player.record.career.identity = numbers;
    player.record.career.rider = record;
}

void RiderEditor::FillRows()
{
    items.clear();
    actions.clear();
    const auto add = [&](std::string label, std::function<void()> action)
    {
        items.push_back({.text = std::move(label)});
        actions.push_back(std::move(action));
    };
    if (creating)
        add(Text(textAccept), {});
    const auto helmets = Helmets();
    const size_t helmet = Look().helmet;
    add(Labelled(textHelmet, helmet < helmets.size() ? helmets[helmet]->name.Text() : ""),
        [this] { ChooseHelmet(); });
    add(Text(textBike), [this] { EditPaint(true); });
    add(Text(textLeathers), [this] { EditPaint(false); });
    add(Text(textOwnLogo), [this] { EditLogos(Text(textOwnLogo), &RiderAppearance::riderEmblem); });
    add(Numbered(textLookNumber, player.record.appearance + 1), [this] { ChooseLook(); });
    add(Labelled(textTeam, rider.GetTeamName()), [this] { EnterTeam(); });
    add(Labelled(textNumber, FormatText("%02d", rider.GetNumber())), [this] { ChooseNumber(); });
    add(Labelled(textCountry, CountryName(int(rider.GetCountry()))), [this] { ChooseCountry(); });
}

void RiderEditor::Enter()
{
    viewer.StartAnywhere();
}

void RiderEditor::Update()
{
    FillRows();
    MenuScreen::Update();
    viewer.Update();
    spin.fadingIn = shownBank;
    UpdateViewerSpin(spin);
}

int RiderEditor::HandleInput(uint32_t buttons)
{
    ApplyViewerStickInput(spin, GetScreenInputOwner(*this), true);
    const int result = MenuScreen::HandleInput(buttons);
    if (result == Back && creating)
    {
        player.record.appearances = looksBefore;
        player.record.appearance = lookBefore;
    }
    if (result < 0 || size_t(result) >= actions.size())
        return result;
    if (!actions[size_t(result)])
        return 0; // accepted
    actions[size_t(result)]();
    return Nothing;
}

/// The logos that are being edited, flat beside the rider who wears them.
void RiderEditor::DrawLogoSheet(const Point2& at, float strength)
{
    viewer.DrawLogos(shownBank, shownLayer, at, sheetSize);
    const Box2 sheet{at, at + Point2{sheetSize, sheetSize}};
    DrawRectangle(sheet, Faded(night, 1 - strength));
    DrawBoxOutline(sheet, Faded(steel, strength), 0.0015f);
}

void RiderEditor::DrawContent(bool hasFocus)
{
    constexpr float gap = 0.02f;
    const Point2 sheet{panelRight + gap, (topBarBottom + contentBottom - sheetSize) / 2};
    const float left = panelRight + spin.fade * (sheetSize + gap);
    viewer.ShowOwn(rider, livery);
    viewer.Draw({{left, topBarBottom + 0.01f}, {ScreenRight(), contentBottom - 0.005f}}, spin.angle,
                spin.zoom);
    if (shownBank && spin.fade > 0.05f)
        DrawLogoSheet(sheet, std::sqrt(spin.fade));
    else
        DrawRiderBanner(rider, panelRight + 0.05f, 1 - margin);
    if (hasFocus)
        DrawItemsTo(panelRight);
}

// What the rows do

void RiderEditor::ChooseHelmet()
{
    std::vector<std::string> names;
    for (const HelmetData* const helmet : Helmets())
        names.push_back(helmet->name.Text());
    PickOne(Text(textHelmet), std::move(names), int(Look().helmet),
            [this](int row) { Look().helmet = uint32_t(row); });
}

void RiderEditor::ChooseNumber()
{
    std::vector<int> free;
    std::vector<std::string> names;
    for (int number = 1; number < 100; ++number)
        if (!IsRaceNumberUsed(number))
        {
            free.push_back(number);
            names.push_back(FormatText("%02d", number));
        }
    const int before = rider.GetNumber();
    const auto found = std::find(free.begin(), free.end(), before);
    const int start = found == free.end() ? 0 : int(found - free.begin());
    PickOne(
        Text(textNumber), std::move(names), start,
        [this, free, start, before](int row) { rider.SetNumber(row == start ? before : free[size_t(row)]); },
        [this, free](int row) { rider.SetNumber(free[size_t(row)]); });
}

void RiderEditor::ChooseCountry()
{
    auto panel = std::make_shared<ListPanel>(*this, Text(textCountry), int(rider.GetCountry()));
    panel->items = []
    {
        std::vector<MenuItem> rows;
        for (int country = 0; country < countryCount; ++country)
            rows.push_back({.text = CountryName(country)});
        return rows;
    };
    panel->loadPicture = [](int row) { return LoadFlag(Country(row)); };
    panel->chosen = [this](int row)
    {
        rider.SetCountry(Country(row));
        GoBack(panelLayer);
    };
    Open(std::move(panel));
}

/// What is worn now stays in its place; the other look comes out of its own.
void RiderEditor::SwitchLook(int number)
{
    ProfileRecord& profile = player.record;
    if (number == profile.appearance)
        return;
    profile.appearances[size_t(profile.appearance)] = Look();
    Look() = profile.appearances[size_t(number)];
    profile.appearance = number;
}

void RiderEditor::ChooseLook()
{
    std::vector<std::string> names;
    for (size_t i = 0; i < player.record.appearances.size(); ++i)
        names.push_back(Numbered(textLookNumber, int(i) + 1));
    PickOne(Text(textYourRider), std::move(names), player.record.appearance,
            [this](int row) { SwitchLook(row); });
}

void RiderEditor::EnterTeam()
{
    AskForText(
        {.title = Text(textTeam), .text = rider.GetTeamName(), .maxLength = 119, .maxWidth = 0.34f},
        [this](const std::string& name) { rider.SetTeamName(name); }, GetScreenInputOwner(*this));
}

// Paint

static std::vector<std::string> DesignNames(bool ofBike)
{
    std::vector<std::string> names;
    if (ofBike)
        for (int i = 1; i <= 9; ++i)
            names.push_back(Text(textDesign) + " " + std::to_string(i));
    else
        for (const RiderLiveryData* const style : RiderLiveries())
            names.push_back(style->name.Text());
    return names;
}

void RiderEditor::EditPaint(bool ofBike)
{
    const auto colours = [this, ofBike]() -> std::array<Colour, 3>&
    { return ofBike ? Look().bikeColours : Look().riderColours; };
    const auto design = [this, ofBike]() -> uint32_t&
    { return ofBike ? Look().bikeStyle : Look().riderStyle; };
    auto panel = std::make_shared<ListPanel>(*this, Text(ofBike ? textBike : textLeathers));

    // Logos first: one bank on the bike, two on the leathers.
    const int banks = ofBike ? 1 : 2;
    panel->items = [this, ofBike, design]
    {
        const auto styles = RiderLiveries();
        const size_t style = Look().riderStyle;
        const bool takesColours = style < styles.size() && styles[style]->customizable;
        std::vector<MenuItem> rows;
        if (ofBike)
            rows.push_back({.text = Text(textLogos)});
        else
            rows.insert(rows.end(), {{.text = Text(textChestLogos)}, {.text = Text(textBackLogos)}});
        const std::vector<std::string> names = DesignNames(ofBike);
        rows.push_back({.text = design() < names.size() ? names[design()] : Text(textDesign)});
        for (int i = 1; i <= 3; ++i)
            rows.push_back({.text = Numbered(textColourNumber, i), .disabled = !ofBike && !takesColours});
        rows.push_back({.text = Text(textRandomColours), .disabled = !ofBike && !takesColours});
        rows.push_back(
            {.text = Text(ofBike ? textLeathersToMatch : textBikeToMatch), .disabled = !takesColours});
        return rows;
    };
    panel->chosen = [=, this](int row)
    {
        if (row < banks)
            return EditLogos(Text(ofBike     ? textLogos
                                  : row == 0 ? textChestLogos
                                             : textBackLogos),
                             ofBike     ? &RiderAppearance::bikeLogos
                             : row == 0 ? &RiderAppearance::riderFrontLogos
                                        : &RiderAppearance::riderBackLogos);
        const int what = row - banks; // design, three colours, random, copy
        if (what == 0)
            return PickOne(Text(textDesign), DesignNames(ofBike), int(design()),
                           [=](int style) { design() = uint32_t(style); });
        if (what <= 3)
            return PickColour(
                Numbered(textColourNumber, what), [=] { return colours()[size_t(what) - 1]; },
                [=](Colour colour) { colours()[size_t(what) - 1] = colour; });
        PlaySound(Sample::MenuRow);
        if (what == 4)
            for (Colour& colour : colours())
                colour = PickRandomPaletteColor();
        else
            (ofBike ? Look().riderColours : Look().bikeColours) = colours();
    };
    Open(std::move(panel));
}

// Logos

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
    return kind == LogoLayer::Emblem ? Text(textOwnLogo) : Text(textFirstShape + TextId(kind));
}

void RiderEditor::EditLogos(std::string title, LogoBank bank)
{
    shownBank = bank;
    shownLayer = 0;
    const bool isEmblem = bank == &RiderAppearance::riderEmblem;
    LogoLayers& logos = Look().*bank;
    auto panel = std::make_shared<ListPanel>(*this, std::move(title));
    panel->items = [&logos]
    {
        std::vector<MenuItem> rows;
        for (size_t i = 0; i < logos.size(); ++i)
            rows.push_back(
                {.text = std::to_string(i + 1) + "  " + KindName(std::min<int>(KindOf(logos[i]), 7))});
        return rows;
    };
    panel->chosen = [=, this](int row) { EditLayer(row, bank); };
    panel->moreHints = {{'C', Text(textCopy)}, {'V', Text(textPaste)}};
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
    std::vector<std::string> names;
    for (int kind = 0; kind <= last; ++kind)
        names.push_back(KindName(kind));
    PickOne(Text(textShape), std::move(names), KindOf(logo), [&logo](int kind) { SetKind(logo, kind); });
}

void RiderEditor::PickMirroring(LogoLayer& logo)
{
    const int before =
        (logo.kind & LogoLayer::MirrorLeftRight ? 1 : 0) + (logo.kind & LogoLayer::MirrorUpDown ? 2 : 0);
    PickOne(Text(textMirrored), {"-", "<  >", "^  v", "<  >  ^  v"}, before,
            [&logo](int choice)
            {
                logo.kind = uint8_t(KindOf(logo) | (choice & 1 ? LogoLayer::MirrorLeftRight : 0) |
                                    (choice & 2 ? LogoLayer::MirrorUpDown : 0));
            });
}

void RiderEditor::EditLayer(int number, LogoBank bank)
{
    LogoLayer& logo = (Look().*bank)[size_t(number)];
    const bool isEmblem = bank == &RiderAppearance::riderEmblem;
    auto panel = std::make_shared<ListPanel>(*this, Numbered(textLayerNumber, number + 1));
    panel->items = [&logo]
    {
        const int kind = std::min<int>(KindOf(logo), 7);
        const bool isEmpty = kind == LogoLayer::Empty;
        const auto logos = PixelLogos();
        std::vector<MenuItem> rows = {{.text = Labelled(textShape, KindName(kind))}};
        for (const TextId id : {textColour, textPosition, textSize, textTurn, textSlant, textMirrored})
            rows.push_back({.text = Text(id), .disabled = isEmpty});
        if (kind == LogoLayer::Text)
            rows.push_back({.text = Labelled(textFirstShape + 1, logo.GetText())});
        else if (kind == LogoLayer::Picture)
            rows.push_back(
                {.text = Labelled(textFirstShape + 6,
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
                Text(textColour),
                [&logo] {
                    return Colour{logo.red, logo.green, logo.blue};
                },
                [&logo](Colour c) { logo.red = c.red, logo.green = c.green, logo.blue = c.blue; });
        case LayerMirror:
            return PickMirroring(logo);
        case LayerContent:
            if (KindOf(logo) == LogoLayer::Text)
                return AskForText(
                    {.title = Text(textFirstShape + 1), .text = logo.GetText(), .maxLength = 8},
                    [&logo](const std::string& entered) { logo.SetText(entered); },
                    GetScreenInputOwner(*this));
            return Open(std::make_shared<PicturePanel>(*this, Text(textFirstShape + 6), logo));
        default:
            return EditValues(Text(textColour + TextId(row) - LayerColour), logo, row);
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
    const auto pair = [&](auto& first, auto& second, int least, int most, int up)
    {
        axes = {{Getting(first), Setting(first), least, most},
                {Getting(second), Setting(second), least, most}};
        axes[1].up = up;
        readout = [&first, &second, most, up]
        {
            const auto share = [most](int value) { return float(value) / float(most); };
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
        readout = [&logo] { return FormatText("%.0f", float(logo.rotation) * 1.40625f); };
    }
    Open(std::make_shared<ValuePanel>(*this, std::move(title), std::move(axes), std::move(readout)));
}
