#pragma once
// Questions and messages: a text in a window, and up to a few buttons below it.

#include "ui/Screen.h"

struct AlertOptions
{
    int selection = 0; ///< the button that is chosen at first: the one that loses nothing
    bool mayGoBack =
        false; ///< back answers with the number of buttons, at least 1: a value that no button has
    std::string title = {};
    int pad = -1; ///< who may answer; -1: all
    int layer = 4;
    bool isNarrated = false; ///< music and speech go on
};
/// No buttons: the player reads it and goes on, which counts as 0.
void ShowAlert(const std::string& text, const std::vector<std::string>& buttons = {},
               ScreenResult answered = {}, const AlertOptions& options = {});

/// The same as soon as nothing else is asked: for whoever doesn't know what is on the screen, or whether anything can be.
/// A question that is lost with its mode is asked again in the next one.
void QueueAlert(const std::string& text, const std::vector<std::string>& buttons, ScreenResult answered,
                const AlertOptions& options = {});
void ShowWaitingAlert();

/// Says that something is being saved, calls `save` once the player can read it, and goes after three seconds.
void ShowSaveWarning(const std::string& text, std::function<void()> save);
