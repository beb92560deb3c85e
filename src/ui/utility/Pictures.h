#pragma once

#include "runtime/display/Bitmap.h"
#include "runtime/display/Sprite.h"

class TextField;

// Pictures taken of what is shown.
namespace Util {

// A smooth picture of the object, placed where it covers the object in its own coordinates.
Ref<Bitmap> getBitmap(const DisplayObject& object);
// The same with a shadow or glow around it, whose lengths are those of the object's coordinates.
Ref<Bitmap> getBitmap(const DisplayObject& object, Shadow shadow);
// Puts a picture with a thin dark outline in place of all that a sprite holds.
void addDropshadowToSprite(Sprite& sprite);

// The smallest part of a picture with every pixel that is not black; none when all are.
Ref<Pixels> cropBitmap(const Pixels& picture);
// Moves the content to the right and down. What leaves at one edge comes in at the other.
void scrollBitmap(Pixels& picture, int dx, int dy);

// Lets the letters of a text drop into its place one after another, some seconds apart. They stay
// as pictures; the field itself is taken out.
void animateText(TextField* field, double duration = 0.3, double stagger = 0.025);

}  // namespace Util
