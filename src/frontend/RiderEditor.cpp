#include "frontend/RiderEditor.h"

#include "core/Format.h"
#include "core/Texts.h"
#include "frontend/RiderEditorPanels.h"
#include "frontend/RiderSelect.h"
#include "gamedata/Liveries.h"
#include "gamedata/PlayerProfile.h"
#include "sound/Sound.h"
#include "ui/MenuValues.h"
#include "ui/TextPages.h"

#include <algorithm>
#include <cmath>

using namespace look;

constexpr float sheetSize = 0.3f; ///< of logos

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
    PickOne(LookupText(textHelmet), std::move(names), int(Look().helmet),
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
        LookupText(textNumber), std::move(names), start,
        [this, free, start, before](int row) { rider.SetNumber(row == start ? before : free[size_t(row)]); },
        [this, free](int row) { rider.SetNumber(free[size_t(row)]); });
}

void RiderEditor::ChooseCountry()
{
    auto panel = std::make_shared<ListPanel>(*this, LookupText(textCountry), int(rider.GetCountry()));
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
    PickOne(LookupText(textYourRider), std::move(names), player.record.appearance,
            [this](int row) { SwitchLook(row); });
}

void RiderEditor::EnterTeam()
{
    AskForText(
        {.title = LookupText(textTeam), .text = rider.GetTeamName(), .maxLength = 119, .maxWidth = 0.34f},
        [this](const std::string& name) { rider.SetTeamName(name); }, GetScreenInputOwner(*this));
}

// Paint

static std::vector<std::string> DesignNames(bool ofBike)
{
    std::vector<std::string> names;
    if (ofBike)
        for (int i = 1; i <= 9; ++i)
            names.push_back(std::string(LookupText(textDesign)) + " " + std::to_string(i));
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
    auto panel = std::make_shared<ListPanel>(*this, LookupText(ofBike ? textBike : textLeathers));

    // Logos first: one bank on the bike, two on the leathers.
    const int banks = ofBike ? 1 : 2;
    panel->items = [this, ofBike, design]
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
        const std::vector<std::string> names = DesignNames(ofBike);
        rows.push_back({.text = design() < names.size() ? names[design()] : LookupText(textDesign)});
        for (int i = 1; i <= 3; ++i)
            rows.push_back({.text = Numbered(textColourNumber, i), .disabled = !ofBike && !takesColours});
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
            return PickOne(LookupText(textDesign), DesignNames(ofBike), int(design()),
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
