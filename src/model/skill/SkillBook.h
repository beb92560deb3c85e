#pragma once

#include <map>

#include "model/assets/AssetPath.h"
#include "model/book/Catalogue.h"

class PetTypeRef;
class SkillBuffRef;
class SoundRef;

// Sounds of which any one is played.
class SkillSounds {
 public:
  explicit SkillSounds(const pugi::xml_node& element);

  bool hasSound() const { return !links_.empty(); }
  Ref<SoundRef> sound() const;  // a random one, or none
  void load() const;

 private:
  std::vector<std::string> links_;
};

// An animation that a battle shows on a pet.
class SkillFXRef : public SkillSounds {
 public:
  SkillFXRef(int id, const pugi::xml_node& fx);

  int id() const { return id_; }
  const std::string& link() const { return link_; }  // in lower case
  double scale() const { return scale_; }
  const std::string& blendMode() const { return blendMode_; }  // empty for the usual one
  bool grounded() const { return grounded_; }  // at the pet's feet, not at its middle
  bool loadLocal() const { return loadLocal_; }
  AssetPath getAsset() const;
  void loadAssets(AssetPaths& art) const;

  mutable int useCount = 0;  // how often it was looked up by its link

 private:
  int id_;
  std::string link_, asset_, blendMode_;
  double scale_;
  bool grounded_, loadLocal_;
};

// What a buff does while it lasts. The server applies it; the client only asks for the kinds that
// keep a pet from acting or from being picked.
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
  Record<PetTypeRef> linkType;  // none for all elements
};

// One thing that a skill does. All but the animation and the buffs is for the server.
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
  int target;  // as BattleTarget has them
  int stat;    // as PetStats has them
  bool triggerDead, triggerAlive;
  Record<SkillFXRef> fx;  // may be none
  std::vector<Record<SkillBuffRef>> buffs;
};

// What a buff does when something happens.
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
  bool removeBuff;  // the buff ends with it
  std::vector<SkillActionRef> actions;
};

// A state that a skill puts a pet into.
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

// What a pet can do on its turn.
class SkillRef {
 public:
  explicit SkillRef(const pugi::xml_node& skill);

  const std::string& link() const { return link_; }
  const std::string& desc() const { return desc_; }  // with marks for the pet's own values
  int manaCost() const { return manaCost_; }
  int healthCost() const { return healthCost_; }
  int cooldown() const { return cooldown_; }  // in turns
  bool instant() const { return instant_; }
  const std::vector<SkillActionRef>& actions() const { return actions_; }
  // From whom the player picks, as BattleTarget has them; none when there is nothing to pick.
  int selectTarget() const { return selectTarget_; }
  bool selectDead() const { return selectDead_; }
  bool selectAlive() const { return selectAlive_; }
  // Whether a pet of this element may be picked, and whether it is ruled out all the same.
  bool hasTargetType(int type) const;
  bool hasExcludeType(int type) const;
  // Whether one of the actions themselves gives such a buff.
  bool hasBuffType(int type) const;
  // Adds all that the skill may show to `art`, and starts loading its sounds.
  void loadFXAssets(AssetPaths& art) const;

  mutable int useCount = 0;  // how often it was looked up by its link

 private:
  std::string link_, desc_;
  int manaCost_, healthCost_, cooldown_, selectTarget_;
  bool instant_, selectDead_, selectAlive_;
  std::vector<int> targetTypes_, excludeTypes_;
  std::vector<SkillActionRef> actions_;
};

// A sign that stays on a pet while it has some buff.
class SkillBuffIndicatorRef : public SkillSounds {
 public:
  enum { POSITION_TOP, POSITION_CENTER, POSITION_BOTTOM };
  static int getPosition(std::string_view word);

  explicit SkillBuffIndicatorRef(const pugi::xml_node& indicator);

  int effectType() const { return effectType_; }             // -1 for none
  const std::string& buffLink() const { return buffLink_; }  // in lower case; empty for none
  int position() const { return position_; }
  AssetPath getAsset() const;

 private:
  int effectType_, position_;
  std::string buffLink_, asset_;
  bool loadLocal_;
};

// How pets of one element fare against another. Only the signs count here: above 0 is strong.
struct PetModifierRef {
  Record<PetTypeRef> attackerType, defenderType;  // never none
  double damageMultiplier, healMultiplier;
};

// The rules of battles. The server names buffs and animations by their numbers, which both sides
// count in the same file.
class SkillBook {
 public:
  static void init();

  static Record<SkillBuffRef> lookupBuff(int id) { return buffs_.lookup(id); }
  static Record<SkillFXRef> lookupFX(int id) { return fx_.lookup(id); }
  // By links, in any letter case. Each counts as a use.
  static Record<SkillFXRef> lookupFXLink(std::string_view link);
  static Record<SkillRef> lookupSkillLink(std::string_view link);
  // None when neither element has an advantage.
  static const PetModifierRef* lookupModifierLink(int attackerType, int defenderType);
  static const std::vector<SkillBuffIndicatorRef>& indicators() { return indicators_; }
  // Warns of what nothing has looked up. To be called once all catalogues are built.
  static void checkUse();

 private:
  friend class SkillActionRef;

  static inline IdTable<SkillBuffRef> buffs_;
  static inline int buffCount_ = 0;
  static inline IdTable<SkillFXRef> fx_;
  static inline std::map<std::string, Record<SkillRef>> skills_;  // by their links in lower case
  static inline std::vector<PetModifierRef> modifiers_;
  static inline std::vector<SkillBuffIndicatorRef> indicators_;
};
