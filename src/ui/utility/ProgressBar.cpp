/*
 * Draws a bar as a fixed background plus a child sprite for the fill. The setters store their
 * values and then call show(), which works out the fill's width from the progress, clips the child
 * to it and redraws the colours unless a picture is used.
 */
#include "ui/utility/ProgressBar.h"

#include <algorithm>

#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"

namespace {

constexpr double FILL_INSET = 2.5;  // distance from the bar's outer edge to its fill

// Draws a dark bar with an outline. Its centre is at the origin.
void drawEmptyBar(Graphics& graphics, double width, double height) {
  constexpr Color outlineColor = 0x070A18, emptyColor = 0x1A2142;
  constexpr double outline = 1.5;
  const double radius = std::min(height / 3, 7.0);
  const double left = -width / 2, top = -height / 2;
  graphics.fill(outlineColor);
  graphics.roundRect(left, top, width, height, radius);
  graphics.fill(emptyColor);
  graphics.roundRect(left + outline, top + outline, width - 2 * outline, height - 2 * outline,
                     radius - 1);
}

// Draws the coloured part of a bar, with a gloss along its upper edge.
void drawFill(Graphics& graphics, Color light, Color dark, double width, double height) {
  // Half the width limits the radius of a very short fill: width 4 and height 15 give 2 instead of
  // 5.
  const double cornerRadius = std::min({height / 3, 5.0, width / 2});
  graphics.linearGradient({{light, 1, 0}, {dark, 1, 1}}, {0, 0}, {0, height});
  graphics.roundRect(0, 0, width, height, cornerRadius);

  constexpr double glossInset = 3;
  // The gloss of a narrow fill shrinks to nothing instead of getting a negative width: at width 4
  // it starts at 2 and is 0 wide.
  const double glossX = std::min(glossInset, width / 2);
  const double glossWidth = std::max(width - 2 * glossInset, 0.0);
  graphics.fill(0xFFFFFF, 0.4);
  graphics.roundRect(glossX, 1.5, glossWidth, height * 0.3, height * 0.15);
}

}  // namespace

ProgressBar::ProgressBar(Color color, double width, double height)
    : width_(width), height_(height), fill_(add(make<Sprite>())) {
  mouseEnabled = mouseChildren = false;
  drawEmptyBar(graphics(), width, height);
  fill_.setPosition(-width / 2 + FILL_INSET, -height / 2 + FILL_INSET);
  // This also draws the fill for the first time, at full width because progress_ starts at 1.
  setColors(color, Util::interpolateColor(color, 0, 0.35));
}

ProgressBar& ProgressBar::in(DisplayObject& placeholder, Color color, double progress) {
  const Rect box = Util::vacate(placeholder);
  auto& bar = Util::showNew<ProgressBar>(placeholder, color, box.width, box.height);
  bar.setProgress(progress);
  return bar;
}

void ProgressBar::setProgress(double progress) {
  // NaN fails the comparison and becomes 0, as negative values do.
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
  // The picture gets the size of a full bar whatever the progress, so it is revealed rather than
  // stretched as the bar fills.
  picture->setSize(width_ - 2 * FILL_INSET, height_ - 2 * FILL_INSET);
  fill_.add(picture);
  show();
}

void ProgressBar::show() {
  // A bar 140 wide has 135 for its fill, so a progress of 0.5 gives 67.5.
  const double width = (width_ - 2 * FILL_INSET) * progress_;
  const double height = height_ - 2 * FILL_INSET;
  fill_.setClip(Rect{0, 0, width, height});  // cuts off the rest of a picture

  // A picture is a child of fill_, so this erases only the drawn colours, including those from
  // before setPicture().
  fill_.graphics().clear();
  if (!hasPicture_ && width > 0) drawFill(fill_.graphics(), light_, dark_, width, height);
}
