/*
 * Lets the player pick a piece of equipment for one slot of a pet, and reports the decision
 * through events without changing the pet itself. setSelection() is the hub: it moves the listener
 * to the new piece, refreshes the showcase, tiles, stats and buttons, and dispatches `change`.
 * Binding, replacing and removing each ask first and then dispatch `select` or `clear`. The
 * surrounding window passes these two on and closes, and it renews its title on `change`. The worn
 * piece is read once, in the constructor, and serves as the basis for comparison.
 */
#include "ui/equipment/EquipmentSelectWindow.h"

#include <algorithm>

#include "model/character/CurrentPlayer.h"
#include "model/equipment/EquipmentUpgrade.h"
#include "model/error/ErrorCode.h"
#include "model/lang/LangBook.h"
#include "model/rarity/RarityBook.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "ui/equipment/EquipmentShowcase.h"
#include "ui/equipment/EquipmentUpgradeWindow.h"
#include "ui/item/ItemBrowser.h"
#include "ui/item/SortDropdown.h"
#include "ui/item/StatLines.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

template <class... A>
std::string text(const char* key, const A&... arguments) {
  return LangBook::lookupString("equipment", key, arguments...);
}

void showSocketsInsteadOfQuality(ItemTile& tile) {
  tile.addSlotsToItemTile();
  tile.removeValueText();
}

}  // namespace

EquipmentSelectWindow::EquipmentSelectWindow(int slot, Subtypes subtypes, const Ref<PetData>& pet)
    : slot_(slot), subtypes_(std::move(subtypes)), pet_(pet), worn_(pet->getEquipmentSlot(slot)) {
  Art::fill(*this, "EquipmentSelectWindow");
  showcase_ =
      &Util::showNew<EquipmentShowcase>(child("placeholderShowcase"), EquipmentShowcase::Parts{});
  stats_ = &Util::showNew<StatLines>(child("placeholderStats"), StatLines::equipment);
  createBrowser();
  Util::onClick(child("equipBtn"), this, &EquipmentSelectWindow::askToBind);
  Util::onClick(child("replaceBtn"), this, &EquipmentSelectWindow::askToReplace);
  Util::onClick(child("upgradeBtn"), this, &EquipmentSelectWindow::onUpgrade);
  Util::onClick(child("bonusesBtn"), this, &EquipmentSelectWindow::onBonuses);
  // Must come last, because setSelection() uses the showcase, the stats and the browser. If the
  // slot is empty, worn_ is null and the window starts without a selection.
  setSelection(worn_);
}

ItemList EquipmentSelectWindow::pieces() const {
  ItemList found;
  for (const Ref<EquipmentData>& piece : player().equipment()) {
    if (piece->equipmentRef()->equipmentType() != slot_) continue;

    // Equipment without a subtype fits every pet.
    const Record<EquipmentSubtypeRef>& subtype = piece->equipmentRef()->equipmentSubtype();
    // Without a list in subtypes_, every subtype fits. With an empty list, only pieces without a
    // subtype do.
    const bool fits = !subtype || !subtypes_ || std::ranges::count(*subtypes_, subtype) > 0;
    // Pieces worn by other pets are left out. The one this pet wears stays in the list, so that it
    // can be selected and removed.
    const Ref<PetData> wearer = player().getEquippedPet(piece->uid());
    const bool isFree = !wearer || wearer == pet_;
    if (fits && isFree) found.push_back(piece);
  }
  return found;
}

void EquipmentSelectWindow::createBrowser() {
  const auto order =
      make<SortDropdown>(std::vector<SortDropdown::Order>{{"New", {ItemSortKey::uid}}},
                         &SaveState::equipment_select_window_sort_preferences,
                         &SaveState::setEquipment_select_window_sort_preferences);
  const auto select = [this](const Ref<ItemData>& item) {
    setSelection(static_cast<EquipmentData*>(item.get()));  // pieces() contains only equipment
  };
  // The items are given as a function, so the pieces are filtered and sorted anew whenever the
  // browser asks for them.
  browser_ =
      &ItemBrowser::in(child("placeholderBrowser"),
                       {.dropdown = order,
                        .items = [this, order] { return order->sorted(pieces()); },
                        .clicked = select,
                        .emptyText = "You have no spare piece for this slot. Battles bring more.",
                        .prepare = showSocketsInsteadOfQuality,
                        .mark = [this](ItemTile& tile) { markTile(tile); }});
}

void EquipmentSelectWindow::markTile(ItemTile& tile) const {
  // Also called with false, so that the tile selected before loses its mark.
  tile.setSelected(tile.itemData() == selected_);
  if (tile.isEquipped()) tile.highlightMe();
}

void EquipmentSelectWindow::setSelection(const Ref<EquipmentData>& piece) {
  // Stop listening to the old piece, or its changes would still refresh this window after another
  // piece was selected.
  if (selected_) selected_->off(event::change, this);
  selected_ = piece;
  if (selected_) selected_->on(event::change, this, &EquipmentSelectWindow::onPieceChange);

  showcase_->show(piece);
  // A new selection changes only the marks, not the pieces in the list, so the tiles needn't be
  // rebuilt.
  browser_->markTiles();
  update();
  // Dispatched last, so that listeners such as showTitle() find the new selection in place.
  dispatch(event::change);
}

// Unlike a new selection, a change to the piece itself can affect its tile and its place in the
// order, so the browser is updated as a whole.
void EquipmentSelectWindow::onPieceChange() {
  update();
  browser_->update();
}

void EquipmentSelectWindow::update() {
  const PetBonusStats stats = selected_ ? selected_->bonuses() : PetBonusStats();
  stats_->setValues(stats);

  // Compares the kind of item, not the single piece. The worn piece and others with the same
  // itemID() therefore show plain values without differences.
  const bool isOtherKind = selected_ && worn_ && selected_->itemID() != worn_->itemID();
  if (isOtherKind)
    stats_->setDifferences(stats, worn_->bonuses());
  else
    stats_->clearDifferences();

  const std::string power = selected_ ? Util::numberFormat(selected_->getPowerLevel(pet_)) : "--";
  child<TextField>("powerLvlTxt").setText("POWER LEVEL: " + power);

  updateButtons();
}

void EquipmentSelectWindow::updateButtons() {
  // The two buttons are in the same place.
  auto& equipBtn = child<StateButton>("equipBtn");
  auto& replaceBtn = child<StateButton>("replaceBtn");
  // With a selected and a worn piece, replaceBtn shows, and it reads "Remove" if they are the same
  // piece. Otherwise equipBtn shows: "Bind" for a piece in an empty slot, or a disabled "---"
  // without a selection. If both are null, the comparison below is also true, but replaceBtn is
  // hidden then.
  const bool replaces = selected_ && worn_;
  replaceBtn.setVisible(replaces);
  equipBtn.setVisible(!replaces);

  Util::setButtonText(replaceBtn, selected_ == worn_ ? "Remove" : "Replace");
  Util::setButtonText(equipBtn, selected_ ? "Bind" : "---");
  Util::enableButton(&equipBtn, selected_ != nullptr);
  Util::enableButton(&child("upgradeBtn"), selected_ && EquipmentUpgrade::isPossible(*selected_));
  child("bonusesBtn").setVisible(selected_ && hasBonuses(*selected_));
}

void EquipmentSelectWindow::onUpgrade() {
  DialogManager::showDialog(make<RevampedEquipmentUpgradeWindow>(selected_));
}

// Needs a selected piece, which holds because updateButtons() hides the button without one.
void EquipmentSelectWindow::onBonuses() { showBonuses(*selected_, pet_); }

// Only asks. The actual binding is up to whoever listens for `select`, which is dispatched once
// the player agrees.
void EquipmentSelectWindow::askToBind() {
  const std::string question = text("bind_msg", selected_->itemRef()->name(), pet_->name());
  DialogManager::ask(text("bind_title"), question, this, [this] { dispatch(event::select); });
}

void EquipmentSelectWindow::askToReplace() {
  // Both pieces exist here, because the button is visible only then. If they are the same, its
  // text was "Remove".
  if (selected_ == worn_) {
    askToRemove();
    return;
  }

  const std::string message =
      text("replace_msg", pet_->name(), worn_->itemRef()->name(), selected_->itemRef()->name());
  const auto question =
      DialogManager::ask(text("replace_title"), message, this, [this] { dispatch(event::select); });
  Util::setButtonText(question->yesBtn(), "Replace");
  offerToRemove(*question);
}

// Turns the dialog's "no" button into one that removes the current piece.
void EquipmentSelectWindow::offerToRemove(RevampedDialogWindow& question) {
  Util::setButtonText(question.noBtn(), "Remove");
  question.showCloseButton();

  // Listen for the click, not the answer, because the back key also answers "no".
  question.noBtn().on(event::click, this, [this] {
    // Go back to the worn piece first, so that the window behind the question shows the piece that
    // would be removed.
    setSelection(worn_);
    askToRemove();
  });
}

void EquipmentSelectWindow::askToRemove() {
  const Record<RarityRef>& rarity = worn_->itemRef()->rarityRef();
  // A piece without a rarity costs nothing to remove.
  const int cost = rarity ? rarity->unbindCostGold() : 0;
  const auto remove = [this, cost] {
    // The gold is compared when the player agrees, not when the dialog opens, because the amount
    // may have changed by then. At a cost of 500, exactly 500 gold is enough and 499 shows the
    // error. Nothing is subtracted here; `clear` only reports the decision.
    if (cost > player().gold())
      DialogManager::showErrorCode(ErrorCode::NOT_ENOUGH_GOLD);
    else
      dispatch(event::clear);
  };

  std::string question = text("remove_msg", pet_->name(), worn_->itemRef()->name());
  // The price goes before the question and is left out if removal is free.
  if (cost > 0) question = text("remove_cost_msg", Util::numberFormat(cost)) + question;
  DialogManager::ask(text("remove_title"), question, this, remove);
}

RevampedEquipmentSelectWindow::RevampedEquipmentSelectWindow(const Ref<EquipmentSelectWindow>& view)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSlanted}), view_(view) {
  setContent(view);
  // The view made its first selection in its own constructor, before this window could listen, so
  // the first title is set by hand.
  showTitle();
  view->on(event::change, this, &RevampedEquipmentSelectWindow::showTitle);
  for (Name choice : {event::select, event::clear}) {
    view->on(choice, this, [this, choice] {
      // Pass the event on before closing, so that listeners can still read the selection from the
      // open window.
      dispatch(choice);
      closeWindow();
    });
  }
}

void RevampedEquipmentSelectWindow::showTitle() {
  const std::string slot = EquipmentRef::getTypeName(view_->slot());
  const Ref<EquipmentData>& piece = view_->selectedData();
  // Without a selection, the title is just the name of the slot.
  setTitle(piece ? slot + ": " + piece->itemRef()->name() : slot);
}
