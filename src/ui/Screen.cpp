#include "ui/Screen.h"

#include "core/GameState.h"
#include "core/Heap.h"
#include "core/TweakVariables.h"
#include "gamedata/Profiles.h"
#include "input/PlayerInput.h"
#include "sound/Sound.h"
#include "ui/Draw2D.h"
#include "ui/Look.h"
#include "ui/Sprites.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>

static FloatTweakVariable transitionSpeed{"ui/screen_transition_speed", 1.0f, 0.01f, 10.0f};

int FadeSteps(int usual)
{
    return int(transitionSpeed * float(usual));
}

/// A showing: its record, and how far it has faded in or out.
struct Showing : ScreenRecord
{
    float progress = -1;
};

struct Layer
{
    std::shared_ptr<Showing> current, outgoing;
    std::deque<ScreenRecord> history; ///< the newest first
};
static std::array<Layer, LayerCount> layers;
static size_t historyDepth = 16;
static int timesStarted = 0;

int defaultInputOwner = -1;

/// Profiles and settings are saved soon after a page has been reached.
constexpr int saveAfterSteps = 2, longAgo = 1000;
static int stepsSincePage = longAgo;

/// A button was pressed that may lead to another page, which then makes a sound.
static bool isPressPending = false;

static void ForgetScreens(void* = nullptr)
{
    for (Layer& layer : layers)
        layer = {};
    ++timesStarted;
}

void InitScreens(int depth)
{
    ForgetScreens();
    OnScopeEnd(ForgetScreens, nullptr); // pages know what belongs to their mode
    historyDepth = size_t(depth);
    defaultInputOwner = -1;
    stepsSincePage = longAgo;
    isPressPending = false;
}

void SoundPress()
{
    isPressPending = false;
    PlaySound(Sample::MenuPage);
}

static void SoundPendingPress()
{
    if (isPressPending)
        SoundPress();
}

static void FinishFadeIn(int layer, Showing& showing)
{
    showing.progress = 0;
    if (layer == PageLayer && !(GetGameStateFlags() & InRace))
        stepsSincePage = 0;
    showing.screen->Shown();
}

static void RemoveOutgoing(Layer& layer)
{
    if (const std::shared_ptr<Showing> gone = std::exchange(layer.outgoing, nullptr))
        gone->screen->Removed();
}

void CloseLayer(int index, bool atOnce)
{
    Layer& layer = layers[size_t(index)];
    const std::shared_ptr<Showing> leaving = layer.current;
    if (!leaving)
        return;
    if (leaving->progress == 0)
        SoundPendingPress();
    RemoveOutgoing(layer);
    if (leaving->progress < 0)
        FinishFadeIn(index, *leaving);
    layer.outgoing = leaving;
    layer.current = nullptr;
    leaving->screen->LeaveStarted();
    if (atOnce || leaving->screen->fadeOut <= 0)
        RemoveOutgoing(layer);
}

/// What each player has held since before the newest screen: whoever pauses while braking doesn't mean its last row.
static std::array<uint32_t, InputCount> heldBefore{};

static void Show(ScreenRecord record, bool atOnce)
{
    SoundPendingPress();
    Screen& screen = *record.screen;
    const int index = std::clamp(screen.layer, 0, LayerCount - 1);
    if (index != OverlayLayer)
        for (size_t i = 0; i < heldBefore.size(); ++i)
            heldBefore[i] = PlayerInputs[i].buttons;
    Layer& layer = layers[size_t(index)];
    for (const auto& other : {layer.current, layer.outgoing})
        atOnce = atOnce || (other && !other->screen->AllowReplace(screen));
    if (atOnce)
        RemoveOutgoing(layer);
    CloseLayer(index, atOnce);
    if (index == CoveringLayer && layers[PopupLayer].current)
    {
        CloseLayer(PopupLayer + 1);
        CloseLayer(PopupLayer);
    }

    const auto showing = std::make_shared<Showing>(Showing{std::move(record)});
    layer.current = showing;
    screen.Enter();
    if ((atOnce || screen.fadeIn <= 0) && layer.current == showing)
        FinishFadeIn(index, *showing);
}

void GoToScreen(std::shared_ptr<Screen> screen, ScreenResult finished, int pad, Way way)
{
    if (way != Way::Sideways)
        PushScreenHistory(screen->layer);
    Show({std::move(screen), std::move(finished), pad < 0 ? defaultInputOwner : pad}, way == Way::AtOnce);
}

// History

void PushScreenHistory(int index)
{
    Layer& layer = layers[size_t(index)];
    layer.history.push_front(layer.current ? ScreenRecord(*layer.current) : ScreenRecord());
    if (layer.history.size() > historyDepth)
        layer.history.pop_back();
}

ScreenRecord PopScreenHistory(int index)
{
    auto& history = layers[size_t(index)].history;
    if (history.empty())
        return {};
    ScreenRecord newest = std::move(history.front());
    history.pop_front();
    return newest;
}

const ScreenRecord& NewestInHistory(int index)
{
    static const ScreenRecord none;
    const auto& history = layers[size_t(index)].history;
    return history.empty() ? none : history.front();
}

void GoBack(int index)
{
    if (ScreenRecord before = PopScreenHistory(index); before.screen)
        Show(std::move(before), false);
    else
    {
        CloseLayer(index);
        PushScreenHistory(index); // the bottom stays the bottom
    }
}

// Questions about what is shown

static int FindLayer(const Screen& screen)
{
    for (int i = LayerCount - 1; i >= 0; --i)
        if (CurrentScreen(i) == &screen)
            return i;
    return -1;
}

void CloseScreen(const Screen& screen, bool atOnce)
{
    if (const int layer = FindLayer(screen); layer >= 0)
        CloseLayer(layer, atOnce);
}

Screen* CurrentScreen(int layer)
{
    const auto& current = layers[size_t(layer)].current;
    return current ? current->screen.get() : nullptr;
}

bool IsScreenShown(const Screen& screen)
{
    return FindLayer(screen) >= 0;
}

bool IsScreenShown(uint32_t kinds, bool orFadingOut)
{
    const auto matches = [&](const std::shared_ptr<Showing>& showing)
    { return showing && (showing->screen->kind & kinds) == kinds; };
    return std::any_of(layers.begin(), layers.end(),
                       [&](const Layer& layer)
                       { return matches(layer.current) || (orFadingOut && matches(layer.outgoing)); });
}

bool IsPageShown()
{
    for (int i = 0; i < LayerCount; ++i)
        if (i != OverlayLayer && CurrentScreen(i))
            return true;
    return false;
}

int GetScreenInputOwner(const Screen& screen)
{
    const int layer = FindLayer(screen);
    return layer < 0 ? defaultInputOwner : layers[size_t(layer)].current->pad;
}

// Input

/// Groups that are reported alone, the first ones before the others.
static constexpr uint32_t pressedGroups[] = {ButtonSelect,           ButtonBack,   ButtonExtra | ButtonPaste,
                                             ButtonCopy | ButtonEnd, ButtonDelete, ButtonPause};
static constexpr uint32_t repeatedGroups[] = {ButtonUp, ButtonDown, ButtonLeft, ButtonRight};

static uint32_t ReadPad(int pad)
{
    const Input& input = PlayerInputs[size_t(pad)];
    if (input.pressed & ButtonStart)
        return ButtonStart | ButtonSelect;
    for (const uint32_t group : pressedGroups)
        if (input.pressed & group)
            return input.pressed & group;
    for (const uint32_t group : repeatedGroups)
        if (input.repeated & ~heldBefore[size_t(pad)] & group)
            return group;
    return 0;
}

/// Whoever plays alone may use any device: there is a keyboard beside every pad. So may players who have lost all of
/// theirs, or nobody could go on.
static bool Listens(int pad)
{
    const auto isThere = [](int i) { return PlayerInputs[size_t(i)].IsConnected(); };
    return std::ranges::count(ActivePads, pad) > 0 ||
           (isThere(pad) && (ActivePads.size() <= 1 || std::ranges::none_of(ActivePads, isThere)));
}

/// What is pressed by any player who is heard.
static uint32_t ReadAllPads()
{
    for (int i = 0; i < InputCount; ++i)
        if (const uint32_t buttons = Listens(i) ? ReadPad(i) : 0)
            return buttons;
    return 0;
}

static bool IsAlone(int pad)
{
    return ActivePads.size() == 1 && ActivePads[0] == pad;
}

bool IsHeard(int pad, int owner)
{
    return owner < 0 || IsAlone(owner) ? Listens(pad) : pad == owner;
}

static bool HasLostController(int pad)
{
    const PCJoystickInput& input = PlayerInputs[size_t(pad)];
    return input.HasDevices() && !input.IsConnected();
}

uint32_t ReadMenuInput(int pad)
{
    if (pad >= InputCount)
        return 0;
    if (pad < 0 || IsAlone(pad))
        return ReadAllPads();
    // Others may leave the page of a player whose controller is lost, but not choose there: it may only be asleep.
    return HasLostController(pad) ? ReadAllPads() & ButtonBack : ReadPad(pad);
}

static void FindActivePads()
{
    ActivePads.clear();
    for (int i = 0; i < InputCount; ++i)
        if (GetPlayerProfile(i).signedIn)
            ActivePads.push_back(i);
}

// A step

static void UpdateOutgoing(Layer& layer)
{
    const std::shared_ptr<Showing> leaving = layer.outgoing;
    if (!leaving)
        return;
    leaving->screen->Update();
    leaving->progress += 1.0f / float(std::max(leaving->screen->fadeOut, 1));
    if (leaving->progress >= 1 && layer.outgoing == leaving)
        RemoveOutgoing(layer);
}

/// Hands a press to a screen, and its result to whoever opened it.
static void HandleInput(int index, const std::shared_ptr<Showing>& showing)
{
    const Layer& layer = layers[size_t(index)];
    const uint32_t buttons = ReadMenuInput(showing->pad);
    if (showing->pad >= 0 && showing->pad < InputCount && !IsAlone(showing->pad))
        lastUsedDevice = PlayerInputs[size_t(showing->pad)].DeviceInHand(); // not that of the previous player
    isPressPending = buttons & (ButtonSelect | ButtonBack | ButtonPause | ButtonExtra | ButtonDelete);
    const int result = showing->screen->HandleInput(buttons);
    const bool isCurrent = layer.current == showing; // it may have closed or replaced itself
    if (isCurrent && (result == Screen::Close || result == Screen::CloseSilently))
        CloseLayer(index);
    if (result != Screen::Nothing && result != Screen::CloseSilently)
    {
        if (showing->finished)
            showing->finished(result);
        else if (result == Screen::Back && isCurrent)
            GoBack(index);
    }
    isPressPending = false;
}

void UpdateScreens()
{
    const StateFunction mode = CurrentUpdate;
    const int started = timesStarted;
    FindActivePads();
    for (size_t i = 0; i < heldBefore.size(); ++i)
        heldBefore[i] &= PlayerInputs[i].buttons;
    ShowWaitingAlert();
    look::UpdateSkin();
    bool isHeard = true;
    for (int i = LayerCount - 1; i >= 0; --i)
    {
        Layer& layer = layers[size_t(i)];
        UpdateOutgoing(layer);
        const std::shared_ptr<Showing> showing = layer.current;
        if (!showing)
            continue;
        showing->screen->Update();
        const bool isCurrent = layer.current == showing; // it may have closed or replaced itself
        if (isCurrent && showing->progress < 0)
        {
            showing->progress += 1.0f / float(std::max(showing->screen->fadeIn, 1));
            if (showing->progress > -1e-4f) // the sum of many parts
                FinishFadeIn(i, *showing);
        }
        else if (isCurrent && isHeard && i != OverlayLayer)
            HandleInput(i, showing);
        if (CurrentUpdate != mode || timesStarted != started)
        {
            isPressPending = false;
            return; // another mode runs now, and these layers are no longer its own
        }
        if (i != OverlayLayer)
            isHeard = false;
    }
    if (stepsSincePage++ == saveAfterSteps)
        AutoSaveSettingsAndProfiles();
}

// A frame

static void Draw(const Showing& showing, bool hasFocus)
{
    Screen& screen = *showing.screen;
    ForgetSpriteQueue();
    UiAlpha = 1;
    screen.DrawBackground(showing.progress);
    UiAlpha = std::clamp(1 - std::abs(showing.progress), 0.0f, 1.0f);
    screen.Draw(showing.progress, hasFocus);
    FlushSpriteQueue();
    UiAlpha = 1;
}

void DrawScreens()
{
    SetUiProjection();
    look::ResetSlant();
    int focus = LayerCount - 1;
    while (focus >= 0 && (focus == OverlayLayer || !layers[size_t(focus)].current))
        --focus;
    for (int i = 0; i < LayerCount; ++i)
    {
        const Layer& layer = layers[size_t(i)];
        if (layer.outgoing)
            Draw(*layer.outgoing, false);
        if (layer.current)
            Draw(*layer.current, i == focus);
    }
}
