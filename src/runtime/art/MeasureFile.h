#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string_view>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// Measurements of the built-in drawings, taken when a release is built. Without them, new windows
// would open more slowly, because measuring a drawing takes about a millisecond.
class MeasureFile {
 public:
  struct Entry {
    std::uint64_t drawing;  // hash of the SVG text
    Rect box, area;
    std::int32_t width, height;  // size of the sketch in pixels
    std::uint64_t from, size;    // offset and size of the packed sketch in the file

    RawPicture sketch() const;
  };

  // Returns null if the drawing wasn't part of the build, or if the build has no measurements.
  static const Entry* find(std::string_view svg);

  // Uses this file instead of the one next to the program. Throws if it can't be read.
  static void use(const std::filesystem::path& file);

  // Measures all drawings that `read` creates, and writes the results to the file.
  static void make(const std::filesystem::path& file, const std::function<void()>& read);
  // True while make() is running. Each new drawing then has to call add().
  static bool isBeingMade();
  static void add(std::string_view svg, const Rect& box, const Rect& area,
                  const RawPicture& sketch);
};
