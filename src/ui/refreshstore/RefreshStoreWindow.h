#pragma once

#include "model/refreshstore/RefreshStoreData.h"
#include "ui/basicwindow/BasicWindow.h"

class CountDownTimer;
class DALCEvent;
class GuildStoreRefreshButtonWrapper;
class ServerContent;
class RevampedShopPopupPanel;
class RevampedShopTile;

// A store with a few offers, which are replaced after some time or for a fee.
class RefreshStoreWindow : public BasicWindow {
 public:
  // Opens the alchemy store. `parent` is hidden while the store is open.
  static void open(DisplayObject* parent = nullptr);

  RefreshStoreWindow(const std::string& title, RefreshStoreData store);
  ~RefreshStoreWindow() override;

  void update() override;

 private:
  void createCountdown();
  void startCountdown();
  void showStock();
  Ref<RevampedShopTile> createTile(const RefreshStoreItemData& item);
  void confirmPurchase(const RefreshStoreItemData& item);
  void buy(const RefreshStoreItemData& item);
  void onBought(DALCEvent& reply);
  void askForRefresh();
  void buyRefresh();
  void fetchExpired();
  void takeStock(DALCEvent& reply);

  const std::string name_;
  RefreshStoreData store_;
  RevampedShopPopupPanel* row_;
  Ref<GuildStoreRefreshButtonWrapper> refreshBtn_;
  Ref<Sprite> balance_;
  Ref<CountDownTimer> countdown_;
  ServerContent* serverContent_ = nullptr;  // loads the new stock after the old one has expired
};
