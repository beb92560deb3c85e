#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string_view>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// The measures of the built-in artwork, which the release takes when it is built: the library needs
// about a millisecond for each drawing, and a window may open with fifty new ones.
class MeasureFile {
 public:
  struct Entry {
    std::uint64_t drawing;  // the hash of its text
    Rect box, area;
    std::int32_t width, height;  // of its sketch
    std::uint64_t from, size;    // where in the file that is packed

    RawPicture sketch() const;
  };

  // None for a drawing that was not there then, and for all in a build without measures.
  static const Entry* find(std::string_view svg);

  // Takes the measures from another file than the one beside the program.
  static void use(const std::filesystem::path& file);

  // Writes the file. It has all drawings that `read` makes; each adds itself.
  static void make(const std::filesystem::path& file, const std::function<void()>& read);
  static bool making();
  static void add(std::string_view svg, const Rect& box, const Rect& area,
                  const RawPicture& sketch);
};
