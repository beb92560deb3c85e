/*
 * Fills a popup with an offer's description, contents, time limit and price. The constructor sets
 * up the parts that stay fixed, then calls updateContent(), which the base class calls again after
 * attempts to buy and changes of the VIP level to redraw the price, the limit and the tiles. A
 * click on the buy button asks the base class to buy one unit.
 */
#include "ui/shop/RevampedBundlePopup.h"

#include "runtime/art/Art.h"
#include "ui/shop/Price.h"
#include "ui/shop/Prizes.h"
#include "ui/shop/RevampedShopTile.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/RowList.h"
#include "ui/vip/VIPBonusPoints.h"

namespace {

class BundleItemTile : public GameSprite {
 public:
  static constexpr double TILE_WIDTH = 106;

  explicit BundleItemTile(const ItemLoot& entry) {
    Art::fill(*this, "BundleItemTile");
    child("vipBadge").setVisible(entry.vipLevel > 0);
    Prizes::fillTile(*this, *entry.itemData);
  }
};

}  // namespace

// The base constructor loads the content, so buyButton_ and items_ can look up their children in
// it.
RevampedBundlePopup::RevampedBundlePopup(const Ref<RevampedShopTile>& tile)
    : RevampedBundlePopupBase(tile, "RevampedBundlePopup", BasicWindowConstants::panelSmall),
      buyButton_(content().child<StateButton>("buyBtn")),
      items_(RowList::in(
          content().child("placeholderItems"),
          {.pitch = BundleItemTile::TILE_WIDTH, .horizontal = true, .centered = true})) {
  showTimeLeft();
  describe();

  auto& points = content().child<VIPBonusPoints>("vipBonus");
  points.setVisible(bundleRef()->costRef.isMoney);
  points.setBonus(bundleRef()->vipExp);

  // Make room for the button to watch a video.
  if (addWatchButton()) buyButton_.setX(buyButton_.x() - buyButton_.width() / 2);
  Util::onClick(buyButton_, this, &RevampedBundlePopup::onClick);
  updateContent();
}

void RevampedBundlePopup::showTimeLeft() {
  const auto write = [](double seconds) -> std::string {
    if (seconds <= 0) return "";
    return "EXPIRES: " + Util::prettyTimeFormat(seconds);
  };
  const auto countdown = make<CountDownTimer>(&content().child<TextField>("expireText"), write);
  countdown->setCountDown(tile_->timeRemaining());
}

void RevampedBundlePopup::describe() {
  auto& description = content().child<TextField>("descTxt");
  Util::setCenteredHtml(description, bundleRef()->purchaseDesc);

  // Move the description up if there is nothing above it.
  const bool hasLimit = !specialText().empty() || tile_->timeRemaining() > 0;
  // Shifts the text relative to its current position, so this must run only once, from the
  // constructor. With y at 120 and a height of 30, the text moves to 90.
  if (!hasLimit) description.setY(description.y() - content().child("specialText").height());
}

void RevampedBundlePopup::updateContent() {
  Price::of(*bundleRef()).writeOn(buyButton_);
  Util::setFittedText(content().child<TextField>("specialText"), specialText());
  content().child("specialBG").setVisible(!specialText().empty());
  createTiles();
}

void RevampedBundlePopup::createTiles() {
  // Read again on each update, because the contents depend on the player's VIP level.
  const std::vector<ItemLoot> entries = shownContents();
  // The lambda keeps its own copy of the entries, so it doesn't depend on this function's local
  // variable.
  items_.setRows(static_cast<int>(entries.size()),
                 [entries](int index) { return make<BundleItemTile>(entries[index]); });
}

void RevampedBundlePopup::onClick() { buyItem(1); }
