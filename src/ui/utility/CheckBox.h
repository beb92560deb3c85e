#pragma once

#include <string>

#include "runtime/display/Sprite.h"
#include "runtime/display/TextField.h"

// A check box with a label. Dispatches `select` on every click, and `change` whenever it is ticked
// or cleared.
class CheckBox : public Sprite {
 public:
  // If `changeable` is false, a click only dispatches `select`.
  explicit CheckBox(const std::string& text = "", bool checked = false, bool changeable = true);
  // Adds a check box to a placeholder. A click anywhere in the placeholder toggles it.
  static CheckBox& in(DisplayObject& placeholder, const std::string& text);

  void setText(const std::string& text);
  void setTextColor(Color color) { label_->setTextColor(color); }
  bool checked() const { return check_->visible(); }
  void setChecked(bool checked);
  // A disabled check box is dimmed and ignores clicks.
  void setEnabled(bool enabled);

 private:
  void onClick();

  bool changeable_, enabled_ = true;
  DisplayObject* check_;
  TextField* label_;
};
