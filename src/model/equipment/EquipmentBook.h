#pragma once

#include "model/item/ItemRef.h"
#include "model/item/SubtypeBook.h"
#include "model/pet/PetBonusStats.h"

class EquipmentSetRef;
class GemSubtypeRef;

// A category of equipment that only some pets can wear.
class EquipmentSubtypeRef : public LinkedRef {
 public:
  EquipmentSubtypeRef(int id, const pugi::xml_node& subtype);
};

class EquipmentRef : public ItemRef {
 public:
  // The slots of a pet. Each holds one piece of equipment.
  enum { TYPE_WEAPON, TYPE_HELM, TYPE_ARMOR, TYPE_GLOVES, TYPE_BOOTS, TYPE_NECK, TYPE_RING };
  static constexpr int typeSize = 7;

  explicit EquipmentRef(const pugi::xml_node& item);

  int equipmentType() const { return equipmentType_; }
  const Record<EquipmentSubtypeRef>& equipmentSubtype() const { return subtype_; }  // may be null
  // Returns the type of gem that fits each socket.
  const std::vector<Record<GemSubtypeRef>>& slots() const { return slots_; }
  Record<GemSubtypeRef> getSubtypeSlot(int socket) const { return valueAt(slots_, socket); }
  int minQuality() const { return minQuality_; }
  int maxQuality() const { return maxQuality_; }
  const PetBonusStats& stats() const { return stats_; }  // at maximum quality
  Record<EquipmentSetRef> equipmentSetRef() const { return set_.lock(); }

  Color getItemColor() const override;

  // Returns the type for a word in a data file, ignoring case, or TYPE_WEAPON if it is unknown.
  static int getType(std::string_view key);
  static std::string getTypeName(int equipmentType);

 private:
  friend class EquipmentSetBook;

  int equipmentType_;
  Record<EquipmentSubtypeRef> subtype_;
  std::vector<Record<GemSubtypeRef>> slots_;
  int minQuality_, maxQuality_;
  PetBonusStats stats_;
  // Set by EquipmentSetBook::init(), because the sets are read after the equipment.
  mutable std::weak_ptr<const EquipmentSetRef> set_;
};

class EquipmentBook : public Catalogue<EquipmentRef>, public SubtypeBook<EquipmentSubtypeRef> {
 public:
  static void init();
};
