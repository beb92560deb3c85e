#include "ui/utility/SpeechBubble.h"

#include <algorithm>

#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"

namespace {

void drawTail(Graphics& graphics, Point start, Point tip, Point end) {
  for (const Point& point : {start, tip, end}) graphics.lineTo(point.x, point.y);
}

// Draws a straight side up to `start`, and then a curve around the corner.
void drawCorner(Graphics& graphics, Point start, Point corner, Point end) {
  graphics.lineTo(start.x, start.y);
  graphics.curveTo(corner.x, corner.y, end.x, end.y);
}

// Draws the outline of a bubble clockwise, with its centre at the origin.
void drawOutline(Graphics& graphics, double width, double height, SpeechBubble::Hook hook) {
  constexpr double tail = 10, corner = 10;
  const double left = -width / 2, top = -height / 2, right = width / 2, bottom = height / 2;
  const double middle = left + toInt(width / 2);
  // Half the width of a tail on the left or right, which must fit between the rounded corners.
  const double side = std::min(tail, height - 2 * corner) / 2;

  graphics.moveTo(left + corner, top);
  if (hook == SpeechBubble::HOOK_TOP)
    drawTail(graphics, {middle - tail, top}, {middle, top - tail}, {middle, top});
  drawCorner(graphics, {right - corner, top}, {right, top}, {right, top + corner});

  if (hook == SpeechBubble::HOOK_RIGHT)
    drawTail(graphics, {right, -side}, {right + tail, side}, {right, side});
  drawCorner(graphics, {right, bottom - corner}, {right, bottom}, {right - corner, bottom});

  if (hook == SpeechBubble::HOOK_BOTTOM)
    drawTail(graphics, {middle, bottom}, {middle, bottom + tail}, {middle - tail, bottom});
  drawCorner(graphics, {left + corner, bottom}, {left, bottom}, {left, bottom - corner});

  if (hook == SpeechBubble::HOOK_LEFT)
    drawTail(graphics, {left, side}, {left - tail, side}, {left, -side});
  drawCorner(graphics, {left, top + corner}, {left, top}, {left + corner, top});
}

}  // namespace

SpeechBubble::SpeechBubble(std::string_view text, double x, double y, bool mirrored, Hook hook)
    : background_(make<Sprite>()), hook_(hook) {
  setPosition(x, y);
  mouseEnabled = mouseChildren = false;

  Art::fill(*this, "SpeechBubble");
  text_ = &child<TextField>("contentTxt");
  textY_ = text_->y();
  text_->setAutoSize(TextField::AutoSize::center);
  insert(background_, 0);
  if (mirrored) background_->setScaleX(-1);

  if (text.empty())
    setVisible(false);
  else
    showText(text);
}

void SpeechBubble::showText(std::string_view html, double fadeTime, double fadeDelay) {
  constexpr double margin = 12;
  Tween::stop(this);
  setVisible(true);
  setAlpha(0);
  text_->setHtmlText(html);
  const bool hasSeveralLines = text_->lineCount() > 1;
  text_->setY(hasSeveralLines ? -text_->height() / 2 : textY_);
  drawBG(text_->textWidth() + 2 * margin, text_->textHeight() + margin);

  // Shrink the bubble from a larger size while it appears, and fade it out after the delay.
  setScale(1.5);
  animate(this, 0.15, {.alpha = 1});
  animate(this, 0.3, {.scaleX = 1, .scaleY = 1}, {.ease = ease::backInOut});
  animate(this, fadeTime, {.alpha = 0},
          {.delay = fadeDelay, .done = [this] { setVisible(false); }});
}

void SpeechBubble::drawBG(double width, double height) {
  Graphics& graphics = background_->graphics();
  graphics.clear();
  graphics.line(2);
  // The gradient begins at the middle, so the upper half is white.
  graphics.linearGradient({{0xFFFFFF, 1, 0}, {0xCCCCCC, 1, 1}}, {0, 0}, {0, height});
  drawOutline(graphics, width, height, hook_);
}
