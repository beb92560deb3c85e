#include "ui/vip/VIPBonusPoints.h"

#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"
#include "utility/Format.h"

static const bool defined = (Art::define<VIPBonusPoints>("VIPBonusPoints"), true);

VIPBonusPoints::VIPBonusPoints() { Art::fill(*this, "VIPBonusPoints"); }

void VIPBonusPoints::setBonus(int points) {
  auto& text = child<TextField>("bonusTxt");
  Util::setFittedText(text, Util::numberFormat(points) + " Points");
}
