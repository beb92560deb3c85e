#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/display/Sprite.h"

// Creates objects from the drawings in art/. Each drawing is an SVG file, named after the class
// that shows it. This is the reference for what these files may contain; art/README.md describes
// the style of the game. In the code, a drawing is called a symbol.
//
// FILE
//   viewBox       The size of the drawing. Soft shadows may extend beyond it.
//   Origin        The point (0, 0) is the registration point. The code positions, rotates and
//                 scales the drawing at this point.
//   Unsupported   Style sheets, entities, and links to other files, except in <image>. Filters,
//                 clip paths and masks on a group that contains named elements.
//
// ELEMENTS
//   An element with an id becomes a child object of that name. Everything else is scenery, and the
//   scenery between two children is a single picture.
//
//   <path id>, <g id> or any other shape
//                 A picture.
//   <g id> with named elements inside
//                 An object with these elements as its children.
//   <text id>     A text field.
//   <image>       Another drawing from art/. It needs no id.
//   <rect id data-kind="placeholder">
//                 An invisible box that the game replaces, for example with a portrait. Its fill is
//                 visible only in editors.
//
// ALL NAMED ELEMENTS
//   data-name     The name, if it can't be the id. Ids must be unique within a file, but names
//                 needn't be. Ids that editors generate, such as path12 or layer1, aren't names.
//   data-hidden   "true" hides the object until the code shows it. Hiding an element or its layer
//                 in the editor does the same, but a hidden layer doesn't hide placeholders.
//   transform     Places the registration point of the object, which is the origin of the element.
//                 Draw the element around (0, 0) and move it with "translate(x y)". Skewing isn't
//                 supported.
//
// PICTURES AND PLACEHOLDERS
//   data-origin   "center" or "corner" moves the registration point to the middle or the top left
//                 corner of the shape. For placeholders, the corner is the default.
//   data-detail   The resolution of a picture in pixels per unit, for example "0.5". The picture is
//                 then rendered only once and scaled. Use it for glows and other soft shapes that
//                 are large or change their size.
//
// TEXT FIELDS
//   x, y          The start, middle or end of the first baseline, depending on text-anchor.
//   font-family   "Lilita One" or "Nunito".
//   font-size, font-weight, fill, text-anchor
//                 As usual in SVG. Groups around the text can set them too.
//   data-width    The width of the field. The default is 100.
//   data-height   The height of the field. The default is the height of the text in the file.
//   data-effect   "shadow" (the usual look) or "outline".
//   data-wrap     "true" wraps long lines.
//   data-auto     "left", "center" or "right" fits the field to its text and keeps that side in
//                 place.
//   data-input    "true" lets the player type. If a placeholder or a stretchable drawing is behind
//                 the whole field, a click anywhere on it selects the field.
//
//   The field shows the text in the file until the code sets another one.
//
// IMAGES
//   xlink:href    The other drawing, for example "../buttons/CloseButton.svg".
//   x, y, width, height
//                 The box into which the drawing is fitted. Its proportions are kept, unless it is
//                 stretchable or preserveAspectRatio is "none".
//   data-text     The caption, if the drawing is a button.
//
// BUTTONS
//   data-kind="button" turns the whole drawing, or a group, into a button. It may contain only the
//   groups "up", "over", "down" and "hitArea", and only "up" is required. In each group, draw the
//   picture first and then the caption.
//
// CLIPS
//   A clip is an animated drawing or group. It runs in a loop at 30 frames per second.
//
//   data-frames   The number of frames, which are counted from 1.
//   data-labels   Names for frames at which the code can start, such as "idle:1 attack:21".
//   data-keys     The movement of a child, such as "1 y=0; 10~ y=-5 r=15; 20 hide". Each key begins
//                 with its frame, followed by changes relative to the drawing:
//                   x, y        units to move it by
//                   r           degrees to rotate it by, clockwise
//                   s, sx, sy   factors for its size, width and height
//                   a           factor for its opacity
//                   hide, show
//                 Values that a key doesn't mention stay as they were. The child moves steadily to
//                 the next key. With "~" after the frame, it starts and stops gently. With "!", it
//                 stays where it is and then jumps.
//
// STRETCHABLE DRAWINGS
//   data-slice="left top right bottom" makes a drawing or a single picture stretchable. When it is
//   resized, strips of these widths along its edges keep their size. They are measured from the
//   viewBox, or from the edges of the picture. Text fields, placeholders and stretchable children
//   are resized as well, and all other children only move. An <image> of a stretchable drawing
//   fills its box; add preserveAspectRatio="none" so that editors show it the same way.
class Art {
 public:
  // Adds the children of a drawing to a sprite and returns the sprite. Throws if the drawing
  // doesn't exist.
  static Sprite& fill(Sprite& sprite, std::string_view symbol);

  // Creates an object from a drawing. Its class is the one registered with define(), or by default
  // Sprite, StateButton or Clip.
  static Ref<Sprite> create(std::string_view symbol);

  // Frees the memory of a drawing that is no longer shown. It is parsed again on the next use.
  static void forget(std::string_view symbol);

  // Registers the class for objects of a drawing, including those inside other drawings.
  template <class T>
  static void define(std::string_view symbol) {
    define(symbol, [] { return Ref<Sprite>(make<T>()); });
  }
  static void define(std::string_view symbol, std::function<Ref<Sprite>()> create);

  // Resizes an object that was created from a stretchable drawing. Unlike setWidth() and
  // setHeight(), this doesn't distort its edges and text.
  static void stretch(Sprite& sprite, std::string_view symbol, double width, double height);

  // Reads all files into memory, because an update may replace them while the game is running.
  static void readAllInBackground();

  // Returns the names of all drawings in art/.
  static std::vector<std::string> symbols();
};
