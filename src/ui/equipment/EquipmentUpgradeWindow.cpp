/*
 * Lets the player give up spare equipment to raise the quality of one target piece. A click in the
 * browser or on the strip goes through toggle(), which changes chosen_, and the tile marks, the
 * strip and the figures are then refreshed from that list. The outcome is never stored: choose()
 * and update() each compute an EquipmentUpgrade afresh from target_ and chosen_. The upgrade
 * button leads through a check of the cost and a question to send(), and the reply closes this
 * window and opens one with the upgraded piece.
 */
#include "ui/equipment/EquipmentUpgradeWindow.h"

#include <algorithm>

#include "dalcs/EquipmentDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/equipment/EquipmentUpgrade.h"
#include "model/item/ItemReplies.h"
#include "model/lang/LangBook.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/equipment/EquipmentSelectWindow.h"
#include "ui/equipment/EquipmentWindow.h"
#include "ui/item/GoldCost.h"
#include "ui/item/ItemBrowser.h"
#include "ui/item/SortDropdown.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"

namespace {

Ref<SortDropdown> createSortDropdown() {
  using enum ItemSortKey;
  // Orders run from high to low unless `ascending` is set, so "New" and "Old" share the key uid.
  // Pieces of equal quality are ordered by id.
  const std::vector<SortDropdown::Order> orders{{.label = "New", .keys = {uid}},
                                                {.label = "Old", .keys = {uid}, .ascending = true},
                                                {.label = "Quality", .keys = {quality, id}}};
  return make<SortDropdown>(orders, &SaveState::equipment_upgrade_window_sort_preferences,
                            &SaveState::setEquipment_upgrade_window_sort_preferences);
}

}  // namespace

EquipmentUpgradeWindow::EquipmentUpgradeWindow(const Ref<EquipmentData>& target) : target_(target) {
  Art::fill(*this, "EquipmentUpgradeWindow");
  showcase_ = &Util::showNew<EquipmentShowcase>(child("placeholderShowcase"),
                                                EquipmentShowcase::Parts{.sockets = false});
  showcase_->show(target);
  stats_ = &Util::showNew<StatLines>(child("placeholderStats"), StatLines::equipment);
  // The values stay those of the unchanged target. update() only sets the differences beside them.
  stats_->setValues(target->bonuses());
  child<TextField>("qualityCurrentTxt").setText(target->qualityDisplay());

  auto& button = child<StateButton>("upgradeBtn");
  Util::onClick(button, this, &EquipmentUpgradeWindow::onUpgrade);
  cost_ = &Util::showNew<GoldCost>(child("placeholderCost"), button);

  strip_ = &RowList::in(child("placeholderExchangePanel"), {.pitch = 65, .horizontal = true});
  strip_->useArrows(child("leftBtn"), child("rightBtn"));
  strip_->setEmptyText("Pick the pieces to give up.");
  createBrowser();
  // With nothing chosen yet, this leaves the upgrade button disabled.
  update();
}

// Leaves out the target itself and the pieces that a pet is wearing, so that neither can be
// consumed.
ItemList EquipmentUpgradeWindow::sparePieces() const {
  ItemList spare;
  for (const Ref<EquipmentData>& piece : player().equipment())
    if (piece != target_ && !player().getEquippedPet(piece->uid())) spare.push_back(piece);
  return spare;
}

void EquipmentUpgradeWindow::createBrowser() {
  // The spare pieces are collected once, here. Each later call of `offered` only sorts that copy
  // by the order chosen in the dropdown.
  const auto order = createSortDropdown();
  // Offer the same pieces until the window closes, even if the player receives more.
  const auto offered = [order, spare = sparePieces()] { return order->sorted(spare); };
  const auto toggleItem = [this](const Ref<ItemData>& item) {
    toggle(static_cast<EquipmentData*>(item.get()));  // sparePieces() contains only equipment
  };
  browser_ =
      &ItemBrowser::in(child("placeholderBrowser"),
                       {.dropdown = order,
                        .items = offered,
                        .clicked = toggleItem,
                        .emptyText = "An upgrade uses up spare equipment, and you don't have any.",
                        .mark = [this](ItemTile& tile) { markTile(tile); }});
}

void EquipmentUpgradeWindow::markTile(ItemTile& tile) const {
  const bool chosen = isChosen(tile.itemData());
  if (chosen)
    tile.disable();
  else
    tile.enable();
  tile.setClickable();  // a click on a chosen piece takes it back
  // Also fade the picture, because the red tint is hard to see on orange and red cards.
  tile.child("placeholderThumbnail").setAlpha(chosen ? 0.3 : 1);
}

// Compares addresses, not uids. This works because the browser and chosen_ refer to the same
// objects from the player's equipment.
bool EquipmentUpgradeWindow::isChosen(const ItemData* piece) const {
  return std::ranges::any_of(chosen_, [piece](const auto& each) { return each.get() == piece; });
}

// Serves both lists. The strip contains only chosen pieces, so a click there takes the piece back.
void EquipmentUpgradeWindow::toggle(const Ref<EquipmentData>& piece) {
  if (isChosen(piece))
    takeBack(piece);
  else
    choose(piece);
}

void EquipmentUpgradeWindow::choose(const Ref<EquipmentData>& piece) {
  // This looks at the pieces chosen so far, without the new one. The piece that reaches the best
  // quality is therefore still accepted, and the one after it is refused with a message.
  const EquipmentUpgrade upgrade(*target_, chosen_);
  const bool hasBestQuality = !EquipmentUpgrade::isPossible(*upgrade.result);
  if (hasBestQuality) {
    DialogManager::showError(LangBook::lookupString("error", "max_quality"));
    return;
  }

  chosen_.push_back(piece);
  browser_->markTiles();
  showStrip();
  // The strip must be refilled before this line. The new piece is last in chosen_, so it has the
  // last index: 2 when three pieces are chosen.
  Util::tweenIn(strip_->reveal(strip_->count() - 1), {.dx = 30});
  update();
}

void EquipmentUpgradeWindow::takeBack(const Ref<EquipmentData>& piece) {
  std::erase(chosen_, piece);
  browser_->markTiles();
  showStrip();
  update();
}

void EquipmentUpgradeWindow::showStrip() {
  strip_->refill(static_cast<int>(chosen_.size()), [this](int index) {
    const auto tile = make<ItemTileSmall>(chosen_[index]);
    tile->loadAssets();
    // Capture the piece and not its index, since indices shift when an earlier piece is taken
    // back. The copy also keeps takeBack() from being handed a reference into chosen_ while it
    // erases from that list.
    tile->on(event::click, this, [this, piece = chosen_[index]] { toggle(piece); });
    return tile;
  });
}

void EquipmentUpgradeWindow::update() {
  const EquipmentUpgrade upgrade(*target_, chosen_);
  const EquipmentData& result = *upgrade.result;
  const double gain = result.qualityPerc() - target_->qualityPerc();
  // The gain is a fraction. For 0.12346, the product 1234.6 rounds to 1235, which gives 12.35 and
  // the text "+12.35%".
  const double percent = roundHalfUp(gain * 10000) / 100;  // with two decimals

  child<TextField>("qualityNextTxt").setText(result.qualityDisplay());
  child<TextField>("qualityBonusTxt").setText("+" + decimal(percent) + "%");
  // Only the bar moves. The quality text in the showcase keeps the current value, so the player
  // can compare the two.
  showcase_->previewQuality(result.quality());
  stats_->setDifferences(result.bonuses(), target_->bonuses());
  cost_->setCost(upgrade.cost);
  Util::enableButton(&child("upgradeBtn"), !chosen_.empty());
}

void EquipmentUpgradeWindow::onUpgrade() {
  // Check the gold before asking, so that the player doesn't confirm an upgrade that they can't
  // pay for.
  const bool canPay =
      cost_->check(LangBook::lookupString("equipment", "upgrade_insufficient_gold_msg"));
  if (!canPay) return;

  DialogManager::ask(
      LangBook::lookupString("equipment", "upgrade_title"),
      LangBook::lookupString("equipment", "upgrade_msg", target_->itemRef()->coloredName()), this,
      [this] { send(); });
}

void EquipmentUpgradeWindow::send() {
  std::vector<int> uids;
  for (const Ref<EquipmentData>& piece : chosen_) uids.push_back(piece->uid());
  // `apply` captures nothing from this window and writes the reply into the player's data.
  // onUpgraded() deals with the windows.
  ask(EquipmentDALC::doUpgradeQuality(*target_, uids), this, &EquipmentUpgradeWindow::onUpgraded,
      {.apply = [](DALCEvent& reply) { applyQualityUpgrade(player(), reply.esob); }});
}

// Closes the windows that show the old quality, and shows the upgraded piece in a new one.
void EquipmentUpgradeWindow::onUpgraded(DALCEvent& reply) {
  // The lines below use the reply and the player's data but no members of this window, which is
  // closing by then.
  dispatch(event::complete);  // closes this window
  if (auto* chooser = DialogManager::getDialogByClass<RevampedEquipmentSelectWindow>())
    chooser->close();
  // The new window takes the place of the old details, which disappear without an animation.
  if (auto* details = DialogManager::getDialogByClass<RevampedEquipmentWindow>()) details->remove();

  const int uid = reply.esob.getInteger(EsConstants::EQUIPMENT_UID);
  const Ref<EquipmentData> piece = player().getEquipment(uid);
  if (!piece) return;
  // `forceLoot` gives a window without buttons and without the quality bar, so it only presents
  // the result.
  const auto window =
      make<RevampedEquipmentWindow>(piece, EquipmentWindowOptions{.forceLoot = true});
  DialogManager::showDialog(window);
  // The animation waits for a moment by itself, so it can be requested as soon as the window is
  // shown.
  window->equipmentWindow().showcase().celebrate();
}

RevampedEquipmentUpgradeWindow::RevampedEquipmentUpgradeWindow(const Ref<EquipmentData>& target)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSlanted, .title = "Upgrade"}) {
  setContent(make<EquipmentUpgradeWindow>(target));
  // The content must be set first, because content() is what the listener is attached to.
  content().on(event::complete, this, [this] { closeWindow(); });
}
