#pragma once

#include "model/book/Catalogue.h"

// The rarity of an item. A higher id means a rarer item, and each fusion raises a pet's rarity by
// one.
class RarityRef : public LinkedRef {
 public:
  RarityRef(int id, const pugi::xml_node& rarity);

  int exchangeExpBase() const { return exchangeExpBase_; }
  double exchangeExpMult() const { return exchangeExpMult_; }
  bool exchangeConfirm() const { return exchangeConfirm_; }
  int unbindCostGold() const { return unbindCostGold_; }  // price for unequipping an item
  int fusionDust() const { return fusionDust_; }          // value of a spare shard
  int fusionDustToBuy() const { return fusionDustToBuy_; }
  int fusionGold() const { return fusionGold_; }      // price of a fusion to this rarity
  int trainingGold() const { return trainingGold_; }  // price of each training step
  int stoneGold() const { return stoneGold_; }        // price for inserting a gem
  int shards() const { return shards_; }              // price of summoning or fusing a pet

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
