#pragma once

#include <deque>

#include "model/payment/IPurchase.h"
#include "ui/basicwindow/BasicWindow.h"

class PurchaseEvent;

// Has the server credit what the store holds as paid and unfinished, one purchase after the other.
// It can't be closed meanwhile, and closes itself at the end.
class RestoreTransactions : public BasicWindow {
 public:
  RestoreTransactions();

  // Begins without the button.
  void forceRestore();

 private:
  void closeWindow() override;

  void start();
  void loadInventory();
  void onInventory(PurchaseEvent& event);
  void next();
  void onRestored(PurchaseEvent& event);
  void afterMessages();
  void finish();

  std::deque<PurchaseResult> results_;
  bool locked_ = false;
};
