// Watching: a replay with its controls, or the riders who are still on the road.

#include "core/Format.h"
#include "core/GameState.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/ReplayFiles.h"
#include "hud/Hud.h"
#include "hud/HudTexts.h"
#include "hud/RiderTable.h"
#include "race/Race.h"
#include "sound/Sound.h"
#include "ui/MenuScreen.h"
#include "ui/TextPages.h"
#include "ui/TimeFormats.h"
#include "ui/UiTexts.h"
#include "view/cameras/Camera.h"

#include <algorithm>
#include <utility>

using namespace look;

/// In the order in which up and down go through them.
static constexpr int watchingCameras[] = {
    CameraTolm,     CameraTrackside, CameraHelicopter, CameraChaseNear, CameraChase,    CameraChaseFar,
    CameraCockpit,  CameraLeaned,    CameraFrontWheel, CameraRearWheel, CameraMounted1, CameraMounted2,
    CameraMounted3, CameraMounted4,  CameraMounted5,   CameraMounted6,  CameraCrash};
constexpr int cameraCount = int(std::size(watchingCameras));

struct Control
{
    ReplayRequest request;
    Sign sign;
    TextId text;
};
static constexpr Control controls[] = {{ReplayRequest::Rewind, SignStart, textToStart},
                                       {ReplayRequest::Back, SignBack, textRewind},
                                       {ReplayRequest::SlowMotion, SignSlow, textSlowMotion},
                                       {ReplayRequest::Play, SignPlay, textPlay},
                                       {ReplayRequest::Step, SignStep, textStep},
                                       {ReplayRequest::Fast, SignFast, textFast},
                                       {ReplayRequest::Forward, SignOn, textSkip},
                                       {ReplayRequest::End, SignEnd, textToEnd}};
constexpr int controlCount = int(std::size(controls)), playControl = 3;

/// How far a replay is, from 0 to 1.
static float ReplayProgressFraction()
{
    const auto [start, end] = race->replay.Clocks();
    return end <= start ? 0 : std::clamp(float(race->clock - start) / float(end - start), 0.0f, 1.0f);
}

class ReplayPanelScreen : public Screen
{
public:
    /// Without a recording only rider and camera can be chosen.
    explicit ReplayPanelScreen(bool hasRecording) : hasRecording(hasRecording)
    {
        fadeIn = fadeOut = FadeSteps(8);
    }

    void Enter() override
    {
        firstCameraAlone = true;
        SetCamera(0);
    }

    void Update() override
    {
        ++idleSteps;
        if (hasRecording && race->replay.hasEnded) // what now?
            idleSteps = 0;
    }

    int HandleInput(uint32_t buttons) override
    {
        if (!buttons)
            return Nothing;
        const bool wasHidden = std::exchange(idleSteps, 0) > hiddenAfter;
        if (buttons & ButtonBack)
            return Back;
        if (wasHidden && !(buttons & (ButtonUp | ButtonDown | ButtonExtra)))
            return Nothing; // the first press only shows what the buttons do
        if (buttons & (ButtonUp | ButtonDown))
            SetCamera(camera + (buttons & ButtonDown ? 1 : -1));
        if (buttons & ButtonExtra)
            WatchNextRider();
        if (hasRecording && buttons & (ButtonLeft | ButtonRight))
            Choose(std::clamp(chosen + (buttons & ButtonRight ? 1 : -1), 0, controlCount - 1));
        if (hasRecording && buttons & ButtonSelect)
            race->replay.Ask(chosen == playControl && IsPlaying() ? ReplayRequest::Pause
                                                                  : controls[chosen].request);
        return Nothing;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        // It disappears when nobody uses it: players are here to see the race.
        const float shown = std::clamp(1 - float(idleSteps - hiddenAfter) / 12, 0.0f, 1.0f);
        if (shown == 0)
            return;
        UiAlpha *= shown;
        const Box2 whole = WholePicture();
        const float top = hasRecording ? 0.585f : 0.655f;
        DrawShade({{whole.min.x, top - 0.10f}, {whole.max.x, top}}, Faded(night, 0), Faded(night, 0.75f));
        DrawRectangle({{whole.min.x, top}, whole.max}, Faded(night, 0.75f));
        DrawRider(top);
        DrawCamera(top);
        if (hasRecording)
        {
            DrawProgress(top + 0.040f);
            DrawControls(top + 0.082f);
        }
        if (hasFocus)
            DrawHintsIn(margin, 1 - margin, 0.718f, Hints());
    }

private:
    static constexpr int hiddenAfter = 180;

    static bool IsPlaying() { return race->replay.pace != ReplayRequest::Pause; }

    void Choose(int control)
    {
        if (control != chosen)
            PlaySound(Sample::MenuChoice);
        chosen = control;
    }

    void SetCamera(int next)
    {
        camera = (next + cameraCount) % cameraCount;
        if (cameras.empty())
            return;
        cameras[0].requestedMode = watchingCameras[camera];
        cameras[0].resumeMode = -1; // the one that the pit lane interrupted doesn't come back
    }

    /// The one behind the rider who is shown now, and after the last one the leader again.
    static void WatchNextRider()
    {
        const auto& order = race->order;
        if (cameras.empty() || order.empty())
            return;
        auto next = std::find(order.begin(), order.end(), cameras[0].target);
        for (size_t tries = 0; tries <= order.size(); ++tries)
        {
            next = next == order.end() || next + 1 == order.end() ? order.begin() : next + 1;
            if (!(*next)->absent)
                break;
        }
        cameras[0].pendingTarget = *next;
        PlaySound(Sample::MenuRow);
    }

    static void DrawRider(float top)
    {
        const RaceBike* const bike = cameras.empty() ? nullptr : cameras[0].target;
        if (!bike)
            return;
        Print(bike->data.fullName.Text(), {margin, top - 0.012f}, text, paper, Left, 0.5f);
        const int places = CountPlaces(*race);
        const std::string place =
            places < 2 || !HasPlace(*bike) ? "" : FormatText("%d/%d   ", PlaceInRace(*bike) + 1, places);
        Print(place + DescribeLap(*bike), {margin, top + 0.016f}, label, steel);
    }

    void DrawCamera(float top) const
    {
        const std::string number = std::to_string(camera + 1);
        DrawSign(SignCamera, {1 - margin - Width(number, text) - 0.022f, top - 0.012f}, 0.026f, paper);
        Print(number, {1 - margin, top - 0.012f}, text, paper, Right);
    }

    static void DrawProgress(float y)
    {
        const float now = margin + (1 - 2 * margin) * ReplayProgressFraction();
        DrawRectangle({{margin, y - 0.003f}, {1 - margin, y + 0.003f}}, Faded(steel, 0.4f));
        DrawRectangle({{margin, y - 0.003f}, {now, y + 0.003f}}, paper);
        DrawLeaningBar({{now - 0.004f, y - 0.011f}, {now + 0.004f, y + 0.011f}}, paper, digitSlope);
        Print(Running(FormatTimeFormat(std::max(race->clock, 0), 2)), {1 - margin, y - 0.024f}, label, steel,
              Right);
    }
    void DrawControls(float y) const
    {
        constexpr float pitch = 0.062f;
        for (int i = 0; i < controlCount; ++i)
        {
            const Point2 at{0.5f + (float(i) - float(controlCount - 1) / 2) * pitch, y};
            const bool isChosen = i == chosen;
            if (isChosen)
                DrawBar({{at.x - 0.028f, at.y - 0.020f}, {at.x + 0.028f, at.y + 0.020f}}, red,
                        LeftStraddle | RightStraddle);
            const Sign sign = i == playControl && IsPlaying() ? SignPause : controls[i].sign;
            DrawSign(sign, at, isChosen ? 0.030f : 0.025f, isChosen ? paper : quiet);
        }
    }

    std::vector<Hint> Hints() const
    {
        std::vector<Hint> hints = {{'u', LookupText(textCamera)}};
        if (hasRecording)
            hints.push_back({'l', LookupText(textMove)});
        hints.push_back({'B', LookupText(textBack)});
        if (hasRecording)
            hints.push_back(
                {'A', LookupText(chosen == playControl && IsPlaying() ? textPause : controls[chosen].text)});
        hints.push_back({'Y', LookupText(textRider)});
        return hints;
    }

    const bool hasRecording;
    int camera = 0, chosen = playControl, idleSteps = 0;
};

/// Each player sees the race again as before.
static void RestoreCameras(const std::vector<RaceBike*>& targets)
{
    firstCameraAlone = false;
    for (size_t i = 0; i < cameras.size(); ++i)
    {
        cameras[i].target = cameras[i].pendingTarget = targets[i];
        cameras[i].RestoreMode();
    }
}

static std::vector<RaceBike*> WatchedBikes()
{
    std::vector<RaceBike*> targets;
    for (const Camera& camera : cameras)
        targets.push_back(camera.target);
    return targets;
}

void ShowReplayPanel()
{
    const auto left = [targets = WatchedBikes()]
    {
        RestoreCameras(targets);
        GoBack();
    };
    // A replay out of a file is already playing: there is no race to go back to.
    if (!race->replay.isPlaying && !race->replay.Watch(*race, left))
    {
        PlaySound(Sample::Refused);
        return;
    }
    // The results may have been shown over somebody else's ride.
    if (RaceBike* const own = race->FindPlayer(0); own && !cameras.empty())
        cameras[0].pendingTarget = own;
    race->replay.Ask(ReplayRequest::Play);
    GoToScreen(std::make_shared<ReplayPanelScreen>(true),
               [](int)
               {
                   if (!raceSetup.isReplay)
                       return race->replay.Ask(ReplayRequest::Leave);
                   race->End();
                   CloseLayer(PageLayer); // the picture fades with it
               });
}

void ShowSpectatePanel(std::function<void()> left)
{
    GoToScreen(std::make_shared<ReplayPanelScreen>(false),
               [targets = WatchedBikes(), left = std::move(left)](int)
               {
                   if (left)
                       return left();
                   RestoreCameras(targets);
                   GoBack();
               });
}

bool IsSpectatePanelShown()
{
    return !race->replay.isPlaying &&
           dynamic_cast<const ReplayPanelScreen*>(CurrentScreen(PageLayer)) != nullptr;
}

// Keeping one

static void SaveAs(const std::string& name)
{
    const bool isSaved = SaveReplay(name, recordedRace);
    ShowAlert(isSaved ? FormatText("%(%s)s", name, LookupText(textReplaySaved))
                      : LookupText(textReplayNotSaved));
}

void AskForReplayName()
{
    const std::string proposed = race->track.data.name.Text();
    AskForText({.title = LookupText(textSaveReplay), .text = proposed, .maxLength = 40},
               [](const std::string& name)
               {
                   if (!IsReplayName(name))
                       PlaySound(Sample::Refused);
                   else if (!ReplayExists(name))
                       SaveAs(name);
                   else
                       ShowAlert(LookupText(textReplaceReplay),
                                 {LookupText(textCancel), LookupText(textReplace)},
                                 [name](int button)
                                 {
                                     if (button == 1)
                                         SaveAs(name);
                                 },
                                 {.mayGoBack = true});
               });
}
