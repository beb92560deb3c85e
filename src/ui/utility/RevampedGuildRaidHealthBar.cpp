/*
 * Draws a value as a share of its maximum, with a progress bar under a text field. Setting a value
 * stops a running animation and updates text, colour and fill at once. Animating stores the new
 * value immediately, so the fill lags behind it until the tween ends. Both ways end in the same
 * fill step, which also picks the colour.
 */
#include "ui/utility/RevampedGuildRaidHealthBar.h"

#include <algorithm>
#include <cmath>

#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Tween.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

RevampedGuildRaidHealthBar::RevampedGuildRaidHealthBar(double max, double current, double width,
                                                       double height,
                                                       const HealthBarOptions& options)
    : max_(max),
      options_(options),
      bar_(add(make<ProgressBar>(0, width, height))),
      text_(add(make<TextField>(width, height))) {
  mouseEnabled = mouseChildren = false;
  bar_.setPosition(width / 2, height / 2);
  if (options.innerImage) bar_.setPicture(options.innerImage);

  constexpr double smallest = 8, largest = 18;
  // For example, a height of 20 gives size 14, while 10 gives 7, raised to 8, and 30 gives 21,
  // lowered to 18.
  const double fontSize = std::clamp(std::floor(height * 0.72), smallest, largest);
  text_.setFormat({.font = "Lilita One", .size = fontSize, .align = TextAlign::center});
  text_.setEffect(TextEffect::shadow());
  text_.setY((height - text_.format().lineHeight()) / 2);
  setHealth(current);
}

RevampedGuildRaidHealthBar& RevampedGuildRaidHealthBar::in(DisplayObject& placeholder, double max,
                                                           double current,
                                                           const HealthBarOptions& options) {
  const Rect box = Util::vacate(placeholder);
  return Util::showNew<RevampedGuildRaidHealthBar>(placeholder, max, current, box.width, box.height,
                                                   options);
}

double RevampedGuildRaidHealthBar::ratio() const {
  const double ratio = current_ / max_;
  // With a maximum of 0, 0/0 is NaN, which fails this comparison and gives an empty bar, while 5/0
  // is infinite and gives a full one.
  return ratio > 0 ? std::min(ratio, 1.0) : 0;
}

void RevampedGuildRaidHealthBar::showFill(double ratio) {
  if (!customColors_) showColors(ratio);
  bar_.setProgress(ratio);
}

void RevampedGuildRaidHealthBar::showColors(double ratio) {
  // Each limit belongs to the lower colour: 40 of 100 is red, 80 is yellow and 81 is green.
  if (options_.showHealth || ratio <= 0.4)
    bar_.setColors(0xFF4A3D, 0xBE000A);  // red
  else if (ratio <= 0.8)
    bar_.setColors(0xFFF000, 0xCDBE00);  // yellow
  else
    bar_.setColors(0x7DFA3C, 0x009600);  // green
}

std::string RevampedGuildRaidHealthBar::caption() const {
  if (options_.usePercent) return decimal(Util::wholePercent(ratio())) + "%";
  if (!options_.showHealth) return "";
  return Util::numberFormat(current_) + "/" + Util::numberFormat(max_) + " " + options_.healthName;
}

void RevampedGuildRaidHealthBar::setHealth(double value) {
  // Must come first, or a running tween would overwrite the new fill on its next step.
  Tween::stop(&bar_);
  current_ = std::max(value, 0.0);
  const bool reached = current_ == max_ && !options_.maxHealthCustom.empty();
  setText(reached ? options_.maxHealthCustom : caption());
  showFill(ratio());
}

void RevampedGuildRaidHealthBar::setMaxValue(double max) {
  max_ = max;
  // Refreshes text and fill for the new maximum, and ends a running animation at its target.
  setHealth(current_);
}

void RevampedGuildRaidHealthBar::setCustomColors(Color light, Color dark) {
  // From now on showFill() leaves the colours alone, also during animations.
  customColors_ = true;
  bar_.setColors(light, dark);
}

void RevampedGuildRaidHealthBar::setText(const std::string& text) {
  text_.setText(text);
  Util::resizeText(text_, 8);
}

void RevampedGuildRaidHealthBar::tweenToValue(double value, std::function<void()> done,
                                              double delay) {
  // Compares with the target, not the displayed fill, so an animation already heading there
  // continues and `done` runs at once, without the delay.
  if (value == current_) {
    if (done) done();
    return;
  }
  current_ = value;
  animateFill(std::move(done), delay);
  // Change the text when the bar begins to move.
  Loop::later(delay, this, [this] {
    // Built after the delay, so it shows the latest value if another arrived meanwhile. An empty
    // caption keeps the text set before.
    const std::string text = caption();
    if (!text.empty()) setText(text);
  });
}

// Moves the fill from the displayed value to the current one.
void RevampedGuildRaidHealthBar::animateFill(std::function<void()> done, double delay) {
  constexpr double seconds = 0.4;
  // If another value interrupts the animation, call `done` a moment later, when the animation to
  // that value has started, because `done` may start yet another one.
  const auto interrupted = [this, done] {
    if (done) Loop::later(0, this, done);
  };

  Tween::stop(&bar_);
  // Starts from the displayed progress, so an interrupted fill continues without a jump.
  Tween::value(&bar_, bar_.progress(), ratio(), seconds, [this](double ratio) { showFill(ratio); },
               {.delay = delay, .done = std::move(done), .stopped = interrupted});
}
