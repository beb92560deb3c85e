/*
 * Draws symbols with captions into a single picture. Each symbol is created and clipped to its
 * box, then they are sorted by height and set from left to right in rows on one sheet. Only then
 * is the sheet's height known, so the background and the picture come last.
 */
#include "runtime/art/Gallery.h"

#include <algorithm>
#include <cmath>

#include "runtime/art/Art.h"
#include "runtime/art/Symbol.h"
#include "runtime/core/Errors.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Painter.h"

Ref<Pixels> drawGallery(double scale, const std::vector<std::string>& names) {
  constexpr double width = 1600, gap = 16, caption = 16;
  struct Entry {
    Ref<Sprite> object;
    std::string name;
    Rect box;
  };
  std::vector<Entry> entries;
  for (const std::string& name : names.empty() ? Art::symbols() : names) {
    try {
      const Ref<Sprite> object = Art::create(name);
      const Rect box = Symbol::named(name)->box.grown(14);
      object->setClip(box);
      // In the midst of their movement, clips show the most.
      if (auto* clip = dynamic_cast<Clip*>(object.get())) clip->goStop((clip->frames() + 1) / 2);
      entries.push_back({object, name, box});
    } catch (const std::exception& error) {
      // A symbol that fails is reported and left out, and the others are still drawn.
      reportError(error);
    }
  }
  // Rows of about the same height.
  std::stable_sort(entries.begin(), entries.end(),
                   [](const Entry& a, const Entry& b) { return a.box.height < b.box.height; });
  const auto sheet = make<Sprite>();
  double x = gap, y = gap, row = 0;
  for (const Entry& entry : entries) {
    const double wide = std::max(entry.box.width, 140.0);
    // The first entry of a row stays even if it is too wide, as a new row wouldn't help. At x =
    // 1300, a width of 300 needs 1616 and wraps.
    if (x > gap && x + wide + gap > width) {
      x = gap;
      y += row + caption + gap;
      row = 0;
    }
    // Subtracting the box's origin puts its top left corner at (x, y), wherever the symbol has its
    // own origin.
    sheet->add(entry.object).setPosition(x - entry.box.x, y - entry.box.y);
    const auto label = make<TextField>(wide, caption);
    label->setFormat({.size = 10});
    label->setText(entry.name);
    sheet->add(label).setPosition(x, y + entry.box.height);
    x += wide + gap;
    row = std::max(row, entry.box.height);
  }
  // The loop adds a row's height only when the next one begins, so the last is added here.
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
