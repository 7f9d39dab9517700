#pragma once
// The numbers, colours, paths and transforms in a drawing's attributes. What makes no sense throws
// std::invalid_argument with the reason.

#include "Canvas.h"

#include <string>

std::vector<double> ReadNumbers(const std::string& text);
/// With a unit of px, or of percent, which counts in parts of `whole`.
double ReadLength(const std::string& text, double whole = 1);
/// #rgb, #rrggbb, #rrggbbaa, white or black; not multiplied by alpha.
Paint ReadColour(const std::string& text);
Path ReadPath(const std::string& text);
Matrix ReadTransform(const std::string& text);
