#pragma once

#include "ui/assets/Asset.h"
#include "ui/assets/IAnimationControl.h"

class Figure;
class FigureFile;
class PetDisplayRef;

// Shows a skeletal figure. An animation that starts takes the place of the one that plays; going
// back to rest after an attack or a hit is gradual. Names are "Idle", "Attack", "Crit" and "Hit".
class SpineAsset : public Asset, public IAnimationControl {
 public:
  explicit SpineAsset(const Ref<FigureFile>& file);

  void playAnimation(std::string_view label, const AnimationOptions& options = {}) override;
  bool hasAnimation(std::string_view label) const override;
  void playAnimationFPS(std::string_view, double, bool) override {}  // a figure has no frames
  void stopAnimation() override;                                     // and takes the pose of rest
  void forceStopAnimation() override;  // keeps its pose, whatever is played later
  // Half a second for what it can't play. Knows only the words of skills: "idle", "attack" and
  // "attack2".
  double getAnimationLength(std::string_view label) const override;
  double getAnimationSeconds(std::string_view label) const override;

  // The size, and the direction, of a pet.
  void setDisplayScale(const PetDisplayRef& display);
  // The figure's size at rest. That of a mirrored figure has a width below 0.
  double width() const override;
  double height() const override;

 protected:
  Ref<DisplayObject> createObject() override;

 private:
  Figure* figure() const;
  double duration(std::string_view animation) const;
};
