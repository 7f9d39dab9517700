#pragma once
// What happens to a race as a whole: it fades in, is skipped to its start, pauses, starts again and ends. Pages and
// players ask the race for it.

/// The picture is black at 255.
struct RaceFade
{
    int level = 255, target = 255;
    int blackFrames = 0; ///< drawn in a row

    float Brightness() const { return 1 - float(level) / 255; }
    bool IsBlack() const { return level == 255 && target == 255; }
    /// Once a step.
    void Update();
    /// Once a frame.
    void CountFrame() { blackFrames = IsBlack() ? blackFrames + 1 : 0; }
};
extern RaceFade raceFade;

/// At each start of the race.
void ResetRaceControl();
/// Before each tick. False when nothing must happen any more: another mode follows.
bool ControlRace();
/// Whoever leaves the race, or closes the window, keeps what was achieved in it.
void SaveRaceResults();
