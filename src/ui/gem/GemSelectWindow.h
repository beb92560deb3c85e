#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/basicwindow/BasicWindow.h"

class GemWindow;
class GoldCost;
class ItemBrowser;

// Lets the player choose the gem for a socket. Once that is confirmed it pays the fee, raises
// `select` and closes. Without a subtype every gem fits; the piece may be none too.
class GemSelectWindow : public BasicWindow {
 public:
  explicit GemSelectWindow(int slot, Record<GemSubtypeRef> subtype = {},
                           const Ref<EquipmentData>& piece = {});

  const Ref<ItemData>& selectedData() const { return selected_; }  // may be none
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
