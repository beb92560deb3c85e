#include "ui/guild/building/RefreshShopStoreWindow.h"

#include "dalcs/GuildDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/error/ErrorCode.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/guild/GuildStanding.h"
#include "model/item/Amounts.h"
#include "model/lang/Descriptions.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/building/GuildStoreShopTile.h"
#include "ui/refreshstore/GuildStoreRefreshButtonWrapper.h"
#include "ui/shop/RevampedShopPopupPanel.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/ServerContent.h"
#include "ui/utility/Slot.h"

using namespace EsConstants;

namespace {

void creditPurchasedItem(DALCEvent& reply) {
  const ServerObject& sale = reply.esob;
  if (const Ref<ItemData> item = ItemData::fromEsObject(sale.getObject(ITEM_DATA)))
    player().addItem(item);
  if (sale.has(CHARACTER_GOLD) && sale.has(CHARACTER_CREDITS))
    creditTotals(sale);
  else if (const Ref<ItemData> price = ItemData::fromEsObject(sale.getObject(BUNDLE_PRICE)))
    player().removeItem(*price);
  AudioManager::playSound(SoundRef::PURCHASE);
}

}  // namespace

RefreshShopStoreWindow::RefreshShopStoreWindow(const std::string& title, GuildBuilding& building)
    : GuildBuildingWindow(title, building),
      name_(title),
      refreshBtn_(make<GuildStoreRefreshButtonWrapper>(CurrencyRef::CURRENCY_CREDITS)) {
  setContent(Art::create("RefreshStoreWindow"));
  Util::showIn(content().child("placeholderRefresh"), refreshBtn_);
  Util::setButtonText(refreshBtn_->button(), "REFRESH: ");
  Util::onClick(*refreshBtn_, this, &RefreshShopStoreWindow::askForRefresh);
  countdown_ = make<CountDownTimer>(&content().child<TextField>("countdownTxt"), [](double left) {
    return left > 0 ? "RESETS IN: " + Util::timeFormat(left) : "RESETS NOW ";
  });
  content().child<TextField>("countdownTxt").setText("");
  refreshBtn_->setEnabled(false);
  // Request the new stock, in case the server's push doesn't arrive.
  countdown_->on(event::complete, this, [this] {
    refreshBtn_->setEnabled(false);
    serverContent_->ask();
  });

  // At midnight, the server sends the stock of both stores.
  const auto isForThisStore = [type = building.type()](const ServerObject& message) {
    return message.getInteger(GUILD_BUILDING_TYPE, type) == type;
  };
  GuildDALC::on(GuildDALCEvent::GET_GUILD_STORE_ITEMS, this, [=, this](DALCEvent& message) {
    if (message.error() || !isForThisStore(message.esob)) return;
    creditTotals(message.esob);
    takeStock(message.esob);
  });
  serverContent_ = &ServerContent::forListener(
      content().child("placeholderTiles"),
      [type = building.type()] { return GuildDALC::doGetGuildStoreItems(type); },
      {.loading = false, .accepts = isForThisStore, .failed = [this] {
         refreshBtn_->setEnabled(false);
       }});
}

RefreshShopStoreWindow::~RefreshShopStoreWindow() = default;

void RefreshShopStoreWindow::takeStock(const ServerObject& message) {
  if (message.has(GUILD_STORE_EXPIRATION_DATE)) {
    // Minimum time before the next request for new stock, in milliseconds.
    constexpr double retryDelay = 5000;
    countdown_->setCountDownTo(std::max(message.getNumber(GUILD_STORE_EXPIRATION_DATE),
                                        ServerPlugin::getDate() + retryDelay));
  }
  refreshCount_ = message.getInteger(GUILD_STORE_REFRESH_COUNT, refreshCount_);
  if (!serverContent_->isDone() || message.has(GUILD_STORE_ITEMS))
    stock_ = GuildBuildingStoreItemData::stockFromEsObject(message);
  Util::setButtonText(
      refreshBtn_->button(),
      "REFRESH:  " + std::to_string(GuildBuildingStoreRef::refreshCost(refreshCount_)));
  refreshBtn_->setEnabled(true);
  serverContent_->settle();
  row_ = &RevampedShopPopupPanel::in(content().child("placeholderTiles"));
  updateGuildStore();
}

void RefreshShopStoreWindow::updateGuildStore() {
  const auto& store = dynamic_cast<const GuildBuildingStoreRef&>(*building_->ref());
  const int built = store.getSlotsUnlockedAtLevel(building_->level()),
            earned = store.getSlotsUnlockedAtLevel(playerReputationLevel()),
            most = store.getMaxSlotSize();
  const int slots = std::max(most, stock_.empty() ? 0 : stock_.rbegin()->first + 1);
  RevampedShopPopupPanel::Tiles tiles;
  for (int slot = 0; slot < slots; ++slot) {
    const auto offer = stock_.find(slot);
    const auto tile =
        make<GuildStoreShopTile>(slot, offer == stock_.end() ? nullptr : &offer->second);
    const int level = store.getLevelRequiredToUnlockSlot(slot);
    if (slot >= earned && slot < built) tile->lockItemOnReputation(level);
    if (slot >= built && slot < most) tile->lockItemOnBuilding(level);
    tiles.push_back(tile);
  }
  row_->updateTiles(std::move(tiles));
}

void RefreshShopStoreWindow::onLevelChange() {
  if (!stock_.empty()) updateGuildStore();
}

// Asks the player to confirm the price of a refresh.
void RefreshShopStoreWindow::askForRefresh() {
  DialogManager::ask(
      LangBook::lookupString("shop", "buy_refresh_title"),
      LangBook::lookupString("shop", "buy_refresh_msg",
                             std::to_string(GuildBuildingStoreRef::refreshCost(refreshCount_)),
                             CurrencyRef::getCurrencyName(CurrencyRef::CURRENCY_CREDITS)),
      this, [this, count = refreshCount_] { doForceStoreRefresh(count); });
}

void RefreshShopStoreWindow::doForceStoreRefresh(int refreshCount) {
  const auto pay = [store = building_->data()](DALCEvent& reply) {
    creditTotals(reply.esob);
    if (!store) return;
    GameAnalytics::track(GameAnalyticsEventIDs::REFRESH_BUILDING,
                         {{"buildingType", store->type()},
                          {"buildingLevel", store->level()},
                          {"buildingResources", toInt(store->resources())}});
  };
  ask(GuildDALC::doForceRefreshStoreItems(building_->type(), refreshCount), this,
      [this](DALCEvent& reply) { takeStock(reply.esob); },
      {.loading = false,
       .apply = pay,
       .showError = false,
       .failed = Handler(this, &RefreshShopStoreWindow::onRefused)});
}

void RefreshShopStoreWindow::doBuyItem(const GuildBuildingStoreItemData& offer) {
  const auto stocked = stock_.find(offer.slot);
  if (stocked == stock_.end())
    return DialogManager::showError(LangBook::lookupString("error", "no_item_access"));
  if (stocked->second.purchased)
    return DialogManager::showError(LangBook::lookupString("error", "own_item"));

  const auto show = [this](DALCEvent& reply) {
    const auto sold = stock_.find(reply.esob.getInteger(GUILD_STORE_ITEM_SLOT_ID));
    if (sold != stock_.end()) sold->second.purchased = true;
    updateGuildStore();
    if (const Ref<ItemData> item = ItemData::fromEsObject(reply.esob.getObject(ITEM_DATA)))
      DialogManager::showMessage(
          name_,
          LangBook::lookupString("guild", "purchase",
                                 Util::parseString(sayAmount(*item->itemRef(), item->qty()))));
  };
  ask(GuildDALC::doBuyGuildStoreItem(building_->type(), offer.slot, *offer.item, *offer.cost), this,
      show,
      {.apply = [](DALCEvent& reply) { creditPurchasedItem(reply); },
       .showError = false,
       .failed = Handler(this, &RefreshShopStoreWindow::onRefused)});
}

void RefreshShopStoreWindow::onRefused(DALCEvent& reply) {
  const int code = reply.error();
  if (code == ErrorCode::STALE_CLIENT_DATA)
    DialogManager::showError(LangBook::lookupString("error", "refresh_sync", name_));
  else
    DialogManager::showErrorCode(code);
  if (code == ErrorCode::STALE_CLIENT_DATA || code == ErrorCode::GUILD_STORE_SLOT_NOT_AVAILABLE ||
      code == ErrorCode::GUILD_STORE_SLOT_ALREADY_PURCHASED)
    serverContent_->ask();
}
