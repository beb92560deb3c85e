#pragma once

#include "model/equipment/EquipmentBook.h"
#include "model/gem/GemBook.h"
#include "model/item/ItemData.h"

class EquipmentData;
class PetData;

// Equipment by position, such as the slots of a pet. Empty positions are null.
using EquipmentList = std::vector<Ref<EquipmentData>>;

// A piece of equipment with its quality and gems. Dispatches event::change when they change.
class EquipmentData : public ItemData {
 public:
  using Gems = std::vector<Record<GemRef>>;  // indexed by socket; null if empty

  // If `uid` is 0, the piece belongs to nobody and is only for display.
  EquipmentData(Record<EquipmentRef> record, int uid, int quality, Gems gems = {});
  // Returns null and logs a warning if the piece isn't in the catalogue.
  static Ref<EquipmentData> fromEsObject(const ServerObject& object);
  Ref<EquipmentData> copy() const;
  // Creates an example for display, with 80% of the maximum quality.
  static Ref<EquipmentData> sample(Record<EquipmentRef> record);

  const Record<EquipmentRef>& equipmentRef() const { return record_; }
  int uid() const { return uid_; }

  int quality() const { return quality_; }
  void setQuality(int quality);
  double qualityPerc() const;          // fraction of the maximum quality
  std::string qualityDisplay() const;  // such as "74.44%"

  const Gems& gems() const { return gems_; }
  void setGems(Gems gems);
  Record<GemRef> getGem(int socket) const { return valueAt(gems_, socket); }
  std::vector<int> getGemIDs() const;  // without empty sockets

  const PetBonusStats& bonuses() const { return bonuses_; }        // includes the bonuses of gems
  const PetBonusStats& gemBonuses() const { return gemBonuses_; }  // only the bonuses of gems
  int getStatTotal(int stat) const { return bonuses_.getStatGain(stat); }
  // Returns an overall rating for comparing equipment. Counts either attack or magic, depending on
  // the pet.
  double getPowerLevel(const PetData* pet = nullptr) const;
  // Returns the quality that `target` gains if this piece is sacrificed.
  int getUpgradeValue(const EquipmentData& target) const;

  static Ref<EquipmentData> getEquipmentFromList(const EquipmentList& pieces, int uid);
  // Returns the total set bonuses for the equipment of a pet.
  static PetBonusStats getEquipmentSetBonusStats(const EquipmentList& pieces);

 private:
  double qualitySteps() const;
  void updateBonuses();

  Record<EquipmentRef> record_;
  int uid_, quality_;
  Gems gems_;
  PetBonusStats bonuses_, gemBonuses_;
};
