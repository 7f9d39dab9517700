#pragma once
// Filters of drawings: blur, noise, colours and shifts, one after another.

#include "Canvas.h"
#include "Xml.h"

#include <functional>

/// Gives the value of an attribute with its variables filled in; empty when it is missing.
using AttributeOf = std::function<std::string(const XmlElement&, std::string_view name)>;

/// Runs the picture through the steps of a <filter>. `matrix` leads from the drawing's units to pixels.
/// Throws std::invalid_argument for what is not known here.
Canvas ApplyFilter(const Canvas& source, const XmlElement& filter, const Matrix& matrix,
                   const AttributeOf& attribute);
