#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class BattlePet;
class SWFAsset;
class SkillFXRef;

// Plays a skill's effect once over a pet. Adds itself to the display, and removes itself at the
// end.
class BattleTypeFX : public GameSprite {
 public:
  // If `preRender` is true, plays pre-rendered pictures at the speed of the battle.
  BattleTypeFX(Record<SkillFXRef> fx, BattlePet* target, Point place, double scale = 1,
               bool flipped = false, bool preRender = false);
  ~BattleTypeFX() override;

  static void clear();  // deletes all pre-rendered pictures

 private:
  void play();
  void generateBitmaps();
  void drawBitmaps();

  const Record<SkillFXRef> fx_;
  const Weak<BattlePet> target_;
  const bool preRender_;
  Ref<SWFAsset> asset_;
  int frame_ = 0;
};
