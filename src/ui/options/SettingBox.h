#pragma once

#include "Droskans.h"
#include "model/utility/SaveState.h"
#include "ui/utility/CheckBox.h"

// Adds a check box for a setting to a placeholder. Saves each change.
inline CheckBox& addSettingBox(DisplayObject& placeholder, const char* label,
                               bool (SaveState::*read)() const, void (SaveState::*store)(bool)) {
  CheckBox& box = CheckBox::in(placeholder, label);
  box.setChecked((Droskans::SAVE_STATE().*read)());
  box.on(event::change, &box, [&box, store] { (Droskans::SAVE_STATE().*store)(box.checked()); });
  return box;
}
