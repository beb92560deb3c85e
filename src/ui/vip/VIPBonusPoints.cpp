/*
 * Draws itself from its artwork, registers its class under that artwork's name at startup, and
 * fits the formatted number of points into the text field.
 */
#include "ui/vip/VIPBonusPoints.h"

#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/utility/Captions.h"
#include "utility/Format.h"

const AtStartup registration([] { Art::define<VIPBonusPoints>("VIPBonusPoints"); });

VIPBonusPoints::VIPBonusPoints() { Art::fill(*this, "VIPBonusPoints"); }

void VIPBonusPoints::setBonus(int points) {
  auto& text = child<TextField>("bonusTxt");
  Util::setFittedText(text, Util::numberFormat(points) + " Points");
}
