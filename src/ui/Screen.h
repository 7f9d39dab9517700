#pragma once
// Pages, popups and questions. Each showing of a page is an object of its own; nine layers hold one each, and a page
// that was replaced or closed fades out below its successor. Only the topmost layer hears the players.
//
//     auto menu = std::make_shared<MenuScreen>("Pause", std::vector<MenuItem>{{"Ride on"}, {"Leave race"}});
//     GoToScreen(menu, [](int row) { row == 1 ? LeaveRace() : GoBack(); }); // MenuScreen.h
//
//     ShowAlert("Leave this race?", {"Leave", "Ride on"}, [](int button) { ... }); // Alert.h
//
//     class MapPage : public Page // a page of one's own: title, hints and background are there already
//     {
//         int HandleInput(uint32_t buttons) override { return buttons & ButtonBack ? Back : Nothing; }
//         void DrawContent(bool hasFocus) override { ... } // with Look.h
//     };
//
// Rules of the house:
// - A page knows what it offers, not what follows: it returns a result, and whoever opened it goes on from there.
// - Going back shows the previous page as it was left: what a player chose on it is kept in the page itself, and
//   Enter() leaves it alone. Without a `finished`, back goes back by itself.
// - A press acts in the step in which it happens.

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

/// Each lies over those before it.
enum ScreenLayer : int
{
    PageLayer = 2,
    OverlayLayer = 3, ///< leaves what players press to the others
    PopupLayer = 4,   ///< questions, panels and text entry
    ChatLayer = 6,
    CoveringLayer = 7, ///< closes popups: players wait for something
    BlackLayer = 8,    ///< the menus turn black and are left
    LayerCount
};

class Screen
{
public:
    enum Result : int
    {
        Nothing = -1,
        Back = -2,
        Close = -3, ///< this layer
        CloseSilently = -4,
        Extra = -100 ///< the third button
    };               ///< others are choices

    virtual ~Screen() = default;
    virtual void Enter() {}        ///< it becomes current, perhaps again
    virtual void Shown() {}        ///< it has faded in
    virtual void LeaveStarted() {} ///< it begins to fade out
    virtual void Removed() {}
    /// Every step, even while it fades out.
    virtual void Update() {}
    /// The buttons that were pressed in this step (InputButton); those of directions repeat. One group at a time.
    virtual int HandleInput(uint32_t /*buttons*/) { return Nothing; }
    /// `progress` is -1 to 0 while it fades in, and 0 to 1 while it fades out.
    virtual void DrawBackground(float /*progress*/) {}
    /// UiAlpha fades all that is drawn here.
    virtual void Draw(float /*progress*/, bool /*hasFocus*/) {}
    /// False: the next screen takes its place at once, without a fade.
    virtual bool AllowReplace(const Screen& /*next*/) { return true; }

    enum Kind : uint32_t
    {
        PausesRace = 1,
        SilencesMusic = 0x10,
        HandsOff = 0x20,  ///< this machine's players are off the road meanwhile
        KeepsMusic = 0x80 ///< it stays as loud as it is
    };
    int layer = PageLayer;
    uint32_t kind = 0;
    int fadeIn = 0, fadeOut = 0; ///< steps
};

/// Steps of a fade: 8 for popups, 20 for pages, scaled by "ui/screen_transition_speed".
int FadeSteps(int usual);

using ScreenResult = std::function<void(int result)>;

/// One showing of a screen, as the history keeps it.
struct ScreenRecord
{
    std::shared_ptr<Screen> screen; ///< none: the bottom of a layer's history
    ScreenResult finished;
    int pad = -1;
};

enum class Way
{
    Onwards,  ///< going back leads to the page that is there now
    Sideways, ///< going back leads to the page before that
    AtOnce    ///< onwards, without fades
};
/// `pad` is the player who steers it; -1: all.
void GoToScreen(std::shared_ptr<Screen> screen, ScreenResult finished = {}, int pad = -1,
                Way way = Way::Onwards);
/// The previous page; the bottom one closes.
void GoBack(int layer = PageLayer);
void CloseLayer(int layer, bool atOnce = false);
/// Wherever it is current.
void CloseScreen(const Screen& screen, bool atOnce = false);

void PushScreenHistory(int layer);
ScreenRecord PopScreenHistory(int layer);
/// Forgets pages until the one before is of type T. Null: there is none.
template <class T>
T* PopMenuHistoryTo();

/// The current one of a layer; null for none.
Screen* CurrentScreen(int layer);
bool IsScreenShown(const Screen& screen);
/// Whether a layer shows a screen with all of these kinds; `orFadingOut` counts those that fade out.
bool IsScreenShown(uint32_t kinds, bool orFadingOut = false);
/// Whether players have any page before them, apart from what only lies over other pages.
bool IsPageShown();
/// The player who steers a screen; -1: all.
int GetScreenInputOwner(const Screen& screen);

/// Who steers screens that were opened for nobody in particular.
extern int defaultInputOwner;
/// What a player pressed in this step; -1: any of ActivePads. All devices count as long as at most one has signed in,
/// and when all have lost their controllers. Others can go back for a player whose controller is lost.
uint32_t ReadMenuInput(int pad);
/// For a press that changes a page. If it leads to another one as well, that makes no second sound.
void SoundPress();
/// Whether a screen that `owner` steers, as above, follows the sticks of `pad`.
bool IsHeard(int pad, int owner);

/// When a mode with screens begins: none are shown.
void InitScreens(int historyDepth = 16);
void UpdateScreens();
void DrawScreens();

const ScreenRecord& NewestInHistory(int layer);
template <class T>
T* PopMenuHistoryTo()
{
    while (const auto& newest = NewestInHistory(PageLayer).screen)
    {
        if (T* const found = dynamic_cast<T*>(newest.get()))
            return found;
        PopScreenHistory(PageLayer);
    }
    return nullptr;
}

#include "ui/Alert.h" // questions belong to every page
