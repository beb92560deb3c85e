#pragma once

#include <functional>
#include <string>

#include "runtime/core/Object.h"

// The system's dialog in which the user picks a file to open. The loop runs on meanwhile.
class FileChooser : public Object {
 public:
  using Chosen = std::function<void(const std::string& path)>;

  // The desktop's own, through the first of zenity, kdialog and yad that is installed; or none.
  static Ref<FileChooser> ofDesktop();

  // Offers the files that match a pattern such as "*.xml". Calls with a later turn of the loop,
  // unless the user cancels or the owner is gone by then. There is one dialog at a time.
  virtual void choose(const std::string& pattern, const Object* owner, Chosen chosen) = 0;
};
