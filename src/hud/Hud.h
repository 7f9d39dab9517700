#pragma once
// What is written over a race, and the pages that a race opens: pause, results, replay panel.
//
//     RaceDisplay.h   how the readings of a view look
//     Messages.h      what has happened, one at a time
//     ResultsPage.h   who came in when
//
// It reads the race and changes nothing in it but which bike is watched, by which camera, and how a replay runs.

#include <functional>
#include <string>
#include <vector>

/// When the race is loaded.
void LoadRaceDisplay();
void ResetRaceDisplay();
/// Once a tick.
void UpdateRaceDisplay();
/// Once a step, even while the race is paused: it makes room for pages.
void FadeRaceDisplay();
void DrawRaceDisplay();

// Pages. What players choose on them is only asked of the race; app/ does it.

/// The race begins, or starts again.
void ShowRaceStartScreen();
struct MissingPlayer
{
    int peer = 0; ///< several may have the same name
    std::string name;
};
/// Until everybody in the session is there: `missing` tells who is not, and the host may `remove` them. Then the start
/// sequence goes on.
void ShowWaitingForPlayers(std::function<std::vector<MissingPlayer>()> missing,
                           std::function<void(int peer)> remove = {});
/// For the player at this machine who has asked for it, 0 to 3.
void ShowPauseMenu(int player);
/// Asks whether to leave the race.
void ShowRaceExitScreen();
/// The controls of a recording while it is watched.
void ShowReplayPanel();
/// The name under which the race's recording is kept.
void AskForReplayName();
/// The riders who are still on the road. `left` follows when the player has seen enough.
void ShowSpectatePanel(std::function<void()> left = {});
bool IsSpectatePanelShown();
/// Opens what the race's progress asks for: results at its end, a question about a lost controller. Once a step.
void UpdateRacePages();
