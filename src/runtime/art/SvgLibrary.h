#pragma once

#include <string>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// Renders SVG documents without loading any external files. The functions can be called from any
// thread, and throw an exception if a document can't be drawn.
namespace SvgLibrary {

// Returns the bounding box of everything that is drawn, in the units of the document. If shapes are
// rotated or clipped, it may be too large. The document must have no viewBox.
Rect box(const std::string& svg);

// Renders an area of the document, stretched to the size of the picture. The text must begin with
// "<svg" and have no viewBox.
RawPicture draw(std::string svg, const Rect& area, int width, int height);

}  // namespace SvgLibrary
