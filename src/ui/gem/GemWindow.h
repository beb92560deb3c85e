#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/basicwindow/BasicWindow.h"

class StatLines;

// A gem and what it gives, in the piece if one is named.
class GemWindow : public GameSprite {
 public:
  explicit GemWindow(const Record<GemRef>& gem, const EquipmentData* piece = nullptr);

  // Without a gem it asks the player to choose one.
  void show(const Record<GemRef>& gem);

 protected:
  // Without the light that turns in it.
  Rect contentBounds() const override {
    return child("gemWindow").bounds(this).united(child("placeholderStats").bounds(this));
  }

 private:
  const int equipmentType_;
  StatLines* stats_;
};

// With `shopOverride` it has a Claim button, which closes it.
class RevampedGemWindow : public BasicWindow {
 public:
  explicit RevampedGemWindow(const Record<GemRef>& gem, const EquipmentData* piece = nullptr,
                             bool shopOverride = false);
};
