#pragma once

#include "model/pet/PetRoster.h"
#include "ui/basicwindow/BasicTabbedWindow.h"

class DroskTile;
class RowList;

// The roster's list: the pets that can be summoned, those that the player has and, under a label,
// the others. A pet stays in its part for as long as the list lives.
class DroskansPopupPanel : public GameSprite {
 public:
  static constexpr int TUTORIAL_PET_ID_IN_PETBOOK = 3;

  DroskansPopupPanel();

  // Shows the pets of the element with this number; all with 0.
  void setTab(int tab);
  // Whatever the tab, in the order of the list.
  const PetList& ownedPets() const { return roster_.owned; }
  // Scrolls to the tile of a pet and gives it; none when the tab does not show that pet.
  DroskTile* revealTile(int petID);
  // Makes the tiles in view anew; the list stays where it is.
  void update() override;

 private:
  PetRoster roster_;
  PetRoster::Kinds shown_;  // none in the place of the label
  RowList* list_;
};

// The pet roster, with a tab for each element, and the ways to the inventory and the collections.
class DroskansPopup : public BasicTabbedWindow {
 public:
  DroskansPopup();

  DroskansPopupPanel& droskPanel() const { return *panel_; }
  // Whether any pet can be summoned or made stronger.
  static bool determineVisibilityOfIndicator();

  void setVisible(bool visible) override;
  void remove() override;

 protected:
  void onTabSelected() override { panel_->setTab(selectedTabIndex()); }

 private:
  void createButtons();

  Ref<DroskansPopupPanel> panel_;
};
