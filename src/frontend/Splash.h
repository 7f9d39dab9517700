#pragma once
// The title cards: the legal notice, the publisher's, the studio's and the game's logo, each fading in and out.
// They are a main mode of their own.

/// Starts the cards from the first one.
void EnterSplashSequence();
/// The game's logo alone.
void ReturnToTitle();

/// The blinking line that asks for a button, also over the race that runs while nobody plays.
void UpdateTimedCaption(); ///< once a step
void DrawTimedCaption();
