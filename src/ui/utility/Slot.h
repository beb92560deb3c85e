#pragma once

#include <string>

#include "runtime/display/Sprite.h"

class ImageLoader;

// How to scale an object to fit a box.
enum class Fit {
  box,     // fills the box without distorting the object
  shrink,  // like `box`, but never enlarges the object
  none,    // keeps the object's size
};

namespace Util {

// Scales an object to a box in its parent's coordinates, and centres it there.
void fitInto(DisplayObject& object, const Rect& box, Fit fit = Fit::box);

// Removes the contents of a placeholder and returns its bounds.
Rect vacate(DisplayObject& placeholder);

// Shows an object in the centre of a placeholder and destroys the previous contents. If `object` is
// null, the placeholder stays empty.
void showIn(DisplayObject& placeholder, const Ref<DisplayObject>& object, Fit fit = Fit::box);
// Creates an object and shows it in a placeholder without scaling it.
template <class T, class... A>
T& showNew(DisplayObject& placeholder, A&&... arguments) {
  const Ref<T> object = make<T>(std::forward<A>(arguments)...);
  showIn(placeholder, object, Fit::none);
  return *object;
}
// Shows a picture or clip from the content files, with a loading circle until it is loaded. Returns
// null if the path is empty.
ImageLoader* showPicture(DisplayObject& placeholder, const std::string& path);

}  // namespace Util
