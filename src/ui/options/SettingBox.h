#pragma once

#include "Droskans.h"
#include "model/utility/SaveState.h"
#include "ui/utility/CheckBox.h"

// Puts a check box into a placeholder that shows a setting and stores each change.
inline CheckBox& addSettingBox(DisplayObject& placeholder, const char* label,
                               bool (SaveState::*read)() const, void (SaveState::*store)(bool)) {
  CheckBox& box = CheckBox::in(placeholder, label);
  box.setChecked((Droskans::SAVE_STATE().*read)());
  box.on(event::change, &box, [&box, store] { (Droskans::SAVE_STATE().*store)(box.checked()); });
  return box;
}
