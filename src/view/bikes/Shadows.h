#pragma once
// Shadows of bikes, riders and those who wait on the grid. The stencil buffer counts them in its lower five bits; one
// pass over the view then darkens whatever was counted, once. Its upper three bits keep shadows off the bikes and riders.
//
//     LoadShadows();
//     DrawShadows(camera, false);                      // flat ones lie below what is drawn next
//     mesh.Draw(group, word | MarkShadowStencil(record), ...);
//     DrawShadows(camera, true);                       // volumes fall on everything

#include "core/Maths.h"

#include <cstdint>
#include <functional>

struct Camera;
struct DetailRecord;

void LoadShadows();
/// Bits for the render-state word of a bike or rider that is drawn next.
uint32_t MarkShadowStencil(const DetailRecord& record);
void DrawShadows(const Camera& camera, bool afterObjects);
