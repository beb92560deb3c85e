#pragma once

#include "model/equipment/EquipmentBook.h"

// The bonus for wearing at least `count` different pieces of a set.
struct EquipmentSetBonusRef {
  int count = 0;
  PetBonusStats stats;
};

class EquipmentSetRef : public BaseRef {
 public:
  explicit EquipmentSetRef(const pugi::xml_node& set);

  const std::vector<Record<EquipmentRef>>& equipment() const { return equipment_; }
  const std::vector<EquipmentSetBonusRef>& bonuses() const { return bonuses_; }

 private:
  std::vector<Record<EquipmentRef>> equipment_;
  std::vector<EquipmentSetBonusRef> bonuses_;
};

class EquipmentSetBook : public Catalogue<EquipmentSetRef> {
 public:
  static void init();
};
