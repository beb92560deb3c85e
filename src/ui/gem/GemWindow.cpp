/*
 * Shows a gem's picture, stars and stats, either as part of another window or in a window of its
 * own, which is registered at startup as the opener for gems. The equipment type is fixed on
 * construction, while show() can switch gems later.
 */
#include "ui/gem/GemWindow.h"

#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/equipment/EquipmentShowcase.h"
#include "ui/item/StatLines.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"

namespace {

const AtStartup registration([] {
  DialogManager::openers().gem = [](const Record<GemRef>& gem) {
    return make<RevampedGemWindow>(gem);
  };
});

constexpr int NO_EQUIPMENT = -1;

}  // namespace

GemWindow::GemWindow(const Record<GemRef>& gem, const EquipmentData* piece)
    : equipmentType_(piece ? piece->equipmentRef()->equipmentType() : NO_EQUIPMENT) {
  Art::fill(*this, "GemWindow");
  stats_ = &Util::showNew<StatLines>(child("placeholderStats"), StatLines::gem);
  show(gem);
}

// Null is allowed: the hint appears and the stats are those of an empty PetBonusStats.
void GemWindow::show(const Record<GemRef>& gem) {
  showPictureAndStars(*this, gem.get());
  child("hintTxt").setVisible(!gem);
  stats_->setValues(gem ? gem->getStatsForEquipType(equipmentType_) : PetBonusStats());
}

// Unlike GemWindow, this needs a gem, because the title reads its name.
RevampedGemWindow::RevampedGemWindow(const Record<GemRef>& gem, const EquipmentData* piece,
                                     bool canClaim)
    : BasicWindow({.title = gem->name()}) {
  setContent(make<GemWindow>(gem, piece));
  if (!canClaim) return;

  // There is nothing to request, so the button only closes the window.
  const auto button = Util::standardButton("StandardGreenButton", "claimBtn", "Claim");
  button->on(event::click, this, &BasicWindow::close);
  setBottomContent(button);
}
