#pragma once
// Questions and messages: a text in a window, and up to a few buttons below it.

#include "ui/Screen.h"

/// Where things are in the window.
struct AlertMeasures
{
    float gapX, gapY; ///< from the page's margins and bars
    float textGapX, textGapY, textSize;
    float buttonsY; ///< above the window's bottom
    float buttonsSize;
};
AlertMeasures StandardMeasures();

struct AlertOptions
{
    int selection = 0; ///< the button that is chosen at first: the one that loses nothing
    bool mayGoBack =
        false; ///< back answers with the number of buttons, at least 1: a value that no button has
    std::string title = {};
    int pad = -1; ///< who may answer; -1: all
    int layer = PopupLayer;
    std::function<bool()> isOver = {}; ///< nobody need answer any more: as if the player went back
    bool isNarrated = false;           ///< music and speech go on
    AlertMeasures measures = StandardMeasures();
};
/// No buttons: the player reads it and goes on, which counts as 0.
void ShowAlert(const std::string& text, const std::vector<std::string>& buttons = {},
               ScreenResult answered = {}, const AlertOptions& options = {});

/// The same, as soon as no other question is open: for callers that don't know what is on the screen, or whether
/// anything can be. A question that is lost with its mode is asked again in the next one.
void QueueAlert(const std::string& text, const std::vector<std::string>& buttons, ScreenResult answered,
                const AlertOptions& options = {});
void ShowWaitingAlert();

/// Says that something is being saved, calls `save` once the player can read that, and disappears after three seconds.
void ShowSaveWarning(const std::string& text, std::function<void()> save);
