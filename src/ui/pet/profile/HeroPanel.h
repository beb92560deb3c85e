#pragma once

#include <functional>

#include "ui/game/GameMovieClip.h"
#include "ui/game/GameSprite.h"

class PetData;
class PetFigure;

// A flash of light that plays once after an upgrade. Calls `change` when the flash is brightest and
// hides the picture behind it.
class PetProfileUpgradeAnimation : public GameMovieClip {
 public:
  // `symbol` is EquipmentAnimation, FusionAnimation, TrainingAnimation or LevelUpAnimation.
  static void playOver(DisplayObject& place, std::string_view symbol, const Object* owner = nullptr,
                       std::function<void()> change = {});
};

// Shows a pet in front of a background, with its name, element and stars.
class HeroPanel : public GameSprite {
 public:
  explicit HeroPanel(const Ref<PetData>& pet);
  ~HeroPanel() override;

  // These functions play an effect, update the pet when the effect is brightest, and then call
  // `changed`.
  void playFusionAnimation(const Object* owner, std::function<void()> changed);
  void playTrainingAnimation(const Object* owner, std::function<void()> changed);
  void playLevelUp();

 protected:
  // Ignores the effects, which are larger than the panel.
  Rect contentBounds() const override { return child("elementalBG").bounds(this); }

 private:
  void recreateStars();
  void recreateFigure();
  void cheer();

  const Ref<PetData> pet_;
  PetFigure* figure_ = nullptr;
};
