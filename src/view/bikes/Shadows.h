#pragma once
// Shadows of bikes, riders and those who wait on the grid. The stencil buffer counts them in its lower five bits; one
// pass over the view then darkens whatever was counted, once. Its upper three bits keep shadows off the bikes and
// riders.
//
//     LoadShadows();
//     DrawShadowsOnGround(camera);    // they lie below what is drawn next
//     mesh.Draw(group, word | MarkShadowStencil(record), ...);
//     DrawShadowVolumes(camera);      // they fall on everything
//
// The settings and the card decide which of the two a race has.

#include "core/Maths.h"

#include <cstdint>
#include <functional>

struct Camera;
struct DetailRecord;

void LoadShadows();
/// Bits for the render-state word of a bike or rider that is drawn next.
uint32_t MarkShadowStencil(const DetailRecord& record);
void DrawShadowsOnGround(const Camera& camera);
void DrawShadowVolumes(const Camera& camera);

// On a page a model's shadow falls on what was drawn to receive it:
//
//     platform::Clear({.clearDepth = true, .clearStencil = true, .stencil = shadowless});
//     mesh.Draw(group, word | ReceiveModelShadow(), ...);
//     DrawModelShadow(drawVolume, 110);

constexpr uint8_t shadowless = 0x20; ///< in the stencil: no shadow falls there
uint32_t ReceiveModelShadow();
/// `strength` up to 255, which is black.
void DrawModelShadow(const std::function<void(uint32_t word)>& drawVolume, uint8_t strength);
