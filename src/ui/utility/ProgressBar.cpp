#include "ui/utility/ProgressBar.h"

#include <algorithm>

#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"

namespace {
constexpr double border = 2.5;
}

ProgressBar::ProgressBar(Color color, double width, double height)
    : width_(width), height_(height), fill_(add(make<Sprite>())) {
  mouseEnabled = mouseChildren = false;
  // A dark edge around the empty bar.
  constexpr double edge = 1.5;
  const double radius = std::min(height / 3, 7.0);
  const double left = -width / 2, top = -height / 2;
  graphics().fill(0x070A18);
  graphics().roundRect(left, top, width, height, radius);
  graphics().fill(0x1A2142);
  graphics().roundRect(edge - width / 2, edge - height / 2, width - 2 * edge, height - 2 * edge,
                       radius - 1);

  fill_.setPosition(border - width / 2, border - height / 2);
  setColors(color, Util::interpolateColor(color, 0, 0.35));
}

ProgressBar& ProgressBar::in(DisplayObject& placeholder, Color color, double progress) {
  const Rect box = Util::vacate(placeholder);
  auto& bar = Util::showNew<ProgressBar>(placeholder, color, box.width, box.height);
  bar.setProgress(progress);
  return bar;
}

void ProgressBar::setProgress(double progress) {
  progress_ = progress > 0 ? std::min(progress, 1.0) : 0;
  show();
}

void ProgressBar::setColors(Color light, Color dark) {
  light_ = light;
  dark_ = dark;
  show();
}

void ProgressBar::setPicture(const Ref<DisplayObject>& picture) {
  hasPicture_ = true;
  picture->setSize(width_ - 2 * border, height_ - 2 * border);
  fill_.add(picture);
  show();
}

void ProgressBar::show() {
  const double width = (width_ - 2 * border) * progress_;
  const double height = height_ - 2 * border;
  fill_.setClip(Rect{0, 0, width, height});
  fill_.graphics().clear();
  if (hasPicture_ || width <= 0) return;

  const double radius = std::min({height / 3, 5.0, width / 2});
  fill_.graphics().linearGradient({{light_, 1, 0}, {dark_, 1, 1}}, {0, 0}, {0, height});
  fill_.graphics().roundRect(0, 0, width, height, radius);

  // A gloss along the upper edge.
  const double glossX = std::min(3.0, width / 2), glossWidth = std::max(width - 6, 0.0);
  fill_.graphics().fill(0xFFFFFF, 0.4);
  fill_.graphics().roundRect(glossX, 1.5, glossWidth, height * 0.3, height * 0.15);
}
