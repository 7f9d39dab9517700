#include "frontend/Splash.h"

#include "core/Cheats.h"
#include "core/Format.h"
#include "core/GameState.h"
#include "core/Heap.h"
#include "core/Texts.h"
#include "core/TweakVariables.h"
#include "files/Archives.h"
#include "files/DataFiles.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "input/PlayerInput.h"
#include "render/Device.h"
#include "render/Transforms.h"
#include "render/VideoPlayer.h"
#include "sound/Sound.h"
#include "ui/Sprites.h"
#include "ui/Text.h"

#include <algorithm>
#include <array>
#include <iterator>

static BoolTweakVariable american{"us", false};
static BoolTweakVariable pressStart{"overlays/press_start", true};

struct TitleCard
{
    const char* file;
    const char* americanFile;
    int steps; ///< until it fades out
    bool skippable;
};
static constexpr TitleCard cards[] = {
    {"title/legals_europe.title", "title/legals_us.title", 180, false},
    {"title/brq.title", "title/brq.title", 180, true},
    {"title/fennic.title", "title/fennic.title", 180, true},
    {"title/tarvex3logo.title", "title/tarvex3logo.title", 600, true},
};
constexpr size_t lastCard = std::size(cards) - 1;

constexpr int fadeInStep = 8, fadeOutStep = 4, skipStep = 24;
constexpr int darkFramesBetweenCards = 3;
constexpr int captionPeriod = 100;
constexpr TextId pressStartText = 505;

struct SplashState
{
    size_t card = 0;
    std::array<Texture*, 4> pieces{}; ///< its quarters, row by row
    int steps = 0;                    ///< of the card
    int fade = 0;                     ///< 0 to 255
    int darkFrames = 0;               ///< drawn since the card faded out
    bool skipping = false;
};
static SplashState splash;
static int captionBlink = 0;

static bool CaptionIsVisible()
{
    return captionBlink < captionPeriod / 2 && pressStart;
}

/// All that changes in the picture of a card.
struct SplashLook
{
    size_t card = splash.card;
    int fade = splash.fade;
    bool hasCaption = splash.card == lastCard && CaptionIsVisible();
    bool operator==(const SplashLook&) const = default;
};
static SplashLook drawn;

/// A card is loaded when its turn comes, while the screen is dark: the first one need not wait for the others.
static void BeginCard(size_t card)
{
    splash = {.card = card};
    const char* const file = american ? cards[card].americanFile : cards[card].file;
    for (int i = 0; i < 4; ++i)
        splash.pieces[size_t(i)] =
            OpenTextureFromFile(FormatText("(noassert)|%s%d", file, i + 1).c_str(), true);
}

/// Anybody may skip: nobody has signed in yet.
static bool SkipPressed()
{
    return std::any_of(PlayerInputs.begin(), PlayerInputs.end(),
                       [](const Input& input)
                       { return input.pressed & (ButtonSelect | ButtonStart | ButtonPause); });
}

static void UpdateSplash()
{
    const TitleCard& card = cards[splash.card];
    ++splash.steps;
    if (card.skippable && !splash.skipping && SkipPressed())
    {
        PlaySound(Sample::MenuRow);
        splash.skipping = true;
    }

    if (splash.steps <= card.steps && !splash.skipping)
        splash.fade = std::min(splash.fade + fadeInStep, 255);
    else
        splash.fade = std::max(splash.fade - (splash.skipping ? skipStep : fadeOutStep), 0);

    soundFaders.music = soundFaders.effects = splash.skipping ? float(splash.fade) / 255 : 1;
    if (!splash.skipping)
        UpdateTimedCaption();
    if (splash.fade > 0 && SplashLook() == drawn)
        DeviceFlags |= PictureUnchanged;
    if (splash.fade > 0 || splash.darkFrames <= darkFramesBetweenCards)
        return;
    if (splash.card < lastCard)
    {
        StopStream(StreamKind::Music);
        BeginCard(splash.card + 1);
    }
    else if (splash.skipping)
        EnterLoadingState(frontendMode);
    else
    {
        SetUpDemoRace(); // nobody is there
        EnterLoadingState(raceMode);
    }
}

/// Over the whole height of any screen. A narrow one cuts the sides, a very wide one keeps black sides.
static void DrawCard()
{
    constexpr float width = 16.0f / 9;              ///< in heights
    const uint8_t light = uint8_t(splash.fade / 2); // 128 shows a texture as it is
    const float aspect = PictureAspect();
    SetOrthographicProjection((width - aspect) / 2, (width + aspect) / 2, 0, 1, -1, 1);
    for (int i = 0; i < 4; ++i)
    {
        const Point2 corner{float(i % 2) * width / 2, float(i / 2) * 0.5f};
        DrawSpriteFull(splash.pieces[size_t(i)], {corner, corner + Point2{width / 2, 0.5f}},
                       {light, light, light, 255});
    }
    End2D();
}

static void DrawSplash()
{
    platform::Clear({.clearColour = true});
    if (splash.fade > 0)
        DrawCard();
    SetUiProjection();
    if (splash.card == lastCard)
        DrawTimedCaption();
    else
        captionBlink = 0;
    End2D();
    drawn = SplashLook();
    splash.darkFrames = splash.fade == 0 ? splash.darkFrames + 1 : 0;
}

void UpdateTimedCaption()
{
    captionBlink = captionBlink >= captionPeriod ? 0 : captionBlink + 1;
}

void DrawTimedCaption()
{
    if (!CaptionIsVisible())
        return;
    constexpr float size = 20;
    const char* const text = LookupText(pressStartText);
    PrintTextAt({0.497f, 0.647f}, TextStyle(size, {0, 0, 0, 255}), text, AlignCentre);
    PrintTextAt({0.5f, 0.65f}, TextStyle(size), text, AlignCentre);
}

static void EnterCards(size_t first)
{
    StopSounds(RaceSounds | MusicAndSpeech);
    ResetCheatFlags();
    CloseVideo();
    CloseArkArchive();
    PresentFrame();
    EndHeapScope(GetGlobalHeap());
    BeginHeapScope(GetGlobalHeap());
    SignOutAllProfiles();
    InitSettings(*OpenScript("tracks"));
    BeginCard(first);
    drawn.fade = -1;
    CurrentUpdate = UpdateSplash;
    CurrentDraw = DrawSplash;
    SetGameStateFlags(0);
}

void EnterSplashSequence()
{
    EnterCards(0);
}
void ReturnToTitle()
{
    EnterCards(lastCard);
}
