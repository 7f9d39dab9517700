#pragma once
// Inside the platform layer: programs as a draw uses them.

#include "platform/Graphics.h"

namespace platform
{
/// Makes the pair current, with all registers up to date. False when the driver refuses it.
bool UseProgram(const Shader& vertex, const Shader& pixel, bool alphaTest);

/// Half a pixel in x and y, then the size of a pixel for points, zero for other shapes; whether edges are smoothed.
void SetScreenConstants(const float (&values)[8]);
/// Fog colour, fog on; lowest alpha that is drawn, first one above that isn't, highlights on, alpha covers samples.
void SetEndingConstants(const float (&values)[8]);

/// The context is gone, and every program with it.
void ForgetPrograms();
}
