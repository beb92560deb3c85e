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

  void setWidth(double width) override { skin_->setWidth(width); }
  void setHeight(double height) override { skin_->setHeight(height); }

 private:
  Ref<DisplayObject> skin_;
};

// The base of tiles that can be clicked as a whole.
class ClickableGameSprite : public GameSprite {
 public:
  ClickableGameSprite() { Util::addPressFeedback(this); }
};
