#pragma once
// The first menu, and what it leads to besides races.

#include "frontend/MenuWithRider.h"

/// The main menu and those right after it. The end of a session leads back to one of them.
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
extern MainMenuRow lastMainMenuRow; ///< chosen last; selected when players come back from a race
void ShowMainMenu(MainMenuRow selection = MainMenuRow::SinglePlayer);

/// Asks whether to end the game or let somebody else ride.
void ShowQuitConfirm();
