#include "ui/battle/BattleDisplayText.h"

#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Random.h"

namespace {

// With a larger POP_SCALE, a number would hide the words above it.
constexpr double POP_SCALE = 2.2, REST_SCALE = 1.5, FLASH_SECONDS = 0.05;
constexpr double MAX_ROOM = 125;  // room for the text of three hits

// Converts a colour such as "FF0000".
Color parseColor(const std::string& hex) {
  constexpr int base = 16;
  return std::strtoul(hex.c_str(), nullptr, base);
}

// Places the icon before the text, and centres both together.
void placeIcon(DisplayObject& icon, TextField& text) {
  const double halfIcon = icon.width() / 2;
  text.setX(text.x() + halfIcon);
  icon.setX(text.x() - halfIcon);
}

}  // namespace

BattleDisplayText::BattleDisplayText(const std::string& text, const std::string& color,
                                     FloatingText look)
    : look_(std::move(look)), color_(parseColor(color)) {
  Art::fill(*this, "BattleDisplayText");
  Util::disableInput(this);
  auto& field = child<TextField>("displayTxt");
  field.setHtmlText(text);
  if (!look_.icon.empty()) {
    DisplayObject& icon = child(look_.iconPlus ? "iconPlus" : "iconMinus");
    placeIcon(icon, field);
    Util::showPicture(icon, look_.icon);
  }

  setPosition(look_.x, look_.y);
  setVisible(false);
  if (look_.delay > 0)
    Loop::later(look_.delay, this, [this] { display(); });
  else
    display();
}

void BattleDisplayText::display() {
  setVisible(true);
  moveAtRandom();
  startWhite();
  popUp();
  riseAndFade();
}

// Moves the text to a random place within its `spread`.
void BattleDisplayText::moveAtRandom() {
  const double reach = look_.spread / 2;
  const double newX = Util::randomNumber(x() - reach, x() + reach);
  const double newY = Util::randomNumber(y() - reach, y() + reach);
  setPosition(newX, newY);
}

// Shows white letters for a moment. Util::flash() would also turn the outline white, which would
// make the text unreadable.
void BattleDisplayText::startWhite() {
  Loop::later(FLASH_SECONDS, this, [this] { Util::colorize(&child("displayTxt"), color_); });
}

// Enlarges the text, and lets it shrink to its normal size.
void BattleDisplayText::popUp() {
  constexpr double seconds = 0.5;
  setScale(POP_SCALE * look_.scale);
  Tween::value(this, POP_SCALE, REST_SCALE, seconds, [this](double size) { resize(size); },
               {.ease = ease::backInOut});
}

// Lets the text rise all the time, and fade out during the last third.
void BattleDisplayText::riseAndFade() {
  const double seconds = look_.duration;
  const double fadeSeconds = seconds / 3;
  const double secondsBeforeFade = seconds * 2 / 3;
  animate(this, fadeSeconds, {.alpha = 0}, {.delay = secondsBeforeFade, .ease = ease::backOut});
  animate(this, seconds, {.y = y() + look_.rise}, {.done = [this] { remove(); }});
}

// Only the newest text is enlarged.
void BattleDisplayText::resize(double size) {
  const bool hasMadeRoom = room_ > 0;
  setScale((hasMadeRoom ? REST_SCALE : size) * look_.scale);
}

void BattleDisplayText::makeRoom(double height) {
  room_ += height;
  if (room_ > MAX_ROOM) return remove();
  Tween::value(this, -shift().y, room_, 0.2, [this](double room) { setShift({0, -room}); });
}
