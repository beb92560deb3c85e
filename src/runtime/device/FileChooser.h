#pragma once

#include <functional>
#include <string>

#include "runtime/core/Object.h"

// The system's dialog for choosing a file to open. The game keeps running while the dialog is open.
class FileChooser : public Object {
 public:
  using Chosen = std::function<void(const std::string& path)>;

  // Returns a dialog that uses zenity, kdialog or yad. Returns null if none of them is installed.
  static Ref<FileChooser> ofDesktop();

  // Shows the dialog with the files that match a pattern such as "*.xml". `chosen` is called if the
  // user selects one. Only one dialog can be open at a time.
  virtual void choose(const std::string& pattern, const Object* owner, Chosen chosen) = 0;
};
