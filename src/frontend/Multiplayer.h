#pragma once
// Everything that several players do together outside a race: they find or open a game, meet in its lobby, and come
// back to it after each race.
//
//     menu -> [who plays] -> class -> preset or own options -> each player's rider -> lobby -> a race -> lobby
//     menu -> local games, or an address -> each player's rider -> lobby

#include "net/Session.h"
#include "ui/Screen.h"

void ShowMultiplayerMenu(Way way = Way::Onwards);

// The steps on the way, each in a file of its own

/// Opens a game in a class that the player chooses; the list begins with `first`.
void ChooseClass(Session::Kind kind, int first = 0, bool asksForTrack = false, Way way = Way::Onwards);
/// The last part of opening a game. `asksForTrack`: if it is a single race, its track is chosen too.
void ShowHostFlow(Session::Kind kind, int championship, bool asksForTrack = false);
/// Track and weather of the session's next race.
void ChooseNextTrack(
    int championship, std::function<void()> chosen = [] {});
/// Searches the local network and shows what is there.
void FindGames();
/// What the search has found.
void ShowSessionList();
/// Each player of this machine chooses a rider, then `chosen` follows.
void ChooseRiders(int championship, std::function<void()> chosen);
/// At an address, once the riders are chosen.
void JoinGame(uint32_t ip, uint16_t port, int championship);

void ShowLobby(Way way = Way::Onwards);
bool IsLobbyShown();
/// What was just said, at the bottom of the other pages.
void DrawSessionNews();
/// How far the session's race has got; empty when nobody is riding.
std::string DescribeProgress();
void ShowLobbyOptions();
void ShowSessionPlayers();

/// What the command line asked for. It happens as soon as somebody has signed in.
struct StartOrder
{
    bool host = false;   ///< open a game
    std::string connect; ///< join the one at this address; the port may follow a colon
};
extern StartOrder startOrder;

/// From the race back to the lobby, or to the menu before it if the session has ended meanwhile.
void ReturnToLobby();
/// Once a step, in menus and races: a race begins, or the game has ended.
void UpdateSessionPages();
