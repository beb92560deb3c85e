#pragma once

#include "model/guild/GuildBuildingStoreItemData.h"
#include "ui/guild/building/GuildBuildingWindow.h"

class CountDownTimer;
class DALCEvent;
class GuildStoreRefreshButtonWrapper;
class GuildStoreShopTile;
class ServerContent;
class RevampedShopPopupPanel;

// The store of the trading post or the training grounds. Its slots are unlocked by the building's
// level and the player's reputation, and each sells a single item.
class RefreshShopStoreWindow : public GuildBuildingWindow {
 public:
  RefreshShopStoreWindow(const std::string& title, GuildBuilding& building);
  ~RefreshShopStoreWindow() override;

  void doBuyItem(const GuildBuildingStoreItemData& offer);

 private:
  void requestStock();
  void onStock(DALCEvent& message);
  void takeStock(const ServerObject& message);
  void countDownTo(double date);
  void offerRefresh(int refreshCount);
  void onReset();
  void updateGuildStore();
  Ref<GuildStoreShopTile> makeTile(int slot) const;
  void onLevelChange() override;
  void askForRefresh();
  void doForceStoreRefresh(int refreshCount);
  void showPurchase(DALCEvent& reply);
  void onRefused(DALCEvent& reply);

  const std::string storeName_;  // for messages
  GuildBuildingStoreItemData::Stock stock_;
  int refreshCount_ = 0;                   // paid refreshes since the store last restocked
  RevampedShopPopupPanel* row_ = nullptr;  // replaced whenever new stock arrives
  Ref<GuildStoreRefreshButtonWrapper> refreshBtn_;
  Ref<CountDownTimer> countdown_;
  ServerContent* serverContent_;  // loads the store's stock
};
