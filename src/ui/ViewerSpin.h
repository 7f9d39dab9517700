#pragma once
// How the models of the viewers turn: by the second stick, by themselves when nobody touches it, and closer or farther.

struct ViewerSpin
{
    float angle = 0;     ///< radians
    float spinSpeed = 0; ///< radians a step
    int idleSteps = 0;
    float zoom = 0; ///< 0 near to 0.25 far
    float zoomSpeed = 0;
    bool fadingIn = false;
    float fade = 0; ///< 0 to 1

    // How it turns by itself; the page sets it

    int idleThreshold = 60; ///< steps before it begins
    int idleReset = 0;      ///< what the stick sets `idleSteps` to
    int rampSteps = 60;     ///< until it has its full speed
    float autoSpin = 0.01f; ///< radians a step

    int stepsSinceInput = 0;
};

/// With the page's input. `pad` -1: all players who are signed in.
void ApplyViewerStickInput(ViewerSpin& viewer, int pad, bool allowZoom);
/// Once a step.
void UpdateViewerSpin(ViewerSpin& viewer);
