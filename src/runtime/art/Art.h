#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/display/Sprite.h"

// Built-in artwork. Each drawn class has one SVG file below art/, in a folder like its code, named
// after the class; any vector editor opens it. art/README.md tells how to draw in the game's style.
//
// The viewBox is the box around the drawing; soft shadows may reach beyond it. The origin of the
// coordinates is the registration point.
//
// What is drawn in it:
// - An element with an id becomes a child of that name. The child's own registration point is where
//   the element's transform puts the origin: draw it around (0, 0) and move it with
//   transform="translate(x y)". Or let data-origin="center" or "corner" choose a point of its box.
// - What has no id is scenery. All of it between two children is one picture.
// - A group with an id is one picture too, unless it holds elements with ids itself: then it is an
//   object with those as its children.
// - <text id> is a text field whose first line stands where the text stands. font-family ("Lilita
//   One" or "Nunito"), font-size, font-weight, fill and text-anchor give its format. data-width is
//   its width, to the side of x that the anchor says; data-height its height, one line without it.
//   data-effect is "shadow" (the usual look), "outline" or absent. data-wrap="true" breaks lines,
//   data-input="true" lets the player type, after a press anywhere on the nearest <image> or
//   placeholder before it that holds it. data-auto="left", "center" or "right" lets the field size
//   itself. Its own text shows until code sets another.
// - <image xlink:href="../folder/Other.svg" x y width height> is another symbol, its viewBox fitted
//   into that box: an object of the class that has defined itself for the symbol, if there is one.
//   data-text sets its caption.
// - <rect id data-kind="placeholder"> is an invisible box whose place a real object takes later.
//   Its registration point is its top left corner, or its middle with data-origin="center". Its
//   fill shows in editors only.
//
// Any child: data-hidden="true" makes it start invisible. data-name gives its name where the id
// must be another one, since ids are unique in a file. An id that an editor made up (path12,
// layer1) is no name.
//
// The root, and any group with children:
// - data-kind="button" makes a StateButton. It holds nothing but the groups "up", "down", "over"
//   and "hitArea", of which only "up" must be there. Each has its picture first, then its caption.
// - data-frames="60" data-labels="idle:1 attack:21" makes a Clip. Its children move by data-keys="1
//   y=0; 10~ y=-5 r=15 s=1.2 a=0.5; 20 hide", all told as changes of how they are drawn: x and y, r
//   degrees of turning, s (or sx, sy) times the size, a times the opacity, hide and show. What a
//   key doesn't name stays as it was. A child moves steadily to the next key, with a soft start and
//   end after "~", in one jump after "!".
//
// The root, and any single picture: data-slice="left top right bottom" makes it stretchable. Strips
// of these widths at its edges keep their size when its width and height are set. For a symbol,
// they are counted from the viewBox, which alone is its size: the drawing may overhang it. An
// <image> of such a symbol fills its box, in editors with preserveAspectRatio="none".
//
// A single picture with an id: data-detail="0.5" has it drawn once, at so many pixels for each
// unit, and stretched from there. That is for glows and other soft things that are large or grow.
//
// Filters, clip paths and masks work inside pictures, not around children. There are no style
// sheets, and nothing refers to another file but an image.
class Art {
 public:
  // Makes a symbol's children in a sprite, and gives that. Throws when there is no such symbol.
  static Sprite& fill(Sprite& sprite, std::string_view symbol);

  // A new object of the symbol: of its class when code defines one, else a sprite, button or clip.
  static Ref<Sprite> create(std::string_view symbol);

  // Frees what was kept of a symbol, as far as nobody shows it. It is read anew when it is needed.
  static void forget(std::string_view symbol);

  // Names the class whose objects stand for a symbol, also inside other symbols.
  template <class T>
  static void define(std::string_view symbol) {
    define(symbol, [] { return Ref<Sprite>(make<T>()); });
  }
  static void define(std::string_view symbol, std::function<Ref<Sprite>()> create);

  // Gives an object of a stretchable symbol another size without scaling the texts and other
  // objects in it, as setWidth and setHeight do: they keep their distance from the edges.
  static void stretch(Sprite& sprite, std::string_view symbol, double width, double height);

  // Reads all files, beside the loop: an update may put others in their place while the game is
  // open.
  static void readAll();

  // The names of all built-in symbols.
  static std::vector<std::string> symbols();
};
