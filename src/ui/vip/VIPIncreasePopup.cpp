/*
 * Writes the new level into the badge and the text, lets the badge pop up, and optionally fades
 * out and removes itself.
 */
#include "ui/vip/VIPIncreasePopup.h"

#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "utility/Format.h"

VIPIncreasePopup::VIPIncreasePopup(int level, Closing closing) : Celebration("VIPIncreasePopup") {
  Sprite& badge = child<Sprite>("vipBadge");
  badge.child<TextField>("vipLevel").setText(std::to_string(level));
  auto& text = child<TextField>("vipIncreaseTxt");
  text.setText(Util::fillIn(text.text(), "#", std::to_string(level)));

  // Read the artwork's scale before it is set to 0, because the animation must end there.
  const double scale = badge.scaleX();
  badge.setScale(0);
  animate(&badge, 0.5, {.scaleX = scale, .scaleY = scale}, {.ease = ease::backOut});
  if (closing == BY_ITSELF)
    animate(this, 2.5, {.alpha = 0}, {.delay = 0.7, .done = [this] { remove(); }});
}
