#pragma once
// The first menu, and what it leads to besides races.

#include "ui/MenuScreen.h"

/// A menu beside which the player's rider is seen.
class FirstMenu : public MenuScreen
{
public:
    using MenuScreen::MenuScreen;
};

enum class MainMenuRow
{
    SinglePlayer,
    Multiplayer,
    Options,
    Extras,
    Quit
};
void ShowMainMenu(MainMenuRow selection = MainMenuRow::SinglePlayer);

/// Asks whether the game shall end, or somebody else wants to ride.
void ShowQuitConfirm();
