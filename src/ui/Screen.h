#pragma once
// Pages, popups and questions. Each showing of a page is an object of its own; nine layers hold one each, and a page that
// was replaced or closed fades out below its successor. Only the topmost layer hears the players.
//
//     GoToScreen(std::make_shared<TrackSelectScreen>(choices), [](int track) { ... });
//
// Rules of the house:
// - A page knows what it offers, not what follows: it returns a result, and whoever opened it goes on from there.
// - Going back shows the page before, as it was left.

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class Screen
{
public:
    enum Result : int
    {
        Nothing = -1,
        Back = -2,
        Close = -3, ///< this layer
        CloseSilently = -4
    }; ///< others are choices

    virtual ~Screen() = default;
    virtual void Enter() {}        ///< it becomes current
    virtual void Shown() {}        ///< it has faded in
    virtual void LeaveStarted() {} ///< it begins to fade out
    virtual void Removed() {}
    /// Every step, also while it fades out.
    virtual void Update() {}
    /// The buttons that were pressed in this step (InputButton); those of directions repeat.
    virtual int HandleInput(uint32_t /*buttons*/) { return Nothing; }
    /// `progress` is -1 to 0 while it fades in, and 0 to 1 while it fades out.
    virtual void Draw(float /*progress*/, bool /*hasFocus*/) {}

    enum Kind : uint32_t
    {
        PausesRace = 1,
        HandsOff = 0x20 ///< a race's players ride no further
    };
    int layer = 2; ///< 0 to 8; 2 for pages, 4 for questions
    uint32_t kind = 0;
    int fadeIn = 0, fadeOut = 0; ///< steps
};

using ScreenResult = std::function<void(int result)>;

/// `pad` is the player who steers it; -1: all.
void GoToScreen(std::shared_ptr<Screen> screen, ScreenResult finished = {}, int pad = -1);
void GoBack(int layer = 2);
void CloseLayer(int layer);
void ShowAlert(const std::string& text, const std::vector<std::string>& buttons, ScreenResult answered);

/// The current one of a layer; null for none.
Screen* CurrentScreen(int layer);
/// Whether any layer shows a screen with one of these kinds.
bool IsScreenShown(uint32_t kinds);

/// With a mode that has screens: none are shown.
void InitScreens();
void UpdateScreens();
void DrawScreens();
