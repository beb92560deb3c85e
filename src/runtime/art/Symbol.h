#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/art/Slice.h"
#include "runtime/art/Svg.h"
#include "runtime/display/Clip.h"
#include "runtime/display/StateButton.h"

struct Group;

// One child to make: what it is, and where it stands.
struct Part {
  std::string name;  // scenery has none
  double x = 0, y = 0, scaleX = 1, scaleY = 1, rotation = 0, alpha = 1;
  bool hidden = false;
  std::function<Ref<DisplayObject>()> make;
  // The place in the parent of what follows with all its edges when the parent is stretched. The
  // rest keeps its size and moves with its origin.
  std::optional<Rect> edges;
  bool keepsHeight = false;            // a single line of text stays in the middle instead
  std::shared_ptr<const Group> group;  // of a child that has children itself

  Ref<DisplayObject> create() const;
};

// An object with children: a whole symbol or a part of one.
struct Group {
  enum class Kind { sprite, button, clip };

  Kind kind = Kind::sprite;
  std::vector<Part> parts;
  std::shared_ptr<Timeline> timeline;
  std::optional<Slice> slice;

  Ref<Sprite> create() const;
  // Makes the children in an object, which must be of the kind.
  void fill(Sprite& object) const;
  // Gives an object with these children another size without scaling what stands in it.
  void stretch(Sprite& object, double width, double height) const;

  static std::optional<StateButton::State> stateNamed(std::string_view name);
};

// A symbol as it was read.
struct Symbol {
  Rect box;  // the viewBox
  Group group;
  std::size_t bytes = 0;  // of its drawings, in a foreign one

  // Throws std::runtime_error with the reason when the text is no symbol.
  // Any thread may read a foreign one.
  static std::shared_ptr<const Symbol> read(std::string_view svg, Svg::Source source);
  // The built-in one. Throws when there is none or when it holds itself.
  static std::shared_ptr<const Symbol> named(std::string_view name);
  // Counts another file among the built-in ones.
  static void add(const std::filesystem::path& file);
};
