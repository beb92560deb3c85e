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
  setSelection(worn_);
}

ItemList EquipmentSelectWindow::pieces() const {
  ItemList found;
  for (const Ref<EquipmentData>& piece : player().equipment()) {
    if (piece->equipmentRef()->equipmentType() != slot_) continue;
    const Record<EquipmentSubtypeRef>& subtype = piece->equipmentRef()->equipmentSubtype();
    if (subtype && subtypes_ && std::ranges::count(*subtypes_, subtype) == 0) continue;
    const Ref<PetData> wearer = player().getEquippedPet(piece->uid());
    if (!wearer || wearer == pet_) found.push_back(piece);
  }
  return found;
}

void EquipmentSelectWindow::createBrowser() {
  const auto order =
      make<SortDropdown>(std::vector<SortDropdown::Order>{{"New", {ItemSortKey::uid}}},
                         &SaveState::equipment_select_window_sort_preferences,
                         &SaveState::setEquipment_select_window_sort_preferences);
  browser_ =
      &ItemBrowser::in(child("placeholderBrowser"),
                       {.dropdown = order,
                        .items = [this, order] { return order->sorted(pieces()); },
                        .clicked =
                            [this](const Ref<ItemData>& item) {
                              setSelection(static_cast<EquipmentData*>(item.get()));
                            },
                        .emptyText = "You have no spare piece for this slot. Battles bring more.",
                        .prepare =
                            [](ItemTile& tile) {
                              tile.addSlotsToItemTile();
                              tile.removeValueText();
                            },
                        .mark =
                            [this](ItemTile& tile) {
                              const bool selected = tile.itemData() == selected_;
                              tile.setSelected(selected);
                              if (tile.isEquipped()) tile.highlightMe();
                              Util::setGlow(&tile, selected);
                            }});
}

void EquipmentSelectWindow::setSelection(const Ref<EquipmentData>& piece) {
  if (selected_) selected_->off(event::change, this);
  selected_ = piece;
  if (piece) piece->on(event::change, this, &EquipmentSelectWindow::onPieceChange);
  showcase_->show(piece);
  browser_->markTiles();
  update();
  dispatch(event::change);
}

void EquipmentSelectWindow::onPieceChange() {
  update();
  browser_->update();
}

void EquipmentSelectWindow::update() {
  const PetBonusStats stats = selected_ ? selected_->bonuses() : PetBonusStats();
  const bool compares = selected_ && worn_ && selected_->itemID() != worn_->itemID();
  stats_->setValues(stats);
  stats_->setDifferences(stats, compares ? worn_->bonuses() : stats);
  child<TextField>("powerLvlTxt")
      .setText("POWER LEVEL: " +
               (selected_ ? Util::numberFormat(selected_->getPowerLevel(pet_)) : "--"));

  auto &equipBtn = child<StateButton>("equipBtn"), &replaceBtn = child<StateButton>("replaceBtn");
  replaceBtn.setVisible(selected_ && worn_);
  equipBtn.setVisible(!replaceBtn.visible());
  Util::setButtonText(replaceBtn, selected_ == worn_ ? "Remove" : "Replace");
  Util::setButtonText(equipBtn, selected_ ? "Bind" : "---");
  Util::enableButton(&equipBtn, selected_ != nullptr);
  Util::enableButton(&child("upgradeBtn"), selected_ && EquipmentUpgrade::isPossible(*selected_));
  child("bonusesBtn").setVisible(selected_ && hasBonuses(*selected_));
}

void EquipmentSelectWindow::onUpgrade() {
  DialogManager::showDialog(make<RevampedEquipmentUpgradeWindow>(selected_));
}

void EquipmentSelectWindow::onBonuses() { showBonuses(*selected_, pet_); }

void EquipmentSelectWindow::askToBind() {
  DialogManager::ask(text("bind_title"),
                     text("bind_msg", selected_->itemRef()->name(), pet_->name()), this,
                     [this] { dispatch(event::select); });
}

void EquipmentSelectWindow::askToReplace() {
  if (selected_ == worn_) return askToRemove();
  const auto question = DialogManager::ask(
      text("replace_title"),
      text("replace_msg", pet_->name(), worn_->itemRef()->name(), selected_->itemRef()->name()),
      this, [this] { dispatch(event::select); });
  Util::setButtonText(question->yesBtn(), "Replace");
  Util::setButtonText(question->noBtn(), "Remove");
  question->showCloseButton();
  // Listen for the click, not the answer, because the back key also answers "no".
  question->noBtn().on(event::click, this, [this] {
    setSelection(worn_);
    askToRemove();
  });
}

void EquipmentSelectWindow::askToRemove() {
  const Record<RarityRef>& rarity = worn_->itemRef()->rarityRef();
  const int cost = rarity ? rarity->unbindCostGold() : 0;
  const std::string price = cost > 0 ? text("remove_cost_msg", Util::numberFormat(cost)) : "";
  DialogManager::ask(text("remove_title"),
                     price + text("remove_msg", pet_->name(), worn_->itemRef()->name()), this,
                     [this, cost] {
                       if (cost > player().gold())
                         DialogManager::showErrorCode(ErrorCode::NOT_ENOUGH_GOLD);
                       else
                         dispatch(event::clear);
                     });
}

RevampedEquipmentSelectWindow::RevampedEquipmentSelectWindow(const Ref<EquipmentSelectWindow>& view)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSlanted}), view_(view) {
  setContent(view);
  showTitle();
  view->on(event::change, this, &RevampedEquipmentSelectWindow::showTitle);
  for (Name choice : {event::select, event::clear}) {
    view->on(choice, this, [this, choice] {
      dispatch(choice);
      closeWindow();
    });
  }
}

void RevampedEquipmentSelectWindow::showTitle() {
  const Ref<EquipmentData>& piece = view_->selectedData();
  setTitle(EquipmentRef::getTypeName(view_->slot()) +
           (piece ? ": " + piece->itemRef()->name() : ""));
}
