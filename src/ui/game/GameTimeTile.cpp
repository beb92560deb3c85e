/*
 * Fills a tile with its artwork and updates its icon, bar and time text; clicks reach the virtual
 * onClick() only if the tile was created as clickable.
 */
#include "ui/game/GameTimeTile.h"

#include "runtime/art/Art.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

GameTimeTile::GameTimeTile(bool clickable) {
  Art::fill(*this, "GameTimeTile");
  if (!clickable) return;
  Util::makeClickable(*this, {.over = 30});
  on(event::click, this, &GameTimeTile::onClick);
}

void GameTimeTile::setAsset(const std::string& icon) {
  Util::showPicture(child("placeholderIcon"), icon);
}

void GameTimeTile::setTime(double remaining, double total) {
  // A total of 0 gives an empty bar instead of a division by zero. 15000 of 60000 gives 0.25, and
  // 70000 of 60000 is limited to 1.
  const double ratio = total > 0 ? std::clamp(remaining / total, 0.0, 1.0) : 0;
  child("timeBar").setScaleX(ratio);
  child("timeBar").setVisible(ratio > 0);
  child<TextField>("timeTxt").setText(Util::timeAbbreviation(remaining / 1000));
}
