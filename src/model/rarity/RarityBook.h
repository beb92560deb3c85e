#pragma once

#include "model/book/Catalogue.h"

// A grade of the rarity of items. Its number is its place in the order of grades, so that a pet of
// grade g stands at grade g + f after f fusion steps.
class RarityRef : public LinkedRef {
 public:
  RarityRef(int id, const pugi::xml_node& rarity);

  int exchangeExpBase() const { return exchangeExpBase_; }
  double exchangeExpMult() const { return exchangeExpMult_; }
  bool exchangeConfirm() const { return exchangeConfirm_; }
  int unbindCostGold() const { return unbindCostGold_; }  // taking equipment off a pet
  int fusionDust() const { return fusionDust_; }          // for a spare shard
  int fusionDustToBuy() const { return fusionDustToBuy_; }
  int fusionGold() const { return fusionGold_; }      // the fusion step into this grade
  int trainingGold() const { return trainingGold_; }  // each training step
  int stoneGold() const { return stoneGold_; }        // socketing a gem
  int shards() const { return shards_; }              // summoning, and the fusion step into it

 private:
  int exchangeExpBase_;
  double exchangeExpMult_;
  bool exchangeConfirm_;
  int unbindCostGold_, fusionDust_, fusionDustToBuy_, fusionGold_, trainingGold_, stoneGold_,
      shards_;
};

class RarityBook {
 public:
  static void init();
  static Record<RarityRef> lookup(std::string_view link) { return rarities_.find(link); }
  static Record<RarityRef> lookupByID(int id) { return rarities_.lookup(id); }
  static const LinkTable<RarityRef>& rarities() { return rarities_; }

 private:
  static inline LinkTable<RarityRef> rarities_;
};
