#pragma once

#include "model/item/ItemRef.h"
#include "model/item/SubtypeBook.h"
#include "model/pet/PetBonusStats.h"

// A class of gems; each socket of a piece of equipment takes those of one class.
class GemSubtypeRef : public LinkedRef {
 public:
  GemSubtypeRef(int id, const pugi::xml_node& subtype);
};

// What a gem gives in equipment of some slot types in place of its own stats.
struct GemEquipTypesRef {
  std::vector<int> types;
  PetBonusStats stats;
};

class GemRef : public ItemRef {
 public:
  explicit GemRef(const pugi::xml_node& item);

  const std::vector<GemEquipTypesRef>& equipTypes() const { return equipTypes_; }
  const std::vector<Record<GemSubtypeRef>>& subtypes() const { return subtypes_; }
  // What the gem gives in equipment of this slot type; -1 for a gem outside any piece.
  const PetBonusStats& getStatsForEquipType(int equipmentType) const;

  Color getItemColor() const override;

 private:
  PetBonusStats stats_;
  std::vector<GemEquipTypesRef> equipTypes_;
  std::vector<Record<GemSubtypeRef>> subtypes_;
};

class GemBook : public Catalogue<GemRef>, public SubtypeBook<GemSubtypeRef> {
 public:
  static void init();
};
