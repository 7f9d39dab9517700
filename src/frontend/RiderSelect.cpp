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

constexpr TextId textPlayerChoose = 825, textTurn = 827, textChoose = 828;
constexpr TextId ratingTexts[] = {1736, 1737, 1738, 1739}; ///< cornering, braking, top speed, acceleration

constexpr float panelRight = 0.44f;

static std::unique_ptr<Texture> LoadPicture(const std::string& name)
{
    const std::string path = "frontend/" + name + ".tex";
    if (!AnyFileMatches("data|" + path))
        return nullptr;
    Loader loader(path);
    return std::make_unique<Texture>(loader, false);
}

std::unique_ptr<Texture> LoadFlag(Country country)
{
    const int number = int(country);
    return number >= 0 && number < countryCount ? LoadPicture(std::string("flag_") + countryCodes[number])
                                                : nullptr;
}

RiderSelectScreen::RiderSelectScreen(PlayerProfile& player, int championship, uint32_t flags)
    : player(player),
      championship(championship),
      choices(ListSelectableRiders(player.ChoiceSource(), championship, flags))
{
    kind = PausesRace;
    title = ActivePlayers().size() < 2 ? std::string(LookupText(textChoose))
                                       : FormatText("%(%d)s", player.pad + 1, LookupText(textPlayerChoose));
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
    viewer.StartAnywhere();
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
        {'l', LookupText(textChange)}, {'n', LookupText(textTurn)}, {'B', LookupText(textBack)}};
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

Box2 DrawRiderBanner(const RiderData& rider, float left, float right)
{
    constexpr float height = 0.05f, gap = 0.012f, stripe = 0.035f;
    const auto [main, accent] = PickContrastingColours(ColoursOf(rider));
    const float top = contentBottom - gap - height, bottom = top + height;
    DrawBar({{left, top}, {right, bottom}}, main, LeftReachOut);
    DrawBar({{right - stripe, top}, {right, bottom}}, accent, LeftReachOut);
    const bool isBright = 3 * main.red + 6 * main.green + main.blue > 10 * 140;
    Print(rider.GetName(), {left + 0.03f, (top + bottom) / 2}, heading, isBright ? night : paper, Left,
          right - left - 2 * stripe - 0.03f);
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
    const float left = margin, top = topBarBottom + 0.02f, inner = left + 0.02f;
    const Box2 panel{{left, top}, {panelRight, top + 0.41f}};
    DrawPanel(panel);

    const float pictureTop = top + 0.02f, pictureSize = 0.12f;
    if (face)
        DrawSpriteFull(face.get(), {{inner, pictureTop}, {inner + pictureSize, pictureTop + pictureSize}});
    else if (flag)
        DrawSpriteFull(flag.get(),
                       {{inner, pictureTop + 0.02f}, {inner + pictureSize, pictureTop + 0.02f + 0.08f}});
    const float side = inner + pictureSize + 0.025f;
    DrawNumber(std::to_string(choice.rider->GetNumber()), {side, pictureTop + 0.005f}, 0.06f, paper);
    if (face && flag)
        DrawSpriteFull(flag.get(), {{side, pictureTop + 0.085f}, {side + 0.042f, pictureTop + 0.113f}});
    Print(CountryName(int(choice.rider->GetCountry())), {side + (face ? 0.052f : 0), pictureTop + 0.1f},
          label, quiet, Left, panelRight - side - 0.07f);

    const float room = panelRight - inner - 0.02f;
    float y = pictureTop + pictureSize + 0.035f;
    Print(choice.rider->GetName(), {inner, y}, text, paper, Left, room);
    Print(choice.rider->GetTeamName(), {inner, y += 0.028f}, label, quiet, Left, room);
    if (choice.bikeModel)
        Print(std::string(choice.bikeModel->manufacturer) + " " + std::string(choice.bikeModel->model),
              {inner, y += 0.028f}, label, paper, Left, room);
    y += 0.045f;
    if (choice.flags & RiderChoice::Locked)
    {
        const std::string lock = DescribeLock(choice);
        const TextStyle style(label, redLit);
        PrintText(lock.c_str(), style, {{inner, y - 0.015f}, {inner + room, panel.max.y}}, AlignTop);
        return;
    }
    const Experience rated = RatingsOf(choice);
    const int values[] = {rated.cornering, rated.braking, rated.topSpeed, rated.acceleration};
    for (int i = 0; i < 4; ++i, y += 0.03f)
        DrawRating({inner, y}, room, LookupText(ratingTexts[i]), values[i]);
}

void RiderSelectScreen::DrawContent(bool /*hasFocus*/)
{
    const RiderChoice* const choice = Selected();
    if (!choice)
        return;
    const Box2 stage{{panelRight + 0.01f, topBarBottom + 0.01f}, {ScreenRight(), contentBottom - 0.005f}};
    viewer.Draw(stage, spin.angle, spin.zoom);
    const Box2 banner = DrawRiderBanner(*choice->rider, stage.min.x + 0.03f, 1 - margin - 0.02f);
    DrawDetails(*choice);
    const float middle = (banner.min.y + banner.max.y) / 2;
    if (selection > 0)
        DrawScrollArrow({banner.min.x - 0.026f, middle}, {-1, 0}); // the bar leans out
    if (selection + 1 < int(choices.size()))
        DrawScrollArrow({banner.max.x + 0.012f, middle}, {1, 0});
}
