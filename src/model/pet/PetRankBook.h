#pragma once

#include "model/item/ItemRef.h"
#include "model/pet/PetBonusStats.h"

class PetData;

// A rank that any pet can reach, and its bonuses to the pet's stats.
class PetRankRef : public PetBonusStats {
 public:
  explicit PetRankRef(const pugi::xml_node& rank);

  int id() const { return id_; }
  const std::string& name() const { return name_; }
  int upgradeRank() const { return upgradeRank_; }  // id of the next rank, or -1
  int itemQty() const { return itemQty_; }          // number of rank items required

 private:
  int id_;
  std::string name_;
  int upgradeRank_, itemQty_;
};

class PetRankBook : public Catalogue<PetRankRef> {
 public:
  static void init();
  // Returns the item needed to raise the pet's rank, which depends on its element. Null if there is
  // none.
  static Record<ItemRef> getRankItem(const PetData& pet);
  static bool isRankItem(const Record<ItemRef>& item);
};
