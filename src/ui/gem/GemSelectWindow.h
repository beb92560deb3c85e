#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/basicwindow/BasicWindow.h"

class GemWindow;
class GoldCost;
class ItemBrowser;

// Lets the player choose a gem for a socket, and pays the fee. Dispatches `select` when the player
// confirms. Offers all gems if `subtype` is null.
class GemSelectWindow : public BasicWindow {
 public:
  explicit GemSelectWindow(int slot, Record<GemSubtypeRef> subtype = {},
                           const Ref<EquipmentData>& piece = {});

  const Ref<ItemData>& selectedData() const { return selected_; }  // may be null
  void setSelection(const Ref<ItemData>& item = {});

 private:
  ItemList gems() const;
  void createBrowser();
  std::string kind() const;
  std::string question() const;
  bool isChange() const;
  int fee() const;
  void onSocket();
  void confirm();

  const Record<GemSubtypeRef> subtype_;
  const Ref<EquipmentData> piece_;
  const Record<GemRef> current_;
  Ref<ItemData> selected_;
  GemWindow* details_;
  GoldCost* cost_;
  ItemBrowser* browser_;
};
