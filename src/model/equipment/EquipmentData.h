#pragma once

#include "model/equipment/EquipmentBook.h"
#include "model/gem/GemBook.h"
#include "model/item/ItemData.h"

class EquipmentData;
class PetData;

// Pieces by their place, such as the slots of a pet; empty places hold none.
using EquipmentList = std::vector<Ref<EquipmentData>>;

// One piece of equipment, with its own quality and gems. It raises event::change when they change.
class EquipmentData : public ItemData {
 public:
  using Gems = std::vector<Record<GemRef>>;  // by socket; an empty socket holds none

  // Without a uid the piece is nobody's and only shown.
  EquipmentData(Record<EquipmentRef> record, int uid, int quality, Gems gems = {});
  // None, with a warning, when the catalogue lacks the piece.
  static Ref<EquipmentData> fromEsObject(const ServerObject& object);
  Ref<EquipmentData> copy() const;
  // A piece as the static data promises it: of four fifths of the highest quality, and nobody's.
  static Ref<EquipmentData> sample(Record<EquipmentRef> record);

  const Record<EquipmentRef>& equipmentRef() const { return record_; }
  int uid() const { return uid_; }

  int quality() const { return quality_; }
  void setQuality(int quality);
  double qualityPerc() const;          // of the highest quality, as a fraction
  std::string qualityDisplay() const;  // such as 74.44%

  const Gems& gems() const { return gems_; }
  void setGems(Gems gems);
  Record<GemRef> getGem(int socket) const { return valueAt(gems_, socket); }
  std::vector<int> getGemIDs() const;  // empty sockets left out

  const PetBonusStats& bonuses() const { return bonuses_; }        // gems included
  const PetBonusStats& gemBonuses() const { return gemBonuses_; }  // the gems' part alone
  int getStatTotal(int stat) const { return bonuses_.getStatGain(stat); }
  // One number to compare pieces by. For a pet it counts the stat that the pet attacks with.
  double getPowerLevel(const PetData* pet = nullptr) const;
  // The quality that sacrificing this piece gives to the other.
  int getUpgradeValue(const EquipmentData& target) const;

  static Ref<EquipmentData> getEquipmentFromList(const EquipmentList& pieces, int uid);
  // What the pieces that one pet wears give together.
  static PetBonusStats getEquipmentSetBonusStats(const EquipmentList& pieces);

 private:
  double qualitySteps() const;
  void updateBonuses();

  Record<EquipmentRef> record_;
  int uid_, quality_;
  Gems gems_;
  PetBonusStats bonuses_, gemBonuses_;
};
