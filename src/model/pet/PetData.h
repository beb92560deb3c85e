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

// The upgrades and the skin of a pet. The defaults describe a new pet without an owner.
struct PetState {
  int uid = 0;
  std::string name{};
  int rank = 0, fusion = 0, training = 0, level = 1, exp = 0;
  std::vector<int> skillSlots{};  // skill ids; 0 for an empty slot
  int skinID = 0;
};

// A pet, which either belongs to a player or is only displayed. Calculates its stats and power
// level from the state sent by the server. Dispatches event::change or a PetEvent when it changes.
class PetData : public ItemData {
 public:
  explicit PetData(Record<PetRef> petRef, PetState state = {});
  // Returns null and warns staff if the catalogue doesn't contain the pet. Its equipment is read
  // from `object`, or looked up by uid in `equipment`.
  static Ref<PetData> fromEsObject(const ServerObject& object,
                                   const EquipmentList* equipment = nullptr);
  Ref<PetData> copy() const;

  const Record<PetRef>& petRef() const { return petRef_; }  // never null
  int petID() const { return petRef_->id(); }
  int rarity() const;  // rarity id; 0 if the pet has none
  const PetState& state() const { return state_; }

  int uid() const { return state_.uid; }
  // Sets the uid to 1. Called for copies of opponents' pets. The player's first pet has the same
  // uid, so don't look these copies up by uid.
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

  // These functions return null if the catalogue doesn't contain the step, tier or rank.
  Record<PetFusionRef> fusionRef() const { return petRef_->getFusionRef(fusion()); }
  Record<PetTrainingRef> trainingRef() const { return petRef_->getTrainingRef(training()); }
  Record<PetRankRef> rankRef() const;
  int getMaxLevel() const;   // level cap at the current fusion step
  int getMaxFusion() const;  // last fusion step

  int getStatBase(int stat) const;
  // Sources of the flat bonuses that are added to a stat last.
  struct BonusSources {
    bool pet, equipment;
  };
  static constexpr BonusSources ALL_BONUSES{.pet = true, .equipment = true};
  // Returns the value of a stat with all bonuses, or without some of the flat bonuses. `collection`
  // may be null.
  int getStatTotal(int stat, const PetCollection* collection = nullptr,
                   BonusSources flat = ALL_BONUSES) const;
  int getStatForCollection(int stat, const PetCollection* collection) const {
    return getStatTotal(stat, collection);
  }
  // Returns the flat gain that is added to the base value.
  int getStatGainTotal(int stat, const PetCollection* collection = nullptr) const;
  // Returns the percentage bonus to the sum of the base value and the gain, as a fraction.
  double getStatPercTotal(int stat, const PetCollection* collection = nullptr) const;
  // Returns the sum of the flat bonuses.
  int getStatBonuses(int stat, BonusSources sources = ALL_BONUSES) const;
  // Returns the value of a stat with the bonuses of the player's collection.
  int characterStat(int stat) const;
  int characterAttack() const { return characterStat(PetStats::STAT_ATTACK); }
  int characterMagic() const { return characterStat(PetStats::STAT_MAGIC); }
  int characterArmor() const { return characterStat(PetStats::STAT_ARMOR); }
  int characterResist() const { return characterStat(PetStats::STAT_RESIST); }
  int characterHealth() const { return characterStat(PetStats::STAT_HEALTH); }
  int characterLuck() const { return characterStat(PetStats::STAT_LUCK); }
  int getStatMult(int stat, int percent, const PetCollection* collection = nullptr) const;
  // Returns the bonus that the server has granted to this pet alone.
  int statBonus(int stat) const { return PetStats::isStat(stat) ? statBonuses_[stat] : 0; }
  void setStatBonus(int stat, int bonus);
  int getStatBonusMax(int stat) const;

  // Returns a single number for comparing pets.
  double powerlevel() const;
  void setPowerlevel(double powerlevel) { powerlevel_ = powerlevel; }
  void updatePowerLevel() { powerlevel_ = calculatePowerLevel(); }

  // Returns the ids of the equipped skills, with 0 for an empty slot.
  const std::vector<int>& skillSlots() const { return state_.skillSlots; }
  void setSkillSlots(std::vector<int> slots);
  int getSkillSlot(int slot) const { return valueAt(skillSlots(), slot); }
  void setSkillSlot(int slot, int skill);
  bool skillIsLocked(int skill) const;
  bool skillIsLockedTraining(int skill) const;
  bool skillIsEquipped(int skill) const;
  using Skills = std::vector<Record<PetSkillRef>>;
  Skills getSkills() const;  // equipped skills
  Skills getUnequipedSkills() const;
  // Returns the skills learnt by levelling up or training, but not the skills that the pet started
  // with.
  Skills getKnownSkills() const;

  // Returns the equipped pieces, indexed by slot. Empty slots are null.
  const EquipmentList& equipment() const { return equipment_; }
  void setEquipment(EquipmentList equipment);
  Ref<EquipmentData> getEquipmentSlot(int slot) const { return valueAt(equipment_, slot); }
  int getEquipmentSlotUID(int slot) const;
  void setEquipmentSlot(const Ref<EquipmentData>& piece, int slot);
  std::vector<int> getEquipmentUIDs() const;  // 0 for an empty slot
  bool hasEquipment(int uid) const;
  // Call this after changing an equipped piece.
  void updateEquipmentBonuses();
  // Returns the pieces that fit an empty slot of this pet and aren't worn by any of the player's
  // pets.
  EquipmentList getEquippableItems(const EquipmentList& pieces) const;
  bool hasEquippableItemSlot(int slot, const EquipmentList& pieces) const;
  Ref<EquipmentData> getFirstEquippableItem(const EquipmentList& pieces) const;

  // Returns the appearance of the skin, or of the training tier if the pet has no skin. Returns
  // null if both are missing.
  Record<PetDisplayRef> getDisplay() const;
  Rect getHitbox() const;
  AssetPath getAsset() const;
  AssetPath getThumbnailAsset() const;
  AssetPath getIconAsset() const;

  // When calculating averages, empty slots count as 0. The average of a team without slots is NaN.
  static double calculateTeamPowerLevel(const PetList& team);
  static double calculateTeamAverageLevel(const PetList& team);
  static double calculateTeamAverageRank(const PetList& team);
  static double calculateTeamAverageFusion(const PetList& team);
  static double calculateTeamAverageTraining(const PetList& team);

 private:
  // The bonuses that pets get by growing: a flat gain, and a percentage as a fraction.
  struct Growth {
    double gain = 0, percent = 0;
    void add(const PetBonusStats& bonuses, int stat);
  };
  // Dispatches event::change and then `event`.
  void dispatchChange(Name event);
  PetBonusStats bonusesOf(const PetCollection* collection) const;
  Growth growth(int stat, const PetBonusStats& collection) const;
  int total(int stat, const PetBonusStats& collection, BonusSources flat) const;
  double calculatePowerLevel() const;

  Record<PetRef> petRef_;
  PetState state_;
  std::array<int, PetStats::STAT_COUNT> statBonuses_{};
  EquipmentList equipment_{EquipmentRef::typeSize};
  PetBonusStats equipmentBonuses_, setBonuses_;
  mutable double powerlevel_ = std::numeric_limits<double>::quiet_NaN();
};
