#pragma once

#include "model/item/ItemRef.h"
#include "model/item/SubtypeBook.h"
#include "model/pet/PetBonusStats.h"

// A category of gems. Each socket in a piece of equipment accepts one category.
class GemSubtypeRef : public LinkedRef {
 public:
  GemSubtypeRef(int id, const pugi::xml_node& subtype);
};

// Stats that replace the gem's own stats in certain types of equipment.
struct GemEquipTypesRef {
  std::vector<int> types;
  PetBonusStats stats;
};

class GemRef : public ItemRef {
 public:
  explicit GemRef(const pugi::xml_node& item);

  const std::vector<GemEquipTypesRef>& equipTypes() const { return equipTypes_; }
  const std::vector<Record<GemSubtypeRef>>& subtypes() const { return subtypes_; }
  // Returns the stats of the gem in this type of equipment. Pass -1 if the gem isn't in a socket.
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
