#pragma once

/// Bars over the picture, for whoever tunes engines: what the first view's bike sounds like and why. Drawn while
/// "sound/bike/debug/draw" is on.
void DrawEnginePanel();
