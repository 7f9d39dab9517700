#include "frontend/MusicMode.h"

#include "core/Cheats.h"
#include "core/Format.h"
#include "core/GameState.h"
#include "core/Heap.h"
#include "core/Random.h"
#include "frontend/FrontendTexts.h"
#include "frontend/Spirals.h"
#include "gamedata/Settings.h"
#include "input/PlayerInput.h"
#include "render/TextureFiles.h"
#include "sound/Sound.h"
#include "ui/Look.h"
#include "ui/Screen.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

static BoolTweakVariable showStates{"beast/debug_show_stats", false};
static BoolTweakVariable limitCount{"beast/debug_limit_num_spirals", false};
static IntTweakVariable minCount{"beast/debug_spiral_limit", 2, 0, 10};

constexpr int maxActive = 7;

/// Lives as long as the mode.
struct MusicShow
{
    Texture* const sprite = OpenTextureFromFile("(noassert)|frontend/beast_fish.tex");
    std::array<Spiral, 10> spirals;
    SpiralClock clock;
    float caption = 1, captionFade = 0.0025f; ///< a step
    std::array<bool, InputCount> padIsLost{}; ///< and the players have been told

    void Seed()
    {
        int count = NextRandom(globalRandomState) % 5 + 1;
        if (limitCount)
            count = std::max(count, int(minCount));
        for (int i = 0; i < int(spirals.size()); ++i)
            spirals[size_t(i)] = Spiral(i < count);
    }

    /// Some come and some go, more often at some times than at others.
    void Change()
    {
        auto active = std::count_if(spirals.begin(), spirals.end(),
                                    [](const Spiral& spiral) { return spiral.state != Spiral::State::Off; });
        const int draws = int(std::sin(clock.change) * 7000 + 8000);
        for (Spiral& spiral : spirals)
        {
            const bool isDrawn = NextRandom(globalRandomState) % draws < 2;
            if (isDrawn && spiral.state == Spiral::State::Off && active < maxActive)
            {
                spiral = Spiral(true);
                ++active;
            }
            else if (isDrawn && spiral.state == Spiral::State::On && active > 1)
            {
                spiral.FadeOut();
                --active;
            }
        }
    }
};
static MusicShow* show = nullptr;

static void StartMusic()
{
    soundFaders.music = 1;
    if (settings.musicMode == SettingsRecord::GameMusic)
        StartStream(StreamKind::Music, "strange_symbol");
    else
        StartStream(settings.musicMode == SettingsRecord::OwnSoundtrack ? StreamKind::Soundtrack
                                                                        : StreamKind::AnyTrack);
}

static void Load()
{
    InitScreens(1);
    show = NewInScope<MusicShow>();
    show->Seed();
    StartMusic();
}

/// False when another mode follows.
static bool HandleButtons()
{
    const uint32_t buttons = ReadMenuInput(-1);
    if (buttons)
    {
        show->caption = 1;
        show->captionFade = 0.005f;
    }
    if (buttons & (ButtonStart | ButtonBack))
    {
        PlaySound(Sample::MenuRow);
        EnterLoadingState(frontendMode);
        return false;
    }
    if (buttons & ButtonSelect)
    {
        PlaySound(Sample::MenuRow);
        show->Seed();
    }
    if (buttons & ButtonEnd && settings.musicMode != SettingsRecord::GameMusic)
    {
        PlaySound(Sample::MenuRow);
        StartMusic();
    }
    return true;
}

static void Update()
{
    ResetCheatFlags();
    const bool isReading = CurrentScreen(PopupLayer); // and the press that closes a message does nothing else
    UpdateScreens();
    if (isReading || CurrentScreen(PopupLayer))
        return;
    for (const int pad : ActivePads)
    {
        const bool isLost = ActivePads.size() > 1 && !PlayerInputs[size_t(pad)].IsConnected();
        // Once: the others may go on, or leave.
        if (!std::exchange(show->padIsLost[size_t(pad)], isLost) && isLost)
            return ShowAlert(FormatText("%(%d)s", pad + 1, LookupText(textPadLost)));
    }
    show->clock.Step();
    if (!HandleButtons())
        return;
    for (Spiral& spiral : show->spirals)
        spiral.Step(show->clock);
    show->Change();
    show->caption = std::max(show->caption - show->captionFade, 0.0f);
}

/// The previous picture shines through, which leaves trails.
static void Draw()
{
    using namespace look;
    SetUiProjection();
    const float dark = std::clamp(std::sin(show->clock.fade) * 180 + 200, 10.0f, 255.0f);
    DrawRectangle(WholeScreen(), {0, 0, 0, uint8_t(dark)});
    for (Spiral& spiral : show->spirals)
        spiral.Draw(show->sprite);
    if (show->caption > 0)
        Print(LookupText(textMusicShowKeys), {0.5f, 0.66f}, text, Faded(paper, show->caption), Middle, 0.9f,
              true);
    for (int i = 0; showStates && i < int(show->spirals.size()); ++i)
        Print(show->spirals[size_t(i)].Describe(i), {margin, margin + float(i) * 0.022f}, label,
              show->spirals[size_t(i)].state == Spiral::State::On ? paper : steel);
    DrawScreens();
    End2D();
}

void AskForMusicMode()
{
    ShowAlert(LookupText(textMusicShowQuestion), {},
              [](int answer)
              {
                  if (answer == 0)
                      EnterLoadingState({Load, Update, Draw, InFrontend});
              },
              {.mayGoBack = true, .title = LookupText(textMusicShow)});
}
