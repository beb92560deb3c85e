#include <stdexcept>

#include "../assets/Package.h"
#include "runtime/art/Figure.h"
#include "runtime/core/Loop.h"

// Plays a figure with these bones and animations, unless they are rejected. The other entries of
// its package are valid.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const std::string page = [] {
    const auto file = make<Pixels>(8, 8)->encodePng();
    return std::string(file.begin(), file.end());
  }();
  try {
    const auto figure = make<Figure>(make<Figure::Model>(FigurePackage::read(
        packed({{"manifest", R"({"atlas": "parts", "json": "bones", "image": ["page.png"]})"},
                {"parts", R"({"page.png": {"square": [2, 2, 4, 4]}})"},
                {"bones", {reinterpret_cast<const char*>(data), size}},
                {"page.png", page}}))));
    figure->play("Idle", true);
    figure->hitShape({5, 5});
    Loop::step(100);
    figure->hitShape({5, 5});
  } catch (const std::exception&) {
  }
  return 0;
}
