#pragma once

#include "model/assets/AssetPath.h"
#include "model/item/ItemData.h"
#include "model/pet/PetBonusStats.h"
#include "model/pet/PetDisplayRef.h"

class EquipmentSubtypeRef;
class PetShardLocatorRef;
class PetTypeRef;
class SkillRef;

// A skill of a pet, with the level and the training tier that the pet needs to use it.
class PetSkillRef : public BaseRef {
 public:
  explicit PetSkillRef(const pugi::xml_node& skill);

  int levelReq() const { return levelReq_; }
  int trainingReq() const { return trainingReq_; }
  const Record<SkillRef>& skillRef() const { return skillRef_; }  // null if the link is unknown
  // Returns the name of the pet's animation for this skill, or an empty string for the default
  // attack.
  const std::string& animation() const { return animation_; }
  std::string coloredName() const;
  // Adds the pictures to `art` and starts loading the sounds.
  void loadAssets(AssetPaths& art) const;

  // Not used by the client.
  Point pos() const { return pos_; }
  int startRank() const { return startRank_; }
  const std::vector<int>& skillsReq() const { return skillsReq_; }
  int getRankCost(int rank) const { return valueAt(rankCosts_, rank); }
  int totalRanks() const { return static_cast<int>(rankCosts_.size()); }
  bool required() const { return required_; }
  bool specialAttack() const { return specialAttack_; }
  double timedAttack() const { return timedAttack_; }

 private:
  int levelReq_, trainingReq_;
  Record<SkillRef> skillRef_;
  std::string animation_;
  Point pos_;
  int startRank_;
  std::vector<int> skillsReq_, rankCosts_;
  bool required_, specialAttack_;
  double timedAttack_;
};

// A fusion step of a pet and its bonuses to the stats. Step 0 is the pet before its first fusion.
class PetFusionRef : public PetBonusStats {
 public:
  explicit PetFusionRef(const pugi::xml_node& fusion);

  int id() const { return id_; }
  int upgradeDupes() const { return upgradeDupes_; }
  int maxLevel() const { return maxLevel_; }

 private:
  int id_, upgradeDupes_, maxLevel_;
};

// A training tier of a pet, with its appearance and its bonuses to the stats. Tier 0 is the
// untrained pet.
class PetTrainingRef : public PetBonusStats {
 public:
  static inline int MAX_TRAINING = 3;

  explicit PetTrainingRef(const pugi::xml_node& rank);

  int getID() const { return id_; }
  const std::vector<std::string>& getRewardsText() const { return rewards_; }
  const ItemList& getRequiredItems() const { return items_; }
  // Returns true if the player has the items required to train a pet up to this tier.
  bool meetItemReqs() const;
  const PetDisplayRef& display() const { return display_; }

 private:
  int id_;
  std::vector<std::string> rewards_;
  ItemList items_;
  PetDisplayRef display_;
};

// A kind of pet in the catalogue. PetData represents a single pet of that kind.
class PetRef : public ItemRef {
 public:
  // The names of all animations that a pet's artwork can contain.
  static constexpr const char *ANIMATION_IDLE = "Idle", *ANIMATION_ATTACK = "Attack",
                              *ANIMATION_ATTACK_TWO = "Crit", *ANIMATION_HIT = "Hit";

  explicit PetRef(const pugi::xml_node& pet);

  const Record<PetTypeRef>& petTypeRef() const { return type_; }  // null if the link is unknown
  const PetStats& stats() const { return stats_; }
  int mana() const { return mana_; }
  bool exchangable() const { return exchangable_; }
  // Speeds at which the pet moves to its target and back, in units per second. 0 means the default
  // speed.
  int specialMoveIn() const { return specialMoveIn_; }
  int specialMoveOut() const { return specialMoveOut_; }
  bool visible() const { return visible_; }  // whether the pet is listed in the roster
  const std::vector<Record<PetShardLocatorRef>>& shardLocators() const { return shardLocators_; }

  const IdTable<PetSkillRef>& skills() const { return skills_; }
  Record<PetSkillRef> getSkillRef(int id) const { return skills_.lookup(id); }
  // Returns the skills that the pet learns from level `from` to level `to`, inclusive.
  std::vector<Record<PetSkillRef>> getLevelSkills(int from, int to) const;

  const IdTable<PetFusionRef>& fusions() const { return fusions_; }
  Record<PetFusionRef> getFusionRef(int step) const { return fusions_.lookup(step); }
  Record<PetFusionRef> getFirstFusionRef() const { return fusions_.lookup(0); }
  Record<PetFusionRef> getLastFusionRef() const { return fusions_.lookup(fusions_.size() - 1); }
  int getFusionCount() const { return fusions_.count(); }

  const IdTable<PetTrainingRef>& trainings() const { return trainings_; }
  Record<PetTrainingRef> getTrainingRef(int tier) const { return trainings_.lookup(tier); }
  Record<PetTrainingRef> getFirstTrainingRef() const { return trainings_.lookup(0); }
  Record<PetTrainingRef> getLastTrainingRef() const {
    return trainings_.lookup(trainings_.size() - 1);
  }
  // Returns the first tier, and each later tier at which the pet's appearance changes.
  std::vector<Record<PetTrainingRef>> getTrainingVisuals() const;

  const std::vector<Record<EquipmentSubtypeRef>>& equipmentSubtypes() const {
    return equipmentSubtypes_;
  }
  // Equipment without a subtype fits every pet.
  bool allowEquipmentSubtype(const Record<EquipmentSubtypeRef>& subtype) const;

  // Always returns the artwork of the last training tier.
  AssetPath getAsset() const;
  std::string thumbnail() const override;
  std::string icon() const override;
  bool loadLocal() const override;
  Color getItemColor() const override;

  // Returns the total experience needed to reach a level.
  static int getExpFromLevel(int level);
  // Returns the level that a pet has with this experience, but at most `cap`.
  static int getLevelFromExp(int exp, int cap);
  // Converts the name of an animation in a data file to its name in the artwork. Ignores case.
  // Returns an empty string if the name is unknown.
  static std::string animationLabelLookup(std::string_view name);

 private:
  Record<PetTypeRef> type_;
  PetStats stats_;
  std::vector<Record<EquipmentSubtypeRef>> equipmentSubtypes_;
  int mana_, specialMoveIn_, specialMoveOut_;
  bool exchangable_, visible_;
  IdTable<PetSkillRef> skills_;
  IdTable<PetFusionRef> fusions_;
  IdTable<PetTrainingRef> trainings_;
  std::vector<Record<PetShardLocatorRef>> shardLocators_;
};
