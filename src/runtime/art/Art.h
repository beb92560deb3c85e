#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "runtime/display/Sprite.h"

// Built-in artwork. Each drawn class has one SVG file below art/, in a folder like its code, named
// after the class; any vector editor opens it. In such a symbol
//
// - the origin of the coordinates is the registration point, and the viewBox is the area that the
//   editor shows;
// - an element with an id becomes a child of that name; what stands between them without an id is
//   scenery, drawn at its place in the order. A group with an id is one picture unless it holds
//   elements with ids itself: then it is a sprite with those as its children;
// - <text id data-box="x y width height"> is a text field with that box. font-family ("Lilita One"
//   or "Nunito"), font-size, font-weight, fill and text-anchor (start, middle, end) give its format;
//   data-effect is "shadow" (the usual look), "outline" or absent; data-wrap="true" breaks lines;
//   data-input="true" makes it a field to type into; data-auto="left|center|right" makes it size
//   itself. Its own text is a sample and what the field shows until code sets another;
// - <image href="../folder/Other.svg" x y width height> is another symbol, its viewBox fitted to
//   that box. Where code has a class of that name (see define) it is an object of that class;
// - <rect id data-kind="placeholder"> is an invisible box whose place a real object takes later;
//   its origin is its top left corner, or its middle with data-origin="center";
// - any other element with data-kind="hidden" starts invisible.
//
// Attributes of the root element:
// - data-kind="button" makes a StateButton; its groups "up", "down", "over" and "hitArea" are the
//   states, of which only "up" must be there. Each holds its picture first and its caption behind;
// - data-slice="left top right bottom" lets the picture be stretched: strips of these widths at the
//   edges keep their size. An image of such a symbol is sized that way too;
// - data-frames="60" data-labels="idle:1 attack:21" makes a Clip. Its children move by
//   data-keys="1 x=0 y=0; 10 x=5 r=15 sx=1.2 sy=1.2 a=0.5; 20 hide": at a frame what has changed by
//   then, with smooth movement between the keys, or a jump after a key that ends in "!".
class Art {
 public:
  // Fills the sprite with the children of a symbol. Throws when there is no such symbol.
  static void fill(Sprite& sprite, std::string_view symbol);

  // A new object of the symbol: of its class when code defines one, else a sprite, button or clip.
  static Ref<Sprite> create(std::string_view symbol);

  // Names the class whose objects stand for a symbol inside other symbols.
  template <class T>
  static void define(std::string_view symbol) {
    define(symbol, [] { return Ref<Sprite>(make<T>()); });
  }
  static void define(std::string_view symbol, std::function<Ref<Sprite>()> create);

  // Reads a symbol from a text, such as a downloaded animation clip. Nothing in it can run or load
  // anything. Throws when it is not a symbol.
  static Ref<Sprite> read(std::string_view svg);

  // The names of all built-in symbols.
  static std::vector<std::string> symbols();
};
