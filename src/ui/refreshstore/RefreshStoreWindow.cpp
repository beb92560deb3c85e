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

// Updates the player's balance in the store's currency. Every reply contains the new balance.
void takeBalance(const ServerObject& reply, int currencyID) {
  player().setItemQty(CurrencyBook::lookup(currencyID),
                      reply.getInteger(REFRESH_STORE_REFRESH_COST_ITEM));
}

const auto payRefresh = [](DALCEvent& reply) {
  takeBalance(reply.esob, reply.esob.getInteger(REFRESH_STORE_REFRESH_COST_TYPE));
};

void showRefusal(int code, int currencyID) {
  if (code == ErrorCode::INSUFFICIENT_REFRESH_SHOP)
    DialogManager::showError(LangBook::lookupString("general", "insufficient_refresh_shop",
                                                    CurrencyRef::getCurrencyName(currencyID)));
  else
    DialogManager::showErrorCode(code);
}

}  // namespace

void RefreshStoreWindow::open(DisplayObject* parent) {
  if (const auto* store = DialogManager::getDialogByClass<RefreshStoreWindow>())
    return DialogManager::closeAbove(store);
  if (VariableBook::fusionDustShopSlots() == 0)
    return DialogManager::showMessage(LangBook::lookupString("title", "shard_alchemy"),
                                      LangBook::lookupString("general", "coming_soon"));
  ask(RefreshStoreDALC::doGetRefreshStore(RefreshStoreTypes::FUSION_SHOP), PlayerSession::owner(),
      [parent = Weak(parent)](DALCEvent& reply) {
        DialogManager::showDialog(
            make<RefreshStoreWindow>(LangBook::lookupString("title", "shard_alchemy"),
                                     RefreshStoreData::fromEsObject(reply.esob)),
            parent.get());
      });
}

RefreshStoreWindow::RefreshStoreWindow(const std::string& title, RefreshStoreData store)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = title}),
      name_(title),
      store_(std::move(store)),
      refreshBtn_(make<GuildStoreRefreshButtonWrapper>(store_.refreshCostType)),
      balance_(Art::create("RefreshStoreBalance")) {
  setContent(Art::create("RefreshStoreWindow"));
  setBottomContent(balance_);
  row_ = &RevampedShopPopupPanel::in(content().child("placeholderTiles"));
  Util::showPicture(balance_->child("placeholderIcon"),
                    CurrencyRef::getCurrencyIcon(store_.refreshCostType));

  Util::showIn(content().child("placeholderRefresh"), refreshBtn_);
  Util::onClick(*refreshBtn_, this, [this] {
    DialogManager::ask(
        LangBook::lookupString("shop", "buy_refresh_title"),
        LangBook::lookupString("shop", "buy_shoprefresh_msg", Util::toTitleCase(name_),
                               std::to_string(store_.refreshCost),
                               CurrencyRef::getCurrencyName(store_.refreshCostType)),
        this, [this] { buyRefresh(); }, this);
  });

  countdown_ = make<CountDownTimer>(&content().child<TextField>("countdownTxt"), [](double left) {
    return "Resets in: " + Util::prettyTimeFormat(left);
  });
  countdown_->on(event::complete, this, [this] { fetchExpired(); });
  startCountdown();
  player().on(CharacterEvent::INVENTORY_CHANGE, this, &RefreshStoreWindow::update);
  RefreshStoreWindow::update();
}

RefreshStoreWindow::~RefreshStoreWindow() = default;

// Waits at least one second, so that expired stock isn't requested again immediately.
void RefreshStoreWindow::startCountdown() {
  countdown_->setCountDownTo(std::max(store_.expiration, ServerPlugin::getDate() + 1000));
}

void RefreshStoreWindow::update() {
  RevampedShopPopupPanel::Tiles tiles;
  for (const RefreshStoreItemData& item : store_.items) {
    const auto tile = make<RevampedShopTile>(item.toFakeBundleRef());
    tile->name = "offer" + std::to_string(tiles.size());
    tile->removeEventListeners();
    Util::onClick(*tile, this, [this, item] {
      DialogManager::ask(
          "Buy Item",
          "Are you sure you want to purchase " + sayAmount(*item.itemRef, item.qty) + "?", this,
          [this, item] { buy(item); }, this);
    });
    tiles.push_back(tile);
  }
  row_->updateTiles(std::move(tiles), RevampedShopPopupPanel::UNSORTED);
  Util::setButtonText(refreshBtn_->button(), "Refresh: " + std::to_string(store_.refreshCost));
  balance_->child<TextField>("balanceTxt")
      .setText(
          Util::numberFormat(player().getItemQty(CurrencyBook::lookup(store_.refreshCostType))));
}

void RefreshStoreWindow::buy(const RefreshStoreItemData& item) {
  const auto credit = [currency = store_.refreshCostType](DALCEvent& reply) {
    if (const Ref<ItemData> bought = ItemData::fromEsObject(reply.esob)) player().addItem(bought);
    takeBalance(reply.esob, currency);
  };
  const auto show = [this](DALCEvent& reply) {
    store_.setItemSold(reply.esob.getInteger(REFRESH_STORE_ITEM_ID),
                       reply.esob.getInteger(REFRESH_STORE_ITEM_TYPE));
    update();
    if (const Ref<ItemData> bought = ItemData::fromEsObject(reply.esob))
      DialogManager::showDialog(make<RevampedItemLootWindow>(bought));
  };
  ask(RefreshStoreDALC::doPurchaseItem(store_.storeType, item.itemRef->id(),
                                       item.itemRef->itemType()),
      this, show,
      {.apply = credit, .showError = false, .failed = [currency = item.costType](DALCEvent& reply) {
         showRefusal(reply.error(), currency);
       }});
}

void RefreshStoreWindow::buyRefresh() {
  ask(RefreshStoreDALC::doPurchaseRefresh(store_.storeType), this, &RefreshStoreWindow::takeStock,
      {.apply = payRefresh, .showError = false, .failed = [this](DALCEvent& reply) {
         showRefusal(reply.error(), store_.refreshCostType);
       }});
}

void RefreshStoreWindow::fetchExpired() {
  Util::removeObject(serverContent_);
  refreshBtn_->setEnabled(false);
  const auto request = [type = store_.storeType] {
    return RefreshStoreDALC::doGetRefreshStore(type);
  };
  serverContent_ = &ServerContent::of(content().child("placeholderTiles"), request,
                                      {this, &RefreshStoreWindow::takeStock},
                                      {.loading = false, .apply = payRefresh});
}

void RefreshStoreWindow::takeStock(DALCEvent& reply) {
  store_ = RefreshStoreData::fromEsObject(reply.esob);
  refreshBtn_->setEnabled(true);
  startCountdown();
  update();
}
