#include "frontend/RiderSelect.h"

#include "core/Format.h"
#include "core/Texts.h"
#include "files/Channels.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/Teams.h"
#include "gamedata/UnlockableGoals.h"
#include "input/Input.h"
#include "sound/Sound.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <numbers>

using namespace look;

constexpr TextId textPlayerChoose = 825, textTurn = 827, textChoose = 828, textOtherRider = 830;
constexpr TextId ratingTexts[] = {1736, 1737, 1738, 1739}; ///< cornering, braking, top speed, acceleration

/// The panel that says who the rider is. Places count from its corner.
static struct
{
    FloatTweakVariable y{"frontend/rider_select/rider_info_box_y", 0.0099f, 0, 0.75f}; ///< below the title
    FloatTweakVariable width{"frontend/rider_select/rider_info_width", 0.4048f, 0, 1};
    FloatTweakVariable height{"frontend/rider_select/rider_info_height", 0.3976f, 0, 0.75f};
    FloatTweakVariable moreHeight{"frontend/rider_select/rider_info_extra_height", 0.0231f, 0, 0.75f};
    FloatTweakVariable faceX{"frontend/rider_select/face_x", 0.0447f, 0, 1};
    FloatTweakVariable faceY{"frontend/rider_select/face_y", 0.0149f, 0, 0.75f};
    FloatTweakVariable faceSize{"frontend/rider_select/face_size", 0.1f, 0, 0.75f};
    FloatTweakVariable badgeX{"frontend/rider_select/ellipse_x", 0.206f, 0, 1}; ///< the middle of the first
    FloatTweakVariable badgeY{"frontend/rider_select/ellipses_y_offset", 0.0373f, 0, 0.75f};
    FloatTweakVariable badgeSize{"frontend/rider_select/ellipse_size", 0.0383f, 0, 0.75f}; ///< half the flag
    FloatTweakVariable nameX{"frontend/rider_select/rider_name_x", 0.01f, 0, 1};
    FloatTweakVariable nameWidth{"frontend/rider_select/rider_name_width", 0.3799f, 0, 1};
    FloatTweakVariable textY{"frontend/rider_select/rider_info_y", 0.1289f, 0, 0.75f}; ///< below the pictures
    FloatTweakVariable nameY{"frontend/rider_select/text_y_offset", -0.0088f, -0.75f, 0.75f};
    FloatTweakVariable ratingsX{"frontend/rider_select/exp_x", 0.01f, 0, 1};
    FloatTweakVariable ratingsY{"frontend/rider_select/exp_y", 0.1363f, 0, 0.75f}; ///< below that
    FloatTweakVariable lockSize{"frontend/rider_select/locked/locked_text_title_size", 21, 10, 40};
} panel;

/// The bar with the rider's name. `y` is how far its middle is above the end of the page.
static struct
{
    FloatTweakVariable y{"frontend/rider_select/custom_logo/bar_y", 0.057f, 0, 0.75f};
    FloatTweakVariable height{"frontend/rider_select/custom_logo/bar_height", 0.0726f, 0, 0.75f};
    FloatTweakVariable size{"frontend/rider_select/custom_logo/font_size", 39.38f, 10, 100};
    FloatTweakVariable width{"frontend/rider_select/custom_logo/font_width", 0.7179f, 0, 1};
    FloatTweakVariable slant{"frontend/rider_select/custom_logo/font_skew", 0.4322f, 0, 1};
    FloatTweakVariable textX{"frontend/rider_select/custom_logo/text_x", 0, -1, 1};
    FloatTweakVariable textY{"frontend/rider_select/custom_logo/text_yoffset", 0.0029f, -0.75f, 0.75f};
} banner;

static std::unique_ptr<Texture> LoadPicture(const std::string& name)
{
    Loader loader("(noassert)|frontend/" + name + ".tex");
    return loader.IsOpen() ? std::make_unique<Texture>(loader, false) : nullptr;
}

std::unique_ptr<Texture> LoadFlag(Country country)
{
    const int number = int(country);
    return number >= 0 && number < countryCount ? LoadPicture(std::string("flag_") + countryCodes[number])
                                                : nullptr;
}

RiderSelectScreen::RiderSelectScreen(PlayerProfile& player, int championship, uint32_t flags)
    : player(player),
      choices(ListSelectableRiders(player.ChoiceSource(), championship, flags))
{
    kind = PausesRace;
    title = LookupText(textChoose);
    if (ActivePlayers().size() > 1)
    {
        title = FormatText("%(%d)s", player.pad + 1, LookupText(textPlayerChoose));
        subtitle = player.record.name;
    }
    const int last = player.FindSelectedLivery(championship, choices, true);
    selection = std::clamp(last, 0, std::max(int(choices.size()) - 1, 0));
}

const RiderChoice* RiderSelectScreen::Selected() const
{
    return size_t(selection) < choices.size() ? &choices[size_t(selection)] : nullptr;
}

/// Neighbours face slightly different ways.
void RiderSelectScreen::ShowRider()
{
    const RiderChoice* const choice = Selected();
    if (!choice)
        return;
    const float turn = std::numbers::pi_v<float> / float(choices.size()) * float(selection);
    spin = {.angle = 1.53f + turn,
            .zoom = 0.1f,
            .idleThreshold = 30,
            .idleReset = -5400,
            .rampSteps = 90,
            .autoSpin = 0.008f};
    viewer.Show(*choice);
    viewer.StartAtRandomFrame();
    const auto* const known = dynamic_cast<const BuiltInRiderData*>(choice->rider);
    face = known ? LoadPicture("portrait_" + std::string(known->riderTexture)) : nullptr;
    flag = LoadFlag(choice->rider->GetCountry());
}

void RiderSelectScreen::Enter()
{
    ShowRider();
}

void RiderSelectScreen::Update()
{
    viewer.Update();
    UpdateViewerSpin(spin);
}

int RiderSelectScreen::HandleInput(uint32_t buttons)
{
    const int step = buttons & ButtonLeft ? -1 : buttons & ButtonRight ? 1 : 0;
    const int next = std::clamp(selection + step, 0, std::max(int(choices.size()) - 1, 0));
    if (next != selection)
    {
        selection = next;
        PlaySound(Sample::MenuChoice);
        ShowRider();
    }
    const RiderChoice* const choice = Selected();
    if (buttons & ButtonSelect && choice)
    {
        if (choice->flags & RiderChoice::Locked)
            PlaySound(Sample::Refused);
        else
        {
            player.SelectBike(*choice);
            return selection;
        }
    }
    if (buttons & ButtonBack)
        return Back;
    ApplyViewerStickInput(spin, GetScreenInputOwner(*this), true);
    return Nothing;
}

std::vector<Hint> RiderSelectScreen::Hints() const
{
    std::vector<Hint> hints = {
        {'l', LookupText(textOtherRider)}, {'n', LookupText(textTurn)}, {'B', LookupText(textBack)}};
    if (const RiderChoice* const choice = Selected(); choice && !(choice->flags & RiderChoice::Locked))
        hints.push_back({'A', LookupText(textSelect)});
    return hints;
}

// The banner

static std::array<Colour, 3> ColoursOf(const RiderData& rider)
{
    if (const auto* const own = dynamic_cast<const CustomRiderData*>(&rider))
        return own->Appearance().riderColours;
    const TeamData* const team = GetTeam(int(static_cast<const BuiltInRiderData&>(rider).team));
    return team ? team->Colours() : std::array<Colour, 3>{};
}

static bool ColoursDiffer(const Colour& a, const Colour& b)
{
    return std::abs(a.red - b.red) + std::abs(a.green - b.green) + std::abs(a.blue - b.blue) > 64;
}

/// Never so dark that it is lost on the page.
static Colour ForPanel(const Colour& colour)
{
    constexpr uint8_t least = 30;
    return {std::max(colour.red, least), std::max(colour.green, least), std::max(colour.blue, least),
            colour.alpha};
}

/// Two of the rider's colours that can be told apart, else those of the pages.
static std::pair<Colour, Colour> PickContrastingColours(const std::array<Colour, 3>& colours)
{
    for (const auto& [a, b] : {std::pair(0, 1), std::pair(0, 2), std::pair(1, 2)})
        if (ColoursDiffer(colours[size_t(a)], colours[size_t(b)]))
            return {ForPanel(colours[size_t(a)]), ForPanel(colours[size_t(b)])};
    return {redDark, red};
}

Box2 RiderStage(float left, float right)
{
    return {{left, topBarBottom + 0.01f}, {right, contentBottom - banner.y / 2}};
}

Box2 DrawRiderBanner(const RiderData& rider, float left, float right)
{
    const auto [main, accent] = PickContrastingColours(ColoursOf(rider));
    const float top = contentBottom - banner.y - banner.height / 2, bottom = top + banner.height;
    const float stripe = 0.7f * banner.height;
    DrawBar({{left, top}, {right, bottom}}, main, LeftReachOut);
    DrawBar({{right - stripe, top}, {right, bottom}}, accent, LeftReachOut);
    const bool isBright = 3 * main.red + 6 * main.green + main.blue > 10 * 140;
    TextStyle style(banner.size * banner.width, isBright ? night : paper, banner.size);
    style.slant = banner.slant * banner.width;
    const Point2 at{left + 0.01f + banner.textX, top + banner.textY};
    PrintText(rider.GetName(), style, {at, {right - 2 * stripe, bottom + banner.textY}},
              AlignLeft | TextSqueeze | TextWhole);
    return {{left, top}, {right, bottom}};
}

/// What must be done to earn a rider; empty when nobody knows.
static std::string DescribeLock(const RiderChoice& choice)
{
    const bool isOwn = choice.rider->IsCustom();
    const int number = isOwn ? choice.livery : choice.rider->GetRiderKey();
    for (const UnlockableGoalData& goal : unlockableGoals)
        if (goal.reward == (isOwn ? UnlockableGoalData::Livery : UnlockableGoalData::Rider) &&
            goal.rewardParameter == number)
            return goal.Describe(true);
    return {};
}

static void DrawRating(const Point2& at, float width, const char* name, int percent)
{
    constexpr float labelWidth = 0.15f, height = 0.008f;
    Print(name, at, label, quiet, Left, labelWidth - 0.01f);
    const float left = at.x + labelWidth, length = width - labelWidth;
    const float share = float(std::clamp(percent, 0, 100)) / 100;
    DrawBar({{left, at.y - height / 2}, {left + length, at.y + height / 2}}, Faded(steel, 0.3f));
    DrawBar({{left, at.y - height / 2}, {left + length * share, at.y + height / 2}}, red);
}

Experience RiderSelectScreen::RatingsOf(const RiderChoice& choice) const
{
    if (const auto* const known = dynamic_cast<const BuiltInRiderData*>(choice.rider))
        return known->save.experience;
    const Experience& own = player.record.career.identity.experience;
    return choice.garageEntry ? ApplyUpgradesToRatings(*choice.garageEntry, own) : own;
}

void RiderSelectScreen::DrawDetails(const RiderChoice& choice) const
{
    const Point2 corner{margin, topBarBottom + panel.y};
    const Box2 box{corner, corner + Point2{panel.width, panel.height + panel.moreHeight}};
    DrawPanel(box);

    const RiderData& rider = *choice.rider;
    const Point2 row = corner + Point2{face ? 0 : 1.5f * panel.badgeSize, 0}; // no face: one picture fewer
    const Point2 faceAt = row + Point2{panel.faceX, panel.faceY};
    DrawSpriteFull((face ? face : flag).get(), {faceAt, faceAt + Point2{panel.faceSize, panel.faceSize}});
    const float half = panel.badgeSize, high = 1.5f * half;
    const Point2 badge = row + Point2{panel.badgeX, panel.badgeY + high / 2};
    DrawEllipseLabel({badge - Point2{high, high / 2}, badge + Point2{high, high / 2}},
                     std::to_string(rider.GetNumber()));
    if (const Point2 centre = badge + Point2{2.8f * half, 0}; face)
        DrawSpriteFull(flag.get(), {centre - Point2{half, half}, centre + Point2{half, half}});

    const float middle = corner.x + panel.nameX + panel.nameWidth / 2;
    float y = corner.y + panel.textY + panel.nameY + 0.025f;
    const auto line = [&](const std::string& words, float size, const Colour& colour)
    {
        Print(words, {middle, y}, size, colour, Middle, panel.nameWidth);
        y += 0.028f;
    };
    line(rider.GetName(), text, paper);
    line(CountryName(int(rider.GetCountry())), label, quiet);
    line(rider.GetTeamName(), label, quiet);
    if (choice.bikeModel)
        line(std::string(choice.bikeModel->manufacturer) + " " + std::string(choice.bikeModel->model), label,
             paper);

    const Point2 at = corner + Point2{panel.ratingsX, panel.textY + panel.ratingsY};
    const float room = panel.width - 2 * panel.ratingsX;
    if (choice.flags & RiderChoice::Locked)
    {
        PrintText(DescribeLock(choice).c_str(), TextStyle(panel.lockSize, redLit),
                  {at, {at.x + room, box.max.y}}, TextWrap | AlignCentre);
        return;
    }
    const Experience rated = RatingsOf(choice);
    const int values[] = {rated.cornering, rated.braking, rated.topSpeed, rated.acceleration};
    y = at.y + 0.02f;
    for (int i = 0; i < 4; ++i, y += 0.034f)
        DrawRating({at.x, y}, room, LookupText(ratingTexts[i]), values[i]);
}

void RiderSelectScreen::DrawContent(bool /*hasFocus*/)
{
    const RiderChoice* const choice = Selected();
    if (!choice)
        return;
    const Box2 stage = RiderStage(margin + panel.width + 0.01f, 1);
    viewer.Draw(stage, spin.angle, spin.zoom);
    const Box2 bar = DrawRiderBanner(*choice->rider, stage.min.x + 0.045f, 1 - margin - 0.02f);
    DrawDetails(*choice);
    const float middle = (bar.min.y + bar.max.y) / 2;
    if (selection > 0)
        DrawScrollArrow({bar.min.x - 0.036f, middle}, {-1, 0}); // the bar leans out
    if (selection + 1 < int(choices.size()))
        DrawScrollArrow({bar.max.x + 0.012f, middle}, {1, 0});
}
