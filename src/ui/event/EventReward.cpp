/*
 * Turns an event's reward tiers into labels and draws their items as right-aligned rows of tiles.
 * rankTiers() runs both rank tables through addTiers(), which gets the text from a label function
 * and marks the player's tier. showRewards() and EventRewardsTile::showItems() fill a row
 * completely before they pass it to showAtEnd(), which scales and places it.
 */
#include "ui/event/EventReward.h"

#include "runtime/art/Art.h"
#include "ui/item/ItemTile.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Aligns the rewards to the right, so that they form columns in a list.
void showAtEnd(DisplayObject& placeholder, const Ref<Sprite>& row) {
  Util::showIn(placeholder, row, Fit::shrink);
  // showIn() must come first, because the row needs a parent and its final scale before the gap
  // can be measured. Both edges are in the box's coordinates: if the box ends at 200 and the row
  // at 150, the row moves by 50.
  const Sprite* box = row->parent();
  const double space = box->bounds().right() - row->bounds(box).right();
  row->setX(row->x() + space);
}

// Returns the best rank of a tier. Tiers without a minimum start at the top.
int firstRankOf(const EventRewardRef& tier) { return tier.min == ANY_VALUE.min ? 1 : tier.min; }

}  // namespace

EventReward::EventReward(const Ref<ItemData>& item) {
  Art::fill(*this, "EventReward");
  Util::showPicture(child("placeholderImage"), item->itemRef()->thumbnail());
  Util::setFittedText(child<TextField>("qtyTxt"), "x" + Util::numberFormat(item->qty()));
  // An item without a quantity shows just its picture instead of "x0".
  child("qtyTxt").setVisible(item->qty() > 0);
  Util::makeClickable(*this);
  Util::onClick(*this, this, [item] { DialogManager::showItemData(item); });
}

void showRewards(DisplayObject& placeholder, const ItemList& items) {
  const auto row = make<Sprite>();
  for (const Ref<ItemData>& item : items) Util::addToRow(*row, make<EventReward>(item), 4);
  showAtEnd(placeholder, row);
}

std::string placesOf(const EventRewardRef& tier, std::string (*format)(int)) {
  const std::string first = format(firstRankOf(tier));
  const bool hasMaximum = tier.max != ANY_VALUE.max;
  if (!hasMaximum) return first + "+";
  // Compares with the adjusted minimum, so that a tier without a minimum and with a maximum of 1
  // gives "1" and not "1-1".
  if (tier.max == firstRankOf(tier)) return first;
  return first + "-" + format(tier.max);
}

std::string percentilesOf(const EventRewardRef& tier) {
  const int first = firstRankOf(tier);
  const int last = std::min(tier.max, 100);  // tiers without a maximum end at 100 %
  if (last == first) return std::to_string(first) + "%";
  return std::to_string(first) + "-" + std::to_string(last) + "%";
}

static void addTiers(std::vector<RewardTier>& tiers, const std::optional<EventRewards>& rewards,
                     int ownRank, std::string (*label)(const EventRewardRef&)) {
  if (!rewards) return;
  for (const EventRewardRef& tier : rewards->rewards()) {
    // A rank of 0 means that the player isn't ranked in this table, so it must not match a tier
    // without a minimum.
    const bool isOwn = ownRank > 0 && tier.holds(ownRank);
    tiers.push_back({label(tier), tier.items, isOwn});
  }
}

std::vector<RewardTier> rankTiers(const EventRef& event, int ownPlace, int ownPercentile,
                                  std::string (*placeLabel)(const EventRewardRef&)) {
  std::vector<RewardTier> tiers;
  addTiers(tiers, event.rankRewards(), ownPlace, placeLabel);
  addTiers(tiers, event.percentRewards(), ownPercentile, percentilesOf);
  return tiers;
}

EventRewardsTile::EventRewardsTile(const std::string& label, const ItemList& items, bool active,
                                   Cup cup) {
  Art::fill(*this, "EventRewardsTile");
  TextField& bounds = child<TextField>("minMaxTxt");
  if (active) bounds.setTextColor(Util::LIGHT_GREEN);
  Util::setFittedText(bounds, label);
  child("borderActive").setVisible(active);
  // Exactly one cup is visible, because the three tests compare the same value.
  child("bronzeCup").setVisible(cup == Cup::bronze);
  child("silverCup").setVisible(cup == Cup::silver);
  child("goldCup").setVisible(cup == Cup::gold);
  showItems(items);
}

void EventRewardsTile::showItems(const ItemList& items) {
  const auto row = make<Sprite>();
  for (const Ref<ItemData>& item : items) {
    const auto tile = make<ItemTileSmall>(item, ItemTileOptions{.forceLoot = true});
    tile->loadAssets();
    tile->setViewable();
    Util::addToRow(*row, tile, 4);
  }
  showAtEnd(child("placeholderItems"), row);
}
