#include <algorithm>
#include <cmath>
#include <cstdio>
#include <exception>
#include <string>
#include <vector>

#include "runtime/art/Art.h"
#include "runtime/art/Symbol.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Painter.h"
#include "runtime/storage/Files.h"

namespace {

// Returns the name of a built-in symbol. An .svg file is added as a symbol first.
std::string nameOf(const std::filesystem::path& drawing) {
  if (drawing.extension() == ".svg") Symbol::add(drawing);
  return drawing.stem();
}

struct Entry {
  std::string name;
  Ref<Sprite> object;
  Rect box;

  explicit Entry(const std::string& drawing)
      : name(nameOf(drawing)), object(Art::create(name)), box(Symbol::named(name)->box.grown(14)) {
    object->setClip(box);
    // Show clips in the middle of their animation, where most of their parts are visible.
    if (auto* clip = dynamic_cast<Clip*>(object.get())) clip->goStop((clip->frames() + 1) / 2);
  }
};

// Draws the entries in rows of similar height, each above its name.
Ref<Pixels> draw(std::vector<Entry> entries, double scale) {
  constexpr double width = 1600, gap = 16, caption = 16;
  std::ranges::stable_sort(entries, {}, [](const Entry& entry) { return entry.box.height; });
  const auto sheet = make<Sprite>();
  double x = gap, y = gap, row = 0;
  for (const Entry& entry : entries) {
    const double wide = std::max(entry.box.width, 140.0);
    if (x > gap && x + wide + gap > width) {
      x = gap;
      y += row + caption + gap;
      row = 0;
    }
    sheet->add(entry.object).setPosition(x - entry.box.x, y - entry.box.y);
    auto& label = sheet->add(make<TextField>(wide, caption));
    label.setFormat({.size = 10});
    label.setText(entry.name);
    label.setPosition(x, y + entry.box.height);
    x += wide + gap;
    row = std::max(row, entry.box.height);
  }
  const double height = y + row + caption + gap;
  sheet->graphics().fill(0x5B4A86);
  sheet->graphics().rect(0, 0, width, height);
  Painter& painter = Painter::shared();
  painter.setStageScale(scale);
  painter.beginPicture(toInt(std::ceil(width * scale)), toInt(std::ceil(height * scale)));
  painter.push(Matrix::scaling(scale, scale), {}, 1);
  sheet->paint(painter);
  painter.pop();
  return painter.endPicture();
}

}  // namespace

// gallery OUT.png SCALE SYMBOL...: draws built-in symbols or .svg files side by side.
int main(int count, char** arguments) try {
  if (count < 4) throw std::runtime_error("usage: gallery OUT.png SCALE SYMBOL...");
  const auto png = draw({arguments + 3, arguments + count}, toNumber(arguments[2]))->encodePng();
  Files::write(arguments[1], {reinterpret_cast<const char*>(png.data()), png.size()});
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
