#pragma once

#include <string>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// Renders SVG documents. These functions can be called from any thread. They throw if a document
// can't be drawn, and never open a file to which it refers.
namespace SvgLibrary {

// Returns the bounding box of everything that is drawn. It is too large for rotated or clipped
// shapes.
Rect box(const std::string& svg);

// Renders an area of the document, stretched to the size of the picture.
RawPicture draw(std::string svg, const Rect& area, int width, int height);

}  // namespace SvgLibrary
