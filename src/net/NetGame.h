#pragma once
// The session of this program: it exists while players of this machine play with others, from opening or joining a game
// to leaving it, over many races. Between two races its pages are a lobby.

#include "net/Lan.h"
#include "net/Session.h"

extern Session* session; ///< null: nobody else plays

/// False when another program holds this line's port, or the game's, so that nobody could join.
bool OpenNetwork(Line line = Line::Game);
/// With everybody who has signed in, and the options in `sessionOptions`. A former session ends.
void HostSession(Session::Kind kind, int championship);
void JoinSession(const platform::UdpAddress& host, int championship);
void LeaveSession();
/// For whoever must wait for it; false when there is none.
bool LeaveSessionThen(std::function<void()> left);

/// Once a step, in every mode; with each picture while something loads; 10 times a second while the window rests.
void UpdateNetwork(PeerState here);
/// This machine has skipped `count` steps. When it hosts a race, the others have ridden on, so its clock catches up.
void CountLostSteps(int count);

extern LanSearch lanSearch;
extern LanQuestion lanQuestion;

/// Settings, track and grid of the session's race. Whoever calls it enters the race afterwards.
void SetUpSessionRace();
/// Once the race exists. The session lets go of it by itself.
void JoinRaceToSession();
