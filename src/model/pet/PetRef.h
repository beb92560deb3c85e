#pragma once

#include "model/assets/AssetPath.h"
#include "model/item/ItemData.h"
#include "model/pet/PetBonusStats.h"
#include "model/pet/PetDisplayRef.h"

class EquipmentSubtypeRef;
class PetShardLocatorRef;
class PetTypeRef;
class SkillRef;

// A skill of a pet: from when on the pet has it, and the battle skill behind it.
class PetSkillRef : public BaseRef {
 public:
  explicit PetSkillRef(const pugi::xml_node& skill);

  int levelReq() const { return levelReq_; }
  int trainingReq() const { return trainingReq_; }
  const Record<SkillRef>& skillRef() const { return skillRef_; }  // none when its link names none
  // The pet's movement with the skill, as data files name it; empty for the usual attack.
  const std::string& animation() const { return animation_; }
  std::string coloredName() const;
  // Adds the pictures to `art`, and starts loading the sounds.
  void loadAssets(AssetPaths& art) const;

  // What the server's rules say besides.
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

// A fusion step of a pet and what it adds to the stats. Step 0 is the pet as it comes.
class PetFusionRef : public PetBonusStats {
 public:
  explicit PetFusionRef(const pugi::xml_node& fusion);

  int id() const { return id_; }
  int upgradeDupes() const { return upgradeDupes_; }
  int maxLevel() const { return maxLevel_; }

 private:
  int id_, upgradeDupes_, maxLevel_;
};

// A training tier of a pet, with the look that it brings. Tier 0 is the untrained pet.
class PetTrainingRef : public PetBonusStats {
 public:
  static inline int MAX_TRAINING = 3;  // the top tier

  explicit PetTrainingRef(const pugi::xml_node& rank);

  int getID() const { return id_; }
  const std::vector<std::string>& getRewardsText() const { return rewards_; }
  const ItemList& getRequiredItems() const { return items_; }
  // Whether the player holds what the step up to this tier takes.
  bool meetItemReqs() const;
  const PetDisplayRef& display() const { return display_; }

 private:
  int id_;
  std::vector<std::string> rewards_;
  ItemList items_;
  PetDisplayRef display_;
};

// A pet of the catalogue: what all pets of its kind have in common.
class PetRef : public ItemRef {
 public:
  // The parts of a pet's animation clip. Every other movement has none.
  static constexpr const char *ANIMATION_IDLE = "Idle", *ANIMATION_ATTACK = "Attack",
                              *ANIMATION_ATTACK_TWO = "Crit", *ANIMATION_HIT = "Hit";

  explicit PetRef(const pugi::xml_node& pet);

  const Record<PetTypeRef>& petTypeRef() const { return type_; }  // none when its link names none
  const PetStats& stats() const { return stats_; }
  int mana() const { return mana_; }
  bool exchangable() const { return exchangable_; }
  int specialMoveIn() const { return specialMoveIn_; }  // speeds; 0 for the usual one
  int specialMoveOut() const { return specialMoveOut_; }
  bool visible() const { return visible_; }  // in the roster of all pets
  const std::vector<Record<PetShardLocatorRef>>& shardLocators() const { return shardLocators_; }

  const IdTable<PetSkillRef>& skills() const { return skills_; }
  Record<PetSkillRef> getSkillRef(int id) const { return skills_.lookup(id); }
  // Those that come with the levels from one to the other, both included.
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
  // The first tier of each look.
  std::vector<Record<PetTrainingRef>> getTrainingVisuals() const;

  const std::vector<Record<EquipmentSubtypeRef>>& equipmentSubtypes() const {
    return equipmentSubtypes_;
  }
  // Equipment without a subtype fits every pet.
  bool allowEquipmentSubtype(const Record<EquipmentSubtypeRef>& subtype) const;

  // All art is that of the last training tier.
  AssetPath getAsset() const;
  std::string thumbnail() const override;
  std::string icon() const override;
  bool loadLocal() const override;
  Color getItemColor() const override;

  // The experience at which a pet reaches a level, and the level that an experience gives.
  static int getExpFromLevel(int level);
  static int getLevelFromExp(int exp, int cap);
  // The part of the clip that a data file means, in any letter case; empty for none.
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
