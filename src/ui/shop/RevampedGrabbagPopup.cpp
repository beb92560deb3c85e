#include "ui/shop/RevampedGrabbagPopup.h"

#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/shop/Price.h"
#include "ui/shop/Prizes.h"
#include "ui/shop/RevampedShopTile.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"

namespace {

constexpr int TEN = 10, MAX_AT_ONCE = 999;

bool severalFree(int free) { return free >= 2 && free <= MAX_AT_ONCE; }

// A prize with the chance of winning it.
class RevampedGrabbagPopupTile : public GameSprite {
 public:
  static constexpr double TILE_HEIGHT = 56;

  RevampedGrabbagPopupTile(const ItemLoot& entry, double totalWeight) {
    Art::fill(*this, "RevampedGrabbagPopupTile");
    Prizes::fillTile(*this, *entry.itemData);
    const double percent = 100 * entry.perc / totalWeight;
    // Round first, because floating-point errors would otherwise turn 4 into 3.99.
    constexpr double precision = 1e6;
    child<TextField>("dropRateTxt")
        .setText("%" + decimal(roundHalfUp(percent * precision) / precision).substr(0, 4));
  }
};

}  // namespace

RevampedGrabbagPopup::RevampedGrabbagPopup(const Ref<RevampedShopTile>& tile)
    : RevampedBundlePopupBase(tile, "RevampedGrabbagPopup", BasicWindowConstants::panelBlue),
      prizes_(RowList::in(content().child("placeholderPrizes"),
                          {.pitch = RevampedGrabbagPopupTile::TILE_HEIGHT, .scrollBar = false})),
      allFreeBtn_(&content().child<StateButton>("allFreeBtn")) {
  Util::onClick(oneSummon(), this, [this] {
    buyItem(1);
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_BUY_SELECT);
  });
  Util::onClick(tenSummon(), this, [this] { buyItem(many()); });
  Util::onClick(*allFreeBtn_, this, [this] { buyItem(bundleRef()->freeBuys()); });
  if (!severalFree(bundleRef()->freeBuys())) std::exchange(allFreeBtn_, nullptr)->detach();
  addWatchButton();
  resize();
  RevampedGrabbagPopup::updateContent();
}

void RevampedGrabbagPopup::removeEventListeners() {
  for (StateButton* button : {&oneSummon(), &tenSummon(), allFreeBtn_})
    if (button) button->off(event::click, this);
}

int RevampedGrabbagPopup::many() const {
  const int left = buysRemaining();
  return bundleRef()->limitRef.removableLimit() && left <= MAX_AT_ONCE ? left : TEN;
}

void RevampedGrabbagPopup::updateContent() {
  Price::of(*bundleRef()).writeOn(oneSummon());
  showTenSummon();
  showPrizes();
  if (allFreeBtn_) updateAllFreeButton();
}

void RevampedGrabbagPopup::updateAllFreeButton() {
  const int free = bundleRef()->freeBuys();
  const bool available = severalFree(free);
  Util::setButtonText(*allFreeBtn_, available ? std::to_string(free) + "x FREE" : "NO FREE");
  Util::enableButton(allFreeBtn_, available);
}

void RevampedGrabbagPopup::showTenSummon() {
  auto& label = content().child<TextField>("tenLabel");
  if (many() <= 1 || bundleRef()->costRef.isMoney) {
    tenSummon().setVisible(false);
    label.setVisible(false);
    return;
  }
  Price::of(*bundleRef(), many()).writeOn(tenSummon());
  const int free = bundleRef()->freeBuys(), paid = bundleRef()->paidBuys(many());
  label.setText(free > 0 && paid > 0
                    ? "x" + std::to_string(paid) + " SUMMON + " + std::to_string(free) + " FREE"
                    : "x" + std::to_string(many()) + " SUMMON");
}

void RevampedGrabbagPopup::showPrizes() {
  // Include hidden prizes in the total, because they can be won as well.
  const double total = ItemLoot::getListPercTotal(bundleRef()->getItems(player().vipLevel()));
  const std::vector<ItemLoot> entries = shownContents();
  prizes_.setRows(static_cast<int>(entries.size()), [entries, total](int index) {
    return make<RevampedGrabbagPopupTile>(entries[index], total);
  });
}
