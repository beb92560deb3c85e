#pragma once

#include "ui/game/GameSprite.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"

// A button made of any display object, its skin. Its size is that of the skin.
class RevampedSimpleButtonWithSkin : public GameSprite {
 public:
  explicit RevampedSimpleButtonWithSkin(const Ref<DisplayObject>& skin);

  DisplayObject& skin() const { return *skin_; }
  bool enabled() const { return mouseEnabled; }
  void setEnabled(bool enabled) { Util::enableButton(this, enabled); }
  // A pulsing glow that stays until it is switched off.
  void setGlow(bool on) { Util::setGlow(this, on); }
  void setCustomGlow(const Ref<Glow>& glow);

  void setWidth(double width) override { skin_->setWidth(width); }
  void setHeight(double height) override { skin_->setHeight(height); }

 private:
  Ref<DisplayObject> skin_;
};

// A stone tile of any size, with a well for a portrait.
class StoneTileButton : public RevampedSimpleButtonWithSkin {
 public:
  StoneTileButton();
};

// The base of tiles that can be clicked as a whole. While one is greyed out, nothing in it takes
// the pointer.
class ClickableGameSprite : public GameSprite {
 public:
  ClickableGameSprite();

 protected:
  DisplayObject* pointerTarget(Point local) override;
};
