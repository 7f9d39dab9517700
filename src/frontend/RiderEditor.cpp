#include "frontend/RiderEditor.h"

#include "core/Format.h"
#include "core/Texts.h"
#include "frontend/RiderEditorPanels.h"
#include "frontend/RiderSelect.h"
#include "gamedata/Liveries.h"
#include "gamedata/PlayerProfile.h"
#include "input/PlayerInput.h"
#include "sound/Sound.h"
#include "ui/MenuValues.h"
#include "ui/TextPages.h"

#include <algorithm>
#include <cmath>

using namespace look;

static FloatTweakVariable menuSize{"frontend/create_rider_screen/main_menu_font_size", 15, 10, 25};
static FloatTweakVariable identityTop{"frontend/create_rider_screen/info_box_top", 0.5268f, 0, 0.75f};
static FloatTweakVariable helmetsY{"frontend/create_rider_screen/helmet/helmet_y", 0.175f, 0, 0.75f};
static FloatTweakVariable numbersY{"frontend/create_rider_screen/number/number_y", 0.175f, 0, 0.75f};
static PictureStrip flagStrip{
    {"frontend/create_rider_screen/nationality/flag_x", 0.0528f, 0, 1},
    {"frontend/create_rider_screen/nationality/flag_y", 0.1636f, 0, 0.75f},
    {"frontend/create_rider_screen/nationality/flag_size", 0.0681f, 0, 0.1f},
    {"frontend/create_rider_screen/nationality/flag_grow", 0.0558f, 0, 0.1f},
    {"frontend/create_rider_screen/nationality/flag_spacing", 0.02f, 0, 0.1f},
};

constexpr float sheetSize = 0.28f; ///< of logos

static std::string Numbered(TextId id, int number)
{
    return FormatText("%(%d)s", number, LookupText(id));
}
static std::string Labelled(TextId id, const std::string& value)
{
    return LabelValue(LookupText(id), value);
}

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
    // At first the rider has the player's name, and so has the team.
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
    viewer.ShowCustomRider(rider, livery);
    viewer.StartAtRandomFrame();
    size = menuSize;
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
        add(LookupText(textAccept), {});
    const auto helmets = Helmets();
    const size_t helmet = Look().helmet;
    add(Labelled(textHelmet, helmet < helmets.size() ? helmets[helmet]->name.Text() : ""),
        [this] { ChooseHelmet(); });
    add(LookupText(textBike), [this] { EditPaint(true); });
    add(LookupText(textLeathers), [this] { EditPaint(false); });
    add(LookupText(textOwnLogo),
        [this] { EditLogos(LookupText(textOwnLogo), &RiderAppearance::riderEmblem); });
    add(Numbered(textLookNumber, player.record.appearance + 1), [this] { ChooseLook(); });
    add(Labelled(textTeam, rider.GetTeamName()), [this] { EnterTeam(); });
    add(Labelled(textNumber, FormatText("%02d", rider.GetNumber())), [this] { ChooseNumber(); });
    add(Labelled(textCountry, CountryName(int(rider.GetCountry()))), [this] { ChooseCountry(); });
}

void RiderEditor::Enter()
{
    viewer.StartAtRandomFrame();
}

/// Also called when a session ends or starts a race.
void RiderEditor::LeaveStarted()
{
    if (!creating)
        Store();
}

void RiderEditor::Update()
{
    FillRows();
    MenuScreen::Update();
    viewer.Update();
    spin.fadingIn = shownBank;
    // Beside a window, too. But while the stick moves a logo, the rider turns only by itself.
    constexpr int nobody = InputCount;
    const bool movesLogo = dynamic_cast<const ValuePanel*>(CurrentScreen(PopupLayer));
    ApplyViewerStickInput(spin, movesLogo ? nobody : GetScreenInputOwner(*this), true);
    UpdateViewerSpin(spin);
}

int RiderEditor::HandleInput(uint32_t buttons)
{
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

/// Who the rider is, below the menu.
void RiderEditor::DrawIdentity() const
{
    const Box2 box{{PanelWindow().min.x, identityTop}, {PanelWindow().max.x, contentBottom - 0.012f}};
    DrawPanel(box);
    constexpr float digits = 0.06f;
    const float middle = (box.min.y + box.max.y) / 2, left = box.min.x + 0.02f;
    const float x =
        left + 0.02f +
        DrawNumber(FormatText("%02d", rider.GetNumber()), {left, middle - digits / 2}, digits, paper);
    const float room = box.max.x - 0.02f - x;
    Print(Labelled(textTeam, rider.GetTeamName()), {x, middle - 0.016f}, text, paper, Left, room);
    Print(CountryName(int(rider.GetCountry())), {x, middle + 0.016f}, label, quiet, Left, room);
}

void RiderEditor::DrawContent(bool hasFocus)
{
    constexpr float gap = 0.015f;
    const float panelRight = PanelWindow().max.x;
    const Point2 sheet{panelRight + gap, (topBarBottom + contentBottom - sheetSize) / 2};
    const float left = panelRight + spin.fade * (sheetSize + gap);
    viewer.ShowCustomRider(rider, livery);
    viewer.Draw(RiderStage(left, ScreenRight()), spin.angle, spin.zoom);
    if (shownBank && spin.fade > 0.05f)
        DrawLogoSheet(sheet, std::sqrt(spin.fade));
    else
        DrawRiderBanner(rider, panelRight + 0.05f, 1 - margin);
    if (!hasFocus)
        return;
    DrawItemsTo(panelRight, identityTop);
    DrawIdentity();
}

std::vector<Hint> RiderEditor::Hints() const
{
    std::vector<Hint> hints = MenuScreen::Hints();
    hints.push_back({'n', LookupText(textTurnRider)});
    return hints;
}

// What the rows do

void RiderEditor::ChooseHelmet()
{
    std::vector<MenuItem> rows;
    for (const HelmetData* const helmet : Helmets())
        rows.push_back({.text = helmet->name.Text()});
    PickOne(LookupText(textHelmet), std::move(rows), int(Look().helmet),
            [this](int row) { Look().helmet = uint32_t(row); })
        .choicesY = helmetsY;
}

void RiderEditor::ChooseNumber()
{
    std::vector<int> free;
    std::vector<MenuItem> rows;
    for (int number = 1; number < 100; ++number)
        if (!IsRaceNumberUsed(number))
        {
            free.push_back(number);
            rows.push_back({.text = FormatText("%02d", number)});
        }
    const int before = rider.GetNumber();
    const auto found = std::find(free.begin(), free.end(), before);
    const int start = found == free.end() ? 0 : int(found - free.begin());
    PickOne(
        LookupText(textNumber), std::move(rows), start,
        [this, free, start, before](int row) { rider.SetNumber(row == start ? before : free[size_t(row)]); },
        [this, free](int row) { rider.SetNumber(free[size_t(row)]); })
        .choicesY = numbersY;
}

void RiderEditor::ChooseCountry()
{
    for (int country = int(flags.size()); country < countryCount; ++country)
        flags.push_back(LoadFlag(Country(country)));
    std::vector<MenuItem> rows;
    for (int country = 0; country < countryCount; ++country)
        rows.push_back({.text = CountryName(country), .picture = flags[size_t(country)].get()});
    PickOne(LookupText(textCountry), std::move(rows), int(rider.GetCountry()), {},
            [this](int row) { rider.SetCountry(Country(row)); })
        .pictures = &flagStrip;
}

/// Saves the current look in its slot, and takes the other one out of its own.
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
    std::vector<MenuItem> rows;
    for (size_t i = 0; i < player.record.appearances.size(); ++i)
        rows.push_back({.text = Numbered(textLookNumber, int(i) + 1)});
    PickOne(LookupText(textYourRider), std::move(rows), player.record.appearance,
            [this](int row) { SwitchLook(row); });
}

void RiderEditor::EnterTeam()
{
    AskForText(
        std::make_shared<TextPanel>(TextPanel::Options{
            .title = LookupText(textTeam), .text = rider.GetTeamName(), .maxLength = 119, .maxWidth = 0.34f}),
        [this](const std::string& name) { rider.SetTeamName(name); }, GetScreenInputOwner(*this));
}

// Paint

static std::vector<MenuItem> ListDesigns(bool ofBike)
{
    std::vector<MenuItem> rows;
    if (ofBike)
        for (int i = 1; i <= 9; ++i)
            rows.push_back({.text = std::string(LookupText(textDesign)) + " " + std::to_string(i)});
    else
        for (const RiderLiveryData* const style : RiderLiveries())
            rows.push_back({.text = style->name.Text()});
    return rows;
}

void RiderEditor::EditPaint(bool ofBike)
{
    const auto colours = [this, ofBike]() -> std::array<Colour, 3>&
    { return ofBike ? Look().bikeColours : Look().riderColours; };
    const auto design = [this, ofBike]() -> uint32_t&
    { return ofBike ? Look().bikeStyle : Look().riderStyle; };
    auto panel = std::make_shared<ListPanel>(LookupText(ofBike ? textBike : textLeathers));

    // Logos first: one bank on the bike, two on the leathers.
    const int banks = ofBike ? 1 : 2;
    panel->items = [=, this]
    {
        const auto styles = RiderLiveries();
        const size_t style = Look().riderStyle;
        const bool takesColours = style < styles.size() && styles[style]->customizable;
        std::vector<MenuItem> rows;
        if (ofBike)
            rows.push_back({.text = LookupText(textLogos)});
        else
            rows.insert(rows.end(),
                        {{.text = LookupText(textChestLogos)}, {.text = LookupText(textBackLogos)}});
        const std::vector<MenuItem> designs = ListDesigns(ofBike);
        const std::string worn = design() < designs.size() ? designs[design()].text : LookupText(textDesign);
        rows.push_back({.text = ofBike ? worn : Labelled(textDesign, worn)});
        for (int i = 1; i <= 3; ++i)
            if (const std::string name = Numbered(textColourNumber, i); ofBike || takesColours)
                rows.push_back(ColourRow(name, colours()[size_t(i) - 1]));
            else
                rows.push_back({.text = name, .disabled = true});
        rows.push_back({.text = LookupText(textRandomColours), .disabled = !ofBike && !takesColours});
        rows.push_back(
            {.text = LookupText(ofBike ? textLeathersToMatch : textBikeToMatch), .disabled = !takesColours});
        return rows;
    };
    panel->chosen = [=, this](int row)
    {
        if (row < banks)
            return EditLogos(LookupText(ofBike     ? textLogos
                                        : row == 0 ? textChestLogos
                                                   : textBackLogos),
                             ofBike     ? &RiderAppearance::bikeLogos
                             : row == 0 ? &RiderAppearance::riderFrontLogos
                                        : &RiderAppearance::riderBackLogos);
        const int what = row - banks; // design, three colours, random, copy
        if (what == 0)
        {
            PickOne(LookupText(textDesign), ListDesigns(ofBike), int(design()),
                    [=](int style) { design() = uint32_t(style); });
            return;
        }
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
