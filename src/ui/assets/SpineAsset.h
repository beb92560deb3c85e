#pragma once

#include "ui/assets/Asset.h"
#include "ui/assets/IAnimationControl.h"

class Figure;
class FigureFile;
class PetDisplayRef;

// A skeletal figure with the animations "Idle", "Attack", "Crit" and "Hit". A new animation
// replaces the current one.
class SpineAsset : public Asset, public IAnimationControl {
 public:
  explicit SpineAsset(const Ref<FigureFile>& file);

  void playAnimation(std::string_view label, const AnimationOptions& options = {}) override;
  bool hasAnimation(std::string_view label) const override;
  void playAnimationFPS(std::string_view, double, bool) override {}  // a figure has no frames
  void stopAnimation() override;                                     // returns to the rest pose
  void forceStopAnimation() override;  // freezes the current pose permanently
  // Supports the labels "idle", "attack" and "attack2". Returns 0.5 for all others.
  double getAnimationLength(std::string_view label) const override;
  double getAnimationSeconds(std::string_view label) const override;

  // Sets the scale and direction of a pet's figure.
  void setDisplayScale(const PetDisplayRef& display);
  // Size of the figure at rest. The width of a mirrored figure is negative.
  double width() const override;
  double height() const override;

 protected:
  Ref<DisplayObject> createObject() override;

 private:
  Figure* figure() const;
  double duration(std::string_view animation) const;
};
