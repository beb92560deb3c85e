#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/Buttons.h"

class PetData;
class PetSkillRef;
class SkillRef;

// Tells what a skill does for a pet, until the player clicks anywhere.
class SkillBubble : public GameSprite {
 public:
  SkillBubble(const PetSkillRef& petSkill, const SkillRef& skill, const PetData& pet);

  // Opens it above the origin of an object. Its parent raises `close`. None when anything is
  // missing, the skill's battle record included.
  static SkillBubble* showSkill(const DisplayObject* over, const PetSkillRef* petSkill,
                                const PetData* pet, double offset = 40);
};

struct SkillTileOptions {
  bool showName = true;  // below the tile
  int slot = 0;
  bool pressDescribes = false;
  bool locked = false;
  int levelReq = 0, trainingReq = 0;  // what a locked tile asks for
};

// The picture of a skill, 64 x 64 around its origin. Without a skill it is an empty slot.
class SkillAbilityTile : public ClickableGameSprite {
 public:
  explicit SkillAbilityTile(Record<PetSkillRef> petSkill = {}, PetData* pet = nullptr,
                            const SkillTileOptions& options = {});
  ~SkillAbilityTile() override;

  int slot() const { return slot_; }
  const Record<PetSkillRef>& petSkillRef() const { return petSkill_; }
  PetData* petData() const;

  void onTooltip();  // opens the description
  void setHasCosts(bool enough) { setAlpha(enough ? 1 : 0.35); }
  bool clickable() const { return clickable_; }
  void setClickable(bool clickable);

 private:
  const Record<PetSkillRef> petSkill_;
  const Ref<PetData> pet_;
  const int slot_;
  Ref<Sprite> face_;  // the picture in its frame
  bool clickable_ = false;
};

// A skill as a button of the battle: its name, its costs and how long it rests. It raises `select`
// when its description opens and `close` when that has gone.
class BattleAbilityTile : public GameSprite {
 public:
  // The skill has to have a battle record. The place in the bar gives the name its colour.
  BattleAbilityTile(Record<PetSkillRef> petSkill, PetData* pet, int place, bool showName = true);

  const Record<PetSkillRef>& petSkillRef() const { return tile_->petSkillRef(); }
  const SkillRef& skillRef() const;
  SkillAbilityTile& tile() const { return *tile_; }
  bool isPassive() const;
  bool isInstant() const;

  int cooldown() const { return cooldown_; }
  void setCooldown(int turns);
  DisplayObject* cooldownOutline() const;  // the counter, while it shows
  void setDisabled(bool disabled, bool show = true);
  void timerComplete();  // opens the description

 private:
  const Ref<SkillAbilityTile> tile_;
  int cooldown_ = 0;
};

// The mana of the acting pet.
class BattleManaCost : public Sprite {
 public:
  BattleManaCost();
  void setMana(int current, int total);
};
