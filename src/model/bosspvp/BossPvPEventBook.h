#pragma once

#include "model/pet/PetData.h"
#include "model/pvp/PvPEventBook.h"

// A gauntlet in which every team is led by the same boss.
class BossPvPEventRef : public PvPEventRef {
 public:
  explicit BossPvPEventRef(const pugi::xml_node& event);

  int bossID() const { return bossID_; }  // id of a pet
  const std::vector<int>& skillSlots() const { return skillSlots_; }
  // Returns the boss's level relative to the average level of its team.
  double bossLevelMult() const { return bossLevelMult_; }
  double bossScaleAmount() const { return bossScaleAmount_; }  // scale of all pets in the battle

  // Creates the boss of this team, or returns null if the pet isn't in the catalogue.
  Ref<PetData> createBoss(const PetList& team) const;

 private:
  int bossID_;
  std::vector<int> skillSlots_;
  double bossLevelMult_, bossScaleAmount_;
};

class BossPvPEventBook : public EventBook<BossPvPEventRef> {
 public:
  static void init();
};
