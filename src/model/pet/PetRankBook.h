#pragma once

#include "model/item/ItemRef.h"
#include "model/pet/PetBonusStats.h"

class PetData;

// A rank that pets of every kind can reach, and what it adds to the stats.
class PetRankRef : public PetBonusStats {
 public:
  explicit PetRankRef(const pugi::xml_node& rank);

  int id() const { return id_; }
  const std::string& name() const { return name_; }
  int upgradeRank() const { return upgradeRank_; }  // -1 for none
  int itemQty() const { return itemQty_; }          // the rank items that it takes

 private:
  int id_;
  std::string name_;
  int upgradeRank_, itemQty_;
};

class PetRankBook : public Catalogue<PetRankRef> {
 public:
  static void init();
  // What raises the rank of pets of this one's element; none when there is nothing.
  static Record<ItemRef> getRankItem(const PetData& pet);
  static bool isRankItem(const Record<ItemRef>& item);
};
