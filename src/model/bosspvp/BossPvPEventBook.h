#pragma once

#include "model/pet/PetData.h"
#include "model/pvp/PvPEventBook.h"

// A gauntlet in which the same boss leads every team.
class BossPvPEventRef : public PvPEventRef {
 public:
  explicit BossPvPEventRef(const pugi::xml_node& event);

  int bossID() const { return bossID_; }  // the number of a pet
  const std::vector<int>& skillSlots() const { return skillSlots_; }
  double bossLevelMult() const { return bossLevelMult_; }      // its level for each one of its team
  double bossScaleAmount() const { return bossScaleAmount_; }  // the size of all pets in the battle

  // The boss as it leads this team; none when the catalogue lacks it. It belongs to nobody.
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
