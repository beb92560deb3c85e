#pragma once

#include "model/item/ItemRef.h"
#include "model/item/SubtypeBook.h"
#include "model/pet/PetBonusStats.h"

class EquipmentSetRef;
class GemSubtypeRef;

// A class of equipment that only some pets may wear.
class EquipmentSubtypeRef : public LinkedRef {
 public:
  EquipmentSubtypeRef(int id, const pugi::xml_node& subtype);
};

class EquipmentRef : public ItemRef {
 public:
  // The slots of a pet, each for one piece.
  enum { TYPE_WEAPON, TYPE_HELM, TYPE_ARMOR, TYPE_GLOVES, TYPE_BOOTS, TYPE_NECK, TYPE_RING };
  static constexpr int typeSize = 7;

  explicit EquipmentRef(const pugi::xml_node& item);

  int equipmentType() const { return equipmentType_; }
  const Record<EquipmentSubtypeRef>& equipmentSubtype() const { return subtype_; }  // may be none
  // The gems that each socket takes.
  const std::vector<Record<GemSubtypeRef>>& slots() const { return slots_; }
  Record<GemSubtypeRef> getSubtypeSlot(int socket) const { return valueAt(slots_, socket); }
  int minQuality() const { return minQuality_; }
  int maxQuality() const { return maxQuality_; }
  const PetBonusStats& stats() const { return stats_; }  // at the highest quality
  Record<EquipmentSetRef> equipmentSetRef() const { return set_.lock(); }

  Color getItemColor() const override;

  // The slot that a data file means, in any letter case; the weapon's for an unknown key.
  static int getType(std::string_view key);
  static std::string getTypeName(int equipmentType);

 private:
  friend class EquipmentSetBook;

  int equipmentType_;
  Record<EquipmentSubtypeRef> subtype_;
  std::vector<Record<GemSubtypeRef>> slots_;
  int minQuality_, maxQuality_;
  PetBonusStats stats_;
  // Written once, when the sets are built after their members.
  mutable std::weak_ptr<const EquipmentSetRef> set_;
};

class EquipmentBook : public Catalogue<EquipmentRef>, public SubtypeBook<EquipmentSubtypeRef> {
 public:
  static void init();
};
