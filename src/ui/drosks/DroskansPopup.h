#pragma once

#include "model/pet/PetRoster.h"
#include "ui/basicwindow/BasicTabbedWindow.h"

class DroskTile;
class RowList;

// Lists the pets that can be summoned, then the owned ones, and then all others. A pet stays in its
// section while the list is open.
class DroskansPopupPanel : public GameSprite {
 public:
  static constexpr int TUTORIAL_PET_ID_IN_PETBOOK = 3;

  DroskansPopupPanel();

  // Shows the pets of one element, or all pets if `tab` is 0.
  void setTab(int tab);
  // Returns the owned pets of all tabs, in the order of the list.
  const PetList& ownedPets() const { return roster_.owned; }
  // Scrolls to the tile of a pet and returns it. Returns null if the current tab doesn't show the
  // pet.
  DroskTile* revealTile(int petID);
  // Recreates the visible tiles without scrolling the list.
  void update() override;

 private:
  PetRoster roster_;
  PetRoster::Kinds shown_;  // pets in the list, with a LABEL among them
  RowList* list_;
};

// The pet roster, with a tab for each element and buttons for the inventory and the collections.
class DroskansPopup : public BasicTabbedWindow {
 public:
  DroskansPopup();

  DroskansPopupPanel& droskPanel() const { return *panel_; }
  // Returns true if any pet can be summoned or improved.
  static bool determineVisibilityOfIndicator();

  void setVisible(bool visible) override;
  void remove() override;

 protected:
  void onTabSelected() override { panel_->setTab(selectedTabIndex()); }

 private:
  void createButtons();

  Ref<DroskansPopupPanel> panel_;
};
