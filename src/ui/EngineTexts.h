#pragma once

#include "render/TextHook.h"

/// For PrintTextHook: names over bikes, and notices of the graphics engine.
void PrintEngineText(const PrintedText& text);
