#pragma once
// Texts are printed by src/ui/, which builds on this folder.

#include <cstdint>

struct PrintedText
{
    const char* text = nullptr;
    float size = 14; ///< in points, as text styles have it
    uint32_t colour = 0xFFFFFFFF;
    /// Across, the text is centred between left and right, and broken into lines when they differ.
    /// It starts at the top.
    float left = 0, top = 0, right = 0, bottom = 0;
};

/// Prints where the transforms in force lead, x to the right and y down.
extern void (*PrintTextHook)(const PrintedText& text);
