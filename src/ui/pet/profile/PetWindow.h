#pragma once

#include <array>
#include <string_view>

#include "model/pet/PetData.h"
#include "ui/basicwindow/DrawnWindow.h"

class HeroPanel;
class PetProfileContentBase;

// A pet's profile, with its figure, its stats and four tabs for upgrading it. If `list` is given,
// arrows lead to the previous and the next pet. Other players' pets can't be changed.
class PetWindow : public DrawnWindow {
 public:
  enum { TAB_INFO, TAB_EQUIPMENT, TAB_FUSION, TAB_TRAINING, TAB_COUNT };

  explicit PetWindow(const Ref<PetData>& pet, PetList list = {}, int tab = TAB_INFO,
                     bool tweenIn = true);
  // Returns the tab with the name "INFO", "EQUIPMENT", "FUSION" or "TRAINING". Returns TAB_INFO for
  // any other name.
  static int getTab(std::string_view name);

  const Ref<PetData>& petData() const { return pet_; }
  bool ownsPet() const;
  HeroPanel& heroPanel() const { return *heroPanel_; }

  void gotoTab(int tab);
  // Returns null if the tab hasn't been shown yet.
  PetProfileContentBase* getContent(int tab) const { return valueAt(contents_, tab); }

  // Updates the stats, the power level and the badges of the tabs.
  void update() override;

 private:
  void createTabs();
  void populateWithPetData(const Ref<PetData>& pet);
  void step(int by);
  void close() override;

  Ref<PetData> pet_;
  const PetList list_;
  int listIndex_ = -1, currentTab_;
  HeroPanel* heroPanel_ = nullptr;
  std::array<PetProfileContentBase*, TAB_COUNT> contents_{};
};
