/*
 * Declares a consumable, which adds pet stats, a gold value and a list of favoured pet types to
 * the common item fields, and the catalogue that init() fills.
 */
#pragma once

#include "model/item/ItemRef.h"
#include "model/pet/PetStats.h"

class ConsumableRef : public ItemRef {
 public:
  explicit ConsumableRef(const pugi::xml_node& consumable);

  bool hasBonusType(int petType) const;  // true if pets of this element get a bonus
  const PetStats& stats() const { return stats_; }
  int useGold() const { return useGold_; }

 private:
  std::vector<int> bonusTypes_;
  PetStats stats_;
  int useGold_;
};

class ConsumableBook : public Catalogue<ConsumableRef> {
 public:
  static void init();
};
