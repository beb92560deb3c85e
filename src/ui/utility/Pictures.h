#pragma once

#include "runtime/display/Bitmap.h"
#include "runtime/display/Sprite.h"

class TextField;

// Functions that create and edit bitmaps of display objects.
namespace Util {

// Returns a bitmap of the object, positioned in the object's own coordinates.
Ref<Bitmap> getBitmap(const DisplayObject& object);
// Returns a bitmap of the object with a shadow or glow. `shadow` uses the object's coordinates.
Ref<Bitmap> getBitmap(const DisplayObject& object, const Shadow& shadow);
// Replaces the contents of a sprite with a picture that has a thin dark outline.
void addDropshadowToSprite(Sprite& sprite);

// Removes black borders from a picture. Returns null if the whole picture is black.
Ref<Pixels> cropBitmap(const Pixels& picture);
// Shifts a picture right and down, wrapping it around at the edges.
void scrollBitmap(Pixels& picture, int dx, int dy);

// Makes the letters of a text field fall into place one by one, `stagger` seconds apart. Replaces
// the field with pictures of its letters.
void animateText(TextField* field, double duration = 0.3, double stagger = 0.025);

}  // namespace Util
