#pragma once

#include <functional>

#include "ui/game/GameMovieClip.h"
#include "ui/game/GameSprite.h"

class PetData;
class PetFigure;

// A burst of light that marks a change. It plays once; `change` runs at its brightest, which hides
// the moment in which the old gives way to the new.
class PetProfileUpgradeAnimation : public GameMovieClip {
 public:
  // The symbol is EquipmentAnimation, FusionAnimation, TrainingAnimation or LevelUpAnimation.
  static void playOver(DisplayObject& place, std::string_view symbol, const Object* owner = nullptr,
                       std::function<void()> change = {});
};

// A pet in its scene, under its name, element and stars.
class HeroPanel : public GameSprite {
 public:
  explicit HeroPanel(const Ref<PetData>& pet);
  ~HeroPanel() override;

  // Each shows the pet as it is now at the height of its effect, and then calls.
  void playFusionAnimation(const Object* owner, std::function<void()> changed);
  void playTrainingAnimation(const Object* owner, std::function<void()> changed);
  void playLevelUp();

 protected:
  // Effects reach beyond the panel.
  Rect contentBounds() const override { return child("elementalBG").bounds(this); }

 private:
  void recreateStars();
  void recreateFigure();
  void cheer();

  const Ref<PetData> pet_;
  PetFigure* figure_ = nullptr;
};
