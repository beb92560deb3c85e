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

// A child of a symbol: how to create it, and where to place it.
struct Part {
  std::string name;  // empty for scenery
  double x = 0, y = 0, scaleX = 1, scaleY = 1, rotation = 0, alpha = 1;
  bool hidden = false;
  std::function<Ref<DisplayObject>()> make;
  // The child's area in its parent, or empty if the child keeps its size when the parent is
  // stretched.
  std::optional<Rect> edges;
  bool keepsHeight = false;  // true for a single line of text, which isn't stretched vertically
  std::shared_ptr<const Group> group;  // null if the child has no children of its own

  Ref<DisplayObject> create() const;
};

// The children of a symbol or of one of its parts.
struct Group {
  enum class Kind { sprite, button, clip };

  Kind kind = Kind::sprite;
  std::vector<Part> parts;
  std::shared_ptr<Timeline> timeline;
  std::optional<Slice> slice;

  Ref<Sprite> create() const;
  // Adds the children to an object, whose class must match `kind`.
  void fill(Sprite& object) const;
  // Resizes an object with these children without distorting them.
  void stretch(Sprite& object, double width, double height) const;

  static std::optional<StateButton::State> stateNamed(std::string_view name);
};

// A parsed SVG file from which objects can be created.
struct Symbol {
  Rect box;  // the viewBox
  Group group;
  std::size_t bytes = 0;  // memory used by the drawings of an untrusted symbol

  // Parses an SVG file. Throws std::runtime_error with the reason if it isn't a valid symbol.
  // Untrusted files can be parsed on any thread, built-in ones only on the main thread.
  static std::shared_ptr<const Symbol> read(std::string_view svg, Svg::Source source);
  // Returns a built-in symbol. Throws if it doesn't exist or contains itself.
  static std::shared_ptr<const Symbol> named(std::string_view name);
  // Adds a file to the built-in symbols.
  static void add(const std::filesystem::path& file);
};
