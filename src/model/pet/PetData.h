#pragma once

#include <limits>

#include "model/assets/AssetPath.h"
#include "model/equipment/EquipmentData.h"
#include "model/item/ItemData.h"
#include "model/pet/PetEvent.h"
#include "model/pet/PetRef.h"

class Character;
class PetCollection;
class PetData;
class PetRankRef;

using PetList = std::vector<Ref<PetData>>;

// How far a pet has come. As it stands, a new one that nobody owns.
struct PetState {
  int uid = 0;
  std::string name{};
  int rank = 0, fusion = 0, training = 0, level = 1, exp = 0;
  std::vector<int> skillSlots{};  // numbers of the pet's skills; 0 for an empty slot
  int skinID = 0;
};

// A pet of a player, or one that is only shown. The server decides on everything that it is; here
// follow the stats, the power and what may be asked for. Each change raises event::change, a
// PetEvent or both.
class PetData : public ItemData {
 public:
  explicit PetData(Record<PetRef> petRef, PetState state = {});
  // None, with a warning, when the catalogue lacks the pet. The pieces that the pet wears come with
  // it, or are among those given.
  static Ref<PetData> fromEsObject(const ServerObject& object,
                                   const EquipmentList* equipment = nullptr);
  Ref<PetData> copy() const;

  const Record<PetRef>& petRef() const { return petRef_; }  // never none
  int petID() const { return petRef_->id(); }
  int rarity() const;  // the number of the grade; 0 without one
  const PetState& state() const { return state_; }

  int uid() const { return state_.uid; }
  // It gets the number 1, which the player's first pet has, too.
  void setUpForArena() { state_.uid = 1; }
  const std::string& name() const { return state_.name; }
  void setName(const std::string& name);
  int rank() const { return state_.rank; }
  void setRank(int rank);
  int fusion() const { return state_.fusion; }
  void setFusion(int fusion);
  int training() const { return state_.training; }
  void setTraining(int training);
  int level() const { return state_.level; }
  void setLevel(int level);
  int exp() const { return state_.exp; }
  void setExp(int exp);
  int skinID() const { return state_.skinID; }
  void setSkinID(int skinID);

  // None when the catalogue has no such step, tier or rank.
  Record<PetFusionRef> fusionRef() const { return petRef_->getFusionRef(fusion()); }
  Record<PetTrainingRef> trainingRef() const { return petRef_->getTrainingRef(training()); }
  Record<PetRankRef> rankRef() const;
  int getMaxLevel() const;   // at this fusion step
  int getMaxFusion() const;  // the last step

  // Stats. Without a collection its bonuses are left out; without equipment only what the pieces
  // add is, not their percentages.
  int getStatBase(int stat) const;
  int getStatTotal(int stat, const PetCollection* collection = nullptr,
                   bool withEquipment = true) const;
  int getStatForCollection(int stat, const PetCollection* collection) const {
    return getStatTotal(stat, collection);
  }
  // What is added to the base, and the share by which that sum then grows.
  int getStatGainTotal(int stat, const PetCollection* collection = nullptr) const;
  double getStatPercTotal(int stat, const PetCollection* collection = nullptr) const;
  // The flat part that comes last: the server's gift to this pet and the worn pieces.
  int getStatBonuses(int stat, bool withOwn = true, bool withEquipment = true) const;
  // With the player's own collection.
  int characterStat(int stat) const;
  int characterAttack() const { return characterStat(PetStats::STAT_ATTACK); }
  int characterMagic() const { return characterStat(PetStats::STAT_MAGIC); }
  int characterArmor() const { return characterStat(PetStats::STAT_ARMOR); }
  int characterResist() const { return characterStat(PetStats::STAT_RESIST); }
  int characterHealth() const { return characterStat(PetStats::STAT_HEALTH); }
  int characterLuck() const { return characterStat(PetStats::STAT_LUCK); }
  int getStatMult(int stat, int percent, const PetCollection* collection = nullptr) const;
  // What the server has given to the pet alone.
  int statBonus(int stat) const { return PetStats::isStat(stat) ? statBonuses_[stat] : 0; }
  void setStatBonus(int stat, int bonus);
  int getStatBonusMax(int stat) const;

  // One number to compare pets by. The server's value stands until something changes.
  double powerlevel() const;
  void setPowerlevel(double powerlevel) { powerlevel_ = powerlevel; }
  void updatePowerLevel() { powerlevel_ = calculatePowerLevel(); }

  // Skills, by their numbers
  const std::vector<int>& skillSlots() const { return state_.skillSlots; }
  void setSkillSlots(std::vector<int> slots);
  int getSkillSlot(int slot) const { return valueAt(skillSlots(), slot); }
  void setSkillSlot(int slot, int skill);
  bool skillIsLocked(int skill) const;
  bool skillIsLockedTraining(int skill) const;
  bool skillIsEquipped(int skill) const;
  using Skills = std::vector<Record<PetSkillRef>>;
  Skills getSkills() const;  // in the slots
  Skills getUnequipedSkills() const;
  Skills getKnownSkills() const;  // learnt by level or training, not those from the start

  // The worn pieces, one for each kind of equipment
  const EquipmentList& equipment() const { return equipment_; }
  void setEquipment(EquipmentList equipment);
  Ref<EquipmentData> getEquipmentSlot(int slot) const { return valueAt(equipment_, slot); }
  int getEquipmentSlotUID(int slot) const;
  void setEquipmentSlot(const Ref<EquipmentData>& piece, int slot);
  std::vector<int> getEquipmentUIDs() const;  // 0 for an empty slot
  bool hasEquipment(int uid) const;
  // Call it after changing a worn piece.
  void updateEquipmentBonuses();
  // Those that the pet may put on: its slot is empty, and no pet of the player wears the piece.
  EquipmentList getEquippableItems(const EquipmentList& pieces) const;
  bool hasEquippableItemSlot(int slot, const EquipmentList& pieces) const;
  Ref<EquipmentData> getFirstEquippableItem(const EquipmentList& pieces) const;

  // The look of the skin, or else of the training tier; none when there is neither.
  Record<PetDisplayRef> getDisplay() const;
  Rect getHitbox() const;
  AssetPath getAsset() const;
  AssetPath getThumbnailAsset() const;
  AssetPath getIconAsset() const;

  // Teams may have empty places. They count for the averages; without any place there is none.
  static double calculateTeamPowerLevel(const PetList& team);
  static double calculateTeamAverageLevel(const PetList& team);
  static double calculateTeamAverageRank(const PetList& team);
  static double calculateTeamAverageFusion(const PetList& team);
  static double calculateTeamAverageTraining(const PetList& team);

 private:
  template <class T>
  void change(T PetState::*field, const T& value, Name event);
  struct Growth {
    double gain = 0, percent = 0;
  };
  PetBonusStats bonusesOf(const PetCollection* collection) const;
  Growth growth(int stat, const PetBonusStats& collection) const;
  int total(int stat, const PetBonusStats& collection, bool withEquipment) const;
  double calculatePowerLevel() const;
  void sumEquipment();

  Record<PetRef> petRef_;
  PetState state_;
  std::array<int, PetStats::STAT_COUNT> statBonuses_{};
  EquipmentList equipment_{EquipmentRef::typeSize};
  PetBonusStats equipmentBonuses_, setBonuses_;
  mutable double powerlevel_ = std::numeric_limits<double>::quiet_NaN();
};
