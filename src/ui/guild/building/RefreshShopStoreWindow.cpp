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

std::string refreshPrice(int refreshCount) {
  return std::to_string(GuildBuildingStoreRef::refreshCost(refreshCount));
}

// True if the stock belongs to this building. Messages that don't name a building are for any.
bool isStockOf(int building, const ServerObject& stock) {
  return stock.getInteger(GUILD_BUILDING_TYPE, building) == building;
}

// Adds the purchased item to the player's record, and deducts its price.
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

void trackRefresh(const GuildBuildingData& store) {
  GameAnalytics::track(GameAnalyticsEventIDs::REFRESH_BUILDING,
                       {{"buildingType", store.type()},
                        {"buildingLevel", store.level()},
                        {"buildingResources", toInt(store.resources())}});
}

}  // namespace

RefreshShopStoreWindow::RefreshShopStoreWindow(const std::string& title, GuildBuilding& building)
    : GuildBuildingWindow(title, building),
      storeName_(title),
      refreshBtn_(make<GuildStoreRefreshButtonWrapper>(CurrencyRef::CURRENCY_CREDITS)) {
  setContent(Art::create("RefreshStoreWindow"));
  Util::showIn(content().child("placeholderRefresh"), refreshBtn_);
  Util::setButtonText(refreshBtn_->button(), "REFRESH: ");
  Util::onClick(*refreshBtn_, this, &RefreshShopStoreWindow::askForRefresh);
  refreshBtn_->setEnabled(false);

  TextField& countdownTxt = content().child<TextField>("countdownTxt");
  countdownTxt.setText("");
  countdown_ = make<CountDownTimer>(&countdownTxt, [](double seconds) {
    return seconds > 0 ? "RESETS IN: " + Util::timeFormat(seconds) : "RESETS NOW ";
  });
  countdown_->on(event::complete, this, &RefreshShopStoreWindow::onReset);

  requestStock();
}

// Requests the stock. onStock() receives it, and serverContent_ only handles loading and errors.
void RefreshShopStoreWindow::requestStock() {
  GuildDALC::on(GuildDALCEvent::GET_GUILD_STORE_ITEMS, this, &RefreshShopStoreWindow::onStock);

  const int type = building_->type();
  const auto isForThisStore = [type](const ServerObject& stock) { return isStockOf(type, stock); };
  const auto disableRefresh = [this] { refreshBtn_->setEnabled(false); };
  serverContent_ = &ServerContent::forListener(
      content().child("placeholderTiles"), [type] { return GuildDALC::doGetGuildStoreItems(type); },
      {.loading = false, .accepts = isForThisStore, .failed = disableRefresh});
}

// Receives the answer to a request, and also the new stock of both stores that the server sends at
// midnight.
void RefreshShopStoreWindow::onStock(DALCEvent& message) {
  if (message.error() || !isStockOf(building_->type(), message.esob)) return;
  creditTotals(message.esob);
  takeStock(message.esob);
}

void RefreshShopStoreWindow::onReset() {
  refreshBtn_->setEnabled(false);
  serverContent_->ask();  // in case the server's push doesn't arrive
}

RefreshShopStoreWindow::~RefreshShopStoreWindow() = default;

void RefreshShopStoreWindow::takeStock(const ServerObject& message) {
  if (message.has(GUILD_STORE_EXPIRATION_DATE))
    countDownTo(message.getNumber(GUILD_STORE_EXPIRATION_DATE));

  // If the first message contains no items, the store is empty. Later messages without items leave
  // the stock as it is.
  const bool isFirst = !serverContent_->isDone();
  const bool containsStock = isFirst || message.has(GUILD_STORE_ITEMS);
  if (containsStock) stock_ = GuildBuildingStoreItemData::stockFromEsObject(message);
  serverContent_->settle();
  offerRefresh(message.getInteger(GUILD_STORE_REFRESH_COUNT, refreshCount_));

  // Create a new row, which starts at its first slot again.
  row_ = &RevampedShopPopupPanel::in(content().child("placeholderTiles"));
  updateGuildStore();
}

// Shows the time until the store restocks.
void RefreshShopStoreWindow::countDownTo(double date) {
  // Wait a few seconds before the next request, even if the date has already passed.
  constexpr double retryMilliseconds = 5000;
  countdown_->setCountDownTo(std::max(date, ServerPlugin::getDate() + retryMilliseconds));
}

// Enables the refresh button. The price rises with the number of earlier refreshes.
void RefreshShopStoreWindow::offerRefresh(int refreshCount) {
  refreshCount_ = refreshCount;
  Util::setButtonText(refreshBtn_->button(), "REFRESH:  " + refreshPrice(refreshCount));
  refreshBtn_->setEnabled(true);
}

void RefreshShopStoreWindow::updateGuildStore() {
  const auto& store = dynamic_cast<const GuildBuildingStoreRef&>(*building_->ref());
  const int afterLastOffer = stock_.empty() ? 0 : stock_.rbegin()->first + 1;
  const int slots = std::max(store.getMaxSlotSize(), afterLastOffer);

  RevampedShopPopupPanel::Tiles tiles;
  for (int slot = 0; slot < slots; ++slot) tiles.push_back(makeTile(slot));
  row_->updateTiles(std::move(tiles));
}

Ref<GuildStoreShopTile> RefreshShopStoreWindow::makeTile(int slot) const {
  const auto found = stock_.find(slot);
  const GuildBuildingStoreItemData* offer = found == stock_.end() ? nullptr : &found->second;
  const auto tile = make<GuildStoreShopTile>(slot, offer);

  const auto& store = dynamic_cast<const GuildBuildingStoreRef&>(*building_->ref());
  // No level unlocks a slot beyond the regular ones, so the server decides whether it sells.
  const bool isRegular = slot < store.getMaxSlotSize();
  if (!isRegular) return tile;

  // The building and the player's reputation must both have reached the level of the slot.
  const int requiredLevel = store.getLevelRequiredToUnlockSlot(slot);
  const int slotsOfBuilding = store.getSlotsUnlockedAtLevel(building_->level());
  const int slotsOfPlayer = store.getSlotsUnlockedAtLevel(playerReputationLevel());
  if (slot >= slotsOfBuilding)
    tile->lockItemOnBuilding(requiredLevel);
  else if (slot >= slotsOfPlayer)
    tile->lockItemOnReputation(requiredLevel);
  return tile;
}

void RefreshShopStoreWindow::onLevelChange() {
  if (!stock_.empty()) updateGuildStore();
}

// Asks the player to confirm the price of a refresh.
void RefreshShopStoreWindow::askForRefresh() {
  const std::string diamonds = CurrencyRef::getCurrencyName(CurrencyRef::CURRENCY_CREDITS);
  // Send the count from when the question opened, so that the server rejects the request if the
  // price has changed.
  const auto refresh = [this, count = refreshCount_] { doForceStoreRefresh(count); };
  DialogManager::ask(
      LangBook::lookupString("shop", "buy_refresh_title"),
      LangBook::lookupString("shop", "buy_refresh_msg", refreshPrice(refreshCount_), diamonds),
      this, refresh);
}

void RefreshShopStoreWindow::doForceStoreRefresh(int refreshCount) {
  // The player has paid even if this window has closed in the meantime.
  const auto recordPayment = [store = building_->data()](DALCEvent& reply) {
    creditTotals(reply.esob);
    if (store) trackRefresh(*store);
  };
  ask(GuildDALC::doForceRefreshStoreItems(building_->type(), refreshCount), this,
      [this](DALCEvent& reply) { takeStock(reply.esob); },
      {.loading = false,
       .apply = recordPayment,
       .showError = false,
       .failed = Handler(this, &RefreshShopStoreWindow::onRefused)});
}

void RefreshShopStoreWindow::doBuyItem(const GuildBuildingStoreItemData& offer) {
  // The store may have restocked since the player opened the offer.
  const auto stocked = stock_.find(offer.slot);
  if (stocked == stock_.end()) {
    DialogManager::showError(LangBook::lookupString("error", "no_item_access"));
    return;
  }
  if (stocked->second.purchased) {
    DialogManager::showError(LangBook::lookupString("error", "own_item"));
    return;
  }

  ask(GuildDALC::doBuyGuildStoreItem(building_->type(), offer.slot, *offer.item, *offer.cost), this,
      &RefreshShopStoreWindow::showPurchase,
      {.apply = [](DALCEvent& reply) { creditPurchasedItem(reply); },
       .showError = false,
       .failed = Handler(this, &RefreshShopStoreWindow::onRefused)});
}

// Marks the slot as sold, and tells the player what was bought.
void RefreshShopStoreWindow::showPurchase(DALCEvent& reply) {
  const auto sold = stock_.find(reply.esob.getInteger(GUILD_STORE_ITEM_SLOT_ID));
  if (sold != stock_.end()) sold->second.purchased = true;
  updateGuildStore();

  const Ref<ItemData> item = ItemData::fromEsObject(reply.esob.getObject(ITEM_DATA));
  if (!item) return;
  const std::string amount = Util::parseString(sayAmount(*item->itemRef(), item->qty()));
  DialogManager::showMessage(storeName_, LangBook::lookupString("guild", "purchase", amount));
}

void RefreshShopStoreWindow::onRefused(DALCEvent& reply) {
  const int code = reply.error();
  const bool isStale = code == ErrorCode::STALE_CLIENT_DATA;
  if (isStale)
    DialogManager::showError(LangBook::lookupString("error", "refresh_sync", storeName_));
  else
    DialogManager::showErrorCode(code);

  const bool isStockOutdated = isStale || code == ErrorCode::GUILD_STORE_SLOT_NOT_AVAILABLE ||
                               code == ErrorCode::GUILD_STORE_SLOT_ALREADY_PURCHASED;
  if (isStockOutdated) serverContent_->ask();
}
