#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/BasicWindow.h"

class PetRef;

// Where a pet's shards are found, each place with a button that leads there.
class PetShardLocatorWindow : public BasicWindow {
 public:
  explicit PetShardLocatorWindow(const PetRef* pet);

  // Lets a button open the window.
  static void openFrom(DisplayObject& button, const Record<PetRef>& pet);
};
