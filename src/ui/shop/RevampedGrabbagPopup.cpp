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

constexpr int MAX_AT_ONCE = 999;  // the server rejects purchases of more units

// Returns true if a single purchase can collect several free summons.
bool canCollectTogether(int free) { return free >= 2 && free <= MAX_AT_ONCE; }

// Formats a percentage with at most four characters, such as "12.5" or "0.25".
std::string shortPercentage(double percent) {
  // Round before cutting the text off, because floating-point errors would otherwise turn 4 into
  // 3.99.
  constexpr double precision = 1e6;
  const std::string digits = decimal(roundHalfUp(percent * precision) / precision);
  return digits.substr(0, 4);
}

// A prize with the chance of winning it.
class RevampedGrabbagPopupTile : public GameSprite {
 public:
  static constexpr double TILE_HEIGHT = 56;

  RevampedGrabbagPopupTile(const ItemLoot& entry, double totalWeight) {
    Art::fill(*this, "RevampedGrabbagPopupTile");
    Prizes::fillTile(*this, *entry.itemData);
    const double percent = 100 * entry.perc / totalWeight;
    child<TextField>("dropRateTxt").setText("%" + shortPercentage(percent));
  }
};

}  // namespace

RevampedGrabbagPopup::RevampedGrabbagPopup(const Ref<RevampedShopTile>& tile)
    : RevampedBundlePopupBase(tile, "RevampedGrabbagPopup", BasicWindowConstants::panelBlue),
      prizes_(RowList::in(content().child("placeholderPrizes"),
                          {.pitch = RevampedGrabbagPopupTile::TILE_HEIGHT, .scrollBar = false})) {
  Util::onClick(oneSummon(), this, [this] {
    buyItem(1);
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_BUY_SELECT);
  });
  Util::onClick(tenSummon(), this, [this] { buyItem(tenSummonQty()); });
  addAllFreeButton();

  addWatchButton();
  resize();
  updateContent();
}

// Keeps the button that collects all free summons only if there are several.
void RevampedGrabbagPopup::addAllFreeButton() {
  auto& button = content().child<StateButton>("allFreeBtn");
  if (!canCollectTogether(bundleRef()->freeBuys())) {
    button.detach();
    return;
  }

  allFreeBtn_ = &button;
  Util::onClick(button, this, [this] { buyItem(bundleRef()->freeBuys()); });
}

void RevampedGrabbagPopup::removeEventListeners() {
  oneSummon().off(event::click, this);
  tenSummon().off(event::click, this);
  if (allFreeBtn_) allFreeBtn_->off(event::click, this);
}

// Returns how many units the second button buys: ten, or all that are left if there is a limit.
int RevampedGrabbagPopup::tenSummonQty() const {
  const int left = buysRemaining();
  const bool isLimited = bundleRef()->limitRef.removableLimit() && left <= MAX_AT_ONCE;
  return isLimited ? left : 10;
}

void RevampedGrabbagPopup::updateContent() {
  Price::of(*bundleRef()).writeOn(oneSummon());
  showTenSummon();
  showPrizes();
  if (allFreeBtn_) updateAllFreeButton();
}

void RevampedGrabbagPopup::updateAllFreeButton() {
  const int free = bundleRef()->freeBuys();
  const bool available = canCollectTogether(free);
  Util::setButtonText(*allFreeBtn_, available ? std::to_string(free) + "x FREE" : "NO FREE");
  Util::enableButton(allFreeBtn_, available);
}

void RevampedGrabbagPopup::showTenSummon() {
  auto& label = content().child<TextField>("tenLabel");
  const int qty = tenSummonQty();
  const bool canBuySeveral = qty > 1 && !bundleRef()->costRef.isMoney;
  if (!canBuySeveral) {
    // They stay hidden until the popup is opened again.
    tenSummon().setVisible(false);
    label.setVisible(false);
    return;
  }

  Price::of(*bundleRef(), qty).writeOn(tenSummon());
  label.setText(tenSummonLabel());
}

std::string RevampedGrabbagPopup::tenSummonLabel() const {
  const int qty = tenSummonQty();
  const int free = bundleRef()->freeBuys();
  const int paid = bundleRef()->paidBuys(qty);
  if (free == 0 || paid == 0) return "x" + std::to_string(qty) + " SUMMON";

  return "x" + std::to_string(paid) + " SUMMON + " + std::to_string(free) + " FREE";
}

void RevampedGrabbagPopup::showPrizes() {
  // Include hidden prizes in the total, because they can be won as well.
  const double total = ItemLoot::getListPercTotal(bundleRef()->getItems(player().vipLevel()));
  const std::vector<ItemLoot> entries = shownContents();
  prizes_.setRows(static_cast<int>(entries.size()), [entries, total](int index) {
    return make<RevampedGrabbagPopupTile>(entries[index], total);
  });
}
