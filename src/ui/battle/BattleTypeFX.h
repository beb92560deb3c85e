#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class BattlePet;
class SWFAsset;
class SkillFXRef;

struct EffectOptions {
  double scale = 1;
  bool flipped = false;    // mirrors the effect
  bool preRender = false;  // plays pre-rendered pictures at the speed of the battle
};

// Plays a skill's effect once over a pet, and removes itself at the end.
class BattleTypeFX : public GameSprite {
 public:
  // Plays an effect beside the target. Returns null if the effect has no picture.
  static Ref<BattleTypeFX> playOver(BattlePet& target, Record<SkillFXRef> fx, Point place,
                                    const EffectOptions& options = {});

  // The caller must add the effect to the display.
  BattleTypeFX(Record<SkillFXRef> fx, BattlePet* target, Point place,
               const EffectOptions& options = {});
  ~BattleTypeFX() override;

  static void clear();  // deletes all pre-rendered pictures

 private:
  void play();
  void playClip();
  void playPictures();
  void generateBitmaps();
  void drawBitmaps();

  const Record<SkillFXRef> fx_;
  const Weak<BattlePet> target_;
  const bool preRender_;
  Ref<SWFAsset> asset_;
  int frame_ = 0;
};
