#pragma once

#include "model/guild/GuildBuildingStoreItemData.h"
#include "ui/guild/building/GuildBuildingWindow.h"

class CountDownTimer;
class DALCEvent;
class GuildStoreRefreshButtonWrapper;
class ServerContent;
class RevampedShopPopupPanel;

// The store of the trading post or the training ground: a row of slots that open with the
// building's level and the player's reputation. Each sells one thing, once.
class RefreshShopStoreWindow : public GuildBuildingWindow {
 public:
  RefreshShopStoreWindow(const std::string& title, GuildBuilding& building);
  ~RefreshShopStoreWindow() override;

  void doBuyItem(const GuildBuildingStoreItemData& offer);

 private:
  void takeStock(const ServerObject& message);
  void updateGuildStore();
  void onLevelChange() override;
  void askForRefresh();
  void doForceStoreRefresh(int refreshCount);
  void onRefused(DALCEvent& reply);

  const std::string name_;
  GuildBuildingStoreItemData::Stock stock_;
  int refreshCount_ = 0;                   // paid ones, in this period
  RevampedShopPopupPanel* row_ = nullptr;  // each stock has its own
  Ref<GuildStoreRefreshButtonWrapper> refreshBtn_;
  Ref<CountDownTimer> countdown_;
  ServerContent* serverContent_;  // of the stock
};
