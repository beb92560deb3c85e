#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/BasicWindow.h"

class PetRef;

// Lists the places where the player can find a pet's shards, with a button to go there.
class PetShardLocatorWindow : public BasicWindow {
 public:
  explicit PetShardLocatorWindow(const PetRef* pet);

  static void openFrom(DisplayObject& button, const Record<PetRef>& pet);
};
