#pragma once

#include "ui/game/GameSprite.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"

// A button that uses any display object as its skin.
class RevampedSimpleButtonWithSkin : public GameSprite {
 public:
  explicit RevampedSimpleButtonWithSkin(const Ref<DisplayObject>& skin);

  DisplayObject& skin() const { return *skin_; }
  bool enabled() const { return mouseEnabled; }
  void setEnabled(bool enabled) { Util::enableButton(this, enabled); }
  void setGlow(bool on) { Util::setGlow(this, on); }
  void setCustomGlow(const Ref<Glow>& glow);

  void setWidth(double width) override { skin_->setWidth(width); }
  void setHeight(double height) override { skin_->setHeight(height); }

 private:
  Ref<DisplayObject> skin_;
};

// A stone tile of any size, with a recess for a portrait.
class StoneTileButton : public RevampedSimpleButtonWithSkin {
 public:
  StoneTileButton();
};

// Base class of clickable tiles. While a tile is disabled, its children ignore the pointer too.
class ClickableGameSprite : public GameSprite {
 public:
  ClickableGameSprite();

 protected:
  DisplayObject* pointerTarget(Point local) override;
};
