#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class BattlePet;
class SWFAsset;
class SkillFXRef;

// One run of a skill's effect over a pet. It puts itself beside the pet, and goes at its end.
class BattleTypeFX : public GameSprite {
 public:
  // Pre-rendered, it plays from pictures of its frames, at the speed of the battle.
  BattleTypeFX(Record<SkillFXRef> fx, BattlePet* target, Point place, double scale = 1,
               bool flipped = false, bool preRender = false);
  ~BattleTypeFX() override;

  static void clear();  // forgets those pictures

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
