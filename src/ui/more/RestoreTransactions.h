#pragma once

#include <deque>

#include "model/payment/IPurchase.h"
#include "ui/basicwindow/BasicWindow.h"

class PurchaseEvent;

// Credits all purchases that the player has paid for but not received. The window closes
// automatically when it has finished, and can't be closed before that.
class RestoreTransactions : public BasicWindow {
 public:
  RestoreTransactions();

  // Starts immediately, without a click on the button.
  void forceRestore();

 private:
  void closeWindow() override;

  void start();
  void loadInventory();
  void onInventory(PurchaseEvent& event);
  void next();
  void onRestored(PurchaseEvent& event);
  void showBought(const PurchaseEvent& event);
  void afterMessages();
  void finish();

  std::deque<PurchaseResult> results_;
  bool locked_ = false;
};
