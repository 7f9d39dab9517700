#pragma once
// The first menu, and what it leads to besides races.

#include "frontend/MenuWithRider.h"

/// The main menu and those right after it, to which pages return that have lost their ground.
class FirstMenu : public MenuWithRider
{
public:
    using MenuWithRider::MenuWithRider;
};

enum class MainMenuRow
{
    SinglePlayer,
    Multiplayer,
    Options,
    Extras,
    Quit
};
extern MainMenuRow lastMainMenuRow; ///< that led on: who comes back to the menus finds it selected
void ShowMainMenu(MainMenuRow selection = MainMenuRow::SinglePlayer);

/// Asks whether the game shall end, or somebody else wants to ride.
void ShowQuitConfirm();
