/*
 * Shows a check box whose ticked state is stored only as the visibility of the tick. A click
 * reaches onClick(), which dispatches `select` and then, if the box is changeable, toggles it
 * through setChecked(), which dispatches `change`. Calls to setChecked() from code dispatch
 * `change` too, even if the value stays the same.
 */
#include "ui/utility/CheckBox.h"

#include "model/audio/AudioManager.h"
#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"

CheckBox::CheckBox(const std::string& text, bool checked, bool changeable)
    : changeable_(changeable) {
  Art::fill(*this, "CheckBox");
  check_ = &child("check");
  label_ = &child<TextField>("textField");
  mouseChildren = false;
  handCursor = true;
  Util::addPressFeedback(this, {.over = 60, .down = 20, .scale = 1}, &child("border"));
  setText(text);
  setChecked(checked);
  on(event::click, this, &CheckBox::onClick);
}

CheckBox& CheckBox::in(DisplayObject& placeholder, const std::string& text) {
  // Read the bounds before adding the box, because the box could enlarge them.
  const Rect place = placeholder.bounds();
  CheckBox& box = dynamic_cast<Sprite&>(placeholder).add(make<CheckBox>(text));
  // An invisible rectangle, so that a click anywhere in the placeholder toggles the box.
  box.graphics().fill(0, 0);
  box.graphics().rect(place.x, place.y, place.width, place.height);
  return box;
}

void CheckBox::setText(const std::string& text) {
  label_->setHtmlText(text);
  label_->setY((child("border").height() - label_->height()) / 2);
}

void CheckBox::setChecked(bool checked) {
  check_->setVisible(checked);
  dispatch(event::change);
}

void CheckBox::setEnabled(bool enabled) {
  enabled_ = handCursor = enabled;
  setAlpha(enabled ? 1 : 0.5);
}

void CheckBox::onClick() {
  if (!enabled_) return;
  // Listeners run before the toggle, so checked() still returns the old value.
  dispatch(event::select);
  if (!changeable_) return;
  AudioManager::playClick();
  setChecked(!checked());
}
