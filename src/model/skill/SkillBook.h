#pragma once

#include <map>

#include "model/assets/AssetPath.h"
#include "model/book/Catalogue.h"

class PetTypeRef;
class SkillBuffRef;
class SoundRef;

// A set of sounds, one of which is played at random.
class SkillSounds {
 public:
  explicit SkillSounds(const pugi::xml_node& element);

  bool hasSound() const { return !links_.empty(); }
  Ref<SoundRef> sound() const;  // random sound, or null
  void load() const;

 private:
  std::vector<std::string> links_;
};

// An animation that is shown on a pet during a battle.
class SkillFXRef : public SkillSounds {
 public:
  SkillFXRef(int id, const pugi::xml_node& fx);

  int id() const { return id_; }
  const std::string& link() const { return link_; }  // in lower case
  double scale() const { return scale_; }
  const std::string& blendMode() const { return blendMode_; }  // empty for normal blending
  bool grounded() const { return grounded_; }  // shown at the pet's feet, not its centre
  bool loadLocal() const { return loadLocal_; }
  AssetPath getAsset() const;
  void loadAssets(AssetPaths& art) const;

  mutable int useCount = 0;  // number of times it was looked up by link

 private:
  int id_;
  std::string link_, asset_, blendMode_;
  double scale_;
  bool grounded_, loadLocal_;
};

// An effect of a buff. The server applies it.
struct SkillEffectRef {
  enum {
    TYPE_NONE,
    TYPE_DAMAGE_GIVEN_MULT,
    TYPE_DAMAGE_TAKEN_MULT,
    TYPE_DAMAGE_GIVEN_REDIRECT,
    TYPE_DAMAGE_TAKEN_REDIRECT,
    TYPE_HEALING_GIVEN_MULT,
    TYPE_HEALING_TAKEN_MULT,
    TYPE_HEALING_GIVEN_REDIRECT,
    TYPE_HEALING_TAKEN_REDIRECT,
    TYPE_STAT_MULT,
    TYPE_CRIT_CHANCE,
    TYPE_SILENCE,
    TYPE_SLEEP,
    TYPE_STUN,
    TYPE_UNTARGETABLE
  };
  static int getType(std::string_view word);

  int index, type, amount;
  Record<PetTypeRef> linkType;  // null matches all types
};

// A single step of a skill. The server carries it out, and the client shows its animation.
class SkillActionRef {
 public:
  enum {
    TYPE_NONE,
    TYPE_HEALTH_CHANGE,
    TYPE_HEALTH_DRAIN,
    TYPE_HEALTH_TRANSFER,
    TYPE_MANA_CHANGE,
    TYPE_MANA_DRAIN,
    TYPE_MANA_TRANSFER,
    TYPE_BUFF_REMOVE_ALL,
    TYPE_BUFF_REMOVE_NEGATIVE,
    TYPE_BUFF_REMOVE_POSITIVE,
    TYPE_SKILL_COOLDOWN_RANDOM,
    TYPE_HEALTH_TOTAL_PERC,
    TYPE_HEALTH_CURRENT_PERC,
    TYPE_TRANSFORM,
    TYPE_BUFF_REMOVE_EFFECTTYPE
  };
  static int getType(std::string_view word);

  SkillActionRef(int index, const pugi::xml_node& action);

  int index, type, minAmount, maxAmount;
  double multiplier;
  int target;  // a BattleTarget constant
  int stat;    // a PetStats constant
  bool triggerDead, triggerAlive;
  Record<SkillFXRef> fx;  // may be null
  std::vector<Record<SkillBuffRef>> buffs;
};

// Actions of a buff that are triggered by an event in the battle.
struct SkillTriggerRef {
  enum {
    TYPE_NONE,
    TYPE_TURN_START,
    TYPE_TURN_END,
    TYPE_DURATION_END,
    TYPE_DEATH,
    TYPE_KILL,
    TYPE_DAMAGE_RECEIVED,
    TYPE_DAMAGE_GIVEN,
    TYPE_HEAL_RECEIVED,
    TYPE_HEAL_GIVEN,
    TYPE_ABILITY_USED,
    TYPE_SWAP_IN,
    TYPE_SWAP_OUT,
    TYPE_REMOVED
  };
  static int getType(std::string_view word);

  int type;
  bool removeBuff;  // true if the trigger also removes the buff
  std::vector<SkillActionRef> actions;
};

// A temporary effect that a skill has on a pet.
class SkillBuffRef : public BaseRef {
 public:
  enum { TYPE_NONE, TYPE_NEGATIVE, TYPE_POSITIVE, TYPE_PASSIVE };
  static int getType(std::string_view word);

  SkillBuffRef(int id, const pugi::xml_node& buff);

  const std::string& link() const { return link_; }
  int type() const { return type_; }
  const std::vector<SkillEffectRef>& effects() const { return effects_; }
  bool hasEffect(int type) const;
  const std::vector<SkillTriggerRef>& triggers() const { return triggers_; }
  std::string coloredName() const;

 private:
  std::string link_;
  int type_;
  std::vector<SkillEffectRef> effects_;
  std::vector<SkillTriggerRef> triggers_;
};

// An ability that a pet can use in its turn.
class SkillRef {
 public:
  explicit SkillRef(const pugi::xml_node& skill);

  const std::string& link() const { return link_; }
  const std::string& desc() const { return desc_; }  // contains markup for Util::parseString()
  int manaCost() const { return manaCost_; }
  int healthCost() const { return healthCost_; }
  int cooldown() const { return cooldown_; }  // number of turns
  bool instant() const { return instant_; }
  const std::vector<SkillActionRef>& actions() const { return actions_; }
  // Returns the group from which the player selects a target, or BattleTarget::TYPE_NONE if there
  // is nothing to select.
  int selectTarget() const { return selectTarget_; }
  bool selectDead() const { return selectDead_; }
  bool selectAlive() const { return selectAlive_; }
  // Returns whether the player may select pets of this type. hasExcludeType() takes precedence.
  bool hasTargetType(int type) const;
  bool hasExcludeType(int type) const;
  // True if the skill directly applies a buff of this type.
  bool hasBuffType(int type) const;
  // Adds the skill's animations to `art` and starts loading its sounds.
  void loadFXAssets(AssetPaths& art) const;

  mutable int useCount = 0;  // number of times it was looked up by link

 private:
  std::string link_, desc_;
  int manaCost_, healthCost_, cooldown_, selectTarget_;
  bool instant_, selectDead_, selectAlive_;
  std::vector<int> targetTypes_, excludeTypes_;
  std::vector<SkillActionRef> actions_;
};

// A picture that is shown on a pet as long as it has a certain buff.
class SkillBuffIndicatorRef : public SkillSounds {
 public:
  enum { POSITION_TOP, POSITION_CENTER, POSITION_BOTTOM };
  static int getPosition(std::string_view word);

  explicit SkillBuffIndicatorRef(const pugi::xml_node& indicator);

  int effectType() const { return effectType_; }             // -1 if not set
  const std::string& buffLink() const { return buffLink_; }  // in lower case; empty if not set
  int position() const { return position_; }
  AssetPath getAsset() const;

 private:
  int effectType_, position_;
  std::string buffLink_, asset_;
  bool loadLocal_;
};

// The advantage or disadvantage of one pet type against another. Positive multipliers are strong,
// negative ones weak. For example, 0.3 adds 30 %.
struct PetModifierRef {
  Record<PetTypeRef> attackerType, defenderType;  // never null
  double damageMultiplier, healMultiplier;
};

// The skills, buffs and animations used in battles. The server refers to buffs and animations by
// id, so the ids must be assigned in the same order as on the server.
class SkillBook {
 public:
  static void init();

  static Record<SkillBuffRef> lookupBuff(int id) { return buffs_.lookup(id); }
  static Record<SkillFXRef> lookupFX(int id) { return fx_.lookup(id); }
  // These functions look up a link, ignoring case, and count how often each record is used.
  static Record<SkillFXRef> lookupFXLink(std::string_view link);
  static Record<SkillRef> lookupSkillLink(std::string_view link);
  // Returns null if neither type has an advantage.
  static const PetModifierRef* lookupModifierLink(int attackerType, int defenderType);
  static const std::vector<SkillBuffIndicatorRef>& indicators() { return indicators_; }
  // Warns about unused skills and animations. Call this when all catalogues have been built.
  static void checkUse();

 private:
  friend class SkillActionRef;

  static Record<SkillBuffRef> addBuff(const pugi::xml_node& buff);
  static void addModifier(const pugi::xml_node& modifier);

  static inline IdTable<SkillBuffRef> buffs_;
  static inline int buffCount_ = 0;
  static inline IdTable<SkillFXRef> fx_;
  static inline std::map<std::string, Record<SkillRef>> skills_;  // by link in lower case
  static inline std::vector<PetModifierRef> modifiers_;
  static inline std::vector<SkillBuffIndicatorRef> indicators_;
};
