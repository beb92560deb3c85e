#pragma once

#include "Droskans.h"
#include "model/utility/SaveState.h"
#include "ui/utility/CheckBox.h"
#include "ui/utility/Layout.h"

// Puts a check box in the place of a placeholder that shows a setting and stores each change.
inline CheckBox& addSettingBox(DisplayObject& placeholder, const char* label,
                               bool (SaveState::*read)() const, void (SaveState::*store)(bool)) {
  const auto box = make<CheckBox>(label, (Droskans::SAVE_STATE().*read)());
  box->on(event::change, box,
          [box = box.get(), store] { (Droskans::SAVE_STATE().*store)(box->checked()); });
  Util::usePlaceHolder(&placeholder, box, false);
  return *box;
}
