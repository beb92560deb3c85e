#pragma once

#include <string>

#include "runtime/display/Sprite.h"

class ImageLoader;

// Showing things in the placeholders of the artwork. It does not matter where the origin of either
// lies. The placeholder stays and holds what it shows: move or hide it, and that goes along.
enum class Fit {
  box,     // as large as the box allows, in its own proportions
  shrink,  // the same, but never larger than it is
  none,    // keeps its size
};

namespace Util {

// Scales an object for a box of its parent's coordinates and puts it in the middle of that.
void fitInto(DisplayObject& object, const Rect& box, Fit fit = Fit::box);

// Takes away for good what the placeholder shows, and gives its own box. While it shows something,
// its size includes whatever of that sticks out.
Rect vacate(DisplayObject& placeholder);

// Takes away for good what the placeholder showed before. No object leaves it empty.
void showIn(DisplayObject& placeholder, const Ref<DisplayObject>& object, Fit fit = Fit::box);
// The same for a new object that keeps its size.
template <class T, class... A>
T& showNew(DisplayObject& placeholder, A&&... arguments) {
  const Ref<T> object = make<T>(std::forward<A>(arguments)...);
  showIn(placeholder, object, Fit::none);
  return *object;
}
// A picture or clip of the content, with a loading circle until it is there. None for an empty
// path.
ImageLoader* showPicture(DisplayObject& placeholder, const std::string& path);

}  // namespace Util
