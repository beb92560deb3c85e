#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/Buttons.h"

class PetData;
class PetSkillRef;
class SkillRef;

// A bubble with the description of a skill. It closes when the player clicks anywhere.
class SkillBubble : public GameSprite {
 public:
  SkillBubble(const PetSkillRef& petSkill, const SkillRef& skill, const PetData& pet);

  // Opens a bubble above the origin of an object. The bubble's parent dispatches `close`. Returns
  // null if an argument or the skill's battle record is null.
  static SkillBubble* showSkill(const DisplayObject* over, const PetSkillRef* petSkill,
                                const PetData* pet, double offset = 40);

 private:
  void follow(const DisplayObject& object, double offset);
  void pointAt(Point target, double offset);
};

struct SkillTileOptions {
  bool showName = true;  // show the name below the tile
  int slot = 0;
  bool pressDescribes = false;
  bool locked = false;
  int levelReq = 0, trainingReq = 0;  // requirements to show on a locked tile
};

// The picture of a skill, or an empty slot if `petSkill` is null. It measures 64 x 64 and is
// centred on its origin.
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
  void showTexts(const SkillTileOptions& options);

  const Record<PetSkillRef> petSkill_;
  const Ref<PetData> pet_;
  const int slot_;
  Ref<Sprite> face_;  // picture with its frame
  bool clickable_ = false;
};

struct AbilityTileOptions {
  int place = 0;  // position in the skill bar, which determines the colour of the name
  bool showName = true;
};

// A skill button for battles, with the skill's name, costs and cooldown. Dispatches `select` when
// the description opens and `close` when it closes.
class BattleAbilityTile : public GameSprite {
 public:
  // The skill must have a battle record.
  BattleAbilityTile(const Record<PetSkillRef>& petSkill, PetData* pet,
                    const AbilityTileOptions& options = {});

  const Record<PetSkillRef>& petSkillRef() const { return tile_->petSkillRef(); }
  const SkillRef& skillRef() const;
  SkillAbilityTile& tile() const { return *tile_; }
  bool isPassive() const;
  bool isInstant() const;

  int cooldown() const { return cooldown_; }
  void setCooldown(int turns);
  DisplayObject* cooldownOutline() const;  // null if the skill isn't on cooldown
  void setDisabled(bool disabled, bool show = true);
  void showDescription();
  void timerComplete() { showDescription(); }  // called when the player has held the tile

 private:
  void showName(const AbilityTileOptions& options);
  void showCosts();

  const Ref<SkillAbilityTile> tile_;
  int cooldown_ = 0;
};

// Shows the mana of the pet whose turn it is.
class BattleManaCost : public Sprite {
 public:
  BattleManaCost();
  void setMana(int current, int total);
};
