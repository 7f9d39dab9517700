#pragma once
// What a rider sees of the bike: bars, screen, and an instrument with a needle and five digits.

#include "render/Mesh.h"

#include <array>
#include <vector>

class RaceBike;

class Cockpit
{
public:
    /// Reads the cockpit of the race's class. A damaged file ends the program with its name.
    Cockpit();

    void Draw(const RaceBike& bike);
    /// After everything that one sees through it.
    void DrawWindscreen(const RaceBike& bike) const;
    /// Its shape alone, for the stencil.
    void DrawWindscreenShape(const RaceBike& bike, uint32_t renderWord) const;

private:
    enum Group
    {
        Body,
        Screen,
        Bars
    };
    struct RevMark
    {
        float revs = 0;  ///< thousands a minute
        float angle = 0; ///< of the needle, from the first mark
    };

    void LoadRevMarks(Loader& loader);
    float NeedleAngle(float revs) const;
    void DrawNeedle(float revs) const;
    void DrawDigits(const RaceBike& bike) const;

    Mesh mesh;
    Vector3 barTop, barAxis;

    std::vector<RevMark> marks; ///< in rising order
    Vector3 needlePivot, needleStart, needleAxis;
    float needleLength = 0;

    /// Six for each digit: left and right, from the top.
    std::array<Vector3, 30> digitPoints;
};
