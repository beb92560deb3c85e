#pragma once

#include <string>

#include "runtime/display/Sprite.h"
#include "runtime/display/TextField.h"

// A box with a tick and a label. Every click on it raises `select`; one that changes the tick
// raises `change` too, as setting it does.
class CheckBox : public Sprite {
 public:
  // One that is not changeable only reports its clicks.
  explicit CheckBox(const std::string& text = "", bool checked = false, bool changable = true);
  // One at the origin of a placeholder, which it takes whole: a click anywhere there counts.
  static CheckBox& in(DisplayObject& placeholder, const std::string& text);

  void setText(const std::string& text);
  void setTextColor(Color color) { label_->setTextColor(color); }
  bool checked() const { return check_->visible(); }
  void setChecked(bool checked);
  // A disabled one is dimmed and hears no clicks.
  void setEnabled(bool enabled);

 private:
  void onClick();

  bool changable_, enabled_ = true;
  DisplayObject* check_;
  TextField* label_;
};
