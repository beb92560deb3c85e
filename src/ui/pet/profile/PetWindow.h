#pragma once

#include <array>
#include <string_view>

#include "model/pet/PetData.h"
#include "ui/basicwindow/DrawnWindow.h"

class HeroPanel;
class PetProfileContentBase;

// A pet's profile: the pet in full, its stats, and four tabs on which it is made stronger. With a
// list, arrows lead to its neighbours there. A pet that is not the player's is only shown.
class PetWindow : public DrawnWindow {
 public:
  enum { TAB_INFO, TAB_EQUIPMENT, TAB_FUSION, TAB_TRAINING, TAB_COUNT };

  explicit PetWindow(const Ref<PetData>& pet, PetList list = {}, int tab = TAB_INFO,
                     bool tweenIn = true);
  // "INFO", "EQUIPMENT", "FUSION" or "TRAINING"; the first tab for any other name.
  static int getTab(std::string_view name);

  const Ref<PetData>& petData() const { return pet_; }
  bool ownsPet() const;
  HeroPanel& heroPanel() const { return *heroPanel_; }

  void gotoTab(int tab);
  // None for a tab that has not been shown yet.
  PetProfileContentBase* getContent(int tab) const { return valueAt(contents_, tab); }

  // Stats, power and the badges of the tabs.
  void update() override;

 private:
  void populateWithPetData(const Ref<PetData>& pet);
  void step(int by);
  void close() override;

  Ref<PetData> pet_;
  const PetList list_;
  int listIndex_ = -1, currentTab_;
  HeroPanel* heroPanel_ = nullptr;
  std::array<PetProfileContentBase*, TAB_COUNT> contents_{};
};
