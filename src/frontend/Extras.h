#pragma once
// What belongs to no race: replays, what is still locked, credits and the publisher's pages.

/// A menu of all of them.
void ShowExtras();

void ShowReplays();
/// What the player who asks has not earned yet.
void OpenUnlockablesList();
