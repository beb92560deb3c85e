/*
 * Offers the player's gems that fit one socket, previews the selected one with its price and, once
 * the player agrees, charges the gold and has the gem set. A click on a tile goes through
 * setSelection(), which brings details, marks, cost, heading and button into line with selected_.
 * The payment and the gem are two separate requests: confirm() sends the first and dispatches
 * `select`, on which the listener from chooseGem() sends the second. At startup chooseGem() is
 * handed to GemSlotTile, which thus needs no knowledge of this window.
 */
#include "ui/gem/GemSelectWindow.h"

#include <algorithm>

#include "dalcs/CharacterDALC.h"
#include "dalcs/EquipmentDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/item/ItemReplies.h"
#include "model/lang/LangBook.h"
#include "model/rarity/RarityBook.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/equipment/EquipmentSelectWindow.h"
#include "ui/gem/GemWindow.h"
#include "ui/item/GemSlotTile.h"
#include "ui/item/GoldCost.h"
#include "ui/item/ItemBrowser.h"
#include "ui/item/SortDropdown.h"
#include "ui/utility/Slot.h"

namespace {

std::string stone() { return ItemRef::getItemName(ItemRef::ITEM_TYPE_GEM); }

// The cast is not checked, so pass nothing but gems here; this also holds for callers of
// setSelection(). Null gives null.
Record<GemRef> gemOf(const ItemData* item) {
  return item ? std::static_pointer_cast<const GemRef>(item->itemRef()) : nullptr;
}

// Subtracts the gold immediately, and later adopts the balance from the server's reply.
void payFee(int gold) {
  player().setGold(player().gold() - gold);
  // The player owns this request, not the window, which closes right after the payment is sent.
  ask(CharacterDALC::doRemoveGold(gold), &player(), [] {},
      {.loading = false,
       .apply = [](DALCEvent& reply) { creditTotals(reply.esob); },
       .showError = false});
}

// Pays 0 gold to get the player's current balance, because the server may have refunded the fee.
void refreshGold() { payFee(0); }

void setGem(const Ref<GemSlotTile>& socket, int slot, const Ref<EquipmentData>& piece,
            const GemRef& gem) {
  const auto onSet = [socket](DALCEvent& reply) {
    // Update the player before the dispatch, so that listeners of GEM_SET already find the new
    // gem. The captured Ref keeps the tile alive until the reply.
    applyGemSlot(player(), reply.esob);
    socket->dispatch(DroskansEvent::GEM_SET);
  };
  // Don't cancel the request when the tile is removed, because the fee has already been paid.
  constexpr Object* noOwner = nullptr;
  ask(EquipmentDALC::doSetGemSlot(slot, *piece, &gem), noOwner, onSet, {.failed = refreshGold});
}

void chooseGem(GemSlotTile& socket, int slot, const Ref<EquipmentData>& piece) {
  const auto chooser =
      make<GemSelectWindow>(slot, piece->equipmentRef()->getSubtypeSlot(slot), piece);
  // The chooser is captured as a plain pointer: it holds this listener itself, and a Ref to itself
  // would keep it alive forever. The selection can't be null here, because the button is enabled
  // just for a selected gem that differs from the current one.
  chooser->on(event::select, chooser, [=, socket = Ref(&socket), chooser = chooser.get()] {
    setGem(socket, slot, piece, dynamic_cast<const GemRef&>(*chooser->selectedData()->itemRef()));
  });
  DialogManager::showDialog(chooser, socket.getParentClass<RevampedEquipmentSelectWindow>());
}

const AtStartup registration([] { GemSlotTile::chooseGem = chooseGem; });

}  // namespace

GemSelectWindow::GemSelectWindow(int slot, Record<GemSubtypeRef> subtype,
                                 const Ref<EquipmentData>& piece)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSlanted}),
      subtype_(std::move(subtype)),
      piece_(piece),
      current_(piece ? piece->getGem(slot) : nullptr) {
  setTitle(kind());
  setContent(Art::create("GemSelectWindow"));

  auto& button = content().child<StateButton>("equipBtn");
  button.on(event::click, this, &GemSelectWindow::onSocket);
  const Record<GemRef> noGem;  // until setSelection()
  details_ = &Util::showNew<GemWindow>(content().child("placeholderGem"), noGem, piece.get());
  cost_ = &Util::showNew<GoldCost>(content().child("placeholderCost"), button);
  createBrowser();
  // Must come last, because it uses details_, cost_ and browser_. It starts with the gem that is
  // already in the socket, which is no change: the fee is 0 and the button is disabled.
  setSelection(current_ ? make<ItemData>(current_) : nullptr);
}

ItemList GemSelectWindow::gems() const {
  ItemList stacks = player().inventory().getItemsByType(ItemRef::ITEM_TYPE_GEM);
  // Without a subtype, every gem fits. The gem in the socket is left out even if the player owns
  // more of it, since replacing it with itself would change nothing.
  std::erase_if(stacks, [this](const Ref<ItemData>& stack) {
    const Record<GemRef> gem = gemOf(stack);
    const bool fits = !subtype_ || std::ranges::count(gem->subtypes(), subtype_) > 0;
    return !fits || gem == current_;
  });
  return stacks;
}

void GemSelectWindow::createBrowser() {
  const std::vector<SortDropdown::Order> onlyStandardOrders;  // rarity and stats
  // The callback for the items below holds a Ref to this dropdown, and sorts a fresh list from the
  // inventory whenever it is called.
  const auto order =
      make<SortDropdown>(onlyStandardOrders, &SaveState::gem_select_window_sort_preferences,
                         &SaveState::setGem_select_window_sort_preferences);
  browser_ = &ItemBrowser::in(
      content().child("placeholderBrowser"),
      {.dropdown = order,
       .items = [this, order] { return order->sorted(gems(), piece_); },
       .clicked = [this](const Ref<ItemData>& item) { setSelection(item); },
       .emptyText = "Stones that fit this socket will show up here.",
       .mark = [this](ItemTile& tile) { tile.setSelected(tile.itemData() == selected_); }});
}

std::string GemSelectWindow::kind() const {
  return (subtype_ ? subtype_->name() + " " : "") + stone();
}

bool GemSelectWindow::isChange() const { return selected_ && gemOf(selected_) != current_; }

int GemSelectWindow::fee() const {
  if (!isChange()) return 0;
  const Record<RarityRef>& rarity = selected_->itemRef()->rarityRef();
  return rarity ? rarity->stoneGold() : 0;
}

void GemSelectWindow::setSelection(const Ref<ItemData>& item) {
  // Set this first: markTiles() compares the tiles with selected_, and fee() and isChange() read
  // it too. The item made in the constructor is not in a tile, so at first no tile is marked.
  selected_ = item;
  details_->show(gemOf(item));
  browser_->markTiles();
  cost_->setCost(fee());

  std::string heading = kind();
  if (piece_) heading = piece_->itemRef()->coloredName() + " - " + heading;
  if (item) heading += ": " + item->itemRef()->coloredName();
  Util::setFittedHtml(content().child<TextField>("nameTxt"), heading);

  auto& button = content().child<StateButton>("equipBtn");
  Util::setButtonText(button, "Socket " + stone());
  Util::enableButton(&button, isChange());
}

// Needs a selection. The text depends on whether the piece is known and whether its socket already
// holds a gem that would be replaced.
std::string GemSelectWindow::question() const {
  const std::string gem = selected_->itemRef()->coloredName();
  if (!piece_) return LangBook::lookupString("gem", "add_confirm", gem);

  const std::string piece = piece_->itemRef()->coloredName();
  if (!current_) return LangBook::lookupString("gem", "add_equip_confirm", gem, piece);
  return LangBook::lookupString("gem", "add_replace_confirm", gem, piece, current_->coloredName(),
                                stone());
}

void GemSelectWindow::onSocket() {
  const bool canPay = cost_->check(LangBook::lookupString("gem", "insufficient_gold_msg"));
  if (!canPay) return;

  DialogManager::ask(LangBook::lookupString("gem", "add_title", stone()), question(), this,
                     [this] { confirm(); });
}

void GemSelectWindow::confirm() {
  // Don't wait for the payment. The server rejects the gem if the payment fails.
  payFee(fee());
  // The listener reads selectedData() from this window and sends the gem, so this comes after the
  // payment and before closing.
  dispatch(event::select);
  closeWindow();
}
