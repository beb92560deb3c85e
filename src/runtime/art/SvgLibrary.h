#pragma once

#include <string>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// The drawing library. Any thread may call it. It throws for a text that it can't draw, and never
// opens a file that the text refers to.
namespace SvgLibrary {

// The box around everything that is drawn: too large for what is turned or clipped.
Rect box(const std::string& svg);

// What lies in an area, stretched over a picture.
RawPicture draw(std::string svg, const Rect& area, int width, int height);

}  // namespace SvgLibrary
