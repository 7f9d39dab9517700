#include "frontend/Videos.h"

#include "core/Cheats.h"
#include "core/Format.h"
#include "frontend/Backdrop.h"
#include "frontend/FrontendTexts.h"
#include "gamedata/Profiles.h"
#include "gamedata/UnlockableGoals.h"
#include "input/Input.h"
#include "render/PostEffects.h"
#include "render/VideoPlayer.h"
#include "sound/Streams.h"
#include "ui/MenuScreen.h"
#include "ui/MenuValues.h"

#include <algorithm>

using namespace look;

// Videos

/// One video over everything, until it ends or somebody has seen enough.
class FullScreenVideoScreen : public Screen
{
public:
    explicit FullScreenVideoScreen(int number) : number(number) { fadeIn = fadeOut = FadeSteps(20); }

    void Enter() override
    {
        StopStream(StreamKind::Music);
        OpenVideo(FormatText("video|unlocked%02d.vid", number), false);
    }
    void Removed() override
    {
        OpenBackgroundVideo();
        StartMenuMusic();
    }
    int HandleInput(uint32_t buttons) override
    {
        const bool isOver = !IsVideoOpen() || UpdateVideoTimeOffset() <= 0;
        return isOver || buttons & (ButtonSelect | ButtonBack) ? int(Back) : int(Nothing);
    }
    void Draw(float /*progress*/, bool /*hasFocus*/) override
    {
        DrawRectangle(WholeScreen(), {0, 0, 0});
        End2D();
        DrawVideoFrame({{0, 0, 0}, {1, 0, 0}, {1, ScreenBottom, 0}, {0, ScreenBottom, 0}}, 0xFF808080);
    }

private:
    const int number;
};

class VideosScreen : public MenuScreen
{
public:
    VideosScreen() : MenuScreen(LookupText(textVideos), {})
    {
        const std::vector<PlayerProfile*> players = ActivePlayers();
        for (const UnlockableGoalData& goal : unlockableGoals)
            if (goal.GetVideo() >= 0)
            {
                const bool isOpen =
                    std::any_of(players.begin(), players.end(),
                                [&](const PlayerProfile* player) { return goal.IsMet(*player); });
                goals.push_back(&goal);
                items.push_back({.text = goal.DescribeShort(), .locked = !isOpen});
            }
        items.push_back({.disabled = true, .draw = [](const Box2&, float) {}});
    }

    int HandleInput(uint32_t buttons) override
    {
        const int row = MenuScreen::HandleInput(buttons);
        if (row < 0 || size_t(row) >= goals.size())
            return row < 0 ? row : int(Nothing);
        const UnlockableGoalData& goal = *goals[size_t(row)];
        if (IsVideoAvailable(goal.GetVideo()))
            GoToScreen(std::make_shared<FullScreenVideoScreen>(goal.GetVideo()));
        else
            ShowAlert(goal.Describe(true));
        return Nothing;
    }

private:
    std::vector<const UnlockableGoalData*> goals; ///< of the rows
};

void ShowVideos()
{
    GoToScreen(std::make_shared<VideosScreen>());
}

// Picture effects

struct PictureCheatRow
{
    Cheat cheat;
    TextId name;
};
static constexpr PictureCheatRow pictureCheats[] = {
    {Cheat::None, textOff}, {Cheat::Toon, 955},   {Cheat::Wireframe, textWireframe}, {Cheat::GrowColour, 26},
    {Cheat::Sketch, 954},   {Cheat::Emboss, 950}, {Cheat::KillColour, 27},           {Cheat::PopVideo, 953},
    {Cheat::Mosaic, 28},    {Cheat::Edged, 949},  {Cheat::Kaleidoscope, 29}};

class UnlockableScreen : public MenuScreen
{
public:
    explicit UnlockableScreen(PictureCheatChoice& choice)
        : MenuScreen(LookupText(textPictureEffects), {}), choice(choice)
    {
        const auto found =
            std::find_if(std::begin(pictureCheats), std::end(pictureCheats),
                         [&](const PictureCheatRow& row) { return int(row.cheat) == choice.cheat; });
        effect = found == std::end(pictureCheats) ? 0 : int(found - std::begin(pictureCheats));
        mirrored = choice.mirrorsTrack;
        reversed = choice.reversesTrack;
        effectValue.changed = [this](int tried) { shown = tried; };
        items = {{.value = &effectValue}, {.value = &mirroredValue}, {.value = &reversedValue}};
    }

    /// The page wears the effect that is chosen, or just tried in its popup.
    void Update() override
    {
        if (!CurrentScreen(PopupLayer))
            shown = effect;
        ResetCheatFlags();
        if (IsScreenShown(*this))
            renderCheats[pictureCheats[shown].cheat].SetValidated(true);
        MenuScreen::Update();
    }
    void LeaveStarted() override { ResetCheatFlags(); }

    int HandleInput(uint32_t buttons) override
    {
        const int result = MenuScreen::HandleInput(buttons);
        if (result == Back)
        {
            choice.cheat = uint16_t(pictureCheats[effect].cheat);
            choice.mirrorsTrack = mirrored;
            choice.reversesTrack = reversed;
        }
        return result;
    }

    /// Where an effect makes letters hard to read, it stays behind them.
    void Draw(float progress, bool hasFocus) override
    {
        const Cheat cheat = pictureCheats[shown].cheat;
        if (cheat == Cheat::Mosaic || cheat == Cheat::Kaleidoscope || cheat == Cheat::GrowColour ||
            cheat == Cheat::Toon)
        {
            End2D();
            RenderPostEffects();
            SetUiProjection();
        }
        MenuScreen::Draw(progress, hasFocus);
    }

private:
    static std::vector<EnumChoice> ListEffects()
    {
        std::vector<EnumChoice> names;
        for (const PictureCheatRow& row : pictureCheats)
            names.emplace_back(LookupText(row.name));
        return names;
    }

    PictureCheatChoice& choice;
    int effect = 0, shown = 0;
    bool mirrored = false, reversed = false;
    EnumValue effectValue{LookupText(textPictureEffect), effect, ListEffects()};
    EnumValue mirroredValue{
        LookupText(textMirroredTrack), mirrored, {LookupText(textOff), LookupText(textOn)}};
    EnumValue reversedValue{
        LookupText(textReverseTrack), reversed, {LookupText(textOff), LookupText(textOn)}};
};

void ShowPictureCheats(PictureCheatChoice& choice)
{
    GoToScreen(std::make_shared<UnlockableScreen>(choice));
}
