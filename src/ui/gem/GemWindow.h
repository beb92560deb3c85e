#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/basicwindow/BasicWindow.h"

class StatLines;

// Shows a gem and its stats, which depend on the piece of equipment that contains it.
class GemWindow : public GameSprite {
 public:
  explicit GemWindow(const Record<GemRef>& gem, const EquipmentData* piece = nullptr);

  // If `gem` is null, asks the player to choose one.
  void show(const Record<GemRef>& gem);

 protected:
  // Excludes the rotating light in the background.
  Rect contentBounds() const override {
    return child("gemWindow").bounds(this).united(child("placeholderStats").bounds(this));
  }

 private:
  const int equipmentType_;
  StatLines* stats_;
};

// If `canClaim` is true, shows a Claim button that closes the window.
class RevampedGemWindow : public BasicWindow {
 public:
  explicit RevampedGemWindow(const Record<GemRef>& gem, const EquipmentData* piece = nullptr,
                             bool canClaim = false);
};
