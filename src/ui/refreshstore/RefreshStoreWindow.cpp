/*
 * Runs a store window that is redrawn from store_, the latest stock that the server sent. The
 * first stock is requested before the window exists, and the reply creates it. Buying an offer or
 * new stock first asks the player, then the server; the reply updates the player's balance and
 * afterwards changes store_, followed by a redraw. When the countdown ends, new stock is fetched
 * without a question and takes the same path as bought stock, which also restarts the countdown.
 */
#include "ui/refreshstore/RefreshStoreWindow.h"

#include "dalcs/RefreshStoreDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/PlayerSession.h"
#include "model/error/ErrorCode.h"
#include "model/item/Amounts.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/LangBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/item/ItemLootWindow.h"
#include "ui/refreshstore/GuildStoreRefreshButtonWrapper.h"
#include "ui/shop/RevampedShopPopupPanel.h"
#include "ui/shop/RevampedShopTile.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Layout.h"
#include "ui/utility/ServerContent.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

using namespace EsConstants;

namespace {

// Updates the player's balance in the currency of the store, which is the same for its offers and
// for new stock. Every reply contains the new balance.
void takeBalance(const ServerObject& reply, int currencyID) {
  // Overwrites the amount with the one from the server instead of subtracting a cost, so the
  // client doesn't have to work out what was charged.
  player().setItemQty(CurrencyBook::lookup(currencyID),
                      reply.getInteger(REFRESH_STORE_REFRESH_COST_ITEM));
}

// Updates the player's balance from the answer to a request for new stock. The balance is the same
// as before if the stock had expired, because the player only pays to replace it earlier.
const auto takeBalanceOfRefresh = [](DALCEvent& reply) {
  // The currency comes from the reply, so this needs no window and can run after the window has
  // closed.
  takeBalance(reply.esob, reply.esob.getInteger(REFRESH_STORE_REFRESH_COST_TYPE));
};

// Explains why the server has rejected a purchase in this currency.
void showRefusal(int code, int currencyID) {
  // Only a lack of currency gets a message of its own, which names the currency; other codes use
  // the general display of errors.
  if (code == ErrorCode::INSUFFICIENT_REFRESH_SHOP)
    DialogManager::showError(LangBook::lookupString("general", "insufficient_refresh_shop",
                                                    CurrencyRef::getCurrencyName(currencyID)));
  else
    DialogManager::showErrorCode(code);
}

}  // namespace

void RefreshStoreWindow::open(DisplayObject* parent) {
  const std::string title = LangBook::lookupString("title", "shard_alchemy");
  // A store that is already open is kept, and the dialogs above it are closed, without a new
  // request.
  if (const auto* store = DialogManager::getDialogByClass<RefreshStoreWindow>())
    return DialogManager::closeAbove(store);
  if (VariableBook::fusionDustShopSlots() == 0)
    return DialogManager::showMessage(title, LangBook::lookupString("general", "coming_soon"));

  // The parent may disappear before the reply arrives, so it is held weakly; the window then opens
  // with a null parent, as it does when open() gets no argument.
  const auto show = [title, parent = Weak(parent)](DALCEvent& reply) {
    const auto store = make<RefreshStoreWindow>(title, RefreshStoreData::fromEsObject(reply.esob));
    DialogManager::showDialog(store, parent.get());
  };
  ask(RefreshStoreDALC::doGetRefreshStore(RefreshStoreTypes::FUSION_SHOP), PlayerSession::owner(),
      show);
}

// refreshBtn_ reads store_.refreshCostType, so store_ must stay declared before it in the class.
// The parameter `store` has been moved from by then.
RefreshStoreWindow::RefreshStoreWindow(const std::string& title, RefreshStoreData store)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = title}),
      name_(title),
      store_(std::move(store)),
      refreshBtn_(make<GuildStoreRefreshButtonWrapper>(store_.refreshCostType)),
      balance_(Art::create("RefreshStoreBalance")) {
  setContent(Art::create("RefreshStoreWindow"));
  setBottomContent(balance_);
  Util::showPicture(balance_->child("placeholderIcon"),
                    CurrencyRef::getCurrencyIcon(store_.refreshCostType));

  Util::showIn(content().child("placeholderRefresh"), refreshBtn_);
  Util::onClick(*refreshBtn_, this, &RefreshStoreWindow::askForRefresh);

  row_ = &RevampedShopPopupPanel::in(content().child("placeholderTiles"));
  showStock();
  player().on(CharacterEvent::INVENTORY_CHANGE, this, &RefreshStoreWindow::update);

  createCountdown();
  startCountdown();
}

RefreshStoreWindow::~RefreshStoreWindow() = default;

void RefreshStoreWindow::createCountdown() {
  const auto write = [](double left) { return "Resets in: " + Util::prettyTimeFormat(left); };
  countdown_ = make<CountDownTimer>(&content().child<TextField>("countdownTxt"), write);
  countdown_->on(event::complete, this, &RefreshStoreWindow::fetchExpired);
}

// Waits at least one second, so that expired stock isn't requested again immediately.
void RefreshStoreWindow::startCountdown() {
  // With an expiration of 5000 and a server time of 9000, the countdown ends at 10000; with an
  // expiration of 60000, it ends at 60000.
  countdown_->setCountDownTo(std::max(store_.expiration, ServerPlugin::getDate() + 1000));
}

void RefreshStoreWindow::update() { showStock(); }

void RefreshStoreWindow::showStock() {
  RevampedShopPopupPanel::Tiles tiles;
  for (const RefreshStoreItemData& item : store_.items) {
    const Ref<RevampedShopTile> tile = createTile(item);
    tile->name = "offer" + std::to_string(tiles.size());
    tiles.push_back(tile);
  }
  row_->updateTiles(std::move(tiles));

  Util::setButtonText(refreshBtn_->button(), "Refresh: " + std::to_string(store_.refreshCost));
  const int balance = player().getItemQty(CurrencyBook::lookup(store_.refreshCostType));
  balance_->child<TextField>("balanceTxt").setText(Util::numberFormat(balance));
}

Ref<RevampedShopTile> RefreshStoreWindow::createTile(const RefreshStoreItemData& item) {
  const auto tile = make<RevampedShopTile>(item.toFakeBundleRef());
  // Must come before onClick() below, or it would remove the new listener as well.
  tile->removeEventListeners();  // this store has its own way to buy
  // The lambda copies the item, because takeStock() may replace store_ while the player is still
  // answering the question.
  Util::onClick(*tile, this, [this, item] { confirmPurchase(item); });
  return tile;
}

void RefreshStoreWindow::confirmPurchase(const RefreshStoreItemData& item) {
  const std::string question =
      "Are you sure you want to purchase " + sayAmount(*item.itemRef, item.qty) + "?";
  DialogManager::ask(
      "Buy Item", question, this, [this, item] { buy(item); }, this);
}

void RefreshStoreWindow::buy(const RefreshStoreItemData& item) {
  // Captures the currency by value rather than `this`, because the item and the balance must reach
  // the player even if the window has closed.
  const auto credit = [currency = store_.refreshCostType](DALCEvent& reply) {
    if (const Ref<ItemData> bought = ItemData::fromEsObject(reply.esob)) player().addItem(bought);
    takeBalance(reply.esob, currency);
  };
  const auto explain = [currency = item.costType](DALCEvent& reply) {
    showRefusal(reply.error(), currency);
  };
  // The reply passes through `credit` before onBought(). The general error message is turned off,
  // because `explain` shows one.
  ask(RefreshStoreDALC::doPurchaseItem(store_.storeType, item.itemRef->id(),
                                       item.itemRef->itemType()),
      this, &RefreshStoreWindow::onBought,
      {.apply = credit, .showError = false, .failed = explain});
}

void RefreshStoreWindow::onBought(DALCEvent& reply) {
  store_.setItemSold(reply.esob.getInteger(REFRESH_STORE_ITEM_ID),
                     reply.esob.getInteger(REFRESH_STORE_ITEM_TYPE));
  update();

  // Creates the item again from the reply just to display it; `credit` has already added it to the
  // player.
  if (const Ref<ItemData> bought = ItemData::fromEsObject(reply.esob))
    DialogManager::showDialog(make<RevampedItemLootWindow>(bought));
}

void RefreshStoreWindow::askForRefresh() {
  const std::string question = LangBook::lookupString(
      "shop", "buy_shoprefresh_msg", Util::toTitleCase(name_), std::to_string(store_.refreshCost),
      CurrencyRef::getCurrencyName(store_.refreshCostType));
  DialogManager::ask(
      LangBook::lookupString("shop", "buy_refresh_title"), question, this, [this] { buyRefresh(); },
      this);
}

void RefreshStoreWindow::buyRefresh() {
  const auto explain = [this](DALCEvent& reply) {
    showRefusal(reply.error(), store_.refreshCostType);
  };
  // The new stock arrives in the reply to the purchase, so takeStock() needs no second request.
  ask(RefreshStoreDALC::doPurchaseRefresh(store_.storeType), this, &RefreshStoreWindow::takeStock,
      {.apply = takeBalanceOfRefresh, .showError = false, .failed = explain});
}

// Requests new stock, because the old one has expired.
void RefreshStoreWindow::fetchExpired() {
  Util::removeObject(serverContent_);  // from the last time
  // takeStock() turns it on again when the new stock arrives.
  refreshBtn_->setEnabled(false);

  const auto requestStock = [type = store_.storeType] {
    return RefreshStoreDALC::doGetRefreshStore(type);
  };
  const Handler showNewStock(this, &RefreshStoreWindow::takeStock);
  const AskOptions options{.loading = false, .apply = takeBalanceOfRefresh};
  DisplayObject& place = content().child("placeholderTiles");
  serverContent_ = &ServerContent::of(place, requestStock, showNewStock, options);
}

void RefreshStoreWindow::takeStock(DALCEvent& reply) {
  // Replace store_ first: the countdown reads its expiration, and the redraw reads its offers and
  // cost.
  store_ = RefreshStoreData::fromEsObject(reply.esob);
  refreshBtn_->setEnabled(true);
  startCountdown();
  update();
}
