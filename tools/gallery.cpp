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

constexpr double SHEET_WIDTH = 1600, GAP = 16, CAPTION_HEIGHT = 16, MIN_COLUMN_WIDTH = 140;

void addCaption(Sprite& sheet, const std::string& text, const Rect& box) {
  auto& caption = sheet.add(make<TextField>(box.width, box.height));
  caption.setFormat({.size = 10});
  caption.setText(text);
  caption.setPosition(box.x, box.y);
}

// Adds the entries in rows of similar height, each above its name. Returns the height of the sheet.
double arrange(std::vector<Entry> entries, Sprite& sheet) {
  std::ranges::stable_sort(entries, {}, [](const Entry& entry) { return entry.box.height; });

  double x = GAP, y = GAP, rowHeight = 0;
  for (const Entry& entry : entries) {
    const double width = std::max(entry.box.width, MIN_COLUMN_WIDTH);
    const bool isFirst = &entry == &entries.front();
    const bool fitsIntoRow = x + width + GAP <= SHEET_WIDTH;
    if (!isFirst && !fitsIntoRow) {
      x = GAP;
      y += rowHeight + CAPTION_HEIGHT + GAP;
      rowHeight = 0;
    }

    sheet.add(entry.object).setPosition(x - entry.box.x, y - entry.box.y);
    addCaption(sheet, entry.name, {x, y + entry.box.height, width, CAPTION_HEIGHT});

    x += width + GAP;
    rowHeight = std::max(rowHeight, entry.box.height);
  }
  return y + rowHeight + CAPTION_HEIGHT + GAP;
}

Ref<Pixels> render(Sprite& sheet, double width, double height, double scale) {
  Painter& painter = Painter::shared();
  painter.setStageScale(scale);
  painter.beginPicture(toInt(std::ceil(width * scale)), toInt(std::ceil(height * scale)));
  painter.push(Matrix::scaling(scale, scale), {}, 1);
  sheet.paint(painter);
  painter.pop();
  return painter.endPicture();
}

// Draws the entries on a coloured background.
Ref<Pixels> draw(const std::vector<Entry>& entries, double scale) {
  const auto sheet = make<Sprite>();
  const double height = arrange(entries, *sheet);
  sheet->graphics().fill(0x5B4A86);
  sheet->graphics().rect(0, 0, SHEET_WIDTH, height);
  return render(*sheet, SHEET_WIDTH, height, scale);
}

}  // namespace

// gallery OUT.png SCALE SYMBOL...: draws built-in symbols or .svg files side by side.
int main(int count, char** arguments) try {
  if (count < 4) throw std::runtime_error("usage: gallery OUT.png SCALE SYMBOL...");
  const std::string output = arguments[1];
  const double scale = toNumber(arguments[2]);
  const std::vector<Entry> entries(arguments + 3, arguments + count);

  const auto png = draw(entries, scale)->encodePng();
  Files::write(output, {reinterpret_cast<const char*>(png.data()), png.size()});
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
